/*
 * Checks the three generations through CFilterBase, the way callers use them. Synthetic spectra
 * with a known baseline show how much of it is removed and what stays of the peaks. Further cases
 * cover the range of masses, zeros at the ends, the noise settings, and input that is short,
 * constant, not finite or refused. Filters work in place, so tests that compare or repeat runs
 * start from a copy of the intensities. An error of 1 is success.
 */
#include "qtx/filters/internal/baselines/ConvexHullBaseLineImp.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <limits>
#include <random>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/testing/ScratchFolder.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr auto kFirst = CFilterBase::CONVEX_HULL_BASELINE;
constexpr auto kSecond = CFilterBase::CONVEX_HULL_V2_BASELINE;
constexpr auto kThird = CFilterBase::CONVEX_HULL_V3_BASELINE;

// The third generation writes its nodes into the working directory. Each test has one of its own,
// as tests run at the same time.
class ConvexHullBaseLine : public testing::Test {
 protected:
  CBaseLineResult Run(CFilterBase::E_FilterMode mode, std::vector<double>* x,
                      std::vector<double>& y, int expectedError = 1) {
    CFilterBase filter(mode);
    return Run(filter, x, y, expectedError);
  }
  CBaseLineResult Run(CFilterBase::E_FilterMode mode, const CParameter& settings,
                      std::vector<double>* x, std::vector<double>& y, int expectedError = 1) {
    int error = 0;
    CFilterBase filter(mode, settings, error);
    EXPECT_EQ(error, 1);
    return Run(filter, x, y, expectedError);
  }
  // Takes a filter from outside, so that a test can run the same one twice. Fetching the result
  // has to succeed even after the filter has refused a spectrum.
  static CBaseLineResult Run(CFilterBase& filter, std::vector<double>* x, std::vector<double>& y,
                             int expectedError) {
    int error = 0;
    filter.Filter(x, &y, error);
    EXPECT_EQ(error, expectedError);
    CBaseLineResult result;
    filter.GetResult(result, error);
    EXPECT_EQ(error, 1);
    return result;
  }

 private:
  internal::ScratchFolder m_folder;
};

// The x values of the baseline function are the masses of its nodes. The first generation delivers
// no such function, so this suits the later two only.
std::vector<double> NodesOf(const CBaseLineResult& result) {
  CFunction baseLine;
  EXPECT_TRUE(result.Get_BaseLineFunction(baseLine));
  std::vector<double> nodes;
  baseLine.GetXValues(nodes);
  return nodes;
}

TEST_F(ConvexHullBaseLine, LeavesThePeaks) {
  const SpectrumWithBaseLine spectrum(20000, 2.0, 5000.0);
  for (const auto mode : {kFirst, kSecond, kThird}) {
    std::vector<double> x = spectrum.x, y = spectrum.y;
    const CBaseLineResult result = Run(mode, &x, y);
    EXPECT_EQ(x, spectrum.x);
    for (std::size_t i = 0; i < y.size(); ++i) {
      // The tolerance applies to points within peaks as well, so a baseline that climbs into a
      // peak fails here.
      EXPECT_NEAR(y[i], spectrum.y[i] - spectrum.baseLine[i], 20.0) << mode << " " << i;
      EXPECT_GE(y[i], 0.0);
    }
    CFunction baseLine, noiseFunction;
    double noise = 0.0;
    // The result of the first generation holds neither a baseline nor a noise, so all three
    // getters have to return false for it.
    EXPECT_EQ(result.Get_BaseLineFunction(baseLine), mode != kFirst);
    EXPECT_EQ(result.Get_NoiseFunction(noiseFunction), mode != kFirst);
    EXPECT_EQ(result.Get_Noise(noise), mode != kFirst);
    if (mode == kFirst) continue;
    // Index 10000 is the middle of the 20000 points, where the mass is about 600.
    EXPECT_NEAR(baseLine(600.0, 1), spectrum.baseLine[10000], 10.0);
    EXPECT_GT(noise, 2.0);
    EXPECT_LT(noise, 20.0);
  }
}

