#pragma once

#include <string>
#include <utility>
#include <vector>

#include "qtx/foundation/IRequest.h"
#include "qtx/foundation/WidthDefinition.h"
#include "qtx/isotopepatterns/Deconvolution.h"
#include "qtx/isotopepatterns/IsotopePatternsContainer.h"
#include "qtx/isotopepatterns/internal/ChargeCarrier.h"
#include "qtx/kirn/internal/OwnPerioTab.h"
#include "qtx/peakfinding/BaseFinderParameter.h"

namespace ZELM::QTX {

template <class TMass, class TIntensity>
class CDeisotoping;

// Settings of the deisotoping finder, CFinderBase::KIRN2_FINDER or CKIRN2Imp. Of the base class it
// needs the calibrator, and reads the mass range, the signal-to-noise threshold, the minimum
// intensity and the number of peaks. A bare peak list needs no calibration: a calibrator of
// CLinearCalibrationConstants(0.0, 1.0) serves, with a charge limit, which is 1 otherwise.
//
// It stops after 1000 patterns unless Set_MaxNumberOfPeaks allows more: a result of just that size
// has lost the weaker ones. The signal-to-noise threshold is 3; profiles of proteins want 6.
//
// Of ICR profiles it leaves out what may be side peaks of stronger ones. In crowded mixtures that
// costs up to a fifth of the clear ions, and more where a peak has fewer than two data points. Find
// the peaks with CFinderBase::SUM_PEAK_FINDER there, and give CKIRN2Imp their list.
//
// Molecules with sulfur, chlorine or bromine may come back more than once: their heavy isotopes lie
// nearer than the model has them, and make patterns of their own, 1.996 to 1.999 Da apart. In
// crowded mixtures compounds may also be that far apart, as one with SH2 in the place of O2 is.
//
// Isotopes have to be resolved. Heavy proteins whose isotopes are not give nothing here; find their
// charge states with CFinderBase::SUM_PEAK_FINDER. CDeconvolution gathers them if their neutral
// masses agree within 0.5 Da, which those of native proteins over some 50 kDa rarely do.
class CKirn2Parameter : public internal::ParameterKind<CKirn2Parameter, CBaseFinderParameter,
                                                       CParameter::KIRN2_PARAMETER> {
 public:
  // How peaks are picked and how precise their m/z are taken to be.
  enum SUPPORTED_INSTRUMENTS : int {
    INSTRUMENT_GENERIC = 0,  // peak lists of a precision that has to be set
    INSTRUMENT_FTMS = 1,     // ion cyclotron resonance, and peak lists of orbital traps
    INSTRUMENT_TOF = 2
  };

  static constexpr double kDefaultChargeCarrierMass = internal::kProtonMass;
  static constexpr double kDefaultThreshSN = 3.0;
  static constexpr int kHighestChargeLimit = 266;
  static constexpr double kIonTrapNoise = 100.0, kIonTrapIsoDistLevel = 0.05;

  CKirn2Parameter() { m_perioTab.Set(nullptr); }
  CKirn2Parameter(const CKirn2Parameter&) = default;
  CKirn2Parameter& operator=(const CKirn2Parameter&) = default;
  CBaseFinderParameter& operator=(const CBaseFinderParameter& other) override;

  void Copy_Calibrator(const CCalibrator* calibrator);  // as Set_Calibrator; null does nothing

  // Fills in what is unset, mostly as the finder of CKirnParameter does; the finder calls it on its
  // copy. False without a calibrator that has a calibration.
  bool Set_Defaults();

  // The highest charge that is tried, from 1 to 266; unset, it follows from the kind of spectrum,
  // and that from the calibrator: 20 for ICR, 4 for ion traps and temperature-compensated times of
  // flight, 2 for other times of flight. A charge beyond the limit is not left out, but taken for
  // others: with a limit of 2, a threefold ion becomes three single ones. The mass in daltons of
  // the charge carrier, by default that of a proton, is negative for negative ions.
  void Set_KindOfSpectrum(ENUM_SPECTRUMTYPE kind) { m_own.kindOfSpectrum.Set(kind); }
  bool Get_KindOfSpectrum(ENUM_SPECTRUMTYPE& kind) const { return m_own.kindOfSpectrum.Get(kind); }
  void Set_ChargeLimit(int charge) { m_own.chargeLimit.Set(charge); }
  bool Get_ChargeLimit(int& charge) const { return m_own.chargeLimit.Get(charge); }
  void Set_ChargeCarrierMass(double mass) { m_own.chargeCarrierMass.Set(mass); }
  bool Get_ChargeCarrierMass(double& mass) const { return m_own.chargeCarrierMass.Get(mass); }

  // For calibrators other than those of time-of-flight and ICR instruments: the instrument to
  // assume. Without one the finder takes peak lists only, and has to be told how precise their m/z
  // are.
  void Set_InstrumentType(SUPPORTED_INSTRUMENTS instrument) {
    m_own.instrumentType.Set(instrument);
  }
  bool Get_InstrumentType(SUPPORTED_INSTRUMENTS& instrument) const {
    return m_own.instrumentType.Get(instrument);
  }
  // The standard deviation of an m/z within the list, often 1 ppm or less in Fourier transform and
  // a few in times of flight. Ten times as much costs some ions in crowded spectra, and makes
  // others of noise. Keep it well below the isotope distance at the charge limit, as small ions are
  // lost otherwise.
  void Set_MassPrecision(WidthDefinition<double> precision) { m_own.massPrecision.Set(precision); }
  bool Get_MassPrecision(WidthDefinition<double>& precision) const {
    return m_own.massPrecision.Get(precision);
  }

  // The reliability, from 0 to 1, that a pattern has to exceed; 0 unless set. A threshold of 0.1
  // removes most false patterns beside strong ones and in crowded mixtures, and with them weak true
  // ones.
  void Set_QFThreshold(double reliability) { m_own.qfThreshold.Set(reliability); }
  bool Get_QFThreshold(double& reliability) const { return m_own.qfThreshold.Get(reliability); }

  // Whether endless rows of peaks are taken for chemical noise, as they are by default; and whether
  // an ICR spectrum is one over neutral masses, whose noise is estimated differently. By default it
  // is not.
  void Set_DoChemicalDenoising(bool use) { m_own.doChemicalDenoising.Set(use); }
  bool Get_DoChemicalDenoising(bool& use) const { return m_own.doChemicalDenoising.Get(use); }
  void Set_IsADeconvolutedSpectrum(bool is) { m_own.isADeconvolutedSpectrum.Set(is); }
  bool Get_IsADeconvolutedSpectrum(bool& is) const { return m_own.isADeconvolutedSpectrum.Get(is); }

  // How the charge states of the compounds correct an ICR calibration; by default they do not.
  void Set_RecalibrationMode(CDeconvolution::E_RECALIBRATION mode) {
    m_own.recalibrationMode.Set(mode);
  }
  bool Get_RecalibrationMode(CDeconvolution::E_RECALIBRATION& mode) const {
    return m_own.recalibrationMode.Get(mode);
  }

  // Where the theoretical patterns are kept, which otherwise each finder computes for itself; see
  // CIsotopePatternsContainerSingleton. They are those of peptides. With them oligonucleotides come
  // back 1 Da off from 4000 Da on, and glycans from 6000 Da on. A container that was filled for
  // another building block before holds the patterns of both for the finder to choose from:
  //
  //   boost::shared_ptr<IIsotopePatternsContainer> container(new CIsotopePatternsContainer);
  //   boost::shared_ptr<IIsotopePatternsContainer::Patterns> patterns;
  //   std::vector<std::string> nucleotide = {"C 9.75 H 12.25 N 3.75 O 6 P"};
  //   CBuildingBlockIsotopePatternGenerator<double, double>().Setup_IsotopePatterns_Basic(
  //       &container, true, patterns, nullptr, nucleotide);
  //   settings.Set_IsotopePatternsContainer(&container);
  //
  // The container and its pointer outlive every finder that was given this parameter.
  void Set_IsotopePatternsContainer(boost::shared_ptr<IIsotopePatternsContainer>* container) {
    m_own.container.Set(container);
  }
  bool Get_IsotopePatternsContainer(
      boost::shared_ptr<IIsotopePatternsContainer>*& container) const {
    return m_own.container.Get(container);
  }
  // Is asked after every segment of the spectrum whether the user has given up; none by default. It
  // outlives the finders, too.
  void Set_IRequest(IRequest* request) { m_own.request.Set(request); }
  bool Get_IRequest(IRequest** request) const {
    return request != nullptr && m_own.request.Get(*request);
  }

  // These are kept, so that hosts can treat this finder like that of CKirnParameter, and have no
  // effect.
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
  void Set_BuildingBlockStrings(std::vector<std::string> formulas) {
    m_own.buildingBlockStrings.Set(std::move(formulas));
  }
  bool Get_BuildingBlockStrings(std::vector<std::string>& formulas) const {
    return m_own.buildingBlockStrings.Get(formulas);
  }
  void Set_IsoDistLevel(double level) { m_own.isoDistLevel.Set(level); }
  bool Get_IsoDistLevel(double& level) const { return m_own.isoDistLevel.Get(level); }
  void Set_ChargeThreshold(int charge) { m_own.chargeThreshold.Set(charge); }
  bool Get_ChargeThreshold(int& charge) const { return m_own.chargeThreshold.Get(charge); }
  void Set_ExclusionMassRanges(std::vector<double> limits) {
    m_own.exclusionMassRanges.Set(std::move(limits));
  }
  bool Get_ExclusionMassRanges(std::vector<double>& limits) const {
    return m_own.exclusionMassRanges.Get(limits);
  }
  void Set_ICATMassDifferences(std::vector<double> distances) {
    m_own.icatMassDifferences.Set(std::move(distances));
  }
  bool Get_ICATMassDifferences(std::vector<double>& distances) const {
    return m_own.icatMassDifferences.Get(distances);
  }
  void Set_WidthFragments(double width) { m_own.widthFragments.Set(width); }
  bool Get_WidthFragments(double& width) const { return m_own.widthFragments.Get(width); }
  void Set_RemoveFragments(bool use) { m_own.removeFragments.Set(use); }
  bool Get_RemoveFragments(bool& use) const { return m_own.removeFragments.Get(use); }
  void Set_UseEMGForTOF(bool use) { m_own.useEMGForTOF.Set(use); }
  bool Get_UseEMGForTOF(bool& use) const { return m_own.useEMGForTOF.Get(use); }
  void Set_DoProfilAnalysis(bool use) { m_own.doProfilAnalysis.Set(use); }
  bool Get_DoProfilAnalysis(bool& use) const { return m_own.doProfilAnalysis.Get(use); }
  void Set_DoDeconvolution(bool use) { m_own.doDeconvolution.Set(use); }
  bool Get_DoDeconvolution(bool& use) const { return m_own.doDeconvolution.Get(use); }

  // The elements; without a table those that are built in. Only the assignment from a
  // CKirn2Parameter shares the table, and that is how the finder takes it. A copy has a built-in
  // one.
  void Set_PerioTab(boost::shared_ptr<CPerioTab> table) { m_perioTab.Set(std::move(table)); }
  bool Get_PerioTab(boost::shared_ptr<CPerioTab>& table) const { return m_perioTab.Get(table); }

 protected:
  void InvalidateParameter() override;  // keeps the periodic table

 private:
  friend class CDeisotoping<double, double>;  // looks at the table without having it made

  void SetDefaultsOfFinder(bool isIonTrap);

  internal::OwnPerioTab m_perioTab;
  struct {
    internal::Setting<ENUM_SPECTRUMTYPE> kindOfSpectrum;
    internal::Setting<int> chargeLimit;
    internal::Setting<double> chargeCarrierMass;
    internal::Setting<SUPPORTED_INSTRUMENTS> instrumentType;
    internal::Setting<WidthDefinition<double>> massPrecision;
    internal::Setting<double> qfThreshold;
    internal::Setting<bool> doChemicalDenoising;
    internal::Setting<bool> isADeconvolutedSpectrum;
    internal::Setting<CDeconvolution::E_RECALIBRATION> recalibrationMode;
    internal::Setting<boost::shared_ptr<IIsotopePatternsContainer>*> container;
    internal::Setting<IRequest*> request;
    internal::Setting<std::vector<double>*> abInitioBaseline;
    internal::Setting<std::vector<double>*> averageDeviations;
    internal::Setting<std::vector<double>*> simPeaks;
    internal::Setting<bool> additionalVectorsIntoResults;
    internal::Setting<std::vector<std::string>> buildingBlockStrings;
    internal::Setting<double> isoDistLevel;
    internal::Setting<int> chargeThreshold;
    internal::Setting<std::vector<double>> exclusionMassRanges;
    internal::Setting<std::vector<double>> icatMassDifferences;
    internal::Setting<double> widthFragments;
    internal::Setting<bool> removeFragments;
    internal::Setting<bool> useEMGForTOF;
    internal::Setting<bool> doProfilAnalysis;
    internal::Setting<bool> doDeconvolution;
  } m_own;
};

}  // namespace ZELM::QTX
