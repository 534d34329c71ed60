/*
 * Turns the ranking of the lines into candidates, one for each call of Next. The first unused line
 * gets its charge, and its isotope chain or strict window is marked as used, so that the weaker
 * lines of an ion do not come up as ions of their own. The charge then decides whether the
 * candidate is dropped, handed out at once or kept for the end. Marks and kept candidates lie in
 * the caller's Memory, which the constructor resets, so a Memory serves one intake at a time.
 */
#include "qtx/precursorselection/internal/CandidateIntake.h"

namespace ZELM::QTX::internal {
namespace {

// Without strict groups the charge is always needed, because the chains found with it tell which
// lines to use up. With them it is determined only if some rule asks for it.
template <class T>
bool NeedsCharges(const CPrecSelConfigParam<T>& settings) {
  const auto* loss = settings.GetNeutralLossConfigParam();
  return !settings.GetUseStrictGroupLength() || settings.GetAlwaysCalculateCharge() ||
         settings.GetExclSingleChargedIons() || settings.GetExclUnknownAndSingleChargedIons() ||
         settings.GetPreferDoubleChargedIons() || settings.GetPreferredChargeRangeConfigParam() ||
         settings.GetChargeChainConfigParam() || settings.GetAdductConfigParam() ||
         settings.GetPeakRatioConfigParam() ||
         (loss != nullptr && loss->GetChargeConsideration() == loss->CONSIDER_CHARGE);
}

template <class T>
bool IsExcluded(const CPrecSelConfigParam<T>& settings, unsigned int charge) {
  return (settings.GetExclSingleChargedIons() && charge == 1) ||
         (settings.GetExclUnknownAndSingleChargedIons() && charge <= 1);
}

// The two settings add up: doubles preferred with a range of 3 to 4 gives 2, 3 and 4. With neither
// of them every charge is preferred.
template <class T>
bool IsPreferred(const CPrecSelConfigParam<T>& settings, unsigned int charge) {
  if (settings.GetPreferDoubleChargedIons() && charge == 2) return true;
  const auto* range = settings.GetPreferredChargeRangeConfigParam();
  if (range == nullptr) return !settings.GetPreferDoubleChargedIons();
  return range->GetLowestPreferredCharge() <= charge &&
         charge <= range->GetHighestPreferredCharge();
}

}  // namespace

template <class T>
CandidateIntake<T>::CandidateIntake(const CandidateLines<T>& candidates,
                                    const CPrecSelConfigParam<T>& settings,
                                    unsigned int worklistLength, Memory& memory)
    : m_lines(candidates.AllLines()),
      m_waiting(candidates.Ranking()),
      m_settings(settings),
      m_tuning(settings),
      m_chargeNeeded(NeedsCharges(settings)),
      m_worklistLength(worklistLength),
      m_memory(memory) {
  // There is a mark for each line of the spectrum, not just for the candidates, since groups also
  // run over weak or excluded lines.
  m_memory.isLineUsed.assign(m_lines.size(), false);
  m_memory.setAside.clear();
}

template <class T>
std::optional<tPrecursorCandidate<T>> CandidateIntake<T>::Next() {
  while (!m_waiting.empty()) {
    const unsigned int line = m_waiting.front().line;
    m_waiting = m_waiting.subspan(1);
    if (m_memory.isLineUsed[line]) continue;
    const Candidate candidate = SelectChargedGroup(line);
    // This comes after the grouping, so the isotope peaks of an excluded ion are used up with it.
    if (IsExcluded(m_settings, candidate.m_nCharge)) continue;
    if (IsPreferred(m_settings, candidate.m_nCharge)) return candidate;
    if (m_memory.setAside.size() < m_worklistLength) {
      m_memory.setAside.push_back(candidate);
    } else {
      // The candidate that finds no room is lost, and so are the ranked lines after it, even those
      // of a preferred charge.
      m_waiting = {};
    }
  }
  if (m_nextSetAside == m_memory.setAside.size()) return std::nullopt;
  return m_memory.setAside[m_nextSetAside++];
}

template <class T>
tPrecursorCandidate<T> CandidateIntake<T>::SelectChargedGroup(unsigned int line) {
  Candidate candidate(m_lines.mass[line], m_lines.intensity[line]);
  const auto chains =
      m_chargeNeeded ? DetermineCharge(m_lines, m_tuning, line) : IsotopeChains<T>();
  candidate.m_nCharge = chains.charge;
  if (m_settings.GetUseStrictGroupLength()) {
    FormStrictGroup(line, candidate);
  } else {
    ConsumeChain(chains.up);
    ConsumeChain(chains.down);
  }
  return candidate;
}

template <class T>
template <class IsNear, class Visit>
void CandidateIntake<T>::ForLinesAround(unsigned int line, IsNear isNear, Visit visit) const {
  const T mass = m_lines.mass[line];
  for (unsigned int i = line; i < m_lines.size() && isNear(m_lines.mass[i] - mass); ++i) visit(i);
  for (unsigned int i = line; i-- > 0 && isNear(mass - m_lines.mass[i]);) visit(i);
}

// Stronger lines in the window are used up, but do not join.
template <class T>
void CandidateIntake<T>::FormStrictGroup(unsigned int line, Candidate& candidate) {
  const T halfWidth = T(0.5) * T(m_settings.GetGroupLength());
  T intensities = 0, weightedMasses = 0;
  const auto join = [&](unsigned int i) {
    m_memory.isLineUsed[i] = true;
    // The negated comparison also keeps out an intensity that is NaN.
    if (!(m_lines.intensity[i] <= candidate.m_tIntensity)) return;
    intensities += m_lines.intensity[i];
    weightedMasses += m_lines.intensity[i] * m_lines.mass[i];
    // Lines below are visited downwards, so the last one to join is the lowest.
    if (i < line) candidate.m_tLowestMass = m_lines.mass[i];
  };
  ForLinesAround(
      line, [=](T distance) { return distance <= halfWidth; }, join);
  if (intensities > 0) candidate.m_tMass = weightedMasses / intensities;
}

// With each peak go the lines that are too near to be isotopes of any charge.
template <class T>
void CandidateIntake<T>::ConsumeChain(const Chain& chain) {
  const T width = 1 / T(m_tuning.chargeTrialLimit);
  const auto isNear = [=](T distance) { return distance < width; };
  // Peaks beyond the group length stay unmarked and can become candidates themselves.
  for (unsigned int i = 0; i < chain.Lines().size() && i < m_settings.GetGroupLength(); ++i) {
    ForLinesAround(chain[i], isNear,
                   [this](unsigned int near) { m_memory.isLineUsed[near] = true; });
  }
}

template class CandidateIntake<float>;
template class CandidateIntake<double>;

}  // namespace ZELM::QTX::internal
