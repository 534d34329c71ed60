// Simulates an LC-MS run of a dozen peptides and finds them again.
//
//   find_compounds [compounds.xml]
//
// Each compound is printed beside the peptide that was put in and, when a file is named, written to
// it as XML.
//
// It needs headers that are not installed, and so the source tree of the library.
#include <cmath>
#include <cstdio>
#include <fstream>
#include <string>

#include "Common.h"
#include "qtx/compounds/CompoundDetection.h"
#include "qtx/testing/SimulatedRun.h"

using namespace ZELM::QTX;
using internal::SimulatedRun;

namespace {

void Print(const CCompound& compound, const SimulatedRun& run) {
  double mass = 0.0;
  compound.Get_MassM(mass);
  std::string charges;
  for (const CCompoundChargeState& state : compound.Get_CompoundChargeStates()) {
    charges += std::to_string(state.Get_Charge()) + "+ ";
  }
  std::printf("%10.4f %7.1f %10.3g %8u  %-10s", mass, compound.Get_Time(), compound.Get_Area(),
              compound.Get_NumberOfIsotopes(), charges.c_str());
  for (const SimulatedRun::Peptide& peptide : run.peptides) {
    if (std::abs(peptide.mass - mass) < 0.1 && std::abs(peptide.time - compound.Get_Time()) < 5.0) {
      std::printf(" %10.4f %7.1f", peptide.mass, peptide.time);
    }
  }
  std::printf("\n");
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc > 1) CheckResultFile(argv[1]);
  const SimulatedRun run = internal::DozenPeptides();

  CCompoundDetectionParameter settings;
  settings.Set_MassAccuracy(10.0, true);
  settings.Set_MaxNumOfCharges(6);
  settings.Set_ChromPeakFinderParameter(CChromPeakFinder::CHROM_FINDER_V2, {});
  CCompoundDetection detection(CCompoundDetection::COMPOUND_DETECTION_V1);
  detection.SetParameter(settings);
  CQTXError::ERRORCODES error;
  detection.Detect(error, nullptr, run.Lines(), nullptr, nullptr);
  Check(error);

  const CCompoundDetectionResult& result = detection.GetResult();
  std::printf("%10s %7s %10s %8s  %-10s %10s %7s\n", "mass", "time", "area", "isotopes", "charges",
              "put in", "at");
  for (const CCompound& compound : result.Get_Compounds()) Print(compound, run);
  std::printf("%zu compounds of %zu peptides\n", result.Get_Compounds().size(),
              run.peptides.size());

  if (argc < 2) return 0;
  std::string document;
  result.GetAsXML(document);
  if (!(std::ofstream(argv[1]) << document << std::flush))
    throw std::runtime_error(std::string(argv[1]) + ": cannot be written");
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
