/*
 * Checks both stored forms of the noise, read through copies held by the base class: the known
 * values come back, and lookups that a form cannot answer give NaN.
 */
#include "qtx/noise/NoiseResult.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

namespace ZELM::QTX {
namespace {

TEST(NoiseResult, KnowsTheNoiseOfDataPoints) {
  CNoiseResultByVector result;
  EXPECT_TRUE(std::isnan(result.Get_AverageNoise()));
  EXPECT_TRUE(std::isnan(result.Get_MinimalNoise()));
  result.Set_NoiseResults({2, 3, 4}, 3, 2);
  const std::unique_ptr<INoiseEstimationResult> copy(result.Copy());
  EXPECT_EQ(copy->GetClassID(), CResult::NOISE_RESULT_BY_VECTOR);
  EXPECT_EQ(copy->Get_NoiseByIndex(2), 4);
  // Three levels have the indices 0 to 2, so 3 is the first one past the end.
  EXPECT_TRUE(std::isnan(copy->Get_NoiseByIndex(3)));
  EXPECT_TRUE(std::isnan(copy->Get_NoiseByMz(2)));
  EXPECT_EQ(copy->Get_AverageNoise(), 3);
  EXPECT_EQ(copy->Get_MinimalNoise(), 2);
}

TEST(NoiseResult, KnowsTheNoiseAtMasses) {
  CNoiseResultByCFunction result;
  // An unfilled result asks a default CFunction, which answers 0 here, while the average is still
  // NaN.
  EXPECT_EQ(result.Get_NoiseByMz(500), 0);
  EXPECT_TRUE(std::isnan(result.Get_AverageNoise()));
  int error;
  // A line through 1 at mass 100 and 2 at mass 200, which gives 1.5 halfway, at 150.
  result.Set_NoiseResults(CFunction(CFunction::FM_LINEAR, {100, 200}, {1, 2}, error), 1.5, 1);
  const std::unique_ptr<INoiseEstimationResult> copy(result.Copy());
  EXPECT_EQ(copy->GetClassID(), CResult::NOISE_RESULT_BY_FUNCTION);
  EXPECT_EQ(copy->Get_NoiseByMz(150), 1.5);
  EXPECT_TRUE(std::isnan(copy->Get_NoiseByIndex(0)));
  EXPECT_EQ(copy->Get_MinimalNoise(), 1);
}

}  // namespace
}  // namespace ZELM::QTX
