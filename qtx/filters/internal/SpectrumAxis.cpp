#include "qtx/filters/internal/SpectrumAxis.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/LinearCalibrationConstants.h"

namespace ZELM::QTX::internal {
namespace {

CLinearCalibrationConstants StraightAxis(const std::vector<double>* x) {
  if (x == nullptr || x->empty()) return {0.0, 1.0};
  const double step = (x->back() - x->front()) / static_cast<double>(x->size() - 1);
  const CLinearCalibrationConstants line(x->front(), step);
  if (line.IsUsable()) return line;
  // One point, or masses that are all equal.
  return {std::isfinite(x->front()) ? x->front() : 0.0, 1.0};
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
  m_calibrator =
      settings.Get_Calibrator(calibrator) ? calibrator : &m_ownCalibrator.emplace(StraightAxis(x));

  const bool hasMasses = x != nullptr && x->size() == n;
  m_startMass = hasMasses ? x->front() : m_calibrator->IndexToMass(0);
  m_endMass = hasMasses ? x->back() : m_calibrator->IndexToMass(m_size - 1);
  if (settings.Get_StartMass(m_startMass)) {
    m_first = std::max(m_calibrator->MassToIndex(m_startMass), 0);
  }
  // An infinite end is an open one; calibrations have no index for it.
  if (double endMass; settings.Get_EndMass(endMass) && std::isfinite(endMass)) {
    m_endMass = endMass;
    m_last = std::min(m_calibrator->MassToIndex(m_endMass), m_size - 1);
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
