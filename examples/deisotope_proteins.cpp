// Finds the compounds behind the charge states of an electrospray spectrum.
//
//   deisotope_proteins proteins.txt
//
// The file has the m/z and the intensity of one data point a line, from a time-of-flight instrument
// that resolves the isotopes. The one that comes with this program is simulated: insulin (5729.60
// Da), ubiquitin (8559.62 Da) and lysozyme (14295.81 Da) at a resolving power of 35000.
#include <algorithm>
#include <cstdio>
#include <set>
#include <string>
#include <vector>

#include "Common.h"
#include "qtx/isotopepatterns/Kirn2Parameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/peakfinding/FinderBase.h"

using namespace ZELM::QTX;

namespace {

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

    std::printf("%17.3f  %10.2f  %9.4g ", mass, spread, intensity);
    for (const int charge : charges) std::printf(" %d+", charge);
    std::printf("\n");
  }
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc != 2) {
    std::fprintf(stderr, "usage: deisotope_proteins proteins.txt\n");
    return 2;
  }
  auto [mz, intensities] = ReadPoints(argv[1]);

  CKirn2Parameter settings;
  settings.Set_Calibrator(ExactAxisOf(mz));
  settings.Set_ChargeLimit(20);
  // Insulin has more sulfur than the average protein, and a little of it is left when the average
  // pattern has been subtracted. The threshold keeps that from counting as a compound.
  if (!intensities.empty()) settings.Set_MinimumIntensity(0.06 * std::ranges::max(intensities));
  CFinderBase finder(CFinderBase::KIRN2_FINDER);
  CKirnResult patterns;
  int error;
  finder.SetParameter(settings, error);
  Check(error);
  finder.Detect(&mz, &intensities, error);
  Check(error);
  finder.GetResult(patterns, error);
  Check(error);
  PrintCompounds(patterns);
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
