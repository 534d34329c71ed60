/*
 * Runs the peak scan on small spectra whose sums can be added up by hand, and on Gaussian peaks at
 * known places. Apart from the refusals, the tests go through one helper that scans without a
 * calibrator and expects success, with noise from a stub of fixed answers. Later cases move the
 * borders between segments and put unusable values between the peaks.
 */
#include "qtx/peakfinding/internal/sum/SumPeakScan.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::DoubleNear;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// The same noise everywhere, or none.
struct ConstantNoise : PeakNoise {
  std::optional<double> level;
  // The scan takes the level for the sums from this, but the ratio of a top from `level`. They are
  // apart so that a test can change one without the other.
  double least;

  explicit ConstantNoise(std::optional<double> level = {})
      : level(level), least(level.value_or(0.0)) {}
  int Estimate(const std::vector<double>&, const CCalibrator*, SpectrumBackground&) override {
    return CQTXError::QTX_OK;
  }
  double Least() const override { return least; }
  double Mean() const override { return least; }
  std::optional<double> At(int, double) const override { return level; }
};

CSumPeakFinderResult Scan(const std::vector<double>& intensities, const SummationWidths& summation,
                          const PeakLimits& limits = {}, const PeakNoise& noise = ConstantNoise()) {
  CSumPeakFinderResult peaks;
  EXPECT_EQ(ScanForPeaks(intensities, summation, limits, nullptr, noise, peaks), CQTXError::QTX_OK);
  return peaks;
}

// One width for the whole spectrum.
SummationWidths Everywhere(const std::vector<double>& intensities, unsigned int width) {
  return {{0, static_cast<unsigned int>(intensities.size()) - 1}, {width}};
}

const std::vector<double> kPeak = {0, 0, 0, 0, 0, 1, 4, 9, 4, 1, 0, 0, 0, 0, 0};
const std::vector<double> kTwoPeaks = {0, 0, 0, 0, 0, 1, 4, 9, 4, 1, 0, 0, 2, 6, 3, 1, 0, 0, 0, 0};

TEST(SumPeakScan, FindsTopsBetweenDataPoints) {
  // At data point 7 both sums are 4 + 1 = 5; at 8 the right one is 1 and the left one 9 + 4 = 13.
  // The difference goes from 0 to -12, so the crossing lies at 7 + 0 / 12 = 7. A difference of
  // exactly 0 does not end the rise.
  CSumPeakFinderResult peaks = Scan(kPeak, Everywhere(kPeak, 2));
  EXPECT_THAT(peaks.m_nPeakIndex, ElementsAre(7));
  EXPECT_THAT(peaks.m_dDoubleIndex, ElementsAre(7.0));
  EXPECT_THAT(peaks.m_dIntensity, ElementsAre(9.0));
  EXPECT_THAT(peaks.m_dSNRatio, ElementsAre(-1.0));
  EXPECT_THAT(peaks.m_dMass, ElementsAre(-1.0));
  EXPECT_THAT(peaks.m_dEndIdx, ElementsAre(-1.0));
  EXPECT_THAT(peaks.m_dBaseline, ElementsAre(0.0));
  EXPECT_TRUE(peaks.m_bMass && peaks.m_bSNRatio && !peaks.m_bArea && !peaks.m_bBaseline);

  const std::vector<double> plateau = {0, 0, 0, 0, 1, 5, 5, 1, 0, 0, 0, 0};
  peaks = Scan(plateau, Everywhere(plateau, 2));
  EXPECT_THAT(peaks.m_nPeakIndex, ElementsAre(6));
  EXPECT_THAT(peaks.m_dDoubleIndex, ElementsAre(5.5));
  EXPECT_THAT(peaks.m_dIntensity, ElementsAre(5.0));

  const std::vector<double> rise = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
  peaks = Scan(rise, Everywhere(rise, 2));
  EXPECT_EQ(peaks.Size(), 0u);
  EXPECT_FALSE(peaks.m_bDoubleIndex);
}

