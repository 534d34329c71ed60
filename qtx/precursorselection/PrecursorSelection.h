#pragma once

#include <memory>
#include <vector>

#include "qtx/foundation/QTXError.h"
#include "qtx/precursorselection/PrecSelConfigParam.h"
#include "qtx/precursorselection/PrecSelLineSpectrum.h"

namespace ZELM::QTX {

template <class T>
class CPrecursorSelectionImp;

namespace internal {

// See the constructor of CPrecursorSelection.
template <class T>
struct SelectionSizes {
  unsigned int exclusionLists;
  unsigned int massBins;
  T binsPerMass;
  unsigned int worklistLength;
  unsigned int lines;
  unsigned int exclusionElements;
};

}  // namespace internal

// Chooses, while an instrument measures, the ions of a spectrum that are to be fragmented next:
//
//   CPrecursorSelection<double> selection(1, 3000, 1.0, 500, 10000,
//                                         CPrecursorSelection<double>::OSTREL_V1, 50);
//   CPrecSelConfigParam<double> settings;
//   settings.SetPrecursorIonCount(3);
//   settings.SetAbsThreshold(1000);          // or noise is chosen when there is nothing else
//   settings.SetUseStrictGroupLength(true);  // lines within 3.5 m/z belong to one ion
//   settings.SetGroupLength(7);
//   settings.SetUseDynamicExclusion(true);
//   settings.SetActExclSpectraCount(1);
//   settings.SetActExclTime(30);
//   std::vector<CPrecSelMassListElement<double>> precursors, heldBack;
//   CPrecSelAdditionalResults<double> additional;
//   selection.GetPrecursors(spectrum, settings, seconds, heldBack, precursors, additional);
//
// It takes the lines in descending order of intensity, finds the charge of each from the isotope
// peaks around it, and applies the rules of the settings. One object serves a whole run, since it
// remembers what it has chosen; after the first call it needs no further memory. Each object
// belongs to one thread at a time. T is float or double.
//
// Without a strict group, later isotopes of an ion often become precursors of their own. Charges
// are found from intensities in counts: a spectrum scaled to 1 or to 100 has none.
template <class T>
class CPrecursorSelection {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Ranges = std::vector<CPrecSelMassRange<T>>;
  using Precursors = std::vector<CPrecSelMassListElement<T>>;

  // Every number selects the same method.
  enum ENUM_STRATEGY : int { OSTREL_V1 = 0 };

  // The dynamic exclusion keeps several lists, as for the stages of a tandem measurement. Each has
  // massBins bins, binsPerMass of them to one m/z from 0 on; the last takes all beyond, and without
  // bins nothing is excluded. A precursor occupies its bin and both neighbours, and so does an ion
  // that is tested: an exclusion reaches two bins to each side. One bin to each m/z is right for
  // most runs. In narrow ones the mass of an ion, the mean of its group, wanders out of its bin
  // from scan to scan, and the ion is chosen again.
  //
  // The worklist length limits the precursors of a call, and also the lists of candidates that it
  // sets aside for their charge or holds back. Some hundreds leave room for all of them; a call
  // that finds one of them full looks at no weaker candidate.
  CPrecursorSelection(unsigned int exclusionLists, unsigned int massBins, T binsPerMass,
                      unsigned int worklistLength, unsigned int maxLines, ENUM_STRATEGY strategy,
                      unsigned int maxExclusionElements);
  // A copy has the same sizes, but neither the lists of masses nor the memory of the original.
  CPrecursorSelection(const CPrecursorSelection& other);
  CPrecursorSelection& operator=(const CPrecursorSelection& other);
  ~CPrecursorSelection();

  ENUM_STRATEGY GetStrategyID() const { return m_strategyID; }
  T GetActExclusionResolution() const { return m_sizes.binsPerMass; }

  // Lines strictly within these ranges are never chosen.
  void SetExclusionMassList(const Ranges& ranges);
  // Lines within these ranges, limits included, come first: range after range, in this order.
  void SetPreferredMassList(const Ranges& ranges);

  // Gives the precursors, and the candidates that the dynamic exclusion has held back, the
  // strongest first. A spectrum whose lines all fail the thresholds repeats those of the call
  // before, and does not count for the exclusion.
  //
  // PRECURSORSELECTION_LINESPECTRUM_SIZE for more lines than the constructor or the spectrum's own
  // arrays allow; QTX_ALLOC when memory is short or the active list does not exist.
  ERRORCODES GetPrecursors(const CPrecSelLineSpectrum<T>& spectrum,
                           const CPrecSelConfigParam<T>& settings, unsigned int time,
                           Precursors& heldBack, Precursors& precursors,
                           CPrecSelAdditionalResults<T>& additional);
  // That of the last selection.
  ERRORCODES GetErrorCode() const { return m_error; }

  // The list that selections read and write, at first list 0.
  void SetActualActiveExclusionMassList(unsigned int list);
  // Lets a list forget everything.
  void ClearActiveExclusionMassList(unsigned int list);
  // For every bin of the active list the time until which it is excluded, or 0; times from 2^31 on
  // read as negative. Null before the first selection, and when there is no such list.
  const std::vector<int>* GetDynamicMassList() const;
  // The bins of the last call's precursors that it has excluded, in ascending order.
  const std::vector<CPrecSelExclusionListElement<T>>* GetExclusionListElements() const;

 private:
  // Made at its first use; null when memory is short.
  CPrecursorSelectionImp<T>* GetStrategy() const;

  internal::SelectionSizes<T> m_sizes;
  ENUM_STRATEGY m_strategyID;
  mutable std::unique_ptr<CPrecursorSelectionImp<T>> m_strategy;
  ERRORCODES m_error = CQTXError::QTX_OK;
};

}  // namespace ZELM::QTX
