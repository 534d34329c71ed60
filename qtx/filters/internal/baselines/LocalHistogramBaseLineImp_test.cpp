/*
 * Checks the baseline from local histograms against made-up spectra whose level and noise are
 * known, and against input at the edge of what the filter takes. Estimate drives a filter through
 * its order of calls, settings first, then the spectrum, then the result, and passes on the two
 * curves and the average noise. The filter subtracts in place, so a test that needs the
 * intensities afterwards works on a copy. The last test calls the filter directly, since Estimate
 * expects success.
 */
#include "qtx/filters/internal/baselines/LocalHistogramBaseLineImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

struct Outcome {
  CFunction baseLine, noiseFunction;
  // An average of magnitudes cannot be negative, so -1 shows that no noise was stored.
  double noise = -1.0;
};

// Takes the baseline off y in place and returns what the filter found. The checks in here do not
// stop a test, so it goes on with default values after a failure.
Outcome Estimate(const CLocalHistogramBaseLineParameter& settings, std::vector<double>& x,
                 std::vector<double>& y) {
  CLocalHistogramBaseLineImp filter;
  int error = 0;
  filter.SetParameter(settings, error);
  filter.Filter(&x, &y, error);
  EXPECT_EQ(error, 1);
  CBaseLineResult result;
  filter.GetResult(result, error);
  Outcome outcome;
  EXPECT_TRUE(result.Get_BaseLineFunction(outcome.baseLine));
  EXPECT_TRUE(result.Get_NoiseFunction(outcome.noiseFunction));
  EXPECT_TRUE(result.Get_Noise(outcome.noise));
  return outcome;
}

TEST(LocalHistogramBaseLine, FindsBaseLineAndNoiseUnderPeaksOfAnyHeight) {
  constexpr double kSigma = 5.0;
  // The width of a normal distribution at half its maximum is 2.3548 sigma, here 11.8. The filter
  // reports noise as such a width, not as a sigma.
  constexpr double kFullWidth = 2.3548 * kSigma;
  for (const double height : {0.0, 1000.0, 1e5}) {
    SpectrumWithBaseLine spectrum(100000, kSigma, height);
    for (std::size_t i = 0; i < spectrum.x.size(); ++i) {
      spectrum.y[i] += 100.0 - spectrum.baseLine[i];  // flat, so that all width is noise
    }
    // Only 10000 bins around the median are kept when the settings name no number, so this one
    // point must move neither baseline nor noise.
    spectrum.y[5000] = 1e12;  // asks for billions of bins
    std::vector<double> y = spectrum.y;
    const Outcome outcome = Estimate({}, spectrum.x, y);
    // The two ends, where half of the window lies outside the spectrum, and a place between them.
    for (const double mass : {100.0, 500.0, 1100.0}) {
      EXPECT_NEAR(outcome.baseLine(mass, 1), 100.0, kSigma) << height;
    }
    EXPECT_NEAR(outcome.noise, kFullWidth, 0.4 * kFullWidth) << height;
    // Steps of 100 also meet the spike at index 5000.
    for (std::size_t i = 0; i < y.size(); i += 100) {
      EXPECT_NEAR(y[i], spectrum.y[i] - outcome.baseLine(spectrum.x[i], 1), 1e-6);
    }
  }
}

TEST(LocalHistogramBaseLine, FindsNoiseThatIsHardlyWiderThanADigitizerStep) {
  constexpr double kSigma = 5.0;
  SpectrumWithBaseLine spectrum(30000, kSigma, 1000.0);
  for (std::size_t i = 0; i < spectrum.x.size(); ++i) {
    // Intensities become multiples of 4, a step of 0.8 sigma. The level of 100 is itself such a
    // multiple, so rounding does not shift it.
    spectrum.y[i] = 4.0 * std::round((spectrum.y[i] + 100.0 - spectrum.baseLine[i]) / 4.0);
  }
  const Outcome outcome = Estimate({}, spectrum.x, spectrum.y);
  for (const double mass : {150.0, 500.0, 1000.0}) {
    EXPECT_NEAR(outcome.baseLine(mass, 1), 100.0, 4.0) << mass;
    EXPECT_GT(outcome.noiseFunction(mass, 1), 2.0 * kSigma) << mass;
    EXPECT_LT(outcome.noiseFunction(mass, 1), 5.0 * kSigma) << mass;
  }
}

