/*
 * Checks that the masses at fixed flight times survive changes of the data axis for the PSD, VAUL
 * and Vaul2 constants. Sampled() builds one calibrator of each type on a chosen grid, and
 * ExpectMasses() converts there and back. The axis is changed by adapting to a reference, by
 * cutting at a raw bound and by an index offset, with storage in between.
 */
#include "qtx/calibration/internal/fragments/FragmentType.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/calibration/PSDCalibrationConstants.h"
#include "qtx/calibration/VAULCalibrationConstants.h"
#include "qtx/testing/StoredCalibrators.h"
#include "qtx/testing/Vaul2Instrument.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

// These times lie above the later cut at 44000, so they stay inside the segment.
const Vector kFlightTimes = {45000.0, 50000.0, 57500.0};

// Calibrators of each fragment type, for the flight times from 40000 on in these steps.
std::vector<CCalibrator> Sampled(double interval, double end = 60000.0) {
  const CTOFCalibrationConstants tof(40000.0, interval, 0.0, 2e6, 0.0);
  // The same span needs 80000 steps of 0.25 or 20000 steps of 1.0; an end of 40000 gives a range
  // of a single point.
  const int last = static_cast<int>((end - 40000.0) / interval);
  CPSDCalibrationConstants psd;
  psd.Init(tof, Vector{-0.004, 0.001, 0.052, 2e-4}, 20.0, 10.0, 7000.0, 0, last);
  CVAULCalibrationConstants vaul;
  vaul.Set_Data({5.0, 0.0, 0.01, 0.0, 4e-6}, 1600.0, 1000.0, 40000.0, tof, 1600.0, 35000.0, 0,
                last);
  CVaul2CalibrationConstants vaul2 = ExactVaul2Constants(1700.0);
  vaul2.Set_MeasData(tof, 1700.0, VaulTime(1700.0), 0, last, false);
  return {CCalibrator(psd), CCalibrator(vaul), CCalibrator(vaul2)};
}

void ExpectMasses(const CCalibrator& calibrator, const Vector& expected) {
  Vector masses, times;
  EXPECT_EQ(calibrator.RawToMass(kFlightTimes, masses), CQTXError::QTX_OK);
  EXPECT_THAT(masses, testing::Pointwise(testing::DoubleNear(1e-6), expected));
  EXPECT_EQ(calibrator.MassToRaw(masses, times), CQTXError::QTX_OK);
  EXPECT_THAT(times, testing::Pointwise(testing::DoubleNear(1e-2), kFlightTimes));
}

TEST(FragmentCalibrations, MassesStayWhereTheyAreWhenTheDataAxisChanges) {
  const std::vector<CCalibrator> fine = Sampled(0.25), coarse = Sampled(1.0),
                                 withoutRange = Sampled(0.25, 40000.0);
  for (std::size_t i = 0; i < fine.size(); ++i) {
    SCOPED_TRACE(fine[i].GetStrategyID());
    Vector masses;
    fine[i].RawToMass(kFlightTimes, masses);
    ExpectMasses(fine[i], masses);

    // Its grid is already the fine one but its range is a single point. Adapting must turn the
    // coarse last point 20000 into 80000 for the two to be equal.
    CCalibrator adapted = withoutRange[i];
    EXPECT_EQ(adapted.AdaptToReference(coarse[i], {}), CQTXError::QTX_OK);
    EXPECT_EQ(adapted, fine[i]);

    CCalibrator cut = fine[i];
    cut.ApplyRawBounds(44000.0, 60000.0);
    // The cut drops 4000 / 0.25 = 16000 points, so index 0 moves while the masses at given times
    // must not.
    EXPECT_EQ(cut.IndexToRaw(0), 44000.0);
    ExpectMasses(cut, masses);
    ExpectMasses(FromBlob(BlobOf(cut)), masses);
    CCalibrator counted = fine[i];
    counted.SetIndexOffset(60000);
    std::string text;
    counted.Serialize(text);
    ExpectMasses(FromText<CCalibrator>(text), masses);
    // The saved and the current constants are the same here, so recalibrating must return the mass
    // it was given.
    cut.SaveCalibConstants();
    double mass = masses[1];
    EXPECT_EQ(cut.RecalibrateMass(mass), CQTXError::QTX_OK);
    EXPECT_NEAR(mass, masses[1], 1e-6);
  }
}

}  // namespace
}  // namespace ZELM::QTX
