/*
 * Checks how LineMerger joins lines, one at a time with Add and by whole spectra with AddSpectrum,
 * and what Lines then delivers. The sums are plain counters here, so they tell how many lines went
 * into one.
 */
#include "qtx/numerics/internal/LineMerger.h"

#include <gtest/gtest.h>

#include <random>

namespace ZELM::QTX::internal {
namespace {

using Merger = LineMerger<int>;

TEST(LineMerger, ALineJoinsTheNearestOneAtTheirWeightedMean) {
  Merger merger(MassTolerance::Absolute(0.75));
  // 10.5 lies 0.5 from both 10.0 and 11.0. Joining the latter, of weight 3, moves it to 11.0 - 0.5
  // * 1 / 4 = 10.875. The last two lines do not count, one for its weight and one for its mass.
  for (const Merger::Line& line : std::vector<Merger::Line>{{11.0, 3.0, 1},
                                                            {10.0, 1.0, 1},
                                                            {10.5, 1.0, 1},
                                                            {9.25, 1.0, 1},
                                                            {5.0, 0.0, 1},
                                                            {NAN, 1.0, 1}}) {
    merger.Add(line);
  }
  const auto lines = merger.Lines();
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_EQ(lines[0].mass, 9.25);  // exactly a width away
  EXPECT_EQ(lines[1].mass, 10.0);
  EXPECT_EQ(lines[2].mass, 10.875);  // of two equally near lines the upper one takes it
  EXPECT_EQ(lines[2].sums, 2);
}

TEST(LineMerger, NewLinesOfOneSpectrumMeetOnlyOnDelivery) {
  Merger merger(MassTolerance::PPM(1000.0));
  // Only 100.0 is there when the others are compared, so each of them starts a line. On delivery
  // 200.0 takes in its three neighbours, with the mean 200.015; 200.04 is near enough too, but is
  // the fourth and stays alone.
  merger.AddSpectrum({{100.0, 1.0, 1},
                      {200.0, 1.0, 1},
                      {200.01, 1.0, 1},
                      {200.02, 1.0, 1},
                      {200.03, 1.0, 1},
                      {200.04, 1.0, 1}});
  const auto lines = merger.Lines();
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_NEAR(lines[1].mass, 200.015, 1e-12);
  EXPECT_EQ(lines[2].sums, 1);
}

TEST(LineMerger, KeepsOrderWeightAndCentreOfRandomSpectra) {
  std::mt19937 random;
  std::uniform_real_distribution<double> uniform(1.0, 50.0);
  Merger merger(MassTolerance::Absolute(0.1));
  double weight = 0.0, moment = 0.0;
  for (int spectrum = 0; spectrum < 20; ++spectrum) {
    // The masses are in no order, so AddSpectrum has to sort its new lines before it merges them
    // in.
    std::vector<Merger::Line> lines(100);
    for (auto& line : lines) {
      line = {uniform(random), uniform(random), 1};
      weight += line.weight;
      moment += line.weight * line.mass;
    }
    merger.AddSpectrum(lines);
  }
  const auto lines = merger.Lines();
  EXPECT_TRUE(std::ranges::is_sorted(lines, {}, &Merger::Line::mass));
  // Joining adds the weights and keeps the sum of weight times mass, so both totals must return to
  // zero up to rounding.
  for (const auto& line : lines) {
    weight -= line.weight;
    moment -= line.weight * line.mass;
  }
  EXPECT_NEAR(weight, 0.0, 1e-8);
  EXPECT_NEAR(moment, 0.0, 1e-6);
}

}  // namespace
}  // namespace ZELM::QTX::internal
