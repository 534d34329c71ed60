/*
 * Sets the initial switches and governs how settings are assigned, reset and sorted, with the
 * periodic table handled apart from the rest.
 */
#include "qtx/kirn/KirnParameter.h"

#include <algorithm>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

CKirnParameter::CKirnParameter() {
  m_own.doChemicalDenoising.Set(true);
  m_own.useTopHatBaseline.Set(false);
}

CBaseFinderParameter& CKirnParameter::operator=(const CBaseFinderParameter& other) {
  // Created empty and then assigned, because only assignment shares a table; a copy would get a
  // built-in one. It is put back after the base assignment.
  OwnPerioTab table;
  if (!m_perioTab.IsEmpty() || other.GetClassID() != kClassID || &other == this) table = m_perioTab;
  ParameterKind::operator=(other);
  m_perioTab = table;
  return *this;
}

void CKirnParameter::InvalidateParameter() {
  CKirnParameter unset;
  unset.m_perioTab = m_perioTab;
  *this = unset;
}

void CKirnParameter::Copy_Calibrator(const CCalibrator* calibrator) {
  if (calibrator != nullptr) Set_Calibrator(*calibrator);
}

void CKirnParameter::Set_ICATMassDifferences(std::vector<double> distances) {
  std::ranges::sort(distances, AscendingNaNLast());
  m_own.icatMassDifferences.Set(std::move(distances));
}

}  // namespace ZELM::QTX
