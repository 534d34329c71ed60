// What all finders of plain peaks have in common, through the facade.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <numeric>
#include <random>
#include <tuple>

#include "qtx/filters/BaseLineResult.h"
#include "qtx/peakfinding/CorrEnhPeakFinderParameter.h"
#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"
#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/testing/PeakSearch.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace peak_search;
using ::testing::DoubleNear;
using ::testing::IsEmpty;
using ::testing::Pointwise;

constexpr double kSigma = 0.06;

// Makes new settings at each call, so that a test may change them without touching another. The
// pointer to the base gives all finders one function type, which the table below can hold.
template <class Parameter>
std::shared_ptr<CBaseFinderParameter> MakeSettings() {
  auto settings = std::make_shared<Parameter>(Settings<Parameter>(kSigma));
  settings->Set_Noise(3.0);
  return settings;
}

struct Finder {
  const char* name;
  CFinderBase::STRATEGY_ID id;
  std::shared_ptr<CBaseFinderParameter> (*settings)();
  int missed, invented;  // at most, of the peaks in noise
  // Without noise. There the baselines of the correlation finder cut into a peak.
  double massError = kStep, heightError = 10.0;
  // False for a finder that passes over limits in its settings. The test of the limits then
  // expects the full list from it, so the flag has to change once the finder reads them.
  bool readsLimits = true;
};

class EveryFinder : public ::testing::TestWithParam<Finder> {
 protected:
  CFinderBase finder = MakeFinder(GetParam().id, *GetParam().settings());
  int error = CQTXError::QTX_OK;
};

// The empty first argument leaves the test names without a prefix, and the last one appends the
// name of the row, as in EveryFinder.FindsPeaksInNoise/Sum, so these names have to differ. The
// correlation finder may miss one of the 20 peaks in noise.
INSTANTIATE_TEST_SUITE_P(, EveryFinder,
                         ::testing::Values(Finder{"Standard", CFinderBase::STANDARD_FINDER,
                                                  MakeSettings<CStandardFinderParameter>, 0, 0},
                                           Finder{"Sum", CFinderBase::SUM_PEAK_FINDER,
                                                  MakeSettings<CSumPeakFinderParameter>, 0, 0},
                                           Finder{"Enhanced", CFinderBase::ENH_SUM_PEAK_FINDER,
                                                  MakeSettings<CEnhSumPeakFinderParameter>, 0, 0},
                                           Finder{"Murvek", CFinderBase::MURVEK_FINDER,
                                                  MakeSettings<CMurvekPeakFinderParameter>, 0, 0},
                                           Finder{"Correlation", CFinderBase::CORR_ENH_PEAK_FINDER,
                                                  MakeSettings<CCorrEnhPeakFinderParameter>, 1, 0,
                                                  kSigma, 200.0, false}),
                         [](const auto& info) { return info.param.name; });

// An export may leave out points that are zero.
TEST_P(EveryFinder, GivesNoWrongMassesWhenPointsAreMissing) {
  const std::vector<Gaussian> truth = {{1020.0, kSigma, 300.0}, {1045.0, kSigma, 500.0}};
  const std::vector<double> all = Spectrum(truth, 5000);
  std::vector<double> x, y;
  for (std::size_t i = 0; i < all.size(); ++i) {
    // Leaves two islands of points around the peaks. At a height of 300 the signal falls below 0.5
    // about 3.6 standard deviations, or 0.21, from the centre. A mass counted from the index would
    // then put the second peak far too low, because the gap has no points.
    if (all[i] < 0.5) continue;
    x.push_back(kFirstMass + kStep * i);
    y.push_back(all[i]);
  }
  finder.Detect(&x, &y, error);
  // The standard finder is expected to go by the masses in x. The others have to refuse such a
  // spectrum and deliver no peaks.
  const bool takesMassesOfPoints = GetParam().id == CFinderBase::STANDARD_FINDER;
  EXPECT_EQ(error, takesMassesOfPoints ? CQTXError::QTX_OK : CQTXError::QTX_ARRAYSIZE);
  const Peaks peaks = PeaksOf(finder);
  ASSERT_EQ(peaks.size(), takesMassesOfPoints ? truth.size() : 0u);
  for (std::size_t k = 0; k < peaks.size(); ++k) {
    EXPECT_NEAR(peaks[k].m_dMass, truth[k].centre, kStep);
  }
}

