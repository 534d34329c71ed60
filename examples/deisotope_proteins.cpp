// Finds the compounds behind the charge states of an electrospray spectrum.
//
//   deisotope_proteins proteins.txt
//
// The file has the m/z and the intensity of one data point a line, from a time-of-flight instrument
// that resolves the isotopes. The one that comes with this program is simulated: insulin (5729.60
// Da), ubiquitin (8559.62 Da) and lysozyme (14295.81 Da) at a resolving power of 35000.
#include <cmath>
#include <cstdio>
#include <fstream>
#include <set>
#include <string>
#include <vector>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/isotopepatterns/Kirn2Parameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/peakfinding/FinderBase.h"

using namespace ZELM::QTX;

namespace {

// The time-of-flight axis with the same ends. With this mass factor the flight time is the root of
// the mass.
CCalibrator CalibratorOf(const std::vector<double>& mz) {
  const double start = std::sqrt(mz.front());
  const double interval = (std::sqrt(mz.back()) - start) / static_cast<double>(mz.size() - 1);
  return CCalibrator(CTOFCalibrationConstants(start, interval, 0.0,
                                              CTOFCalibrationConstants::kMassFactorScale, 0.0));
}

void PrintCompounds(const CKirnResult& patterns) {
  std::printf("monoisotopic mass  spread/ppm  intensity  charges\n");
  for (const CKirnDeconvolutionResults& compound : patterns.GetDeconvolutionResultsRef()) {
    double mass = 0.0, spread = 0.0, intensity = 0.0;
    compound.Get_MassM(mass);
    compound.Get_StdDevMassPPM(spread);
    compound.Get_SumIntensity(intensity);
    std::set<int> charges;
    for (const unsigned int i : compound.Get_PeakIndicesConstRef())
      charges.insert(patterns.GetResultRef()[i].Charge);

    std::printf("%17.3f  %10.2f  %9.0f ", mass, spread, intensity);
    for (const int charge : charges) std::printf(" %d+", charge);
    std::printf("\n");
  }
}

}  // namespace

int main(int argc, char** argv) {
  std::vector<double> mz, intensities;
  std::ifstream file(argc == 2 ? argv[1] : "");
  for (double x, y; file >> x >> y;) {
    mz.push_back(x);
    intensities.push_back(y);
  }
  if (mz.size() < 2 || !file.eof()) {
    std::fprintf(stderr, "Name a file that has an m/z and an intensity on each line.\n");
    return 2;
  }

  CKirn2Parameter settings;
  settings.Set_Calibrator(CalibratorOf(mz));
  settings.Set_ChargeLimit(20);
  // Insulin has more sulfur than the average protein, and a little of it is left when the average
  // pattern has been subtracted. The threshold keeps that from counting as a compound.
  settings.Set_MinimumIntensity(300.0);
  CFinderBase finder(CFinderBase::KIRN2_FINDER);
  CKirnResult patterns;
  int error = CQTXError::QTX_OK;
  finder.SetParameter(settings, error);
  if (error == CQTXError::QTX_OK) finder.Detect(&mz, &intensities, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(patterns, error);
  if (error != CQTXError::QTX_OK) {
    std::fprintf(stderr, "The deisotoping failed with code %d.\n", error);
    return 1;
  }
  PrintCompounds(patterns);
}
