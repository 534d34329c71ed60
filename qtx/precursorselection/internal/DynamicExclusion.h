#pragma once

#include <optional>
#include <vector>

#include "qtx/precursorselection/PrecSelConfigParam.h"
#include "qtx/precursorselection/internal/ExclusionBins.h"
#include "qtx/precursorselection/internal/PrecursorCandidate.h"

namespace ZELM::QTX::internal {

// The dynamic exclusion during one call: by the m/z of an ion and, with the charge-chain rule, by
// its molecule. The bins remember from call to call and belong to the caller.
template <class T>
class DynamicExclusion {
 public:
  using Candidate = tPrecursorCandidate<T>;

  DynamicExclusion(ExclusionBins& massBins, T binsPerMass, const CPrecSelConfigParam<T>& settings,
                   unsigned int time);

  // Until when an ion is held back, or 0 when only its charge bars it; nothing when it is free.
  std::optional<unsigned int> HeldUntil(const Candidate& candidate) const;
  void NoteSelected(const Candidate& candidate);

  // Adds the bins of the precursors that this call is going to exclude, each once and ascending.
  void AddExclusionElements(const std::vector<Candidate>& selected, std::size_t most,
                            std::vector<CPrecSelExclusionListElement<T>>& elements) const;
  void EndCall();

 private:
  T MassPosition(const Candidate& candidate) const { return candidate.m_tMass * m_binsPerMass; }
  bool KnowsMolecule(const Candidate& candidate) const {
    return m_chargeChain != nullptr && candidate.m_nCharge != 0;
  }
  T MoleculePosition(const Candidate& candidate) const;

  ExclusionBins& m_massBins;
  T m_binsPerMass;
  CPrecSelChargeChainConfigParam<T>* m_chargeChain;
  unsigned int m_mostCharges;  // that are selected of one molecule
  ExclusionClock m_clock;
};

}  // namespace ZELM::QTX::internal
