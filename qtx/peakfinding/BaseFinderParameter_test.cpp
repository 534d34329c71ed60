/*
 * Checks the settings that influence each other in the finder parameters: resolving power, peak
 * width, calibrator and summation width, the two forms of noise, and the calibrator that the
 * baseline shares. A small concrete class stands in for a real finder, and a linear calibrator
 * keeps the expected numbers simple. The remaining tests cover defaults and the ownership of
 * copies.
 */
#include "qtx/peakfinding/BaseFinderParameter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "qtx/calibration/LinearCalibrationConstants.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The base class is abstract and its constructor protected, so the tests need a class derived from
// it.
class CTestFinderParameter : public ParameterKind<CTestFinderParameter, CBaseFinderParameter,
                                                  CParameter::STANDARD_FINDER_PARAMETER> {
 public:
  using ParameterKind::operator=;
  // Known to the derived class alone, so it shows whether a copy through the base class is
  // complete.
  double own = 0.0;
};

// A data point every 0.025 units of mass: a peak of 0.1 at half maximum is 4 points wide.
CCalibrator Calibrator() { return CCalibrator(CLinearCalibrationConstants(0.0, 0.025)); }

// Gives -1 for a width that is not set, relying on the getter to leave its argument alone in that
// case.
int SummationWidth(const CBaseFinderParameter& parameter) {
  int width = -1;
  parameter.Get_SummationWidth(width);
  return width;
}

TEST(BaseFinderParameter, AsksForAreasAndWidthsUnlessToldOtherwise) {
  const CTestFinderParameter parameter;
  bool use = false;
  EXPECT_TRUE(parameter.Get_CalculateArea(use) && use);
  EXPECT_TRUE(parameter.Get_CalculateWidth(use) && use);
  // This switch is a plain bool, so its getter returns true even though nobody has set it.
  EXPECT_TRUE(parameter.Get_CentroidMultiplePeaks(use) && !use);
  double value = 0.0;
  EXPECT_FALSE(parameter.Get_ThreshSN(value));
  EXPECT_EQ(SummationWidth(parameter), -1);
}

TEST(BaseFinderParameter, SumsOverThePeakWidthThatTheResolvingPowerImplies) {
  CTestFinderParameter parameter;
  // Neither 0 nor NaN is a resolving power. Both calls must leave it unset.
  parameter.Set_ResolutionPowerAtMZ(0.0, 1000.0);
  parameter.Set_ResolutionPowerAtMZ(std::nan(""), 1000.0);
  double power = 0.0, mz = 0.0;
  EXPECT_FALSE(parameter.Get_ResolutionPowerAtMZ(power, mz));

  parameter.Set_ResolutionPowerAtMZ(10000.0, 1000.0);
  // Without a calibrator the mass width cannot be turned into points. Setting one makes up for it:
  // 1000 / 10000 = 0.1 is 4 points, and 0.7 of that rounds to 3.
  EXPECT_EQ(SummationWidth(parameter), -1);
  parameter.Set_Calibrator(Calibrator());
  EXPECT_EQ(SummationWidth(parameter), 3);

  // The other order of calls has to give the same width.
  CTestFinderParameter reversed;
  reversed.Set_Calibrator(Calibrator());
  reversed.Set_ResolutionPowerAtMZ(10000.0, 1000.0);
  EXPECT_EQ(SummationWidth(reversed), 3);
}

TEST(BaseFinderParameter, APeakWidthReplacesTheResolvingPower) {
  CTestFinderParameter parameter;
  parameter.Set_ResolutionPowerAtMZ(10000.0, 1000.0);
  parameter.Set_PeakWidth(0.2);
  // Starting from -1 shows that the getter really writes the 0 left by the peak width.
  double power = 0.0, mz = -1.0;
  EXPECT_TRUE(parameter.Get_ResolutionPowerAtMZ(power, mz));
  EXPECT_EQ(power, 10000.0);
  EXPECT_EQ(mz, 0.0);
  parameter.Set_Calibrator(Calibrator());
  // The power is still set, but its mass of 0 keeps the new calibrator from deriving a width.
  EXPECT_EQ(SummationWidth(parameter), -1);
  // Neither does a calibrator without constants know a width.
  parameter.Set_Calibrator(CCalibrator());
  parameter.Set_ResolutionPowerAtMZ(10000.0, 1000.0);
  EXPECT_EQ(SummationWidth(parameter), -1);
}

