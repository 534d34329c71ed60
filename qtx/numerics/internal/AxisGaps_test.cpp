/*
 * Checks FindGaps from both sides on synthetic axes. The first test cuts holes into complete axes
 * and expects the index behind each hole; the second takes axes whose spacing jumps, alternates or
 * repeats without a missing point, and expects nothing. The random numbers start from the default
 * seed, so each run sees the same islands.
 */
#include "qtx/numerics/internal/AxisGaps.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace ZELM::QTX::internal {
namespace {

TEST(AxisGaps, AreWhereAtLeastTwoPointsAreMissing) {
  std::mt19937 random;
  for (const double power : {0.0, 0.5, 2.0}) {  // ion traps, flight times, frequencies
    std::vector<double> whole;
    for (double mass = 200.0; mass < 2000.0; mass += 0.02 * std::pow(mass / 200.0, power)) {
      whole.push_back(mass);
    }
    EXPECT_TRUE(FindGaps(whole).empty()) << power;
    std::vector<double> rounded = whole;
    for (double& mass : rounded) mass = std::round(100.0 * mass) / 100.0;
    EXPECT_TRUE(FindGaps(rounded).empty()) << power;

    std::vector<double> rest;
    std::vector<std::size_t> behindGaps, found;
    // The inner loop leaves i at the first point it did not take, so the step of 2 to 101 drops at
    // least two points: an island that ends at point 4 leaves i at 5, and the next begins at 7 or
    // later.
    for (std::size_t i = 0; i < whole.size(); i += 2 + random() % 100) {
      if (!rest.empty()) behindGaps.push_back(rest.size());
      for (const std::size_t end = i + 1 + random() % 20; i < end && i < whole.size(); ++i) {
        rest.push_back(whole[i]);
      }
    }
    for (const AxisGap& gap : FindGaps(rest)) found.push_back(gap.next);
    EXPECT_EQ(found, behindGaps) << power;

    found.clear();
    rest.resize(9);  // three peaks
    for (const std::size_t peak : {0, 1, 2}) {
      std::copy_n(whole.begin() + peak * (whole.size() - 3) / 2, 3, rest.begin() + 3 * peak);
    }
    for (const AxisGap& gap : FindGaps(rest)) found.push_back(gap.next);
    EXPECT_EQ(found, (std::vector<std::size_t>{3, 6})) << power;
  }
  for (const double start : {0.0, -20.0}) {
    // The steps are 0, 1, 1, 7, 1, 0 and 1.5. The 7 before index 4 is the one gap; doubled points
    // and the 1.5 are none.
    std::vector<double> axis = {0.0, 0.0, 1.0, 2.0, 9.0, 10.0, 10.0, 11.5};
    for (double& value : axis) value += start;
    const std::vector<AxisGap> gaps = FindGaps(axis);
    ASSERT_EQ(gaps.size(), 1u);
    EXPECT_EQ(gaps[0].next, 4u);
    EXPECT_EQ(gaps[0].spacing, 1.0);
  }
}

TEST(AxisGaps, AreNotWhereAnAxisIsComplete) {
  std::vector<double> coarser, finer, inParts, ofTwoScans, downToNoFrequency;
  for (double mass = 400.0; mass < 600.0; mass += mass < 500.0 ? 0.005 : 0.1) {
    coarser.push_back(mass);
    finer.push_back(-mass);
  }
  for (double mass = 400.0; mass < 600.0; mass += std::fmod(mass, 2.0) < 1.0 ? 0.02 : 0.1) {
    inParts.push_back(mass);
  }
  for (int i = 0; i < 1000; ++i) {
    for (const double spacing : {0.1, 0.10003}) ofTwoScans.push_back(400.0 + spacing * i);
  }
  // The last two steps are 16667 and 50000: even threefold growth is no gap here.
  for (int frequency = 5000; frequency > 0; --frequency) {
    downToNoFrequency.push_back(1e5 / frequency);
  }
  std::ranges::sort(finer);
  std::ranges::sort(ofTwoScans);
  std::vector<std::vector<double>> axes = {
      coarser, finer, inParts,    ofTwoScans,      downToNoFrequency,
      {},      {1.0}, {1.0, 9.0}, {1.0, 1.0, 1.0}, {9.0, 2.0, 1.0}};
  for (double start = -6.0; start < 0.0; start += 0.25) {  // masses are mirrored at flight time 0
    axes.emplace_back();
    // The square keeps its sign. A start of -1.5 gives -2.25, -0.25, 0.25 and 2.25, steps that
    // shrink to 0.5 and grow again.
    for (double time = start; time < 100.0; ++time) axes.back().push_back(time * std::abs(time));
  }
  for (const std::vector<double>& axis : axes) {
    EXPECT_TRUE(FindGaps(axis).empty()) << &axis - axes.data();
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
