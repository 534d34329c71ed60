/*
 * Checks the projection of masses on grids, statistics and polymer series, and the calibrations
 * built on it. The projection tests compare with points worked out by hand or by formula. The
 * calibration tests start from true masses, distort them by a known error and expect the result to
 * come back within a tolerance. Tolerances well below one mass unit matter most, since a
 * projection on the neighbouring point is the typical way to fail.
 */
#include "qtx/recalibration/ProtSelfCalibration.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/testing/TrypticPeptides.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Self = CProtSelfCalibration;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsNan;
using Vector = std::vector<double>;

// The list starts with a stale value, so a projection that appended to its output instead of
// replacing it would fail every test that uses this helper.
Vector Projected(Self::ENUM_SELF_CALIB_MODE mode, const Vector& masses, int type = 0) {
  Self selfCalibration(mode);
  selfCalibration.Set_ProjectionType(type);
  Vector projected = {7.0};
  selfCalibration.Recalibrate(masses, projected);
  return projected;
}

auto Near(double mass) { return DoubleNear(mass, 1e-6); }

TEST(PeptideStatistics, CentresFallSlowlyTowardsTheGrid) {
  const SwissStatRKData statistics;
  const auto meanEntry = [&](int first, int last) {
    double sum = 0.0;
    // The entry is the distance from the grid in ppm. For a centre of 1000.522 at k = 1000 it is
    // (1.000522 - 1.00048) * 1e6 = 42.
    for (int k = first; k <= last; ++k) sum += (statistics.Centre(k) / k - 1.00048) * 1e6;
    return sum / (last - first + 1);
  };
  EXPECT_NEAR(meanEntry(500, 999), 49.0, 12.0);
  EXPECT_NEAR(meanEntry(1000, 1999), 22.0, 12.0);
  EXPECT_NEAR(meanEntry(2000, 2999), 14.0, 12.0);
  EXPECT_NEAR(meanEntry(4000, 5000), 8.5, 12.0);
  EXPECT_GT(meanEntry(1000, 1999), meanEntry(3000, 3999));
}

TEST(ProtSelfCalibration, ProjectsOnTheNearestPoint) {
  // 1000.4 / 1.00048 is about 999.92, which rounds to point 1000, and 1000 times the spacing gives
  // the expected mass.
  EXPECT_THAT(Projected(Self::NOMINAL_GRID, {1000.4}), ElementsAre(Near(1000.482558983119)));
  for (const auto mode : {Self::STATISTICS_GRID, Self::STATISTICS_WALK}) {
    EXPECT_THAT(Projected(mode, {50.0, NAN, 1000.4, 6003.0}),
                ElementsAre(Near(50.024), IsNan(), Near(1000.522), Near(6002.88)));
  }
  // Huge finite masses need a finite projection near themselves, hence the tolerances that grow
  // with the mass.
  EXPECT_THAT(Projected(Self::STATISTICS_GRID, {1e15, INFINITY, 1e300}, 1),
              ElementsAre(DoubleNear(1e15, 12.0), INFINITY, DoubleNear(1e300, 1e286)));
  // No references have been set, so there is nothing to return for the mass.
  EXPECT_THAT(Projected(Self::REFERENCE_LIST, {1000.0}), ElementsAre());
  // 6 lies past the last enumerator; an empty list must stay empty even then.
  for (int mode = 0; mode <= 6; ++mode) {
    EXPECT_THAT(Projected(Self::ENUM_SELF_CALIB_MODE(mode), {}), ElementsAre());
  }
}

TEST(ProtSelfCalibration, FollowsAnErrorBeyondHalfAUnit) {
  const double spacing = 1.000482558983119;
  Self selfCalibration(Self::NOMINAL_GRID);
  selfCalibration.Set_ProjectionType(Self::kFollowError);
  selfCalibration.Set_LocMassDiff(0.5);
  Vector projected;
  // The first mass has an offset of -0.3. For the second, point 2001 is nearest with an offset of
  // about +0.4, a change of 0.7 and thus above the limit of 0.5. The projection therefore goes
  // down by one mass unit, which is exactly 1.0 and not the spacing.
  selfCalibration.Recalibrate({1000 * spacing + 0.3, 2000 * spacing + 0.6}, projected);
  EXPECT_THAT(projected, ElementsAre(Near(1000 * spacing), Near(2001 * spacing - 1.0)));
}

TEST(ProtSelfCalibration, FollowingAnErrorNeverMovesAPeptideByAUnit) {
  const Vector masses = TrypticPeptideMasses();
  for (const double ppm : {-50.0, -20.0, 20.0, 50.0}) {
    Vector measured;
    for (const double mass : masses) measured.push_back(mass * (1.0 + ppm * 1e-6));
    for (const auto mode : {Self::NOMINAL_GRID, Self::STATISTICS_GRID}) {
      // A tolerance of 0.5 admits the distance of a peptide from its point but not a step to the
      // neighbouring one.
      EXPECT_THAT(Projected(mode, measured, Self::kFollowError),
                  testing::Pointwise(DoubleNear(0.5), masses));
    }
  }
}

