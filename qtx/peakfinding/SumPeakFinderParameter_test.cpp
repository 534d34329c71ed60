/*
 * Checks what the settings hold at the start, how they fall back to a plain peak width, and what
 * survives copying, assigning and moving. Assignment is tried both from the same class and from
 * another kind of finder settings, where only the shared part may come over.
 */
#include "qtx/peakfinding/SumPeakFinderParameter.h"

#include <gtest/gtest.h>

#include <memory>

namespace ZELM::QTX {

using namespace internal;

namespace {

using Parameter = CSumPeakFinderParameter;

// A second kind of settings with nothing of its own, to serve as the foreign source in an
// assignment.
class COtherFinderParameter : public ParameterKind<COtherFinderParameter, CBaseFinderParameter,
                                                   CParameter::STANDARD_FINDER_PARAMETER> {
 public:
  using ParameterKind::operator=;
};

TEST(SumPeakFinderParameter, HasItsAreaSettingsFromTheStart) {
  const Parameter parameter;
  // These start with values other than the defaults, so the checks pass only if the getters write
  // to them.
  auto areas = CArea::SPLINE;
  auto widths = CAreaWidth::STEADY_FLANKS;
  auto levels = CArea::LEVELS_AT_LIMITS;
  EXPECT_TRUE(parameter.Get_AreaStrategy(areas) && areas == CArea::CUBICS);
  EXPECT_TRUE(parameter.Get_AreaWidthStrategy(widths) && widths == CAreaWidth::SHOULDERED_FLANKS);
  EXPECT_TRUE(parameter.Get_AreaBaseline(levels) && levels == CArea::NO_LEVELS);
  EXPECT_TRUE(parameter.Get_CheckNoiseAgainstOne());
  EXPECT_EQ(parameter.Get_NoiseEstimationParameters().Get_NoiseEstimationAlgorithmID(),
            INoiseParameter::NOISE_ESTIMATION_DEFAULT);

  // Only the answers of the getters are checked below, so these need no values.
  bool use;
  double resolution, start, end;
  int points, steps;
  Parameter::ENUM_ITERATION_MODE mode;
  EXPECT_FALSE(parameter.Get_IntensitiesFromAreaWidth(use));
  EXPECT_FALSE(parameter.Get_Resolution(resolution, points) || parameter.Has_ResolutionMode());
  EXPECT_FALSE(parameter.Get_VaryingPeakWidth(start, end, steps));
  EXPECT_FALSE(parameter.Get_IterateDetectMode(mode) || parameter.Has_IterateDetectValid());
}

TEST(SumPeakFinderParameter, TakesAWidthThatDoesNotVaryForThePeakWidth) {
  Parameter parameter;
  double start = 0.0, end = 0.0;
  int steps = 0;
  // Equal widths don't vary, whatever the number of segments, so 0.2 becomes the peak width.
  parameter.Set_VaryingPeakWidth(0.2, 0.2, 5);
  EXPECT_TRUE(parameter.Get_PeakWidth(start) && start == 0.2);
  // With a single segment the start width wins: 0.1, not 0.3.
  parameter.Set_VaryingPeakWidth(0.1, 0.3, 1);
  EXPECT_TRUE(parameter.Get_PeakWidth(start) && start == 0.1);
  EXPECT_FALSE(parameter.Has_VaryingPeakWidth());
  // The sign of a width is dropped, so -0.1 is read back as 0.1.
  parameter.Set_VaryingPeakWidth(-0.1, 0.3, 4);
  EXPECT_TRUE(parameter.Get_VaryingPeakWidth(start, end, steps));
  EXPECT_TRUE(start == 0.1 && end == 0.3 && steps == 4);
}

TEST(SumPeakFinderParameter, TakesOverTheSharedSettingsOfOtherFinders) {
  Parameter parameter;
  // Neither number is checked or corrected on the way in; both are expected back as they are.
  parameter.Set_Resolution(-5.0, 0);
  parameter.Set_IterateDetectMode(Parameter::ITERATE_ON);
  parameter.Set_CheckNoiseAgainstOne(false);
  parameter.Set_NoiseEstimationParameters(CIonNoiseParameter());
  // The argument may be the object that is being replaced.
  parameter.Set_NoiseEstimationParameters(parameter.Get_NoiseEstimationParameters());

  const std::unique_ptr<CBaseFinderParameter> copy(parameter.Copy());
  // The reset makes sure that what is found below can only have come from the copy, which is
  // assigned through a reference to the base class.
  parameter = Parameter();
  parameter = *copy;
  double resolution = 0.0;
  int points = 1;
  EXPECT_TRUE(parameter.Get_Resolution(resolution, points));
  EXPECT_TRUE(resolution == -5.0 && points == 0);
  EXPECT_TRUE(parameter.Has_IterateDetectValid());
  EXPECT_EQ(parameter.Get_NoiseEstimationParameters().Get_NoiseEstimationAlgorithmID(),
            INoiseParameter::NOISE_ESTIMATION_ION_STATISTICS);

  COtherFinderParameter other;
  other.Set_ThreshSN(7.0);
  // The cast selects the assignment of the base class, although the two objects are of different
  // classes.
  static_cast<CBaseFinderParameter&>(parameter) = other;
  double ratio = 0.0;
  auto areas = CArea::CUBICS;
  EXPECT_TRUE(parameter.Get_ThreshSN(ratio) && ratio == 7.0);
  // The area strategy is unset here and not back at CUBICS, which is the state that
  // InvalidateParameter leaves. The noise check and the noise settings have no unset state and
  // return to their defaults.
  EXPECT_FALSE(parameter.Get_AreaStrategy(areas));
  EXPECT_FALSE(parameter.Has_ResolutionMode() || parameter.Has_IterateDetectValid());
  EXPECT_TRUE(parameter.Get_CheckNoiseAgainstOne());
  EXPECT_EQ(parameter.Get_NoiseEstimationParameters().Get_NoiseEstimationAlgorithmID(),
            INoiseParameter::NOISE_ESTIMATION_DEFAULT);
}

TEST(SumPeakFinderParameter, StillHasNoiseSettingsAfterAMove) {
  CSumPeakFinderParameter source;
  const CSumPeakFinderParameter target = std::move(source);
  // The source is read after the move on purpose: its getter must still find an object to refer
  // to, which is the shared default when the pointer is null.
  EXPECT_EQ(source.Get_NoiseEstimationParameters().GetClassID(),
            target.Get_NoiseEstimationParameters().GetClassID());
}

}  // namespace
}  // namespace ZELM::QTX
