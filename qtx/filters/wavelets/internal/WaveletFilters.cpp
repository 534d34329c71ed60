/*
 * Runs the wavelet transform as a filter: one class removes noise from the intensities in place,
 * the other describes the coefficients as features. Both take `in` as positions and `out` as
 * intensities, and both first build a Choice, which turns the settings into a transform, an
 * extension mode and a depth. Denoising also needs the noise at the positions, which FindNoise
 * gets from the given function or from a baseline filter. Feature extraction fills m_result only
 * at its end, so a failed run leaves an empty result.
 */
#include "qtx/filters/wavelets/internal/WaveletFilters.h"

#include <algorithm>
#include <bit>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Signal = std::vector<double>;

// The transform that the settings ask for, on a signal of so many points.
struct Choice {
  // Takes at most as many levels as the signal can be halved once it is padded to a power of two:
  // 1000 points become 1024 = 2^10, so a level of 4000 turns into 10. Without points bit_ceil
  // gives 1, and thus no levels.
  template <class Settings>
  Choice(const Settings& settings, std::size_t points)
      : transform(SettingOr(settings, &Settings::Get_FilterType, Settings::kDefaultFilterType),
                  status),
        extension(SettingOr(settings, &Settings::Get_DataExtensionMode,
                            Settings::kDefaultDataExtensionMode)),
        levels(std::min<unsigned int>(
            SettingOr(settings, &Settings::Get_Level, Settings::kDefaultLevel),
            std::countr_zero(std::bit_ceil(points)))) {}

  // Must stay before transform: members are initialised in this order, and the constructor of
  // transform writes its outcome here.
  CWaveLibError::ERRORCODES status;
  CWaveletTransform transform;
  CWavelet::DATA_EXTENSION_MODE extension;
  int levels;
};

}  // namespace

int CWaveletDenoisingImp::FindNoise(Signal& x, Signal& y, Signal& noise) const {
  int status = CQTXError::QTX_OK;
  CCalibrator* calibrator = nullptr;
  m_parameter.Get_Calibrator(calibrator);
  if (x.size() != y.size()) {
    x.resize(y.size());
    if (calibrator == nullptr) return CQTXError::WAVELIB_DENOISING_PARAMETER;
    status = calibrator->IndexToMass(0, static_cast<int>(y.size()) - 1, x);
    if (status != CQTXError::QTX_OK) return status;
  }
  CFunction function;
  if (!m_parameter.Get_NoiseFunction(function)) {
    // Without a noise function the hull filter works on y itself, so the baseline is gone from the
    // signal before it is denoised. Each step runs only while status is good, so the first failure
    // is the one that reaches the caller.
    CConvexHullV2BaseLineParameter hull;
    if (calibrator != nullptr) hull.Set_Calibrator(*calibrator);
    CFilterBase filter(CFilterBase::CONVEX_HULL_V2_BASELINE, hull, status);
    CBaseLineResult baseLine;
    if (status == CQTXError::QTX_OK) filter.Filter(&x, &y, status);
    if (status == CQTXError::QTX_OK) filter.GetResult(baseLine, status);
    baseLine.Get_NoiseFunction(function);
  }
  function(x, noise);
  return status;
}

void CWaveletDenoisingImp::Filter(Signal* in, Signal* out, int& error) {
  using Settings = CWaveletDenoisingVerbatimParameter;
  error = CQTXError::FILTER_POINTER;
  if (in == nullptr || out == nullptr) return;
  const std::size_t points = out->size();
  const Choice choice(m_parameter, points);
  Signal noise;
  error = choice.status == CWaveLibError::WAVELIB_OK ? FindNoise(*in, *out, noise)
                                                     : CQTXError::WAVELIB_DENOISING_PARAMETER;
  if (error != CQTXError::QTX_OK) return;

  const auto status = choice.transform.Denoise(
      *out, noise, choice.levels,
      SettingOr(m_parameter, &Settings::Get_ThresholdingMode, Settings::kDefaultThresholdingMode),
      SettingOr(m_parameter, &Settings::Get_ThresholdingCalc, Settings::kDefaultThresholdingCalc),
      SettingOr(m_parameter, &Settings::Get_LocalNoiseEstimation,
                Settings::kDefaultLocalNoiseEstimation),
      choice.extension,
      SettingOr(m_parameter, &Settings::Get_ThresholdingFactor,
                Settings::kDefaultThresholdingFactor));
  if (status != CWaveLibError::WAVELIB_OK) error = CQTXError::WAVELIB_DENOISING_OTHER_PROBLEMS;
  // Cuts off what the transform padded, so that 1000 points come back as 1000 and not as 1024.
  out->resize(points);
}

void CWaveletFeatureExtractionImp::Filter(Signal* in, Signal* out, int& error) {
  using Feature = CWaveletFeatureExtractionResult::cWaveletPeakInformation_t;
  m_result = CWaveletFeatureExtractionResult();
  error = CQTXError::FILTER_POINTER;
  if (in == nullptr || out == nullptr) return;
  const std::size_t points = out->size();
  const Choice choice(m_parameter, points);
  CWavelet::Coefficients c;
  error = CQTXError::WAVELIB_DENOISING_PARAMETER;
  if (choice.status != CWaveLibError::WAVELIB_OK ||
      choice.transform.Decompose(*out, c, choice.levels, choice.extension) !=
          CWaveLibError::WAVELIB_OK) {
    return;
  }

  CWaveletFeatureExtractionResult::Features features;
  const auto describe = [&](int type, int level, const Signal& coefficients) {
    for (int k = 0; k < std::ssize(coefficients); ++k) {
      Feature feature{.m_nType = type,
                      .m_dCoefficient = coefficients[k],
                      .m_nIndex = static_cast<int>(features.size()),
                      .m_nLevel = level,
                      .m_nPosition = k};
      // Coefficient k covers the points from k * 2^level up to the next multiple, which must exist
      // too. With five points, k = 1 at level 1 spans 2 to 4 and takes its intensity from point 3.
      // The approximation at level 3 would end at 8, so it keeps the default positions.
      const std::size_t low = std::size_t(k) << level, high = std::size_t(k + 1) << level;
      if (high < in->size()) {
        feature.m_nLowerX = SaturatingCast<int>((*in)[low]);
        feature.m_nUpperX = SaturatingCast<int>((*in)[high]);
        feature.m_dIntensity = (*out)[(low + high) / 2];
      }
      features.emplace_hint(features.end(), feature.m_nIndex, feature);
    }
  };
  describe(Feature::APPROXIMATION, choice.levels, c.m_vdApprox);
  Signal details;
  for (int level = 1; level <= choice.levels; ++level) {
    Signal& ofLevel = c.m_vvdDetail[level - 1];
    // Drops the coefficients that reach into the padding: five points padded to eight have 4, 2
    // and 1 details, of which 5 >> level leaves 2, 1 and 0.
    ofLevel.resize(points >> level);
    describe(Feature::DETAIL, level, ofLevel);
    details.insert(details.end(), ofLevel.begin(), ofLevel.end());
  }
  m_result.SetApproxCoefficients(c.m_vdApprox);
  m_result.SetDetailCoefficients(details);
  m_result.SetCoefficient2PeakCharacteristic(features);
  error = CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
