/*
 * Checks the tolerance predicates at their limits, then the vector comparisons for length, NaN and
 * empty input.
 */
#include "qtx/foundation/CompareVectors.h"

#include <gtest/gtest.h>

#include <limits>

namespace ZELM::QTX {
namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(CompareVectors, HoldsValuesToItsTolerance) {
  // The tolerance 0.5 is exact in binary, so the limit cases below do not hang on rounding.
  const CAbsoluteAccuracyPredicate<double, void> absolute(0.5);
  const CMeanRelativeAccuracyPredicate<double, void> meanRelative(0.5);
  const CRelativeAccuracyPredicate<double, void> relative(0.5);
  struct Case {
    double a, b;
    bool isAbsolute, isMeanRelative, isRelative;
  };
  // For 1 and 3 the difference is 2: the mean relative limit 0.5 * 4 = 2 just admits it, the
  // relative limit 0.5 * 1 does not. For 1 and 1.5 the absolute test fails, as 0.5 is not below
  // 0.5.
  const Case cases[] = {
      {1.0, 1.5, false, true, true},    {1.0, 1.4999, true, true, true},
      {1.0, 3.0, false, true, false},   {1.0, 3.0001, false, false, false},
      {0.0, 0.0, true, true, true},     {kNaN, kNaN, true, true, true},
      {kNaN, 1.0, false, false, false},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(absolute(c.a, c.b), c.isAbsolute) << c.a << ' ' << c.b;
    EXPECT_EQ(meanRelative(c.a, c.b), c.isMeanRelative) << c.a << ' ' << c.b;
    EXPECT_EQ(relative(c.a, c.b), c.isRelative) << c.a << ' ' << c.b;
  }
}

TEST(CompareVectors, ComparesShapeAndElements) {
  const CCompareVectors<double> compare(0.5);
  EXPECT_TRUE(compare.CheckAbsVectorIdentity({1.0, kNaN}, {1.1, kNaN}));
  EXPECT_FALSE(compare.CheckAbsVectorIdentity({1.0, 2.0}, {1.0}));
  EXPECT_TRUE(compare.CheckMeanRelativeVectorIdentity({1.0}, {3.0}));
  // Plain equality is used here, so NaN differs even from itself.
  EXPECT_FALSE(compare.CheckIntVectorIdentity({kNaN}, {kNaN}));
  EXPECT_TRUE(CCompareVectors<unsigned int>(0).CheckIntVectorIdentity({1, 2}, {1, 2}));
  EXPECT_FALSE(compare.CheckAbsVecVecIdentity({{1.0, 2.0}}, {{1.0}}));
  EXPECT_TRUE(compare.CheckMeanRelativeVecVecIdentity({}, {}));
}

}  // namespace
}  // namespace ZELM::QTX
