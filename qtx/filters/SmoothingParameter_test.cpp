/*
 * Checks how the filter parameters answer settings outside what a filter can do. Some values are
 * clamped and accepted, others are refused with false, and the getters then show what is still
 * held. Assignment between parameters of different filters and the index lists of the sliding sum
 * are covered as well.
 */
#include "qtx/filters/SmoothingParameter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

using ::testing::ElementsAre;

TEST(SmoothingParameter, RefusesOrClampsWhatAFilterCannotDo) {
  CSavitskyGolayParameter parabola;
  CGaussParameter gauss;
  CFourierParameter fourier;
  CHaarSmoothParameter haar;
  CSGDerivativeParameter derivative;
  CSlidingSumParameter sums;
  int value = -1;
  EXPECT_TRUE(parabola.Set_SmoothingWidth(1));
  EXPECT_TRUE(parabola.Get_SmoothingWidth(value) && value == 2);
  // After this refusal the getter finds no cycles at all, whereas gauss below still holds its 0
  // after refusing -1.
  EXPECT_FALSE(parabola.Set_Cycles(0));
  EXPECT_FALSE(parabola.Get_Cycles(value));
  EXPECT_TRUE(gauss.Set_Cycles(0));
  EXPECT_FALSE(gauss.Set_Cycles(-1));
  EXPECT_TRUE(gauss.Get_Cycles(value) && value == 0);
  EXPECT_TRUE(fourier.Set_UpperCutOff(-5));
  EXPECT_TRUE(fourier.Get_UpperCutOff(value) && value == 0);
  EXPECT_TRUE(haar.Set_CompressionRate(1.0));
  EXPECT_FALSE(haar.Set_CompressionRate(1.0000001));
  EXPECT_FALSE(derivative.Set_Order(0));
  EXPECT_FALSE(derivative.Set_SmoothingWidth(0));
  EXPECT_FALSE(sums.Set_SummationWidth(1));
}

TEST(SmoothingParameter, TakesOverOnlyTheRangeFromAnotherFilter) {
  CGaussParameter gauss;
  gauss.Set_Cycles(3);
  gauss.Set_StartMass(400.0);
  CFourierParameter fourier;
  fourier.Set_Cycles(2);
  // The 2 cycles set before are gone and the 3 of gauss do not replace them, while the start mass
  // arrives.
  fourier = gauss;
  int cycles = 0;
  double mass = 0.0;
  EXPECT_FALSE(fourier.Get_Cycles(cycles));
  EXPECT_TRUE(fourier.Get_StartMass(mass) && mass == 400.0);
}

TEST(SlidingSumParameter, KeepsItsWidthsWhenNewOnesAreRefused) {
  CSlidingSumParameter parameter;
  // Equal neighbours such as 10, 10 pass, and so do fewer widths than start indices. The refused
  // lists start at 1, fall from 10 to 5, or lack widths or indices.
  EXPECT_TRUE(parameter.Set_VaryingSummationWidth({0, 10, 10, 40}, {3}));
  EXPECT_FALSE(parameter.Set_VaryingSummationWidth({1, 10}, {3, 4}));
  EXPECT_FALSE(parameter.Set_VaryingSummationWidth({0, 10, 5}, {3, 4, 5}));
  EXPECT_FALSE(parameter.Set_VaryingSummationWidth({0, 10}, {}));
  EXPECT_FALSE(parameter.Set_VaryingSummationWidth({}, {3}));
  EXPECT_TRUE(parameter.Has_VaryingSummationWidth());
  EXPECT_THAT(parameter.Get_StartIndices(), ElementsAre(0, 10, 10, 40));
  EXPECT_THAT(parameter.Get_SummationWidths(), ElementsAre(3));
}

}  // namespace
}  // namespace ZELM::QTX
