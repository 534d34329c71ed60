/*
 * Checks how simulated ions are added to a spectrum, one at a time and in random numbers. The
 * fixture gives each test a fresh linear axis with intensities of zero, and the tests compare sums
 * over parts of it with what the shapes and distributions predict. Random results are held against
 * tolerances of several standard deviations, while ions without room must leave every intensity at
 * zero.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <numeric>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/numerics/SpectrumFunction.h"

namespace ZELM::QTX {
namespace {

using testing::Each;
using Values = std::vector<double>;

// A linear axis from 100 to 200. Its raw values are the indices, so that a width of w becomes a
// sigma of w * mass / index.
class SimulatedIons : public testing::Test {
 protected:
  SimulatedIons() {
    calibrator.IndexToMass(0, 10000, masses);
    // The lengths must agree, as AddIonToSpectrum() ignores intensities that do not match the
    // axis.
    intensities.resize(masses.size());
  }

  double Sum() const { return std::accumulate(intensities.begin(), intensities.end(), 0.0); }
  void Add(double mass, double intensity, int shape, double width = 1.0, double tau = 0.0) {
    functions.AddIonToSpectrum(calibrator, masses, intensities, mass, intensity, shape, width, tau);
  }

  CCalibrator calibrator{CLinearCalibrationConstants(100.0, 0.01)};
  CSpectrumFunction functions;
  Values masses;
  Values intensities;
};

TEST_F(SimulatedIons, ArePointsCountsOrCurves) {
  Add(150.0, 7.0, CSpectrumFunction::ION_POINT);
  EXPECT_EQ(intensities[5000], 7.0);
  EXPECT_EQ(Sum(), 7.0);

  intensities.assign(masses.size(), 0.0);
  // This is 0.123, or 12.3 points, which are rounded up to 13. The peak thus covers the points
  // 4961 to 5038, whose outer edges are 149.605 and 150.385.
  const double sigma = 4.1 * 150.0 / 5000.0;
  Add(150.0, 1e6, CSpectrumFunction::ION_COUNTS, 4.1);
  // Three sigma to either side, which are 3 * 13 points, and the rounding of each.
  EXPECT_NEAR(Sum(), 1e6 * CSpectrumFunction::GaussianCDF(149.605, 150.385, 150.0, sigma), 39.0);
  EXPECT_EQ(intensities[5010],
            std::nearbyint(1e6 * CSpectrumFunction::GaussianCDF(150.095, 150.105, 150.0, sigma)));
  EXPECT_EQ(std::fmod(Sum(), 1.0), 0.0);

  intensities.assign(masses.size(), 0.0);
  Add(150.0, 50.0, CSpectrumFunction::ION_EMG, 4.1, 0.5);
  // The curve is sampled, not summed per bin, so the sum has to be multiplied by the step of 0.01.
  EXPECT_NEAR(Sum() * 0.01, 50.0, 0.2);  // its area
  EXPECT_EQ(intensities[5100],
            CSpectrumFunction::EMGaussian(masses[5100], 150.0, sigma, 0.5, 50.0));
}

TEST_F(SimulatedIons, AreDroppedWhereTheyDoNotFit) {
  for (const int shape : {0, 1, 2, 3}) {
    for (const double mass : {99.0, 100.0, 200.5, -1e300, 1e300, std::nan("")}) {
      // Mass 100 is the first point of the axis. A single point fits there, but a peak has no room
      // to its left.
      if (shape == 0 && mass == 100.0) continue;
      Add(mass, 10.0, shape, 4.0, 0.5);
    }
    // Sigma is just over 8 points here, so the peak needs 27 to its right, and the axis ends 5
    // points on.
    Add(199.95, 10.0, shape == 0 ? 1 : shape, 4.0, 0.5);
    Add(150.0, 0.0, shape);
    Add(150.0, 10.0, shape == 0 ? 1 : shape, std::nan(""), 1e9);
  }
  EXPECT_THAT(intensities, Each(0.0));
}

TEST_F(SimulatedIons, SpreadOverTheAxisOrItsPeaks) {
  constexpr int kPoint = CSpectrumFunction::ION_POINT;
  functions.RandomIonsToData(calibrator, masses, intensities, 10000, 1.0, kPoint, 0.0, 0.0, 0.0,
                             0.0);
  EXPECT_EQ(Sum(), 10000.0);
  const double lowHalf = std::accumulate(intensities.begin(), intensities.begin() + 5000, 0.0);
  EXPECT_NEAR(lowHalf, 5000.0, 250.0);  // five standard deviations

  // The second peak is three times as wide and gets three times as many ions.
  intensities.assign(masses.size(), 0.0);
  Values centres{120.0, 180.0}, fwhms{1.0, 3.0};
  functions.RandomIonsToData(calibrator, masses, intensities, 10000, centres, fwhms, 1.0, kPoint,
                             0.0, 0.0, 0.0, 0.0);
  EXPECT_EQ(Sum(), 10000.0);
  // A quarter of the ions belongs to the first peak. The standard deviation is sqrt(10000 * 0.25 *
  // 0.75), about 43, and the tolerance about five of them.
  EXPECT_NEAR(std::accumulate(intensities.begin(), intensities.begin() + 5000, 0.0), 2500.0, 220.0);
  // From 178.5 to 181.5, half the full width to either side of the centre. A Gaussian has about 76
  // % of its area there.
  const double nearSecond =
      std::accumulate(intensities.begin() + 7850, intensities.begin() + 8150, 0.0);
  EXPECT_NEAR(nearSecond, 7500.0 * std::erf(std::sqrt(std::log(2.0))), 250.0);

  intensities.assign(masses.size(), 0.0);
  functions.RandomPeaksToData(calibrator, masses, intensities, 100, centres, fwhms, 1000.0, 0.0,
                              0.0, 1.0);
  EXPECT_NEAR(Sum(), 100000.0, 1000.0);
}

TEST_F(SimulatedIons, OfChemicalNoiseLieAtWholeMasses) {
  functions.OneDaRandomNoiseToData(calibrator, masses, intensities, 1000, 0.05, 1000.0, 0.0, 0.0,
                                   0.1);
  // Some ions just above mass 100 find no room to their left and are dropped, so the sum stays
  // below the full 1e6.
  EXPECT_GT(Sum(), 0.9e6);
  double farFromWhole = 0.0;
  for (std::size_t i = 0; i < masses.size(); ++i) {
    if (std::abs(masses[i] - std::round(masses[i])) > 0.25) farFromWhole += intensities[i];
  }
  EXPECT_LT(farFromWhole, 0.01 * Sum());
}

TEST_F(SimulatedIons, LeaveTheDataAloneWithoutPlaceOrPeaks) {
  Values none, far{5000.0}, one{1.0}, shortAxis{100.2, 100.4}, two(2);
  functions.RandomIonsToData(calibrator, masses, intensities, 5, far, none, 1.0, 0, 0, 0, 0, 0);
  functions.RandomIonsToData(calibrator, masses, intensities, 5, none, none, 1.0, 0, 0, 0, 0, 0);
  // Sizes agree here, but all masses drawn around 5000 miss the axis, so the call ends by its
  // limit of misses.
  functions.RandomIonsToData(calibrator, masses, intensities, 5, far, one, 1.0, 0, 0, 0, 0, 0);
  functions.RandomPeaksToData(calibrator, masses, intensities, 5, far, none, 1.0, 0, 0, 0);
  EXPECT_THAT(intensities, Each(0.0));
  // No whole mass lies between 100.2 and 100.4.
  functions.OneDaRandomNoiseToData(calibrator, shortAxis, two, 5, 0.1, 1.0, 0, 0, 0);
  functions.OneDaRandomNoiseToData(calibrator, none, none, 5, 0.1, 1.0, 0, 0, 0);
  functions.RandomIonsToData(calibrator, none, none, 5, 1.0, 0, 0, 0, 0, 0);
  EXPECT_THAT(two, Each(0.0));
}

}  // namespace
}  // namespace ZELM::QTX
