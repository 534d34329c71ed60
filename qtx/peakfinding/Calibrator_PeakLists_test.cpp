/*
 * Tests how peaks, peak lists and columns move from one calibration to another, mostly with a
 * linear pair that doubles every length and turns mass 100 into 210. Most cases run both ways,
 * through a calibrator with saved constants and through CCalibrationTools with two calibrators,
 * and expect the same numbers. Others pin down which error comes back and what stays unchanged
 * after it. The last two tests cover the mass search and a peak beyond the end of the new
 * calibration.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/SmoothingResult.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::ElementsAre;

// Measured with mass = index, now known to be mass = 10 + 2 index: every length doubles.
const CLinearCalibrationConstants kOld(0.0, 1.0);
const CLinearCalibrationConstants kNew(10.0, 2.0);
// These copies rely on the constants above being defined first, as globals of one source file are
// initialized in order.
const CCalibrator kFrom(kOld);
const CCalibrator kTo(kNew);

CCalibrator Calibrator() {
  CCalibrator calibrator(kOld);
  // Has to come before the new constants are set: the saved ones are what the recalibration starts
  // from.
  calibrator.SaveCalibConstants();
  calibrator.SetCalibConstants(kNew);
  return calibrator;
}

tagPeakFinderResult Peak(double mass) {
  tagPeakFinderResult peak;
  peak.Set_Mass(mass);
  peak.Set_Area(30.0);
  return peak;
}

TEST(RecalibratePeaks, ScalesTheAreaByTheBestSpanKnown) {
  const tagPeakFinderResult plain = Peak(100.0);
  tagPeakFinderResult withWidth = plain;
  withWidth.Set_Width(3.0);
  tagPeakFinderResult withZeroWidth = plain;
  withZeroWidth.Set_Width(0.0);
  tagPeakFinderResult withEnds = withWidth;
  withEnds.Set_StartIdx(97.0);
  withEnds.Set_EndIdx(103.0);
  // Its ends coincide, so there is no span to scale by. The area stays 30 although the width
  // doubles, which shows that the ends win over the width.
  tagPeakFinderResult withoutSpan = withWidth;
  withoutSpan.Set_StartIdx(97.0);
  withoutSpan.Set_EndIdx(97.0);
  const struct {
    tagPeakFinderResult peak;
    // For 60 the ways differ: a plain peak and one of width 0 use the scale of a tiny width, the
    // next uses 6 / 3, and the one with ends its span of 6 points, which grows from 6 to 12 mass
    // units.
    double area;
  } cases[] = {{plain, 60.0},
               {withWidth, 60.0},
               {withZeroWidth, 60.0},
               {withEnds, 60.0},
               {withoutSpan, 30.0}};
  for (const auto& c : cases) {
    tagPeakFinderResult peak = c.peak;
    EXPECT_EQ(Calibrator().RecalibrateResultTags(peak), CQTXError::QTX_OK);
    EXPECT_DOUBLE_EQ(peak.m_dMass, 210.0);
    EXPECT_DOUBLE_EQ(peak.m_dWidth, 2.0 * c.peak.m_dWidth);
    EXPECT_NEAR(peak.m_dArea, c.area, 1e-6);
    // The ends are counted in data points, which a new calibration does not move.
    EXPECT_EQ(peak.m_dStartIdx, c.peak.m_dStartIdx);

    tagPeakFinderResult moved = c.peak;
    EXPECT_EQ(CCalibrationTools().Recalibrate(moved, kFrom, kTo), CQTXError::QTX_OK);
    EXPECT_DOUBLE_EQ(moved.m_dMass, peak.m_dMass);
    EXPECT_DOUBLE_EQ(moved.m_dWidth, peak.m_dWidth);
    EXPECT_NEAR(moved.m_dArea, c.area, 1e-6);
  }
}

TEST(RecalibratePeaks, LeavesAPeakWithoutMassAndTheErrorState) {
  CCalibrator calibrator = Calibrator();
  tagPeakFinderResult peak;
  peak.Set_Area(30.0);
  EXPECT_EQ(calibrator.RecalibrateResultTags(peak), CQTXError::CALIBRATOR_EMPTYTAG);
  // The missing mass is the peak's problem: it is returned, but the calibrator does not record it
  // and stays usable.
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);
  EXPECT_EQ(peak.m_dArea, 30.0);
  // The same peak now gets the calibrator's own error, which is looked at first.
  EXPECT_EQ(CCalibrator().RecalibrateResultTags(peak), CQTXError::CALIBRATOR_NOTINIT);

  CPeakFinderResult list;
  // The peak without mass stands first, to show that it does not end the loop before the second is
  // converted.
  list.SetResult({peak, Peak(100.0)});
  EXPECT_EQ(calibrator.RecalibrateResult(list), CQTXError::QTX_OK);
  EXPECT_EQ(list.Get_XValue(1), 210.0);

  // A result without peaks is passed over without an error.
  CSmoothingResult other;
  EXPECT_EQ(calibrator.RecalibrateResult(other), CQTXError::QTX_OK);
}

TEST(RecalibratePeaks, RewritesTheColumnsOfAList) {
  CSumPeakFinderResult list;
  list.m_bWidth = true;
  // The width flag alone is not enough: the mass column is required.
  EXPECT_EQ(Calibrator().RecalibrateResult(list), CQTXError::CALIBRATOR_EMPTYTAG);
  list.m_bMass = list.m_bArea = list.m_bStartIdx = list.m_bEndIdx = true;
  list.m_dMass = {100.0, 200.0, 300.0};
  // The columns differ in length on purpose. The -1 marks a missing value and must come back as
  // -1, not -2.
  list.m_dWidth = {3.0, -1.0};
  list.m_dArea = {30.0, -1.0, 30.0};
  list.m_dStartIdx = {97.0, 197.0, 297.0};
  list.m_dEndIdx = {103.0, 203.0};
  // Copied before the first call, which rewrites the list in place.
  CSumPeakFinderResult moved = list;
  EXPECT_EQ(Calibrator().RecalibrateResult(list), CQTXError::QTX_OK);
  EXPECT_EQ(CCalibrationTools().Recalibrate(moved, kFrom, kTo), CQTXError::QTX_OK);
  for (const CSumPeakFinderResult& result : {list, moved}) {
    EXPECT_THAT(result.m_dMass, ElementsAre(210.0, 410.0, 610.0));
    EXPECT_THAT(result.m_dWidth, ElementsAre(DoubleNear(6.0, 1e-9), -1.0));
    // The third area has a start but no end, so it keeps its 30.
    EXPECT_THAT(result.m_dArea, ElementsAre(DoubleNear(60.0, 1e-9), -1.0, 30.0));
  }
}

TEST(RecalibratePeaks, NeedsBothCalibrators) {
  CPeakFinderResult list;
  list.SetResult({Peak(100.0)});
  const CCalibrationTools tools;
  EXPECT_EQ(tools.Recalibrate(list, CCalibrator(), kTo), CQTXError::CALIBRATOR_NOTINIT);
  EXPECT_EQ(tools.Recalibrate(list.GetResultRef()[0], kFrom, CCalibrator()),
            CQTXError::CALIBRATOR_NOTINIT);
  // Neither refused call may have moved the mass; the next call then succeeds with the same list.
  EXPECT_EQ(list.Get_XValue(0), 100.0);
  EXPECT_EQ(tools.Recalibrate(list, kFrom, kTo), CQTXError::QTX_OK);
  EXPECT_EQ(list.Get_XValue(0), 210.0);
}

TEST(FindCalibMasses, FindsNothingWithoutFragmentSpectra) {
  std::vector<double> expected{100.0, 200.0}, found{7.0};
  std::vector<tagPeakFinderResult> peaks{Peak(100.0)};
  const auto find = [&](const CCalibrator& calibrator) {
    return calibrator.FindCalibMasses({1.0, 9.0, 1.0}, expected, found, peaks, {"C2H3NO"}, 0, 0.5);
  };
  EXPECT_EQ(find(CCalibrator()), CQTXError::CALIBRATOR_NOTINIT);
  // The old 7.0 is gone although the search was refused, while the two lists below keep their
  // contents.
  EXPECT_TRUE(found.empty());
  EXPECT_EQ(expected.size(), 2u);
  EXPECT_EQ(peaks.size(), 1u);

  EXPECT_EQ(find(kFrom), CQTXError::QTX_OK);
  // A linear calibrator has no search of its own, so success comes with all three lists emptied.
  EXPECT_TRUE(expected.empty() && found.empty() && peaks.empty());
}

TEST(CalibratorPeakLists, APeakWithoutNewMassIsReported) {
  const CCalibrator from(CTOFCalibrationConstants(0.0, 1.0, 0.0, 1e6, 0.0));
  const CCalibrator to(CTOFCalibrationConstants(0.0, 1.0, 0.0, 1e6, -10.0));  // ends at mass 625
  tagPeakFinderResult peak;
  // The peak has a mass alone, so the error can come from no step but the conversion of that mass.
  peak.Set_Mass(1000.0);
  CPeakFinderResult peaks;
  peaks.push_back_PeakItem(peak);
  EXPECT_EQ(CCalibrationTools().Recalibrate(peaks, from, to), CQTXError::CALIBRATOR_PARAMETER);
}

}  // namespace
}  // namespace ZELM::QTX
