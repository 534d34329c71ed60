#pragma once

#include <vector>

#include "qtx/peakfinding/PeakRecord.h"

namespace ZELM::QTX {

// One isotope pattern of a spectrum. As a plain peak it stands at the monoisotopic m/z and is as
// high as the highest peak of the pattern; the values here tell the rest.
//
// A value X is known when its flag m_bX is set, and is 0 or empty otherwise. This holds for truth
// values too: TrustCharge is the verdict, m_bTrustCharge says that there is one. The setters write
// both.
//
// Peaks are fitted as Gaussians and, in time-of-flight spectra, once more as exponentially modified
// Gaussians (EMG), which have a tail. A name that ends in Gaussian or EMG belongs to that fit, the
// name without an ending holds the final value. Names that start with Var are standard deviations.
struct tagKirnFinderResult : tagPeakFinderResult {
  // The charge, and whether it can be relied on: not where isotopes are missing. Ion-trap spectra
  // also tell what a second, fuzzy choice among the charges came to.
  int Charge = 0;
  bool TrustCharge = false;
  int ChargeFuzzy = 0;
  bool TrustChargeFuzzy = false;

  // The standard deviation of the width.
  double VarWidth = 0.0;

  // The monoisotopic peak: its height, the data point at its position, and its m/z.
  double IntensityMIso = 0.0;
  double VarIntensityMIso = 0.0;
  double IntensityMIsoEMG = 0.0;
  double VarIntensityMIsoEMG = 0.0;
  int IndexIso = 0;
  int IndexIsoEMG = 0;
  double MassMIso = 0.0;
  double VarMassMIso = 0.0;
  double MassMIsoGaussian = 0.0;
  double VarMassMIsoGaussian = 0.0;
  double MassMIsoEMG = 0.0;
  double VarMassMIsoEMG = 0.0;

  // The mean m/z of the pattern, and how far an ion trap has moved its first peak against the
  // others.
  double MassCentroid = 0.0;
  double MzShift = 0.0;

  // The areas of the measured data and of the whole fitted pattern, over the m/z axis.
  double AreaData = 0.0;
  double AreaPattern = 0.0;
  double VarAP = 0.0;
  double AreaPatternEMG = 0.0;
  double VarAPEMG = 0.0;

  // The shape of the peaks in m/z: sigma is the standard deviation of the Gaussian, tau the length
  // of the tail.
  double Sigma = 0.0;
  double VarSigma = 0.0;
  double SigmaGaussian = 0.0;
  double VarSigmaGaussian = 0.0;
  double SigmaEMG = 0.0;
  double VarSigmaEMG = 0.0;
  double TauEMG = 0.0;
  double VarTauEMG = 0.0;

  // The signal-to-noise ratio of the first measured peak of the series, and the baseline under the
  // pattern.
  double ACSNRatio = 0.0;
  double BaselinePattern = 0.0;
  double VarBP = 0.0;

  // Mean squared residuals of the fits, and the noise that they are judged against.
  double Chi2 = 0.0;
  double Chi2EMG = 0.0;
  double Chi2r = 0.0;
  double AveAbsDev = 0.0;

  // The m/z divided by the width, and whether the peak is that of a fragment from post-source
  // decay.
  double Resolution = 0.0;
  bool IsPSD = false;

  // The window in which the pattern was fitted, as fractional indices and in m/z. The limited
  // window reaches 2.5 widths beyond the outer peaks.
  double StartIndexPattern = 0.0;
  double EndIndexPattern = 0.0;
  double StartMassPattern = 0.0;
  double EndMassPattern = 0.0;
  int LimitedStartIndexPattern = 0;
  int LimitedEndIndexPattern = 0;

  // The peaks of the pattern. The mass range is a width in m/z for the use of hosts.
  int NumPeaksPattern = 0;
  double Massrange = 0.0;
  std::vector<double> MassesPattern;
  std::vector<double> IntensitiesPattern;

  // The fitted curve and its m/z values, one for each data point of the window.
  std::vector<double> PatternProfile;
  std::vector<double> PatternMasses;

