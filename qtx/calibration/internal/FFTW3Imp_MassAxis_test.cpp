/*
 * Checks the mass-axis members through CFFT against values worked out independently: a known
 * function of mass, the defining sum of an autocorrelation, and a pattern shifted by a known
 * distance. The last test goes through inputs that are refused and the error each gives. Expected
 * sizes and means follow from padding to a power of two of more than twice the length.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/fft/FFT.h"
#include "qtx/testing/Calibrators.h"

namespace ZELM::QTX {
namespace {

using Signal = std::vector<double>;

// A flight-time calibration, whose masses are not evenly spaced, so that resampling has to move
// the points.
CCalibrator TOF() {
  CTOFCalibrationConstants constants;
  constants.m_dDelay = 30000.0;
  constants.m_dSampleInterval = 1.0;
  constants.m_dMassFactor = 1e12 / 1000.0 / 1000.0;
  return CCalibrator(constants);
}

using internal::Linear;

// Known at every mass, so resampled values can be compared directly. The offset of 5 keeps the
// mean well away from 0.
double Wave(double mass) { return 5.0 + std::sin(mass); }

TEST(MassAxis, ResamplesAFlightTimeSpectrum) {
  CCalibrator calibrator = TOF();
  Signal intensities(1000);
  for (int i = 0; i < 1000; ++i) intensities[i] = Wave(calibrator.IndexToMass(i));

  // Factor 0 has to act like 1; factor 2 doubles the points.
  for (const unsigned int factor : {0u, 1u, 2u}) {
    const std::size_t points = factor == 2 ? 2000 : 1000;
    Signal masses, values;
    CCalibrator linear;
    double mean = 0.0;
    int error = 0;
    CFFT<double, double>().LinearizeForFFT(intensities.begin(), intensities.end(), calibrator, true,
                                           factor, mean, &masses, &values, linear, error);
    ASSERT_EQ(error, CQTXError::QTX_OK);
    // 1000 points pad to bit_ceil(2001) = 2048, and 2000 points to bit_ceil(4001) = 4096.
    ASSERT_EQ(values.size(), factor == 2 ? 4096u : 2048u);
    ASSERT_EQ(masses.size(), values.size());
    EXPECT_NEAR(masses[0], calibrator.IndexToMass(0), 1e-9);
    EXPECT_NEAR(masses[points - 1], calibrator.IndexToMass(999), 1e-9);
    for (std::size_t i = 0; i < masses.size(); ++i) {
      // A chord stays within an eighth of the squared distance of two points from the wave.
      EXPECT_NEAR(values[i], i < points ? Wave(masses[i]) - mean : 0.0, 5e-4);
      // Holds over the padding too, where the axis goes on with the same step.
      EXPECT_NEAR(linear.IndexToMass(static_cast<int>(i)), masses[i], 1e-9);
    }
    // Adding points * mean undoes the subtraction, and the original sum is the mean times the
    // padded size.
    EXPECT_NEAR(std::accumulate(values.begin(), values.end(), 0.0) + points * mean,
                mean * values.size(), 1e-6);
  }
}

TEST(MassAxis, AutoCorrelationAgreesWithItsDefinition) {
  CSpectrumFunction random;
  Signal intensities(100);
  for (double& value : intensities) value = random.UniformRandom();
  CCalibrator calibrator = Linear(500.0, 0.25);
  Signal lags, covariance, correlation;
  int error = 0;
  CFFT<double, double> fft;
  fft.AutoCorrelationAndCovariance(intensities, calibrator, &lags, &covariance, &correlation,
                                   error);
  ASSERT_EQ(error, CQTXError::QTX_OK);

  // 100 points pad to bit_ceil(201), and the mean counts the zeros.
  constexpr double kPaddedSize = 256.0;
  const double mean = std::accumulate(intensities.begin(), intensities.end(), 0.0) / kPaddedSize;
  for (std::size_t lag = 0; lag < 100; ++lag) {
    double sum = 0.0;
    for (std::size_t i = 0; i + lag < 100; ++i) {
      sum += (intensities[i] - mean) * (intensities[i + lag] - mean);
    }
    EXPECT_NEAR(lags[lag], 0.25 * lag, 1e-9);
    // The backward transform is not scaled down, so the sum appears multiplied by the padded size.
    EXPECT_NEAR(covariance[lag], kPaddedSize * sum, 1e-8);
    EXPECT_NEAR(correlation[lag], covariance[lag] / covariance[0], 1e-12);
  }

  // Without a vector for the covariance the correlation must come out the same.
  Signal alone;
  fft.AutoCorrelationAndCovariance(intensities, calibrator, &lags, nullptr, &alone, error);
  EXPECT_EQ(alone, correlation);
}

// The spectrum has the peaks of the pattern, each 7.5 further up.
TEST(MassAxis, CrossCorrelationFindsAShiftedPattern) {
  CCalibrator calibrator = Linear(1000.0, 0.25);
  Signal masses;
  calibrator.IndexToMass(0, 799, masses);
  Signal centres{1050.0, 1080.0, 1085.0}, heights{10.0, 5.0, 8.0}, widths{2.0, 3.0, 1.0};
  Signal intensities(masses.size());
  for (std::size_t k = 0; k < centres.size(); ++k) {
    // The shift is 30 steps of 0.25, so the maximum falls exactly on a lag.
    CSpectrumFunction::Gaussian(masses.begin(), intensities.begin(), 800, centres[k] + 7.5,
                                widths[k] * 0.424661, heights[k], true, 0);
  }

  CFFT<double, double> fft;
  Signal lags, autoCovariance, covariance, correlation;
  int error = 0;
  // The first covariance from here is the dataZeroLag that the cross-correlation needs for its
  // scale.
  fft.AutoCorrelationAndCovariance(intensities, calibrator, &lags, &autoCovariance, nullptr, error);
  fft.PatternCrossCorrelationAndCovariance(intensities, calibrator, centres, heights, widths,
                                           autoCovariance[0], &lags, &covariance, &correlation,
                                           error);
  ASSERT_EQ(error, CQTXError::QTX_OK);
  ASSERT_EQ(lags.size(), 1600u);
  ASSERT_EQ(correlation.size(), 1600u);
  // 800 steps of 0.25 below zero.
  EXPECT_NEAR(lags.front(), -200.0, 1e-9);
  const auto best = std::ranges::max_element(correlation);
  // Element 830 is expected: (830 - 800) * 0.25 = 7.5.
  EXPECT_NEAR(lags[best - correlation.begin()], 7.5, 1e-9);
  EXPECT_NEAR(*best, 1.0, 1e-3);  // the ends of the spectrum have no counterpart
  // Division by a positive constant does not move the maximum.
  EXPECT_EQ(std::ranges::max_element(covariance) - covariance.begin(), best - correlation.begin());
}

TEST(MassAxis, RefusesWhatCannotBeCorrelated) {
  CFFT<double, double> fft;
  CCalibrator calibrator = Linear(500.0, 0.25), none;
  // peak serves as mass, height and width at once.
  Signal intensities{1.0, 2.0, 3.0}, empty, zeros(3), peak{500.25}, lags, out;
  int error = 0;
  const auto autoError = [&](Signal& y, CCalibrator& c, Signal* l, Signal* s) {
    fft.AutoCorrelationAndCovariance(y, c, l, nullptr, s, error);
    return error;
  };
  EXPECT_EQ(autoError(intensities, calibrator, nullptr, &out), CQTXError::FFT_POINTER);
  EXPECT_EQ(autoError(intensities, calibrator, &lags, nullptr), CQTXError::FFT_POINTER);
  EXPECT_EQ(autoError(empty, calibrator, &lags, &out), CQTXError::FFT_ARRAYSIZE);
  EXPECT_EQ(autoError(intensities, none, &lags, &out), CQTXError::CALIBRATOR_NOTINIT);
  // A signal of zeros passes the size check and fails only at its zero lag.
  EXPECT_EQ(autoError(zeros, calibrator, &lags, &out), CQTXError::FFT_CORRZERO);

  const auto crossError = [&](Signal& m, Signal& h, double zeroLag) {
    fft.PatternCrossCorrelationAndCovariance(intensities, calibrator, m, h, m, zeroLag, &lags, &out,
                                             nullptr, error);
    return error;
  };
  EXPECT_EQ(crossError(peak, peak, 1.0), CQTXError::QTX_OK);
  EXPECT_EQ(crossError(peak, empty, 1.0), CQTXError::FFT_ARRAYSIZE);
  EXPECT_EQ(crossError(peak, peak, 0.0), CQTXError::FFT_CORRZERO);
  // Equal sizes of 0 pass the size check; the error comes from the model, which stays at zero.
  EXPECT_EQ(crossError(empty, empty, 1.0), CQTXError::FFT_CORRZERO);

  double mean = 0.0;
  CCalibrator linear;
  const auto linearError = [&](std::size_t points, unsigned int factor) {
    fft.LinearizeForFFT(intensities.begin(), intensities.begin() + points, calibrator, false,
                        factor, mean, nullptr, nullptr, linear, error);
    return error;
  };
  EXPECT_EQ(linearError(0, 1), CQTXError::FFT_ARRAYSIZE);
  // 536870911 / 4000000000 is 0 in whole numbers, so even 3 points are too many, and the product
  // is not formed.
  EXPECT_EQ(linearError(3, 4000000000), CQTXError::FFT_ARRAYSIZE);
  // One point is enough; the step is then 0.
  EXPECT_EQ(linearError(1, 1), CQTXError::QTX_OK);
}

}  // namespace
}  // namespace ZELM::QTX