TEST_F(ConvexHullBaseLine, LaterGenerationsHaveTheSameNodes) {
  SpectrumWithBaseLine spectrum(5000, 20.0, 500.0);
  // Mass to the power of 1.5 makes the distances grow, so code that takes the points as evenly
  // spaced would show.
  for (double& mass : spectrum.x) mass *= std::sqrt(mass);  // no equal distances
  std::vector<double> y2 = spectrum.y, y3 = spectrum.y;
  const std::vector<double> nodes = NodesOf(Run(kSecond, &spectrum.x, y2));
  EXPECT_GT(nodes.size(), 20);
  EXPECT_EQ(NodesOf(Run(kThird, &spectrum.x, y3)), nodes);
  EXPECT_EQ(y3, y2);

  // Every node in the file is a point of the smoothed spectrum or of the margins around it. The
  // nodes that divide a segment come before those of its parts.
  std::ifstream file("nodes.dat");
  std::vector<double> masses;
  for (double mass, intensity; file >> mass >> intensity;) masses.push_back(mass);
  // The file lists nodes that the baseline function no longer has, such as those in the margins,
  // which lie outside the masses of the spectrum.
  EXPECT_GT(masses.size(), nodes.size());
  EXPECT_LT(masses.front(), spectrum.x.front());
  EXPECT_GT(masses.back(), spectrum.x.back());
  EXPECT_FALSE(std::ranges::is_sorted(masses));

  CConvexHullV3BaseLineParameter stiff;
  stiff.Set_Flatness(1.0);
  stiff.Set_LowerDistanceLimit(0.0);
  y3 = spectrum.y;
  // The greatest flatness has to leave fewer nodes than the default, even with a distance limit of
  // 0.
  EXPECT_LT(NodesOf(Run(kThird, stiff, &spectrum.x, y3)).size(), nodes.size());
}

// At level 7 the hull is the spectrum itself and nothing is left. At level 0 there is no baseline,
// and the zeros simply stay. Both give 0.
TEST_F(ConvexHullBaseLine, TakesAllOfAConstantSpectrum) {
  for (const double level : {0.0, 7.0}) {
    for (const auto mode : {kFirst, kSecond, kThird}) {
      std::vector<double> y(500, level);
      Run(mode, nullptr, y);
      for (const double value : y) EXPECT_NEAR(value, 0.0, 1e-12) << mode;
    }
  }
}

TEST_F(ConvexHullBaseLine, WorksInTheRangeOfMasses) {
  const SpectrumWithBaseLine spectrum(1001, 2.0, 0.0);
  CConvexHullV2BaseLineParameter settings;
  settings.Set_StartMass(300.0);
  settings.Set_EndMass(800.0);
  std::vector<double> x = spectrum.x, y = spectrum.y;
  const std::vector<double> nodes = NodesOf(Run(kSecond, settings, &x, y));
  EXPECT_GE(nodes.front(), 300.0);
  EXPECT_LE(nodes.back(), 800.0);
  // The points are 1 apart from mass 100 on, so masses 300 to 800 are the indices 200 to 700. Both
  // ends have to change, also the last one, which the search for nodes leaves out.
  for (int i = 0; i < 1001; ++i) EXPECT_EQ(y[i] != spectrum.y[i], 200 <= i && i <= 700) << i;

  // A calibrator takes the place of the masses.
  CConvexHullBaseLineParameter first;
  first.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(100.0, 1.0)));
  first.Set_StartMass(300.0);
  y = spectrum.y;
  Run(kFirst, first, nullptr, y);
  // Without an end mass the range is open, so all points from index 200 on lose more than 30
  // percent, and those before it do not.
  for (int i = 0; i < 1001; ++i) EXPECT_EQ(y[i] < 0.7 * spectrum.y[i], i >= 200) << i;

  // The spectrum ends at mass 1100, so a start at 2000 finds no points.
  first.Set_StartMass(2000.0);
  // The end is still 800, so this range ends before it starts. Both refusals have to leave the
  // intensities untouched, which the comparison below checks for the two runs at once.
  settings.Set_StartMass(900.0);
  y = spectrum.y;
  Run(kFirst, first, &x, y, CQTXError::FILTER_INVALID_PARAMETER_VALUE);
  Run(kSecond, settings, &x, y, CQTXError::FILTER_INVALID_PARAMETER_VALUE);
  EXPECT_EQ(y, spectrum.y);
}

TEST_F(ConvexHullBaseLine, LeavesOutZerosAtTheEnds) {
  SpectrumWithBaseLine spectrum(2000, 2.0, 0.0);
  std::fill_n(spectrum.y.begin(), 500, 0.0);
  std::fill_n(spectrum.y.rbegin(), 300, 0.0);
  spectrum.y[100] = 50.0;  // a single value does not end the zeros
  CConvexHullV3BaseLineParameter settings;
  // Negative intensities are kept so that the last check can see them; with clipping the minimum
  // would be 0.
  settings.Set_PositiveValuesOnly(false);
  std::vector<double> y = spectrum.y;
  const std::vector<double> nodes = NodesOf(Run(kThird, settings, &spectrum.x, y));
  EXPECT_NEAR(nodes.front(), spectrum.x[500], 10.0);
  // The last intensity that is not 0 has index 1699. The last node may lie somewhat beyond it, but
  // not as far as index 1800.
  EXPECT_GT(nodes.back(), spectrum.x[1680]);
  EXPECT_LT(nodes.back(), spectrum.x[1800]);  // the margin
  // Index 100 lies before the first node, so even its single value of 50 keeps its height.
  EXPECT_EQ(y[100], 50.0);
  EXPECT_EQ(y[1900], 0.0);
  EXPECT_LT(*std::ranges::min_element(y), 0.0);
}