  // Isotope-labelled (ICAT) partners. The lists start with this pattern and go on with one entry
  // for each mass difference.
  bool HasLargerICATPartner = false;
  std::vector<double> IntensitiesICATPatterns;
  std::vector<double> AreasICATPatterns;

  // The stages by which the goodness was reached.
  std::vector<double> GoodnessAlt;

  // How far the monoisotopic m/z lies from the first peak that was fitted.
  double ShiftMonoIsoMass = 0.0;

  // From deisotoping: the compound that the peak belongs to, and the measured peaks that the
  // pattern explains.
  unsigned int DeconvolutionIndex = 0;
  std::vector<double> MassesAnalyzedPeaks;
  std::vector<double> IntensitiesAnalyzedPeaks;

  bool m_bCharge = false;
  bool m_bTrustCharge = false;
  bool m_bChargeFuzzy = false;
  bool m_bTrustChargeFuzzy = false;
  bool m_bVarWidth = false;
  bool m_bIntensityMIso = false;
  bool m_bVarIntensityMIso = false;
  bool m_bIntensityMIsoEMG = false;
  bool m_bVarIntensityMIsoEMG = false;
  bool m_bIndexIso = false;
  bool m_bIndexIsoEMG = false;
  bool m_bMassMIso = false;
  bool m_bVarMassMIso = false;
  bool m_bMassMIsoGaussian = false;
  bool m_bVarMassMIsoGaussian = false;
  bool m_bMassMIsoEMG = false;
  bool m_bVarMassMIsoEMG = false;
  bool m_bMassCentroid = false;
  bool m_bMzShift = false;
  bool m_bAreaData = false;
  bool m_bAreaPattern = false;
  bool m_bVarAP = false;
  bool m_bAreaPatternEMG = false;
  bool m_bVarAPEMG = false;
  bool m_bSigma = false;
  bool m_bVarSigma = false;
  bool m_bSigmaGaussian = false;
  bool m_bVarSigmaGaussian = false;
  bool m_bSigmaEMG = false;
  bool m_bVarSigmaEMG = false;
  bool m_bTauEMG = false;
  bool m_bVarTauEMG = false;
  bool m_bACSNRatio = false;
  bool m_bBaselinePattern = false;
  bool m_bVarBP = false;
  bool m_bChi2 = false;
  bool m_bChi2EMG = false;
  bool m_bChi2r = false;
  bool m_bAveAbsDev = false;
  bool m_bResolution = false;
  bool m_bIsPSD = false;
  bool m_bStartIndexPattern = false;
  bool m_bEndIndexPattern = false;
  bool m_bStartMassPattern = false;
  bool m_bEndMassPattern = false;
  bool m_bLimitedStartIndexPattern = false;
  bool m_bLimitedEndIndexPattern = false;
  bool m_bNumPeaksPattern = false;
  bool m_bMassrange = false;
  bool m_bMassesPattern = false;
  bool m_bIntensitiesPattern = false;
  bool m_bPatternProfile = false;
  bool m_bPatternMasses = false;
  bool m_bHasLargerICATPartner = false;
  bool m_bIntensitiesICATPatterns = false;
  bool m_bAreasICATPatterns = false;
  bool m_bGoodnessAlt = false;
  bool m_bShiftMonoIsoMass = false;
  bool m_bDeconvolutionIndex = false;
  bool m_bMassesAnalyzedPeaks = false;
  bool m_bIntensitiesAnalyzedPeaks = false;

  // Why the finder turned the candidate down, or 0. Invalidate() keeps it.
  int m_nErrorCode = 0;

  using tagPeakFinderResult::operator=;  // takes over the values of the plain peak alone