// Adds noise with mean 0 and standard deviation 1, so points off the peaks can be negative. The
// fixed seed gives all finders the same data.
std::vector<double> InNoise(const std::vector<Gaussian>& truth, int size) {
  std::vector<double> y = Spectrum(truth, size);
  std::mt19937 random(3);
  std::normal_distribution<double> noise;
  for (double& intensity : y) intensity += noise(random);
  return y;
}

// Counts the true peaks that have a found one within half a standard deviation. A true peak counts
// once however many lie near it, so a second hit shows up as an invented peak in the caller.
std::ptrdiff_t CountFound(const std::vector<Gaussian>& truth, const Peaks& peaks) {
  return std::ranges::count_if(truth, [&](const Gaussian& peak) {
    return std::ranges::any_of(
        peaks, [&](const auto& p) { return std::abs(p.m_dMass - peak.centre) < 0.5 * peak.sigma; });
  });
}

TEST_P(EveryFinder, FindsPeaksInNoise) {
  std::vector<Gaussian> truth;
  // 7 and 20 have no common factor, so i * 7 % 20 takes each value from 0 to 19 once and mixes the
  // heights from 20 to 305. The first four are 20, 125, 230 and 35.
  for (int i = 0; i < 20; ++i)
    truth.push_back({1002.0 + 2.3013 * i, kSigma, 20.0 + 15.0 * (i * 7 % 20)});
  const Peaks peaks = Detect(finder, InNoise(truth, 5000));
  const auto found = CountFound(truth, peaks);
  EXPECT_LE(std::ssize(truth) - found, GetParam().missed);
  EXPECT_LE(std::ssize(peaks) - found, GetParam().invented);
}

// As in imaging. One strong peak leaves the others and the noise far below the mean.
TEST(StandardAndMurvekFinder, FindWeakPeaksInSpectraNormalisedToAMeanOfOne) {
  std::vector<Gaussian> truth = {{1003.0, kSigma, 1e5}};
  for (int i = 1; i < 20; ++i) truth.push_back({1003.0 + 2.3 * i, kSigma, 50.0 + 15.0 * i});
  std::vector<double> y = InNoise(truth, 5000);
  const double mean = std::accumulate(y.begin(), y.end(), 0.0) / std::ssize(y);
  // Changes the unit and nothing else: heights and noise shrink by the same factor. A finder that
  // took 1 in this unit for the least noise would lose the weak peaks, which start at 65 against
  // the 1e5 of the first.
  for (double& intensity : y) intensity /= mean;
  const CMedianBaseLineParameter median;
  const CSlidingBaseLineParameter sliding;
  for (const CBaseLineParameter* baseLine :
       std::initializer_list<const CBaseLineParameter*>{&median, &sliding}) {
    // Takes the settings by value, so each finder starts from its defaults. No noise is set, so it
    // has to come with the baseline.
    const auto find = [&](CFinderBase::STRATEGY_ID id, auto settings) {
      settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
      settings.Set_BaseLineParameter(baseLine);
      settings.Set_ThreshSN(3.0);
      return CountFound(truth, Detect(id, settings, y));
    };
    EXPECT_EQ(find(CFinderBase::STANDARD_FINDER, CStandardFinderParameter()), std::ssize(truth));
    EXPECT_EQ(find(CFinderBase::MURVEK_FINDER, CMurvekPeakFinderParameter()), std::ssize(truth));
  }
}

// As peaks of high masses are in flight-time spectra.
TEST_P(EveryFinder, FindsPeaksMuchWiderThanTheWidthThatIsSet) {
  std::vector<Gaussian> truth;
  // The standard deviation is 0.36 where the settings expect 0.06. The height of 12 is 4 times the
  // noise that is set. CountFound allows 0.18 here, and extra peaks do not fail the test.
  for (int i = 0; i < 10; ++i) truth.push_back({1005.0 + 9.0 * i, 6.0 * kSigma, 12.0});
  EXPECT_EQ(CountFound(truth, Detect(finder, InNoise(truth, 10000))), std::ssize(truth));
}

TEST_P(EveryFinder, FindsAPeakOnceWhereverItLies) {
  for (double mass = 1001.0; mass < 1005.0; mass += 0.0731) {
    const Peaks peaks = Detect(finder, Spectrum({{mass, kSigma, 500.0}}, 600));
    ASSERT_EQ(peaks.size(), 1u) << mass;
    EXPECT_NEAR(peaks[0].m_dMass, mass, GetParam().massError);
    EXPECT_NEAR(peaks[0].m_dIntensity, 500.0, GetParam().heightError);
  }
}

