// What an FT-ICR laboratory does: it calibrates its instrument for every ion current, and measures
// a crowded mixture from the highest frequency down to 0.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "qtx/calibration/ICRSpaceChargeCorrection.h"
#include "qtx/isotopepatterns/Kirn2Parameter.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/recalibration/ReCalibrationControl.h"
#include "qtx/testing/OrganicMatter.h"
#include "tests/Jobs.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Constants = CICRSpaceChargeCorrectionCalibrationConstants;
using Values = std::vector<double>;

constexpr double kField = 1.075e8;  // Hz times m/z, at 7 tesla
constexpr double kHighestFrequency = kField / 310.0;
constexpr double kPeakWidth = 2.7;  // in Hz: a resolution of 100,000 at m/z 400
// Spread from 0 to the highest frequency, the points are about 1.3 Hz apart, so a peak is about
// two points wide.
constexpr int kPoints = 1 << 18;

// How far the cell and its ions lower all frequencies. They have drifted since the calibration.
double Shift(double ionCurrent, double drift) { return 40.0 + 4.0 * ionCurrent + drift; }

// Returns a new calibrator with the same constants except for the ion current; the one passed in
// is unchanged. A correction already in the constants is carried over, which the test relies on
// for its second scan.
CCalibrator AtIonCurrent(const CCalibrator& calibrator, double ionCurrent) {
  Constants constants;
  calibrator.GetCalibConstants(&constants);
  constants.Set_TIC(ionCurrent);
  return CCalibrator(constants);
}

// Fitted to eight reference masses at three ion currents.
CCalibrator Calibrate() {
  CICRCalibrationConstants axis;
  axis.m_nCalibMode = 15;
  axis.m_dML1 = kField;
  axis.m_bTilt = true;
  axis.m_nTD = kPoints;
  axis.m_nDM = 1;
  axis.m_dSWh = kHighestFrequency;
  Constants constants;
  constants.m_nCalibMode = axis.m_nCalibMode;
  constants.Set_Data(axis, 1.0);

  std::vector<CICRSpaceChargeCorrectionCalibrateData> spectra;
  for (const double ionCurrent : {0.5, 1.0, 2.0}) {
    Values frequencies, masses;
    for (double mz = 330.0; mz < 1400.0; mz += 150.0) {
      masses.push_back(mz);
      // The measured frequency is the ideal one less the shift: for m/z 330 at ion current 1 it is
      // 325757.6 - 44 = 325713.6 Hz.
      frequencies.push_back(kField / mz - Shift(ionCurrent, 0.0));
    }
    auto& spectrum = spectra.emplace_back();
    spectrum.Set_RawData(frequencies);
    spectrum.Set_RefData(masses);
    spectrum.Set_IntensityData(Values(masses.size(), 100.0));
    spectrum.Set_TIC(ionCurrent);
  }
  std::vector<CBaseCalibrateData*> data;
  // The pointers are taken once spectra is complete, since emplace_back may move its elements.
  for (auto& spectrum : spectra) data.push_back(&spectrum);
  CCalibrator calibrator(constants);
  EXPECT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data));
  return calibrator;
}

// The magnitude spectrum, with a noise of 1.
Values Measure(const std::vector<MixtureIon>& ions, const CCalibrator& calibrator,
               double ionCurrent, double drift) {
  Values masses(kPoints), intensities(kPoints);
  std::mt19937 random;
  std::normal_distribution<double> normal;
  for (int i = 0; i < kPoints; ++i) {
    // Each point gets the mass an ion truly has at this frequency, with the drift included. The
    // calibrator knows nothing of the drift, and so the axis it gives in Detect is off by it.
    masses[i] = kField / (calibrator.IndexToRaw(i) + Shift(ionCurrent, drift));
    intensities[i] = std::hypot(normal(random), normal(random));
  }
  for (const MixtureIon& ion : ions) {
    // The width is constant in Hz, so the resolution falls with the mass: about 99,500 at m/z 400
    // and half of that at 800.
    const double resolution = kField / ion.lines.masses[0] / kPeakWidth;
    AddProfile(ion.lines, ionCurrent * ion.height, resolution, masses, intensities);
  }
  return intensities;
}

