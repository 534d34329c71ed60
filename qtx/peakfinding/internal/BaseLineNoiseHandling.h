#pragma once

#include <algorithm>
#include <vector>

#include "qtx/peakfinding/BaseFinderParameter.h"
#include "qtx/peakfinding/internal/SpectrumBackground.h"

namespace ZELM::QTX {

// The noise at every data point of a spectrum, in about a hundred steps and never below one count.
// It is that of the settings, else the one that comes with their baseline, else 1.
class CBaseLineNoiseHandling {
 public:
  // Takes the baseline off the intensities. Without a calibrator a noise function is read over the
  // indices. Returns QTX_OK or the error of the filter.
  int CalcNoise(const CBaseFinderParameter& settings, const CCalibrator* calibrator,
                std::vector<double>& intensities);

  // Whether the noise comes from a function, and not from a single level.
  bool HasNoiseFunction() const { return m_hasNoiseFunction; }

  // A point between the starts of two steps has the noise of the later one.
  double GetNoise(int index) const {
    const std::size_t step = index <= 0 ? 0 : (index - 1) / m_pointsPerStep + 1;
    return m_levels[std::min(step, m_levels.size() - 1)];
  }

 private:
  static constexpr double kUnknownNoise = 1.0;

  internal::KeptFilter m_filter;
  bool m_hasNoiseFunction = false;
  int m_pointsPerStep = 1;
  std::vector<double> m_levels = {kUnknownNoise};  // never empty
};

}  // namespace ZELM::QTX
