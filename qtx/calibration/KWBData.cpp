#include "qtx/calibration/KWBData.h"

#include <algorithm>
#include <cmath>

namespace ZELM::QTX {

CKWBData::CKWBData(const std::vector<double>& coefficients, double c2, double c0,
                   double minimumMass, double maximumMass, bool use)
    : m_order(coefficients.empty() ? 0 : static_cast<unsigned int>(coefficients.size() - 1)),
      m_coefficients(coefficients),
      m_c2(c2),
      m_c0(c0),
      m_minimumMass(minimumMass),
      m_maximumMass(maximumMass),
      m_use(use && !coefficients.empty()) {}

void CKWBData::Get_Data(unsigned int& order, std::vector<double>& coefficients, double& c2,
                        double& c0, double& minimumMass, double& maximumMass, bool& use) const {
  order = m_order;
  coefficients = m_coefficients;
  c2 = m_c2;
  c0 = m_c0;
  minimumMass = m_minimumMass;
  maximumMass = m_maximumMass;
  use = m_use;
}

bool CKWBData::IsUsable() const {
  return !m_coefficients.empty() && m_minimumMass <= m_maximumMass &&
         std::ranges::all_of(m_coefficients, [](double c) { return std::isfinite(c); });
}

CQTXError::ERRORCODES CKWBData::CheckCalibData() const {
  return m_use && !IsUsable() ? CQTXError::CALIBRATOR_DATAINVALID : CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
