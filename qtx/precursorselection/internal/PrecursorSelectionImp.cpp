/*
 * Selects the precursors of one line spectrum and holds back ions that the dynamic exclusion still
 * bars. GetPrecursors() validates the spectrum, lets m_candidates choose from it and has
 * MainPass() fill m_selected and the held-back ions of the active list. Each candidate, with its
 * partner if it has one, goes through Take(), which asks the exclusion first. FillUp() may then
 * bring held-back ions in again, and only after that are the bins advanced by EndCall(). The
 * exclusion lists last from call to call, while m_selected and m_elements start empty in each.
 */
#include "qtx/precursorselection/internal/PrecursorSelectionImp.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace ZELM::QTX {

using namespace internal;

namespace {

// Which ions of a pair the settings ask for; a tie goes to the partner.
struct PairChoice {
  bool candidate, partner;
};

// Without a rule or a partner the candidate stands alone. The comparisons are strict, so equal
// intensities of 500 and 500 give the partner, and a selection that matches no case gives neither
// ion.
template <class T>
PairChoice ChoosePair(const CandidatePair<T>& pair, const CPrecSelPeakRatioConfigParam<T>* rule) {
  if (rule == nullptr || !pair.partner) return {true, false};
  const tPrecursorCandidate<T>&own = pair.candidate, &partner = *pair.partner;
  const auto one = [](bool isOwn) { return PairChoice{isOwn, !isOwn}; };
  switch (rule->GetPairSelection()) {
    case CPrecSelPeakRatioConfigParam<T>::BOTH:
      return {true, true};
    case CPrecSelPeakRatioConfigParam<T>::MORE_INTENSE:
      return one(own.m_tIntensity > partner.m_tIntensity);
    case CPrecSelPeakRatioConfigParam<T>::LOWER_MASS:
      return one(own.m_tMass < partner.m_tMass);
    case CPrecSelPeakRatioConfigParam<T>::HIGHER_MASS:
      return one(own.m_tMass > partner.m_tMass);
  }
  return {false, false};
}

}  // namespace

// The lists are built aside and the flag is set last. If memory runs out on the way, the old lists
// remain and the next call tries again.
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

  std::vector<ExclusionList> lists(m_sizes.exclusionLists);
  for (ExclusionList& list : lists) {
    // Unlike the reserved vectors, the bins get their full size at once.
    list.bins.Resize(m_sizes.massBins);
    list.heldBack.reserve(worklist);
  }
  m_lists = std::move(lists);
  m_initialized = true;
}

template <class T>
void CPrecursorSelectionImpOstrelV1<T>::ClearActiveExclusionMassList(unsigned int list) {
  // Before the set-up there are no lists, so the call then does nothing, as for an index out of
  // range.
  if (list >= m_lists.size()) return;
  m_lists[list].bins.Clear();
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

  // Set before the checks, so that an empty or refused spectrum still reports a threshold.
  additional.m_tIntensityThreshold = settings.GetAbsThreshold();
  const unsigned int size = spectrum.GetUsedSize();
  if (size == 0) return CQTXError::QTX_OK;
  // The empty spectrum has returned already, so null pointers are an error only where lines are
  // claimed.
  if (size > m_sizes.lines || size > spectrum.GetAllocatedSize() || spectrum.m_ptMass == nullptr ||
      spectrum.m_ptIntensity == nullptr) {
    return CQTXError::PRECURSORSELECTION_LINESPECTRUM_SIZE;
  }
  additional.m_tIntensityThreshold =
      m_candidates.Choose({{spectrum.m_ptMass, size}, {spectrum.m_ptIntensity, size}}, settings);
  // Without candidates EndCall() is not reached either, so such a call neither continues nor
  // breaks the row of calls that a bin counts.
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
  // EndCall() did not get to reset these marks. Left in place, they would count as touches of the
  // next call.
  for (ExclusionList& list : m_lists) std::ranges::fill(list.bins.isTouched, false);
  return CQTXError::QTX_ALLOC;
}

template <class T>
void CPrecursorSelectionImpOstrelV1<T>::MainPass(const Settings& settings, unsigned int time) {
  ExclusionList& list = m_lists[m_activeList];
  list.heldBack.clear();
  if (PrecursorLimit(settings) == 0) return;

  std::optional<Exclusion> exclusion;
  if (settings.GetUseDynamicExclusion()) {
    exclusion.emplace(list.bins, m_sizes.binsPerMass, settings, time);
  }
  JudgeCandidates(settings, exclusion);
  if (!exclusion) return;
  FillUp(settings, *exclusion);
  // This has to follow FillUp(), which can add precursors, and precede EndCall(), which clears the
  // marks that tell which bins are due.
  exclusion->AddExclusionElements(m_selected, m_sizes.exclusionElements, m_elements);
  exclusion->EndCall();
}

