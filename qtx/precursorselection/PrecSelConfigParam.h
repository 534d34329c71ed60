#pragma once

#include "qtx/precursorselection/PrecSelRules.h"

namespace ZELM::QTX {

// What a host asks of one call of CPrecursorSelection::GetPrecursors(). Everything starts as 0, off
// or null, the number of precursors too.
template <class T>
class CPrecSelConfigParam {
 public:
  // How exactly the lines of an isotope pattern lie. With low resolution, as in an ion trap,
  // charges up to 4 are told apart; with high resolution up to 14. Other numbers mean low
  // resolution.
  //
  // Where the isotope peaks of a heavy ion fall off slowly, every second one looks like a series of
  // its own, and an even charge may come out halved: with low resolution the charge 4 from some
  // m/z 1350 on, with high resolution often the charges from 6 on. High resolution is also for
  // masses that scatter by less than 5 ppm. With 5 ppm it halves one charge 2 in ten, with 10 ppm
  // one in five, where low resolution is still right.
  enum E_INSTRUMENT : int {
    LOW_RESOLUTION = 0,
    LOW_RESOLUTION_VARIANT2 = 1,  // the same
    HIGH_RESOLUTION = 2,
    HIGH_RESOLUTION_VARIANT2 = 3,  // the same
  };

  E_INSTRUMENT GetInstrument() const { return m_instrument; }
  void SetInstrument(E_INSTRUMENT instrument) { m_instrument = instrument; }

  // How many precursors are wanted, and whether they come in ascending order of mass or as chosen.
  unsigned int GetPrecursorIonCount() const { return m_precursorIonCount; }
  void SetPrecursorIonCount(unsigned int count) { m_precursorIonCount = count; }
  bool GetMassSorting() const { return m_massSorting; }
  void SetMassSorting(bool sort) { m_massSorting = sort; }

  // Candidates are the lines above an intensity that also reach a percentage of the strongest one.
  T GetAbsThreshold() const { return m_absThreshold; }
  void SetAbsThreshold(T intensity) { m_absThreshold = intensity; }
  T GetRelThreshold() const { return m_relThreshold; }
  void SetRelThreshold(T percent) { m_relThreshold = percent; }

  // For fragment spectra: candidates lie below the m/z of the precursor times its charge. Charge 0
  // sets no limit. With isChargeReduced, the precursor is stored as it is with one charge less.
  void GetMZLimitFromPrecursor(CPrecSelMassListElement<T>& precursor) const {
    precursor = m_parent;
  }
  void SetMZLimitFromPrecursor(const CPrecSelMassListElement<T>& precursor, bool isChargeReduced) {
    m_parent = precursor;
    if (!isChargeReduced || m_parent.m_nCharge == 0 || --m_parent.m_nCharge == 0) return;
    const auto factor = static_cast<T>((m_parent.m_nCharge + 1.0) / m_parent.m_nCharge);
    m_parent.m_tMass *= factor;
    m_parent.m_tLowestMass *= factor;
  }

  // The lines of a candidate's group do not become candidates themselves. The group length counts
  // the peaks of its isotope pattern on either side, its own included, as far as the search
  // for the charge has followed it, which is often just to the next. A strict one is instead the
  // width in m/z of a window around it; charges are then found only when something needs them.
  unsigned int GetGroupLength() const { return m_groupLength; }
  void SetGroupLength(unsigned int length) { m_groupLength = length; }
  bool GetUseStrictGroupLength() const { return m_useStrictGroupLength; }
  void SetUseStrictGroupLength(bool use) { m_useStrictGroupLength = use; }
  bool GetAlwaysCalculateCharge() const { return m_alwaysCalculateCharge; }
  void SetAlwaysCalculateCharge(bool always) { m_alwaysCalculateCharge = always; }

  // The least intensity of a line from which the search for an isotope pattern goes on to the next:
  // 10, or 1 with high resolution. An efficiency correction of the instrument above 0.3 makes it
  // three times that factor, or once with high resolution.
  T GetEffCorrFactor() const { return m_effCorrFactor; }
  void SetEffCorrFactor(T factor) { m_effCorrFactor = factor; }

