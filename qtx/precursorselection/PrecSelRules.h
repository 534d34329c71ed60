#pragma once

#include <bitset>
#include <utility>
#include <vector>

#include "qtx/precursorselection/PrecSelRecords.h"
#include "qtx/precursorselection/internal/ExclusionBins.h"

// The optional rules of a precursor selection. A CPrecSelConfigParam points to those that apply.

namespace ZELM::QTX {

// The base of the rules, which tells them apart.
template <class T>
class CPrecSelSpecialModesConfigParam {
 public:
  // The class of a rule; each is explained below.
  enum E_SPECIAL_MODES : int {
    NO_RULE = 0,
    NEUTRAL_LOSS = 1,
    PREFERRED_CHARGE_RANGE = 2,
    CHARGE_CHAIN = 3,
    ADDUCT = 4,
    PEAK_RATIO = 5,
  };

  CPrecSelSpecialModesConfigParam() = default;
  CPrecSelSpecialModesConfigParam(const CPrecSelSpecialModesConfigParam&) = default;
  CPrecSelSpecialModesConfigParam& operator=(const CPrecSelSpecialModesConfigParam&) {
    return *this;
  }
  virtual ~CPrecSelSpecialModesConfigParam() = default;

  E_SPECIAL_MODES GetID() const { return m_id; }

 protected:
  explicit CPrecSelSpecialModesConfigParam(E_SPECIAL_MODES id) : m_id(id) {}

 private:
  E_SPECIAL_MODES m_id = NO_RULE;
};

namespace internal {

// What the rules that compare masses share.
template <class T>
class RuleWithTolerance : public CPrecSelSpecialModesConfigParam<T> {
 public:
  // In m/z, as by default, or in ppm of the mass concerned; 0 unless the rule says otherwise.
  T GetMassTolerance() const { return m_tolerance; }
  void SetMassTolerance(T tolerance) { m_tolerance = tolerance; }
  bool GetMassToleranceIsInPPM() const { return m_isInPPM; }
  void SetMassToleranceIsInPPM(bool isInPPM) { m_isInPPM = isInPPM; }
  T GetMassToleranceAt(T mass) const {
    return m_isInPPM ? mass / T(1e6) * m_tolerance : m_tolerance;
  }

 protected:
  using CPrecSelSpecialModesConfigParam<T>::CPrecSelSpecialModesConfigParam;

 private:
  T m_tolerance = 0;
  bool m_isInPPM = false;
};

// What the rules that admit candidates share.
template <class T>
class AdmittingRule : public RuleWithTolerance<T> {
 public:
  // The selection ends when the rule has seen `count` candidates; 0, the default, sets no limit.
  // Those within the range are not counted.
  unsigned int GetTopN() const { return m_topN; }
  void SetTopN(unsigned int count) { m_topN = count; }
  void GetTopNExcludeRange(CPrecSelMassRange<T>& range) const { range = m_topNExcludeRange; }
  void SetTopNExcludeRange(const CPrecSelMassRange<T>& range) { m_topNExcludeRange = range; }

 protected:
  using RuleWithTolerance<T>::RuleWithTolerance;

 private:
  CPrecSelMassRange<T> m_topNExcludeRange;
  unsigned int m_topN = 0;
};

}  // namespace internal

// For fragment spectra: admits the ions that lie below their precursor by a given distance, such as
// that of water or phosphoric acid. The limits of a range, widened by the tolerance, are left out.
template <class T>
class CPrecSelNeutralLossConfigParam : public internal::AdmittingRule<T> {
 public:
  enum E_CHARGECONSIDERATION : int { IGNORE_CHARGE = 0, CONSIDER_CHARGE = 1 };

  CPrecSelNeutralLossConfigParam() : internal::AdmittingRule<T>(this->NEUTRAL_LOSS) {}

  void GetPrecursor(CPrecSelMassListElement<T>& precursor) const { precursor = m_precursor; }
  void SetPrecursor(const CPrecSelMassListElement<T>& precursor) { m_precursor = precursor; }

  // Distances in m/z, whatever the charge.
  const std::vector<CPrecSelMassRange<T>>& GetNeutralLossMassDistances() const {
    return m_distances;
  }
  void SetNeutralLossMassDistances(const std::vector<CPrecSelMassRange<T>>& distances) {
    m_distances = distances;
  }
  // Distances for precursors of one charge. Their limits are put in order.
  const std::vector<CPrecSelMassRangeForCharge<T>>& GetNeutralLossMassDistancesForCharge() const {
    return m_distancesForCharge;
  }
  void SetNeutralLossMassDistancesForCharge(
      const std::vector<CPrecSelMassRangeForCharge<T>>& distances);