TEST(ProtSelfCalibration, FollowsAPolymerSeriesAndMarksForeignMasses) {
  const auto ppg = [](int units) { return 40.999786 + 58.04186481 * units; };
  // The errors grow from 0.1 to 0.6 along the series. 700.0 lies between ppg(11) = 679.46 and
  // ppg(12) = 737.50, far from both, and must not disturb the mass after it.
  EXPECT_THAT(Projected(Self::PPG_SERIES, {ppg(10) + 0.1, ppg(11) + 0.3, 700.0, ppg(13) + 0.6}),
              ElementsAre(Near(ppg(10)), Near(ppg(11)), Self::kNoPartner, Near(ppg(13))));
  EXPECT_THAT(Projected(Self::PEG_SERIES, {481.3}), ElementsAre(Near(481.2619335)));
}

TEST(ProtSelfCalibration, TakesOtherStatisticsAsFarAsTheirTableReaches) {
  Self(Self::PPG_SERIES).Set_SwissData(0.0, 1.0, 0, 10, {});
  Self selfCalibration(Self::STATISTICS_GRID);
  selfCalibration.Set_SwissData(0.0, 1.0, -5, 1000, {0, 0, 500});
  Vector projected;
  // The projection runs on a copy, so the expected values also require that copying keeps the
  // statistics set above.
  Self(selfCalibration).Recalibrate({-3.2, 2.1, 900.2}, projected);
  EXPECT_THAT(projected, ElementsAre(-2.0, Near(2.001), 900.0));
}

// The grid gives heavy peptides the wrong unit from 150 ppm on; the light ones have to do.
TEST(ProtSelfCalibration, CalibratesByTrypticPeptides) {
  const CCalibrator truth(CTOFCalibrationConstants(0.0, 1.0, 150.0, 402400.0, 0.0));
  const Vector masses = TrypticPeptideMasses();
  Vector times, measured, corrected;
  // The raw times come from the true calibration and stay fixed. Each case reads them with a wrong
  // factor, which gives the measured masses, and again after the fit, which gives the corrected
  // ones.
  truth.MassToRaw(masses, times);
  const struct {
    Self::ENUM_SELF_CALIB_MODE mode;
    double ppm, ppmLeft;
  } cases[] = {{Self::STATISTICS_WALK, -100.0, 40.0},  {Self::STATISTICS_WALK, 100.0, 40.0},
               {Self::STATISTICS_WALK, 400.0, 40.0},  // more than a unit at the end
               {Self::STATISTICS_GRID, -200.0, 150.0}, {Self::STATISTICS_GRID, 200.0, 150.0},
               {Self::STATISTICS_GRID, 250.0, 200.0}};
  for (const auto& [mode, ppm, ppmLeft] : cases) {
    CCalibrator calibrator(
        CTOFCalibrationConstants(0.0, 1.0, 150.0, 402400.0 * (1 + ppm / 1e6), 0));
    calibrator.RawToMass(times, measured);
    Self(mode).Recalibrate(measured, calibrator);
    calibrator.RawToMass(times, corrected);
    for (std::size_t i = 0; i < masses.size(); ++i) {
      // The tolerance is relative: 40 ppm are 0.08 at mass 2000.
      EXPECT_NEAR(corrected[i], masses[i], ppmLeft * 1e-6 * masses[i]) << ppm;
    }
  }
}

TEST(ProtSelfCalibration, ARefitWithoutPartnersLeavesTheCalibrator) {
  const CCalibrator before(CTOFCalibrationConstants(0.0, 1.0, 150.0, 402400.0, 0.0));
  CCalibrator calibrator = before;
  // The nearest members are 679.46 and 737.50, at least 17 away from each of these masses, so the
  // fit gets no pair to work with.
  Self(Self::PPG_SERIES).Recalibrate({700.0, 710.0, 720.0}, calibrator);
  EXPECT_EQ(calibrator, before);
}

TEST(ProtSelfCalibration, AnnotatedPeaksCountByTheirSinglyChargedMasses) {
  constexpr double kCarrier = 1.0;
  const auto ppg = [](int units) { return 40.999786 + 58.04186481 * units; };
  // The second peak is ppg(20) = 1201.837 at charge 2, so it is seen at 1200.837 / 2 + 1 =
  // 601.419. It matches the series only after conversion to its singly charged mass.
  const Vector truth = {ppg(30), (ppg(20) - kCarrier) / 2 + kCarrier, 905.0, 700.0};
  const int charges[] = {1, 2, 1, 0};  // the third is no member of the series
  CKirnResult input, output;
  for (std::size_t i = 0; i < truth.size(); ++i) {
    tagKirnFinderResult peak;
    peak.Set_Mass(truth[i] * 1.0001);
    peak.Set_MassCentroid(truth[i] * 1.0001);
    peak.Set_Charge(charges[i]);
    peak.Set_TrustCharge(charges[i] != 0);
    input.push_back_PeakItem(peak);
  }
  for (const auto mode : {Self::MOVE_TO_PROJECTIONS, Self::REFIT_CALIBRATOR}) {
    CCalibrator calibrator(CTOFCalibrationConstants(0.0, 1.0, 150.0, 402400.0, 0.0));
    Self(Self::PPG_SERIES).Recalibrate(input, output, calibrator, kCarrier, mode);
    for (std::size_t i = 0; i < truth.size(); ++i) {
      // Moving leaves the foreign mass and the uncharged peak at their 100 ppm error. A refit
      // corrects them too, although neither contributes to it.
      const bool stays = i >= 2 && mode == Self::MOVE_TO_PROJECTIONS;
      EXPECT_NEAR(output.GetResultRef()[i].m_dMass, truth[i] * (stays ? 1.0001 : 1.0), 1e-6);
      EXPECT_NEAR(output.GetResultRef()[i].MassCentroid, output.GetResultRef()[i].m_dMass, 1e-9);
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
