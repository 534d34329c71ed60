#include "qtx/calibration/internal/KWBCorrection.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace ZELM::QTX::internal {

void KWBCorrection::SetData(const CKWBData& data) {
  unsigned int order = 0;
  std::vector<double> coefficients;
  double c2 = 0.0, c0 = 0.0, minimumMass = 0.0, maximumMass = 0.0;
  bool use = false;
  data.Get_Data(order, coefficients, c2, c0, minimumMass, maximumMass, use);
  if (coefficients.empty()) {
    m_data = data;
    return;
  }
  if (coefficients.size() == 1) {
    coefficients.push_back(0.0);
    m_data = CKWBData(coefficients, c2, c0, minimumMass, maximumMass, use);
  } else {
    m_data = data;
  }

  // The coefficients describe the shift; the function gives the shifted mass.
  coefficients[1] += 1.0;
  const auto makeFunction = [&](double fading) {
    int status = CQTXError::QTX_OK;
    m_function = CFunction(CFunction::FM_POLYNOM_KWBEXT, {minimumMass, maximumMass, fading},
                           coefficients, status);
  };
  makeFunction(1.0);
  m_largestShift = std::max(std::abs((*m_function)(minimumMass, 1) - minimumMass),
                            std::abs((*m_function)(maximumMass, 1) - maximumMass));
  // A large shift has to fade slowly, or masses beyond the range would change their order: this
  // keeps the slope of what is added below 0.71.
  const double fading = std::numbers::e / (4.0 * m_largestShift * m_largestShift);
  if (IsActive() && fading < 1.0) makeFunction(fading);
}

double KWBCorrection::PreciseMassToMass(double mass) const {
  return IsActive() ? (*m_function)(mass, 1) : mass;
}

double KWBCorrection::MassToPreciseMass(double mass) const {
  if (!IsActive()) return mass;
  const double halfWindow = std::max(1.0, 2.0 * m_largestShift);
  int status = 0;
  double residual = 0.0;
  const double preciseMass =
      m_function->Inverse(mass, mass, mass - halfWindow, mass + halfWindow, status, residual);
  return status == 0 ? mass : preciseMass;
}

}  // namespace ZELM::QTX::internal
