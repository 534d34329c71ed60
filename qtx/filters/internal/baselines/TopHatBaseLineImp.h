#pragma once

#include <optional>
#include <vector>

#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"
#include "qtx/noise/internal/NoiseCurve.h"
#include "qtx/noise/internal/VarianceNoise.h"

namespace ZELM::QTX {

namespace internal {

// Takes the baseline off a spectrum that a morphological opening finds: the smallest value of a
// window around each point, then the largest of those. It goes below all peaks that are narrower
// than the window. A range with fewer points than the window keeps the smoothed spectrum as its
// baseline.
//
// The result holds the baseline as a function of the mass and, unless the settings say otherwise,
// the noise of the corrected spectrum.
class TopHatBaseLine : public FilterStrategy<CTopHatBaseLineParameter, CBaseLineFilterImp> {
 public:
  // FILTER_POINTER; FILTER_ARRAYSIZE with fewer than 3 points; FILTER_INVALID_PARAMETER_VALUE for a
  // range of masses that starts before the spectrum or has fewer than two points of it; or the
  // status of the histogram noise.
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;

 protected:
  // Copies the spectrum y and opens the range of the copy up to its last point, which takes no
  // part. `work` has room for two spectra.
  virtual void Open(SpectrumAxis& axis, const std::vector<double>& y, std::vector<double>& opened,
                    double* work) const = 0;

 private:
  int EstimateNoise(SpectrumAxis& axis, const std::vector<double>& y, double oneCount,
                    const std::optional<NoiseCurve>& noiseOverFloor);

  // Memory that is kept between calls.
  std::vector<double> m_baseLine;
  std::vector<double> m_work;
  std::vector<double> m_range;
  VarianceNoiseEstimator m_estimator;
};

}  // namespace internal

// With a window that widens with the mass, on the smoothed spectrum.
class CTopHatBaseLineImp : public internal::TopHatBaseLine {
 protected:
  void Open(internal::SpectrumAxis& axis, const std::vector<double>& y, std::vector<double>& opened,
            double* work) const override;
};

// With one window for the whole spectrum, which is smoothed unless the settings say otherwise.
class CTopHat2BaseLineImp : public internal::TopHatBaseLine {
 protected:
  void Open(internal::SpectrumAxis& axis, const std::vector<double>& y, std::vector<double>& opened,
            double* work) const override;
};

}  // namespace ZELM::QTX
