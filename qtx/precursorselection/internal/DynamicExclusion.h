#pragma once

#include <optional>
#include <vector>

#include "qtx/precursorselection/PrecSelConfigParam.h"
#include "qtx/precursorselection/internal/ExclusionBins.h"
#include "qtx/precursorselection/internal/PrecursorCandidate.h"

namespace ZELM::QTX::internal {

// The dynamic exclusion during one call: by the m/z of an ion and, with the charge-chain rule, by
// its molecule.
template <class T>
class DynamicExclusion {
 public:
  using Candidate = tPrecursorCandidate<T>;

  DynamicExclusion(const ExclusionBins& massBins, T binsPerMass,
                   const CPrecSelConfigParam<T>& settings, unsigned int time);

  // Nothing when the candidate is free; else the end of its exclusion, which is 0 when only its
  // charge stands against it.
  std::optional<unsigned int> HoldsBack(const Candidate& candidate) const;
  void NoteSelected(const Candidate& candidate) const;

  // Adds the bins of the precursors that this call is going to exclude, each once and ascending.
  void AddExclusionElements(const std::vector<Candidate>& selected, std::size_t most,
                            std::vector<CPrecSelExclusionListElement<T>>& elements) const;
  void EndCall() const;

 private:
  T MassPosition(const Candidate& candidate) const { return candidate.m_tMass * m_binsPerMass; }
  bool KnowsMolecule(const Candidate& candidate) const {
    return m_moleculeBins.size() > 0 && candidate.m_nCharge != 0;
  }
  T MoleculePosition(const Candidate& candidate) const;

  ExclusionBins m_massBins, m_moleculeBins;
  T m_binsPerMass;
  CPrecSelChargeChainConfigParam<T>* m_chargeChain;
  unsigned int m_mostCharges;  // that are selected of one molecule
  ExclusionClock m_clock;
};

}  // namespace ZELM::QTX::internal