// Whole numbers around 100.2 with a peak in every 200 points.
TEST(LocalHistogramBaseLine, TellsNoiseFromPeaksInWindowsOfAnyLength) {
  // With 15 windows by default, 900 points give each 60. 300 points are fewer than 40 for each of
  // the 15, so the width becomes a sixth of the range (300 / 50), about 50 points. For a sigma of
  // 12 the width at half maximum is 28.3, which the bounds enclose.
  const struct {
    int points;
    double sigma, height, lowest, highest;
  } cases[] = {{20000, 0.3, 100, 3.1, 3.3},  // hardly a step of the digitizer
               {20000, 12, 100, 26, 30},
               {900, 12, 1000, 20, 30},  // a peak fills a quarter of a window
               {300, 12, 1000, 20, 30}};
  for (const auto& c : cases) {
    std::mt19937 random(3);
    std::normal_distribution<double> noise(0.0, c.sigma);
    std::vector<double> x(c.points), y(c.points);
    for (int i = 0; i < c.points; ++i) {
      x[i] = i;
      // Peaks stand at 100, 300, 500 and so on, with a sigma of 3 points (18 = 2 * 3 * 3).
      const double distance = i % 200 - 100;
      const double peak = c.height * std::exp(-distance * distance / 18.0);
      y[i] = std::round(100.2 + noise(random) + peak);
    }
    const double found = Estimate({}, x, y).noise;
    EXPECT_GT(found, c.lowest) << c.points;
    EXPECT_LT(found, c.highest) << c.points;
  }
}

TEST(LocalHistogramBaseLine, IsZeroWhereNoiseWasCutOff) {
  SpectrumWithBaseLine spectrum(30000, 10.0, 1000.0);
  for (std::size_t i = 0; i < spectrum.x.size(); ++i) {
    spectrum.y[i] -= spectrum.baseLine[i];
    // Cuts at three sigma of the noise, so that most points without a peak become zero. A window
    // with more than half of its points on the floor takes the floor as its baseline.
    if (spectrum.y[i] < 30.0) spectrum.y[i] = 0.0;
  }
  const std::vector<double> y = spectrum.y;
  Estimate({}, spectrum.x, spectrum.y);
  // Exact equality holds because a baseline of zero takes nothing off.
  EXPECT_EQ(spectrum.y, y);
}

TEST(LocalHistogramBaseLine, IsNotPulledDownByADropout) {
  SpectrumWithBaseLine spectrum(30001, 1.0, 0.0);
  for (std::size_t i = 0; i < spectrum.x.size(); ++i)
    spectrum.y[i] += 2000.0 - spectrum.baseLine[i];
  // One zero at the middle of the points stretches the range of values to about 2000, while the
  // noise has a sigma of 1. 20000 bins are then about 0.1 wide each.
  spectrum.y[15000] = 0.0;
  for (const unsigned int bins : {0u, 20000u}) {
    CLocalHistogramBaseLineParameter settings;
    settings.Set_NumberOfBins(bins);
    settings.Set_Flatness(0.01);
    std::vector<double> y = spectrum.y;
    EXPECT_NEAR(Estimate(settings, spectrum.x, y).baseLine(600.0), 2000.0, 1.0) << bins;
  }
}

// The nodes are the start, each step of (1 - overlap) * width, and the end twice. A width of 300
// from 100 to 1100 gives 100, 400, 700, 1000, 1100 and 1100, so 6 nodes. Half an overlap makes the
// step 150 and the nodes 9. A width of 0 counts as unset.
TEST(LocalHistogramBaseLine, PlacesWindowsOverTheRange) {
  const struct {
    double flatness, width, overlap, start, end;  // negative: unset
    std::size_t nodes;
    double second;
  } cases[] = {
      {-1, -1, -1, -1, -1, 17, 100 + 1000.0 / 15},  // the end has two
      {0.0, -1, -1, -1, -1, 3, 1100},
      {-1, 300, -1, -1, -1, 6, 400},
      {-1, 300, 0.5, -1, -1, 9, 250},
      {-1, 0, -1, -1, -1, 17, 100 + 1000.0 / 15},
      {-1, 100, -1, 500, 750, 5, 600},
      {-1, 0.5, -1, -1, -1, 2002, 100.5},  // more than points
  };
  for (const auto& c : cases) {
    CLocalHistogramBaseLineParameter settings;
    if (c.flatness >= 0.0) settings.Set_Flatness(c.flatness);
    if (c.width >= 0.0) settings.Set_SegmentWidth(c.width);
    if (c.overlap >= 0.0) settings.Set_Overlap(c.overlap);
    if (c.start >= 0.0) settings.Set_StartMass(c.start);
    if (c.end >= 0.0) settings.Set_EndMass(c.end);
    SpectrumWithBaseLine spectrum(1001, 5.0, 0.0);
    std::vector<double> nodes;
    Estimate(settings, spectrum.x, spectrum.y).baseLine.GetXValues(nodes);
    EXPECT_EQ(nodes.size(), c.nodes) << c.width;
    EXPECT_NEAR(nodes[1], c.second, 1e-9);
  }

  // As good as no width at all, over masses between which there is next to nothing.
  CLocalHistogramBaseLineParameter settings;
  // Neighbouring doubles at 1e15 are 0.125 apart, so adding the step leaves the mass where it is.
  // The filter then moves to the next double, which is the end already: one node at the start and
  // two at the end.
  settings.Set_SegmentWidth(1e-30);
  const double mass = 1e15;
  std::vector<double> x(1000, mass), y(1000, 5.0), nodes;
  x.back() = std::nextafter(mass, 2.0 * mass);
  Estimate(settings, x, y).baseLine.GetXValues(nodes);
  EXPECT_EQ(nodes.size(), 3);
}

