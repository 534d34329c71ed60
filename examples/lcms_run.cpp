// Reads an LC-MS run from an ANDI-MS file, finds the background of the whole run, and prints the
// spectrum in the middle of the run before and after the background is taken off, and at last the
// sum of all spectra.
//
//   lcms_run run.cdf

#include <cstdio>
#include <vector>

#include "Common.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"
#include "qtx/spectraseq/SpectraSeqFilterResult.h"
#include "qtx/spectraseq/SpectraSeqProc.h"
#include "qtx/spectraseq/YXNetCDFSSA.h"

using namespace ZELM::QTX;

namespace {

// Lines that are nearer than this belong to the same ion.
constexpr double kMassAccuracy = 0.01;

void PrintSumOfSpectra(const ISpectraSeqAccess& reader, unsigned int count) {
  CSpectraSeqOpParameter settings;
  settings.Set_SpectrumMode(CSpectraSeqOpParameter::WEIGHTED_MERGED_LINES);
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  settings.Set_MassWidth(kMassAccuracy);
  int error;
  CFilterBase sum(CFilterBase::SPECTRA_SEQ_OP, settings, error);
  std::vector<double> masses, intensities;
  for (unsigned int i = 0; i < count; ++i) {
    Check(reader.Load_Spectrum(i, masses, intensities));
    sum.Filter(&masses, &intensities, error);
    Check(error);
  }
  CSpectraSeqFilterResult result;
  sum.GetResult(result, error);
  result.Get_XValues(masses);
  result.Get_YValues(intensities);

  std::printf("\nThe sum of all %u spectra\n%10s %10s\n", count, "m/z", "intensity");
  for (std::size_t k = 0; k < masses.size(); ++k)
    std::printf("%10.4f %10.8g\n", masses[k], intensities[k]);
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc != 2) {
    std::fprintf(stderr, "usage: lcms_run FILE\n");
    return 2;
  }
  CQTXError::ERRORCODES error;
  const CYXNetCDFSSA reader(error, argv[1], ISpectraSeqAccess::LINE_SPECTRUM, nullptr,
                            CYXNetCDFSSA::kAllScans);
  CheckRead(error, argv[1], "an ANDI-MS file");

  CSpectraSeqData run(&reader, 0);
  Check(run.Set_MassAccuracy(kMassAccuracy));

  CHierarchBaseLineParameter settings;
  settings.Set_Flatness(0.05);
  const CSpectraSeqProc processor(CSpectraSeqProc::HIERARCH_BASELINE, settings, error);
  processor.ProcessData(run, error);
  Check(error);
  const CSpectraSeqData& background = processor.GetResult(error);

  const std::vector<double>& times = run.Get_tValues(error);
  const unsigned int middle = times.size() / 2;
  std::vector<double> masses, before;
  Check(reader.Load_Spectrum(middle, masses, before));
  std::vector<double> after = before;
  Check(background.Add_yValues(times[middle], masses, after, CSpectraSeqData::ADD, -1.0, 1.0));

  std::printf("The spectrum at %g s\n%10s %10s %10s\n", times[middle], "m/z", "before", "after");
  for (std::size_t k = 0; k < masses.size(); ++k)
    std::printf("%10.3f %10.6g %10.6g\n", masses[k], before[k], after[k]);
  PrintSumOfSpectra(reader, times.size());
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
