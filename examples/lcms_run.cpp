// Reads an LC-MS run from an ANDI-MS file, finds the background of the whole run, and prints the
// spectrum in the middle of the run before and after the background is taken off.
//
//   lcms_run run.cdf

#include <cstdio>
#include <cstdlib>
#include <vector>

#include "qtx/spectraseq/SpectraSeqProc.h"
#include "qtx/spectraseq/YXNetCDFSSA.h"

using namespace ZELM::QTX;

namespace {

void Check(int error, const char* step) {
  if (error == CQTXError::QTX_OK) return;
  std::fprintf(stderr, "Could not %s: error %d\n", step, error);
  std::exit(1);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fprintf(stderr, "usage: lcms_run FILE\n");
    return 2;
  }
  CQTXError::ERRORCODES error;
  const CYXNetCDFSSA reader(error, argv[1], ISpectraSeqAccess::LINE_SPECTRUM, nullptr,
                            CYXNetCDFSSA::kAllScans);
  Check(error, "open the file");

  // Lines within 0.01 of each other belong to the same ion.
  CSpectraSeqData run(&reader, 0);
  Check(run.Set_MassAccuracy(0.01), "read the run");

  CHierarchBaseLineParameter settings;
  settings.Set_Flatness(0.05);
  const CSpectraSeqProc processor(CSpectraSeqProc::HIERARCH_BASELINE, settings, error);
  processor.ProcessData(run, error);
  Check(error, "find the background");
  const CSpectraSeqData& background = processor.GetResult(error);

  const std::vector<double>& times = run.Get_tValues(error);
  const unsigned int middle = times.size() / 2;
  std::vector<double> masses, before;
  Check(reader.Load_Spectrum(middle, masses, before), "load a spectrum");
  std::vector<double> after = before;
  Check(background.Add_yValues(times[middle], masses, after, CSpectraSeqData::ADD, -1.0, 1.0),
        "subtract the background");

  std::printf("The spectrum at %g s\n%10s %10s %10s\n", times[middle], "m/z", "before", "after");
  for (std::size_t k = 0; k < masses.size(); ++k)
    std::printf("%10.3f %10.0f %10.0f\n", masses[k], before[k], after[k]);
}
