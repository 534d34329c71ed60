/*
 * Checks CHistogramNoise on signals at the positions 0, 1, 2 and so on: how many segments it
 * forms, what it answers for few, equal or missing values, and that logarithms don't tie it to a
 * unit. NoiseOf runs the estimate over the whole signal and returns status, average, function and
 * the middles of the segments. Maxima builds a signal with a given number of maxima, on which the
 * number of segments depends.
 */
#include "qtx/noise/HistogramNoise.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;

struct Noise {
  int status;
  // A value that no estimate gives, so an average that was not written stands out.
  double average = -1.0;
  Values positions;
  CFunction function;
};

// The noise of intensities at the positions 0, 1, 2, ..., of which the ends don't count.
Noise NoiseOf(const Values& y, unsigned int maxSegments = 20, double minimalNoise = 0.5,
              bool logScaling = false) {
  Values x;
  for (std::size_t i = 0; i < y.size(); ++i) x.push_back(static_cast<double>(i));
  Noise noise;
  // The range ends at the last position. For an empty signal the end is -1 and lies before the
  // start, which the estimate has to cope with.
  const double end = static_cast<double>(y.size()) - 1.0;
  noise.status = CHistogramNoise().CalculateNoise(x, y, 0, end, logScaling, maxSegments,
                                                  minimalNoise, noise.average, noise.function);
  noise.function.GetXValues(noise.positions);
  return noise;
}

// A signal with a number of maxima that rise from 1 to 2.
Values Maxima(std::size_t count) {
  Values y = {0};
  for (std::size_t i = 0; i < count; ++i) {
    // 7919 is prime and divides none of the counts used, so the remainders run through 0 to count
    // - 1 once each, in a mixed order. The heights are therefore all different, and no segment
    // gets only low ones.
    y.push_back(1.0 + static_cast<double>(i * 7919 % count) / static_cast<double>(count));
    y.push_back(0);
  }
  y.push_back(0);
  return y;
}

TEST(HistogramNoise, CutsTheSpectrumIntoSegments) {
  struct Case {
    std::size_t maxima;
    unsigned int maxSegments;
    std::size_t segments;
  };
  // 450 maxima make nine segments of 50, 900 make six of 150, and 3000 twenty of 150. A limit of 3
  // leaves the nine as they are, 2 and 1 are obeyed, and 0 acts as 1.
  for (const Case& c : {Case{30, 20, 1}, Case{450, 20, 9}, Case{450, 3, 9}, Case{450, 2, 2},
                        Case{450, 1, 1}, Case{450, 0, 1}, Case{900, 20, 6}, Case{3000, 20, 20}}) {
    const Noise noise = NoiseOf(Maxima(c.maxima), c.maxSegments);
    EXPECT_EQ(noise.status, 1);
    EXPECT_EQ(noise.positions.size(), c.segments) << c.maxima;
    EXPECT_GE(noise.average, 1.0);
    // The maxima stay below 2, and the level at the end of their band may lie slightly beyond
    // them.
    EXPECT_LE(noise.average, 2.1);
  }
}

TEST(HistogramNoise, IsOneLevelForFewPoints) {
  const Noise noise = NoiseOf(Maxima(14));  // 30 points, 28 inside
  EXPECT_EQ(noise.status, 1);
  // The single position is the middle of the range from 0 to 29.
  EXPECT_EQ(noise.positions, Values{14.5});
  EXPECT_EQ(noise.average, 1);  // the smallest step between two points
  EXPECT_EQ(noise.function(3, 1), 1);

  Values steps(20);
  for (std::size_t i = 0; i < steps.size(); ++i) steps[i] = 3.0 * static_cast<double>(i);
  EXPECT_EQ(NoiseOf(steps).average, 3);
  // One point has no step to a neighbour, so the minimal noise takes its place.
  EXPECT_EQ(NoiseOf({7}).average, 0.5);
  EXPECT_EQ(NoiseOf({}).average, 0.5);
}

TEST(HistogramNoise, HasALevelForEqualAndMissingIntensities) {
  Values equal(400);
  // Leaves a 0 between any two sevens, so that all maxima have the same height and their values
  // have no spread at all.
  for (std::size_t i = 0; i < equal.size(); i += 2) equal[i] = 7;
  EXPECT_EQ(NoiseOf(equal).average, 7);
  EXPECT_NEAR(NoiseOf(equal, 20, 0.5, true).average, 7, 1e-12);
  EXPECT_EQ(NoiseOf(Values(400, 0.0)).average, 0.5);
  EXPECT_EQ(NoiseOf(Values(400, 0.0), 20, 0.5, true).average, 0.5);
  // Comparisons with NaN are false, so there is no maximum, and the minimal noise must come out
  // instead of NaN.
  EXPECT_EQ(NoiseOf(Values(400, std::nan(""))).average, 0.5);
}

TEST(HistogramNoise, FromLogarithmsHoldsInAnyUnit) {
  for (const double unit : {1.0, 0.01}) {
    Values equal(400);
    for (std::size_t i = 0; i < equal.size(); i += 2) equal[i] = 7.0 * unit;
    EXPECT_NEAR(NoiseOf(equal, 20, 2.0 * unit, true).average / unit, 7.0, 1e-12);
    // A minimal noise of 8 lies above the level of 7 and replaces it. In units of 0.01 the
    // logarithms are negative, which must not upset this comparison.
    EXPECT_NEAR(NoiseOf(equal, 20, 8.0 * unit, true).average / unit, 8.0, 1e-12);
  }

  Values codes(8000), scaled;
  std::mt19937 random;
  std::normal_distribution<double> noise(0.7, 0.7);
  // Gives small whole numbers with many ties and zeros. The minimal noise is 0 below, so no floor
  // can hide a difference between the two units.
  for (double& y : codes) y = std::max(std::round(noise(random)), 0.0);
  for (const double y : codes) scaled.push_back(0.01 * y);
  EXPECT_NEAR(NoiseOf(scaled, 20, 0.0, true).average / 0.01, NoiseOf(codes, 20, 0.0, true).average,
              1e-9);
}

TEST(HistogramNoise, RefusesVectorsOfDifferentLengths) {
  double average = -1;
  CFunction noise;
  EXPECT_EQ(CHistogramNoise().CalculateNoise({1, 2, 3}, {1, 2}, 0, 9, false, 20, 0, average, noise),
            CQTXError::CHISTOGRAMNOISE_ARRAYSIZE);
  EXPECT_EQ(average, -1);
}

TEST(HistogramNoise, TakesInfiniteEndsAsThoseOfTheData) {
  const Values y = Maxima(450);
  Values x(y.size());
  for (std::size_t i = 0; i < y.size(); ++i) x[i] = static_cast<double>(i);
  const double infinity = std::numeric_limits<double>::infinity();
  double average;
  CFunction noise;
  // Infinite bounds must shrink to the first and last position, the range that NoiseOf passes.
  // That is why the results are compared exactly, without a tolerance.
  CHistogramNoise().CalculateNoise(x, y, -infinity, infinity, false, 20, 0.5, average, noise);
  EXPECT_EQ(average, NoiseOf(y).average);
  EXPECT_EQ(noise(100, 1), NoiseOf(y).function(100, 1));
}

}  // namespace
}  // namespace ZELM::QTX
