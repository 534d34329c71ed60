/*
 * Declares an abstract interface for choosing precursors from a line spectrum, and one strategy
 * that implements it for a mass type T. The mass ranges that a caller sets go straight to
 * m_candidates, and GetPrecursors takes a spectrum, its settings and a time. What has to outlast a
 * call is kept by exclusion list in m_lists, with m_activeList naming the one in use. The last two
 * getters hand out pointers into the object, so they must not outlive it.
 */
#pragma once

#include <vector>

#include "qtx/precursorselection/PrecursorSelection.h"
#include "qtx/precursorselection/internal/CandidateIntake.h"
#include "qtx/precursorselection/internal/DynamicExclusion.h"
#include "qtx/precursorselection/internal/SelectionRules.h"

namespace ZELM::QTX {

// Base of the strategies of CPrecursorSelection, where the operations are explained.
template <class T>
class CPrecursorSelectionImp {
 public:
  using Ranges = std::vector<CPrecSelMassRange<T>>;
  using Precursors = std::vector<CPrecSelMassListElement<T>>;
  using ExclusionElements = std::vector<CPrecSelExclusionListElement<T>>;

  virtual ~CPrecursorSelectionImp() = default;
  virtual void SetExclusionMassList(const Ranges& ranges) = 0;
  virtual void SetPreferredMassList(const Ranges& ranges) = 0;
  virtual CQTXError::ERRORCODES GetPrecursors(const CPrecSelLineSpectrum<T>& spectrum,
                                              const CPrecSelConfigParam<T>& settings,
                                              unsigned int time, Precursors& heldBack,
                                              Precursors& precursors,
                                              CPrecSelAdditionalResults<T>& additional) = 0;
  virtual void SetActualActiveExclusionMassList(unsigned int list) = 0;
  virtual void ClearActiveExclusionMassList(unsigned int list) = 0;
  virtual const std::vector<int>* GetDynamicMassList() const = 0;
  virtual const ExclusionElements* GetExclusionListElements() const = 0;
};

// Ranks the lines (CandidateLines), gives one after the other its charge (CandidateIntake), and
// passes it through the rules (SelectionRules) and the exclusion (DynamicExclusion), until there
// are enough precursors.
template <class T>
class CPrecursorSelectionImpOstrelV1 final : public CPrecursorSelectionImp<T> {
 public:
  using typename CPrecursorSelectionImp<T>::Ranges;
  using typename CPrecursorSelectionImp<T>::Precursors;
  using typename CPrecursorSelectionImp<T>::ExclusionElements;

  explicit CPrecursorSelectionImpOstrelV1(const internal::SelectionSizes<T>& sizes)
      : m_sizes(sizes) {}

  void SetExclusionMassList(const Ranges& ranges) override { m_candidates.SetExcluded(ranges); }
  void SetPreferredMassList(const Ranges& ranges) override { m_candidates.SetPreferred(ranges); }
  CQTXError::ERRORCODES GetPrecursors(const CPrecSelLineSpectrum<T>& spectrum,
                                      const CPrecSelConfigParam<T>& settings, unsigned int time,
                                      Precursors& heldBack, Precursors& precursors,
                                      CPrecSelAdditionalResults<T>& additional) override;
  // The number is stored unchecked. It may lie beyond m_lists, so whoever indexes with it has to
  // compare it with the size first, as GetDynamicMassList does.
  void SetActualActiveExclusionMassList(unsigned int list) override { m_activeList = list; }
  void ClearActiveExclusionMassList(unsigned int list) override;
  // Gives null while the active list does not exist: at the start m_lists is empty, and 0 < 0
  // fails. Otherwise the pointer leads into an element of m_lists, and growing that vector can
  // make it invalid.
  const std::vector<int>* GetDynamicMassList() const override {
    return m_activeList < m_lists.size() ? &m_lists[m_activeList].bins.excludedUntil : nullptr;
  }
  const ExclusionElements* GetExclusionListElements() const override { return &m_elements; }

 private:
  using Candidate = tPrecursorCandidate<T>;
  using Settings = CPrecSelConfigParam<T>;
  using Exclusion = internal::DynamicExclusion<T>;

  struct HeldBack {
    Candidate candidate;
    unsigned int until;
  };
  // Bins and held-back candidates sit together, so a change of m_activeList switches both at once.
  struct ExclusionList {
    internal::ExclusionBins bins;
    std::vector<HeldBack> heldBack;  // by the last call
  };

  void SetUp();
  void MainPass(const Settings& settings, unsigned int time);
  void JudgeCandidates(const Settings& settings, std::optional<Exclusion>& exclusion);
  // The exclusion is optional here and in JudgeCandidates, so both have to cope with an empty one.
  // FillUp takes a plain reference and can be called only where an exclusion exists.
  bool Take(const Candidate& ion, const Settings& settings, std::optional<Exclusion>& exclusion);
  bool IsTaken(const Candidate& ion) const;
  void FillUp(const Settings& settings, Exclusion& exclusion);
  // The smaller of the two limits wins: 10 ions asked for with a worklist of 6 give 6. std::min
  // deduces a single type, so both values must keep the same one.
  std::size_t PrecursorLimit(const Settings& settings) const {
    return std::min(settings.GetPrecursorIonCount(), m_sizes.worklistLength);
  }

  internal::SelectionSizes<T> m_sizes;
  bool m_initialized = false;
  unsigned int m_activeList = 0;
  std::vector<ExclusionList> m_lists;

  // Of one call.
  internal::CandidateLines<T> m_candidates;
  typename internal::CandidateIntake<T>::Memory m_intakeMemory;
  std::vector<Candidate> m_selected;
  // GetExclusionListElements gives out the address of this member, so a caller that keeps the
  // pointer sees later changes.
  ExclusionElements m_elements;
};

}  // namespace ZELM::QTX
