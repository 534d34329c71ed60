/*
 * Keeps copies of the thinned positions and intensities, and draws a linear function through them
 * when intensities are wanted at other positions.
 */
#include "qtx/filters/ReduceData.h"

#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

bool CReduceDataResult::Set_XValues(const std::vector<double>& x) {
  m_x = x;
  return true;
}

bool CReduceDataResult::Set_YValues(const std::vector<double>& y) {
  m_y = y;
  return true;
}

bool CReduceDataResult::Get_XValues(std::vector<double>& x) const {
  x = m_x;
  return true;
}

bool CReduceDataResult::Get_YValues(std::vector<double>& y) const {
  y = m_y;
  return true;
}

bool CReduceDataResult::Get_YValues(const std::vector<double>& x, std::vector<double>& y) const {
  // Surplus intensities pass; with too few, y stays as the caller passed it.
  if (m_y.size() < m_x.size()) return false;
  int error;
  CFunction(CFunction::FM_LINEAR, m_x, m_y, error)(x, y);
  return true;
}

}  // namespace ZELM::QTX