TEST_P(EveryFinder, LimitsLeaveThePeaksThatPassThem) {
  const std::vector<double> y = Spectrum({{1001.5, kSigma, 100.0},
                                          {1003.0, kSigma, 900.0},
                                          {1004.5, kSigma, 300.0},
                                          {1006.0, kSigma, 700.0},
                                          {1007.5, kSigma, 500.0}});
  const auto keep = [](CBaseFinderParameter& settings, unsigned int count,
                       CBaseFinderParameter::ENUM_SORTCRITERIA order) {
    settings.Set_MaxNumberOfPeaks(count);
    settings.Set_MaxNumberOfPeaksCriteria(order);
  };
  using S = CBaseFinderParameter;
  // Each row has a limit and the masses that remain. The relative threshold is in percent of the
  // highest peak: 60% of 900 is 540, which 900 and 700 pass. The ratio of 200 with the noise of 3
  // asks for a height of 600, which leaves the same two. The three highest are expected in order
  // of mass, although height decides.
  const struct {
    const char* name;
    std::function<void(S&)> set;
    std::vector<double> masses;
  } limits[] = {
      {"none", [](S&) {}, {1001.5, 1003.0, 1004.5, 1006.0, 1007.5}},
      {"least", [](S& s) { s.Set_MinimumIntensity(400.0); }, {1003.0, 1006.0, 1007.5}},
      {"highest", [](S& s) { s.Set_MaximumIntensity(600.0); }, {1001.5, 1004.5, 1007.5}},
      {"relative", [](S& s) { s.Set_RelativeThresholdBasePeak(60.0); }, {1003.0, 1006.0}},
      {"ratio", [](S& s) { s.Set_ThreshSN(200.0); }, {1003.0, 1006.0}},
      {"start", [](S& s) { s.Set_StartMass(1003.7); }, {1004.5, 1006.0, 1007.5}},
      {"end", [](S& s) { s.Set_EndMass(1005.3); }, {1001.5, 1003.0, 1004.5}},
      {"three highest",
       [&](S& s) { keep(s, 3, S::SORT_INTENSITY_DESC); },
       {1003.0, 1006.0, 1007.5}},
      {"two lightest", [&](S& s) { keep(s, 2, S::SORT_MASS_ASC); }, {1001.5, 1003.0}},
  };
  for (const auto& [name, set, masses] : limits) {
    // New settings for each row, or the limits of earlier rows would add up.
    const auto settings = GetParam().settings();
    set(*settings);
    std::vector<double> found;
    for (const auto& peak : Detect(GetParam().id, *settings, y)) found.push_back(peak.m_dMass);
    EXPECT_THAT(found, Pointwise(DoubleNear(GetParam().massError),
                                 GetParam().readsLimits ? masses : limits[0].masses))
        << name;
  }
}

TEST_P(EveryFinder, AnswersPointsFromThePreparedSpectrumAlsoAsACopy) {
  CSumPeakFinderResult found;
  for (const double mass : {1003.0, 1006.0}) {
    std::vector<double> y = Spectrum({{mass, kSigma, 500.0}, {1008.0, kSigma, 800.0}});
    // The assignment yields error itself, so the code is reset and handed over by reference in one
    // step.
    finder.PreparePointDetect(nullptr, &y, error = 0);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    ASSERT_TRUE(finder.PointDetect(mass + 0.05, found, error));
    ASSERT_EQ(found.Size(), 1);
    EXPECT_NEAR(found.m_dMass[0], mass, GetParam().massError);
  }
  const double height = found.m_dIntensity[0];
  CFinderBase copy = finder;
  // Resets the original, so that the copy has to answer from what it holds itself.
  finder = CFinderBase(GetParam().id);
  // Setting the same parameter again must not drop the prepared spectrum, because the next point
  // is asked for without a new preparation.
  copy.SetParameter(*GetParam().settings(), error);
  ASSERT_TRUE(copy.PointDetect(1006.0, found, error));
  EXPECT_EQ(found.m_dIntensity[0], height);
  // No peak at a mass is an answer and not a failure, so the error stays QTX_OK.
  EXPECT_FALSE(copy.PointDetect(500.0, found, error));
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(Detect(copy, Spectrum({{1001.0, kSigma, 500.0}, {1009.0, kSigma, 500.0}})).size(), 2u);
}

