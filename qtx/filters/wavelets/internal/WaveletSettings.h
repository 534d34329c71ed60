/*
 * Stores the wavelet settings that both filters share, together with the defaults for those that
 * were not set. The filters read the values through SettingOr, which pairs a getter with its
 * default. The level has no default here, so the parameter class that Choice reads has to bring
 * its own kDefaultLevel.
 */
#pragma once

#include "qtx/filters/wavelets/WaveletTransform.h"
#include "qtx/foundation/internal/Setting.h"

namespace ZELM::QTX::internal {

// What the parameters of both wavelet filters hold. Numbers outside the enumerations are refused
// when the filter runs.
class WaveletSettings {
 public:
  using FilterType = CWavelet::FILTERTYPES;
  using Extension = CWavelet::DATA_EXTENSION_MODE;
  using Mode = CWaveletTransform::THRESHOLDING_MODE;
  using Calc = CWaveletTransform::THRESHOLDING_CALC;

  static constexpr FilterType kDefaultFilterType = CWavelet::COIFLET_4;
  static constexpr Extension kDefaultDataExtensionMode = CWavelet::EXTEND_ZEROS;
  static constexpr Mode kDefaultThresholdingMode = CWaveletTransform::HARD_THRESHOLDING;
  static constexpr Calc kDefaultThresholdingCalc = CWaveletTransform::THRESHOLD_NONE;
  static constexpr double kDefaultThresholdingFactor = 1.0;

  // An undefined filter type ends denoising with WAVELIB_DENOISING_PARAMETER, before the noise is
  // sought; an undefined extension mode fails later, with WAVELIB_DENOISING_OTHER_PROBLEMS.
  bool Set_FilterType(FilterType type) { return m_wavelet.filterType.Set(type); }
  bool Get_FilterType(FilterType& type) const { return m_wavelet.filterType.Get(type); }
  bool Set_DataExtensionMode(Extension mode) { return m_wavelet.extension.Set(mode); }
  bool Get_DataExtensionMode(Extension& mode) const { return m_wavelet.extension.Get(mode); }
  // The depth of the transform; a filter takes no more levels than the padded signal has.
  bool Set_Level(unsigned int level) { return m_wavelet.level.Set(level); }
  bool Get_Level(unsigned int& level) const { return m_wavelet.level.Get(level); }

  bool Set_ThresholdingMode(Mode mode) { return m_wavelet.mode.Set(mode); }
  bool Get_ThresholdingMode(Mode& mode) const { return m_wavelet.mode.Get(mode); }
  bool Set_ThresholdingCalc(Calc calc) { return m_wavelet.calc.Set(calc); }
  bool Get_ThresholdingCalc(Calc& calc) const { return m_wavelet.calc.Get(calc); }
  bool Set_ThresholdingFactor(double factor) {
    // The condition is false for 0, for negative factors and also for NaN.
    return m_wavelet.factor.SetIf(factor > 0.0, factor);
  }
  bool Get_ThresholdingFactor(double& factor) const { return m_wavelet.factor.Get(factor); }

 protected:
  void SetVariables(const WaveletSettings& other) { m_wavelet = other.m_wavelet; }

 private:
  // One struct, so that SetVariables copies all settings with a single assignment, including one
  // that is added later.
  struct {
    Setting<FilterType> filterType;
    Setting<Extension> extension;
    Setting<unsigned int> level;
    Setting<Mode> mode;
    Setting<Calc> calc;
    Setting<double> factor;
  } m_wavelet;
};

}  // namespace ZELM::QTX::internal
