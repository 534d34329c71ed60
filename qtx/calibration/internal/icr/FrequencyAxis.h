#pragma once

#include <algorithm>
#include <cmath>

#include "qtx/calibration/internal/icr/ICRModes.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

// The frequencies of the data points of an ICR spectrum, which fall evenly from the top of the
// sweep. In the direct law the frequency is the index.
class FrequencyAxis {
 public:
  FrequencyAxis(const CICRCalibrationConstants& constants, const ICRMode& mode, int indexOffset)
      : m_points(constants.m_nTD), m_offset(indexOffset) {
    if (mode.law == ICRLaw::kDirect) return;
    const double steps = m_points - mode.Has(ICRMode::kOneStepFewer);
    m_top = (constants.m_nDM == 1 ? 0.0 : constants.m_dFRLow) + constants.m_dSWh;
    m_spacing = -constants.m_dSWh / steps;
  }

  bool IsUsable() const { return m_points > 0.0 && std::isnormal(m_spacing); }
  double Frequency(double index) const { return m_top + (index + m_offset) * m_spacing; }
  double Index(double frequency) const { return (frequency - m_top) / m_spacing - m_offset; }

  // The index of the last data point.
  double Last() const { return m_points - 1.0 - m_offset; }

 private:
  double m_points;
  double m_offset;
  double m_top = 0.0;
  double m_spacing = 1.0;
};

// Cuts the axis to whole steps between two frequencies. One that ends at 0 keeps this end, and one
// of indices stays as it is.
inline void CutFrequencyAxis(CICRCalibrationConstants& constants, const ICRMode& mode, double a,
                             double b) {
  if (mode.law == ICRLaw::kDirect) return;
  const int extraPoints = mode.Has(ICRMode::kOneStepFewer);
  const double spacing = constants.m_dSWh / (constants.m_nTD - extraPoints);
  const double start = constants.m_dSWh > 0.0 ? std::min(a, b) : std::max(a, b);
  const double end = constants.m_dSWh > 0.0 ? std::max(a, b) : std::min(a, b);
  const double low =
      constants.m_nDM == 1
          ? 0.0
          : constants.m_dFRLow + std::trunc((start - constants.m_dFRLow) / spacing + 1.0) * spacing;
  const double steps = std::trunc((end - low) / spacing + 1.0);
  if (!std::isfinite(steps)) return;
  if (constants.m_nDM != 1) constants.m_dFRLow = low;
  constants.m_nTD = SaturatingCast<int>(steps + extraPoints);
  constants.m_dSWh = steps * spacing;
}

}  // namespace ZELM::QTX::internal