TEST(LocalHistogramBaseLine, TakesWindowsWithoutAHistogram) {
  // Equal values, few values, none, and values that are not finite.
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  std::vector<double> x(1000), y(1000, 7.0);
  for (std::size_t i = 0; i < x.size(); ++i) x[i] = static_cast<double>(i);
  std::vector<double> flat = y;
  EXPECT_EQ(Estimate({}, x, flat).noise, 0.0);
  EXPECT_THAT(flat, testing::Each(testing::DoubleNear(0.0, 1e-12)));

  // The spike gives its window a wide range, but the values around the middle are still equal, so
  // no bin width can be derived and the median is taken.
  y[500] = 1e9;
  EXPECT_TRUE(std::isfinite(Estimate({}, x, y).noise));
  // Windows that lie wholly among the infinite values have nothing to count and give zeros.
  std::fill_n(y.begin(), 300, kInfinity);
  EXPECT_TRUE(std::isfinite(Estimate({}, x, y).noise));
  for (std::size_t size = 2; size < 40; ++size) {
    std::vector<double> shortX(x.begin(), x.begin() + static_cast<std::ptrdiff_t>(size));
    std::vector<double> shortY = shortX;
    // 0 lets the filter choose the bins. 12000 is more than it would keep by its own choice, as
    // that limit does not apply to a number from the settings.
    for (const unsigned int bins : {0U, 1U, 2U, 12000U}) {
      CLocalHistogramBaseLineParameter settings;
      settings.Set_NumberOfBins(bins);
      EXPECT_TRUE(std::isfinite(Estimate(settings, shortX, shortY).noise)) << size;
    }
  }
}

TEST(LocalHistogramBaseLine, CountsTheLargestValue) {
  // 17 is more than seven times a seventh of it, in doubles.
  std::vector<double> x(21), y(21, 18.0);
  for (std::size_t i = 0; i < x.size(); ++i) x[i] = static_cast<double>(i);
  // Flatness 0 makes one segment of width 20. The windows around masses 0 and 20 both reach the 1
  // at mass 10, so each holds ten values of 18 and one of 1. Bins are 17 / 7 = 2.4 wide, and 18
  // lies on the upper edge of the last one. If it were not counted, only the 1 would be left and
  // the baseline would fall far below 18.
  y[10] = 1.0;
  CLocalHistogramBaseLineParameter settings;
  settings.Set_Flatness(0.0);
  settings.Set_NumberOfBins(7);
  EXPECT_NEAR(Estimate(settings, x, y).baseLine(10.0, 1), 18.0, 3.0);
}

TEST(LocalHistogramBaseLine, RefusesWhatDoesNotFit) {
  CLocalHistogramBaseLineImp filter;
  std::vector<double> one{1.0}, x{1.0, 2.0}, y{1.0, 2.0, 3.0};
  int error = 0;
  // Different lengths, a single point, and a null pointer on either side.
  for (const auto& [in, out] : {std::pair{&x, &y}, {&one, &one}, {&x, nullptr}, {nullptr, &y}}) {
    filter.Filter(in, out, error);
    EXPECT_EQ(error, CQTXError::FILTER_NOTINIT);
  }
  // The range then has no finite length, which is refused before any window is placed.
  std::vector<double> unknownStart{std::nan(""), 2.0, 3.0};
  filter.Filter(&unknownStart, &y, error);
  EXPECT_EQ(error, CQTXError::FILTER_INVALID_PARAMETER_VALUE);
  CLocalHistogramBaseLineParameter lateStart, tooManyBins;
  // Starts behind the last mass, 2, so no point is left in the range.
  lateStart.Set_StartMass(5.0);
  tooManyBins.Set_NumberOfBins(4000000000U);
  for (const auto& settings : {lateStart, tooManyBins}) {
    filter.SetParameter(settings, error);
    filter.Filter(&x, &x, error);
    EXPECT_EQ(error, CQTXError::FILTER_INVALID_PARAMETER_VALUE);
  }
  filter.SetParameter(CMedianBaseLineParameter(), error);
  EXPECT_EQ(error, CQTXError::BASELINEFILTER_WRONG_PARAMETERCLASS);
}

}  // namespace
}  // namespace ZELM::QTX