TEST(SumPeakScan, JudgesPeaksByTheirLimits) {
  const SummationWidths summation = Everywhere(kTwoPeaks, 2);
  const CSumPeakFinderResult all = Scan(kTwoPeaks, summation);
  // For the second top the difference is 4 - 2 = 2 at data point 13 and 1 - 8 = -7 at 14, which
  // gives 13 + 2 / 9.
  EXPECT_THAT(all.m_dDoubleIndex, ElementsAre(7.0, DoubleNear(13.0 + 2.0 / 9.0, 1e-12)));
  const CSumPeakFinderResult withNoise =
      Scan(kTwoPeaks, summation, {.thresholdSN = 3.0}, ConstantNoise(1.0));
  EXPECT_THAT(withNoise.m_dSNRatio, ElementsAre(9.0, 6.0));

  const auto intensities = [&](const PeakLimits& limits, std::optional<double> noise) {
    return Scan(kTwoPeaks, summation, limits, ConstantNoise(noise)).m_dIntensity;
  };
  EXPECT_THAT(intensities({.minimumIntensity = 7.0}, {}), ElementsAre(9.0));
  EXPECT_THAT(intensities({.maximumIntensity = 7.0}, {}), ElementsAre(6.0));
  EXPECT_THAT(intensities({.startMass = 0.0}, {}), IsEmpty());  // there are no masses
  EXPECT_THAT(intensities({.thresholdSN = 100.0}, {}), ElementsAre(9.0, 6.0));
  // The ratio must lie above the threshold. Where the noise isn't known, intensities take its
  // place.
  EXPECT_THAT(intensities({.thresholdSN = 6.0}, 1.0), ElementsAre(9.0));
  EXPECT_THAT(intensities({.thresholdSN = 6.0}, 0.0), ElementsAre(9.0));
  // With NaN as the least noise the level is NaN too. No difference compares as greater, so the
  // scan never sees a rise.
  EXPECT_THAT(intensities({}, kNaN), IsEmpty());
}

TEST(SumPeakScan, IgnoresRisesBelowTheLevelOfTheNoise) {
  // The right sum exceeds the left one by 13 at most; the level is 0.25 (2 + 1) times the noise.
  const auto countPeaks = [](double leastNoise) {
    ConstantNoise noise(1.0);
    noise.least = leastNoise;
    return Scan(kPeak, Everywhere(kPeak, 2), {.thresholdSN = 1.0}, noise).Size();
  };
  // 0.75 times 17.3 is 12.975, just below 13; 0.75 times 17.4 is 13.05, just above.
  EXPECT_EQ(countPeaks(17.3), 1u);
  EXPECT_EQ(countPeaks(17.4), 0u);
}

TEST(SumPeakScan, RefusesWidthsThatDoNotFitTheSpectrum) {
  const std::vector<double> intensities(10, 1.0);
  const auto scan = [&](const SummationWidths& summation) {
    CSumPeakFinderResult peaks;
    return ScanForPeaks(intensities, summation, {}, nullptr, ConstantNoise(), peaks);
  };
  // The first centre is 0 + 4 = 4 and the last 9 - 4 = 5. With a width of 5 they would be 5 and 4.
  EXPECT_EQ(scan({{0, 9}, {4}}), CQTXError::QTX_OK);
  EXPECT_EQ(scan({{0, 9}, {5}}), CQTXError::SUMPEAKFINDER_ARRAY);
  EXPECT_EQ(scan({{0, 9}, {4294967295u}}), CQTXError::SUMPEAKFINDER_ARRAY);
  EXPECT_EQ(scan({{9, 0}, {1}}), CQTXError::SUMPEAKFINDER_ARRAY);
  EXPECT_EQ(scan({{0, 4, 9}, {1}}), CQTXError::SUMPEAKFINDER_ARRAY);
  EXPECT_EQ(scan({{0}, {1}}), CQTXError::SUMPEAKFINDER_ARRAY);
  EXPECT_EQ(scan({{}, {}}), CQTXError::SUMPEAKFINDER_ARRAY);
}

// The differences of the sums, added up afresh for every place.
std::vector<double> TopsByBruteForce(const std::vector<double>& y, int first, int last, int width) {
  // Like the scan, this takes the first point for those before the start. Nothing is clamped on
  // the right, so last + width must be an index of y.
  const auto difference = [&](int centre) {
    double sum = 0.0;
    for (int j = 1; j <= width; ++j) sum += y[centre + j] - y[std::max(centre - j, 0)];
    return sum;
  };
  std::vector<double> tops;
  for (int centre = first; centre < last; ++centre) {
    const double before = difference(centre);
    const double after = difference(centre + 1);
    if (before >= 0.0 && after < 0.0) tops.push_back(centre + before / (before - after));
  }
  return tops;
}

