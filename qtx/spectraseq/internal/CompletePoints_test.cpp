/*
 * Checks CompletePoints on linear axes, mostly of 0.01 per point: what it fills, which first index
 * it returns and when it leaves a spectrum as it is. The spectra are computed from point numbers,
 * so the expected index and length follow from the same numbers.
 */
#include "qtx/spectraseq/internal/CompletePoints.h"

#include <gtest/gtest.h>

#include "qtx/testing/Calibrators.h"

namespace ZELM::QTX::internal {
namespace {

TEST(CompletePoints, FillsTheAxisOnlyWherePointsAreMissing) {
  const CCalibrator calibrator = Linear(500.0, 0.01);
  // The largest offset still rounds down, so the first mass keeps index 100.
  for (const double beside : {0.0, 0.3, 0.4999999}) {  // of a point, after a recalibration
    std::vector<double> masses, intensities;
    for (int i = 100; i < 400; ++i) {
      masses.push_back(500.0 + 0.01 * (i + beside));
      intensities.push_back(i);
    }
    std::vector<double> x = masses, y = intensities;
    EXPECT_EQ(CompletePoints(calibrator, x, y), 100);
    EXPECT_EQ(x, masses);
    EXPECT_EQ(y, intensities);

    for (std::vector<double>* column : {&x, &y}) {
      // The later stretch goes first, so that position 20 still means point 120. Points 150 to 349
      // are missing as well, and the filled axis begins at 0, with 100 zeros in front.
      column->erase(column->begin() + 50, column->begin() + 250);
      column->erase(column->begin() + 20);
    }
    EXPECT_EQ(CompletePoints(calibrator, x, y), 0);
    ASSERT_EQ(x.size(), 400u);
    ASSERT_EQ(y.size(), 400u);
    for (int i = 0; i < 400; ++i) {
      EXPECT_NEAR(x[i], 500.0 + 0.01 * i, 1e-9);
      EXPECT_EQ(y[i], i < 100 || i == 120 || (i >= 150 && i < 350) ? 0 : i);
    }
  }
}

TEST(CompletePoints, StartsWithTheFirstPointAlsoWhereALockMassMovedTheCalibrator) {
  // A start of 5.3 is beside a point and its mass is within 0.1 % of the axis start, so it counts
  // as the first point. A start of 5.0 is on a point and keeps its index.
  for (const auto& [start, first] : {std::pair(0.0, 0), {5.0, 5}, {5.3, 0}, {-1.7, 0}}) {
    std::vector<double> masses, intensities(100, 1.0);
    for (int i = 0; i < 100; ++i) masses.push_back(500.0 + 0.01 * (i + start));
    EXPECT_EQ(CompletePoints(Linear(500.0, 0.01), masses, intensities), first) << start;
  }
}

TEST(CompletePoints, NeedsTheCalibratorOfAllPointsButNoExactMasses) {
  std::vector<double> masses;  // rounded to five points
  for (int i = 0; i < 1000; ++i) {
    if (i % 100 < 30) masses.push_back(500.0 + 0.05 * std::round(i / 5.0));
  }
  // The 300 masses span 9.3, so this spacing is 0.031 instead of 0.01. Its positions fall more
  // than ten points behind within the first 30 masses, and nothing is filled.
  const double ofFit = (masses.back() - masses.front()) / masses.size();
  for (const auto& [spacing, isOfAll] : {std::pair(0.01, true), {ofFit, false}}) {
    std::vector<double> x = masses, y(masses.size(), 1.0);
    CompletePoints(Linear(500.0, spacing), x, y);
    EXPECT_EQ(x.size() > masses.size(), isOfAll);
    EXPECT_EQ(y.size(), x.size());
  }
}

TEST(CompletePoints, FillsLongSpectraAlsoWhereALockMassMovedTheCalibrator) {
  constexpr int kPoints = 400000;
  std::vector<double> masses;
  for (int i = 0; i < kPoints; ++i) {
    // Just before the gap the masses lie about 13 points low, more than the fixed allowance of 10,
    // so the part that grows with the axis is needed. Just after it they lie about 15.5 low, which
    // is roughly what the filled length lacks.
    if (i < 250000 || i > 300000) masses.push_back((1.0 - 5e-5) * (100.0 + 0.01 * i));
  }
  std::vector<double> intensities(masses.size(), 1.0);
  CompletePoints(Linear(100.0, 0.01), masses, intensities);
  EXPECT_NEAR(masses.size(), kPoints, 25);
}

TEST(CompletePoints, LeavesAloneWhatTheCalibratorCannotTell) {
  // On the linear axis the last mass would be near point 1e14, far too many to fill in for five
  // masses.
  const std::vector<double> masses = {500.0, 500.01, 500.02, 600.0, 1e12}, intensities(5, 1.0);
  for (const CCalibrator& calibrator : {CCalibrator(), Linear(500.0, 0.01)}) {
    std::vector<double> x = masses, y = intensities;
    EXPECT_EQ(CompletePoints(calibrator, x, y), 0);
    EXPECT_EQ(x, masses);
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
