/*
 * Pins down how the parameters of the baselines keep, refuse and hand on their settings. A test
 * sets values, then reads both the answer of a getter and the variable it fills, because a refused
 * setting may leave an unset, a clamped or an older value behind. Parameters are passed on through
 * Copy() and through assignment at different class levels, where the static type chosen by a cast
 * decides what is taken over. Instrument modes fill in what was not set by hand.
 */
#include "qtx/filters/BaseLineParameter.h"

#include <gtest/gtest.h>

#include <memory>

#include "qtx/calibration/LinearCalibrationConstants.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

CBaseLineParameter::E_INSTRUMENTMODE Instrument(int mode) {
  return static_cast<CBaseLineParameter::E_INSTRUMENTMODE>(mode);
}

TEST(BaseFilterParameter, KeepsARangeOfMassesFromZeroOn) {
  CBaseLineParameter parameter;
  double mass = -1.0;
  EXPECT_FALSE(parameter.Set_StartMass(-1.0));
  EXPECT_FALSE(parameter.Set_StartMass(std::nan("")));
  EXPECT_FALSE(parameter.Get_StartMass(mass));
  EXPECT_TRUE(parameter.Set_StartMass(0.0));
  EXPECT_TRUE(parameter.Get_StartMass(mass));
  EXPECT_EQ(mass, 0.0);
}

TEST(BaseFilterParameter, OwnsACopyOfTheCalibrator) {
  auto source = std::make_unique<CMedianBaseLineParameter>();
  EXPECT_TRUE(source->Set_Calibrator(CCalibrator(CLinearCalibrationConstants(100.0, 0.5))));
  EXPECT_FALSE(source->Set_Calibrator(CCalibrator()));

  CCalibrator* calibrator = nullptr;
  ASSERT_TRUE(source->Get_Calibrator(calibrator));
  // The argument comes from the parameter itself, so the setter must not give up its old
  // calibrator before it has copied the new one.
  EXPECT_TRUE(source->Set_Calibrator(*calibrator));

  CSlidingBaseLineParameter other;
  other = static_cast<const CBaseFilterParameter&>(*source);
  const std::unique_ptr<CBaseFilterParameter> copy(source->Copy());
  // With the source gone, a calibrator shared instead of copied would dangle in both parameters
  // read below.
  source.reset();
  for (const CBaseFilterParameter* parameter :
       {copy.get(), static_cast<CBaseFilterParameter*>(&other)}) {
    ASSERT_TRUE(parameter->Get_Calibrator(calibrator));
    EXPECT_EQ(calibrator->IndexToMass(10), 105.0);
  }
}

TEST(BaseLineParameter, ClampsFlatnessAndSegmentWidth) {
  // A flatness outside 0 to 1 is stored as the nearer bound and the setter answers false, so false
  // does not mean that nothing was kept: 1.5 becomes 1.0.
  const struct {
    double given, kept;
    bool unchanged;
  } cases[] = {{-0.5, 0.0, false}, {1.5, 1.0, false}, {1.0, 1.0, true}, {0.3, 0.3, true}};
  for (const auto& c : cases) {
    CBaseLineParameter parameter;
    double flatness = -1.0;
    EXPECT_EQ(parameter.Set_Flatness(c.given), c.unchanged);
    EXPECT_TRUE(parameter.Get_Flatness(flatness));
    EXPECT_EQ(flatness, c.kept);
  }
  CBaseLineParameter parameter;
  double width = -1.0;
  EXPECT_TRUE(parameter.Set_SegmentWidth(0.0));
  EXPECT_FALSE(parameter.Set_SegmentWidth(-1.0));
  EXPECT_TRUE(parameter.Get_SegmentWidth(width));
  EXPECT_EQ(width, 0.0);
}