TEST_P(EveryFinder, KeepsNothingOfTheSpectrumBeforeAFailure) {
  // Makes sure that there is a peak to lose. Otherwise the empty list at the end would prove
  // nothing.
  ASSERT_EQ(Detect(finder, Spectrum({{1003.0, kSigma, 500.0}})).size(), 1u);
  finder.Detect(nullptr, nullptr, error);
  EXPECT_NE(error, CQTXError::QTX_OK);
  EXPECT_THAT(PeaksOf(finder), IsEmpty());
}

TEST_P(EveryFinder, FindsTheSameAsANewOneAfterOtherSpectra) {
  std::mt19937 random(1);
  // The lengths fall and rise again, so that leftovers of a longer spectrum would show up in a
  // shorter one. Height and scatter go with the length, from 500 and 2.5 at 5000 points to 15 and
  // 0.075 at 150, which would reveal a threshold that was kept.
  for (const int size : {5000, 3000, 150, 4000}) {
    std::vector<double> y = Spectrum({{1001.0, kSigma, 500.0}, {1017.0, kSigma, 0.1 * size}}, size);
    std::normal_distribution<double> background(20.0, size / 2000.0);
    for (double& intensity : y) intensity += background(random);
    // Detect may change the intensities in place, so the new finder needs its own copy. Both have
    // to come out equal.
    std::vector<double> yOfNew = y;
    CFinderBase newFinder = MakeFinder(GetParam().id, *GetParam().settings());
    finder.Detect(nullptr, &y, error);
    newFinder.Detect(nullptr, &yOfNew, error);
    EXPECT_EQ(y, yOfNew) << size;
    const auto values = [](const auto& peak) {
      return std::tuple(peak.m_dMass, peak.m_dIntensity, peak.m_dArea);
    };
    EXPECT_TRUE(std::ranges::equal(PeaksOf(finder), PeaksOf(newFinder), {}, values, values))
        << size;
  }
}

TEST_P(EveryFinder, BearsShortAndBrokenSpectra) {
  for (const int size : {0, 1, 2, 3, 7, 30}) {
    std::vector<double> y(size, 0.0);
    finder.Detect(nullptr, &y, error);
    EXPECT_THAT(PeaksOf(finder), IsEmpty()) << size;
  }
  // 1e308 is finite, but the sum of two such points exceeds the largest double, about 1.8e308, and
  // becomes infinite. What is found in these spectra is left open. The finder has to return and
  // then to find the peak of a good spectrum again.
  for (const double broken : {std::nan(""), std::numeric_limits<double>::infinity(), 1e308}) {
    std::vector<double> y = Spectrum({{1003.0, kSigma, 500.0}, {1007.0, kSigma, 500.0}});
    y[0] = y[100] = y[302] = broken;
    finder.Detect(nullptr, &y, error);
  }
  EXPECT_EQ(Detect(finder, Spectrum({{1003.0, kSigma, 500.0}})).size(), 1u);
}

TEST_P(EveryFinder, TakesNoMassesFromACalibratorWithoutConstants) {
  const auto settings = GetParam().settings();
  settings->Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, 0.0)));
  finder.SetParameter(*settings, error);
  std::vector<double> y = Spectrum({{1003.0, kSigma, 500.0}});
  finder.Detect(nullptr, &y, error);
  EXPECT_NE(error, CQTXError::QTX_OK);
}

TEST_P(EveryFinder, RefusesForeignClasses) {
  finder.SetParameter(CMedianBaseLineParameter(), error);
  EXPECT_NE(error, CQTXError::QTX_OK);
  // A refused parameter leaves the earlier settings in force. The peak also gives GetResult
  // something to deliver when it refuses the wrong class below.
  ASSERT_EQ(Detect(finder, Spectrum({{1003.0, kSigma, 500.0}})).size(), 1u);
  CBaseLineResult other;
  finder.GetResult(other, error);
  EXPECT_NE(error, CQTXError::QTX_OK);
}

