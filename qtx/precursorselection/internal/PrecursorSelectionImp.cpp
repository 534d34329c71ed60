#include "qtx/precursorselection/internal/PrecursorSelectionImp.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace ZELM::QTX {

using namespace internal;

namespace {

template <class T>
bool IsSameLine(const tPrecursorCandidate<T>& a, const tPrecursorCandidate<T>& b) {
  return std::abs(a.m_tPeakMass - b.m_tPeakMass) < T(0.01);
}

// Calls take() with those of a pair that the peak-ratio rule wants, provided that they are new. A
// tie goes to the partner. Without that rule every candidate counts as new.
template <class T, class IsNew, class Take>
void ChoosePair(const CandidatePair<T>& pair, const CPrecSelPeakRatioConfigParam<T>* rule,
                IsNew isNew, Take take) {
  const tPrecursorCandidate<T>& own = pair.candidate;
  if (rule == nullptr) return take(own);
  const auto takeIfNew = [&](const tPrecursorCandidate<T>& one) {
    if (isNew(one)) take(one);
  };
  if (!pair.partner) return takeIfNew(own);

  const tPrecursorCandidate<T>& partner = *pair.partner;
  switch (rule->GetPairSelection()) {
    case CPrecSelPeakRatioConfigParam<T>::BOTH:
      takeIfNew(own);
      return takeIfNew(partner);
    case CPrecSelPeakRatioConfigParam<T>::MORE_INTENSE:
      return takeIfNew(partner.m_tIntensity < own.m_tIntensity ? own : partner);
    case CPrecSelPeakRatioConfigParam<T>::LOWER_MASS:
      return takeIfNew(partner.m_tMass > own.m_tMass ? own : partner);
    case CPrecSelPeakRatioConfigParam<T>::HIGHER_MASS:
      return takeIfNew(partner.m_tMass < own.m_tMass ? own : partner);
  }
}

}  // namespace

template <class T>
void CPrecursorSelectionImpOstrelV1<T>::SetUp() {
  // Larger sizes are taken as "no limit"; their memory comes when it is needed.
  constexpr unsigned int kMostReserved = 1 << 20;
  const std::size_t lines = std::min(m_sizes.lines, kMostReserved);
  const std::size_t worklist = std::min(m_sizes.worklistLength, kMostReserved);
  m_candidates.Reserve(lines);
  m_intakeMemory.isLineUsed.reserve(lines);
  m_intakeMemory.setAside.reserve(worklist);
  m_selected.reserve(worklist);
  m_elements.reserve(worklist);
  m_isBinTouched.resize(m_sizes.massBins);

  std::vector<ExclusionList> lists(m_sizes.exclusionLists);
  for (ExclusionList& list : lists) {
    list.excludedUntil.resize(m_sizes.massBins);
    list.callsInARow.resize(m_sizes.massBins);
    list.heldBack.reserve(worklist);
  }
  m_lists = std::move(lists);
  m_initialized = true;
}

template <class T>
void CPrecursorSelectionImpOstrelV1<T>::ClearActiveExclusionMassList(unsigned int list) {
  if (list >= m_lists.size()) return;
  std::ranges::fill(m_lists[list].excludedUntil, 0);
  std::ranges::fill(m_lists[list].callsInARow, 0);
  m_lists[list].heldBack.clear();
}

template <class T>
CQTXError::ERRORCODES CPrecursorSelectionImpOstrelV1<T>::GetPrecursors(
    const CPrecSelLineSpectrum<T>& spectrum, const Settings& settings, unsigned int time,
    Precursors& heldBack, Precursors& precursors, CPrecSelAdditionalResults<T>& additional) try {
  heldBack.clear();
  precursors.clear();
  m_selected.clear();
  m_elements.clear();
  if (!m_initialized) SetUp();
  if (m_activeList >= m_lists.size()) return CQTXError::QTX_ALLOC;

  additional.m_tIntensityThreshold = settings.GetAbsThreshold();
  const unsigned int size = spectrum.GetUsedSize();
  if (size == 0) return CQTXError::QTX_OK;
  if (size > m_sizes.lines || size > spectrum.GetAllocatedSize() || spectrum.m_ptMass == nullptr ||
      spectrum.m_ptIntensity == nullptr) {
    return CQTXError::PRECURSORSELECTION_LINESPECTRUM_SIZE;
  }
  additional.m_tIntensityThreshold =
      m_candidates.Choose({{spectrum.m_ptMass, size}, {spectrum.m_ptIntensity, size}}, settings);
  if (!m_candidates.Ranking().empty()) MainPass(settings, time);

  if (settings.GetMassSorting()) {
    std::ranges::sort(m_selected, AscendingNaNLast(), &Candidate::m_tMass);
  }
  for (const Candidate& precursor : m_selected) precursors.push_back(precursor.AsListElement());
  for (const HeldBack& held : m_lists[m_activeList].heldBack) {
    heldBack.push_back(held.candidate.AsListElement());
  }
  return CQTXError::QTX_OK;
} catch (const std::bad_alloc&) {
  std::ranges::fill(m_isBinTouched, false);
  return CQTXError::QTX_ALLOC;
}

