/*
 * Runs the baseline estimator on signals whose answer is known and compares the baseline function,
 * the noise function and the global noise that it gives back through references. A return of 1
 * means success, and a refusal returns an error code. One entry point takes the masses and cuts
 * the range into segments of a given width; the other takes a number of segments and gets only the
 * signal, so that masses can come from the calibrator alone.
 */
#include "qtx/filters/BaseLine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <numbers>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::DoubleNear;
using ::testing::Pointwise;

constexpr int kByDifferences = CMedianBaseLineParameter::LAGGED_DIFFERENCES;
constexpr int kHistogram = CMedianBaseLineParameter::HISTOGRAM_NOISE;

using internal::Linear;

TEST(BaseLine, FollowsTheSpectrumUnderItsPeaks) {
  constexpr int kSize = 20000;
  // The masses run from 100 to 1100, so a width of 20 covers about 400 points and gives some 50
  // segments.
  const CCalibrator calibrator = Linear(100.0, 1000.0 / (kSize - 1));
  for (const int mode : {0, 1, 2, 3}) {
    for (const double peakHeight : {0.0, 1e3, 1e4}) {
      const SpectrumWithBaseLine spectrum(kSize, 5.0, peakHeight);
      CFunction baseLine, noise;
      double globalNoise;
      ASSERT_EQ(CBaseLine(&calibrator)
                    .CalcBaseLineBySegmentWidth(spectrum.x, spectrum.y, baseLine, noise, mode, 20.0,
                                                0, kSize - 1, globalNoise, 0.5),
                1);
      for (int i = 400; i < kSize; i += 500) {
        EXPECT_NEAR(baseLine(spectrum.x[i], 1), spectrum.baseLine[i], 8.0);
      }
      if (peakHeight == 0.0) {
        // Modes 0 and 1 give the noise as three times the 5.0 handed to the spectrum, which is 15;
        // modes 2 and 3 give that divided by the root of two, about 10.6.
        const double expected = mode < 2 ? 15.0 : 15.0 / std::numbers::sqrt2;
        EXPECT_NEAR(globalNoise, expected, 0.5) << "mode " << mode;
        EXPECT_NEAR(noise(600.0, 1), expected, 3.0) << "mode " << mode;
      }
    }
  }
}

TEST(BaseLine, CutsTheRangeIntoSegmentsOfTheWidth) {
  const CCalibrator calibrator = Linear(100.0, 0.1);
  std::vector<double> x;
  calibrator.IndexToMass(0, 999, x);
  const std::vector<double> y(1000, 7.0);
  // The nodes are the start of the range, the centre of each segment and the end. A width of 10
  // covers 100 points: for 0 to 240 the 40 left over are below 50 and join the last segment, which
  // runs from mass 110 to 124 with its centre at 117, while the 60 left over for 0 to 260 make a
  // segment of their own with its centre at 123.
  const struct {
    double width;
    int start, end;
    std::vector<double> nodes;
  } cases[] = {
      {500.0, 0, 400, {100, 120, 140}},           // wider than the range
      {10.0, 0, 240, {100, 105, 117, 124}},       // a rest below half a width
      {10.0, 0, 260, {100, 105, 115, 123, 126}},  // a longer one
      {0.1, 0, 40, {100, 101, 103, 104}},         // widened to 20 points
      {0.0, 0, 400, {100, 120, 140}},             // no width
      {std::nan(""), 400, 0, {100, 120, 140}},    // no width, no order
      {5.0, 30, 30, {103}},                       // one point
  };
  for (const auto& c : cases) {
    CFunction baseLine, noise;
    double globalNoise;
    EXPECT_EQ(CBaseLine(&calibrator)
                  .CalcBaseLineBySegmentWidth(x, y, baseLine, noise, kByDifferences, c.width,
                                              c.start, c.end, globalNoise, 0.5),
              1);
    std::vector<double> nodes;
    baseLine.GetXValues(nodes);
    EXPECT_THAT(nodes, Pointwise(DoubleNear(1e-9), c.nodes));
    EXPECT_EQ(globalNoise, 1.0);  // there is none
  }
}

TEST(BaseLine, GivesEverySegmentAPoint) {
  // The masses are the squares of 1, 2, 3, ...: the width of the first 20 points falls between two
  // points further on.
  CTOFCalibrationConstants squares;
  squares.m_dDelay = 1.0;
  squares.m_dSampleInterval = 1.0;
  squares.m_dMassFactor = 1e12;
  const CCalibrator calibrator(squares);
  constexpr int kSize = 5000;
  std::vector<double> x, y;
  calibrator.IndexToMass(0, kSize - 1, x);
  for (int i = 0; i < kSize; ++i) y.push_back(7.0 + 1e-3 * i);
  CFunction baseLine, noise;
  double globalNoise;
  EXPECT_EQ(CBaseLine(&calibrator)
                .CalcBaseLineBySegmentWidth(x, y, baseLine, noise, kByDifferences, 1.0, 0,
                                            kSize - 1, globalNoise, 0.5),
            1);
  std::vector<double> nodes, levels;
  baseLine.GetXValues(nodes);
  // One node for each segment and one for either end: 5002 nodes mean as many segments as there
  // are points.
  EXPECT_EQ(nodes.size(), kSize + 2);
  baseLine(x, levels);
  // The signal rises by 0.001 a point, so a level may be off by 50 points at most.
  EXPECT_THAT(levels, Pointwise(DoubleNear(0.05), y));

  // Fifty segments are asked of three points; the baseline must still begin at the first value,
  // which lies at mass 1.
  EXPECT_EQ(CBaseLine(&calibrator)
                .CalcBaseLine({1.0, 2.0, 3.0}, baseLine, noise, 3, 3, 50, 0, 2, globalNoise, 0.5),
            1);
  EXPECT_NEAR(baseLine(1.0, 1), 1.0, 1e-9);
}

