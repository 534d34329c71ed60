/*
 * Passes each request on to a strategy object that does the selecting and holds the mass lists and
 * the memory of the run. The strategy is made from the stored sizes by whichever call needs it
 * first, so constructing or copying a selection allocates none. Only the sizes, the strategy
 * number and the last error live here.
 */
#include "qtx/precursorselection/PrecursorSelection.h"

#include <new>

#include "qtx/precursorselection/internal/PrecursorSelectionImp.h"

namespace ZELM::QTX {

template <class T>
CPrecursorSelection<T>::CPrecursorSelection(unsigned int exclusionLists, unsigned int massBins,
                                            T binsPerMass, unsigned int worklistLength,
                                            unsigned int maxLines, ENUM_STRATEGY strategy,
                                            unsigned int maxExclusionElements)
    : m_sizes{exclusionLists, massBins, binsPerMass,
              worklistLength, maxLines, maxExclusionElements},
      m_strategyID(strategy) {}

// The strategy is left null on purpose: the copy makes its own at its first use.
template <class T>
CPrecursorSelection<T>::CPrecursorSelection(const CPrecursorSelection& other)
    : m_sizes(other.m_sizes), m_strategyID(other.m_strategyID), m_error(other.m_error) {}

template <class T>
CPrecursorSelection<T>& CPrecursorSelection<T>::operator=(const CPrecursorSelection& other) {
  // Without this, self-assignment would discard the strategy and all that it remembers.
  if (&other == this) return *this;
  m_sizes = other.m_sizes;
  m_strategyID = other.m_strategyID;
  // The old strategy was built for the old sizes, so it cannot be kept. The next call makes a new
  // one.
  m_strategy.reset();
  m_error = other.m_error;
  return *this;
}

// Defined here because unique_ptr needs the complete strategy class to delete it, and the header
// only declares that class.
template <class T>
CPrecursorSelection<T>::~CPrecursorSelection() = default;

template <class T>
CPrecursorSelectionImp<T>* CPrecursorSelection<T>::GetStrategy() const {
  // A failed allocation leaves the pointer null, so the next call tries again. The member is
  // mutable because the const getters below also come through here.
  if (!m_strategy) m_strategy.reset(new (std::nothrow) CPrecursorSelectionImpOstrelV1<T>(m_sizes));
  return m_strategy.get();
}

template <class T>
void CPrecursorSelection<T>::SetExclusionMassList(const Ranges& ranges) {
  // The ranges are not kept in this object, so they have to be set again after an assignment.
  if (auto* strategy = GetStrategy()) strategy->SetExclusionMassList(ranges);
}

template <class T>
void CPrecursorSelection<T>::SetPreferredMassList(const Ranges& ranges) {
  if (auto* strategy = GetStrategy()) strategy->SetPreferredMassList(ranges);
}

template <class T>
CQTXError::ERRORCODES CPrecursorSelection<T>::GetPrecursors(
    const CPrecSelLineSpectrum<T>& spectrum, const CPrecSelConfigParam<T>& settings,
    unsigned int time, Precursors& heldBack, Precursors& precursors,
    CPrecSelAdditionalResults<T>& additional) {
  auto* strategy = GetStrategy();
  // Without a strategy the output arguments stay untouched, so look at the result before using
  // them. The setters never change m_error.
  m_error = strategy != nullptr ? strategy->GetPrecursors(spectrum, settings, time, heldBack,
                                                          precursors, additional)
                                : CQTXError::QTX_ALLOC;
  return m_error;
}

template <class T>
void CPrecursorSelection<T>::SetActualActiveExclusionMassList(unsigned int list) {
  if (auto* strategy = GetStrategy()) strategy->SetActualActiveExclusionMassList(list);
}

template <class T>
void CPrecursorSelection<T>::ClearActiveExclusionMassList(unsigned int list) {
  if (auto* strategy = GetStrategy()) strategy->ClearActiveExclusionMassList(list);
}

template <class T>
const std::vector<int>* CPrecursorSelection<T>::GetDynamicMassList() const {
  // Even this getter may create the strategy. Ask for the pointer again after an assignment, which
  // discards the strategy that supplied it.
  const auto* strategy = GetStrategy();
  return strategy != nullptr ? strategy->GetDynamicMassList() : nullptr;
}

template <class T>
const std::vector<CPrecSelExclusionListElement<T>>*
CPrecursorSelection<T>::GetExclusionListElements() const {
  const auto* strategy = GetStrategy();
  return strategy != nullptr ? strategy->GetExclusionListElements() : nullptr;
}

// The member definitions are visible only in this source file, so other types for T would not
// link.
template class CPrecursorSelection<float>;
template class CPrecursorSelection<double>;

}  // namespace ZELM::QTX
