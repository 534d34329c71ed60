/*
 * Checks the centroid routines in two ways: against tables of worked results and against
 * properties that must hold for random peaks. Call and AreaCall hold the arguments and take the
 * results in the same object, so a test fills one, runs it once and reads it back. Each run
 * constructs a fresh CCentroid, so no buffers carry over from one call to the next. Random peaks
 * come from generators with fixed seeds. They are compared with an independent integration, and
 * with the same peak placed deep inside a long spectrum.
 */
#include "qtx/numerics/Centroid.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

// Arguments and results of one call; -1 marks results that were not written.
struct Call {
  std::vector<double> y;
  int idx = 0;
  double percent = 50.0;
  double baseline = 0.0;
  bool partialEnds = false;
  bool givenMaximum = false;
  double valley = 0.0;
  // A null list and an empty one take different paths: null treats idx as the only peak, while an
  // empty list still goes through the code for several peaks and finds no area.
  bool hasPeaks = false;
  std::vector<int> peaks = {};
  bool riseCheck = false;
  bool cutWidth = false;
  int lo = 0;
  // Lies beyond the data on purpose; both forms cut it down to the last index.
  int hi = 1 << 30;

  int status = -1;
  double centroid = -1.0, height = -1.0;
  double leftLimit = -1.0, rightLimit = -1.0, leftHalf = -1.0, rightHalf = -1.0;

  // Overwrites idx and the results in place. A case that is to run again must be copied first, or
  // the second run starts from the maximum that the first one found.
  Call& OnVector() {
    status =
        CCentroid().StdCentroid(y, lo, hi, idx, percent, centroid, height, leftLimit, rightLimit,
                                leftHalf, rightHalf, baseline, partialEnds, givenMaximum, valley,
                                hasPeaks ? &peaks : nullptr, riseCheck, cutWidth);
    return *this;
  }
  Call& OnArray() {
    status = CCentroid().StdCentroid(y.data(), static_cast<int>(y.size()), lo, hi, idx, percent,
                                     centroid, height, leftLimit, rightLimit, leftHalf, rightHalf,
                                     baseline, partialEnds, givenMaximum, valley,
                                     hasPeaks ? &peaks : nullptr, riseCheck, cutWidth);
    return *this;
  }
  // The order must match that of the expected lists in the table, which are compared by index.
  std::vector<double> Results() const {
    return {1.0 * status, 1.0 * idx, centroid, height, leftLimit, rightLimit, leftHalf, rightHalf};
  }
};