// A finder with a baseline against the filter, its noise, and the finder without one.
template <class Parameter>
void ExpectPeaksAsAfterTheFilter(CFinderBase::STRATEGY_ID id, CFilterBase::E_FilterMode mode,
                                 const CBaseLineParameter& baseLine) {
  std::vector<double> y(5000);
  std::mt19937 random(5);
  std::normal_distribution<double> noise(0.0, 5.0);
  for (std::size_t i = 0; i < y.size(); ++i) y[i] = 300.0 - 0.01 * i + noise(random);
  for (int i = 1; i < 10; ++i)
    Gaussian{kFirstMass + 4.7 * i, kSigma, 500.0}.AddTo(y, kFirstMass, kStep);

  Parameter settings;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  settings.Set_PeakWidth(kSigma * internal::kWidthOfSigma);
  settings.Set_ThreshSN(5.0);
  // Copied before the baseline is set, so that the two settings differ in nothing else.
  Parameter afterFilter = settings;
  settings.Set_BaseLineParameter(&baseLine);
  // Has to come before the filter, which works on y in place.
  const Peaks found = Detect(id, settings, y);

  CBaseLineParameter* withCalibrator;
  // Takes the baseline settings back out of the finder's instead of using those passed in, so that
  // the filter works with what the finder has.
  ASSERT_TRUE(settings.Get_BaseLineParameter(withCalibrator));
  int error;
  CFilterBase filter(mode, *withCalibrator, error);
  filter.Filter(nullptr, &y, error);
  CBaseLineResult result;
  filter.GetResult(result, error);
  ASSERT_EQ(error, CQTXError::QTX_OK);
  CFunction noiseOfMass;
  double level = 0.0;
  // A noise that depends on the mass goes before a single level. With neither, the second finder
  // gets no noise.
  if (result.Get_NoiseFunction(noiseOfMass)) {
    afterFilter.Set_Noise(noiseOfMass);
  } else if (result.Get_Noise(level)) {
    afterFilter.Set_Noise(level);
  }
  const Peaks expected = Detect(id, afterFilter, y);

  // The ratio to the noise is among the values, so a finder that takes off the right baseline but
  // uses another noise fails.
  const auto values = [](const auto& peak) {
    return std::tuple(peak.m_dMass, peak.m_dIntensity, peak.m_dSNRatio);
  };
  // Asks for the nine true peaks, since two empty lists would be equal as well.
  EXPECT_GE(found.size(), 9u) << id << " " << mode;
  EXPECT_TRUE(std::ranges::equal(found, expected, {}, values, values)) << id << " " << mode;
}

TEST(PeakFinders, TakeABaselineOffAsItsFilterDoes) {
  const internal::ScratchFolder folder;  // the third hull writes its nodes
  const CConvexHullV2BaseLineParameter secondHull;
  const auto expect = [](CFilterBase::E_FilterMode mode, const CBaseLineParameter& baseLine) {
    ExpectPeaksAsAfterTheFilter<CSumPeakFinderParameter>(CFinderBase::SUM_PEAK_FINDER, mode,
                                                         baseLine);
    ExpectPeaksAsAfterTheFilter<CMurvekPeakFinderParameter>(CFinderBase::MURVEK_FINDER, mode,
                                                            baseLine);
  };
  expect(CFilterBase::SLIDING_BASELINE, CSlidingBaseLineParameter());
  expect(CFilterBase::CONVEX_HULL_BASELINE, CConvexHullBaseLineParameter());
  expect(CFilterBase::CONVEX_HULL_V2_BASELINE, secondHull);
  expect(CFilterBase::CONVEX_HULL_V3_BASELINE, CConvexHullV3BaseLineParameter());

  ExpectPeaksAsAfterTheFilter<CMurvekPeakFinderParameter>(CFinderBase::MURVEK_FINDER,
                                                          CFilterBase::HALVORN_HIST_BASELINE,
                                                          CHalvornHistBaseLineParameter());
  ExpectPeaksAsAfterTheFilter<CStandardFinderParameter>(
      CFinderBase::STANDARD_FINDER, CFilterBase::CONVEX_HULL_V2_BASELINE, secondHull);
  ExpectPeaksAsAfterTheFilter<CEnhSumPeakFinderParameter>(
      CFinderBase::ENH_SUM_PEAK_FINDER, CFilterBase::CONVEX_HULL_V2_BASELINE, secondHull);
}

