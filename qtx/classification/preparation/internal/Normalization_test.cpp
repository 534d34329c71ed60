/*
 * Checks that training data and later rows are scaled by the same constants, that a vector scales
 * alike in small and large units, and that rounding gives a constant feature no deviation.
 */
#include "qtx/classification/preparation/internal/Normalization.h"

#include <gmock/gmock.h>

#include "qtx/testing/Runs.h"

namespace ZELM::QTX::internal {
namespace {

using Methods = CClassificationPrepParameter;

TEST(Normalization, NewRowsAreScaledLikeTheTrainingData) {
  const struct {
    Methods::NORMALIZATION_METHOD method;
    FeatureData scaled;
    FeatureRows ofNew;
  } kCases[] = {
      {Methods::ZERO_ONE_SPECTRUM, {{{0, 1}, {0, 0}}, {{1, 0}}}, {{1, 0, 0.5}}},
      {Methods::ZERO_ONE_PEAK, {{{0, 0}, {0.5, 0}}, {{1, 0}}}, {{2, 1, 6}}},
      {Methods::AUTO_SCALING, {{{-1, 0}, {0, 0}}, {{1, 0}}}, {{3, 1, 6}}},
      {Methods::NORMALIZATION_METHOD(9), {{{0, 2}, {2, 2}}, {{4, 2}}}, {{8, 3, 6}}},
  };
  CClassificationModelPrepSimple model;
  WatchingHost host;
  for (const auto& [method, scaled, ofNew] : kCases) {
    FeatureData data = {{{0, 2}, {2, 2}}, {{4, 2}}};
    NormalizeTrainingData(method, data, model, host);
    EXPECT_EQ(data, scaled) << method;
    // With AUTO_SCALING the training values 0, 2 and 4 have average 2 and deviation 2, so 8
    // becomes 3. The constant second feature is only shifted, 3 - 2 = 1, and the third has no
    // constants and stays 6.
    FeatureRows rows = {{8, 3, method == Methods::ZERO_ONE_SPECTRUM ? 5.5 : 6}};
    Normalize(model, rows);
    EXPECT_EQ(rows, ofNew) << method;
  }
}

TEST(Normalization, AVectorRunsFromZeroToOneInEveryUnit) {
  CClassificationModelPrepSimple model;
  model.Set_Normalization({}, {}, Methods::ZERO_ONE_SPECTRUM);
  for (const double unit : {0x1p-40, 1.0, 0x1p40}) {
    // The sum 0.1 + 0.2 misses 0.3 by rounding, and units that are powers of two add no rounding
    // of their own.
    FeatureRows rows = {{2 * unit, 6 * unit, 3 * unit}, {0.3 * unit, (0.1 + 0.2) * unit}};
    Normalize(model, rows);
    EXPECT_EQ(rows[0], (std::vector<double>{0, 1, 0.25}));
    EXPECT_LT(rows[1][1], 1e-15 * unit);  // constant but for rounding
  }
}

TEST(Normalization, AConstantFeatureHasNoDeviation) {
  std::vector<double> row;
  for (int f = 1; f <= 100; ++f) row.push_back(0.1 * f * f);
  CClassificationModelPrepSimple model;
  WatchingHost host;
  // One row takes the way without a deviation; with 7 and 300 the summed average can miss the
  // exact value.
  for (const int count : {1, 7, 300}) {
    FeatureData data = {FeatureRows(count, row)};
    NormalizeTrainingData(Methods::AUTO_SCALING, data, model, host);
    EXPECT_THAT(model.Get_StdDevVector(), testing::Each(0.0));
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
