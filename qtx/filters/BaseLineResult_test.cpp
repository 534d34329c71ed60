/*
 * Checks that a baseline result passes to another one whole, replacing what the target held, and
 * that a result of another class neither receives it nor fills it.
 */
#include "qtx/filters/BaseLineResult.h"

#include <gtest/gtest.h>

#include "qtx/filters/SmoothingResult.h"

namespace ZELM::QTX {
namespace {

// The line runs through the origin, so Line(2.0) is 20 at mass 10 and Line(3.0) is 30.
CFunction Line(double slope) {
  int error = 0;
  return CFunction(CFunction::FM_LINEAR, {0.0, 100.0}, {0.0, 100.0 * slope}, error);
}

TEST(BaseLineResult, IsDeliveredAsAWholeToItsOwnClassAlone) {
  CBaseLineResult source, target;
  source.Set_Noise(0.0);
  source.Set_NoiseFunction(Line(2.0));
  target.Set_Average(5.0);

  int error = -1;
  source.GetResult(target, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  double value = -1.0;
  CFunction noise = Line(3.0), baseLine = Line(3.0);
  EXPECT_TRUE(target.Get_Noise(value) && value == 0.0);
  EXPECT_FALSE(target.Get_Average(value));
  EXPECT_TRUE(target.Get_NoiseFunction(noise));
  EXPECT_EQ(noise(10.0, 1), 20.0);
  EXPECT_FALSE(target.Get_BaseLineFunction(baseLine));
  // The failed getter leaves the function passed in as it was, with slope 3.
  EXPECT_EQ(baseLine(10.0, 1), 30.0);

  CSmoothingResult smoothing;
  smoothing.Set_NoiseLevel({1.0});
  source.GetResult(smoothing, error);
  EXPECT_EQ(error, CQTXError::UNKNOWN);
  EXPECT_EQ(smoothing.Get_NoiseLevel().size(), 1u);

  // Assigning a result of another class empties the target.
  target = smoothing;
  EXPECT_FALSE(target.Get_Noise(value));
  target = static_cast<const CBaseFilterResult&>(source);
  EXPECT_TRUE(target.Get_Noise(value));
  target.InvalidateResult();
  EXPECT_FALSE(target.Get_Noise(value));
}

}  // namespace
}  // namespace ZELM::QTX
