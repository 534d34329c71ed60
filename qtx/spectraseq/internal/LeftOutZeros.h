#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

#include "qtx/calibration/Calibrator.h"

// Exports of profile spectra often leave out points that are zero. What is left are islands of
// points a spacing apart, down to single ones, with wide gaps between them.

namespace ZELM::QTX::internal {

// Peak finders count data points, and so they need all of them. When the masses lie on the axis of
// the calibrator, but not one after the other from its beginning, this is the spectrum with every
// point up to the last one. Otherwise it is empty.
struct WholeSpectrum {
  std::vector<double> masses, intensities;
};
WholeSpectrum FillAxis(const CCalibrator& calibrator, std::span<const double> masses,
                       std::span<const double> intensities);

// A zero to put in before point `next`, or after all when that is the number of points.
struct LeftOutZero {
  std::size_t next;
  double mass;
};

// How far apart the points of a run lie. That depends on the analyser and changes slowly with the
// mass.
class PointSpacing {
 public:
  // Where the run does not show its spacing, points count as `step` apart.
  explicit PointSpacing(double step) : m_step(step) {}

  // Takes in a spectrum, whose masses ascend. The calibrator may be null.
  void Learn(std::span<const double> masses, const CCalibrator* calibrator);
  // Whether any spectrum so far had gaps.
  bool HasGaps() const { return m_hasGaps; }

  double At(double mass) const;
  // One zero at both ends of every gap of a spectrum.
  std::vector<LeftOutZero> FindLeftOutZeros(std::span<const double> masses) const;

 private:
  double ShownAt(double mass) const;
  void Spread();

  double m_step;
  // By stretches of the mass axis: the closest distances between neighbours, and what they show.
  using Closest = std::array<double, 3>;
  std::vector<Closest> m_closest;
  std::vector<double> m_shown;
  bool m_hasGaps = false;
};

}  // namespace ZELM::QTX::internal
