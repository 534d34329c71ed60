/*
 * Runs four windows over five points with both kinds of level, then provokes the two errors. The
 * new calibrator moves the points from 90..94 to 100..104, so windows match only if masses are
 * converted.
 */
#include "qtx/classification/preparation/internal/WindowAreas.h"

#include <gmock/gmock.h>

#include "qtx/testing/Calibrators.h"

namespace ZELM::QTX::internal {
namespace {

using Parameter = CClassificationPrepParameterArea;

TEST(WindowAreas, ReachOnePointBeyondTheWindowButNotBeyondTheSpectrum) {
  LoadedSpectrum spectrum;
  spectrum.x = {90, 91, 92, 93, 94};
  spectrum.y = {2e5, 4e5, 6e5, 7e5, 1e5};  // two million
  spectrum.calibrator = Linear(90, 1);
  const std::vector<double> starts = {100, 101.2, 102, 104.5}, ends = {101.5, 101.4, 200, 300};
  CClassificationModelPrepArea model;
  std::vector<double> areas;

  model.Set_Masses(starts, ends, {}, Parameter::ZERO_LEVEL);
  ASSERT_EQ(CalculateAreas(model, spectrum, Linear(100, 1), areas), CQTXError::QTX_OK);
  // The first window takes the points 100 to 102: mean 4e5, times width 2, divided by 2 million
  // gives 4e5. The second holds only the point at 102, so 6e5 / 2 = 3e5.
  EXPECT_THAT(areas, testing::Pointwise(testing::DoubleEq(), {4e5, 3e5, 14e5 / 3, 0.0}));
  model.Set_Masses(starts, ends, {}, Parameter::END_POINT_LEVEL);
  CalculateAreas(model, spectrum, Linear(100, 1), areas);
  EXPECT_THAT(areas, testing::Pointwise(testing::DoubleEq(), {0.0, 0.0, 3.5e5 / 3, 0.0}));

  EXPECT_EQ(CalculateAreas(model, spectrum, CCalibrator(), areas), CQTXError::CALIBRATOR_NOTINIT);
  // One NaN makes the whole sum NaN.
  spectrum.y[0] = std::nan("");
  EXPECT_EQ(CalculateAreas(model, spectrum, Linear(100, 1), areas),
            CQTXError::CCLASSIFICATION_ZERO_TIC);
}

}  // namespace
}  // namespace ZELM::QTX::internal
