/*
 * Builds a synthetic spectrum with two patterns and checks which of them the calibrator picks for
 * each expected mass. The helper runs the search for both tests and hands back the masses found,
 * whose order counts. Each test has its own constants, because in mode 1 the choice between the
 * stronger and the nearer pattern depends on them.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/calibration/VAULCalibrationConstants.h"
#include "qtx/peakfinding/PeakRecord.h"
#include "qtx/testing/PeptideSpectrum.h"
#include "qtx/testing/Vaul2Instrument.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::DoubleNear;
using testing::ElementsAre;

// Fragments at m/z 500.3 and, weaker, 506.3, in the data points that the calibrator has there.
std::vector<double> Found(CCalibrator calibrator, std::vector<double> expected,
                          const std::vector<double>& offsets, int mode, double tolerance) {
  const int first = calibrator.MassToIndex(450.0), last = calibrator.MassToIndex(560.0);
  // Point 0 becomes the one at m/z 450, so the vectors cover only this stretch. This changes the
  // calibrator, hence the copy.
  calibrator.SetIndexOffset(first);
  PeptideSpectrum spectrum(0.0, last - first + 1.0, 1.0);
  calibrator.IndexToMass(0, last - first, spectrum.x);
  spectrum.Add({500.3, 1, 5000.0}, 0.4);
  spectrum.Add({506.3, 1, 1000.0}, 0.4);

  std::vector<double> found;
  std::vector<tagPeakFinderResult> peaks;
  EXPECT_EQ(
      calibrator.FindCalibMasses(spectrum.y, expected, found, offsets, peaks, {}, mode, tolerance),
      CQTXError::QTX_OK);
  // The search cuts expected down to the masses it found.
  EXPECT_EQ(expected.size(), found.size());
  EXPECT_EQ(peaks.size(), found.size());
  return found;
}

TEST(FragmentMasses, VAULFindsTheMostProminentPatternNearEachMass) {
  CVAULCalibrationConstants constants;
  constants.Set_CalibData({5.0, 0.0, 0.01, 0.0, 4e-6}, 1600.0, 1000.0, 20000.0);
  constants.Set_MeasData(CTOFCalibrationConstants(12000.0, 1.0, 0.0, 1e6, 0.0), 1600.0, 10000.0, 0,
                         16000, false);
  const CCalibrator calibrator(constants);
  // 3000.0 lies outside the spectrum and drops out; the others keep the order of the request.
  EXPECT_THAT(Found(calibrator, {506.0, 3000.0, 500.0}, {}, 1, 0.5),
              ElementsAre(DoubleNear(506.3, 0.02), DoubleNear(500.3, 0.02)));
  // 506.3 is only 1.3 away and 500.3 is 4.7 away, yet the stronger one wins.
  EXPECT_THAT(Found(calibrator, {505.0}, {}, 1, 8.0), ElementsAre(DoubleNear(500.3, 0.02)));
  EXPECT_THAT(Found(calibrator, {500.3}, {}, 1, -1.0), ElementsAre());
}

TEST(FragmentMasses, Vaul2AlsoTakesTheNearest) {
  const CCalibrator calibrator{ExactVaul2Constants(1600.0)};
  // The offset comes off its mass: 510.3 - 10.0 leads to 500.3, whereas 510.3 itself has only
  // 506.3 within 8.0.
  EXPECT_THAT(Found(calibrator, {506.0, 510.3}, {0.0, 10.0}, 1, 8.0),
              ElementsAre(DoubleNear(506.3, 0.05), DoubleNear(500.3, 0.05)));
  EXPECT_THAT(Found(calibrator, {506.0}, {}, 0, 8.0), ElementsAre(DoubleNear(500.3, 0.05)));
}

}  // namespace
}  // namespace ZELM::QTX
