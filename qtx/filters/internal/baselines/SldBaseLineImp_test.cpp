/*
 * Checks the sliding baseline on generated traces and on short signals written by hand, both
 * directly and through CFilterBase. Trace draws from a generator with its default seed, so equal
 * arguments give equal signals and exact comparisons are possible. Since the state of a filter
 * outlives a call to FilterRange, the tests reset the filter or take a new one where a range has
 * to be filtered from its start again.
 */
#include "qtx/filters/internal/baselines/SldBaseLineImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "qtx/filters/FilterBase.h"

namespace ZELM::QTX {
namespace {

using ::testing::Each;

// Noise around a level that rises, with a peak every 500 points.
std::vector<double> Trace(std::size_t size, double level, double peakHeight) {
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, 2.0);
  std::vector<double> trace(size);
  for (std::size_t i = 0; i < size; ++i) {
    trace[i] = level + 1e-3 * static_cast<double>(i) + noise(random);
    // The first 10 of every 500 points carry the peak, which is 2 percent of the trace.
    if (i % 500 < 10) trace[i] += peakHeight;
  }
  return trace;
}

CSlidingBaseLineParameter Settings(double averagingWidth) {
  CSlidingBaseLineParameter settings;
  settings.Set_AveragingWidth(averagingWidth);
  return settings;
}

double NoiseOf(const CSldBaseLineImp& filter) {
  CBaseLineResult result;
  int error;
  filter.GetResult(result, error);
  // Stays negative when the result holds no noise, so that checks against a positive number fail.
  double noise = -1.0;
  result.Get_Noise(noise);
  return noise;
}

TEST(SlidingBaseLine, FollowsTheLevelUnderPeaksOfAnyHeight) {
  for (const double level : {0.0, 1e8}) {
    for (const double peakHeight : {100.0, 1000.0}) {
      std::vector<double> y = Trace(20000, level, peakHeight), trace = y;
      CSldBaseLineImp filter;
      int error = 0;
      filter.SetParameter(Settings(1000.0), error);
      filter.Filter(nullptr, &y, error);
      EXPECT_EQ(error, CQTXError::QTX_OK);
      double sum = 0.0;
      // Reads points 10010 to 10499, which lie between two peaks. The level rises by 0.001 a
      // point, so an average over 1000 points lags by about 1.
      for (std::size_t i = 10000; i < 10000 + 490; ++i) sum += y[i + 10];
      EXPECT_NEAR(sum / 490.0, 2.0, 2.0);  // the average lags behind
      // 15005 % 500 is 5, so this point lies within a peak.
      EXPECT_NEAR(y[15005], peakHeight, 10.0);
      EXPECT_NEAR(NoiseOf(filter), 6.0, 1.0);

      // The noise of a growing trace includes the rise of 20.
      filter.Reset(error);
      // Without the reset `next` would still be 20,000, and this call would return with nothing
      // done.
      filter.FilterRange(nullptr, &trace, nullptr, 0, 19999, error);
      // An even rise of 20 has a variance of 400 / 12, about 33.3. With the 4 of the noise the
      // standard deviation is 6.1, and three of them are 18.3.
      EXPECT_NEAR(NoiseOf(filter), 3.0 * std::sqrt(4.0 + 400.0 / 12.0), 1.0);
    }
  }
}

TEST(SlidingBaseLine, OverlappingPiecesGiveWhatOneCallGives) {
  CSlidingBaseLineParameter settings = Settings(300.0);
  // Average, noise and width are all given, because they would otherwise depend on the length of
  // the range, and the pieces would start differently from the whole.
  settings.Set_GuessedAverage(50.0);
  settings.Set_GuessedNoise(2.0);
  std::vector<double> trace = Trace(3000, 50.0, 100.0);
  std::vector<double> whole(trace.size()), pieces(trace.size());
  CSldBaseLineImp oneCall, manyCalls;
  int error = 0;
  oneCall.SetParameter(settings, error);
  manyCalls.SetParameter(settings, error);
  std::mt19937 random;
  unsigned int start = 0;
  // A range that begins right behind the one before starts anew.
  for (const unsigned int end : {900u, 2999u}) {
    oneCall.FilterRange(nullptr, &trace, &whole, start, end, error);
    for (unsigned int done = start; done < end;) {
      const auto next = std::min<unsigned int>(done + random() % 100, end);
      // The start falls anywhere from `start` to `done`. From the second piece on it therefore
      // lies below the filter's `next`, and the run continues. A piece may also end at `done`
      // again, and then it does nothing.
      manyCalls.FilterRange(nullptr, &trace, &pieces, start + random() % (done - start + 1), next,
                            error);
      done = next;
    }
    EXPECT_EQ(pieces, whole);
    EXPECT_EQ(NoiseOf(manyCalls), NoiseOf(oneCall));
    start = end + 1;
  }
  EXPECT_EQ(error, CQTXError::QTX_OK);

  // What was filtered is not done again, until the filter is reset.
  std::vector<double> again(trace.size());
  // The range ends at 900, before `next` at 3000, so the call returns without writing and the
  // zeros stay.
  manyCalls.FilterRange(nullptr, &trace, &again, 0, 900, error);
  EXPECT_THAT(again, Each(0.0));
  manyCalls.Reset(error);
  manyCalls.FilterRange(nullptr, &trace, &again, 0, 900, error);
  EXPECT_EQ(again[900], whole[900]);
}

TEST(SlidingBaseLine, FiltersEverySignalAfresh) {
  const std::vector<double> signal = Trace(1000, 50.0, 100.0);
  CFilterBase filter(CFilterBase::SLIDING_BASELINE);
  std::vector<double> first = signal, second = signal;
  // A start value that Filter has to replace: unlike FilterRange it writes the error on success
  // too.
  int error = 7;
  filter.Filter(nullptr, &first, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_NE(first, signal);
  error = 7;
  filter.Filter(nullptr, &second, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(second, first);
}

// Widths of 0 or less count as unset. The flatness then decides, with 5000 as the least: 20,000
// points stay one segment at flatness 0 and become two at 0.0102, while at 1 the least width
// holds. The signal is constant, so the average stays exactly at 5 and every height is 0.
TEST(SlidingBaseLine, AveragingWidthFollowsTheSettings) {
  const struct {
    double width, flatness;  // negative flatness: unset
    std::size_t size;
    double expected;
  } cases[] = {{700, -1, 100, 700},  {0, -1, 100, 5000},        {-3, -1, 20000, 5000},
               {0, 0, 20000, 20000}, {0, 0.0102, 20000, 10000}, {0, 1, 20000, 5000}};
  for (const auto& c : cases) {
    CSlidingBaseLineParameter settings = Settings(c.width);
    if (c.flatness >= 0.0) settings.Set_Flatness(c.flatness);
    int error = 0;
    CFilterBase filter(CFilterBase::SLIDING_BASELINE, settings, error);
    std::vector<double> y(c.size, 5.0);
    filter.Filter(nullptr, &y, error);
    EXPECT_THAT(y, Each(0.0));
    CBaseLineResult result;
    filter.GetResult(result, error);
    double width = 0.0, average = 0.0;
    EXPECT_TRUE(result.Get_AveragingWidth(width));
    EXPECT_TRUE(result.Get_Average(average));
    EXPECT_EQ(width, c.expected);
    EXPECT_EQ(average, 5.0);
  }
}

TEST(SlidingBaseLine, NoiseBecomesZeroWhereAskedFor) {
  CSlidingBaseLineParameter settings;
  settings.Set_NoiseToZero(true);
  settings.Set_GuessedAverage(10.0);
  settings.Set_GuessedNoise(1.0);
  // Raises the bands from 1 to 3, so that 12 and 8, each about 2 from the average, fall within
  // them. 30 lies about 20 above and keeps its height; 1 lies below the lower band and becomes 0
  // as well.
  settings.Set_MinimalNoise(3.0);
  CSldBaseLineImp filter;
  int error = 0;
  filter.SetParameter(settings, error);
  std::vector<double> y{12.0, 8.0, 30.0, 1.0};
  filter.Filter(nullptr, &y, error);
  EXPECT_EQ(y[0], 0.0);
  EXPECT_EQ(y[1], 0.0);
  EXPECT_NEAR(y[2], 20.0, 0.01);
  EXPECT_EQ(y[3], 0.0);
}

// An output of another size is refused even when the range would fit into it, as 0..9 does into 19
// points.
TEST(SlidingBaseLine, RefusesPiecesThatTheTraceDoesNotHave) {
  std::vector<double> trace(20), shorter(19), none;
  const struct {
    std::vector<double>*values, *out;
    unsigned int start, end;
    int error;
  } cases[] = {{nullptr, nullptr, 0, 9, CQTXError::BASELINE_POINTER},
               {&none, nullptr, 0, 0, CQTXError::BASELINE_ARRAYSIZE},
               {&trace, nullptr, 0, 20, CQTXError::BASELINE_ARRAYSIZE},
               {&trace, nullptr, 9, 8, CQTXError::BASELINE_ARRAYSIZE},
               {&trace, &shorter, 0, 9, CQTXError::BASELINE_ARRAYSIZE},
               {&trace, nullptr, 0, 0, CQTXError::QTX_OK}};
  for (const auto& c : cases) {
    CSldBaseLineImp filter;
    // Must start as QTX_OK, since the last case succeeds and a success writes nothing.
    int error = CQTXError::QTX_OK;
    filter.FilterRange(nullptr, c.values, c.out, c.start, c.end, error);
    EXPECT_EQ(error, c.error);
  }
  CSldBaseLineImp filter;
  int error = 0;
  filter.Filter(nullptr, nullptr, error);
  EXPECT_EQ(error, CQTXError::BASELINE_POINTER);
  filter.Filter(nullptr, &none, error);
  EXPECT_EQ(error, CQTXError::BASELINE_ARRAYSIZE);
}

}  // namespace
}  // namespace ZELM::QTX
