/*
 * Runs the data reduction through CFilterBase and checks the thinned trace, the calibrator that
 * comes with the result, and the error numbers. The first three tests go through Reduce, which
 * changes the caller's x and y in place and hands back the result object, so a test that needs the
 * original trace again has to keep a copy.
 */
#include "qtx/filters/ReduceData.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "qtx/calibration/TOF2CalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SmoothingParameter.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;
using Signal = std::vector<double>;

CReduceDataResult Reduce(const CReduceDataParameter& settings, Signal& x, Signal& y) {
  int error;
  CFilterBase filter(CFilterBase::REDUCE_DATA, settings, error);
  filter.Filter(&x, &y, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  CReduceDataResult result;
  filter.GetResult(result, error);
  return result;
}

CReduceDataParameter ByFactor(unsigned int factor) {
  CReduceDataParameter settings;
  settings.Set_ReductionMode(CReduceDataParameter::REDUCE_BY_FACTOR);
  settings.Set_ReductionFactor(factor);
  return settings;
}

TEST(ReduceData, AveragesRunsOfPoints) {
  // Inner runs are centred on multiples of the factor: (5 + 7 + 9) / 3 = 7 at position 3. The ends
  // take what is left, (1 + 3) / 2 = 2 and (2 + 4 + 6 + 8) / 4 = 5. With an even factor a point
  // midway between two centres counts half for each, as in (8 / 2 + 4 + 6 / 2) / 2 = 5.5. Three
  // points by 2 give one mean, 3, at both ends.
  const struct {
    unsigned int factor;
    Signal y, positions, means;
  } cases[] = {{3, {1, 3, 5, 7, 9, 2, 4, 6, 8}, {0, 3, 8}, {2, 7, 5}},
               {2, {2, 8, 4, 6, 1, 1}, {0, 2, 5}, {4, 5.5, 2}},
               {2, {1, 2, 6}, {0, 2}, {3, 3}},
               {1, {1, 2}, {0, 1}, {1, 2}}};
  for (auto [factor, y, positions, means] : cases) {
    Signal x(y.size());
    std::iota(x.begin(), x.end(), 0.0);
    Reduce(ByFactor(factor), x, y);
    EXPECT_EQ(x, positions);
    EXPECT_EQ(y, means);
  }
}

TEST(ReduceData, TimeOfFlightCalibratorsFollowTheNewPoints) {
  const CTOFCalibrationConstants constants(20000.0, 0.5, 250.0, 1.3e6, -0.004);
  for (CCalibrator calibrator :
       {CCalibrator(constants), CCalibrator(CTOF2CalibrationConstants(constants)),
        internal::Linear(100.0, 1.0)}) {
    calibrator.SetIndexOffset(7);
    CReduceDataParameter settings = ByFactor(4);
    settings.Set_Calibrator(calibrator);
    Signal x, y(100, 1.0);
    calibrator.IndexToMass(0, 99, x);
    const CReduceDataResult result = Reduce(settings, x, y);
    // New point 10 is centred on old point 10 * 4 = 40; the calibrator applies its index offset
    // itself.
    EXPECT_NEAR(x[10], calibrator.IndexToMass(40), 1e-9);
    CCalibrator* reduced = nullptr;
    // The linear calibrator is the case in which the result must come without one.
    ASSERT_EQ(result.Get_Calibrator(reduced),
              calibrator.GetStrategyID() != CCalibrationConstants::LINEAR);
    if (reduced != nullptr) {
      EXPECT_NEAR(reduced->IndexToMass(10), x[10], 1e-9);
    }
  }
}

TEST(ReduceData, DropsNoiseAndKeepsPeaks) {
  std::mt19937 random(1);
  Signal masses(5000), intensities;
  std::iota(masses.begin(), masses.end(), 100.0);
  for (const double mass : masses) {
    intensities.push_back(std::normal_distribution(50.0, 1.0)(random) +
                          internal::Gaussian{2000.0, 4.0, 500.0}.At(mass));
  }
  Signal x = masses, y = intensities, readBack;
  CReduceDataParameter settings;
  ASSERT_TRUE(Reduce(settings, x, y).Get_YValues(masses, readBack));
  EXPECT_LT(x.size(), 500u);
  EXPECT_EQ(std::pair(x.front(), x.back()), std::pair(masses.front(), masses.back()));
  EXPECT_THAT(readBack, Pointwise(DoubleNear(7.0), intensities));

  // A factor of 0 leaves no tolerance, so every intensity must survive. Both vectors are filled
  // again because the first run thinned them.
  settings.Set_NoiseFactor(0.0);
  x = masses, y = intensities;
  Reduce(settings, x, y);
  EXPECT_EQ(y, intensities);
}

TEST(ReduceData, RefusesForeignClassesAndUnequalVectors) {
  // One variable for each call, so that no later call overwrites an earlier error.
  int parameter, result, sizes, missing;
  CFilterBase filter(CFilterBase::REDUCE_DATA, CSmoothingParameter(), parameter);
  CBaseLineResult foreign;
  filter.GetResult(foreign, result);
  Signal x(2), y(3);
  filter.Filter(&x, &y, sizes);
  filter.Filter(nullptr, &y, missing);
  EXPECT_THAT((std::array{parameter, result, sizes, missing}), ElementsAre(3091, 3092, 3093, 3094));
}

}  // namespace
}  // namespace ZELM::QTX