  // Whether these also ask that the ion has the charge of the precursor; they do not by default.
  E_CHARGECONSIDERATION GetChargeConsideration() const { return m_chargeConsideration; }
  void SetChargeConsideration(E_CHARGECONSIDERATION mode) { m_chargeConsideration = mode; }

 private:
  std::vector<CPrecSelMassRange<T>> m_distances;
  std::vector<CPrecSelMassRangeForCharge<T>> m_distancesForCharge;
  CPrecSelMassListElement<T> m_precursor;
  E_CHARGECONSIDERATION m_chargeConsideration = IGNORE_CHARGE;
};

// Ions of these charges, limits included, come before all others.
template <class T>
class CPreferredChargeRangeConfigParam : public CPrecSelSpecialModesConfigParam<T> {
 public:
  static constexpr unsigned int kDefaultCharge = 2;

  CPreferredChargeRangeConfigParam()
      : CPrecSelSpecialModesConfigParam<T>(this->PREFERRED_CHARGE_RANGE) {}

  // Both are 2 by default.
  unsigned int GetLowestPreferredCharge() const { return m_lowest; }
  void SetLowestPreferredCharge(unsigned int charge) { m_lowest = charge; }
  unsigned int GetHighestPreferredCharge() const { return m_highest; }
  void SetHighestPreferredCharge(unsigned int charge) { m_highest = charge; }

 private:
  unsigned int m_lowest = kDefaultCharge;
  unsigned int m_highest = kDefaultCharge;
};

// Extends the dynamic exclusion from an ion to its molecule, whatever the charge. Molecules are
// told apart by their singly protonated mass (MH). A charge that has been selected for a molecule
// is held back as long as an exclusion lasts, or until the molecule itself has been excluded; with
// an exclusion time of 0 only the latter frees it.
//
// The selection keeps this memory here, so that one object serves one run. Copies start empty.
template <class T>
class CPrecSelChargeChainConfigParam : public CPrecSelSpecialModesConfigParam<T> {
 public:
  CPrecSelChargeChainConfigParam() : CPrecSelSpecialModesConfigParam<T>(this->CHARGE_CHAIN) {}
  // The resolution is the width of a bin in Da.
  CPrecSelChargeChainConfigParam(T resolution, T maxMassMH);
  CPrecSelChargeChainConfigParam(const CPrecSelChargeChainConfigParam& other);
  CPrecSelChargeChainConfigParam& operator=(const CPrecSelChargeChainConfigParam& other);

  // As they were given to the constructor.
  T GetResolution() const { return m_resolution; }
  T GetMaxMassMH() const { return m_maxMassMH; }

  // Below 0 for negative ions; only the sign counts.
  int GetChargeLimit() const { return m_chargeLimit; }
  void SetChargeLimit(int limit) { m_chargeLimit = limit; }

  // Replaces the bins by empty ones. False, and no bins, when their number makes no sense or memory
  // is short. Without bins the rule excludes nothing.
  bool AllocateWorkingArrays(T resolution, T maxMassMH);
  void ClearWorkingArrays();
  bool GetAllocationSuccessful() const { return m_isAllocated; }
  unsigned int GetSizeLists() const { return static_cast<unsigned int>(m_bins.size()); }
  T GetBinWidth() const { return m_binWidth; }

  // For every bin: in how many calls in a row it was selected, whether it is in the present one,
  // until when it is excluded, and the charges that it was selected with.
  int* GetDynamicKeepListMH() { return m_bins.callsInARow.data(); }
  unsigned char* GetDynamicTagListMH() { return m_bins.isTouched.data(); }
  int* GetExcludeListMH() { return m_bins.excludedUntil.data(); }
  std::bitset<32>* GetUsedChargesMH() { return m_bins.usedCharges.data(); }
  internal::MoleculeBins& GetBins() { return m_bins; }

 private:
  T m_resolution = 0;
  T m_maxMassMH = 0;
  int m_chargeLimit = 0;
  bool m_isAllocated = false;
  T m_binWidth = 0;
  internal::MoleculeBins m_bins;
};

// Refuses an ion of known charge as an adduct when the spectrum also shows the protonated molecule:
// a stronger line at that mass, amid an isotope pattern like its own. The mass tolerance is 0.2 by
// default.
template <class T>
class CPrecSelAdductConfigParam : public internal::RuleWithTolerance<T> {
 public:
  using Ligands = std::vector<std::pair<T, int>>;  // the mass of the atoms, and their charge

