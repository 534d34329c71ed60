/*
 * Decides for one call which ions are barred and records which ones were chosen. Ions are tracked
 * by mass and, with a charge chain, also by molecule, so that one charge state can bar the others.
 * An object lives for a single call: HeldUntil and NoteSelected alternate while candidates are
 * chosen, and EndCall settles the bins at the end. The bins belong to others and carry the state
 * to the next call.
 */
#include "qtx/precursorselection/internal/DynamicExclusion.h"

#include "qtx/foundation/internal/MassConstants.h"

namespace ZELM::QTX::internal {

template <class T>
DynamicExclusion<T>::DynamicExclusion(ExclusionBins& massBins, T binsPerMass,
                                      const CPrecSelConfigParam<T>& settings, unsigned int time)
    : m_massBins(massBins),
      m_binsPerMass(binsPerMass),
      m_chargeChain(settings.GetChargeChainConfigParam()),
      m_mostCharges(settings.GetActExclSpectraCount()),
      m_clock(time, settings.GetActExclTime(), settings.GetActExclSpectraCount()) {
  if (m_chargeChain != nullptr) m_chargeChain->GetBins().FreeCharges(time);
}

// The mass of the ion, less all protons but one.
template <class T>
T DynamicExclusion<T>::MoleculePosition(const Candidate& candidate) const {
  // A negative charge limit means ions that lack protons, so the sign turns. Charge 2 at 751.007
  // gives 2 x 751.007 - 1.007 = 1501.007, which is position 6004.03 for a width of 0.25.
  const T proton = (m_chargeChain->GetChargeLimit() >= 0 ? 1 : -1) * T(kProtonMass);
  const T charge = T(candidate.m_nCharge);
  return (candidate.m_tMass * charge - (charge - 1) * proton) / m_chargeChain->GetBinWidth();
}

template <class T>
std::optional<unsigned int> DynamicExclusion<T>::HeldUntil(const Candidate& candidate) const {
  unsigned int until = m_massBins.ExcludedUntil(MassPosition(candidate), m_clock.now);
  bool isChargeFree = true;
  if (KnowsMolecule(candidate)) {
    const T position = MoleculePosition(candidate);
    const MoleculeBins& molecules = m_chargeChain->GetBins();
    until = std::max(until, molecules.ExcludedUntil(position, m_clock.now));
    isChargeFree = std::ranges::none_of(molecules.Around(position), [&](std::size_t bin) {
      const std::bitset<32>& used = molecules.usedCharges[bin];
      // A charge is barred once used, and all are when the count is reached. Without any(), a
      // count of 0 would bar molecules never chosen. The charge has to be below 32.
      return used.test(candidate.m_nCharge) || (used.any() && used.count() >= m_mostCharges);
    });
  }
  // If only a used charge holds the ion back, the result is 0, which differs from nothing.
  if (until == 0 && isChargeFree) return std::nullopt;
  return until;
}

template <class T>
void DynamicExclusion<T>::NoteSelected(const Candidate& candidate) {
  m_massBins.Touch(MassPosition(candidate));
  if (!KnowsMolecule(candidate)) return;
  const T position = MoleculePosition(candidate);
  MoleculeBins& molecules = m_chargeChain->GetBins();
  molecules.Touch(position);
  for (const std::size_t bin : molecules.Around(position)) {
    molecules.usedCharges[bin].set(candidate.m_nCharge);
    // Without a duration the charges get no end, marked by 0.
    molecules.chargesUntil[bin] = m_clock.end > m_clock.now ? m_clock.end : 0;
  }
}

template <class T>
void DynamicExclusion<T>::AddExclusionElements(
    const std::vector<Candidate>& selected, std::size_t most,
    std::vector<CPrecSelExclusionListElement<T>>& elements) const {
  if (m_massBins.size() == 0) return;
  for (const Candidate& precursor : selected) {
    const auto bin = static_cast<unsigned int>(m_massBins.BinAt(MassPosition(precursor)));
    // Needs elements in ascending order of bins and keeps them so, each bin once.
    const auto place =
        std::ranges::lower_bound(elements, bin, {}, &CPrecSelExclusionListElement<T>::m_nBin);
    const bool isListed = place != elements.end() && place->m_nBin == bin;
    if (!isListed && m_massBins.IsDue(bin, m_clock)) {
      elements.emplace(place, bin, precursor.m_tIntensity);
    }
  }
  // The cut takes away the highest bins, not the latest.
  elements.resize(std::min(elements.size(), most));
}

template <class T>
void DynamicExclusion<T>::EndCall() {
  m_massBins.EndCall(m_clock);
  if (m_chargeChain == nullptr) return;
  MoleculeBins& molecules = m_chargeChain->GetBins();
  for (std::size_t bin = 0; bin < molecules.size(); ++bin) {
    // Once the molecule is due for exclusion, its used charges are forgotten, and after that time
    // all may come again.
    if (molecules.IsDue(bin, m_clock)) molecules.usedCharges[bin].reset();
  }
  molecules.EndCall(m_clock);
}

template class DynamicExclusion<float>;
template class DynamicExclusion<double>;

}  // namespace ZELM::QTX::internal
