/*
 * Compares dilation and erosion with flat windows, of one width or of widths that vary along the
 * data, with the maximum or minimum of each window taken directly. The random tests draw data from
 * the fixture, filter copies in place and check them against ByDefinition. The last test covers
 * refused calls, which must leave the data as they were, and empty input.
 */
#include "qtx/numerics/filters1d/Morphology.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using Morphology = CMorphology<double>;

const CMorphologyCoreAlgorithms<double> kMorphology;

// The extremum of each window by its definition.
std::vector<double> ByDefinition(const std::vector<double>& x, const std::vector<int>& widthOfPoint,
                                 bool dilation) {
  const int size = static_cast<int>(x.size());
  std::vector<double> result;
  for (int i = 0; i < size; ++i) {
    // Windows are cut off at the ends of the data: width 5 at point 1 of 6 covers the points 0 to
    // 3.
    const auto first = x.begin() + std::max(0, i - widthOfPoint[i] / 2);
    const auto last = x.begin() + std::min(size, i + widthOfPoint[i] / 2 + 1);
    result.push_back(dilation ? *std::max_element(first, last) : *std::min_element(first, last));
  }
  return result;
}

class MorphologyOfRandomData : public testing::Test {
 protected:
  int Pick(int count) { return std::uniform_int_distribution(0, count - 1)(m_random); }

  std::vector<double> Values() {
    std::vector<double> x(1 + Pick(60));
    for (double& value : x) value = Pick(30);
    return x;
  }

  std::mt19937 m_random{4};
};

TEST_F(MorphologyOfRandomData, FixedWidthEqualsTheDefinition) {
  for (int run = 0; run < 3000; ++run) {
    const std::vector<double> x = Values();
    // Odd widths that fit into the data: 6 values allow 1, 3 and 5.
    const int width = 1 + 2 * Pick((static_cast<int>(x.size()) + 1) / 2);
    const std::vector<int> widthOfPoint(x.size(), width);
    std::vector<double> dilated = x;
    std::vector<double> eroded = x;
    ASSERT_EQ(kMorphology.Dilation1DFixedFlatSE(dilated, width), Morphology::MORPHOLOGY_OK);
    ASSERT_EQ(kMorphology.Erosion1DFixedFlatSE(eroded, width), Morphology::MORPHOLOGY_OK);
    ASSERT_EQ(dilated, ByDefinition(x, widthOfPoint, true)) << x.size() << " " << width;
    ASSERT_EQ(eroded, ByDefinition(x, widthOfPoint, false)) << x.size() << " " << width;
  }
}

TEST_F(MorphologyOfRandomData, VariableWidthEqualsTheDefinition) {
  int accepted = 0;
  for (int run = 0; run < 20000; ++run) {
    const std::vector<double> x = Values();
    std::vector<int> widths;
    std::vector<int> widthOfPoint;
    // A width holds for as many points as it is wide. Together the widths must cover more points
    // than there are: 3 and 3 are too short for 6 values.
    while (widthOfPoint.size() <= x.size()) {
      const int previous = widths.empty() ? Pick(9) : widths.back();
      // The next width is odd and at most twice the previous one plus 1, so 3 is followed by 1, 3,
      // 5 or 7.
      widths.push_back(2 * Pick(previous + 1) + 1);
      widthOfPoint.insert(widthOfPoint.end(), widths.back(), widths.back());
    }
    std::vector<double> dilated = x;
    const auto status = kMorphology.Dilation1DVariableWidthFlatSE(dilated, widths);
    if (status != Morphology::MORPHOLOGY_OK) {
      ASSERT_EQ(dilated, x);
      continue;
    }
    ++accepted;
    std::vector<double> eroded = x;
    kMorphology.Erosion1DVariableWidthFlatSE(eroded, widths);
    ASSERT_EQ(dilated, ByDefinition(x, widthOfPoint, true)) << testing::PrintToString(widths);
    ASSERT_EQ(eroded, ByDefinition(x, widthOfPoint, false)) << testing::PrintToString(widths);
  }
  // Refused widths skip the comparison, so enough runs must get through for the test to mean
  // something.
  EXPECT_GT(accepted, 1000);
}

TEST(Morphology, RefusesWidthsThatDoNotFit) {
  const std::vector<double> x{3, 1, 4, 1, 5, 9};
  std::vector<double> values = x;
  // Zero, even, longer than the 6 values, and the largest unsigned number.
  for (const unsigned int width : {0u, 4u, 7u, static_cast<unsigned int>(-1)}) {
    EXPECT_EQ(kMorphology.Erosion1DFixedFlatSE(values, width), Morphology::MORPHOLOGY_WIDTH);
  }
  const struct {
    std::vector<int> widths;
    Morphology::E_ERRORCODES status;
  } kCases[] = {
      {{3, 4}, Morphology::MORPHOLOGY_WIDTH},     {{3, -1, 5}, Morphology::MORPHOLOGY_WIDTH},
      {{7}, Morphology::MORPHOLOGY_WIDTH},        {{5, 1, 3}, Morphology::MORPHOLOGY_NEIGHBOURS},
      {{3, 3}, Morphology::MORPHOLOGY_TOO_SHORT}, {{}, Morphology::MORPHOLOGY_OK},
  };
  for (auto [widths, status] : kCases) {
    EXPECT_EQ(kMorphology.Dilation1DVariableWidthFlatSE(values, widths), status);
  }
  // The calls above share this vector, so one comparison covers them.
  EXPECT_EQ(values, x);

  EXPECT_EQ(kMorphology.Dilation1DFixedFlatSE(nullptr, nullptr, 3, 3),
            Morphology::MORPHOLOGY_WIDTH);
  // Empty data are accepted although the width exceeds their length.
  std::vector<double> none;
  EXPECT_EQ(kMorphology.Erosion1DFixedFlatSE(none, 3), Morphology::MORPHOLOGY_OK);
}

}  // namespace
}  // namespace ZELM::QTX