TEST(SumPeakScan, WidensItsSumsFromSegmentToSegment) {
  std::vector<double> intensities(120, 0.0);
  for (const double place : {15.3, 55.6, 95.4}) Gaussian{place, 3.0, 100.0}.AddTo(intensities);
  // The width 2 has no effect, since sums never get narrower: they keep 3 until the centre reaches
  // 80 - 3 = 77, then take 5 up to 119 - 5 = 114. The ranges below follow from this.
  const CSumPeakFinderResult peaks = Scan(intensities, {{0, 40, 80, 119}, {3, 2, 5}});
  const std::vector<double> narrow = TopsByBruteForce(intensities, 3, 77, 3);
  const std::vector<double> wide = TopsByBruteForce(intensities, 77, 114, 5);
  ASSERT_EQ(narrow.size(), 2u);
  ASSERT_EQ(wide.size(), 1u);
  EXPECT_THAT(peaks.m_dDoubleIndex,
              ElementsAre(DoubleNear(narrow[0], 1e-9), DoubleNear(narrow[1], 1e-9),
                          DoubleNear(wide[0], 1e-9)));
}

TEST(SumPeakScan, FindsTheTopAtTheEndOfASegment) {
  // The sums are compared at data point 8 for the last time: the first segment ends there.
  const SummationWidths summation{{0, 10, 14}, {2, 2}};
  EXPECT_THAT(Scan(kPeak, summation).m_dDoubleIndex, ElementsAre(7.0));
  EXPECT_THAT(Scan(kPeak, {{0, 10}, {2}}).m_dDoubleIndex, ElementsAre(7.0));
  // Here the last centre is 9 - 2 = 7, where the difference is still 0. The fall below zero at 8
  // is not reached.
  EXPECT_THAT(Scan(kPeak, {{0, 9}, {2}}).m_dDoubleIndex, IsEmpty());
}

TEST(SumPeakScan, FindsAPeakExactlyOnceWhereverTheSegmentsEnd) {
  // The segment from 130 to 133 is shorter than its width of 5. The sums still widen there, at 130
  // - 4 = 126, and move on to 133 - 5 = 128 before they take the width 7.
  const SummationWidths summation{{0, 50, 90, 130, 133, 199}, {3, 4, 4, 5, 7}};
  for (double place = 20.0; place < 180.0; place += 0.13) {
    std::vector<double> intensities(200, 0.0);
    Gaussian{place, 2.5, 100.0}.AddTo(intensities);
    // Where the sums widen right at a top, its position is interpolated between differences of two
    // widths, which shifts it a little.
    ASSERT_THAT(
        Scan(intensities, summation, {.thresholdSN = 3.0}, ConstantNoise(5.0)).m_dDoubleIndex,
        ElementsAre(DoubleNear(place, 0.2)));
  }
}

TEST(SumPeakScan, FindsThePeaksBehindValuesThatAreNoNumbers) {
  for (const double culprit : {kNaN, kInfinity, -kInfinity, 1e308}) {
    std::vector<double> intensities(200, 0.0);
    for (const double place : {30.0, 100.0, 170.0}) Gaussian{place, 3.0, 100.0}.AddTo(intensities);
    // A NaN or infinity at 60 puts off the restart of the sums to 60 + 4 + 1 = 65; 62 is then
    // still within reach and moves it to 67. Two values of 1e308 overflow together, while the
    // single one at 130 stays finite and makes a top of its own, which the maximum intensity
    // drops.
    intensities[60] = intensities[62] = intensities[130] = culprit;
    const CSumPeakFinderResult peaks =
        Scan(intensities, Everywhere(intensities, 4), {.maximumIntensity = 1000.0});
    EXPECT_THAT(peaks.m_dDoubleIndex, ElementsAre(DoubleNear(30.0, 1e-9), DoubleNear(100.0, 1e-9),
                                                  DoubleNear(170.0, 1e-9)))
        << culprit;
  }
}

}  // namespace
}  // namespace ZELM::QTX