TEST(BaseLine, KeepsToTheFloorWhereTheBaseLineIsCutOff) {
  const CCalibrator calibrator = Linear(0.0, 1.0);
  std::vector<double> x, y(200);
  calibrator.IndexToMass(0, 199, x);
  // Of the first 101 points 90 stay on the floor and 11 rise to 4 or 6. The rest alternates around
  // 50, which the offset turns into the 178 expected at the far end.
  for (int i = 0; i <= 100; i += 10) y[i] = i % 20 == 0 ? 4.0 : 6.0;
  for (int i = 101; i < 200; ++i) y[i] = i % 2 == 0 ? 49.0 : 51.0;
  for (double& value : y) value += 128.0;  // the offset of a digitizer
  CFunction baseLine, noise;
  double globalNoise;
  EXPECT_EQ(CBaseLine(&calibrator)
                .CalcBaseLineBySegmentWidth(x, y, baseLine, noise, kHistogram, 100.0, 0, 199,
                                            globalNoise, 0.5),
            1);
  EXPECT_EQ(baseLine(0.0, 1), 128.0);
  EXPECT_NEAR(baseLine(199.0, 1), 178.0, 2.0);
  EXPECT_EQ(noise(50.0, 1), 0.0);  // another estimator gives it
}

TEST(BaseLine, IsConstantInOneSegment) {
  const CCalibrator calibrator = Linear(0.0, 1.0);
  const SpectrumWithBaseLine spectrum(5000, 5.0, 0.0);
  std::vector<double> y = spectrum.y;
  // Taking off the known baseline less 50 leaves the noise around a constant level of 50.
  for (std::size_t i = 0; i < y.size(); ++i) y[i] -= spectrum.baseLine[i] - 50.0;
  const int size = static_cast<int>(y.size());
  for (const int mode : {0, 1, 2, 3}) {
    CFunction baseLine, noise;
    double globalNoise;
    const CBaseLine estimator(&calibrator);
    EXPECT_EQ(
        estimator.CalcBaseLine(y, baseLine, noise, mode, size, 1, 0, size - 1, globalNoise, 0.5),
        1);
    EXPECT_NEAR(globalNoise, mode < 2 ? 15.0 : 15.0 / std::numbers::sqrt2, 0.5);
    for (const double mass : {0.0, 2500.0, 4999.0}) {
      EXPECT_NEAR(baseLine(mass, 1), 50.0, 0.5);
      EXPECT_NEAR(noise(mass, 1), globalNoise, 1e-9);
    }
  }
}

TEST(BaseLine, RefusesWhatDoesNotFit) {
  const CCalibrator calibrator = Linear(0.0, 1.0);
  const CCalibrator empty;
  const std::vector<double> y(50, 1.0);
  const struct {
    const CCalibrator* calibrator;
    std::size_t masses;
    int start, end;
    double level;
    int status;
  } cases[] = {
      {nullptr, 50, 0, 49, 0.5, CQTXError::BASELINE_POINTER},
      {&empty, 50, 0, 49, 0.5, CQTXError::CALIBRATOR_NOTINIT},
      {&calibrator, 49, 0, 49, 0.5, CQTXError::BASELINE_ARRAYSIZE},
      {&calibrator, 50, 0, 50, 0.5, CQTXError::BASELINE_ARRAYSIZE},
      {&calibrator, 50, -1, 49, 0.5, CQTXError::BASELINE_ARRAYSIZE},
      {&calibrator, 50, 70, 49, 0.5, CQTXError::BASELINE_ARRAYSIZE},
      {&calibrator, 50, 0, 49, 1.5, CQTXError::CENTRALSERVICES_MEDIANLEVEL},
      {&calibrator, 50, 0, 49, std::nan(""), CQTXError::CENTRALSERVICES_MEDIANLEVEL},
  };
  CFunction baseLine, noise;
  double globalNoise;
  for (const auto& c : cases) {
    EXPECT_EQ(CBaseLine(c.calibrator)
                  .CalcBaseLineBySegmentWidth(std::vector<double>(c.masses), y, baseLine, noise, 0,
                                              10.0, c.start, c.end, globalNoise, c.level),
              c.status);
  }
  const CBaseLine estimator(&calibrator);
  const auto calculate = [&](int count, int start, int end) {
    return estimator.CalcBaseLine(y, baseLine, noise, 3, count, 2, start, end, globalNoise, 0.5);
  };
  EXPECT_EQ(calculate(50, 0, 50), 1);
  EXPECT_EQ(calculate(1, 0, 0), 1);
  // The end may equal the count here, but the start may not, nor may the count exceed the 50
  // values of y. A start after the end is refused, whereas the calculation by segment width
  // accepts 400 to 0 and gives the nodes of 0 to 400.
  for (const auto& [count, start, end] :
       {std::array{49, 0, 50}, {51, 0, 49}, {50, 50, 50}, {50, 10, 5}, {50, -1, 5}, {0, 0, 0}}) {
    EXPECT_EQ(calculate(count, start, end), CQTXError::BASELINE_ARRAYSIZE);
  }
}

}  // namespace
}  // namespace ZELM::QTX
