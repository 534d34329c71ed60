#pragma once

#include <string>
#include <utility>
#include <vector>

#include "qtx/foundation/IRequest.h"
#include "qtx/kirn/internal/OwnPerioTab.h"
#include "qtx/peakfinding/BaseFinderParameter.h"

namespace ZELM::QTX {

// Settings of the finder that annotates isotope patterns (CFinderBase::KIRN_FINDER). It needs a
// calibrator; everything else has a default, which suits peptides.
//
//   #include "qtx/kirn/KirnResult.h"
//   #include "qtx/peakfinding/FinderBase.h"
//
//   CKirnParameter settings;
//   settings.Set_Calibrator(calibrator);
//   settings.Set_ChargeLimit(3);
//   int error;
//   CFinderBase finder(CFinderBase::KIRN_FINDER);
//   finder.SetParameter(settings, error);
//   finder.Detect(&masses, &intensities, error);
//   CKirnResult patterns;
//   finder.GetResult(patterns, error);
//
// The finder takes the strongest peak that is still unexplained, looks for the charge and the
// monoisotopic peak of its pattern, fits the pattern to the data, subtracts it, and goes on. It
// works between m/z 10 and 10000. Detect wants both vectors, with every point of the calibrator's
// axis, as the masses come from the calibrator. Where two points or more are missing between
// others, as in exports without zeros, it answers QTX_ARRAYSIZE; a stretch from the middle of the
// axis passes, with wrong masses. Afterwards the intensities lack their baseline and chemical
// noise. A setting that is NaN makes SetParameter and the searches answer KIRN_PARAMETERS_NOTSET.
//
// Which kind of spectrum suits:
//
//   singly charged ions of a time-of-flight instrument      SPECTRUM_TOF, the default there
//   several charges, resolved: digests, also of ICR         SPECTRUM_TOF_HIGH_CHARGES, the default
//                                                           of time of flight with a ChargeLimit
//                                                           above 2
//   ICR: singly charged ions, and series of charge states   SPECTRUM_ICR, the default there
//   ion traps, with charges up to 4                         SPECTRUM_ION_TRAP, the default there
//   broad peaks of linear instruments, and fragments        SPECTRUM_LINEAR, SPECTRUM_FRAGMENTS
//
// SPECTRUM_TOF_HIGH_CHARGES, SPECTRUM_ION_TRAP and SPECTRUM_ION_TRAP_VARIANT3 read the charge from
// the pattern itself. All others, SPECTRUM_ICR too, believe a charge above 1 only when the spectrum
// shows the molecule at a neighbouring charge as well, and else report its peaks as several singly
// charged patterns. A neighbour of higher charge counts only when it is the weaker one.
//
// SPECTRUM_LINEAR and SPECTRUM_FRAGMENTS fit no peak wider than 1 m/z, so areas of wider ones come
// out too small. Where points lie farther apart than that, rely on the masses alone: heights may
// come out many times too large.
//
// In an ion trap the least noise is that of single ions, unless Set_HalvornAnalyticalNoise or
// Set_HalvornElectronicNoise gives it. Where nothing tells of them it is 100 counts; in percent or
// scaled to 1 it follows from the lower half of the points, where no peaks are.
//
// A peak that is cut off at the limit of the detector, so that three points or more in a row have
// the highest intensity of the spectrum, is completed from its flanks, unless its top is half an
// m/z wide. Its height is an estimate.
//
// The kinds SPECTRUM_TOF and its variants fit peaks with a tail and report the mass of the maximum,
// which lies below the centroid; see Set_UseEMGForTOF.
class CKirnParameter : public internal::ParameterKind<CKirnParameter, CBaseFinderParameter,
                                                      CParameter::KIRN_PARAMETER> {
 public:
  static constexpr const char* kAveragine = "C 4.9384 N 1.3577 O 1.4773 S 0.0417 H 7.7583";
  static constexpr double kDefaultIsoDistLevel = 0.01;
  static constexpr double kDefaultChargeCarrierMass = 1.0078250321;
  static constexpr double kDefaultThreshSN = 3.0;
  static constexpr double kLeastThreshSN = 1.5;  // lower thresholds are raised to it
  static constexpr unsigned int kDefaultMaxNumberOfPeaks = 1000;
  static constexpr double kDefaultGoodnessThreshold = 0.01;
  static constexpr double kDefaultFlatnessBaseline = 0.5;
  static constexpr double kDefaultWidthFragments = 0.75;
  static constexpr double kDefaultICATPartnerThreshSN = 2.0;
  static constexpr double kDefaultIonTrapNoise = 100.0;

  CKirnParameter();
  CKirnParameter(const CKirnParameter&) = default;
  CKirnParameter& operator=(const CKirnParameter&) = default;
  CBaseFinderParameter& operator=(const CBaseFinderParameter& other) override;

  void Copy_Calibrator(const CCalibrator* calibrator);  // as Set_Calibrator; null does nothing

  // The kind of spectrum, which chooses the methods of all steps. By default it follows from the
  // type of the calibrator.
  void Set_KindOfSpectrum(ENUM_SPECTRUMTYPE kind) { m_own.kindOfSpectrum.Set(kind); }
  bool Get_KindOfSpectrum(ENUM_SPECTRUMTYPE& kind) const { return m_own.kindOfSpectrum.Get(kind); }

  // What the compounds are made of: the formula of the building block that is repeated to reach a
  // mass, by default the average amino acid, and a formula that is added once, by default none.
  // Isotope peaks below the level, as a share of the highest one, are left out of a pattern; 0.01
  // by default.
  void Set_BuildingBlockStrings(std::vector<std::string> formulas) {
    m_own.buildingBlockStrings.Set(std::move(formulas));
  }
  bool Get_BuildingBlockStrings(std::vector<std::string>& formulas) const {
    return m_own.buildingBlockStrings.Get(formulas);
  }
  void Set_IsoDistLevel(double level) { m_own.isoDistLevel.Set(level); }
  bool Get_IsoDistLevel(double& level) const { return m_own.isoDistLevel.Get(level); }

  // The highest charge that is tried, the highest that is reported, and the mass in daltons that
  // each charge adds, by default that of a hydrogen atom. The kinds that read the charge from the
  // pattern fit every charge up to the limit whose isotopes have a data point between them, so that
  // a high limit costs time.
  //
  // By default the limit is 20 for SPECTRUM_ICR, 4 for SPECTRUM_TOF_HIGH_CHARGES and
  // SPECTRUM_ION_TRAP, 1 for SPECTRUM_LINEAR and SPECTRUM_FRAGMENTS, and 2 for the others. All
  // charges up to it are reported, but with SPECTRUM_TOF and its variants single ones alone.
  void Set_ChargeLimit(int charge) { m_own.chargeLimit.Set(charge); }
  bool Get_ChargeLimit(int& charge) const { return m_own.chargeLimit.Get(charge); }
  void Set_ChargeThreshold(int charge) { m_own.chargeThreshold.Set(charge); }
  bool Get_ChargeThreshold(int& charge) const { return m_own.chargeThreshold.Get(charge); }
  void Set_ChargeCarrierMass(double mass) { m_own.chargeCarrierMass.Set(mass); }
  bool Get_ChargeCarrierMass(double& mass) const { return m_own.chargeCarrierMass.Get(mass); }

  // Patterns are dropped below this goodness, 0.01 by default, and inside these m/z ranges, given
  // as low, high, low, high and so on; by default there are none.
  void Set_GoodnessThreshold(double goodness) { m_own.goodnessThreshold.Set(goodness); }
  bool Get_GoodnessThreshold(double& goodness) const {
    return m_own.goodnessThreshold.Get(goodness);
  }
  void Set_ExclusionMassRanges(std::vector<double> limits) {
    m_own.exclusionMassRanges.Set(std::move(limits));
  }
  bool Get_ExclusionMassRanges(std::vector<double>& limits) const {
    return m_own.exclusionMassRanges.Get(limits);
  }

  // Time-of-flight spectra: whether chemical noise is taken out first, and whether peaks are fitted
  // with a tail. Both are on by default.
  void Set_DoChemicalDenoising(bool use) { m_own.doChemicalDenoising.Set(use); }
  bool Get_DoChemicalDenoising(bool& use) const { return m_own.doChemicalDenoising.Get(use); }
  void Set_UseEMGForTOF(bool use) { m_own.useEMGForTOF.Set(use); }
  bool Get_UseEMGForTOF(bool& use) const { return m_own.useEMGForTOF.Get(use); }

  // Peaks of this width in m/z or more, 0.75 by default, count as fragments from post-source decay,
  // and are removed by default; but not with SPECTRUM_TOF_VARIANT3, SPECTRUM_LINEAR, SPECTRUM_ICR
  // and ion traps.
  void Set_WidthFragments(double width) { m_own.widthFragments.Set(width); }
  bool Get_WidthFragments(double& width) const { return m_own.widthFragments.Get(width); }
  void Set_RemoveFragments(bool use) { m_own.removeFragments.Set(use); }
  bool Get_RemoveFragments(bool& use) const { return m_own.removeFragments.Get(use); }

  // In fragment spectra the distance between isotope peaks is measured; this is the largest that is
  // believed, in m/z. By default it is 1.4, and 1.3 with SPECTRUM_LINEAR.
  void Set_MaxIsotopeDistancePSDVAUL(double distance) {
    m_own.maxIsotopeDistancePSDVAUL.Set(distance);
  }
  bool Get_MaxIsotopeDistancePSDVAUL(double& distance) const {
    return m_own.maxIsotopeDistancePSDVAUL.Get(distance);
  }

  // The baseline is a running median, whose flatness from 0 to 1, by default 0.5, allows up to 50
  // segments; or a top-hat baseline; or the mean, which comes first. Both are off by default. The
  // finder replaces the range of data points by the whole spectrum, and does not read the median
  // level.
  void Set_FlatnessBaseline(double flatness) { m_own.flatnessBaseline.Set(flatness); }
  bool Get_FlatnessBaseline(double& flatness) const { return m_own.flatnessBaseline.Get(flatness); }
  void Set_MedianLevel(double level) { m_own.medianLevel.Set(level); }
  bool Get_MedianLevel(double& level) const { return m_own.medianLevel.Get(level); }
  void Set_FromBaseline(int index) { m_own.fromBaseline.Set(index); }
  bool Get_FromBaseline(int& index) const { return m_own.fromBaseline.Get(index); }
  void Set_ToBaseline(int index) { m_own.toBaseline.Set(index); }
  bool Get_ToBaseline(int& index) const { return m_own.toBaseline.Get(index); }
  void Set_UseTopHatBaseline(bool use) { m_own.useTopHatBaseline.Set(use); }
  bool Get_UseTopHatBaseline(bool& use) const { return m_own.useTopHatBaseline.Get(use); }
  void Set_UseMeanBaseline(bool use) { m_own.useMeanBaseline = use; }
  bool Get_UseMeanBaseline() const { return m_own.useMeanBaseline; }

  // Isotope-coded (ICAT) labels: the m/z distances of the labelled forms from the lightest one,
  // kept in ascending order. By default there are none. With every kind of spectrum, a pattern with
  // a stronger partner needs only the partner's signal-to-noise threshold, 2 by default.
  // SPECTRUM_TOF, SPECTRUM_LINEAR and SPECTRUM_FRAGMENTS also add partners that are too weak for
  // the search itself; SPECTRUM_ION_TRAP_VARIANT2 may add them even where there is only background.
  // With multiplexing, which is off by default, a family counts when so many of its members are
  // strong, by default one fewer than there are distances.
  void Set_ICATMassDifferences(std::vector<double> distances);
  bool Get_ICATMassDifferences(std::vector<double>& distances) const {
    return m_own.icatMassDifferences.Get(distances);
  }
  void Set_ICATPartnerThreshSN(double ratio) { m_own.icatPartnerThreshSN.Set(ratio); }
  bool Get_ICATPartnerThreshSN(double& ratio) const { return m_own.icatPartnerThreshSN.Get(ratio); }
  void Set_ICATMultiplex(bool use) { m_own.icatMultiplex.Set(use); }
  bool Get_ICATMultiplex(bool& use) const { return m_own.icatMultiplex.Get(use); }
  void Set_ICATMultiplexNStrongPeaks(unsigned int count) {
    m_own.icatMultiplexNStrongPeaks.Set(count);
  }
  bool Get_ICATMultiplexNStrongPeaks(unsigned int& count) const {
    return m_own.icatMultiplexNStrongPeaks.Get(count);
  }

  // Vectors of the host's that receive the baseline, the noise and the sum of the fitted patterns,
  // one value for each data point. They must outlive every finder that was given this parameter.
  // Unless all three are set, the result carries such vectors by default.
  void Set_AbInitioBaseline(std::vector<double>* values) { m_own.abInitioBaseline.Set(values); }
  bool Get_AbInitioBaseline(std::vector<double>*& values) const {
    return m_own.abInitioBaseline.Get(values);
  }
  void Set_AverageDeviations(std::vector<double>* values) { m_own.averageDeviations.Set(values); }
  bool Get_AverageDeviations(std::vector<double>*& values) const {
    return m_own.averageDeviations.Get(values);
  }
  void Set_SimPeaks(std::vector<double>* values) { m_own.simPeaks.Set(values); }
  bool Get_SimPeaks(std::vector<double>*& values) const { return m_own.simPeaks.Get(values); }
  void Set_AdditionalVectorsIntoResults(bool use) { m_own.additionalVectorsIntoResults.Set(use); }
  bool Get_AdditionalVectorsIntoResults(bool& use) const {
    return m_own.additionalVectorsIntoResults.Get(use);
  }

  // Asked after every candidate. When it stops the finder, the result holds what was found until
  // then.
  void Set_IRequest(IRequest* request) { m_own.request.Set(request); }
  bool Get_IRequest(IRequest*& request) const { return m_own.request.Get(request); }

  // The elements, from the start those that are built in. Only the assignment from a
  // CKirnParameter shares the table. Copies, among them that of the finder, have a built-in one,
  // and the assignment by way of the base class leaves the target its own.
  void Set_PerioTab(boost::shared_ptr<CPerioTab> table) { m_perioTab.Set(std::move(table)); }
  bool Get_PerioTab(boost::shared_ptr<CPerioTab>& table) const { return m_perioTab.Get(table); }

 protected:
  void InvalidateParameter() override;  // keeps the periodic table

 private:
  internal::OwnPerioTab m_perioTab;
  struct {
    internal::Setting<ENUM_SPECTRUMTYPE> kindOfSpectrum;
    internal::Setting<std::vector<std::string>> buildingBlockStrings;
    internal::Setting<double> isoDistLevel;
    internal::Setting<int> chargeLimit;
    internal::Setting<int> chargeThreshold;
    internal::Setting<double> chargeCarrierMass;
    internal::Setting<double> goodnessThreshold;
    internal::Setting<std::vector<double>> exclusionMassRanges;
    internal::Setting<bool> doChemicalDenoising;
    internal::Setting<bool> useEMGForTOF;
    internal::Setting<double> widthFragments;
    internal::Setting<bool> removeFragments;
    internal::Setting<double> maxIsotopeDistancePSDVAUL;
    internal::Setting<double> flatnessBaseline;
    internal::Setting<double> medianLevel;
    internal::Setting<int> fromBaseline;
    internal::Setting<int> toBaseline;
    internal::Setting<bool> useTopHatBaseline;
    internal::Setting<std::vector<double>> icatMassDifferences;
    internal::Setting<double> icatPartnerThreshSN;
    internal::Setting<bool> icatMultiplex;
    internal::Setting<unsigned int> icatMultiplexNStrongPeaks;
    internal::Setting<std::vector<double>*> abInitioBaseline;
    internal::Setting<std::vector<double>*> averageDeviations;
    internal::Setting<std::vector<double>*> simPeaks;
    internal::Setting<bool> additionalVectorsIntoResults;
    internal::Setting<IRequest*> request;
    bool useMeanBaseline = false;
  } m_own;
};

}  // namespace ZELM::QTX