  static constexpr T kDefaultMassTolerance = T(0.2);
  static constexpr T kDefaultCrossCorrelationLimit = T(0.7);

  CPrecSelAdductConfigParam() : internal::RuleWithTolerance<T>(this->ADDUCT) {
    this->SetMassTolerance(kDefaultMassTolerance);
  }

  // Of one molecule, as {22.98977, 1} for sodium, and of two.
  const Ligands& GetLigands() const { return m_ligands; }
  void SetLigands(const Ligands& ligands) { m_ligands = ligands; }
  const Ligands& GetLigandsForDimeres() const { return m_ligandsForDimeres; }
  void SetLigandsForDimeres(const Ligands& ligands) { m_ligandsForDimeres = ligands; }

  // How alike the two patterns must be, from 0 to 1; 0.7 by default.
  T GetCrossCorrelationLimit() const { return m_correlationLimit; }
  void SetCrossCorrelationLimit(T limit) { m_correlationLimit = limit; }
  // Also refuses adducts that are stronger than the protonated molecule. Off by default, as is the
  // mode for negative ions.
  bool GetConsiderDominantAdducts() const { return m_considerDominantAdducts; }
  void SetConsiderDominantAdducts(bool consider) { m_considerDominantAdducts = consider; }
  bool GetNegativeIonMode() const { return m_negativeIonMode; }
  void SetNegativeIonMode(bool isNegative) { m_negativeIonMode = isNegative; }

 private:
  Ligands m_ligands;
  Ligands m_ligandsForDimeres;
  T m_correlationLimit = kDefaultCrossCorrelationLimit;
  bool m_considerDominantAdducts = false;
  bool m_negativeIonMode = false;
};

// For labelled samples: admits the ions that have a partner at a given distance and intensity
// ratio. The partner is the strongest line at that distance. Together with the neutral-loss rule,
// either of the two admits.
template <class T>
class CPrecSelPeakRatioConfigParam : public internal::AdmittingRule<T> {
 public:
  using Definition = std::vector<CPrecSelMassRangeForPeakRatio<T>>;

  enum E_CHARGECONSIDERATION : int { IGNORE_CHARGE = 0, CONSIDER_CHARGE = 1 };
  // Which ion of a pair is chosen.
  enum E_PAIRSELECTION : int { BOTH = 0, MORE_INTENSE = 1, LOWER_MASS = 2, HIGHER_MASS = 3 };

  CPrecSelPeakRatioConfigParam() : internal::AdmittingRule<T>(this->PEAK_RATIO) {}

  // The partner may lie on either side: the lines are stored twice, the second time mirrored.
  const Definition& GetPeakRatioDefinition() const { return m_definition; }
  void SetPeakRatioDefinition(const Definition& definition);

  // Whether the partner must have the very charge that the line of the definition names, as it must
  // by default. With charge 0 in that line, it must have that of the candidate or an unknown one.
  E_CHARGECONSIDERATION GetChargeConsideration() const { return m_chargeConsideration; }
  void SetChargeConsideration(E_CHARGECONSIDERATION mode) { m_chargeConsideration = mode; }
  // Which of a pair become precursors; both by default. With one place left, the partner is
  // dropped.
  E_PAIRSELECTION GetPairSelection() const { return m_pairSelection; }
  void SetPairSelection(E_PAIRSELECTION selection) { m_pairSelection = selection; }
  // The partner must also be stronger than the lines up to 1 m/z outside its range. Off by default.
  bool GetInsistOnLargestPeak() const { return m_insistOnLargestPeak; }
  void SetInsistOnLargestPeak(bool insist) { m_insistOnLargestPeak = insist; }
  // How alike the two isotope patterns must be, from 0 to 1; 0 by default.
  T GetCrossCorrelationLimit() const { return m_correlationLimit; }
  void SetCrossCorrelationLimit(T limit) { m_correlationLimit = limit; }

 private:
  Definition m_definition;
  E_CHARGECONSIDERATION m_chargeConsideration = CONSIDER_CHARGE;
  E_PAIRSELECTION m_pairSelection = BOTH;
  bool m_insistOnLargestPeak = false;
  T m_correlationLimit = 0;
};

}  // namespace ZELM::QTX