  // Charges that are never taken, and one that comes before all others.
  bool GetExclSingleChargedIons() const { return m_exclSingle; }
  void SetExclSingleChargedIons(bool exclude) { m_exclSingle = exclude; }
  bool GetExclUnknownAndSingleChargedIons() const { return m_exclUnknownAndSingle; }
  void SetExclUnknownAndSingleChargedIons(bool exclude) { m_exclUnknownAndSingle = exclude; }
  bool GetPreferDoubleChargedIons() const { return m_preferDouble; }
  void SetPreferDoubleChargedIons(bool prefer) { m_preferDouble = prefer; }

  // The dynamic exclusion: a mass that was selected in `count` calls in a row is held back for a
  // time, in the unit of the host's clock. A count of 0 excludes every mass after every call.
  bool GetUseDynamicExclusion() const { return m_useDynamicExclusion; }
  void SetUseDynamicExclusion(bool use) { m_useDynamicExclusion = use; }
  unsigned int GetActExclSpectraCount() const { return m_exclusionCount; }
  void SetActExclSpectraCount(unsigned int calls) { m_exclusionCount = calls; }
  unsigned int GetActExclTime() const { return m_exclusionTime; }
  void SetActExclTime(unsigned int duration) { m_exclusionTime = duration; }
  // Held-back candidates are taken after all when there is no other, unless the time is strict.
  // With the filling up they take all places that are left, strict or not.
  bool GetStrictActExclTime() const { return m_strictExclusionTime; }
  void SetStrictActExclTime(bool isStrict) { m_strictExclusionTime = isStrict; }
  bool GetFillUpPrecursorsFromDynExclusion() const { return m_fillUp; }
  void SetFillUpPrecursorsFromDynExclusion(bool fillUp) { m_fillUp = fillUp; }

  // The rules stay with the host, and copies of the settings point to the same ones. Null switches
  // a rule off.
  using NeutralLoss = CPrecSelNeutralLossConfigParam<T>;
  using PreferredCharges = CPreferredChargeRangeConfigParam<T>;
  using ChargeChain = CPrecSelChargeChainConfigParam<T>;
  using Adduct = CPrecSelAdductConfigParam<T>;
  using PeakRatio = CPrecSelPeakRatioConfigParam<T>;

  const NeutralLoss* GetNeutralLossConfigParam() const { return m_neutralLoss; }
  void SetNeutralLossConfigParam(const NeutralLoss* rule) { m_neutralLoss = rule; }
  const PreferredCharges* GetPreferredChargeRangeConfigParam() const { return m_preferredCharges; }
  void SetPreferredChargeRangeConfigParam(const PreferredCharges* rule) {
    m_preferredCharges = rule;
  }
  ChargeChain* GetChargeChainConfigParam() const { return m_chargeChain; }
  void SetChargeChainConfigParam(ChargeChain* rule) { m_chargeChain = rule; }
  const Adduct* GetAdductConfigParam() const { return m_adduct; }
  void SetAdductConfigParam(const Adduct* rule) { m_adduct = rule; }
  const PeakRatio* GetPeakRatioConfigParam() const { return m_peakRatio; }
  void SetPeakRatioConfigParam(const PeakRatio* rule) { m_peakRatio = rule; }

 private:
  E_INSTRUMENT m_instrument = LOW_RESOLUTION;
  bool m_useDynamicExclusion = false;
  unsigned int m_exclusionTime = 0;
  unsigned int m_exclusionCount = 0;
  bool m_strictExclusionTime = false;
  bool m_fillUp = false;
  bool m_exclUnknownAndSingle = false;
  bool m_exclSingle = false;
  bool m_preferDouble = false;
  bool m_useStrictGroupLength = false;
  bool m_alwaysCalculateCharge = false;
  unsigned int m_groupLength = 0;
  unsigned int m_precursorIonCount = 0;
  T m_absThreshold = 0;
  T m_relThreshold = 0;
  T m_effCorrFactor = 0;
  bool m_massSorting = false;
  CPrecSelMassListElement<T> m_parent;
  const NeutralLoss* m_neutralLoss = nullptr;
  const PreferredCharges* m_preferredCharges = nullptr;
  ChargeChain* m_chargeChain = nullptr;
  const Adduct* m_adduct = nullptr;
  const PeakRatio* m_peakRatio = nullptr;
};

}  // namespace ZELM::QTX