TEST(BaseFinderParameter, KeepsAnAverageNoiseAlsoAsAFunction) {
  CTestFinderParameter parameter;
  parameter.Set_Noise(5.0);
  CFunction noise;
  double average = 0.0;
  EXPECT_TRUE(parameter.Get_Noise(average) && average == 5.0);
  ASSERT_TRUE(parameter.Get_Noise(noise));
  // The function must hold far outside any real spectrum, and for negative masses too.
  for (const double mass : {-1e9, 0.0, 500.0, 1e300}) EXPECT_EQ(noise(mass, 1), 5.0);

  CTestFinderParameter other;
  other.Set_Noise(noise);
  EXPECT_TRUE(other.Has_NoiseFunctionObject());
  // The link goes one way: a function, even a constant one, does not provide an average.
  EXPECT_FALSE(other.Has_AverageNoiseValue());
}

TEST(BaseFinderParameter, MayBeHandedItsOwnCalibratorAndBaseline) {
  CTestFinderParameter parameter;
  CMedianBaseLineParameter baseLine;
  baseLine.Set_Flatness(0.3);
  // The baseline is set first, so it has to receive the calibrator later, through Set_Calibrator.
  parameter.Set_BaseLineParameter(&baseLine);
  parameter.Set_Calibrator(Calibrator());

  CCalibrator* calibrator = nullptr;
  CBaseLineParameter* held = nullptr;
  ASSERT_TRUE(parameter.Get_Calibrator(calibrator));
  // The argument is the very object being replaced. Releasing it before copying would read freed
  // memory; the same goes for the baseline below.
  parameter.Set_Calibrator(*calibrator);
  ASSERT_TRUE(parameter.Get_BaseLineParameter(held));
  parameter.Set_BaseLineParameter(held);

  double flatness = 0.0;
  ASSERT_TRUE(parameter.Get_BaseLineParameter(held));
  EXPECT_TRUE(held->Get_Flatness(flatness) && flatness == 0.3);
  ASSERT_TRUE(held->Get_Calibrator(calibrator));
  // Index 4 at 0.025 per point is mass 0.1, so the baseline's calibrator has come through both
  // replacements.
  EXPECT_EQ(calibrator->IndexToMass(4), 0.1);

  parameter.Set_BaseLineParameter(nullptr);
  // The getter does not write here, so the pointer still has its old value and must not be used
  // any more.
  EXPECT_FALSE(parameter.Get_BaseLineParameter(held));
}

TEST(BaseFinderParameter, CopiesOwnTheirCalibrator) {
  auto source = std::make_unique<CTestFinderParameter>();
  source->Set_Calibrator(Calibrator());
  source->Set_MaxNumberOfPeaks(10);
  source->Set_MaxNumberOfPeaksCriteria(CBaseFinderParameter::SORT_AREA_DESC);
  source->own = 2.0;
  const std::unique_ptr<CBaseFinderParameter> copy(source->Copy());
  // With the source gone, a calibrator that was merely shared would no longer be there to read.
  source.reset();

  CCalibrator* calibrator = nullptr;
  ASSERT_TRUE(copy->Get_Calibrator(calibrator));
  EXPECT_EQ(calibrator->IndexToMass(4), 0.1);
  EXPECT_EQ(AsExactly<CTestFinderParameter>(*copy)->own, 2.0);

  // One call clears both the count and the order, as they limit the peaks only together.
  copy->Unset_MaxNumberOfPeaks();
  unsigned int count = 0;
  CBaseFinderParameter::ENUM_SORTCRITERIA order;
  EXPECT_FALSE(copy->Get_MaxNumberOfPeaks(count));
  EXPECT_FALSE(copy->Get_MaxNumberOfPeaksCriteria(order));
}

}  // namespace
}  // namespace ZELM::QTX
