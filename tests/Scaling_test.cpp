// Intensities come as counts, in percent of the base peak or scaled to 1. What is found in a
// spectrum must not depend on that, unless a method counts ions by its nature.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <string>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/noise/HistogramNoise.h"
#include "qtx/noise/HistogramNoiseV2.h"
#include "qtx/noise/HistogramNoiseV3.h"
#include "qtx/noise/RoughNoiseEst.h"
#include "qtx/numerics/MedianNoiseEstimator.h"
#include "qtx/peakfinding/CorrEnhPeakFinderParameter.h"
#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {
namespace {

using internal::Gaussian;
using Values = std::vector<double>;

// The calibrator and AddTo both get this start and step, so the drawn peaks and the mass axis
// share one grid. Index 7999, the last, lies at 1000 + 7999 * 0.02 = 1159.98, beyond the last peak
// at 1145.
constexpr double kFirstMass = 1000.0, kStep = 0.02;
constexpr int kPoints = 8000;
// Ten steps of the grid. Spectrum() draws the peaks with this width and Find() tells the finders
// to expect it, so change it for both at once.
constexpr double kPeakWidth = 0.2;

CCalibrator Calibrator() { return CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)); }

Values Masses() {
  Values masses;
  Calibrator().IndexToMass(0, kPoints - 1, masses);
  return masses;
}

Values Spectrum() {
  // The default seed is fixed, so every call draws the same noise and all methods see the same
  // spectrum.
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, 4.0);
  Values y;
  // The background falls from 400 at the first point to about 105 at the last, so a baseline
  // method has a slope to follow and not just an offset.
  for (int i = 0; i < kPoints; ++i)
    y.push_back(100.0 + 300.0 * std::exp(-i / 2000.0) + noise(random));
  // The centres run from 1005 to 1145, 50 peak widths apart, so neighbours do not overlap. The
  // third value grows from 100 to 800.
  for (int k = 0; k < 15; ++k) {
    Gaussian{1005.0 + 10.0 * k, kPeakWidth / internal::kWidthOfSigma, 100.0 + 50.0 * k}.AddTo(
        y, kFirstMass, kStep);
  }
  return y;
}

// What a method says of a spectrum: numbers that belong to the masses, and intensities.
struct Findings {
  // The test compares numbers as they are, but divides intensities by the unit first. A value in
  // the wrong list fails at both units, unless it is close to zero.
  Values numbers, intensities;
};

struct Method {
  std::string name;
  // Takes the intensities by value, because Detect and Filter get a pointer to them and the caller
  // still needs its own.
  Findings (*apply)(Values y);
};