// Status, idx, centroid, height, limits and half-height positions.
TEST(Centroid, ReachesEveryFlagAndCode) {
  // All cases with this profile can be checked by hand: at 50 percent the cut is 1.5, halfway
  // between the values 1 and 2, so the limits are 1.5 and 4.5.
  const std::vector<double> triangle = {0.0, 1.0, 2.0, 3.0, 2.0, 1.0, 0.0};
  // The dip of 6 stays above the cut of 4, so the walks from both tops end at the same limits, 1
  // and 5.
  const std::vector<double> twins = {0.0, 4.0, 8.0, 6.0, 8.0, 4.0, 0.0};
  // The cuts are 2 and 4, which leaves heights of 2 at index 1 and 4 at index 4. The common
  // centroid is (2 * 1 + 4 * 4) / 6 = 3.
  const std::vector<double> apart = {0.0, 4.0, 0.0, 0.0, 8.0, 0.0, 0.0};
  struct Case {
    const char* name;
    Call call;
    std::vector<double> expected;
  };
  // In the valley case the cut is 0.8, but both neighbours of index 2, 4 and 6, are below 7 and
  // end the walk at once. The lines to them do not come down to 0.8, so the crossings are held at
  // the neighbours, 1 and 3. In the tolerated rise 10.5 passes because it is below 1.1 * 10,
  // whereas the given flank fails because 3 exceeds 1.1 * 2.
  const Case cases[] = {
      {"triangle", {.y = triangle, .idx = 3}, {1, 3, 3, 3, 1.5, 4.5, 1.5, 4.5}},
      {"climbs", {.y = triangle, .idx = 1}, {1, 3, 3, 3, 1.5, 4.5, 1.5, 4.5}},
      {"right of equal tops", {.y = {0, 2, 1, 2, 0}, .idx = 2}, {1, 3, 2, 2, 0.5, 3.5, 0, 4}},
      {"half height inside the limits",
       {.y = triangle, .idx = 3, .percent = 20.0},
       {1, 3, 3, 3, 0.6, 5.4, 1.5, 4.5}},
      {"half height outside the limits",
       {.y = triangle, .idx = 3, .percent = 80.0},
       {1, 3, 3, 3, 2.4, 3.6, 1.5, 4.5}},
      {"cut width",
       {.y = triangle, .idx = 3, .percent = 80.0, .cutWidth = true},
       {1, 3, 3, 3, 2.4, 3.6, 2.4, 3.6}},
      {"baseline",
       {.y = triangle, .idx = 3, .percent = 50.0, .baseline = 1.0},
       {1, 3, 3, 3, 2, 4, 2, 4}},
      {"given flank",
       {.y = triangle, .idx = 2, .givenMaximum = true, .riseCheck = true},
       {1008, 2, 2, 2, 2, 2, 1, 2}},
      {"valley ends the peak",
       {.y = {0, 4, 8, 6, 9, 4, 0}, .idx = 2, .percent = 10.0, .givenMaximum = true, .valley = 7.0},
       {1, 2, 2.0585, 8, 1, 3, 0, 3}},
      {"top of the range", {.y = triangle, .idx = 3, .lo = 3}, {1000, 3, 3, 3, 3, 3, 3, 6}},
      {"constant", {.y = {1, 1, 1, 1}, .idx = 2}, {1000, 2, 2, 1, 2, 2, 0, 3}},
      {"index outside", {.y = triangle, .idx = 9}, {1000, 9, 9, -1, 9, 9, 0, 6}},
      {"cut off", {.y = triangle, .idx = 3, .lo = 2}, {1001, 3, 3, 3, 3, 3, 2, 4.5}},
      {"nothing above the cut",
       {.y = triangle, .idx = 3, .percent = 100.0},
       {1003, 3, 3, 3, 3, 3, 1.5, 4.5}},
      {"no data", {.y = {}, .idx = 3}, {1005, 3, -1, -1, -1, -1, -1, -1}},
      {"below the baseline",
       {.y = triangle, .idx = 3, .baseline = 5.0},
       {1006, 3, 3, 3, 3, 3, 0, 6}},
      {"infinite", {.y = {0, 1, HUGE_VAL, 1, 0}, .idx = 2}, {1007, 2, 2, HUGE_VAL, 2, 2, 2, 2}},
      {"foot of a higher peak",
       {.y = {0, 2, 4, 3, 5, 9, 0}, .idx = 2},
       {1008, 2, 2, 4, 2, 2, 1, 3}},
      {"tolerated rise",
       {.y = {0, 2, 10, 9, 10.5, 2, 0}, .idx = 2, .givenMaximum = true, .riseCheck = true},
       {1, 2, 3.018, 10, 1.375, 4.647, 1.375, 4}},
      {"shared region once",
       {.y = twins, .idx = 2, .givenMaximum = true, .hasPeaks = true, .peaks = {2, 4}},
       {1, 2, 3, 8, 1, 5, 1, 5}},
      {"several regions",
       {.y = apart, .idx = 4, .givenMaximum = true, .hasPeaks = true, .peaks = {1, 4}},
       {1, 4, 3, 8, 0.5, 4.5, 0, 4.5}},
      {"several, all too small",
       {.y = apart,
        .idx = 4,
        .baseline = 9.0,
        .givenMaximum = true,
        .hasPeaks = true,
        .peaks = {1, 4}},
       {1003, 4, 4, 8, -1, -1, 0, 6}},
      {"several, none given, index outside",
       {.y = apart, .idx = -5, .givenMaximum = true, .hasPeaks = true},
       {1000, -5, -5, -1, -5, -5, -1, -1}},
      {"several, one outside",
       {.y = apart, .idx = 1, .givenMaximum = true, .hasPeaks = true, .peaks = {1, 8}},
       {1000, 1, 1, 4, 1, 1, 0, 6}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const std::vector<double> results = Call(c.call).OnVector().Results();
    for (std::size_t i = 0; i < results.size(); ++i) {
      // The difference of two infinities is NaN, so a tolerance cannot compare them.
      if (std::isinf(c.expected[i])) {
        EXPECT_EQ(results[i], c.expected[i]);
      } else {
        EXPECT_NEAR(results[i], c.expected[i], 1e-3) << "result " << i;
      }
    }
    // With lo above zero the forms may rightly differ, since the vector form does not see the
    // point before the range.
    if (c.call.lo > 0) continue;
    EXPECT_EQ(Call(c.call).OnArray().Results(), results);
  }
  // The range of an array has a point before it, with which the half height is found.
  EXPECT_EQ(Call({.y = triangle, .idx = 3, .lo = 2}).OnArray().leftHalf, 1.5);
}

// Integrates the linearly interpolated profile above the level piece by piece: Simpson's rule is
// exact for the products of two lines.
double CentroidOfInterpolant(const std::vector<double>& y, double left, double right,
                             double level) {
  double area = 0.0, moment = 0.0;
  for (double from = left; from < right;) {
    // Taking floor plus one, not ceil, makes a whole step from a whole position; ceil would stay
    // there for ever. From 1.5 to 4.5 the pieces end at 2, 3, 4 and 4.5.
    const double to = std::min(std::floor(from) + 1.0, right);
    const auto height = [&](double x) {
      // The segment is chosen by the start of the piece, so its right end is still measured on the
      // same line. The cap keeps i + 1 inside the data.
      const auto i = std::min<std::size_t>(static_cast<std::size_t>(from), y.size() - 2);
      return y[i] + (x - static_cast<double>(i)) * (y[i + 1] - y[i]) - level;
    };
    const double middle = 0.5 * (from + to);
    area += (to - from) * height(middle);
    moment +=
        (to - from) / 6.0 * (from * height(from) + 4.0 * middle * height(middle) + to * height(to));
    from = to;
  }
  return moment / area;
}

// The centre is at most two points from idx, and even the widest peak falls below the lowest cut,
// 5 percent, before either end of the data.
Call RandomPeak(std::mt19937& generator) {
  std::uniform_real_distribution<double> uniform;
  Call call{.y = std::vector<double>(60), .idx = 30, .percent = 5.0 + 80.0 * uniform(generator)};
  // Without the parts between the limits and the nearest points, the centroid would not equal the
  // integral from limit to limit.
  call.partialEnds = true;
  const double width = 3.0 + 4.0 * uniform(generator);
  const double centre = 28.0 + 4.0 * uniform(generator);
  for (int i = 0; i < 60; ++i) {
    call.y[i] = std::exp(-0.5 * std::pow((i - centre) / width, 2)) + 0.01 * uniform(generator);
  }
  return call;
}

TEST(Centroid, IsTheCentreOfTheInterpolatedProfile) {
  std::mt19937 generator(1);
  int found = 0;
  for (int i = 0; i < 200; ++i) {
    const Call call = RandomPeak(generator).OnVector();
    if (call.status != CQTXError::QTX_OK) continue;
    ++found;
    // Equals the cut level of the call only because the baseline is zero.
    const double level = 0.01 * call.percent * call.height;
    EXPECT_NEAR(call.centroid,
                CentroidOfInterpolant(call.y, call.leftLimit, call.rightLimit, level), 1e-12);
  }
  // Failed calls are skipped above, so without this count the test would pass even if none
  // succeeded.
  EXPECT_GT(found, 150);
}

TEST(Centroid, IsTheSameInASpectrumAsAlone) {
  // Near this index neighbouring doubles are 2^-30 apart, about 9.3e-10, so the tolerance of 2e-9
  // below allows roughly two such steps.
  constexpr int kOffset = 1 << 22;
  // The filler dwarfs the peaks, whose height is about 1, so a value taken from outside the range
  // would show in the results.
  std::vector<double> spectrum(kOffset + 100, 1e9);
  std::mt19937 generator(2);
  for (int i = 0; i < 20; ++i) {
    Call alone = RandomPeak(generator);
    if (i % 2 == 1) {
      alone.givenMaximum = alone.hasPeaks = true;
      // idx itself is not listed, so in these rounds height keeps its -1 in both calls.
      alone.peaks = {alone.idx - 1, alone.idx + 2};
    }
    Call within = alone;
    alone.OnVector();

    std::ranges::copy(within.y, spectrum.begin() + kOffset);
    // Swapping lends the long vector to the call without copying it. It must be swapped back
    // before the next round, which writes at kOffset again.
    within.y.swap(spectrum);
    within.idx += kOffset;
    for (int& peak : within.peaks) peak += kOffset;
    // Only the vector form puts the bounds in order; the array form takes them as they stand.
    within.lo = kOffset + 59;
    within.hi = kOffset;  // either order will do
    within.OnVector();
    within.y.swap(spectrum);

    EXPECT_EQ(within.status, alone.status);
    EXPECT_EQ(within.idx, alone.idx + kOffset);
    EXPECT_EQ(within.height, alone.height);
    EXPECT_NEAR(within.centroid, alone.centroid + kOffset, 2e-9);
    EXPECT_NEAR(within.leftLimit, alone.leftLimit + kOffset, 2e-9);
    EXPECT_NEAR(within.rightLimit, alone.rightLimit + kOffset, 2e-9);
    EXPECT_NEAR(within.leftHalf, alone.leftHalf + kOffset, 2e-9);
    EXPECT_NEAR(within.rightHalf, alone.rightHalf + kOffset, 2e-9);
  }
}

struct AreaCall {
  int idx = 30;
  int status = -1;
  double centroid = -1.0, height = -1.0, leftLimit = -1.0, rightLimit = -1.0;
  double width = -1.0, area = -1.0;

  AreaCall& On(const std::vector<double>& y, int lo = 0, int hi = 1 << 30, double percent = 20.0) {
    status = CCentroid().AreaBasedCentroid(y, lo, hi, idx, percent, centroid, height, leftLimit,
                                           rightLimit, width, area, 0.0);
    return *this;
  }
};

TEST(AreaBasedCentroid, MeasuresAGaussian) {
  std::vector<double> y(64);
  // The centre lies between points, so the highest sample is about 49.86 instead of 50, and width
  // and area can only come close to the ideal values.
  for (int i = 0; i < 64; ++i) y[i] = 50.0 * std::exp(-0.5 * std::pow((i - 31.3) / 4.0, 2));
  const AreaCall call = AreaCall().On(y);
  ASSERT_EQ(call.status, 1);
  EXPECT_EQ(call.idx, 31);
  EXPECT_NEAR(call.centroid, 31.3, 0.02);
  EXPECT_NEAR(call.width, 4.0 * 2.3548, 0.05);
  // The area of a Gaussian is height * sigma * sqrt(2 * pi), here about 501.3.
  EXPECT_NEAR(call.area, 50.0 * 4.0 * std::sqrt(2.0 * std::acos(-1.0)), 4.0);

  AreaCall array;
  array.status = CCentroid().AreaBasedCentroid(y.data(), 64, 0, 63, array.idx, 20.0, array.centroid,
                                               array.height, array.leftLimit, array.rightLimit,
                                               array.width, array.area, 0.0);
  EXPECT_EQ(array.status, 1);
  EXPECT_EQ(array.centroid, call.centroid);
  EXPECT_EQ(array.area, call.area);
}

TEST(AreaBasedCentroid, ReachesEveryCode) {
  std::vector<double> narrow(64), wide(64);
  narrow[30] = 1.0;
  // Falls by 1 per point and never below 67, far above the cut of 20.
  for (int i = 0; i < 64; ++i) wide[i] = 100.0 - std::abs(i - 30);
  EXPECT_EQ(AreaCall().On({}).status, CQTXError::CENTROID_ARRAY);
  EXPECT_EQ(AreaCall().On(narrow, 31).status, CQTXError::CENTROID_MAX_OUT_OF_RANGE);
  EXPECT_EQ(AreaCall().On(wide).status, CQTXError::CENTROID_LIM_OUT_OF_RANGE);
  // The limits are 29.2 and 30.8, which leaves just three points to integrate: 29, 30 and the
  // crossing at 30.8.
  EXPECT_EQ(AreaCall().On(narrow).status, CQTXError::CENTROID_INTEGRATION_ERROR);
}

}  // namespace
}  // namespace ZELM::QTX
