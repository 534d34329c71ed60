#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/noise/NoiseParameter.h"
#include "qtx/noise/NoiseResult.h"

namespace ZELM::QTX {

// The noise at every point of a profile spectrum, from the intensities in a wide window around it:
// a multiple of their mean distance from the running median, without those that lie outside a band
// of quantiles. It is never below the mean area of an ion of that mass, and NaN where no intensity
// of a window lies in the band.
//
// Quantiles are taken in steps of the digitizer multiplier, or in finer ones for intensities in
// small units. An intensity that is no number counts as a very high one. Operations answer
// QTX_ALLOC, with empty vectors, when a quantile lies more than some sixteen million steps from the
// lowest intensity.
class CIonNoiseEstimator {
 public:
  // With the window and the method that belong to spectrum and parameter. An unknown method answers
  // QTX_NO_IMPLEMENTATION and leaves the vectors alone. After any failure the result is empty.
  void CalculateNoise(const std::vector<double>& data, const CCalibrator& calibrator,
                      const CIonNoiseParameter& parameter, CNoiseResultByVector& result) const;
  CQTXError::ERRORCODES CalculateNoise(const std::vector<double>& data,
                                       const CCalibrator& calibrator,
                                       const CIonNoiseParameter& parameter,
                                       std::vector<double>& noise,
                                       std::vector<double>& median) const;

  // The points within 15 % of a mass near the middle of the spectrum, or more above mass 1000.
  unsigned int CalculateWindowWidth(const CCalibrator& calibrator,
                                    const std::vector<double>& data) const;
  // The bins that the histogram starts with: a hundredth of the highest intensity, 1000 at least.
  unsigned int EstimateNumOfBins(const std::vector<double>& data,
                                 const CIonNoiseParameter& parameter) const;

  // The methods, with a window of the given number of points, or of all if these are fewer.

  // The Poisson factor times the standard deviation of as many ions as make the median, one at
  // least. An ion has the mean ion area, and at least one step of the digitizer.
  CQTXError::ERRORCODES CalculateMedianIonNoisePoisson(
      const std::vector<double>& data, const CCalibrator& calibrator,
      const CIonNoiseParameter& parameter, std::vector<double>& noise, std::vector<double>& median,
      unsigned int windowWidth, unsigned int bins) const;
  // The band is the lower 90 % of the window.
  CQTXError::ERRORCODES CalculateMedianNoiseAAD(const std::vector<double>& data,
                                                const CCalibrator& calibrator,
                                                const CIonNoiseParameter& parameter,
                                                std::vector<double>& noise,
                                                std::vector<double>& median,
                                                unsigned int windowWidth, unsigned int bins) const;
  // The band is that between the quartiles, widened on both sides by the OD factor.
  CQTXError::ERRORCODES CalculateMedianNoiseRobustAAD(
      const std::vector<double>& data, const CCalibrator& calibrator,
      const CIonNoiseParameter& parameter, std::vector<double>& noise, std::vector<double>& median,
      unsigned int windowWidth, unsigned int bins) const;
};

}  // namespace ZELM::QTX