TEST(BaseLineParameter, RefusesWhatABaselineDoesNotKnow) {
  CConvexHullV3BaseLineParameter hull;
  CBaseLineParameter& parameter = hull;
  double value = -1.0;
  EXPECT_FALSE(parameter.Set_SegmentWidth(5.0));
  EXPECT_FALSE(parameter.Get_SegmentWidth(value));
  // The getter that answered false left the output alone; -1.0 is still the initial value.
  EXPECT_EQ(value, -1.0);
  EXPECT_TRUE(parameter.Get_Flatness(value));
  EXPECT_EQ(value, 0.8);

  CTopHatBaseLineParameter topHat;
  EXPECT_FALSE(static_cast<CBaseLineParameter&>(topHat).Set_Flatness(0.5));
  bool prefiltering = false;
  EXPECT_TRUE(topHat.Get_Prefiltering(prefiltering) && prefiltering);
  EXPECT_TRUE(topHat.Get_UseVarianceNoise());
  EXPECT_FALSE(topHat.Get_MinimalRelativeWidthStructuringElement(value));
  // This getter answers false too but overwrites the output, which held 0.8 from the hull.
  EXPECT_EQ(value, 0.0);
}

TEST(BaseLineParameter, CopiesByKind) {
  CTopHatBaseLineParameter topHat;
  topHat.Set_EndMass(2000.0);
  topHat.Set_SubtractMedian(true);
  topHat.Set_MinimalNoise(3.0);
  topHat.Set_UseVarianceNoise(false);

  const std::unique_ptr<CBaseFilterParameter> copy(topHat.Copy());
  const auto* same = AsExactly<CTopHatBaseLineParameter>(*copy);
  ASSERT_NE(same, nullptr);
  double value = 0.0;
  bool subtractMedian = false;
  EXPECT_TRUE(same->Get_SubtractMedian(subtractMedian) && subtractMedian);
  EXPECT_TRUE(same->Get_MinimalNoise(value) && value == 3.0);
  EXPECT_FALSE(same->Get_UseVarianceNoise());

  // Of another kind only the range is taken over; the median keeps its noise settings.
  CMedianBaseLineParameter median;
  median.Set_MedianLevel(0.25);
  median.Set_MinimalNoise(7.0);
  median = *copy;
  EXPECT_TRUE(median.Get_EndMass(value) && value == 2000.0);
  // The assignment also unsets what the median had of its own: the level 0.25 is gone, while its
  // 7.0 is not replaced by the 3.0 of the top hat.
  EXPECT_FALSE(median.Get_MedianLevel(value));
  EXPECT_TRUE(median.Get_MinimalNoise(value) && value == 7.0);

  // Noise switches that are unset in a median go on holding what they held.
  median.Set_UseDiff(false);
  const CMedianBaseLineParameter unset;
  // The cast picks the assignment declared for the base class, which leaves the switch at false
  // but unsets the minimal noise. The plain assignment further down resets the switch as well, to
  // its default of true.
  static_cast<CBaseFilterParameter&>(median) = unset;
  EXPECT_FALSE(median.Get_UseDiff());
  EXPECT_FALSE(median.Get_MinimalNoise(value));
  median = unset;
  EXPECT_TRUE(median.Get_UseDiff());

  // Noise settings replace the whole of a combined parameter.
  CHistogramNoiseParameter noise;
  noise.Set_MinimalNoise(9.0);
  static_cast<CHistogramNoiseParameter&>(topHat) = noise;
  EXPECT_TRUE(topHat.Get_MinimalNoise(value) && value == 9.0);
  EXPECT_FALSE(topHat.Get_SubtractMedian(subtractMedian));
}

