/*
 * Assigns and compares lock-mass results, treating the calibrators apart from the figures.
 */
#include "qtx/spectraseq/SequenceFilterResults.h"

#include "qtx/foundation/CompareVectors.h"

namespace ZELM::QTX {

CBaseFilterResult& CSequenceLockMassResult::operator=(const CBaseFilterResult& other) {
  if (other.GetClassID() == kClassID) return FilterResultKind::operator=(other);
  // A result of another class has no calibrators to give: the figures are emptied, and the
  // calibrators stay.
  InvalidateResult();
  return *this;
}

bool CSequenceLockMassResult::operator==(const CSequenceLockMassResult& other) const {
  constexpr double kTolerance = 1e-7;
  const CCompareVectors<double> compare(kTolerance);
  const Figures &a = m_figures, &b = other.m_figures;
  for (const auto list : {&Figures::spreadsPPM, &Figures::rms, &Figures::mean,
                          &Figures::meanAbsolute, &Figures::standardDeviation}) {
    if (!compare.CheckMeanRelativeVectorIdentity(a.*list, b.*list)) return false;
  }
  // Two calibrators are compared by value, so separate copies can be equal. If one is null, the
  // pointers decide, and a null equals just another null.
  const auto same = [](const auto& one, const auto& two) {
    return one && two ? *one == *two : one == two;
  };
  // These two figures have to agree exactly, without the tolerance.
  return a.coverage == b.coverage && a.meanNumberOfLocks == b.meanNumberOfLocks &&
         std::ranges::equal(m_calibrators, other.m_calibrators, same) &&
         compare.CheckMeanRelativeVecVecIdentity(a.lockMasses, b.lockMasses) &&
         compare.CheckMeanRelativeVecVecIdentity(a.errorsPPM, b.errorsPPM);
}

}  // namespace ZELM::QTX
