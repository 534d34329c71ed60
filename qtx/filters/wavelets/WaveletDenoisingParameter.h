#pragma once

#include "qtx/filters/SmoothingParameter.h"
#include "qtx/filters/wavelets/internal/WaveletSettings.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// Settings of WAVELET_DENOISING, which runs CWaveletTransform::Denoise. By default it drops the
// details of the two finest levels that lie below the mean noise. Positions that are not as many as
// the intensities are replaced by the calibrator's masses.
class CWaveletDenoisingVerbatimParameter
    : public internal::ParameterKind<CWaveletDenoisingVerbatimParameter, CSmoothingParameter,
                                     CParameter::WAVELET_DENOISING_VERBATIM_PARAMETER,
                                     internal::WaveletSettings> {
 public:
  using ParameterKind::operator=;
  using LocalNoise = CWaveletTransform::LOCAL_NOISE_ESTIMATION;

  static constexpr unsigned int kDefaultLevel = 2;
  static constexpr LocalNoise kDefaultLocalNoiseEstimation =
      CWaveletTransform::LOCAL_NOISE_BLOCK_MEAN;

  // By default the noise is the threshold. Any other way moves the one that Set_ThresholdingCalc
  // asks for, without which nothing is dropped.
  bool Set_LocalNoiseEstimation(LocalNoise local) { return m_own.localNoise.Set(local); }
  bool Get_LocalNoiseEstimation(LocalNoise& local) const { return m_own.localNoise.Get(local); }
  // The noise over the positions. Without it the filter subtracts the baseline of
  // CONVEX_HULL_V2_BASELINE and takes the noise that comes with that.
  bool Set_NoiseFunction(const CFunction& noise) { return m_own.noise.Set(noise); }
  bool Get_NoiseFunction(CFunction& noise) const { return m_own.noise.Get(noise); }

 private:
  struct {
    internal::Setting<LocalNoise> localNoise;
    internal::Setting<CFunction> noise;
  } m_own;
};

}  // namespace ZELM::QTX