  void Set_Charge(int value) { Set(Charge, m_bCharge, value); }
  void Set_TrustCharge(bool value) { Set(TrustCharge, m_bTrustCharge, value); }
  void Set_ChargeFuzzy(int value) { Set(ChargeFuzzy, m_bChargeFuzzy, value); }
  void Set_TrustChargeFuzzy(bool value) { Set(TrustChargeFuzzy, m_bTrustChargeFuzzy, value); }
  void Set_VarWidth(double value) { Set(VarWidth, m_bVarWidth, value); }
  void Set_IntensityMIso(double value) { Set(IntensityMIso, m_bIntensityMIso, value); }
  void Set_VarIntensityMIso(double value) { Set(VarIntensityMIso, m_bVarIntensityMIso, value); }
  void Set_IntensityMIsoEMG(double value) { Set(IntensityMIsoEMG, m_bIntensityMIsoEMG, value); }
  void Set_VarIntensityMIsoEMG(double value) {
    Set(VarIntensityMIsoEMG, m_bVarIntensityMIsoEMG, value);
  }
  void Set_IndexIsoEMG(int value) { Set(IndexIsoEMG, m_bIndexIsoEMG, value); }
  void Set_MassMIso(double value) { Set(MassMIso, m_bMassMIso, value); }
  void Set_VarMassMIso(double value) { Set(VarMassMIso, m_bVarMassMIso, value); }
  void Set_MassMIsoGaussian(double value) { Set(MassMIsoGaussian, m_bMassMIsoGaussian, value); }
  void Set_VarMassMIsoGaussian(double value) {
    Set(VarMassMIsoGaussian, m_bVarMassMIsoGaussian, value);
  }
  void Set_MassMIsoEMG(double value) { Set(MassMIsoEMG, m_bMassMIsoEMG, value); }
  void Set_VarMassMIsoEMG(double value) { Set(VarMassMIsoEMG, m_bVarMassMIsoEMG, value); }
  void Set_MassCentroid(double value) { Set(MassCentroid, m_bMassCentroid, value); }
  void Set_MzShift(double value) { Set(MzShift, m_bMzShift, value); }
  void Set_AreaData(double value) { Set(AreaData, m_bAreaData, value); }
  void Set_VarAP(double value) { Set(VarAP, m_bVarAP, value); }
  void Set_AreaPatternEMG(double value) { Set(AreaPatternEMG, m_bAreaPatternEMG, value); }
  void Set_VarAPEMG(double value) { Set(VarAPEMG, m_bVarAPEMG, value); }
  void Set_Sigma(double value) { Set(Sigma, m_bSigma, value); }
  void Set_VarSigma(double value) { Set(VarSigma, m_bVarSigma, value); }
  void Set_SigmaGaussian(double value) { Set(SigmaGaussian, m_bSigmaGaussian, value); }
  void Set_VarSigmaGaussian(double value) { Set(VarSigmaGaussian, m_bVarSigmaGaussian, value); }
  void Set_SigmaEMG(double value) { Set(SigmaEMG, m_bSigmaEMG, value); }
  void Set_VarSigmaEMG(double value) { Set(VarSigmaEMG, m_bVarSigmaEMG, value); }
  void Set_TauEMG(double value) { Set(TauEMG, m_bTauEMG, value); }
  void Set_VarTauEMG(double value) { Set(VarTauEMG, m_bVarTauEMG, value); }
  void Set_ACSNRatio(double value) { Set(ACSNRatio, m_bACSNRatio, value); }
  void Set_VarBP(double value) { Set(VarBP, m_bVarBP, value); }
  void Set_Chi2(double value) { Set(Chi2, m_bChi2, value); }
  void Set_Chi2EMG(double value) { Set(Chi2EMG, m_bChi2EMG, value); }
  void Set_Chi2r(double value) { Set(Chi2r, m_bChi2r, value); }
  void Set_AveAbsDev(double value) { Set(AveAbsDev, m_bAveAbsDev, value); }
  void Set_Resolution(double value) { Set(Resolution, m_bResolution, value); }
  void Set_IsPSD(bool value) { Set(IsPSD, m_bIsPSD, value); }
  void Set_StartMassPattern(double value) { Set(StartMassPattern, m_bStartMassPattern, value); }
  void Set_EndMassPattern(double value) { Set(EndMassPattern, m_bEndMassPattern, value); }
  void Set_LimitedStartIndexPattern(int value) {
    Set(LimitedStartIndexPattern, m_bLimitedStartIndexPattern, value);
  }
  void Set_LimitedEndIndexPattern(int value) {
    Set(LimitedEndIndexPattern, m_bLimitedEndIndexPattern, value);
  }
  void Set_NumPeaksPattern(int value) { Set(NumPeaksPattern, m_bNumPeaksPattern, value); }
  void Set_Massrange(double value) { Set(Massrange, m_bMassrange, value); }
  void Set_MassesPattern(const std::vector<double>& values) {
    Set(MassesPattern, m_bMassesPattern, values);
  }
  void Set_IntensitiesPattern(const std::vector<double>& values) {
    Set(IntensitiesPattern, m_bIntensitiesPattern, values);
  }
  void Set_HasLargerICATPartner(bool value) {
    Set(HasLargerICATPartner, m_bHasLargerICATPartner, value);
  }
  void Set_IntensitiesICATPatterns(const std::vector<double>& values) {
    Set(IntensitiesICATPatterns, m_bIntensitiesICATPatterns, values);
  }
  void Set_AreasICATPatterns(const std::vector<double>& values) {
    Set(AreasICATPatterns, m_bAreasICATPatterns, values);
  }
  void Set_GoodnessAlt(const std::vector<double>& values) {
    Set(GoodnessAlt, m_bGoodnessAlt, values);
  }
  void Set_ShiftMonoIsoMass(double value) { Set(ShiftMonoIsoMass, m_bShiftMonoIsoMass, value); }
  void Set_DeconvolutionIndex(unsigned int value) {
    Set(DeconvolutionIndex, m_bDeconvolutionIndex, value);
  }
  void Set_MassesAnalyzedPeaks(const std::vector<double>& values) {
    Set(MassesAnalyzedPeaks, m_bMassesAnalyzedPeaks, values);
  }
  void Set_IntensitiesAnalyzedPeaks(const std::vector<double>& values) {
    Set(IntensitiesAnalyzedPeaks, m_bIntensitiesAnalyzedPeaks, values);
  }

