/*
 * Checks the rules that the parameter object keeps by itself: which segments it accepts, and how a
 * smoothing width and a noise type follow from other settings.
 */
#include "qtx/chromatography/ChromPeakFinderParameter.h"

#include <gmock/gmock.h>

namespace ZELM::QTX {
namespace {

using Parameter = CChromPeakFinderParameter;

TEST(ChromPeakFinderParameter, SegmentsAscendStrictly) {
  Parameter parameter;
  EXPECT_FALSE(parameter.Set_Segments({}));
  EXPECT_FALSE(parameter.Set_Segments({10, 20, 20}));
  EXPECT_TRUE(parameter.Add_Segments({10, 30}));
  // A refused list adds nothing: 25 lies below the last segment, 30, and the 50 behind it is left
  // out too, as the final 10, 30, 40 shows.
  EXPECT_FALSE(parameter.Add_Segments({25, 50}));
  EXPECT_TRUE(parameter.Add_Segment(40));
  EXPECT_FALSE(parameter.Add_Segment(40));
  EXPECT_THAT(parameter.Get_Segments_Ref(), testing::ElementsAre(10, 30, 40));

  parameter = Parameter();
  EXPECT_FALSE(parameter.Has_Segments());
  EXPECT_TRUE(parameter.Get_Segments_Ref().empty());
}

TEST(ChromPeakFinderParameter, DerivesWidthAndNoise) {
  Parameter parameter;
  for (const unsigned int points : {7, 3, 4, 8}) parameter.Set_PeakParameter(points);
  EXPECT_EQ(internal::SettingOr(parameter, &Parameter::Get_SmoothingWidth, 0), 3u);

  EXPECT_EQ(parameter.Get_NoiseType(), Parameter::NOISE_SLIDING);
  parameter.Set_UseHalvornHistNoise(true);
  EXPECT_EQ(parameter.Get_NoiseType(), Parameter::NOISE_HALVORN_HIST);
  // A type that is set after the flag replaces the one that the flag chose.
  parameter.Set_NoiseType(Parameter::NOISE_HISTOGRAM);
  EXPECT_EQ(parameter.Get_NoiseType(), Parameter::NOISE_HISTOGRAM);

  parameter.Set_Noise(2.5);
  CFunction noise;
  ASSERT_TRUE(parameter.Get_Noise(noise));
  // A noise given as one number becomes a function with this value everywhere, however far out.
  EXPECT_EQ(noise(-1e9), 2.5);
  EXPECT_EQ(noise(1e300), 2.5);
}

}  // namespace
}  // namespace ZELM::QTX
