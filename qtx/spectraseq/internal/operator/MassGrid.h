#pragma once

#include <optional>
#include <vector>

#include "qtx/spectraseq/internal/operator/Combination.h"

namespace ZELM::QTX::internal {

// A copy of a calibrator whose data axis is counted from its last point at or below a mass. One
// that cannot convert the two masses stays as it is.
CCalibrator WithAxisOver(const CCalibrator& calibrator, MassWindow range);

// A stretch of the data points of a calibrator, which grows at both ends.
class MassGrid {
 public:
  // An empty grid for a run whose first spectrum has these masses.
  MassGrid(const OperatorSettings& settings, std::span<const double> firstMasses);

  // The masses of the first and the last point that the grid would start with.
  MassWindow FirstEnds() const;

  // Grows to the nearest points at or beyond the ends of a range, as far as the calibrator has
  // masses. Returns the number of points that were put in front. It throws, and stays as it is,
  // when it would have far more points than the run so far, or the calibrator gives none.
  std::size_t Cover(MassWindow range, std::size_t pointsOfRun);

  const std::vector<double>& Masses() const { return m_masses; }
  // Whether a spectrum has the grid's calibrator and exactly its masses.
  bool Carries(const CheckedSpectrum& spectrum) const;
  // Index i of it is point i.
  CCalibrator Calibrator() const;

 private:
  // Indices are kept as doubles until it is known that they fit.
  std::optional<double> IndexOf(double mass) const;
  std::optional<double> MassOf(double index) const;
  std::optional<double> PointAtOrBelow(double mass) const;
  std::optional<double> PointAtOrAbove(double mass) const;
  bool AppendMasses(double first, double end, std::vector<double>& masses) const;

  CCalibrator m_calibrator;  // its index 0 is the first point
  // The same with the index offset that it came with; some types know no index below 0.
  CCalibrator m_unshifted;
  MassWindow m_firstRange;
  std::vector<double> m_masses;
};

}  // namespace ZELM::QTX::internal
