#pragma once

#include <vector>

#include "qtx/foundation/Setting.h"

namespace ZELM::QTX {

// The kind of instrument that a spectrum comes from. The numbers 1 to 6 have defaults of their own.
enum E_INSTRUMENTMODE : int {};

// Settings of the noise estimators that work on histograms of the intensities. Baselines that run
// such an estimator on the corrected spectrum have these settings beside their own.
class CHistogramNoiseParameter {
 public:
  enum ENUM_HISTOGRAM_NOISE_MODE : int {
    NORMAL_MODE = 0,
    QUANTILE_MODE = 1,  // all segments are evaluated at common quantiles
  };

  CHistogramNoiseParameter() = default;
  CHistogramNoiseParameter(const CHistogramNoiseParameter&) = default;
  virtual ~CHistogramNoiseParameter() = default;

  // Takes over all settings. The noise part of a baseline parameter first unsets the whole object.
  CHistogramNoiseParameter& operator=(const CHistogramNoiseParameter& other);

  // Unsets everything.
  virtual void InvalidateParameter() { m_noise = {}; }

  // Keeps the instrument mode and gives the settings that are unset their default for it. There is
  // none for the last three groups below.
  bool Set_InstrumentMode(E_INSTRUMENTMODE mode);
  E_INSTRUMENTMODE Get_InstrumentMode() const { return m_noise.instrumentMode; }

  // The estimator: the first generation, the one for noise without peaks, or else the second.
  bool Set_UseOldHistogramNoise(bool use) { return m_noise.useOldHistogramNoise.Set(use); }
  bool Get_UseOldHistogramNoise(bool& use) const { return m_noise.useOldHistogramNoise.Get(use); }
  bool Set_PeaklessNoise(bool use) { return m_noise.peaklessNoise.Set(use); }
  bool Get_PeaklessNoise(bool& use) const { return m_noise.peaklessNoise.Get(use); }
  bool Set_PeaklessNoiseFactor(double factor) { return m_noise.peaklessFactor.Set(factor); }
  bool Get_PeaklessNoiseFactor(double& factor) const { return m_noise.peaklessFactor.Get(factor); }
  bool Set_PeaklessNoiseMinWidth(unsigned int points) {
    return m_noise.peaklessMinWidth.Set(points);
  }
  bool Get_PeaklessNoiseMinWidth(unsigned int& points) const {
    return m_noise.peaklessMinWidth.Get(points);
  }

  // The segments of the spectrum and their histograms.
  bool Set_MaxSegmentsForNoise(unsigned int count) { return m_noise.maxSegments.Set(count); }
  bool Get_MaxSegmentsForNoise(unsigned int& count) const { return m_noise.maxSegments.Get(count); }
  bool Set_LogScalingForNoise(bool use) { return m_noise.logScaling.Set(use); }
  bool Get_LogScalingForNoise(bool& use) const { return m_noise.logScaling.Get(use); }

  // The heights of maxima above their neighbouring minima in place of their intensities.
  bool Set_UseDiff(bool use) { return m_noise.useDiff.Set(use); }
  bool Get_UseDiff() const { return m_noise.useDiff.Value(); }

  // Which maxima count, and what happens to the noise of the segments before it becomes a function
  // of the mass.
  bool Set_MinimalNoise(double noise) { return m_noise.minimalNoise.Set(noise); }
  bool Get_MinimalNoise(double& noise) const { return m_noise.minimalNoise.Get(noise); }
  bool Set_UseDistanceBasedCleanup(bool use) { return m_noise.distanceBasedCleanup.Set(use); }
  bool Get_UseDistanceBasedCleanup() const { return m_noise.distanceBasedCleanup.Value(); }
  bool Set_LimitDynamic(bool use) { return m_noise.limitDynamic.Set(use); }
  bool Get_LimitDynamic() const { return m_noise.limitDynamic.Value(); }
  bool Set_MonotoneNoiseFct(bool use) { return m_noise.monotoneNoiseFct.Set(use); }
  bool Get_MonotoneNoiseFct() const { return m_noise.monotoneNoiseFct.Value(); }

  // The lowest noise of all segments for the whole spectrum.
  bool Set_NoiseFromSmallestSegment(bool use) { return m_noise.fromSmallestSegment.Set(use); }
  bool Get_NoiseFromSmallestSegment() const { return m_noise.fromSmallestSegment.Value(); }

  // The floor that chemical noise gives.
  bool Set_ChemicalNoise(const std::vector<double>& noise) {
    return m_noise.chemicalNoise.Set(noise);
  }
  bool Get_ChemicalNoise(std::vector<double>& noise) const {
    return m_noise.chemicalNoise.Get(noise);
  }

  bool Set_HistogramNoiseMode(ENUM_HISTOGRAM_NOISE_MODE mode) {
    return m_noise.histogramNoiseMode.Set(mode);
  }
  bool Get_HistogramNoiseMode(ENUM_HISTOGRAM_NOISE_MODE& mode) const {
    return m_noise.histogramNoiseMode.Get(mode);
  }
  bool Get_HistogramNoiseMode() const { return m_noise.histogramNoiseMode.Has(); }

 protected:
  void SetVariables(const CHistogramNoiseParameter& other) { m_noise = other.m_noise; }
  // Lets the switches that are unset hold what they held before.
  void HoldSwitchesOf(const CHistogramNoiseParameter& before);

 private:
  struct Noise {
    Setting<bool> useOldHistogramNoise;
    Setting<bool> peaklessNoise;
    Setting<double> peaklessFactor;
    Setting<unsigned int> peaklessMinWidth;
    Setting<unsigned int> maxSegments{20};
    Setting<bool> logScaling;
    Setting<bool> useDiff{true};
    Setting<double> minimalNoise;
    Setting<bool> distanceBasedCleanup{true};
    Setting<bool> limitDynamic;
    Setting<bool> monotoneNoiseFct;
    Setting<bool> fromSmallestSegment;
    Setting<std::vector<double>> chemicalNoise;
    Setting<ENUM_HISTOGRAM_NOISE_MODE> histogramNoiseMode;
    E_INSTRUMENTMODE instrumentMode{};
  };
  Noise m_noise;
};

}  // namespace ZELM::QTX