template <CFinderBase::STRATEGY_ID kStrategy, class Settings>
Findings Find(Values y) {
  Settings settings;
  settings.Set_Calibrator(Calibrator());
  // Handed over by address below, so it has to live until the finder is done.
  const CMedianBaseLineParameter baseLine;
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_PeakWidth(kPeakWidth);
  settings.Set_ThreshSN(3.0);
  CFinderBase finder(kStrategy);
  CPeakFinderResult peaks;
  Values x = Masses();
  int error;
  finder.SetParameter(settings, error);
  finder.Detect(&x, &y, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  finder.GetResult(peaks, error);
  // Two empty lists would agree in any unit, so a finder must see at least 10 of the 15 peaks for
  // the comparison to mean something.
  EXPECT_GE(peaks.Size(), 10);
  Findings found;
  for (const tagPeakFinderResult& peak : peaks.GetResultRef()) {
    // The signal-to-noise ratio divides one intensity by another, so the unit cancels and it
    // belongs with the masses. An area keeps the unit.
    found.numbers.insert(found.numbers.end(), {peak.m_dMass, peak.m_dSNRatio, peak.m_dWidth});
    found.intensities.insert(found.intensities.end(), {peak.m_dIntensity, peak.m_dArea});
  }
  return found;
}

// What a baseline leaves of the spectrum, and its noise.
template <CFilterBase::E_FilterMode kMode, class Settings>
Findings Subtract(Values y) {
  Settings settings;
  settings.Set_Calibrator(Calibrator());
  int error;
  CFilterBase filter(kMode, settings, error);
  Values x = Masses();
  filter.Filter(&x, &y, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  CBaseLineResult result;
  filter.GetResult(result, error);
  double noise;
  // Not every filter reports a noise. If one did so in one unit only, the lists would differ in
  // length, 8001 against 8000, and the size check would fail.
  if (result.Get_Noise(noise)) y.push_back(noise);
  return {{}, y};
}

Findings EstimateByHistogram(Values y) {
  const Values x = Masses();
  Findings found;
  double noise;
  CFunction curve;
  // The three versions write to the same variable, so each estimate is stored before the next
  // call. The curve is not compared.
  CHistogramNoise().CalculateNoise(x, y, x.front(), x.back(), false, 20, 0.0, noise, curve);
  found.intensities.push_back(noise);
  CHistogramNoiseV2().CalculateNoise(x, y, x.front(), x.back(), {.useDiff = true}, noise, curve);
  found.intensities.push_back(noise);
  CHistogramNoiseV3().CalculateNoise(x, y, x.front(), x.back(), 20, 0.0, {}, 1.1, 10.0, noise,
                                     curve);
  found.intensities.push_back(noise);
  return found;
}

Findings EstimateBySegments(Values y) {
  double rough, level, median;
  Values levels;
  CRoughNoiseEst().EstimateNoise(y, 20, 200, levels, rough);
  CMedianNoiseEstimator().MedianNoiseEst(y, kPoints, level, median);
  return {{}, {rough, level, median}};
}

// Has no state of its own. The three suites below feed the same test, so a new method needs just
// one more entry there.
class EveryMethod : public ::testing::TestWithParam<Method> {};

using Finder = CFinderBase;
using Filter = CFilterBase;
INSTANTIATE_TEST_SUITE_P(
    Finders, EveryMethod,
    ::testing::Values(
        Method{"Standard", Find<Finder::STANDARD_FINDER, CStandardFinderParameter>},
        Method{"Sum", Find<Finder::SUM_PEAK_FINDER, CSumPeakFinderParameter>},
        Method{"IonNoise", Find<Finder::SUM_PEAK_FINDER_ION_NOISE, CSumPeakFinderParameter>},
        Method{"Enhanced", Find<Finder::ENH_SUM_PEAK_FINDER, CEnhSumPeakFinderParameter>},
        Method{"Murvek", Find<Finder::MURVEK_FINDER, CMurvekPeakFinderParameter>},
        Method{"Correlation", Find<Finder::CORR_ENH_PEAK_FINDER, CCorrEnhPeakFinderParameter>}),
    [](const auto& info) { return info.param.name; });
INSTANTIATE_TEST_SUITE_P(
    BaseLines, EveryMethod,
    ::testing::Values(
        Method{"Sliding", Subtract<Filter::SLIDING_BASELINE, CSlidingBaseLineParameter>},
        Method{"Median", Subtract<Filter::MEDIAN_BASELINE, CMedianBaseLineParameter>},
        Method{"Hull", Subtract<Filter::CONVEX_HULL_BASELINE, CConvexHullBaseLineParameter>},
        Method{"Hull3", Subtract<Filter::CONVEX_HULL_V3_BASELINE, CConvexHullV3BaseLineParameter>},
        Method{"Tangential", Subtract<Filter::TANGENTIAL_BASELINE, CTangentialBaseLineParameter>},
        Method{"LocalHistogram",
               Subtract<Filter::LOCAL_HISTOGRAM_BASELINE, CLocalHistogramBaseLineParameter>}),
    [](const auto& info) { return info.param.name; });
INSTANTIATE_TEST_SUITE_P(Noise, EveryMethod,
                         ::testing::Values(Method{"Histogram", EstimateByHistogram},
                                           Method{"Segments", EstimateBySegments}),
                         [](const auto& info) { return info.param.name; });

TEST_P(EveryMethod, FindsTheSameInEveryUnit) {
  const Values y = Spectrum();
  // The reference is the method's own answer at unit 1. The test shows that a method is
  // consistent, not that it is right.
  const Findings truth = GetParam().apply(y);
  // Near 1e-5 and 1e5, but powers of two, which round nothing.
  for (const double unit : {0x1p-17, 0x1p17}) {
    SCOPED_TRACE(unit);
    Values scaled = y;
    for (double& intensity : scaled) intensity *= unit;
    const Findings found = GetParam().apply(scaled);
    // A fatal failure here ends the test before the loops can index past the end of the shorter
    // list.
    ASSERT_EQ(found.numbers.size(), truth.numbers.size());
    ASSERT_EQ(found.intensities.size(), truth.intensities.size());
    const auto expectNear = [](double value, double expected) {
      // Relative above 1 and absolute below: a mass of 1005 may be off by 0.001, a width of 0.2 by
      // 1e-6. Inside a lambda ASSERT_NEAR leaves only the lambda, so the loops go on and report
      // each deviation.
      ASSERT_NEAR(value, expected, 1e-6 * std::max(std::abs(expected), 1.0));
    };
    for (std::size_t i = 0; i < truth.numbers.size(); ++i) {
      expectNear(found.numbers[i], truth.numbers[i]);
    }
    for (std::size_t i = 0; i < truth.intensities.size(); ++i) {
      expectNear(found.intensities[i] / unit, truth.intensities[i]);
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