TEST_F(ConvexHullBaseLine, HasNoBaseLineForAnEmptySpectrum) {
  for (const auto mode : {kSecond, kThird}) {
    SpectrumWithBaseLine spectrum(1000, 2.0, 0.0);
    std::vector<double> zeros(1000);
    CFilterBase filter(mode);
    CFunction baseLine;
    // The same filter runs twice on purpose: the baseline of the first spectrum must not turn up
    // in the result of the second, which has none.
    EXPECT_TRUE(Run(filter, nullptr, spectrum.y, 1).Get_BaseLineFunction(baseLine));
    EXPECT_FALSE(Run(filter, nullptr, zeros, 1).Get_BaseLineFunction(baseLine));
  }
}

TEST_F(ConvexHullBaseLine, NoiseOfCountedIonsKeepsToTheSettings) {
  std::mt19937 random;
  std::poisson_distribution<int> ions(1.0);
  // The generator is shared, so each call draws other counts. The exact levels expected below must
  // not depend on the draw.
  const auto noiseWith = [&](auto change) {
    CConvexHullV3BaseLineParameter settings;
    change(settings);
    std::vector<double> y(10000);
    for (double& value : y) value = ions(random);
    double noise = 0.0;
    EXPECT_TRUE(Run(kThird, settings, nullptr, y).Get_Noise(noise));
    return noise;
  };
  EXPECT_EQ(noiseWith([](auto&) {}), 3.0);
  // Both limits lie above the level of 3 found without them, so each of them becomes the average
  // noise exactly.
  EXPECT_EQ(noiseWith([](auto& s) { s.Set_MinimalNoise(20.0); }), 20.0);
  EXPECT_EQ(noiseWith([](auto& s) { s.Set_ChemicalNoise({0.0, 50.0, 2e4, 3e4}); }), 50.0);
  // Either switch has to move the level away from 3, which shows that it reaches the choice of the
  // noise.
  EXPECT_NE(noiseWith([](auto& s) { s.Set_UseOldHistogramNoise(true); }), 3.0);
  EXPECT_NE(noiseWith([](auto& s) { s.Set_PeaklessNoise(true); }), 3.0);
}

TEST_F(ConvexHullBaseLine, TakesSmallSpectraAndRefusesThoseThatDoNotFit) {
  constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
  for (const auto mode : {kFirst, kSecond, kThird}) {
    for (std::size_t size = 3; size < 40; ++size) {
      std::vector<double> x(size), y(size, 5.0);
      for (std::size_t i = 0; i < size; ++i) x[i] = 100.0 + static_cast<double>(i);
      Run(mode, &x, y);
      // Up to 7 points in the first generation and 5 in the later ones are too few to be smoothed,
      // so the intensity of 5 stays. From the next size on all of it is baseline.
      EXPECT_NEAR(y[1], size <= (mode == kFirst ? 7 : 5) ? 5.0 : 0.0, 1e-12) << mode << size;
    }
    std::vector<double> x(3), y(4), two(2);
    // Three masses do not fit four intensities, and in the next line two points are below the
    // least number of three.
    Run(mode, &x, y, CQTXError::FILTER_ARRAYSIZE);
    Run(mode, nullptr, two, CQTXError::FILTER_ARRAYSIZE);
    int error = 0;
    CFilterBase filter(mode);
    filter.Filter(&x, nullptr, error);
    EXPECT_EQ(error, CQTXError::FILTER_POINTER);
    // A parameter of another baseline filter is refused although it belongs to the same family,
    // with the error code of that family.
    filter.SetParameter(CMedianBaseLineParameter(), error);
    EXPECT_EQ(error, CQTXError::BASELINEFILTER_WRONG_PARAMETERCLASS);

    SpectrumWithBaseLine spectrum(1000, 2.0, 0.0);
    spectrum.y[0] = kNaN;
    spectrum.y[500] = std::numeric_limits<double>::infinity();
    Run(mode, &spectrum.x, spectrum.y);
    EXPECT_TRUE(std::isnan(spectrum.y[0]));
    // The neighbours of the infinite value still get their baseline removed, so one such point
    // does not spoil the hull around it.
    for (const std::size_t i : {499, 501}) EXPECT_LT(spectrum.y[i], 20.0);
    std::vector<double> nothing(100, kNaN);
    // Without a single finite intensity the run still has to end without an error.
    Run(mode, nullptr, nothing);
  }
}

// All points lie on one level line, so none stands out as a node. The baseline must still match
// them to within 1e-9 over the whole length.
TEST_F(ConvexHullBaseLine, TakesAMillionFlatPoints) {
  for (const auto mode : {kFirst, kSecond}) {
    std::vector<double> y(1000000, 10.0);
    Run(mode, nullptr, y);
    EXPECT_NEAR(*std::ranges::max_element(y), 0.0, 1e-9);
  }
}

}  // namespace
}  // namespace ZELM::QTX
