/*
 * Tests single peak records: which of two comes first, and when two count as equivalent. Sample
 * gives records that know the same values and differ by a chosen amount, so that a test can tell
 * the effect of a tolerance from that of a missing value.
 */
#include "qtx/peakfinding/PeakRecord.h"

#include <gtest/gtest.h>

#include <cmath>

namespace ZELM::QTX {
namespace {

TEST(PeakRecord, ComesBeforeAnotherOnlyWhenBothKnowTheValue) {
  tagPeakFinderResult light, heavy, unknown, notANumber;
  light.Set_Mass(100.0);
  heavy.Set_Mass(200.0);
  notANumber.Set_Mass(std::nan(""));
  EXPECT_TRUE(tagPeakFinderResult::cmp_MassAsc(light, heavy));
  EXPECT_FALSE(tagPeakFinderResult::cmp_MassAsc(heavy, light));
  EXPECT_TRUE(tagPeakFinderResult::cmp_MassDesc(heavy, light));
  EXPECT_FALSE(tagPeakFinderResult::cmp_MassDesc(light, light));
  // NaN is treated like an unknown value, although its flag is set: neither record comes before
  // the other.
  for (const auto& other : {unknown, notANumber}) {
    EXPECT_FALSE(tagPeakFinderResult::cmp_MassDesc(light, other));
    EXPECT_FALSE(tagPeakFinderResult::cmp_MassDesc(other, light));
  }
  EXPECT_FALSE(tagPeakFinderResult::cmp_AreaAsc(light, heavy));
}

// A record whose values all differ by a little from those of Sample(0).
tagPeakFinderResult Sample(double change) {
  tagPeakFinderResult peak;
  peak.Set_PeakIndex(7);
  peak.Set_DoubleIndex(100.0 + change);
  peak.Set_Mass(100.0 + change);
  peak.Set_Intensity(100.0 + change);
  peak.Set_Width(100.0 + change);
  peak.Set_Area(100.0 + change);
  peak.Set_Goodness(100.0 + change);
  return peak;
}

TEST(PeakRecord, IsComparedByAToleranceForEachQuantity) {
  const tagPeakFinderResult peak = Sample(0.0);
  const tagPeakFinderResult other = Sample(1.0);
  // |a - b| = 1, |a + b| = 201
  for (int i = 0; i < 9; ++i) {
    const auto agree = [&](double tolerance) {
      // All tolerances but the one under test accept every difference. The last is NaN instead of
      // negative, which must have the same effect.
      double t[9] = {-1, -1, -1, -1, -1, -1, -1, -1, std::nan("")};
      t[i] = tolerance;
      return peak.CheckEquivalence(other, t[0], t[1], t[2], t[3], t[4], t[5], t[6], t[7], t[8]);
    };
    EXPECT_TRUE(agree(-1.0)) << i;
    EXPECT_FALSE(agree(0.0)) << i;
    EXPECT_EQ(agree(1.0), i >= 3) << i;  // absolute differences must be below the tolerance
    // The relative limit is 0.005 * 201 = 1.005, just above the difference of 1; with 0.0049 it is
    // 0.9849, just below.
    EXPECT_EQ(agree(0.005), i >= 3) << i;
    EXPECT_FALSE(agree(0.0049)) << i;
  }
}

TEST(PeakRecord, DiffersFromOneThatKnowsOtherValuesOrHasAnotherPeakIndex) {
  const auto agree = [](const tagPeakFinderResult& a, const tagPeakFinderResult& b) {
    return a.CheckEquivalence(b, -1, -1, -1, -1, -1, -1, -1, -1, -1);
  };
  const tagPeakFinderResult peak = Sample(0.0);
  tagPeakFinderResult other = Sample(50.0);
  // Negative tolerances let even 100 and 150 agree, so the failures below come from the flags and
  // the peak index alone.
  EXPECT_TRUE(agree(peak, other));
  other.Unset_Width();
  EXPECT_EQ(other.m_dWidth, 0.0);
  EXPECT_FALSE(agree(peak, other));
  other = peak;
  other.Set_PeakIndex(8);
  EXPECT_FALSE(agree(peak, other));
  // An invalidated record equals a new one, with flags unset and values back at 0.
  other.Invalidate();
  EXPECT_TRUE(agree(other, tagPeakFinderResult()));
  EXPECT_EQ(other.m_dMass, 0.0);
}

}  // namespace
}  // namespace ZELM::QTX
