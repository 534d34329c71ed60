/*
 * Checks the operations on the peaks as one chain, in which each step works on what the step
 * before left. Four masses have three areas here, so the missing last one is followed through as
 * well.
 */
#include "qtx/isotopepatterns/IsotopePatternAttributes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;

TEST(IsotopePatternAttributes, KeepsTheStrongPeaksAndFillsInTheValleys) {
  CIsotopePatternAttributes pattern;
  pattern.Set_Masses({98.0, 99.0, 100.0, 101.0});
  pattern.Set_Intensities({0.05, 0.1, 1.0, 0.8});
  pattern.Set_Area({1.0, 2.0, 3.0});
  pattern.Set_MassMonoisotopicPeak(98.0);
  // The smallest share equals 0.05 / 1.0 and falls short, while 0.1 reaches the limit and stays.
  pattern.ThresholdPattern(0.1);
  pattern.ShiftPattern(1.0);
  pattern.MultiplyIntensity(10.0);
  pattern.MultiplyArea(2.0);
  pattern.ZeroFill_Pattern();
  EXPECT_THAT(pattern.Get_Masses(), ElementsAre(100.0, 100.5, 101.0, 101.5, 102.0));
  EXPECT_THAT(pattern.Get_Intensities(), ElementsAre(1.0, 0.0, 10.0, 0.0, 8.0));
  EXPECT_THAT(pattern.Get_Area(), ElementsAre(4.0, 0.0, 6.0, 0.0, 0.0));
  EXPECT_EQ(pattern.Get_Mass(IIsotopePattern::E_KIND_OF_MASS{7}), 98.0);

  // The limit is now 0.5 * 10 = 5. Two peaks remain, too few for filling.
  pattern.ThresholdPattern(0.5);
  pattern.ZeroFill_Pattern();
  EXPECT_THAT(pattern.Get_Masses(), ElementsAre(101.0, 102.0));
}

}  // namespace
}  // namespace ZELM::QTX
