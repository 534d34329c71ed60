/*
 * Moves masses and peak areas from one calibration to another and cuts data ranges into segments
 * of constant peak width, then compares the results with values computed by hand. TOF() and
 * Linear() supply the axes; in Linear() the numbers are the mass at point 0 and the mass per
 * point. The width tests reuse two vectors from call to call: segments holds the boundaries,
 * widths one value between each two neighbours.
 */
#include "qtx/calibration/CalibrationTools.h"

#include <gmock/gmock.h>

#include <cmath>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/calibration/internal/CalibratorChange.h"
#include "qtx/testing/Calibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using Counts = std::vector<unsigned int>;

// Masses from 400 to 4000 lie at the data points 8000 to 111790.
CCalibrator TOF(double timeOffset) {
  // The factor makes the flight time 1200 * sqrt(mass) plus the offset. For mass 400 that is
  // 24000; less the delay of 20000 and divided by the interval of 0.5 it gives data point 8000.
  CTOFCalibrationConstants constants;
  constants.m_dDelay = 20000.0;
  constants.m_dSampleInterval = 0.5;
  constants.m_dTimeOffset = timeOffset;
  constants.m_dMassFactor = 1e12 / 1200.0 / 1200.0;
  return CCalibrator(constants);
}

using internal::Linear;

TEST(CalibrationTools, KeepTheFlightTimeOfAMass) {
  const CCalibrator from = TOF(0.0);
  const CCalibrator to = TOF(12.0);
  // The flight time 1200 * sqrt(1000) stays, and the new offset of 12 comes off it before the law
  // is inverted: mass 1000 becomes about 999.3676.
  const double expected = std::pow(std::sqrt(1000.0) - 12.0 / 1200.0, 2);
  const CCalibrationTools tools;
  double mass = 1000.0;
  EXPECT_EQ(tools.RecalibrateMass(mass, from, to), CQTXError::QTX_OK);
  EXPECT_NEAR(mass, expected, 1e-9);
  std::vector<double> masses{1000.0, 2000.0};
  EXPECT_EQ(tools.RecalibrateMass(masses, from, to), CQTXError::QTX_OK);
  EXPECT_EQ(masses[0], mass);
  EXPECT_EQ(tools.RecalibrateMass(masses, to, from), CQTXError::QTX_OK);
  EXPECT_THAT(masses, ElementsAre(DoubleNear(1000.0, 1e-9), DoubleNear(2000.0, 1e-9)));

  // A slope of 0 offers no way back from a mass to a raw value. The target has no constants
  // either, so the expected code shows that the source is judged first.
  const CCalibrator bad = Linear(0.0, 0.0);
  EXPECT_EQ(tools.RecalibrateMass(mass, bad, CCalibrator()), CQTXError::CALIBRATOR_DATAINVALID);
  EXPECT_EQ(tools.RecalibrateMass(masses, from, CCalibrator()), CQTXError::CALIBRATOR_NOTINIT);
  EXPECT_NEAR(mass, expected, 1e-9);
}

