/*
 * Keeps the calibration and the measurement data of a VAUL spectrum and derives from the two the
 * coefficients that hold for its parent mass. Either setter stores its half, raises its flag and
 * calls InitInternalData, which does its work once both flags are 1 and both parent masses are
 * large enough, so the setters may come in either order. A fit goes the opposite way: SetFitted
 * scales its result back to the calibrant's parent before the effective coefficients are derived
 * again. IsUsable judges those effective coefficients, and Read takes them from the text as Write
 * stored them.
 */
#include "qtx/calibration/VAULCalibrationConstants.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/internal/ConstantsText.h"
#include "qtx/calibration/internal/fragments/PowerSeries.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The coefficients for a parent that is `ratio` times as heavy. Masses grow with the parent mass,
// flight times with its root, and so their roots with its fourth.
std::vector<double> ForParent(const std::vector<double>& coefficients, double ratio) {
  // A ratio of 16 stretches the masses by 16 and the variable, the root of the flight time, by 2.
  return Stretched(coefficients, ratio, std::sqrt(std::sqrt(ratio)));
}

}  // namespace

void CVAULCalibrationConstants::Set_CalibData(const Vector& coefficients, double parentMass,
                                              double domainLow, double domainHigh) {
  m_vdCalibCoefficients = coefficients;
  m_dCalibParentMass = parentMass;
  m_dDomainLow = domainLow;
  m_dDomainHigh = domainHigh;
  m_nCalibDataSet = 1;
  InitInternalData();
}

void CVAULCalibrationConstants::Set_MeasData(const CTOFCalibrationConstants& tof, double parentMass,
                                             double timeCorrection, int first, int last,
                                             bool openRange) {
  m_TOFConstants = tof;
  m_dParentMass = parentMass;
  m_dMeasTimeCorr = m_dTimeCorr = timeCorrection;
  m_nFirstIndex = openRange ? 0 : first;
  m_nLastIndex = openRange ? 0 : last;
  m_bOpenRange = openRange;
  m_nMeasDataSet = 1;
  InitInternalData();
}

bool CVAULCalibrationConstants::HasParents() const {
  return IsComplete() && m_dCalibParentMass > kSmallestQuantity &&
         m_dParentMass > kSmallestQuantity;
}

void CVAULCalibrationConstants::InitInternalData() {
  // Until then the effective coefficients stay as they were, and the division below is kept from a
  // zero mass.
  if (!HasParents()) return;
  // The floor of 1 keeps an empty list from wrapping the unsigned size below zero: no coefficients
  // give order 0, four give order 3.
  m_nOrder = static_cast<unsigned int>(std::max<std::size_t>(m_vdCalibCoefficients.size(), 1) - 1);
  m_vdEffectiveCoefficients = ForParent(m_vdCalibCoefficients, m_dParentMass / m_dCalibParentMass);
}

void CVAULCalibrationConstants::SetFitted(const Vector& coefficients, double domainLow,
                                          double domainHigh) {
  // The ratio is the inverse of the one in InitInternalData, so that the call below arrives at the
  // fitted polynomial again, up to rounding. With a calibrant parent of 1000 and a measured one of
  // 2000 it is 0.5 here and 2 there.
  m_vdCalibCoefficients =
      ForParent(coefficients, HasParents() ? m_dCalibParentMass / m_dParentMass : 1.0);
  m_dDomainLow = domainLow;
  m_dDomainHigh = domainHigh;
  InitInternalData();
}

void CVAULCalibrationConstants::Get_MeasData(CTOFCalibrationConstants& tof, double& parentMass,
                                             double& timeCorrection, int& first, int& last,
                                             bool& openRange) const {
  tof = m_TOFConstants;
  parentMass = m_dParentMass;
  timeCorrection = m_dMeasTimeCorr;
  first = m_nFirstIndex;
  last = m_nLastIndex;
  openRange = m_bOpenRange;
}

void CVAULCalibrationConstants::Get_CalibData(CTOFCalibrationConstants& tof, Vector& coefficients,
                                              double& parentMass) const {
  tof = m_TOFConstants;
  coefficients = m_vdCalibCoefficients;
  parentMass = m_dCalibParentMass;
}

void CVAULCalibrationConstants::Get_CalibData(CTOFCalibrationConstants& tof, Vector& coefficients,
                                              double& parentMass, double& domainLow,
                                              double& domainHigh) const {
  Get_CalibData(tof, coefficients, parentMass);
  domainLow = m_dDomainLow;
  domainHigh = m_dDomainHigh;
}

bool CVAULCalibrationConstants::IsUsable() const {
  constexpr int kSteps = 10000;
  // Put as a negated comparison, so that a NaN delay or sample interval is refused too.
  if (!(m_TOFConstants.m_dDelay >= 0.0 && m_TOFConstants.m_dSampleInterval >= kSmallestQuantity) ||
      m_nCalibDataSet == 0 || m_nMeasDataSet == 0 || m_vdEffectiveCoefficients.size() < 2 ||
      m_nOrder == 0 || std::min(m_dParentMass, m_dCalibParentMass) < kSmallestQuantity) {
    return false;
  }
  Vector times(kSteps + 1), masses;
  for (int i = 0; i <= kSteps; ++i)
    times[i] = std::lerp(m_dDomainLow, m_dDomainHigh, double(i) / kSteps);
  RootSeries(m_vdEffectiveCoefficients, m_dDomainLow, m_dDomainHigh)(times, masses);
  // A pair that is equal or holds a NaN counts as not rising, because the left mass has to be
  // strictly smaller.
  return std::ranges::adjacent_find(masses, [](double a, double b) { return !(a < b); }) ==
         masses.end();
}

void CVAULCalibrationConstants::Write(std::ostream& out) const {
  out << "V3.0CVAULCalibrationConstants " << m_TOFConstants;
  WriteText(out, m_nOrder, m_nFirstIndex, m_nLastIndex, m_bOpenRange, m_dDomainLow, m_dDomainHigh,
            m_dMeasTimeCorr, m_dTimeCorr, m_dCalibParentMass, m_dParentMass, m_vdCalibCoefficients,
            m_vdEffectiveCoefficients, m_nCalibDataSet, m_nMeasDataSet, m_nCalibMode);
}

void CVAULCalibrationConstants::Read(std::istream& in) {
  const int version = ReadVersion(in, {"CVAULCalibrationConstants"}, {10, 20, 21, 30});
  ReadText(in, m_TOFConstants, m_nOrder, m_nFirstIndex, m_nLastIndex);
  // Texts of versions 10 and 20 lack this flag, and m_bOpenRange then keeps the value it had
  // before the call.
  if (version >= 21) ReadText(in, m_bOpenRange);
  ReadText(in, m_dDomainLow, m_dDomainHigh, m_dMeasTimeCorr, m_dTimeCorr, m_dCalibParentMass,
           m_dParentMass, m_vdCalibCoefficients, m_vdEffectiveCoefficients, m_nCalibDataSet,
           m_nMeasDataSet, m_nCalibMode);
  if (version < 30) ReadModeAmongObsoleteValues(in, version, m_nCalibMode);
  RequireComplete(in);
}

}  // namespace ZELM::QTX
