#pragma once

#include <optional>
#include <vector>

#include "qtx/precursorselection/internal/CandidateLines.h"
#include "qtx/precursorselection/internal/IsotopeChains.h"

namespace ZELM::QTX::internal {

// Hands out the candidates of one spectrum, each with its charge. Lines that belong to the group of
// an earlier candidate are passed over. Those whose charge is not preferred are set aside, and come
// last in the order in which they were met.
template <class T>
class CandidateIntake {
 public:
  using Candidate = tPrecursorCandidate<T>;

  // Kept from call to call for its capacity.
  struct Memory {
    std::vector<unsigned char> isLineUsed;
    std::vector<Candidate> setAside;
  };

  // As many are set aside as the worklist holds; the next one ends the ranked part.
  CandidateIntake(const CandidateLines<T>& candidates, const CPrecSelConfigParam<T>& settings,
                  unsigned int worklistLength, Memory& memory);

  // Nothing after the last.
  std::optional<Candidate> Next();

 private:
  Candidate SelectChargedGroup(unsigned int line);
  void FormStrictGroup(unsigned int line, Candidate& candidate);
  void ConsumeChain(const Chain& chain);
  // Calls visit(i) for the line and those above it, then for those below, while isNear(distance).
  template <class IsNear, class Visit>
  void ForLinesAround(unsigned int line, IsNear isNear, Visit visit) const;

  const Lines<T>& m_lines;
  std::span<const typename CandidateLines<T>::Ranked> m_waiting;
  const CPrecSelConfigParam<T>& m_settings;
  CPrecSelInternalParameters<T> m_tuning;
  bool m_chargeNeeded;
  unsigned int m_worklistLength;
  Memory& m_memory;
  std::size_t m_nextSetAside = 0;
};

}  // namespace ZELM::QTX::internal