TEST(CalibrationTools, LeaveAllAreasAloneWhenOneCannotBeRecalibrated) {
  CTOFCalibrationConstants constants;  // with no mass beyond the flight time of 1
  constants.m_dSampleInterval = 0.1;
  constants.m_dMassFactor = 1e12;
  constants.m_dQuadraticTerm = -0.25;
  const CCalibrator from = Linear(0.0, 1.0), to(constants);
  std::vector<double> areas{10.0, 10.0};
  // The first peak ends at flight time 0.3 and could get a new area; the second ends at 20 * 0.1 =
  // 2, where there is no mass. So no area may be written before all are known.
  EXPECT_EQ(CalibratorChange(from, to).RecalibrateAreas({1.0, 2.0}, {3.0, 20.0}, areas),
            CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_THAT(areas, ElementsAre(10.0, 10.0));
}

TEST(CalibrationTools, CountThePointsOfAWidth) {
  const CCalibrationTools tools;
  const CCalibrator calibrator = Linear(100.0, 0.1);
  Counts segments, widths;
  EXPECT_EQ(tools.CalcPointWidth(calibrator, 0, 1000, 0.56, segments, widths), CQTXError::QTX_OK);
  EXPECT_THAT(segments, ElementsAre(0, 1000));
  EXPECT_THAT(widths, ElementsAre(6));
  tools.CalcPointWidth(calibrator, 0, 1000, 0.12, segments, widths);
  EXPECT_THAT(widths, ElementsAre(2));
  EXPECT_EQ(tools.CalcPointWidth(calibrator, 5, 5, 0.5, segments, widths),
            CQTXError::QTX_ARRAYSIZE);
}

// On a linear axis a peak of resolution 500 spans mass / 50 points: 2.5 points at 125, 3.5 at 175.
TEST(CalibrationTools, FollowThePointsOfAResolution) {
  const CCalibrationTools tools;
  Counts segments, widths;
  EXPECT_EQ(tools.CalcPointWidth(Linear(100.0, 0.1), 0, 1600, 500.0, 0, segments, widths),
            CQTXError::QTX_OK);
  ASSERT_THAT(widths, ElementsAre(2, 3, 4));
  EXPECT_EQ(segments.front(), 0u);
  EXPECT_EQ(segments.back(), 1600u);
  // Mass 125 lies at (125 - 100) / 0.1 = 250, mass 175 at 750. A deviation of 50 indices is 5 mass
  // units, and 5 / 50 is the tenth.
  EXPECT_NEAR(segments[1], 250, 50);  // a tenth of a point
  EXPECT_NEAR(segments[2], 750, 50);

  // Even at the last mass, 260, a peak spans only 5.2 points, so the least width of 9 holds for
  // the whole range.
  EXPECT_EQ(tools.CalcPointWidth(Linear(100.0, 0.1), 0, 1600, 500.0, 9, segments, widths),
            CQTXError::QTX_OK);
  EXPECT_THAT(segments, ElementsAre(0, 1600));
  EXPECT_THAT(widths, ElementsAre(9));
}

// The derivative of the flight-time law tells how many points there are for a unit of mass.
TEST(CalibrationTools, FollowTheFlightTimeLaw) {
  const CCalibrator calibrator = TOF(0.0);
  constexpr double kResolution = 5000.0;
  Counts segments, widths;
  EXPECT_EQ(CCalibrationTools().CalcPointWidth(calibrator, 8000, 111000, kResolution, 2, segments,
                                               widths),
            CQTXError::QTX_OK);
  ASSERT_EQ(segments.size(), widths.size() + 1);
  EXPECT_GE(widths.size(), 8u);
  // Starts at 1 because the first boundary is just the start of the range; the later ones mark
  // where the width changes, half a point below the new value.
  for (std::size_t i = 1; i < widths.size(); ++i) {
    EXPECT_EQ(widths[i], widths[i - 1] + 1);
    const double mass = calibrator.IndexToMass(static_cast<int>(segments[i]));
    const double pointsPerMass = 1200.0 / (2.0 * std::sqrt(mass)) / 0.5;
    EXPECT_NEAR(pointsPerMass * mass / kResolution, widths[i] - 0.5, 0.11);
  }
}

TEST(CalibrationTools, EndTheSearchOnAnyAxis) {
  const CCalibrationTools tools;
  Counts segments, widths;
  const auto search = [&](const CCalibrator& calibrator, unsigned int last, double resolution) {
    return tools.CalcPointWidth(calibrator, 0, last, resolution, 2, segments, widths);
  };
  EXPECT_EQ(search(Linear(0.0, 0.1), 20000, 1000.0), CQTXError::QTX_OK);  // starts at mass 0
  EXPECT_EQ(segments.back(), 20000u);
  EXPECT_EQ(search(Linear(100.0, 0.1), 500, std::nan("")), CQTXError::QTX_OK);
  EXPECT_EQ(search(Linear(100.0, 0.1), 0, 500.0), CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_EQ(search(CCalibrator(), 100, 500.0), CQTXError::CALIBRATOR_NOTINIT);
  CCalibrator limited = Linear(100.0, 0.01);
  limited.SetIndexLimits(50, 60);
  // The limits keep indices between 50 and 60, so the masses stop growing, and the last index is
  // beyond the range of int. The call only has to return.
  search(limited, 4000000000, 1.0);
  // More points than can be counted.
  EXPECT_EQ(search(Linear(1e10, 1e-4), 1000, 1.0), CQTXError::QTX_OK);
  // At resolution 1 a peak at mass 1e10 spans 1e10 / 1e-4 = 1e14 points; the width stops at the
  // largest 32-bit number.
  EXPECT_THAT(widths, ElementsAre(4294967295u));
}

}  // namespace
}  // namespace ZELM::QTX
