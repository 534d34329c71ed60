#pragma once

#include "qtx/filters/BaseFilterParameter.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/noise/HistogramNoiseParameter.h"

namespace ZELM::QTX {

// Settings that baselines share. Each baseline takes the class of its own alone, and replaces what
// is unset by its own defaults, which stand with each class below. Setters tell whether they stored
// the value unchanged; the clamping ones store the nearest value allowed.
class CBaseLineParameter : public internal::ParameterKind<CBaseLineParameter, CBaseFilterParameter,
                                                          CParameter::BASELINE_PARAMETER> {
 public:
  // For baselines that divide the spectrum into segments: it stands for 15 of them.
  static constexpr double kDefaultFlatness = 0.14;
  static constexpr bool kDefaultNoNoiseCalculation = false;

  using E_INSTRUMENTMODE = QTX::E_INSTRUMENTMODE;
  using ParameterKind::operator=;

  // How closely the baseline follows the spectrum, from 0 to 1; clamped. Baselines of segments have
  // 1 to 100 of them, 15 with the default of 0.14. With convex hulls it is the other way round:
  // they become stiffer, and the default is 0.8.
  virtual bool Set_Flatness(double flatness) {
    return m_own.flatness.SetClamped(flatness, 0.0, 1.0);
  }
  virtual bool Get_Flatness(double& flatness) const { return m_own.flatness.Get(flatness); }
  // The width of the segments in units of mass, from 0 on; clamped. When it is set, it counts in
  // place of the flatness.
  virtual bool Set_SegmentWidth(double width) { return m_own.segmentWidth.SetAtLeast(width, 0.0); }
  virtual bool Get_SegmentWidth(double& width) const { return m_own.segmentWidth.Get(width); }

  // Saves the time for the noise; read by the top hats alone. Off by default.
  virtual bool Set_NoNoiseCalculation(bool skip) { return m_own.noNoiseCalculation.Set(skip); }
  virtual bool Get_NoNoiseCalculation(bool& skip) const {
    return m_own.noNoiseCalculation.Get(skip);
  }

 private:
  struct {
    internal::Setting<double> flatness;
    internal::Setting<double> segmentWidth;
    internal::Setting<bool> noNoiseCalculation;
  } m_own;
};

// The running average that leaves out points outside two adaptive bands of noise. By default it
// forgets over 5000 points, or over a segment of the flatness when that is longer, and guesses
// where to start from the first part of the signal.
class CSlidingBaseLineParameter
    : public internal::ParameterKind<CSlidingBaseLineParameter, CBaseLineParameter,
                                     CParameter::SLIDING_BASELINE_PARAMETER> {
 public:
  static constexpr bool kDefaultNoiseToZero = false;
  static constexpr double kDefaultRelWidthLowerNoiseBand = 0.1;
  static constexpr double kDefaultRelWidthUpperNoiseBand = 0.6;

  using ParameterKind::operator=;

  // Points within the noise become 0. Off by default.
  void Set_NoiseToZero(bool use) { m_own.noiseToZero.Set(use); }
  bool Get_NoiseToZero(bool& use) const { return m_own.noiseToZero.Get(use); }
  // The points over which the average forgets, at least 5000 by default.
  void Set_AveragingWidth(double points) { m_own.averagingWidth.Set(points); }
  bool Get_AveragingWidth(double& points) const { return m_own.averagingWidth.Get(points); }

  // The average and the noise (one standard deviation) to start with. By default they are
  // estimated.
  void Set_GuessedAverage(double average) { m_own.guessedAverage.Set(average); }
  bool Get_GuessedAverage(double& average) const { return m_own.guessedAverage.Get(average); }
  void Set_GuessedNoise(double noise) { m_own.guessedNoise.Set(noise); }
  bool Get_GuessedNoise(double& noise) const { return m_own.guessedNoise.Get(noise); }

  // Kept for the caller; the filter reads neither.
  void Set_Average(double average) { m_own.average.Set(average); }
  bool Get_Average(double& average) const { return m_own.average.Get(average); }
  void Set_Noise(double noise) { m_own.noise.Set(noise); }
  bool Get_Noise(double& noise) const { return m_own.noise.Get(noise); }

  // The noise to start with is at least this. Without a limit by default.
  void Set_MinimalNoise(double noise) { m_own.minimalNoise.Set(noise); }
  bool Get_MinimalNoise(double& noise) const { return m_own.minimalNoise.Get(noise); }

  // How long the signal stays outside a band before the band widens, as a part of the averaging
  // width: 0.1 for the lower and 0.6 for the upper band by default.
  void Set_RelWidthLowerNoiseBand(double width) { m_own.relWidthLowerNoiseBand.Set(width); }
  bool Get_RelWidthLowerNoiseBand(double& width) const {
    return m_own.relWidthLowerNoiseBand.Get(width);
  }
  void Set_RelWidthUpperNoiseBand(double width) { m_own.relWidthUpperNoiseBand.Set(width); }
  bool Get_RelWidthUpperNoiseBand(double& width) const {
    return m_own.relWidthUpperNoiseBand.Get(width);
  }

 private:
  struct {
    internal::Setting<bool> noiseToZero;
    internal::Setting<double> averagingWidth;
    internal::Setting<double> guessedAverage;
    internal::Setting<double> guessedNoise;
    internal::Setting<double> average;
    internal::Setting<double> noise;
    internal::Setting<double> minimalNoise;
    internal::Setting<double> relWidthLowerNoiseBand;
    internal::Setting<double> relWidthUpperNoiseBand;
  } m_own;
};

// The polygon that touches the signal from below. The window in which it searches for the next
// corner is the whole signal at flatness 0, the default, and a hundredth of it at 1.
class CTangentialBaseLineParameter
    : public internal::ParameterKind<CTangentialBaseLineParameter, CBaseLineParameter,
                                     CParameter::TANGENTIAL_BASELINE_PARAMETER> {
 public:
  static constexpr double kDefaultFlatness = 0.0;

  using ParameterKind::operator=;
};

// The mean of the points within the noise. It takes a calibrator.
class CMeanBaselineParameter
    : public internal::ParameterKind<CMeanBaselineParameter, CBaseLineParameter,
                                     CParameter::MEAN_BASELINE_PARAMETER> {
 public:
  using ParameterKind::operator=;
};

// The median of each segment of the spectrum. The default is a flatness of 0.14, which makes 15
// segments, or fewer where they would have less than a thousand points. Unsetting the parameter
// leaves the settings of the histogram noise as they are.
class CMedianBaseLineParameter
    : public internal::ParameterKind<CMedianBaseLineParameter, CBaseLineParameter,
                                     CParameter::MEDIAN_BASELINE_PARAMETER,
                                     CHistogramNoiseParameter> {
 public:
  // How the noise is found. That of the differences is three standard deviations and takes
  // neighbouring points for independent: it is too small where the spectrum was smoothed. That of
  // the mean deviations is two, and several times too large in crowded spectra, as peaks count;
  // HISTOGRAM_NOISE, which reads the settings of CHistogramNoiseParameter, holds there, but is too
  // small for ion-trap scans in which most points are 0.
  enum ENUM_MEDIAN_BASELINE_NOISE_MODUS : int {
    LAGGED_DIFFERENCES = 0,             // between neighbouring points
    LAGGED_DIFFERENCES_BY_DENSITY = 1,  // with lags that follow the density of the points
    MEAN_DEVIATION = 2,
    LIMITED_MEAN_DEVIATION = 3,  // by the height of the baseline
    HISTOGRAM_NOISE = 4,
  };
  static constexpr auto kDefaultNoiseModus = LAGGED_DIFFERENCES;
  static constexpr double kDefaultMedianLevel = 0.5;

  using ParameterKind::operator=;
  CBaseFilterParameter& operator=(const CBaseFilterParameter& other) override;

  // LAGGED_DIFFERENCES by default.
  void Set_MedianBaseLineNoiseModus(ENUM_MEDIAN_BASELINE_NOISE_MODUS modus) {
    m_own.noiseModus.Set(modus);
  }
  bool Get_MedianBaseLineNoiseModus(ENUM_MEDIAN_BASELINE_NOISE_MODUS& modus) const {
    return m_own.noiseModus.Get(modus);
  }
  // The quantile that counts as the baseline, from 0 to 1; 0.5, the median, by default. Where wide
  // peaks crowd, as those of native proteins do, take 0.15, or their areas come out too small.
  void Set_MedianLevel(double level) { m_own.medianLevel.Set(level); }
  bool Get_MedianLevel(double& level) const { return m_own.medianLevel.Get(level); }
  // Replaces the segment width. The number of segments is m / width, where m is the mass in the
  // middle of the range.
  bool Set_OldSegmentWidth(double width) { return m_own.oldSegmentWidth.SetAtLeast(width, 0.0); }
  bool Get_OldSegmentWidth(double& width) const { return m_own.oldSegmentWidth.Get(width); }

 protected:
  void InvalidateParameter() override;

 private:
  struct {
    internal::Setting<ENUM_MEDIAN_BASELINE_NOISE_MODUS> noiseModus;
    internal::Setting<double> medianLevel;
    internal::Setting<double> oldSegmentWidth;
  } m_own;
};

// Straight lines between a few nodes, which are left of the spectrum after it was smoothed and
// halved over and over. The default is a flatness of 0.14, which makes 15 segments.
class CHierarchBaseLineParameter
    : public internal::ParameterKind<CHierarchBaseLineParameter, CBaseLineParameter,
                                     CParameter::HIERARCH_BASELINE_PARAMETER> {
 public:
  // What is smoothed and halved over a sequence of spectra.
  enum ENUM_HIERARCH_BASELINE_CALC_MODUS : int {
    INTENSITIES = 0,
    ROUGHNESS = 1,
    INTENSITIES_AND_ROUGHNESS = 2,
  };

  static constexpr double kDefaultNoiseFactor = 1.0;

  using ParameterKind::operator=;

  // Modes from 1 on. INTENSITIES is the default, and what an unset value means.
  bool Set_CalcMode(ENUM_HIERARCH_BASELINE_CALC_MODUS mode) {
    return m_own.calcMode.SetIf(mode >= 1, mode);
  }
  bool Get_CalcMode(ENUM_HIERARCH_BASELINE_CALC_MODUS& mode) const {
    return m_own.calcMode.Get(mode);
  }
  // The noise is multiplied by it; 1 by default.
  bool Set_NoiseFactor(double factor) { return m_own.noiseFactor.Set(factor); }
  bool Get_NoiseFactor(double& factor) const { return m_own.noiseFactor.Get(factor); }
  // Replaces the segment width. The number of segments is m / width, where m is the mass in the
  // middle of the range.
  bool Set_OldSegmentWidth(double width) { return m_own.oldSegmentWidth.SetAtLeast(width, 0.0); }
  bool Get_OldSegmentWidth(double& width) const { return m_own.oldSegmentWidth.Get(width); }

  // The host's interfaces, which must outlive the parameter and its copies. Null unsets them.
  bool Set_IRequest(IRequest* request) { return SetInterface(m_own.request, request); }
  bool Get_IRequest(IRequest** request) const { return m_own.request.Get(*request); }
  bool Set_IProgressEvent(IProgressEvent* progress) {
    return SetInterface(m_own.progress, progress);
  }
  bool Get_IProgressEvent(IProgressEvent** progress) const { return m_own.progress.Get(*progress); }

 private:
  template <class Interface>
  static bool SetInterface(internal::Setting<Interface*>& setting, Interface* host) {
    setting.Unset();
    return setting.SetIf(host != nullptr, host);
  }

  struct {
    internal::Setting<ENUM_HIERARCH_BASELINE_CALC_MODUS> calcMode;
    internal::Setting<double> noiseFactor{kDefaultNoiseFactor};
    internal::Setting<double> oldSegmentWidth;
    internal::Setting<IRequest*> request;
    internal::Setting<IProgressEvent*> progress;
  } m_own;
};

// The lower convex hull of the spectrum, first generation. It delivers no noise.
class CConvexHullBaseLineParameter
    : public internal::ParameterKind<CConvexHullBaseLineParameter, CBaseLineParameter,
                                     CParameter::CONVEX_HULL_BASELINE_PARAMETER> {
 public:
  static constexpr double kDefaultFlatness = 0.8;

  using ParameterKind::operator=;
};

namespace internal {

// What the later generations of the convex hull share. They have no segments.
class ConvexHullNodesParameter : public CBaseLineParameter {
 public:
  static constexpr double kDefaultFlatness = CConvexHullBaseLineParameter::kDefaultFlatness;
  static constexpr bool kDefaultPositiveValuesOnly = true;
  static constexpr double kDefaultLowerDistanceLimit = 10.0;

