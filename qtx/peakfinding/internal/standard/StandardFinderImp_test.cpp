/*
 * Checks the standard finder through CFinderBase on synthetic spectra: Gaussians of known centre,
 * width and height, mostly with added noise, whose peaks must come back. Where a case gives no
 * noise or width, the finder has to estimate them. The random generators have fixed seeds, so that
 * each run sees the same spectra. DetectAt searches explicit positions with the settings as they
 * are, and DetectInNoise adds noise before it does so. Many cases compare peaks by index in
 * ascending mass, and therefore assert their number first.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <numeric>
#include <random>
#include <tuple>

#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/testing/Axis.h"
#include "qtx/testing/PeakSearch.h"

namespace ZELM::QTX {
namespace {

using namespace peak_search;
using Parameter = CStandardFinderParameter;
constexpr auto kStandard = CFinderBase::STANDARD_FINDER;

Peaks DetectAt(std::vector<double> x, std::vector<double> y, const Parameter& settings) {
  CFinderBase finder = MakeFinder(kStandard, settings);
  int error;
  finder.Detect(&x, &y, error);
  return PeaksOf(finder);
}

// Over a level with a normal noise of 10, and without a calibrator.
Peaks DetectInNoise(const Parameter& settings, std::vector<double> y, double level = 0.0,
                    double unit = 1.0) {
  // The seed is the same in each call, and the unit scales peaks and noise alike, so two calls
  // that differ in unit alone see one spectrum with one ratio of height to noise.
  std::mt19937 random(9);
  std::normal_distribution<double> noise(level, 10.0);
  std::vector<double> x;
  for (double& intensity : y) {
    intensity = unit * (intensity + noise(random));
    x.push_back(kFirstMass + kStep * x.size());
  }
  return DetectAt(x, y, settings);
}

TEST(StandardFinder, MeasuresAGaussian) {
  for (const auto algorithm : {Parameter::MAXIMA, Parameter::CENTROIDS}) {
    auto settings = Settings<Parameter>(0.05);
    settings.Set_PeakDetectionAlgorithm(algorithm);
    settings.Set_Noise(4.0);
    const Peaks peaks = Detect(kStandard, settings, Spectrum({{1003.004, 0.05, 1000.0}}));
    ASSERT_EQ(peaks.size(), 1u);
    EXPECT_NEAR(peaks[0].m_dMass, 1003.004, 1e-3);
    EXPECT_NEAR(peaks[0].m_dIntensity, 1000.0, 10.0);
    // The height over the given noise: 1000 / 4 = 250.
    EXPECT_NEAR(peaks[0].m_dSNRatio, 250.0, 3.0);
    EXPECT_NEAR(peaks[0].m_dWidth, 0.05 * internal::kWidthOfSigma, 0.005);
    // The area of a Gaussian is height times sigma times the root of 2 pi: 1000 * 0.05 * 2.5066 =
    // 125.33.
    EXPECT_NEAR(peaks[0].m_dArea, 125.33, 4.0);
  }
}

TEST(StandardFinder, EstimatesNoiseAndWidthWithoutACalibrator) {
  std::vector<double> x, y = Spectrum({{1010.0, 0.05, 300.0}, {1020.0, 0.05, 100.0}}, 3000);
  std::mt19937 random(2);
  std::normal_distribution<double> noise(0.0, 2.0);
  for (double& intensity : y) {
    intensity += noise(random);
    x.push_back(kFirstMass + kStep * x.size());
  }
  Parameter settings;
  settings.Set_ThreshSN(5.0);
  CFinderBase finder = MakeFinder(kStandard, settings);
  // One finder takes both spectra in turn, so the second pass also shows that no peaks of the
  // first are left in its list.
  for (const double unit : {1.0, 1e-4}) {
    std::vector<double> scaled = y;
    for (double& intensity : scaled) intensity *= unit;
    int error;
    finder.Detect(&x, &scaled, error);
    const Peaks peaks = PeaksOf(finder);
    ASSERT_EQ(peaks.size(), 2u) << unit;
    EXPECT_NEAR(peaks[0].m_dMass, 1010.0, 0.01);
    EXPECT_NEAR(peaks[1].m_dMass, 1020.0, 0.01);
  }
}

// On top of them the number of ions scatters far more than beside them.
TEST(StandardFinder, KeepsWidePeaksOfCountedIonsWhole) {
  for (const double sigma : {0.2, 1.0}) {
    std::vector<double> y = Spectrum({{1030.0, sigma, 300.0}}, 6000);
    std::mt19937 random(2);
    // Counts scatter by the root of their mean: about 17 at the top of 300, but 0.1 beside the
    // peak, where the mean is 0.01. Judged by the latter, the scatter on the top would look like
    // many peaks.
    for (double& ions : y) ions = std::poisson_distribution<int>(0.01 + ions)(random);
    const Peaks peaks = DetectAt(internal::Axis(kFirstMass, kStep, 6000), y, Parameter());
    ASSERT_EQ(peaks.size(), 1u) << sigma;
    // Dividing by the area of a Gaussian of height 1 gives the height back; a part of a split peak
    // would fall short.
    EXPECT_NEAR(peaks[0].m_dArea / (std::sqrt(2.0 * std::numbers::pi) * sigma), 300.0, 10.0);
  }
}

TEST(StandardFinder, FindsWeakPeaks) {
  constexpr int kPeaks = 198;
  for (const auto& [sigma, isWidthGiven] : {std::pair(0.05, true), {0.15, false}}) {
    std::vector<Gaussian> truth;
    // The centres run from 1002 to 1396, each peak six times as high as the noise of 10. Noise
    // hides some of them, so 149 of the 198 suffice below.
    for (int k = 0; k < kPeaks; ++k) truth.push_back({1002.0 + 2.0 * k, sigma, 60.0});
    Parameter settings;
    if (isWidthGiven) settings.Set_PeakWidth(sigma * internal::kWidthOfSigma);
    settings.Set_ThreshSN(3.0);
    const Peaks peaks = DetectInNoise(settings, Spectrum(truth, 40000));
    EXPECT_GT(peaks.size(), 0.75 * kPeaks) << sigma;
    for (const auto& peak : peaks) {
      // The centres are even numbers, so the remainder is the distance to the nearest: 1004.03
      // gives 0.03, while a peak of noise halfway between two would give 1 in size.
      EXPECT_NEAR(std::remainder(peak.m_dMass, 2.0), 0.0, sigma) << peak.m_dMass;
    }
  }
}

TEST(StandardFinder, EstimatesTheNoiseForAGivenWidthInEveryUnit) {
  std::vector<Gaussian> truth;
  for (int k = 0; k < 50; ++k) truth.push_back({1004.0 + 8.0 * k, 0.1, 500.0});
  Parameter settings;
  settings.Set_PeakWidth(0.1 * internal::kWidthOfSigma);
  settings.Set_ThreshSN(3.0);
  const Peaks peaks = DetectInNoise(settings, Spectrum(truth, 40000));
  const Peaks scaled = DetectInNoise(settings, Spectrum(truth, 40000), 0.0, 1e-4);
  ASSERT_EQ(peaks.size(), truth.size());
  ASSERT_EQ(scaled.size(), truth.size());
  // A ratio of height to noise has no unit, so the estimated noise must shrink with the spectrum.
  EXPECT_NEAR(scaled[0].m_dSNRatio / peaks[0].m_dSNRatio, 1.0, 0.15);
}

TEST(StandardFinder, FindsNarrowPeaksWhereTheNoiseWasCutOff) {
  for (const auto& [count, decades] : {std::pair(100, 2.0), {30, 0.0}}) {
    std::vector<Gaussian> truth;
    // As 37 and 100 have no common factor, k * 37 % 100 takes each value from 0 to 99 once over
    // 100 peaks, which mixes weak and strong ones. With two decades the heights run from 150 to
    // about 14300; with none each is 150.
    for (int k = 0; k < count; ++k)
      truth.push_back({1000.5 + k, 0.0127, 150.0 * std::pow(10.0, k * 37 % 100 / 100.0 * decades)});
    std::vector<double> x, y = Spectrum(truth, 100 * count);
    std::mt19937 random;
    std::normal_distribution<double> noise(0.0, 10.0);
    for (double& intensity : y) {
      intensity += noise(random);
      // The cut lies at 3.5 times the noise, so nearly every point off the peaks becomes zero and
      // few are left to estimate the noise from.
      if (intensity < 35.0) intensity = 0.0;
      x.push_back(kFirstMass + kStep * x.size());
    }
    Parameter settings;
    settings.Set_ThreshSN(3.0);
    EXPECT_EQ(DetectAt(x, y, settings).size(), truth.size());
  }
}

TEST(StandardFinder, FindsStrongPeaksThatFillMuchOfAScan) {
  Parameter settings;
  settings.Set_ThreshSN(3.0);
  for (const int scanWidth : {1, 20}) {
    std::vector<Gaussian> truth;
    for (int k = 0; k < 2 * scanWidth; ++k) truth.push_back({1000.3 + 0.4 * k, 0.03, 1e5});
    const Peaks peaks = DetectInNoise(settings, Spectrum(truth, 100 * scanWidth + 1));
    EXPECT_EQ(peaks.size(), truth.size());
  }
}

// Those of an electron-impact scan, where half of the masses have one, the isotopes of a protein in
// five charge states, and those of peptides. Smoothing over two points on either side would merge
// them.
TEST(StandardFinder, FindsCrowdedPeaks) {
  std::vector<Gaussian> scan, isotopes, peptides;
  std::mt19937 random(2);
  for (int mass = 1; mass < 400; ++mass) {
    // The generator yields 32 bits, so the quotient lies in [0, 1) and the height between 1000 and
    // 10000. It is drawn for skipped masses too.
    const double height = 1000.0 * std::pow(10.0, random() / 0x1p32);
    if (random() % 2 == 0) scan.push_back({1000.0 + 0.1 * mass, 0.0234, height});
  }
  for (int state = 0; state < 5; ++state) {
    for (int k = -5; k <= 5; ++k) {
      // The outermost, five places from the middle, are still 1000 * exp(-2) = 135 high.
      // Neighbours lie 0.035 apart, about four sigma.
      const double height = 1000.0 * std::exp(-0.08 * k * k);
      isotopes.push_back({1004.0 + 8.0 * state + 0.035 * k, 0.0085, height});
    }
  }
  for (int k = 0; k < 260; ++k) {
    const int isotope = k % 4;
    peptides.push_back(
        {1000.2 + 0.6 * (k / 4) + 0.04 * isotope, 0.012, 1000.0 * std::pow(0.7, isotope)});
  }
  Parameter settings;
  settings.Set_ThreshSN(3.0);
  for (const std::vector<Gaussian>& truth : {scan, isotopes, peptides}) {
    const Peaks peaks = DetectInNoise(settings, Spectrum(truth, 4000));
    ASSERT_EQ(peaks.size(), truth.size());
    for (std::size_t i = 0; i < truth.size(); ++i) {
      EXPECT_NEAR(peaks[i].m_dMass, truth[i].centre, kStep);
    }
  }
}

// Every smoothing merges some of them, and so asks for a wider one.
TEST(StandardFinder, FindsIsotopesBesideAWidePeak) {
  std::vector<Gaussian> truth = {{1004.5, 0.25, 1000.0}};
  for (int k = 0; k < 16; ++k) {
    const int isotope = k % 4;
    // k / 4 is an integer division: it places four groups one mass apart, from 1000.3 to 1003.3,
    // with their isotopes 0.1 apart.
    truth.push_back({1000.3 + k / 4 + 0.1 * isotope, 0.025, 1000.0 * std::pow(0.8, isotope)});
  }
  Parameter settings;
  settings.Set_ThreshSN(3.0);
  EXPECT_GT(DetectInNoise(settings, Spectrum(truth, 500)).size(), 10u);
}

// Smoothed, these have tails that fall over many decades, and are quieter than any noise.
TEST(StandardFinder, TakesNoSingleIonsForPeaks) {
  constexpr int kPoints = 5000, kTail = 5;
  const std::vector<double> peak = Spectrum({{1025.0, 0.02, 1000.0}}, kPoints);
  for (const double ionsPerPoint : {0.1, 0.2}) {
    std::vector<double> y(kPoints);
    std::mt19937 random(2);
    // The margin of kTail keeps i + k within the array: 5 - 5 = 0 and 4994 + 5 = 4999.
    for (int i = kTail; i < kPoints - kTail; ++i) {
      const int ions = std::poisson_distribution<int>(ionsPerPoint + peak[i])(random);
      // Each ion becomes a small peak of 11 points, from 1000 in its middle to 0.55 at its ends.
      // At 0.1 ions per point some 500 of them are spread over the spectrum, and none may be
      // reported.
      for (int k = -kTail; k <= kTail; ++k) y[i + k] += 1000.0 * ions * std::exp(-0.3 * k * k);
    }
    Parameter settings;
    settings.Set_ThreshSN(3.0);
    const Peaks peaks = DetectAt(internal::Axis(kFirstMass, kStep, kPoints), y, settings);
    ASSERT_EQ(peaks.size(), 1u) << ionsPerPoint;
    EXPECT_NEAR(peaks[0].m_dMass, 1025.0, kStep);
  }
}

// Such as a filter leaves of single ions, on either side of a baseline.
TEST(StandardFinder, TakesNoPeaksFromFewPointsBetweenZeros) {
  std::vector<Gaussian> truth;
  for (int k = 0; k < 20; ++k) truth.push_back({1005.0 + 10.0 * k, 0.05, 1e4});
  std::vector<double> y = Spectrum(truth, 20000);
  std::mt19937 random(2);
  for (std::size_t i = 0; i < y.size(); ++i) {
    if (y[i] < 1.0) y[i] = 0.0;
    // Every 20th point gets a spike between 1 and 1000 in size, upwards and downwards in turn,
    // which off the peaks stands alone between zeros.
    if (i % 20 == 0) y[i] += (i % 40 == 0 ? 1.0 : -1.0) * std::pow(10.0, 3.0 * random() / 0x1p32);
  }
  Parameter settings;
  settings.Set_ThreshSN(3.0);
  EXPECT_EQ(DetectAt(internal::Axis(kFirstMass, kStep, 20000), y, settings).size(), truth.size());
}

// There it reaches the height of any threshold.
TEST(StandardFinder, TakesLittleOfTheNoiseOnALevelForPeaks) {
  std::vector<Gaussian> truth;
  for (int k = 0; k < 10; ++k) truth.push_back({1010.0 + 19.0 * k, 0.05, 1000.0});
  const Peaks peaks = DetectInNoise(Parameter(), Spectrum(truth, 20000), 100.0);
  EXPECT_LT(peaks.size(), 60u);
}

TEST(StandardFinder, FindsTheSmallerPeakOfAPair) {
  auto settings = Settings<Parameter>(0.03);
  settings.Set_Noise(10.0);
  const Peaks peaks =
      Detect(kStandard, settings, Spectrum({{1003.0, 0.05, 1000.0}, {1003.185, 0.05, 100.0}}));
  ASSERT_EQ(peaks.size(), 2u);
  // The tail of the larger peak, 3.7 sigma away, adds 1000 * exp(-6.8) = 1.1 to this height, which
  // the tolerance admits.
  EXPECT_NEAR(peaks[1].m_dIntensity, 100.0, 2.0);
}

TEST(StandardFinder, FindsIsotopesThatOverlap) {
  auto settings = Settings<Parameter>(0.06);
  settings.Set_Noise(3.0);
  std::vector<Gaussian> truth;
  // Three sigma apart, and falling to 100 * 0.9^19 = 13.5, which is 4.5 times the noise.
  for (int k = 0; k < 20; ++k) truth.push_back({1004.0 + 0.18 * k, 0.06, 100.0 * std::pow(0.9, k)});
  EXPECT_EQ(Detect(kStandard, settings, Spectrum(truth)).size(), truth.size());
}

// Peaks of equal width in data points, close to each other, on an even axis and on that of an ICR
// instrument, where the points lie 16 times as dense at the low end. Many hosts smooth first.
TEST(StandardFinder, FindsCrowdedPeaksOverALevelOnAnyAxis) {
  constexpr int kPoints = 12500, kDistance = 125;
  const auto even = [](double i) { return 500.0 + 0.02 * i; };
  // Gives 500 for i = 0 and nears 2000 at the end; the distance between points grows with the
  // square of the mass.
  const auto ofFrequencies = [](double i) { return 2000.0 / (4.0 - 3.0 * i / kPoints); };
  std::mt19937 random(2);
  std::normal_distribution<double> noise(100.0, 10.0);
  std::vector<double> y(kPoints);
  for (double& intensity : y) intensity = noise(random);
  // From 62 in steps of 125 up to 12437, which makes 100 peaks.
  for (int i = kDistance / 2; i < kPoints; i += kDistance) {
    // Added in units of data points, not of mass, so that one array serves both axes.
    Gaussian{static_cast<double>(i), 4.0, 300.0 + 0.1 * i}.AddTo(y, 0.0, 1.0);
  }
  std::vector<double> smoothed = y;
  for (int i = 3; i < kPoints - 3; ++i) {
    // The mean of seven points lowers the noise from 10 to about 3.8 and ties neighbours together,
    // so that their differences understate it.
    smoothed[i] = std::accumulate(y.begin() + i - 3, y.begin() + i + 4, 0.0) / 7.0;
  }
  const std::tuple<std::function<double(double)>, std::vector<double>&> spectra[] = {
      {even, y}, {ofFrequencies, y}, {even, smoothed}};
  for (auto& [massAt, intensities] : spectra) {
    std::vector<double> x;
    for (int i = 0; i < kPoints; ++i) x.push_back(massAt(i));
    Parameter settings;
    settings.Set_ThreshSN(3.0);
    const Peaks peaks = DetectAt(x, intensities, settings);
    ASSERT_EQ(peaks.size(), 100u);
    for (int k = 0; k < 100; ++k) {
      const double i = kDistance / 2 + kDistance * k;
      // Half a data point, as a mass: constant on the even axis, growing with the mass on the
      // other.
      EXPECT_NEAR(peaks[k].m_dMass, massAt(i), massAt(i + 0.5) - massAt(i));
    }
  }
}

// As exports do that cut the noise off, all or but for single ions.
TEST(StandardFinder, FindsTheSamePeaksWhereZerosWereLeftOut) {
  std::vector<Gaussian> truth;
  for (int k = 0; k < 50; ++k) truth.push_back({1001.0 + 2.0 * k, 0.04, 150.0 + 10.0 * k});
  const std::vector<double> whole = Spectrum(truth, 10000);
  for (const bool hasIons : {false, true}) {
    std::mt19937 random(2);
    std::normal_distribution<double> noise(0.0, 10.0);
    std::vector<double> x, y;
    for (std::size_t i = 0; i < whole.size(); ++i) {
      const double intensity = whole[i] + noise(random);
      const bool isIon = hasIons && i % 15 == 0;
      // Drops what lies below three times the noise; with hasIons each 15th point stays whatever
      // its height, so that lone points break up the gaps.
      if (intensity < 30.0 && !isIon) continue;
      x.push_back(kFirstMass + kStep * i);
      y.push_back(std::max(intensity, 1.0));
    }
    Parameter settings;
    settings.Set_ThreshSN(3.0);
    const Peaks peaks = DetectAt(x, y, settings);
    ASSERT_EQ(peaks.size(), truth.size()) << hasIons;
    for (std::size_t k = 0; k < truth.size(); ++k) {
      EXPECT_NEAR(peaks[k].m_dMass, truth[k].centre, kStep);
      // The limits are points of the export.
      EXPECT_NEAR(x.at(static_cast<std::size_t>(peaks[k].m_dStartIdx)), truth[k].centre, 0.21);
      // An index counted in the spectrum before points were left out would miss the peak here, or
      // make at() throw. The 0.21 is just over five sigma.
      EXPECT_NEAR(x.at(static_cast<std::size_t>(peaks[k].m_dEndIdx)), truth[k].centre, 0.21);
    }
  }
}

// Exports of Fourier-transform instruments repeat a mass, or step back, where segments meet.
TEST(StandardFinder, MeasuresAreasWhereMassesStepBack) {
  constexpr double kSigma = 0.05;
  for (const double step : {0.0, 0.4 * kStep}) {
    std::vector<double> x = internal::Axis(kFirstMass, kStep, 3000), y;
    // Inserts from the back, so that one seam does not shift the places of those still to come. A
    // step of 0 repeats the mass before it; the other goes back by 0.4 of a point.
    for (const int seam : {1990, 1003, 500}) x.insert(x.begin() + seam, x[seam - 1] - step);
    for (const double mass : x) {
      double intensity = 0.0;
      for (const double centre : {1005.0, 1010.0, 1020.0}) {
        intensity += 1000.0 * std::exp(-0.5 * std::pow((mass - centre) / kSigma, 2));
      }
      y.push_back(intensity);
    }
    const Peaks peaks = DetectAt(x, y, Parameter());
    ASSERT_EQ(peaks.size(), 3u);
    for (const auto& peak : peaks) {
      EXPECT_NEAR(peak.m_dArea / (std::sqrt(2.0 * std::numbers::pi) * kSigma), 1000.0, 20.0);
      // The limits are points of the export.
      const double start = x.at(static_cast<std::size_t>(peak.m_dStartIdx));
      const double end = x.at(static_cast<std::size_t>(peak.m_dEndIdx));
      // The peaks are symmetric, so their limits should lie evenly about the centre; indices that
      // miscounted the inserted points would shift both to one side.
      EXPECT_NEAR(std::midpoint(start, end), peak.m_dMass, kStep);
    }
  }
}

TEST(StandardFinder, LeavesSinglePointsWhereTheyAre) {
  const std::vector<double> single = {1000.0, 1001.7, 1005.1, 1008.8};
  std::vector<double> x = single, y(single.size(), 500.0);
  for (int i = 0; i < 10; ++i) {
    x.push_back(1020.0 + kStep * i);
    // These ten points form one peak with its top of 1000 at the sixth; the four before them stand
    // alone at 500.
    y.push_back(1000.0 * std::exp(-0.1 * (i - 5) * (i - 5)));
  }
  Parameter settings;
  settings.Set_ThreshSN(3.0);
  settings.Set_SummationWidth(2);
  const Peaks peaks = DetectAt(x, y, settings);
  ASSERT_EQ(peaks.size(), 4u);
  // The first three peaks are the single points from the second on, hence k + 1, and the fourth
  // belongs to the dense points. The point that starts the spectrum gives none.
  for (std::size_t k = 0; k < 3; ++k) EXPECT_NEAR(peaks[k].m_dMass, single[k + 1], kStep);
}

TEST(StandardFinder, MeasuresAndRefitsPeaksAboveABaselineInAnyUnit) {
  const std::vector<Gaussian> truth = {
      {1005.0, 0.05, 1000.0}, {1012.0, 0.05, 300.0}, {1020.0, 0.05, 500.0}};
  Parameter settings;
  // The positions come from x, which is as long as y; the calibrator is needed because
  // EnhanceResult subtracts the baseline only with a usable one.
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  const CMedianBaseLineParameter baseLine;
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_ThreshSN(3.0);
  // The percentage must refer to the spectrum without its baseline: 10% of 1000 is 100 and lets
  // the peak of 300 pass, whereas 10% of 13000 would exceed each height.
  settings.Set_RelativeThresholdBasePeak(10.0);
  CFinderBase finder = MakeFinder(kStandard, settings);
  for (const double unit : {1.0, 1e-5}) {
    std::mt19937 random(2);
    std::normal_distribution<double> level(12000.0, 2.0);
    std::vector<double> x, y = Spectrum(truth, 3000);
    for (double& intensity : y) {
      intensity = unit * (intensity + level(random));
      x.push_back(kFirstMass + kStep * x.size());
    }
    int error;
    finder.Detect(&x, &y, error);
    for (const bool isRefitted : {false, true}) {
      if (isRefitted) finder.EnhanceResult(&x, &y, error);
      const Peaks peaks = PeaksOf(finder);
      ASSERT_EQ(peaks.size(), truth.size());
      for (std::size_t i = 0; i < truth.size(); ++i) {
        EXPECT_NEAR(peaks[i].m_dMass, truth[i].centre, isRefitted ? 0.001 : 0.01);
        EXPECT_NEAR(peaks[i].m_dIntensity / unit, truth[i].height, 10.0);
      }
    }
  }
}

TEST(StandardFinder, GivesNoNegativeAreas) {
  constexpr double kWide = 0.2, kHeights[] = {100.0, 60.0, 30.0, 10.0};
  std::vector<Gaussian> isotopes;
  for (const double height : kHeights)
    isotopes.push_back({1004.0 + isotopes.size(), kWide, height});
  auto settings = Settings<Parameter>(kWide);
  // The smallest isotope comes without an area, as RecordOf leaves out one below zero.
  EXPECT_FALSE(Detect(kStandard, settings, Spectrum(isotopes, 1300)).back().m_bArea);
  settings.Set_PeakDetectionAlgorithm(Parameter::MAXIMA_WITHOUT_AREAS);
  for (const auto& peak : Detect(kStandard, settings, Spectrum(isotopes, 1300))) {
    EXPECT_TRUE(peak.m_bArea && peak.m_dArea == 0.0);
  }
  settings.Set_PeakDetectionAlgorithm(Parameter::MAXIMA);

  settings.Set_AreaBaseline(CArea::NO_LEVELS);
  const Peaks peaks = Detect(kStandard, settings, Spectrum(isotopes, 1300));
  ASSERT_EQ(peaks.size(), 4u);
  for (int i = 0; i < 4; ++i) {
    // With NO_LEVELS the areas must be those of whole Gaussians, for the first 100 * 0.2 * 2.5066
    // = 50.1.
    EXPECT_NEAR(peaks[i].m_dArea / (std::sqrt(2.0 * std::numbers::pi) * kWide), kHeights[i], 1.0);
  }
}

TEST(StandardFinder, JoinsADoubletUnlessItsValleyCounts) {
  const auto y = Spectrum({{1003.0, 0.05, 1000.0}, {1003.16, 0.05, 1000.0}});
  auto settings = Settings<Parameter>(0.05);
  settings.Set_PeakDetectionAlgorithm(Parameter::CENTROIDS);
  // The tops lie 3.2 sigma apart, and the valley between them is 2 * 1000 * exp(-1.28) = 556 high,
  // some 55% of a top. A line at 30% runs below it, so the two share one centroid in the middle,
  // at 1003.08.
  settings.Set_CentroidPercent(30.0);
  settings.Set_CentroidMultiplePeaks(true);
  Peaks peaks = Detect(kStandard, settings, y);
  ASSERT_EQ(peaks.size(), 1u);
  EXPECT_NEAR(peaks[0].m_dMass, 1003.08, 0.002);

  settings.Set_CentroidMultiplePeaksConsiderValleys(true);
  // At 80% the line runs above the valley, so each top keeps its own centroid.
  settings.Set_CentroidPercent(80.0);
  peaks = Detect(kStandard, settings, y);
  ASSERT_EQ(peaks.size(), 2u);
  EXPECT_NEAR(peaks[0].m_dMass, 1003.0, 0.005);
  EXPECT_NEAR(peaks[1].m_dMass, 1003.16, 0.005);
}

TEST(StandardFinder, SearchesFromAStartMassToTheEnd) {
  auto settings = Settings<Parameter>(0.05);
  // The end stays unset, so Detect passes 0.0 for it, which must not cut the search off before
  // 1007.
  settings.Set_StartMass(1005.0);
  const Peaks peaks =
      Detect(kStandard, settings, Spectrum({{1003.0, 0.05, 100.0}, {1007.0, 0.05, 100.0}}));
  ASSERT_EQ(peaks.size(), 1u);
  EXPECT_NEAR(peaks[0].m_dMass, 1007.0, 1e-3);
}

}  // namespace
}  // namespace ZELM::QTX
