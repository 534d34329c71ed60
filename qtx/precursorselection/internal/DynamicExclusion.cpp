#include "qtx/precursorselection/internal/DynamicExclusion.h"

#include "qtx/foundation/internal/MassConstants.h"

namespace ZELM::QTX::internal {

template <class T>
DynamicExclusion<T>::DynamicExclusion(const ExclusionBins& massBins, T binsPerMass,
                                      const CPrecSelConfigParam<T>& settings, unsigned int time)
    : m_massBins(massBins),
      m_binsPerMass(binsPerMass),
      m_chargeChain(settings.GetChargeChainConfigParam()),
      m_mostCharges(settings.GetActExclSpectraCount()),
      m_clock(time, settings.GetActExclTime(), settings.GetActExclSpectraCount()) {
  if (m_chargeChain == nullptr) return;
  m_moleculeBins = {m_chargeChain->GetSizeLists(), m_chargeChain->GetExcludeListMH(),
                    m_chargeChain->GetDynamicKeepListMH(), m_chargeChain->GetDynamicTagListMH()};
}

// The mass of the ion, less all protons but one.
template <class T>
T DynamicExclusion<T>::MoleculePosition(const Candidate& candidate) const {
  const T proton = (m_chargeChain->GetChargeLimit() >= 0 ? 1 : -1) * T(kProtonMass);
  const T charge = T(candidate.m_nCharge);
  return (candidate.m_tMass * charge - (charge - 1) * proton) / m_chargeChain->GetBinWidth();
}

template <class T>
std::optional<unsigned int> DynamicExclusion<T>::HoldsBack(const Candidate& candidate) const {
  unsigned int until = m_massBins.ExcludedUntil(MassPosition(candidate), m_clock.now);
  bool isChargeAllowed = true;
  if (KnowsMolecule(candidate)) {
    const T position = MoleculePosition(candidate);
    until = std::max(until, m_moleculeBins.ExcludedUntil(position, m_clock.now));
    for (const std::size_t bin : m_moleculeBins.Around(position)) {
      const std::bitset<32>& used = m_chargeChain->GetUsedChargesMH()[bin];
      if (used.test(candidate.m_nCharge) || used.count() >= m_mostCharges) isChargeAllowed = false;
    }
  }
  if (until == 0 && isChargeAllowed) return std::nullopt;
  return until;
}

template <class T>
void DynamicExclusion<T>::NoteSelected(const Candidate& candidate) const {
  m_massBins.Touch(MassPosition(candidate));
  if (!KnowsMolecule(candidate)) return;
  const T position = MoleculePosition(candidate);
  m_moleculeBins.Touch(position);
  for (const std::size_t bin : m_moleculeBins.Around(position)) {
    m_chargeChain->GetUsedChargesMH()[bin].set(candidate.m_nCharge);
  }
}

template <class T>
void DynamicExclusion<T>::AddExclusionElements(
    const std::vector<Candidate>& selected, std::size_t most,
    std::vector<CPrecSelExclusionListElement<T>>& elements) const {
  if (m_massBins.size() == 0) return;
  for (const Candidate& precursor : selected) {
    const auto bin = static_cast<unsigned int>(m_massBins.BinAt(MassPosition(precursor)));
    const auto place =
        std::ranges::lower_bound(elements, bin, {}, &CPrecSelExclusionListElement<T>::m_nBin);
    const bool isListed = place != elements.end() && place->m_nBin == bin;
    if (!isListed && m_massBins.IsDue(bin, m_clock)) {
      elements.emplace(place, bin, precursor.m_tIntensity);
    }
  }
  elements.resize(std::min(elements.size(), most));
}

template <class T>
void DynamicExclusion<T>::EndCall() const {
  m_massBins.EndCall(m_clock);
  for (std::size_t bin = 0; bin < m_moleculeBins.size(); ++bin) {
    if (m_moleculeBins.IsDue(bin, m_clock)) m_chargeChain->GetUsedChargesMH()[bin].reset();
  }
  m_moleculeBins.EndCall(m_clock);
}

template class DynamicExclusion<float>;
template class DynamicExclusion<double>;

}  // namespace ZELM::QTX::internal