template <class T>
void CPrecursorSelectionImpOstrelV1<T>::MainPass(const Settings& settings, unsigned int time) {
  ExclusionList& list = m_lists[m_activeList];
  list.heldBack.clear();
  if (PrecursorLimit(settings) == 0) return;

  using Verdict = typename SelectionRules<T>::Verdict;
  CandidateIntake<T> intake(m_candidates, settings, m_sizes.worklistLength, m_intakeMemory);
  SelectionRules<T> rules(m_candidates, settings);
  const ExclusionBins bins(m_sizes.massBins, list.excludedUntil.data(), list.callsInARow.data(),
                           m_isBinTouched.data());
  const Exclusion exclusion(bins, m_sizes.binsPerMass, settings, time);
  while (const std::optional<Candidate> candidate = intake.Next()) {
    CandidatePair<T> pair = {*candidate, std::nullopt};
    const Verdict verdict = rules.Judge(pair);
    if (verdict == Verdict::kEnoughSeen) break;
    if (verdict == Verdict::kRefused) continue;
    const bool goesOn = settings.GetUseDynamicExclusion() ? TestAndTake(pair, settings, exclusion)
                                                          : Take(pair, settings);
    if (!goesOn) break;
  }
  if (settings.GetUseDynamicExclusion()) FinishExclusion(settings, exclusion);
}

template <class T>
bool CPrecursorSelectionImpOstrelV1<T>::IsNewCandidate(const Candidate& candidate) const {
  const auto isSame = [&](const Candidate& other) { return IsSameLine(candidate, other); };
  return std::ranges::none_of(m_selected, isSame);
}

template <class T>
bool CPrecursorSelectionImpOstrelV1<T>::Take(const CandidatePair<T>& pair,
                                             const Settings& settings) {
  const auto isNew = [this](const Candidate& one) { return IsNewCandidate(one); };
  ChoosePair(pair, settings.GetPeakRatioConfigParam(), isNew, [&](const Candidate& one) {
    if (m_selected.size() < PrecursorLimit(settings)) m_selected.push_back(one);
  });
  return m_selected.size() < PrecursorLimit(settings);
}

// The candidate decides for its partner as well.
template <class T>
bool CPrecursorSelectionImpOstrelV1<T>::TestAndTake(const CandidatePair<T>& pair,
                                                    const Settings& settings,
                                                    const Exclusion& exclusion) {
  const std::optional<unsigned int> until = exclusion.HoldsBack(pair.candidate);
  if (!until) {
    exclusion.NoteSelected(pair.candidate);
    return Take(pair, settings);
  }
  std::vector<HeldBack>& heldBack = m_lists[m_activeList].heldBack;
  if (heldBack.size() + 1 >= m_sizes.worklistLength) return false;  // a pair would not fit
  const auto isNew = [&](const Candidate& one) {
    const auto isSame = [&](const HeldBack& held) { return IsSameLine(one, held.candidate); };
    return IsNewCandidate(one) && std::ranges::none_of(heldBack, isSame);
  };
  ChoosePair(pair, settings.GetPeakRatioConfigParam(), isNew, [&](const Candidate& one) {
    heldBack.push_back({one, *until});
  });
  return true;
}

template <class T>
void CPrecursorSelectionImpOstrelV1<T>::FinishExclusion(const Settings& settings,
                                                        const Exclusion& exclusion) {
  std::vector<HeldBack>& heldBack = m_lists[m_activeList].heldBack;
  std::ranges::sort(heldBack, [](const HeldBack& first, const HeldBack& second) {
    const Candidate &a = first.candidate, &b = second.candidate;
    if (a.m_tIntensity != b.m_tIntensity) return a.m_tIntensity > b.m_tIntensity;
    if (AscendingNaNLast()(a.m_tMass, b.m_tMass)) return true;
    return !AscendingNaNLast()(b.m_tMass, a.m_tMass) && first.until < second.until;
  });

  if ((m_selected.empty() && !settings.GetStrictActExclTime()) ||
      settings.GetFillUpPrecursorsFromDynExclusion()) {
    for (const HeldBack& held : heldBack) {
      if (m_selected.size() == PrecursorLimit(settings)) break;
      // A partner that was held back may have been selected in its own right since.
      if (settings.GetPeakRatioConfigParam() && !IsNewCandidate(held.candidate)) continue;
      m_selected.push_back(held.candidate);
      exclusion.NoteSelected(held.candidate);
    }
  }
  exclusion.AddExclusionElements(m_selected, m_sizes.exclusionElements, m_elements);
  exclusion.EndCall();
}

template class CPrecursorSelectionImpOstrelV1<float>;
template class CPrecursorSelectionImpOstrelV1<double>;

}  // namespace ZELM::QTX