  using CBaseLineParameter::operator=;

  // Negative intensities become 0. On by default.
  bool Set_PositiveValuesOnly(bool use) { return m_nodes.positiveValuesOnly.Set(use); }
  bool Get_PositiveValuesOnly(bool& use) const { return m_nodes.positiveValuesOnly.Get(use); }
  // The least distance of the nodes, in units of mass; 10 by default.
  bool Set_LowerDistanceLimit(double distance) { return m_nodes.lowerDistanceLimit.Set(distance); }
  bool Get_LowerDistanceLimit(double& distance) const {
    return m_nodes.lowerDistanceLimit.Get(distance);
  }

 private:
  bool Set_SegmentWidth(double) override { return false; }
  bool Get_SegmentWidth(double&) const override { return false; }

  struct {
    Setting<bool> positiveValuesOnly{kDefaultPositiveValuesOnly};
    Setting<double> lowerDistanceLimit{kDefaultLowerDistanceLimit};
  } m_nodes;
};

}  // namespace internal

// The second generation, whose flatness is the default. Its noise comes from histograms of
// segments.
class CConvexHullV2BaseLineParameter
    : public internal::ParameterKind<CConvexHullV2BaseLineParameter,
                                     internal::ConvexHullNodesParameter,
                                     CParameter::CONVEX_HULL_V2_BASELINE_PARAMETER> {
 public:
  static constexpr bool kDefaultLogScalingForNoise = false;
  static constexpr unsigned int kDefaultMaxSegmentsForNoise = 100;

  using ParameterKind::operator=;

  // Whether the noise compares the logarithms of the intensities, and in how many segments it is
  // estimated at the most. By default it does not, and they are 100.
  bool Set_LogScalingForNoise(bool use) { return m_own.logScalingForNoise.Set(use); }
  bool Get_LogScalingForNoise(bool& use) const { return m_own.logScalingForNoise.Get(use); }
  bool Set_MaxSegmentsForNoise(unsigned int count) { return m_own.maxSegmentsForNoise.Set(count); }
  bool Get_MaxSegmentsForNoise(unsigned int& count) const {
    return m_own.maxSegmentsForNoise.Get(count);
  }

 private:
  bool Set_Flatness(double) override { return false; }
  bool Get_Flatness(double&) const override { return false; }

  struct {
    internal::Setting<bool> logScalingForNoise;
    internal::Setting<unsigned int> maxSegmentsForNoise{kDefaultMaxSegmentsForNoise};
  } m_own;
};

// The third generation, whose flatness is set from the start.
class CConvexHullV3BaseLineParameter
    : public internal::ParameterKind<
          CConvexHullV3BaseLineParameter, internal::ConvexHullNodesParameter,
          CParameter::CONVEX_HULL_V3_BASELINE_PARAMETER, CHistogramNoiseParameter> {
 public:
  using ParameterKind::operator=;
  CConvexHullV3BaseLineParameter() { Set_Flatness(kDefaultFlatness); }
};

// The morphological opening of the spectrum, in which peaks disappear. Its width follows the mass:
// there is neither flatness nor segment width.
class CTopHatBaseLineParameter
    : public internal::ParameterKind<CTopHatBaseLineParameter, CBaseLineParameter,
                                     CParameter::TOP_HAT_BASELINE_PARAMETER,
                                     CHistogramNoiseParameter> {
 public:
  static constexpr bool kDefaultPositiveValuesOnly = true;
  static constexpr bool kDefaultPrefiltering = true;
  static constexpr bool kDefaultSubtractMedian = false;
  static constexpr double kDefaultMinimalRelativeWidth = 0.0;
  // What Set_InstrumentMode() gives the wide peaks of INSTRUMENT_LINEAR_TOF.
  static constexpr double kLinearTOFMinimalRelativeWidth = 0.1;

  using ParameterKind::InvalidateParameter;
  using ParameterKind::operator=;
  CTopHatBaseLineParameter() { m_own.prefiltering.Set(kDefaultPrefiltering); }

  // Gives the settings that are unset, those of the noise included, their default for the
  // instrument.
  bool Set_InstrumentMode(E_INSTRUMENTMODE mode);

  // Negative intensities become 0, also while this is unset.
  bool Set_PositiveValuesOnly(bool use) { return m_own.positiveValuesOnly.Set(use); }
  bool Get_PositiveValuesOnly(bool& use) const { return m_own.positiveValuesOnly.Get(use); }
  // Smoothes the spectrum by a running quartile first. On by default; TOP_HAT_BASELINE does so in
  // any case.
  bool Set_Prefiltering(bool use) { return m_own.prefiltering.Set(use); }
  bool Get_Prefiltering(bool& use) const { return m_own.prefiltering.Get(use); }
  // Takes the median of what is left off as well. Magnitude spectra need it, such as those of ICR
  // instruments, whose noise is nowhere near 0. Off by default.
  bool Set_SubtractMedian(bool use) { return m_own.subtractMedian.Set(use); }
  bool Get_SubtractMedian(bool& use) const { return m_own.subtractMedian.Get(use); }
  // The least width of the opening, as a part of the mass; 0 by default. The value is given out
  // even while unset.
  bool Set_MinimalRelativeWidthStructuringElement(double width) {
    return m_own.minimalRelativeWidth.Set(width);
  }
  bool Get_MinimalRelativeWidthStructuringElement(double& width) const {
    width = m_own.minimalRelativeWidth.Value();
    return m_own.minimalRelativeWidth.Has();
  }
  // Takes the noise around a running mean, unless the old histogram noise is asked for. On by
  // default; without it the noise comes from the histograms that the settings of
  // CHistogramNoiseParameter describe.
  void Set_UseVarianceNoise(bool use) { m_own.useVarianceNoise = use; }
  bool Get_UseVarianceNoise() const { return m_own.useVarianceNoise; }

 private:
  bool Set_Flatness(double) override { return false; }
  bool Get_Flatness(double&) const override { return false; }
  bool Set_SegmentWidth(double) override { return false; }
  bool Get_SegmentWidth(double&) const override { return false; }

  struct {
    internal::Setting<bool> positiveValuesOnly;
    internal::Setting<bool> prefiltering;
    internal::Setting<bool> subtractMedian;
    internal::Setting<double> minimalRelativeWidth;
    bool useVarianceNoise = true;
  } m_own;
};

// The noise level of ion trap spectra, from a histogram of a derivative.
class CHalvornHistBaseLineParameter
    : public internal::ParameterKind<CHalvornHistBaseLineParameter, CBaseLineParameter,
                                     CParameter::HALVORN_HIST_BASELINE_PARAMETER> {
 public:
  static constexpr int kDefaultCurrentDerivative = 0;
  static constexpr int kDefaultDerivative = 2;
  static constexpr int kDefaultSmoothingWidth = 1;

  using ParameterKind::operator=;

  // Which derivative the signal is already, and which one the histogram takes; 0 and 2 by default.
  // Negative orders become 0.
  bool Set_CurrentDerivative(int order) { return m_own.currentDerivative.SetAtLeast(order, 0); }
  bool Get_CurrentDerivative(int& order) const { return m_own.currentDerivative.Get(order); }
  bool Set_Derivative(int order) { return m_own.derivative.SetAtLeast(order, 0); }
  bool Get_Derivative(int& order) const { return m_own.derivative.Get(order); }
  // Every derivative is taken over 2 * width + 1 points; the width is 1 by default.
  void Set_SmoothingWidth(int width) { m_own.smoothingWidth.Set(width); }
  bool Get_SmoothingWidth(int& width) const { return m_own.smoothingWidth.Get(width); }

  // Floors of the noise, which the instrument gives. None by default.
  void Set_HalvornAnalyticalNoise(double noise) { m_own.analyticalNoise.Set(noise); }
  bool Get_HalvornAnalyticalNoise(double& noise) const { return m_own.analyticalNoise.Get(noise); }
  void Set_HalvornElectronicNoise(double noise) { m_own.electronicNoise.Set(noise); }
  bool Get_HalvornElectronicNoise(double& noise) const { return m_own.electronicNoise.Get(noise); }

  // Keeps the threshold between noise and peaks within two bins of the most frequent magnitude. On
  // by default.
  void Set_Maximal2HistogramBins(bool use) { m_own.maximal2HistogramBins = use; }
  bool Get_Maximal2HistogramBins() const { return m_own.maximal2HistogramBins; }

 private:
  struct {
    internal::Setting<int> currentDerivative;
    internal::Setting<int> derivative;
    internal::Setting<int> smoothingWidth;
    internal::Setting<double> analyticalNoise;
    internal::Setting<double> electronicNoise;
    bool maximal2HistogramBins = true;
  } m_own;
};

// The most frequent intensity of windows along the spectrum. The default is a flatness of 0.14,
// which makes 15 windows side by side.
class CLocalHistogramBaseLineParameter
    : public internal::ParameterKind<CLocalHistogramBaseLineParameter, CBaseLineParameter,
                                     CParameter::LOCAL_HISTOGRAM_BASELINE_PARAMETER> {
 public:
  static constexpr unsigned int kDefaultSmoothingWidth = 2;
  static constexpr unsigned int kDefaultNumberOfBins = 0;
  static constexpr unsigned int kLargestNumberOfBins = 10'000'000;
  static constexpr double kDefaultOverlap = 0.0;

  using ParameterKind::operator=;

  // The histogram of a window is smoothed over 2 * width + 1 bins; the width is 2 by default.
  void Set_SmoothingWidth(unsigned int width) { m_own.smoothingWidth.Set(width); }
  bool Get_SmoothingWidth(unsigned int& width) const { return m_own.smoothingWidth.Get(width); }
  // The bins of a histogram. With 0, the default, their number follows from the spread of the
  // intensities. The filter refuses more than kLargestNumberOfBins.
  void Set_NumberOfBins(unsigned int count) { m_own.numberOfBins.Set(count); }
  bool Get_NumberOfBins(unsigned int& count) const { return m_own.numberOfBins.Get(count); }
  // The part of a window that it shares with the next, between 0 and 1; none by default. Any other
  // value leaves the overlap as it was; the answer tells whether there is one.
  bool Set_Overlap(double overlap) {
    m_own.overlap.SetIf(overlap > 0.0 && overlap < 1.0, overlap);
    return m_own.overlap.Has();
  }
  bool Get_Overlap(double& overlap) const { return m_own.overlap.Get(overlap); }
  // On by default. Without it the spectrum stays as it is; baseline and noise are in the result.
  void Set_SubtractBaseline(bool use) { m_own.subtractBaseline = use; }
  bool Get_SubtractBaseline() const { return m_own.subtractBaseline; }

 private:
  struct {
    internal::Setting<unsigned int> smoothingWidth;
    internal::Setting<unsigned int> numberOfBins;
    internal::Setting<double> overlap;
    bool subtractBaseline = true;
  } m_own;
};

}  // namespace ZELM::QTX
