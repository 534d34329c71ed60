/*
 * Checks how a spectrum gets its calibrator and its range of indices. The cases cover masses
 * without a calibrator, a calibrator without masses, and neither of them, with limits inside,
 * across and beyond the spectrum.
 */
#include "qtx/filters/internal/SpectrumAxis.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::ElementsAre;

TEST(SpectrumAxis, FollowsTheMassesWhenThereIsNoCalibrator) {
  const std::vector<double> masses{100.0, 100.5, 101.0, 101.5};
  SpectrumAxis axis(CalibratedRange(), &masses, masses.size());
  EXPECT_FALSE(axis.IsCalibrated());
  EXPECT_DOUBLE_EQ(axis.Calibrator().IndexToMass(3), 101.5);
  EXPECT_EQ(&axis.Masses(), &masses);

  // With neither masses nor calibrator the line starts at 0 with step 1, so that masses equal
  // indices.
  SpectrumAxis indices(CalibratedRange(), nullptr, 3);
  EXPECT_THAT(indices.Masses(), ElementsAre(0.0, 1.0, 2.0));
  EXPECT_EQ(indices.EndMass(), 2.0);

  // One point, or equal masses, give no step.
  const std::vector<double> same{100.0};
  const SpectrumAxis point(CalibratedRange(), &same, 1);
  EXPECT_EQ(point.Last(), 0);
  EXPECT_EQ(point.Calibrator().IndexToMass(0), 100.0);
}

TEST(SpectrumAxis, FindsTheRangeInTheMassesOfAnyInstrument) {
  std::vector<double> flightTimes, others;
  for (int i = 0; i < 20000; ++i) {
    flightTimes.push_back(std::pow(25.0 + 2e-3 * i, 2));
    // The zigzag of 0.001 is far smaller than the least step of 0.05, so the masses still ascend
    // and can be searched.
    others.push_back(500.0 * std::exp(1e-4 * i) + i % 2 * 1e-3);
  }
  CalibratedRange settings;
  settings.Set_StartMass(1000.0);
  settings.Set_EndMass(2000.0);
  for (const auto& masses : {flightTimes, others}) {
    const SpectrumAxis axis(settings, &masses, masses.size());
    // Neighbours are about 0.13 apart at mass 1000 and up to 0.2 at mass 2000. The nearest point
    // is at most half of that away, which the tolerances allow for.
    EXPECT_NEAR(masses[axis.First()], 1000.0, 0.1);
    EXPECT_NEAR(masses[axis.Last()], 2000.0, 0.2);
  }
  const SpectrumAxis axis(settings, &flightTimes, flightTimes.size());
  // Square roots of these masses are evenly spaced. A straight line would miss the middle by about
  // 400, so this precision needs the fit of flight times.
  EXPECT_NEAR(axis.Calibrator().IndexToMass(5000), flightTimes[5000], 1e-6);
}

TEST(SpectrumAxis, KeepsTheRangeWithinTheSpectrum) {
  const struct {
    double start, end;
    std::vector<int> indices;
  } cases[] = {{101.0, 103.0, {2, 3, 4, 5, 6}},
               {10.0, 101.0, {0, 1, 2}},
               {104.0, 500.0, {8, 9}},
               {103.0, 101.0, {}},
               {10.0, 20.0, {}},
               {200.0, 300.0, {}}};
  for (const auto& c : cases) {
    CalibratedRange settings;
    // The ten points lie at 100 to 104.5, so mass 101 is index 2 and mass 103 is index 6. Limits
    // beyond the ends are cut to 0 and 9.
    settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(100.0, 0.5)));
    settings.Set_StartMass(c.start);
    settings.Set_EndMass(c.end);
    const SpectrumAxis axis(settings, nullptr, 10);
    EXPECT_TRUE(axis.IsCalibrated());
    std::vector<int> indices;
    for (int i = axis.First(); i <= axis.Last(); ++i) indices.push_back(i);
    EXPECT_EQ(indices, c.indices);
    // The start mass is reported as it was set, even where its index was cut.
    EXPECT_EQ(axis.StartMass(), c.start);
  }
}

TEST(SpectrumAxis, TakesAnInfiniteEndForTheLastPoint) {
  const CCalibrator calibrator(CTOFCalibrationConstants(42000.0, 1.0, 0.0, 4e5, 0.0));
  CalibratedRange settings;
  settings.Set_Calibrator(calibrator);
  settings.Set_EndMass(INFINITY);
  const SpectrumAxis axis(settings, nullptr, 10);
  EXPECT_EQ(axis.Last(), 9);
  // The default has to survive: infinity must not become the end mass that estimators receive.
  EXPECT_EQ(axis.EndMass(), calibrator.IndexToMass(9));
}

}  // namespace
}  // namespace ZELM::QTX
