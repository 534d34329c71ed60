/*
 * Checks which values a Setting keeps, refuses or moves into range, and what its readers get while
 * it is unset.
 */
#include "qtx/foundation/internal/Setting.h"

#include <gtest/gtest.h>

#include <limits>

namespace ZELM::QTX {

using namespace internal;

namespace {

TEST(Setting, KeepsItsValueWhenTheNewOneIsRefused) {
  Setting<int> width(3);
  int value = -1;
  EXPECT_FALSE(width.SetIf(false, 0));
  EXPECT_FALSE(width.Get(value));
  EXPECT_EQ(value, -1);
  EXPECT_EQ(width.Value(), 3);
  EXPECT_TRUE(width.SetIf(true, 5));
  EXPECT_FALSE(width.SetIf(false, -5));
  EXPECT_TRUE(width.Get(value));
  EXPECT_EQ(value, 5);
}

TEST(Setting, GoesBackToItsFirstValueWhenUnset) {
  Setting<double> level{0.5};
  level.Set(0.25);
  EXPECT_EQ(SettingOr(level, &Setting<double>::Get, 0.75), 0.25);
  level.Unset();
  EXPECT_EQ(level.Value(), 0.5);
  // The setting holds 0.5 again, but SettingOr gives 0.75 because Get reports it as unset.
  EXPECT_EQ(SettingOr(level, &Setting<double>::Get, 0.75), 0.75);
}

TEST(Setting, TakesTheNearestValueOfARange) {
  Setting<double> level;
  EXPECT_TRUE(level.SetClamped(0.5, 0.0, 1.0));
  EXPECT_FALSE(level.SetClamped(1.5, 0.0, 1.0));
  EXPECT_EQ(level.Value(), 1.0);
  // NaN fails both comparisons of the range and is not above high either, so low is what remains.
  EXPECT_FALSE(level.SetClamped(std::numeric_limits<double>::quiet_NaN(), 0.0, 1.0));
  EXPECT_EQ(level.Value(), 0.0);
}

}  // namespace
}  // namespace ZELM::QTX