TEST(PeakFinders, FindCleanPeaksInEveryUnit) {
  const internal::ScratchFolder folder;  // the third hull writes its nodes
  const CConvexHullV3BaseLineParameter hull;
  const CTopHatBaseLineParameter topHat;
  std::vector<Gaussian> truth;
  // Heights of 10, 40, 160, 640 and 2560. In the second unit the highest is 1 and the lowest about
  // 0.004, so a least noise fixed in the unit of the data would hide the peaks.
  for (int k = 0; k < 5; ++k) truth.push_back({1005.0 + 10.0 * k, kSigma, 10.0 * std::pow(4, k)});
  for (const double unit : {1.0, 1.0 / 2560.0}) {
    std::vector<double> y = Spectrum(truth, 5000);
    for (double& intensity : y) intensity *= unit;
    const auto expectAll = [&](CFinderBase::STRATEGY_ID id, auto settings) {
      settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
      for (const CBaseLineParameter* baseLine :
           std::initializer_list<const CBaseLineParameter*>{&hull, &topHat}) {
        settings.Set_BaseLineParameter(baseLine);
        EXPECT_EQ(Detect(id, settings, y).size(), truth.size()) << id << " " << unit;
      }
    };
    expectAll(CFinderBase::STANDARD_FINDER, CStandardFinderParameter());
    expectAll(CFinderBase::SUM_PEAK_FINDER, CSumPeakFinderParameter());
    expectAll(CFinderBase::MURVEK_FINDER, CMurvekPeakFinderParameter());
  }
}

TEST(PeakFinders, CountANoiseBelowOneIonAsOne) {
  std::vector<double> y = Spectrum({{1003.0, kSigma, 2.0}, {1006.0, kSigma, 500.0}});
  // Whole numbers, as counts of ions are. At a threshold of 3 times the noise, a noise of 0.5
  // would ask for 1.5 and let the peak of height 2 through. Taken as 1 it asks for 3, and the peak
  // of 500 alone remains.
  for (double& intensity : y) intensity = std::round(intensity);
  const auto expectOnePeak = [&](CFinderBase::STRATEGY_ID id, auto settings) {
    settings.Set_Noise(0.5);
    EXPECT_EQ(Detect(id, settings, y).size(), 1u) << id;
  };
  expectOnePeak(CFinderBase::STANDARD_FINDER, Settings<CStandardFinderParameter>(kSigma));
  expectOnePeak(CFinderBase::MURVEK_FINDER, Settings<CMurvekPeakFinderParameter>(kSigma));
}

// The median baseline follows a steep matrix in steps, each many times as high as the noise.
template <class Parameter>
void ExpectNoPeaksButTheTrueOnes(CFinderBase::STRATEGY_ID id) {
  std::mt19937 random(2);
  std::normal_distribution<double> noise(0.0, 4.0);
  std::vector<Gaussian> truth;
  for (int k = 0; k < 7; ++k) truth.push_back({1005.0 + 10.0 * k, kSigma, 400.0});
  std::vector<double> y = Spectrum(truth, 8000);
  // The matrix falls from 300 to about 5.5 over the 8000 points, fastest at the start with 0.15 a
  // point. Over 100 points that makes about 15, nearly four times the scatter of 4, so a baseline
  // that goes in steps leaves edges that look like peaks.
  for (std::size_t i = 0; i < y.size(); ++i) y[i] += 300.0 * std::exp(-0.0005 * i) + noise(random);
  Parameter settings;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  const CMedianBaseLineParameter baseLine;
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_PeakWidth(kSigma * internal::kWidthOfSigma);
  settings.Set_ThreshSN(3.0);
  const Peaks peaks = Detect(id, settings, y);
  EXPECT_GE(peaks.size(), truth.size());
  for (const auto& peak : peaks) {
    // The remainder is the signed distance to the nearest of 1005, 1015 and so on: 1014.95 gives
    // -0.05, where fmod would give 9.95. A true peak may be reported more than once.
    EXPECT_NEAR(std::remainder(peak.m_dMass - 1005.0, 10.0), 0.0, 2.0 * kSigma) << peak.m_dMass;
  }
}

TEST(FindersOverAMatrix, TakeNoStepsOfTheBaselineForPeaks) {
  ExpectNoPeaksButTheTrueOnes<CStandardFinderParameter>(CFinderBase::STANDARD_FINDER);
  ExpectNoPeaksButTheTrueOnes<CSumPeakFinderParameter>(CFinderBase::SUM_PEAK_FINDER);
  ExpectNoPeaksButTheTrueOnes<CEnhSumPeakFinderParameter>(CFinderBase::ENH_SUM_PEAK_FINDER);
}