  // These also set the value of the plain peak that means the same.
  void Set_IndexIso(int value);              // and Set_PeakIndex
  void Set_AreaPattern(double value);        // and Set_Area
  void Set_BaselinePattern(double value);    // and Set_Baseline
  void Set_StartIndexPattern(double value);  // and Set_StartIdx
  void Set_EndIndexPattern(double value);    // and Set_EndIdx

  void Invalidate() override;

  // Compares as the plain peak does, with the same tolerances. Charges, counts, truth values and
  // the monoisotopic indices must be equal. Of SigmaGaussian, VarAP, VarAPEMG, BaselinePattern,
  // Massrange, the limited window and DeconvolutionIndex only the flags are compared.
  using tagPeakFinderResult::CheckEquivalence;
  virtual bool CheckEquivalence(const tagKirnFinderResult& other, double absMass, double absIndex,
                                double absIntensity, double relMass, double relIndex,
                                double relIntensity, double relWidth, double relArea,
                                double relQuality) const;

  // The orders of patterns. Their area is AreaPattern, which also decides between equal goodness,
  // and their index is IndexIso. A record without the value is neither before nor after any other.
  using Order = bool(const tagKirnFinderResult& a, const tagKirnFinderResult& b);
  static Order cmp_MassDesc, cmp_MassAsc;
  static Order cmp_AreaDesc, cmp_AreaAsc;
  static Order cmp_IntensityDesc, cmp_IntensityAsc;
  static Order cmp_SNRatioDesc, cmp_SNRatioAsc;
  static Order cmp_GoodnessDesc, cmp_GoodnessAsc;
  static Order cmp_DoubleIndexDesc, cmp_DoubleIndexAsc;

 private:
  template <class T>
  static void Set(T& value, bool& isSet, const T& newValue) {
    value = newValue;
    isSet = true;
  }
};

}  // namespace ZELM::QTX
