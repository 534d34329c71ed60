// Annotates the isotope patterns of a simulated digest with their charges and monoisotopic m/z, and
// prints them beside what was put in.
#include <boost/make_shared.hpp>
#include <cmath>
#include <cstdio>
#include <iostream>
#include <random>
#include <vector>

#include "Common.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/isotopepatterns/IsotopePatternAttributes.h"
#include "qtx/isotopepatterns/IsotopePatternsContainer.h"
#include "qtx/kirn/KirnParameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/peakfinding/FinderBase.h"

using namespace ZELM::QTX;

namespace {

struct Ion {
  const char* peptide;
  double mz;  // monoisotopic
  int charge;
  double height;
};

// Tryptic peptides of serum albumin.
constexpr Ion kIons[] = {
    {"YLYEIAR", 464.2504, 2, 6000.0},         {"RHPEYAVSVLLR", 480.6088, 3, 9000.0},
    {"KVPQVSTPTLVEVSR", 547.3174, 3, 4000.0}, {"LVNELTEFAK", 582.3190, 2, 12000.0},
    {"HLVDEPQNLIK", 653.3617, 2, 2500.0},     {"AWSVAR", 689.3729, 1, 1500.0},
    {"LGEYGFQNALIVR", 740.4014, 2, 700.0},    {"LVTDLTK", 789.4716, 1, 3000.0},
};

// Peaks at a resolving power of 10000, over a flat baseline with noise.
std::vector<double> Simulate(const std::vector<double>& masses) {
  boost::shared_ptr<IIsotopePatternsContainer::Patterns> peptides;
  std::vector<std::string> averageResidue;
  CBuildingBlockIsotopePatternGenerator<double, double>().Setup_IsotopePatterns_Basic(
      nullptr, false, peptides, nullptr, averageResidue);

  std::mt19937 random;
  std::normal_distribution<double> background(100.0, 10.0);
  std::vector<double> intensities(masses.size());
  for (double& intensity : intensities) intensity = background(random);
  for (const Ion& ion : kIons) {
    CIsotopePatternAttributes pattern;
    peptides->front()->Get_Pattern(ion.mz, IIsotopePattern::MONOISOTOPIC_PEAK, ion.charge, pattern);
    for (std::size_t k = 0; k < pattern.Get_Masses().size(); ++k) {
      CSpectrumFunction::Gaussian(masses.begin(), intensities.begin(),
                                  static_cast<int>(masses.size()), pattern.Get_Masses()[k],
                                  ion.mz / 10000.0 / 2.355,
                                  ion.height * pattern.Get_Intensities()[k], true, 1);
    }
  }
  return intensities;
}

}  // namespace

int main() try {
  // With this mass factor the flight time is the root of the mass.
  const CCalibrator calibrator(CTOFCalibrationConstants(
      std::sqrt(400.0), 0.0002, 0.0, CTOFCalibrationConstants::kMassFactorScale, 0.0));
  std::vector<double> masses;
  calibrator.IndexToMass(0, 45000, masses);
  std::vector<double> intensities = Simulate(masses);

  CKirnParameter settings;
  settings.Set_Calibrator(calibrator);
  settings.Set_ChargeLimit(3);
  settings.Set_ThreshSN(6.0);
  CFinderBase finder(CFinderBase::KIRN_FINDER);
  CKirnResult patterns;
  int error;
  finder.SetParameter(settings, error);
  Check(error);
  finder.Detect(&masses, &intensities, error);
  Check(error);
  finder.GetResult(patterns, error);
  Check(error);

  patterns.Sort(CKirnParameter::SORT_MASS_ASC);
  patterns.GetAsAscii(std::cout, CKirnResult::TABLE_FRAMED);
  // massMIso in that table is the m/z times the charge, and so still has the protons.
  constexpr double kProton = 1.007276;
  std::printf("\nPut in:\n%11s  %2s  %6s  %12s\n", "m/z", "z", "height", "neutral mass");
  for (const Ion& ion : kIons) {
    std::printf("%11.4f  %d+  %6.0f  %12.4f  %s\n", ion.mz, ion.charge, ion.height,
                ion.charge * (ion.mz - kProton), ion.peptide);
  }
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
