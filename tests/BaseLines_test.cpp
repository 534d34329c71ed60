/*
 * Tests eleven baseline methods on simulated spectra whose true baseline and noise are known.
 * TakeOff runs one method and returns the corrected intensities with the noise it reports; all
 * three tests go through it. The first checks that scaling the intensities changes nothing but the
 * scale, the second measures errors against a table of bounds for each kind of spectrum, and the
 * third averages noise and peak height over many short spectra.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <utility>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ScratchFolder.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// kBounds below covers the same eleven modes; a new baseline belongs in both, or it skips one of
// the tests.
constexpr CFilterBase::E_FilterMode kBaseLines[] = {
    CFilterBase::SLIDING_BASELINE,        CFilterBase::MEDIAN_BASELINE,
    CFilterBase::CONVEX_HULL_BASELINE,    CFilterBase::TANGENTIAL_BASELINE,
    CFilterBase::HIERARCH_BASELINE,       CFilterBase::CONVEX_HULL_V2_BASELINE,
    CFilterBase::CONVEX_HULL_V3_BASELINE, CFilterBase::LOCAL_HISTOGRAM_BASELINE,
    CFilterBase::TOP_HAT_BASELINE,        CFilterBase::MEAN_BASELINE,
    CFilterBase::TOP_HAT2_BASELINE};

struct Corrected {
  std::vector<double> y;
  double noise = 0.0;  // where the baseline knows it
};

// Takes both vectors by value because the filter works through pointers and y is corrected in
// place. x needs at least two points, as the calibrator of the mean baseline is built from the
// first value and the first step, which suits an evenly spaced axis. A noise that the result does
// not supply stays 0.
Corrected TakeOff(CFilterBase::E_FilterMode mode, std::vector<double> x, std::vector<double> y) {
  CFilterBase filter(mode);
  int error = 1;
  if (mode == CFilterBase::MEAN_BASELINE) {
    CMeanBaselineParameter settings;
    settings.Set_Calibrator(Linear(x[0], x[1] - x[0]));
    filter.SetParameter(settings, error);
  }
  filter.Filter(&x, &y, error);
  EXPECT_EQ(error, 1) << mode;
  CBaseLineResult result;
  filter.GetResult(result, error);
  Corrected corrected{std::move(y)};
  result.Get_Noise(corrected.noise);
  return corrected;
}

TEST(BaseLines, AreTheSameInEveryUnitOfIntensity) {
  const ScratchFolder folder;  // the third hull writes a file
  SpectrumWithBaseLine spectrum(20000, 20.0, 5000.0);
  std::vector<double> cut = spectrum.y;
  for (std::size_t i = 0; i < cut.size(); ++i) {
    spectrum.y[i] = std::round(spectrum.y[i]);
    const double height = cut[i] - spectrum.baseLine[i];
    // Over a baseline of 300, an intensity of 350 has the height 50 and becomes 0, while 375.4
    // becomes 75.
    cut[i] = height < 60.0 ? 0.0 : std::round(height);
  }
  for (const std::vector<double>& counts : {spectrum.y, cut}) {
    for (const auto mode : kBaseLines) {
      const Corrected expected = TakeOff(mode, spectrum.x, counts);
      // Powers of two change just the exponent of a double, so scaling to and fro adds no rounding
      // error and any difference comes from the filter.
      for (const double unit : {0x1p-17, 0x1p17}) {  // keep all digits
        std::vector<double> y = counts;
        for (double& value : y) value *= unit;
        const Corrected corrected = TakeOff(mode, spectrum.x, y);
        EXPECT_NEAR(corrected.noise / unit, expected.noise, 0.01 * expected.noise + 1e-3) << mode;
        double change = 0.0;
        for (std::size_t i = 0; i < y.size(); ++i) {
          change = std::max(change, std::abs(corrected.y[i] / unit - expected.y[i]));
        }
        EXPECT_LT(change, 1.0) << mode;
      }
    }
  }
}

// What a laboratory records: peaks of one width over a baseline that falls with the mass, and
// normal noise.
struct Kind {
  const char* name;
  double firstMass, lastMass;
  double level, hump;        // of the baseline: everywhere, and in addition at the first mass
  double spacing, width;     // of the peaks, in mass; no spacing means none
  double cutAt = -INFINITY;  // in standard deviations above the baseline; all below is 0
  double unit = 1.0;
};
// Apart from the proteins, the 30000 points lie 0.1 apart, so a peak 0.4 wide covers 4 points; for
// the proteins the step is 0.6 and a peak covers 100.
constexpr Kind kKinds[] = {{"peptides", 700, 3700, 200, 200, 50, 0.4},
                           {"steep matrix", 700, 3700, 200, 25000, 50, 0.4},
                           {"crowded", 700, 3700, 200, 200, 2, 0.4},
                           {"blank", 700, 3700, 1000, 0, 0, 0},
                           {"cut at three deviations", 700, 3700, 200, 200, 50, 0.4, 3},
                           {"scaled to 1", 700, 3700, 200, 200, 50, 0.4, -INFINITY, 1e-4},
                           {"proteins", 2000, 20000, 200, 200, 3000, 60}};

struct Simulated {
  static constexpr double kSigma = 10.0;
  std::vector<double> x, y, baseLine;

  explicit Simulated(const Kind& kind) {
    constexpr int kPoints = 30000;
    std::mt19937 random;
    std::normal_distribution<double> noise(0.0, kSigma);
    for (int i = 0; i < kPoints; ++i) {
      const double mass = kind.firstMass + (kind.lastMass - kind.firstMass) * i / kPoints;
      // The exponential is 1 at the first mass and falls by a factor of about 20 with each further
      // multiple of it: the steep matrix starts at 25200 and is down to about 1445 at mass 1400.
      double level = kind.level + kind.hump * std::exp(3.0 - 3.0 * mass / kind.firstMass);
      double height = noise(random);
      if (kind.spacing > 0.0) {
        // Distance to the nearest multiple of the spacing in units of the width; at 0.5 the
        // Gaussian below has fallen to one half, so width is the full width at half maximum.
        const double distance = std::remainder(mass, kind.spacing) / kind.width;
        height += 1e4 * std::exp(-4.0 * std::numbers::ln2 * distance * distance);
      }
      if (kind.cutAt > -INFINITY) level = 0.0;
      x.push_back(mass);
      baseLine.push_back(level * kind.unit);
      // With the default of -INFINITY the comparison is false for every height, so nothing is cut;
      // a cut at 3 sets heights below 30 to 0.
      y.push_back(height < kind.cutAt * kSigma ? 0.0 : (level + height) * kind.unit);
    }
  }
};

// In standard deviations of the noise, for each kind: how far the baseline may be off in the
// median, and what it calls the noise. 0 stands where the method does not hold.
struct Bounds {
  CFilterBase::E_FilterMode mode;
  double baseLine[std::size(kKinds)], noise[std::size(kKinds)];
};
// The median baseline on peptides, for example, may be off by 0.2 deviations, which is 2 counts,
// and its noise must lie within 30 percent of 3 deviations, from 2.1 to 3.9. An empty list leaves
// all noise values 0, hence unchecked.
constexpr Bounds kBounds[] = {
    {CFilterBase::SLIDING_BASELINE, {2, 0, 0, 0.5, 0.1, 2, 1}, {}},
    {CFilterBase::MEDIAN_BASELINE, {0.2, 0.3, 0, 0.2, 0.1, 0.2, 0.3}, {3, 3, 0, 3, 3, 3, 3}},
    {CFilterBase::CONVEX_HULL_BASELINE, {1, 1, 0, 1, 0.1, 1, 1}, {}},
    {CFilterBase::TANGENTIAL_BASELINE, {5, 5, 5, 5, 0.1, 5, 5}, {}},
    {CFilterBase::HIERARCH_BASELINE, {0.2, 1.5, 1, 0.2, 0.1, 0.2, 0.2}, {3, 3, 0, 3, 3, 3, 3}},
    {CFilterBase::CONVEX_HULL_V2_BASELINE,
     {1, 1, 1, 1, 0.1, 1, 1},
     {1.6, 1.6, 1.6, 1.6, 4, 1.6, 1.6}},
    {CFilterBase::CONVEX_HULL_V3_BASELINE,
     {1, 1, 1, 1, 0.1, 1, 1},
     {2.4, 2.4, 0, 2.4, 4, 2.4, 2.4}},
    {CFilterBase::LOCAL_HISTOGRAM_BASELINE,
     {0.3, 0.5, 0.5, 0.3, 0.1, 0.3, 0.3},
     {2.7, 0, 0, 2.7, 3, 2.7, 2.7}},
    {CFilterBase::TOP_HAT_BASELINE, {1, 1.5, 1, 1, 0.1, 1, 1}, {2.4, 0, 0, 2.4, 4, 2.4, 2.4}},
    {CFilterBase::MEAN_BASELINE, {0.2, 0, 0, 0.5, 0.1, 0.2, 0.2}, {3, 0, 0, 3, 3, 3, 3}},
    {CFilterBase::TOP_HAT2_BASELINE, {1, 1.5, 1, 1, 0.1, 1, 1}, {2.4, 0, 0, 2.4, 4, 2.4, 2.4}},
};

TEST(BaseLines, HoldOnWhatALaboratoryRecords) {
  const ScratchFolder folder;
  for (std::size_t k = 0; k < std::size(kKinds); ++k) {
    const Simulated spectrum(kKinds[k]);
    const double sigma = Simulated::kSigma * kKinds[k].unit;
    for (const Bounds& bounds : kBounds) {
      SCOPED_TRACE(testing::Message() << kKinds[k].name << ", baseline " << bounds.mode);
      const Corrected corrected = TakeOff(bounds.mode, spectrum.x, spectrum.y);
      std::vector<double> errors;
      for (std::size_t i = 0; i < spectrum.y.size(); ++i) {
        // What the filter took off is y before minus y after; the true baseline is subtracted and
        // the rest given in deviations, which makes the kinds comparable whatever their unit.
        errors.push_back(std::abs(spectrum.y[i] - corrected.y[i] - spectrum.baseLine[i]) / sigma);
      }
      const auto median = errors.begin() + std::ssize(errors) / 2;
      std::ranges::nth_element(errors, median);
      const double mostOff = bounds.baseLine[k], noise = bounds.noise[k];
      EXPECT_TRUE(mostOff == 0.0 || *median < mostOff) << *median;
      EXPECT_TRUE(noise == 0.0 || std::abs(corrected.noise / sigma - noise) < 0.3 * noise)
          << corrected.noise / sigma;
    }
  }
}

// Pieces of a spectrum with a peak every hundred points.
TEST(BaseLines, KnowTheNoiseOfShortSpectra) {
  const ScratchFolder folder;
  constexpr double kSigma = 10.0;
  constexpr int kRuns = 20;
  for (const int size : {200, 300, 500, 1000}) {
    for (const auto& [mode, expected] : {std::pair(CFilterBase::CONVEX_HULL_V2_BASELINE, 1.5),
                                         std::pair(CFilterBase::CONVEX_HULL_V3_BASELINE, 2.2),
                                         std::pair(CFilterBase::LOCAL_HISTOGRAM_BASELINE, 2.1),
                                         std::pair(CFilterBase::TOP_HAT_BASELINE, 2.4)}) {
      // Started anew for each method, so all methods see the same twenty spectra of a size.
      std::mt19937 random;
      std::normal_distribution<double> noise(300.0, kSigma);
      double found = 0.0, height = 0.0;
      for (int run = 0; run < kRuns; ++run) {
        std::vector<double> x(size), y(size);
        for (int i = 0; i < size; ++i) {
          // Peaks sit at 37, 137 and so on with a standard deviation of 3 points; the shortest
          // spectrum holds two.
          const double distance = std::remainder(i - 37.0, 100.0) / 3.0;
          x[i] = 1500.0 + 0.02 * i;
          y[i] = noise(random) + 2000.0 * std::exp(-0.5 * distance * distance);
        }
        const Corrected corrected = TakeOff(mode, x, y);
        found += corrected.noise / kRuns;
        height += corrected.y[37] / kRuns;
      }
      EXPECT_NEAR(found / kSigma, expected, 0.3 * expected) << mode << " on " << size;
      // Averaging twenty runs brings the noise of this one point from 10 down to about 2.2, well
      // inside the tolerance of 40.
      EXPECT_NEAR(height, 2000.0, 40.0) << mode << " on " << size;
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
