#pragma once

#include <vector>

#include "qtx/foundation/internal/Setting.h"

namespace ZELM::QTX {

// The kind of instrument that a spectrum comes from. Any other number has the defaults of an
// unknown one.
enum E_INSTRUMENTMODE : int {
  INSTRUMENT_UNKNOWN = 0,
  INSTRUMENT_LINEAR_TOF = 1,  // profiles of proteins, with wide peaks
  INSTRUMENT_REFLECTOR_TOF = 2,
  INSTRUMENT_FRAGMENT_TOF = 3,     // post-source decay; the lowest masses are noisy
  INSTRUMENT_HIGH_CHARGE_TOF = 4,  // electrospray
  INSTRUMENT_ION_TRAP = 5,
  INSTRUMENT_ICR = 6,
};

// Settings of the noise estimators that work on histograms of the intensities. Baselines that run
// such an estimator on the corrected spectrum have these settings beside their own.
//
// The estimators see little noise in spectra that lie on their lowest value wherever there is no
// signal. There baselines measure what rises from that value, unless the caller asks for an
// estimator with Set_UseOldHistogramNoise(), Set_PeaklessNoise() or Set_UseDiff(). The minimal and
// the chemical noise hold in any case.
class CHistogramNoiseParameter {
 public:
  enum ENUM_HISTOGRAM_NOISE_MODE : int {
    NORMAL_MODE = 0,    // every segment of the spectrum is evaluated for itself
    QUANTILE_MODE = 1,  // all segments are evaluated at common quantiles
  };

  // What the estimators take for a setting that is unset.
  static constexpr bool kDefaultUseOldHistogramNoise = false;
  static constexpr bool kDefaultPeaklessNoise = false;
  static constexpr double kDefaultPeaklessNoiseFactor = 1.1;
  static constexpr unsigned int kDefaultPeaklessNoiseMinWidth = 10;
  static constexpr unsigned int kDefaultMaxSegmentsForNoise = 20;
  static constexpr bool kDefaultLogScalingForNoise = false;
  static constexpr double kDefaultMinimalNoise = 0.0;
  static constexpr auto kDefaultHistogramNoiseMode = NORMAL_MODE;

  CHistogramNoiseParameter() = default;
  CHistogramNoiseParameter(const CHistogramNoiseParameter&) = default;
  virtual ~CHistogramNoiseParameter() = default;

  // Takes over all settings. The noise part of a baseline parameter first unsets the whole object.
  CHistogramNoiseParameter& operator=(const CHistogramNoiseParameter& other);

  // Unsets everything.
  virtual void InvalidateParameter() { m_noise = {}; }

  // Keeps the instrument mode and gives the settings that are unset their default for it. Those
  // from Set_NoiseFromSmallestSegment() on have none.
  bool Set_InstrumentMode(E_INSTRUMENTMODE mode);
  E_INSTRUMENTMODE Get_InstrumentMode() const { return m_noise.instrumentMode; }

  // Which estimator runs: the first generation (CHistogramNoise), the one that removes the peaks
  // first (CHistogramNoiseV3), or with neither, as by default, the second generation
  // (CHistogramNoiseV2).
  bool Set_UseOldHistogramNoise(bool use) { return Choose(m_noise.useOldHistogramNoise, use); }
  bool Get_UseOldHistogramNoise(bool& use) const { return m_noise.useOldHistogramNoise.Get(use); }
  bool Set_PeaklessNoise(bool use) { return Choose(m_noise.peaklessNoise, use); }
  bool Get_PeaklessNoise(bool& use) const { return m_noise.peaklessNoise.Get(use); }
  // What counts as a peak to be removed: a flank goes on while each next point is smaller than this
  // factor (1.1 by default) times the one before. Peaks with fewer points than the minimum (10 by
  // default) stay.
  bool Set_PeaklessNoiseFactor(double factor) { return m_noise.peaklessFactor.Set(factor); }
  bool Get_PeaklessNoiseFactor(double& factor) const { return m_noise.peaklessFactor.Get(factor); }
  bool Set_PeaklessNoiseMinWidth(unsigned int points) {
    return m_noise.peaklessMinWidth.Set(points);
  }
  bool Get_PeaklessNoiseMinWidth(unsigned int& points) const {
    return m_noise.peaklessMinWidth.Get(points);
  }

  // Into how many segments the spectrum is divided at the most (20 by default), and whether the
  // logarithms of the intensities are compared (they are not by default).
  bool Set_MaxSegmentsForNoise(unsigned int count) { return m_noise.maxSegments.Set(count); }
  bool Get_MaxSegmentsForNoise(unsigned int& count) const { return m_noise.maxSegments.Get(count); }
  bool Set_LogScalingForNoise(bool use) { return m_noise.logScaling.Set(use); }
  bool Get_LogScalingForNoise(bool& use) const { return m_noise.logScaling.Get(use); }