TEST(CorrEnhPeakFinder, PlacesAPeakInNoiseWithinAFifthOfAPoint) {
  CFinderBase finder =
      MakeFinder(CFinderBase::CORR_ENH_PEAK_FINDER, Settings<CCorrEnhPeakFinderParameter>(kSigma));
  // Heights are read after a smoothing with a standard deviation of four points.
  const double smoothedHeight = 500.0 * kSigma / std::hypot(kSigma, 4.0 * kStep);
  // Smoothing one Gaussian with another adds the squares of their standard deviations and keeps
  // the area, so the height above shrinks by the ratio of the old deviation to the new one.
  std::mt19937 random(1);
  std::normal_distribution<double> background(20.0, 1.0);
  for (double mass = 1001.0; mass < 1029.0; mass += 2.3213) {
    std::vector<double> y = Spectrum({{mass, kSigma, 500.0}}, 3000);
    for (double& intensity : y) intensity += background(random);
    const Peaks peaks = Detect(finder, y);
    ASSERT_EQ(peaks.size(), 1u) << mass;
    EXPECT_NEAR(peaks[0].m_dMass, mass, 0.2 * kStep);
    // The background is not taken off, so its 20 are part of the height.
    EXPECT_NEAR(peaks[0].m_dIntensity, 20.0 + smoothedHeight, 2.0) << mass;
  }
}

TEST(CorrEnhPeakFinder, TakesNoNoiseForPeaksWhereThePointsLieWide) {
  constexpr double kWideStep = 0.1;
  std::mt19937 random(1);
  std::normal_distribution<double> noise(300.0, 10.0);
  std::vector<double> y(20000), truth;
  for (double& intensity : y) intensity = noise(random);
  for (double mass = 1005.0; mass < 2990.0; mass += 10.0) {
    truth.push_back(mass);
    Gaussian{mass, 0.1, 1000.0}.AddTo(y, kFirstMass, kWideStep);
  }
  CCorrEnhPeakFinderParameter settings;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kWideStep)));
  std::vector<double> found;
  for (const auto& peak : Detect(CFinderBase::CORR_ENH_PEAK_FINDER, settings, y)) {
    found.push_back(peak.m_dMass);
  }
  // Pointwise compares the number of peaks too, so a single noise peak fails the test.
  EXPECT_THAT(found, Pointwise(DoubleNear(kWideStep), truth));
}

TEST(CorrEnhPeakFinder, ReadsHeightsFromTheSignalThatIsAskedFor) {
  auto settings = Settings<CCorrEnhPeakFinderParameter>(kSigma);
  settings.Set_EnhancedIntensity(true);
  CFinderBase finder = MakeFinder(CFinderBase::CORR_ENH_PEAK_FINDER, settings);
  std::vector<double> y = Spectrum({{1003.0, kSigma, 500.0}}), tooFewMasses(3);
  int error;
  finder.Detect(&tooFewMasses, &y, error);
  ASSERT_EQ(PeaksOf(finder).size(), 1u);
  // Detect has left the enhanced signal in y. The height has to agree with it within 5%, and the
  // next check makes sure that this signal is far enough from the raw 500 to tell the two apart.
  EXPECT_NEAR(PeaksOf(finder)[0].m_dIntensity, y[300], 0.05 * y[300]);
  EXPECT_GT(std::abs(y[300] - 500.0), 100.0);

  // Its own settings outlast those of another finder.
  static_cast<CBaseFinderParameter&>(settings) = CSumPeakFinderParameter();
  // The assignment through the base replaces the common settings alone, so the flag of the derived
  // class has to be there still.
  bool isEnhanced = false;
  EXPECT_TRUE(settings.Get_EnhancedIntensity(isEnhanced) && isEnhanced);
  // The common settings now come from an object without a calibrator, so the earlier one is gone
  // and the finder has to refuse.
  finder.SetParameter(settings, error);
  finder.Detect(nullptr, &y, error);
  EXPECT_EQ(error, CQTXError::CORRENHPEAKFINDER_NOCALIB);

  CFilterBase::E_FilterMode mode;
  EXPECT_FALSE(settings.Set_ChemicalNoiseFilterStrategy(CFilterBase::GAUSS_SMOOTHING));
  EXPECT_FALSE(settings.Get_ChemicalNoiseFilterStrategy(mode));
}

}  // namespace
}  // namespace ZELM::QTX
