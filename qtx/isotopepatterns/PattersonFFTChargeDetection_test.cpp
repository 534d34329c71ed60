/*
 * Synthetic isotope patterns of known charge go through the map builders and the evaluations,
 * which have to return that charge or the right status. For peak lists, Segment collects positions
 * and heights, and its Charge method turns them into arrays, builds the product map and hands it
 * to one of seven evaluations. For profiles, the ProfileChargeMaps fixture holds one sampled
 * pattern and the buffers that each builder overwrites, so a result has to be read before the next
 * builder runs.
 */
#include "qtx/isotopepatterns/PattersonFFTChargeDetection.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <random>

#include "qtx/testing/Calibrators.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Detection = CPattersonFFTChargeDetection<double, double>;

// Entry k stands for charge (k + 1) / 3, so 91 entries reach 30 1/3, enough for charge 30 but not
// for 31.
constexpr unsigned int kCapacity = 91;

// The peaks of a segment, their product map up to charge 30, and what an evaluation makes of it.
struct Segment {
  // Calls accumulate, so patterns can be overlaid. A line at exactly the position of an earlier
  // one replaces its height instead of adding to it.
  void Add(const LineList& lines, double height) {
    for (std::size_t k = 0; k < lines.size(); ++k)
      peaks[lines.masses[k]] = height * lines.intensities[k];
  }

  // Rebuilds the arrays from peaks on each call, so a test may edit peaks in between. There must
  // be at least one peak, and version must be 1 to 7, as nothing else sets the result. Quality,
  // candidates and indices stay behind for the test to read.
  unsigned int Charge(int version, double tolerance = 0.005) {
    std::map<double, unsigned int> byMZ;
    mz.clear();
    intensity.clear();
    for (const auto& [position, height] : peaks) {
      // The size before the push is the index that this peak is about to get.
      byMZ[position] = mz.size();
      mz.push_back(position);
      intensity.push_back(height);
    }
    const unsigned int last = mz.size() - 1;
    const double width = mz.back() - mz.front();
    double *c = charges.data(), *m = map.data(), *x = mz.data(), *y = intensity.data(), rms;
    unsigned int n, best, minPeaks;
    std::vector<double> scores;
    Detection d;
    d.ProductChargeMapPeaks(x, y, 0, last, tolerance, 30, c, m, kCapacity, n);
    if (version == 1) d.EvaluateChargeMap(c, m, n, best, second, quality);
    // Only points above one hundredth of the highest value are admitted.
    if (version == 2) d.EvaluateChargeMapV2(c, m, n, best, second, quality, 0.01);
    if (version == 3) d.EvaluateChargeMapV3(c, m, n, best, second, quality);
    // Version 4 judges chains without looking for other charge states, so it takes neither byMZ
    // nor a carrier mass. Here y serves as both the current and the initial intensity.
    if (version == 4) {
      d.EvaluateChargeMapV4(c, m, n, x, y, y, 0, last, tolerance, width, 0.2, best, second, quality,
                            candidates, scores, minPeaks, rms, indices);
    }
    // Both versions have the same signature, so a member pointer selects one. The null pointer
    // goes to a parameter that neither reads.
    if (version == 5 || version == 6) {
      (d.*(version == 5 ? &Detection::EvaluateChargeMapV5 : &Detection::EvaluateChargeMapV6))(
          c, m, n, x, y, y, nullptr, byMZ, 0, last, tolerance, 1.00728, width, 0.2, best, second,
          quality, candidates, scores, rms, indices);
    }
    if (version == 7) {
      d.EvaluateChargeMapV7(c, m, n, x, y, y, byMZ, 0, last, tolerance, 1.00728, width, 0.2, best,
                            second, quality, candidates, scores, rms, indices);
    }
    return best;
  }

  std::map<double, double> peaks;
  std::vector<double> mz, intensity;
  std::array<double, kCapacity> charges, map;
  unsigned int second;
  double quality;
  // Parallel lists in descending order of score; indices refers to mz and intensity. If no charge
  // is confirmed, candidates is emptied but indices keeps its former content.
  std::vector<unsigned int> candidates, indices;
};

