/*
 * Compares atom constraints by symbol alone; their minimum and maximum play no part.
 */
#include "qtx/isotopes/AtomConstraint.h"

#include "qtx/chemistry/internal/CountedList.h"

namespace ZELM::QTX {

bool CAtomConstraint::cmp_HillSorted(const CAtomConstraint& a, const CAtomConstraint& b) {
  return internal::HillLess(a.m_name, b.m_name);
}

}  // namespace ZELM::QTX