TEST(BaseLineParameter, InstrumentsGiveDefaultsToWhatIsUnset) {
  // Modes 0 and 9 expect the same defaults; mode 1 alone has a minimal noise of 0, a relative
  // width of 0.1 and a limited dynamic.
  const struct {
    int mode;
    unsigned int segments;
    double minimalNoise, relativeWidth;
    bool positiveValuesOnly, distanceBasedCleanup, limitDynamic, hasPeaklessNoise;
  } cases[] = {
      {1, 20, 0.0, 0.1, false, false, true, true},  {3, 40, 1.0, 0.0, false, false, false, false},
      {4, 20, 1.0, 0.0, true, false, false, false}, {5, 5, 1.0, 0.0, true, true, false, false},
      {0, 20, 1.0, 0.0, false, true, false, false}, {9, 20, 1.0, 0.0, false, true, false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mode);
    CTopHatBaseLineParameter parameter;
    EXPECT_TRUE(parameter.Get_UseDiff());
    EXPECT_TRUE(parameter.Set_InstrumentMode(Instrument(c.mode)));
    EXPECT_EQ(parameter.Get_InstrumentMode(), c.mode);

    unsigned int segments = 0;
    double minimalNoise = -1.0, relativeWidth = -1.0;
    // Starting from the opposite of the expected value exposes a getter that answers true without
    // writing.
    bool positiveValuesOnly = !c.positiveValuesOnly, peaklessNoise = false;
    EXPECT_TRUE(parameter.Get_MaxSegmentsForNoise(segments));
    EXPECT_EQ(segments, c.segments);
    EXPECT_TRUE(parameter.Get_MinimalNoise(minimalNoise));
    EXPECT_EQ(minimalNoise, c.minimalNoise);
    EXPECT_TRUE(parameter.Get_MinimalRelativeWidthStructuringElement(relativeWidth));
    EXPECT_EQ(relativeWidth, c.relativeWidth);
    EXPECT_TRUE(parameter.Get_PositiveValuesOnly(positiveValuesOnly));
    EXPECT_EQ(positiveValuesOnly, c.positiveValuesOnly);
    EXPECT_EQ(parameter.Get_UseDistanceBasedCleanup(), c.distanceBasedCleanup);
    EXPECT_EQ(parameter.Get_LimitDynamic(), c.limitDynamic);
    EXPECT_EQ(parameter.Get_PeaklessNoise(peaklessNoise), c.hasPeaklessNoise);
    EXPECT_FALSE(parameter.Get_UseDiff());
  }
  // Values set by hand win even when the mode is set after them; in the table above mode 3 gives
  // 40 segments and UseDiff off.
  CHistogramNoiseParameter chosen;
  chosen.Set_MaxSegmentsForNoise(7);
  chosen.Set_UseDiff(true);
  chosen.Set_InstrumentMode(Instrument(3));
  unsigned int segments = 0;
  EXPECT_TRUE(chosen.Get_MaxSegmentsForNoise(segments));
  EXPECT_EQ(segments, 7u);
  EXPECT_TRUE(chosen.Get_UseDiff());
}

TEST(LocalHistogramBaseLineParameter, KeepsItsOverlapWhenANewOneIsRefused) {
  CLocalHistogramBaseLineParameter local;
  double overlap = 0.0;
  EXPECT_FALSE(local.Set_Overlap(0.0));
  EXPECT_TRUE(local.Set_Overlap(0.5));
  // The 1.0 is not taken, yet the setter answers true while the earlier 0.5 remains. The refused
  // 0.0 answered false when no overlap had been set before.
  EXPECT_TRUE(local.Set_Overlap(1.0));
  EXPECT_TRUE(local.Get_Overlap(overlap) && overlap == 0.5);
}

TEST(HierarchBaseLineParameter, HoldsTheInterfacesOfItsHostUntilTheyAreNull) {
  CHierarchBaseLineParameter hierarch;
  EXPECT_FALSE(hierarch.Set_CalcMode(CHierarchBaseLineParameter::INTENSITIES));
  struct : IRequest {
    bool ContinueCalculation() override { return true; }
  } request;
  IRequest* held = nullptr;
  EXPECT_TRUE(hierarch.Set_IRequest(&request));
  EXPECT_TRUE(hierarch.Get_IRequest(&held) && held == &request);
  // Null answers false and still clears the pointer held before, unlike a refused overlap, which
  // leaves the old value in place.
  EXPECT_FALSE(hierarch.Set_IRequest(nullptr));
  EXPECT_FALSE(hierarch.Get_IRequest(&held));
}

}  // namespace
}  // namespace ZELM::QTX
