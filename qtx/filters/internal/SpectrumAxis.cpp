/*
 * Turns the settings of a filter and the masses of a spectrum into a range of indices. The
 * constructor settles on a calibrator, that of the settings or one fitted to the masses, takes the
 * masses at both ends as defaults and then narrows the range to the limits that are set. Masses
 * that come from the calibrator are computed on first demand and kept. CheckSpectrum belongs
 * before the constructor, which needs at least one point.
 */
#include "qtx/filters/internal/SpectrumAxis.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/foundation/internal/AscendingAxis.h"

namespace ZELM::QTX::internal {
namespace {

CLinearCalibrationConstants StraightAxis(const std::vector<double>* x) {
  if (x == nullptr || x->empty()) return {0.0, 1.0};
  // Masses from 100 to 101.5 over four points give a step of 0.5. A single point gives 0 / 0,
  // which is not a number, and ends in the fallback below.
  const double step = (x->back() - x->front()) / static_cast<double>(x->size() - 1);
  const CLinearCalibrationConstants line(x->front(), step);
  if (line.IsUsable()) return line;
  // One point, or masses that are all equal.
  return {std::isfinite(x->front()) ? x->front() : 0.0, 1.0};
}

// The masses of most instruments lie on a straight line or follow flight times.
CCalibrator CalibratorOf(const std::vector<double>* x) {
  CCalibrator line(StraightAxis(x));
  if (x == nullptr || x->size() < 10) return line;
  const int last = static_cast<int>(x->size()) - 1;
  const auto meets = [x](const CCalibrator& calibrator, int i) {
    return std::abs(calibrator.IndexToMass(i) - (*x)[i]) <= std::abs((*x)[i + 1] - (*x)[i]);
  };
  // The middle is where a parabola through the same ends strays furthest from the line.
  if (meets(line, last / 2)) return line;
  CCalibrator flightTimes(CTOFCalibrationConstants(0.0, 1.0, 0.0, 1e12, 0.0));
  const bool isFitted = flightTimes.Calibrate(std::vector<int>{0, last / 2, last},
                                              {x->front(), (*x)[last / 2], x->back()});
  // The curve was fitted to three points, so only another one, here at a quarter of the spectrum,
  // can tell whether it holds in between.
  return isFitted && meets(flightTimes, last / 4) ? flightTimes : line;
}

// The point nearest to a mass; beyond the ends it lies outside the spectrum.
int PointAt(const std::vector<double>& x, double mass) {
  if (mass < x.front()) return -1;
  if (mass > x.back()) return static_cast<int>(x.size());
  return static_cast<int>(NearestIndex(x, mass, Tie::kUpper));
}

}  // namespace

int CheckSpectrum(const std::vector<double>* x, const std::vector<double>* y,
                  std::size_t minPoints) {
  if (y == nullptr) return CQTXError::FILTER_POINTER;
  const bool fits = y->size() >= minPoints && (x == nullptr || x->size() == y->size());
  return fits ? CQTXError::QTX_OK : CQTXError::FILTER_ARRAYSIZE;
}

SpectrumAxis::SpectrumAxis(const CalibratedRange& settings, const std::vector<double>* x,
                           std::size_t n)
    : m_x(x), m_size(static_cast<int>(n)), m_first(0), m_last(m_size - 1) {
  CCalibrator* calibrator = nullptr;
  // Set here and not in the initializer list, because m_ownCalibrator is declared after this
  // pointer and would not be constructed yet.
  m_calibrator =
      settings.Get_Calibrator(calibrator) ? calibrator : &m_ownCalibrator.emplace(CalibratorOf(x));

  const bool hasMasses = x != nullptr && x->size() == n;
  m_startMass = hasMasses ? x->front() : m_calibrator->IndexToMass(0);
  m_endMass = hasMasses ? x->back() : m_calibrator->IndexToMass(m_size - 1);
  // Masses out of order cannot be searched, so their range goes through the fitted calibrator.
  const auto pointAt = [&, isTable = hasMasses && !IsCalibrated() &&
                                     std::ranges::is_sorted(*x)](double mass) {
    return isTable ? PointAt(*x, mass) : m_calibrator->MassToIndex(mass);
  };
  if (settings.Get_StartMass(m_startMass)) {
    // Only the lower side is cut. A start above all n masses in the table gives n, which exceeds
    // the last index n - 1 and so leaves the range empty.
    m_first = std::max(pointAt(m_startMass), 0);
  }
  // An infinite end is an open one; calibrations have no index for it.
  if (double endMass; settings.Get_EndMass(endMass) && std::isfinite(endMass)) {
    m_endMass = endMass;
    m_last = std::min(pointAt(m_endMass), m_size - 1);
  }
}

const std::vector<double>& SpectrumAxis::Masses() {
  return m_x != nullptr ? *m_x : CalibratedMasses();
}

const std::vector<double>& SpectrumAxis::CalibratedMasses() {
  if (m_x != nullptr && !IsCalibrated()) return *m_x;
  if (m_masses.empty()) m_calibrator->IndexToMass(0, m_size - 1, m_masses);
  return m_masses;
}

}  // namespace ZELM::QTX::internal
