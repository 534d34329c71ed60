/*
 * Makes noise-free Gaussian spectra and runs a peak finder over them. Settings describes the axis
 * and the threshold, MakeFinder hands the settings to a finder, and Detect searches and returns
 * the peaks through PeaksOf. Spectrum and Settings share the axis constants, so that a peak is
 * reported on the same mass scale on which it was drawn.
 */
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/testing/Gaussian.h"

// Gaussians on an axis with 100 data points for each unit of mass from 1000 on, and their search.
namespace ZELM::QTX::peak_search {

using internal::Gaussian;
using Peaks = std::vector<tagPeakFinderResult>;

constexpr double kFirstMass = 1000.0;
constexpr double kStep = 0.01;

// With the default size the last point lies at 1000 + 999 * 0.01 = 1009.99.
inline std::vector<double> Spectrum(const std::vector<Gaussian>& peaks, int size = 1000) {
  std::vector<double> intensities(size, 0.0);
  for (const Gaussian& peak : peaks) peak.AddTo(intensities, kFirstMass, kStep);
  return intensities;
}

// For peaks of this standard deviation that reach three times the noise of 1.
template <class Parameter>
Parameter Settings(double sigma) {
  Parameter settings;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  settings.Set_PeakWidth(sigma * internal::kWidthOfSigma);
  settings.Set_Noise(1.0);
  settings.Set_ThreshSN(3.0);
  return settings;
}

inline CFinderBase MakeFinder(CFinderBase::STRATEGY_ID id, const CParameter& settings) {
  CFinderBase finder(id);
  int error;
  finder.SetParameter(settings, error);
  // A wrong code is recorded as a test failure but does not end the function, so the finder is
  // still returned.
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return finder;
}

// In ascending order of mass.
inline Peaks PeaksOf(CFinderBase& finder) {
  CPeakFinderResult peaks;
  int error;
  finder.GetResult(peaks, error);
  peaks.Sort(CPeakOrder::SORT_MASS_ASC);
  return peaks.GetResult();
}

// The spectrum is taken by value because the finder gets a pointer to it that is not const; the
// caller's vector stays as it was.
inline Peaks Detect(CFinderBase& finder, std::vector<double> intensities) {
  int error;
  finder.Detect(nullptr, &intensities, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return PeaksOf(finder);
}

// Makes a new finder for each call, so nothing carries over from an earlier search. To search
// repeatedly with one finder, take the other overload.
inline Peaks Detect(CFinderBase::STRATEGY_ID id, const CParameter& settings,
                    const std::vector<double>& intensities) {
  CFinderBase finder = MakeFinder(id, settings);
  return Detect(finder, intensities);
}

}  // namespace ZELM::QTX::peak_search