  // Takes the heights of maxima above their neighbouring minima in place of their intensities. On
  // by default.
  bool Set_UseDiff(bool use) { return Choose(m_noise.useDiff, use); }
  bool Get_UseDiff() const { return m_noise.useDiff.Value(); }

  // The noise is nowhere below this, by default 0. The instrument mode makes it 1 where peaks are
  // narrow. That stands for one count, which is less in spectra that are in percent or scaled to 1.
  bool Set_MinimalNoise(double noise) {
    m_noise.isMinimumOneCount = false;
    return m_noise.minimalNoise.Set(noise);
  }
  bool Get_MinimalNoise(double& noise) const { return m_noise.minimalNoise.Get(noise); }
  bool IsMinimalNoiseOneCount() const { return m_noise.isMinimumOneCount; }

  // Leaves out the maxima that have another one at the distance of isotopes. On by default.
  bool Set_UseDistanceBasedCleanup(bool use) { return m_noise.distanceBasedCleanup.Set(use); }
  bool Get_UseDistanceBasedCleanup() const { return m_noise.distanceBasedCleanup.Value(); }
  // Ties the noise to what a light smoothing takes away from the spectrum, scaled to the same mean:
  // where the noise is higher, it is lowered to that; where it is below a quarter of it, it is
  // raised, at most fourfold. Off by default.
  bool Set_LimitDynamic(bool use) { return m_noise.limitDynamic.Set(use); }
  bool Get_LimitDynamic() const { return m_noise.limitDynamic.Value(); }
  // Lowers the noise left of its largest value until it rises all the way there. Off by default.
  bool Set_MonotoneNoiseFct(bool use) { return m_noise.monotoneNoiseFct.Set(use); }
  bool Get_MonotoneNoiseFct() const { return m_noise.monotoneNoiseFct.Value(); }

  // The lowest noise of all segments for the whole spectrum. Off by default.
  bool Set_NoiseFromSmallestSegment(bool use) { return m_noise.fromSmallestSegment.Set(use); }
  bool Get_NoiseFromSmallestSegment() const { return m_noise.fromSmallestSegment.Value(); }

  // A floor under the noise, for the chemical noise of low masses. Four numbers: 0, a level, and
  // two masses. The floor is the level up to the first mass, nothing from the second on, and a line
  // between. Anything else means no floor, which is the default.
  bool Set_ChemicalNoise(const std::vector<double>& noise) {
    return m_noise.chemicalNoise.Set(noise);
  }
  bool Get_ChemicalNoise(std::vector<double>& noise) const {
    return m_noise.chemicalNoise.Get(noise);
  }

  // NORMAL_MODE by default.
  bool Set_HistogramNoiseMode(ENUM_HISTOGRAM_NOISE_MODE mode) {
    return m_noise.histogramNoiseMode.Set(mode);
  }
  bool Get_HistogramNoiseMode(ENUM_HISTOGRAM_NOISE_MODE& mode) const {
    return m_noise.histogramNoiseMode.Get(mode);
  }
  bool Get_HistogramNoiseMode() const { return m_noise.histogramNoiseMode.Has(); }

  // Whether the caller asks for an estimator; the defaults of an instrument don't.
  bool AsksForEstimator() const { return m_noise.asksForEstimator; }

 protected:
  void SetVariables(const CHistogramNoiseParameter& other) { m_noise = other.m_noise; }
  // Lets the switches that are unset hold what they held before.
  void HoldSwitchesOf(const CHistogramNoiseParameter& before);

 private:
  bool Choose(internal::Setting<bool>& setting, bool use) {
    m_noise.asksForEstimator = true;
    return setting.Set(use);
  }

  struct Noise {
    internal::Setting<bool> useOldHistogramNoise;
    internal::Setting<bool> peaklessNoise;
    internal::Setting<double> peaklessFactor;
    internal::Setting<unsigned int> peaklessMinWidth;
    internal::Setting<unsigned int> maxSegments{kDefaultMaxSegmentsForNoise};
    internal::Setting<bool> logScaling;
    internal::Setting<bool> useDiff{true};
    internal::Setting<double> minimalNoise;
    internal::Setting<bool> distanceBasedCleanup{true};
    internal::Setting<bool> limitDynamic;
    internal::Setting<bool> monotoneNoiseFct;
    internal::Setting<bool> fromSmallestSegment;
    internal::Setting<std::vector<double>> chemicalNoise;
    internal::Setting<ENUM_HISTOGRAM_NOISE_MODE> histogramNoiseMode;
    E_INSTRUMENTMODE instrumentMode{};
    bool asksForEstimator = false, isMinimumOneCount = false;
  };
  Noise m_noise;
};

}  // namespace ZELM::QTX