// Runs one finder over the intensities on the mass axis of the calibrator. Settings and
// intensities come by value, so the calibrator set here and whatever the finder does through its
// pointers stay away from the caller's data. The result is sorted by ascending mass, as
// CountMatches needs.
template <class Result, class Settings>
Result Detect(CFinderBase::STRATEGY_ID id, Settings settings, const CCalibrator& calibrator,
              Values intensities) {
  settings.Set_Calibrator(calibrator);
  CFinderBase finder(id);
  int status;
  finder.SetParameter(settings, status);
  Check(status);
  Values masses;
  calibrator.IndexToMass(0, kPoints - 1, masses);
  finder.Detect(&masses, &intensities, status);
  Check(status);
  Result result;
  finder.GetResult(result, status);
  Check(status);
  result.Sort(CBaseFinderParameter::SORT_MASS_ASC);
  return result;
}

CPeakFinderResult FindPeaks(const CCalibrator& calibrator, const Values& intensities) {
  CTopHatBaseLineParameter baseLine;
  baseLine.Set_SubtractMedian(true);
  CSumPeakFinderParameter settings;
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_ResolutionPowerAtMZ(1e5, 400.0);
  settings.Set_ThreshSN(3.0);
  return Detect<CPeakFinderResult>(CFinderBase::SUM_PEAK_FINDER, settings, calibrator, intensities);
}

// How many of the masses have a counterpart within the tolerance. Both lists ascend.
int CountMatches(const Values& masses, const Values& others, double ppm) {
  // Looks for the first other mass not below the lower edge and accepts it if it is not above the
  // upper edge. For 400 at 1 ppm the window is 399.9996 to 400.0004. One entry of others may serve
  // several masses.
  return std::ranges::count_if(masses, [&](double mz) {
    const auto next = std::ranges::lower_bound(others, mz * (1.0 - 1e-6 * ppm));
    return next != others.end() && *next <= mz * (1.0 + 1e-6 * ppm);
  });
}

TEST(ICRRoad, ACrowdedMixtureIsResolvedAtEveryIonCurrent) {
  const std::vector<MixtureIon> ions = OrganicMatter(-1);
  Values monoisotopic, lines;
  for (const MixtureIon& ion : ions) {
    monoisotopic.push_back(ion.lines.masses[0]);
    lines.insert(lines.end(), ion.lines.masses.begin(), ion.lines.masses.end());
  }
  std::ranges::sort(monoisotopic);
  std::ranges::sort(lines);
  const int count = std::ssize(ions);

  constexpr double kDrift = 1.5;
  CCalibrator calibrator = Calibrate();
  for (const double ionCurrent : {1.0, 2.0}) {
    SCOPED_TRACE(ionCurrent);
    // On the second turn this carries the recalibrated constants over and changes just the ion
    // current.
    calibrator = AtIonCurrent(calibrator, ionCurrent);
    const Values scan = Measure(ions, calibrator, ionCurrent, kDrift);
    Values peaks, patterns;
    FindPeaks(calibrator, scan).Get_XValues(peaks);
    if (ionCurrent == 1.0) {  // its lock masses serve the next scan, too
      // A drift of 1.5 Hz is 5.6 ppm at m/z 400 and at least 4.3 ppm anywhere on the axis, so no
      // peak is expected within 1 ppm before the recalibration.
      EXPECT_EQ(CountMatches(monoisotopic, peaks, 1.0), 0);
      CReCalibrationControl control;
      control.Set_ReferenceMasses(control.INTERNAL_LIST, {monoisotopic[50], monoisotopic[150]});
      control.Set_InitialMassErrorPPM(20.0);
      ASSERT_EQ(control.Recalibrate(control.REFERENCES, peaks, calibrator), control.kRecalibrated);
    }
    EXPECT_EQ(CountMatches(monoisotopic, peaks, 1.0), count);
    // Asked the other way round: each peak must belong to a line of the mixture, so a peak made of
    // noise fails the test.
    EXPECT_EQ(CountMatches(peaks, lines, 10.0), std::ssize(peaks));

    Detect<CKirnResult>(CFinderBase::KIRN2_FINDER, CKirn2Parameter(), calibrator, scan)
        .Get_XValues(patterns);
    EXPECT_GE(CountMatches(monoisotopic, patterns, 2.0), 0.98 * count);
    EXPECT_LT(std::ssize(patterns), 1.1 * count);
  }
}

}  // namespace
}  // namespace ZELM::QTX
