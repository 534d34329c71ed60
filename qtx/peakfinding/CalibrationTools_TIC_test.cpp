/*
 * Checks the total ion current on a synthetic spectrum whose exact peak heights and area are
 * known. Spectrum builds the data and adds up the expected values in the same loop, and TIC wraps
 * one CalcTIC call so that value and error can be compared side by side. The first test runs two
 * modes over all pairs of calibrator and mass list, the second feeds pure noise, and the third
 * goes through plain sums, empty or missing input and an unknown mode.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/LinearCalibrationConstants.h"

namespace ZELM::QTX {
namespace {

constexpr std::size_t kPoints = 20000;
constexpr double kFirstMass = 100.0;
constexpr double kMassPerPoint = 0.05;

// Normal noise of 1 and a peak in every 200 points, over a baseline that rises from 100 to 120.
struct Spectrum {
  std::vector<double> masses, intensities;
  double heights = 0.0;  // of all peaks
  double area = 0.0;     // in intensities times data points

  explicit Spectrum(double leastHeight) {
    constexpr int kSpacing = 200;
    constexpr double kSigma = 3.0;
    // The default seed gives the same noise in every run, so the tolerances below are met or
    // missed repeatably.
    std::mt19937 random;
    std::normal_distribution<double> noise;
    for (std::size_t i = 0; i < kPoints; ++i) {
      // Heights cycle through 1 to 5 times the least one: point 450 lies in block 2 and gets 3
      // times, or 900 for a least height of 300.
      const double height = leastHeight * static_cast<double>(1 + i / kSpacing % 5);
      const double distance = (static_cast<double>(i % kSpacing) - 0.5 * kSpacing) / kSigma;
      masses.push_back(kFirstMass + kMassPerPoint * static_cast<double>(i));
      intensities.push_back(100.0 + 0.001 * static_cast<double>(i) + noise(random) +
                            height * std::exp(-0.5 * distance * distance));
      // The distance is exactly zero at point 100 of each block, so every peak counts once. With a
      // least height of 300, the 100 peaks add up to 90000.
      if (distance == 0.0) heights += height;
    }
    area = heights * kSigma * std::sqrt(2.0 * std::numbers::pi);
  }
};

struct TIC {
  // Must stay declared before `current`: members are initialized in this order, and CalcTIC writes
  // the error while `current` is being set. The other way round, the 0 would overwrite it.
  int error = 0;
  double current;

  TIC(int mode, const CCalibrator& calibrator, const std::vector<double>* masses,
      const std::vector<double>* intensities)
      : current(CCalibrationTools().CalcTIC(CCalibrationTools::ENUM_TIC_MODE(mode), calibrator,
                                            masses, intensities, error)) {}
};

TEST(TotalIonCurrent, IsThatOfThePeaks) {
  const Spectrum spectrum(300.0);
  const CCalibrator calibrators[] = {
      CCalibrator(CLinearCalibrationConstants(kFirstMass, kMassPerPoint)), CCalibrator(),
      CCalibrator(CLinearCalibrationConstants(0.0, 0.0))};  // the last two cannot convert
  for (const CCalibrator& calibrator : calibrators) {
    // The empty braces stand for a null pointer, so each calibrator runs with and without masses
    // and has to give the same current.
    for (const std::vector<double>* masses : {&spectrum.masses, {}}) {
      // The area is about 676800, so the tolerance of 1 % allows the baseline to be off by about
      // 0.34 per point.
      const TIC above(CCalibrationTools::TIC_BASELINE_CORRECTED, calibrator, masses,
                      &spectrum.intensities);
      EXPECT_EQ(above.error, CQTXError::QTX_OK);
      // The peaks, which cover a tenth of the points, lift the median a little.
      EXPECT_NEAR(above.current, spectrum.area, 0.01 * spectrum.area);

      const TIC peaks(CCalibrationTools::TIC_PEAKS, calibrator, masses, &spectrum.intensities);
      EXPECT_EQ(peaks.error, CQTXError::QTX_OK);
      EXPECT_NEAR(peaks.current, spectrum.heights, 0.005 * spectrum.heights);
    }
  }
}

// The noise level is 3, and one point in 20000 lies more than 1.3 times as high.
TEST(TotalIonCurrent, LeavesOutTheNoise) {
  // A least height of 0 makes all peaks vanish and leaves noise on the rising baseline.
  const Spectrum noise(0.0);
  const TIC peaks(CCalibrationTools::TIC_PEAKS, CCalibrator(), nullptr, &noise.intensities);
  EXPECT_EQ(peaks.error, CQTXError::QTX_OK);
  // The bound leaves room for about five such points, each some 4 high.
  EXPECT_LT(peaks.current, 20.0);
}

TEST(TotalIonCurrent, AnswersWhatItCannotAddUp) {
  const std::vector<double> few{1.0, 2.0, 3.0}, none;
  const struct {
    int mode;
    const std::vector<double>* masses;
    const std::vector<double>* intensities;
    double current;
    int error;
  } cases[] = {
      {CCalibrationTools::TIC_SUM, nullptr, &few, 6.0, CQTXError::QTX_OK},
      {CCalibrationTools::TIC_SUM, nullptr, nullptr, 0.0, CQTXError::FILTER_ARRAYSIZE},
      {CCalibrationTools::TIC_PEAKS, nullptr, &none, 0.0, CQTXError::SUMPEAKFINDER_ARRAY},
      {CCalibrationTools::TIC_BASELINE_CORRECTED, nullptr, &none, 0.0, CQTXError::FILTER_ARRAYSIZE},
      {CCalibrationTools::TIC_BASELINE_CORRECTED, &none, &few, 0.0, CQTXError::FILTER_ARRAYSIZE},
      {7, nullptr, &few, 0.0, CQTXError::QTX_OK},
  };
  for (const auto& c : cases) {
    const TIC tic(c.mode, CCalibrator(), c.masses, c.intensities);
    // Exact comparison works here because 1 + 2 + 3 has no rounding error.
    EXPECT_EQ(tic.current, c.current) << c.mode;
    EXPECT_EQ(tic.error, c.error) << c.mode;
  }
}

}  // namespace
}  // namespace ZELM::QTX
