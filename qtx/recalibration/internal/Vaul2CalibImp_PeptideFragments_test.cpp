/*
 * Flight times with a known error are made from peptide masses, and calibrating by these peaks
 * alone has to bring the true masses back.
 */
#include "qtx/calibration/internal/fragments/Vaul2CalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/recalibration/SwissStatData.h"
#include "qtx/testing/StoredCalibrators.h"
#include "qtx/testing/Vaul2Instrument.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CVaul2CalibrationConstants;
using Vector = std::vector<double>;

TEST(Vaul2Calibration, IsCorrectedByThePeptideFragmentsOfItsSpectrum) {
  const SwissStatRKData statistics;
  const double parent = statistics.Centre(1700);
  Vector truth = {86.096, 110.071, 175.119}, times, masses;
  // The last mass is the parent itself, since the calibration looks for the parent at the last
  // time.
  for (int nominal = 420; nominal <= 1700; nominal += 40)
    truth.push_back(statistics.Centre(nominal));
  // The error is a parabola over the root of the mass, the shape that the correction can take.
  for (const double mass : truth)
    times.push_back(FragmentFlightTime(mass, parent) + 2.0 + 0.1 * std::sqrt(mass) - 0.002 * mass);

  CCalibrator calibrator(ExactVaul2Constants(parent));
  EXPECT_GT(calibrator.RawToMass(times[12]) - truth[12], 0.1);
  // These five start at nominal mass 1540, above even the widest window, which ends 300 below the
  // parent, near 1400.
  EXPECT_FALSE(calibrator.Calibrate(CCalibrator::CALIB_PEPTIDE_FRAGMENTS,
                                    Vector(times.end() - 5, times.end()), {}));
  ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_PEPTIDE_FRAGMENTS, times, {}));
  FromBlob(BlobOf(calibrator)).RawToMass(times, masses);
  EXPECT_THAT(masses, testing::Pointwise(testing::DoubleNear(0.001), truth));
  EXPECT_EQ(ConstantsOf<Constants>(calibrator).m_vLocalPolynomials.at(1).m_dParentMass, parent);
}

}  // namespace
}  // namespace ZELM::QTX