template <class T>
void CPrecursorSelectionImpOstrelV1<T>::JudgeCandidates(const Settings& settings,
                                                        std::optional<Exclusion>& exclusion) {
  using Verdict = typename SelectionRules<T>::Verdict;
  CandidateIntake<T> intake(m_candidates, settings, m_sizes.worklistLength, m_intakeMemory);
  SelectionRules<T> rules(m_candidates, settings);
  while (m_selected.size() < PrecursorLimit(settings)) {
    const std::optional<Candidate> candidate = intake.Next();
    if (!candidate) return;
    CandidatePair<T> pair = {*candidate, std::nullopt};
    const Verdict verdict = rules.Judge(pair);
    // This verdict ends the whole search, while a refusal only passes on to the next candidate.
    if (verdict == Verdict::kEnoughSeen) return;
    if (verdict == Verdict::kRefused) continue;
    const PairChoice choice = ChoosePair(pair, settings.GetPeakRatioConfigParam());
    // When one place is left and both ions are wanted, the candidate gets it. A free partner is
    // then dropped without ending the loop here.
    if (choice.candidate && !Take(pair.candidate, settings, exclusion)) return;
    if (choice.partner && !Take(*pair.partner, settings, exclusion)) return;
    // Where the partner stands for the pair, the exclusion is to hold for both.
    if (!choice.candidate && exclusion && !exclusion->HeldUntil(pair.candidate)) {
      exclusion->NoteSelected(pair.candidate);
    }
  }
}

// Selects an ion, or holds it back. False when there is no room left for those held back.
template <class T>
bool CPrecursorSelectionImpOstrelV1<T>::Take(const Candidate& ion, const Settings& settings,
                                             std::optional<Exclusion>& exclusion) {
  // With the peak-ratio rule a line can come twice: as a candidate and as the partner of another.
  if (settings.GetPeakRatioConfigParam() && IsTaken(ion)) return true;
  // The test is whether there is a value, not whether it is above 0: an ion barred by its charge
  // alone comes with 0 and is held back too.
  if (const auto until = exclusion ? exclusion->HeldUntil(ion) : std::nullopt) {
    std::vector<HeldBack>& heldBack = m_lists[m_activeList].heldBack;
    // One less than the worklist length can be held back: with a length of 4, the fourth such ion
    // ends the judging.
    if (heldBack.size() + 1 >= m_sizes.worklistLength) return false;
    heldBack.push_back({ion, *until});
    return true;
  }
  // Comes after the exclusion check, so an ion that finds no place can still be listed as held
  // back.
  if (m_selected.size() == PrecursorLimit(settings)) return true;
  m_selected.push_back(ion);
  if (exclusion) exclusion->NoteSelected(ion);
  return true;
}

// Compares the masses of the lines, since m_tMass may be the mean of a group. Lines at 500.000 and
// 500.009 are the same, those at 500.00 and 500.02 are not.
template <class T>
bool CPrecursorSelectionImpOstrelV1<T>::IsTaken(const Candidate& ion) const {
  const auto isSame = [&](const Candidate& other) {
    return std::abs(ion.m_tPeakMass - other.m_tPeakMass) < T(0.01);
  };
  return std::ranges::any_of(m_selected, isSame) ||
         std::ranges::any_of(m_lists[m_activeList].heldBack, isSame, &HeldBack::candidate);
}

// Orders the ions that were held back, and selects the strongest after all where the settings say
// so.
template <class T>
void CPrecursorSelectionImpOstrelV1<T>::FillUp(const Settings& settings, Exclusion& exclusion) {
  std::vector<HeldBack>& heldBack = m_lists[m_activeList].heldBack;
  // Strongest first, then lower mass, then the earlier end. The order is kept even if nothing is
  // filled up, and the caller receives the ions in it.
  std::ranges::sort(heldBack, [](const HeldBack& first, const HeldBack& second) {
    const Candidate &a = first.candidate, &b = second.candidate;
    if (a.m_tIntensity != b.m_tIntensity) return a.m_tIntensity > b.m_tIntensity;
    if (AscendingNaNLast()(a.m_tMass, b.m_tMass)) return true;
    return !AscendingNaNLast()(b.m_tMass, a.m_tMass) && first.until < second.until;
  });
  // Filling up happens when it is asked for, or when nothing was selected and the exclusion times
  // are not strict. With a limit of 3 and one ion selected, the first case adds up to two and the
  // second none.
  if (!settings.GetFillUpPrecursorsFromDynExclusion() &&
      (settings.GetStrictActExclTime() || !m_selected.empty())) {
    return;
  }
  for (const HeldBack& held : heldBack) {
    if (m_selected.size() == PrecursorLimit(settings)) return;
    // The ion also stays among those held back, so the caller finds it in both results.
    m_selected.push_back(held.candidate);
    exclusion.NoteSelected(held.candidate);
  }
}

template class CPrecursorSelectionImpOstrelV1<float>;
template class CPrecursorSelectionImpOstrelV1<double>;

}  // namespace ZELM::QTX