TEST(PattersonFFTChargeDetection, TheMapIsTheProductOfBothSums) {
  Segment segment;
  segment.Add(PeptidePattern(2400.0, 3, 0.01), 100.0);
  // Called for the map it leaves behind; the charge is ignored.
  segment.Charge(1, 0.01);
  for (std::size_t k = 0; k < kCapacity; ++k) {
    // Entry 11, for example, is charge 4 with a lag of 0.250575.
    const double lag = 1.0023 / ((k + 1) / 3.0);
    double patterson = 0.0;
    std::complex<double> fourier;
    for (const auto& [x, y] : segment.peaks) {
      fourier += std::polar(y, 2.0 * std::numbers::pi * x / lag);
      // The constant is the square of half the tolerance, 0.005 * 0.005, so a pair that misses the
      // lag by 0.005 counts half as much as an exact one.
      for (const auto& [x2, y2] : segment.peaks)
        patterson += y * y2 / (std::pow(x - x2 - lag, 2) + 0.25e-4);
    }
    // A ratio makes the error relative, whatever the size of the entry.
    EXPECT_NEAR(segment.map[k] / (patterson * std::norm(fourier)), 1.0, 1e-7) << k;
  }
  unsigned int count;
  // Charge 31 needs 93 entries. Three times 1431655765 is 4294967295, the largest 32-bit value, so
  // adding even one to it in 32 bits would wrap to a size that seems to fit.
  for (const unsigned int maxCharge : {31u, 1431655765u}) {
    EXPECT_EQ(Detection().ProductChargeMapPeaks(nullptr, nullptr, 0, 0, 0.01, maxCharge,
                                                segment.charges.data(), segment.map.data(),
                                                kCapacity, count),
              Detection::PATTERSON_CHARGEMAP_TOO_SMALL);
  }
}

TEST(PattersonFFTChargeDetection, FindsTheChargeDespiteNoiseGapsAndASecondPattern) {
  std::mt19937 random(1);
  for (int charge = 1; charge <= 20; ++charge) {
    LineList lines = PeptidePattern(900.0 * charge + 400.0, charge, 0.02);
    // The scatter is small against what separates the highest charges: spacings at 20 and 21
    // differ by about 1.0023 / 420 = 0.0024.
    for (double& mz : lines.masses) mz += std::normal_distribution(0.0, 0.0002)(random);
    Segment segment;
    segment.Add(lines, 1000.0);
    for (int version = 1; version <= 7; ++version) {
      EXPECT_EQ(segment.Charge(version, 0.002), charge) << "version " << version;
    }
    // The masses were scattered in place, so they still match the keys of peaks exactly.
    if (charge > 3) segment.peaks.erase(lines.masses[lines.size() - 3]);
    // Runs from 2 to 6 and never equals charge: 1 gives 3, 4 gives 6, 5 gives 2.
    const int other = charge % 5 + 2;
    segment.Add(PeptidePattern(other * (lines.masses[1] - 0.9), other, 0.05), 150.0);
    EXPECT_EQ(segment.Charge(7, 0.002), charge) << "over charge " << other;
    EXPECT_GT(segment.quality, 0.3);
  }
}

TEST(PattersonFFTChargeDetection, AChainInTheNoiseDoesNotHideThePattern) {
  Segment segment;
  segment.Add(PeptidePattern(21460.0, 16, 0.15), 100.0);
  for (const auto& [mz, height] : {std::pair{1343.533, 22.0},
                                   {1343.791, 16.0},
                                   {1343.982, 16.0},
                                   {1344.047, 21.0},
                                   {1344.098, 22.0},
                                   {1344.107, 17.0},
                                   {1344.109, 16.0},
                                   {1344.124, 22.0},
                                   {1344.168, 23.0},
                                   {1344.192, 16.0},
                                   {1344.286, 12.0}}) {
    segment.peaks[mz] = height;
  }
  EXPECT_EQ(segment.Charge(7, 0.0066), 16u);
  // The charge alone would not tell which chain won, as two chains can be refined to the same one.
  // No noise peak exceeds 23, so this height shows that the chain lies in the pattern.
  EXPECT_GT(segment.intensity[segment.indices.front()], 90.0);
}

// A chain needs at least two peaks, and the extra one granted to the longest chain requires more
// than one to begin with.
TEST(PattersonFFTChargeDetection, NoChainMeansNoCharge) {
  Segment lone;
  lone.peaks = {{500.0, 10.0}};
  for (int version = 4; version <= 7; ++version) {
    EXPECT_EQ(lone.Charge(version), 0u);
    EXPECT_EQ(lone.quality, 0.0);
    EXPECT_TRUE(lone.candidates.empty());
  }
  unsigned int best, second;
  double quality;
  // An empty map returns before any point is read, so null arrays are allowed.
  Detection().EvaluateChargeMapV3(nullptr, nullptr, 0, best, second, quality);
  EXPECT_EQ(best, 0u);
}

class ProfileChargeMaps : public testing::Test {
 protected:
  static constexpr unsigned int kPoints = 3000;
  static constexpr double kStep = 0.002;

