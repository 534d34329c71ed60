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
    for (std::size_t i = 0; i < whole.size(); i += 2 + random() % 100) {
      if (!rest.empty()) behindGaps.push_back(rest.size());
      for (const std::size_t end = i + 1 + random() % 20; i < end && i < whole.size(); ++i) {
        rest.push_back(whole[i]);
      }
    }
    for (const AxisGap& gap : FindGaps(rest)) found.push_back(gap.next);
    EXPECT_EQ(found, behindGaps) << power;
  }
  const std::vector<AxisGap> gaps = FindGaps(std::vector{0.0, 1.0, 2.0, 9.0, 10.0, 10.0, 11.5});
  ASSERT_EQ(gaps.size(), 1u);
  EXPECT_EQ(gaps[0].next, 3u);
  EXPECT_EQ(gaps[0].spacing, 1.0);
}

TEST(AxisGaps, AreNotWhereAnAxisBecomesCoarser) {
  std::vector<double> axis;
  for (double mass = 400.0; mass < 600.0; mass += mass < 500.0 ? 0.005 : 0.1) axis.push_back(mass);
  EXPECT_TRUE(FindGaps(axis).empty());
  for (double& mass : axis) mass = -mass;
  std::ranges::reverse(axis);
  EXPECT_TRUE(FindGaps(axis).empty());
  axis.clear();
  for (int frequency = 5000; frequency > 0; --frequency) axis.push_back(1e5 / frequency);
  EXPECT_TRUE(FindGaps(axis).empty());
  const std::vector<double> withoutGaps[] = {
      {}, {1.0}, {1.0, 9.0}, {1.0, 1.0, 1.0}, {9.0, 2.0, 1.0}};
  for (const std::vector<double>& few : withoutGaps) {
    EXPECT_TRUE(FindGaps(few).empty());
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