  ProfileChargeMaps() : y(kPoints), charges(800), map(800) {
    calibrator.IndexToMass(0, kPoints - 1, x);
    AddProfile(PeptidePattern(4000.0, 4), 100.0, 25000.0, x, y);
  }
  // Judges the first count entries, so a builder must have succeeded before.
  unsigned int BestCharge() {
    unsigned int best, second;
    double quality;
    detection.EvaluateChargeMap(charges.data(), map.data(), count, best, second, quality);
    return best;
  }

  const CCalibrator calibrator = Linear(999.0, kStep);
  std::vector<double> x, y, charges, map;
  unsigned int count = 0;
  double width, dip;
  Detection detection;
};

TEST_F(ProfileChargeMaps, ShowTheChargeAndThePeakWidth) {
  ASSERT_EQ(detection.ProductChargeMap(x.data(), y.data(), kPoints, 800, 2000, calibrator, 12.0,
                                       charges.data(), map.data(), 800, count, true, width, dip),
            0);
  EXPECT_EQ(BestCharge(), 4u);
  // The width is in points: 1001.5 / 25000 is about 0.04, or 20 steps of 0.002.
  EXPECT_NEAR(width, 1001.5 / 25000.0 / kStep, 0.2);
  EXPECT_LT(dip, 0.5);

  std::vector<double> fftCharges(800), fftMap(800);
  unsigned int fftCount;
  // Overwrites charges, map and count, so the next check judges this map and not the one before.
  ASSERT_EQ(detection.ProductChargeMapV2(x.data(), y.data(), kPoints, 800, 2000, calibrator, 10,
                                         charges.data(), map.data(), 800, count, fftCharges.data(),
                                         fftMap.data(), 800, fftCount, false, width, dip),
            0);
  EXPECT_EQ(BestCharge(), 4u);

  std::vector<double> direct(count), resampled(count);
  // The last index may exceed the 3000 points.
  ASSERT_EQ(detection.PattersonChargeMap(y.data(), kPoints, charges.data(), count, 0, 99999,
                                         calibrator, direct.data(), false),
            0);
  ASSERT_EQ(detection.PattersonChargeMapV2(x.data(), y.data(), kPoints, charges.data(), count, 0,
                                           99999, calibrator, resampled.data(), false),
            0);
  // One entry sets the scale for all, so that small values are not held to a tolerance of their
  // own size.
  for (unsigned int k = 1; k < count; ++k) EXPECT_NEAR(resampled[k], direct[k], 1e-6 * direct[11]);
}

TEST_F(ProfileChargeMaps, SayWhyTheyEndEarly) {
  const auto transform = [&](unsigned int points, unsigned int last, unsigned int capacity) {
    return detection.FFTChargeMap(y.data(), points, 1000, last, calibrator, 1000.0, charges.data(),
                                  map.data(), capacity, count, true, width, dip);
  };
  EXPECT_EQ(transform(kPoints, 2000, 10), Detection::FFTCHARGEMAP_ALLOCATEDSIZECHARGESOFMAP);
  EXPECT_EQ(count, 8u);
  // The buffer has room for 800 entries, yet the status is the same: here the short transform ends
  // the map.
  EXPECT_EQ(transform(kPoints, 1004, 800), Detection::FFTCHARGEMAP_ALLOCATEDSIZECHARGESOFMAP);
  EXPECT_EQ(count, 7u);  // a transform of 16 points has 8 frequencies
  EXPECT_EQ(transform(0, 2000, 800), Detection::PATTERSON_FFT_INVALID_RANGE);

  const auto correlate = [&](unsigned int points, unsigned int first, const CCalibrator& axis) {
    // Set anew each time because the transforms above wrote their own charges here.
    charges[0] = 1.0;
    return detection.PattersonChargeMapV2(x.data(), y.data(), points, charges.data(), 1, first,
                                          first + 1, axis, map.data(), false);
  };
  // This call succeeds, and each one below changes a single argument, which must then be the cause
  // of its status.
  EXPECT_EQ(correlate(kPoints, 0, calibrator), Detection::PATTERSON_OK);
  EXPECT_EQ(correlate(2, 0, calibrator), Detection::PATTERSON_TOO_FEW_POINTS);
  EXPECT_EQ(correlate(kPoints, kPoints, calibrator), Detection::PATTERSON_INVALID_RANGE);
  EXPECT_EQ(correlate(kPoints, 0, CCalibrator()), Detection::PATTERSON_CALIBRATOR_FAILED);
}

}  // namespace
}  // namespace ZELM::QTX
