#pragma once

#include <map>
#include <vector>

#include "qtx/filters/BaseFilterParameter.h"
#include "qtx/filters/BaseFilterResult.h"
#include "qtx/filters/wavelets/internal/WaveletSettings.h"

namespace ZELM::QTX {

// The bases of the settings and results of filters that turn a spectrum into features.
class CFeatureExtractionParameter
    : public internal::ParameterKind<CFeatureExtractionParameter, CBaseFilterParameter,
                                     CParameter::FEATURE_EXTRACTION_PARAMETER> {
 public:
  using ParameterKind::operator=;
};

class CFeatureExtractionResult
    : public internal::FilterResultKind<CFeatureExtractionResult,
                                        CResult::FEATURE_EXTRACTION_RESULT> {
 public:
  using FilterResultKind::operator=;
};

// Settings of WAVELET_FEATURE_EXTRACTION, whose features are the coefficients of the decimated
// transform. It leaves the intensities padded to a power of two, and reads no threshold.
class CWaveletFeatureExtractionParameter
    : public internal::ParameterKind<
          CWaveletFeatureExtractionParameter, CFeatureExtractionParameter,
          CParameter::WAVELET_FEATURE_EXTRACTION_PARAMETER, internal::WaveletSettings> {
 public:
  using ParameterKind::operator=;

  static constexpr unsigned int kDefaultLevel = 12;
};

// The features are numbered from 0: first the approximation, then the details from the finest level
// on, without those that exist only through the padding.
class CWaveletFeatureExtractionResult : public CFeatureExtractionResult {
 public:
  using IdentifiedClass = CWaveletFeatureExtractionResult;
  static constexpr E_RESULT_CLASSES kClassID = WAVELET_FEATURE_EXTRACTION_RESULT;

  // A coefficient and the stretch of the spectrum that it covers.
  struct cWaveletPeakInformation_t {
    enum : int { APPROXIMATION = 0, DETAIL = 1 };

    int m_nType = APPROXIMATION;
    double m_dIntensity = 0.0;  // in the middle of the stretch
    double m_dCoefficient = 0.0;
    // The positions at its ends, without decimals. They are -1, and the intensity is 0, when the
    // stretch goes beyond the last one.
    int m_nLowerX = -1;
    int m_nUpperX = -1;
    int m_nIndex = 0;  // the number of the feature
    int m_nLevel = 0;
    int m_nPosition = 0;  // within its level
  };
  using Features = std::map<int, cWaveletPeakInformation_t>;

  CWaveletFeatureExtractionResult() = default;
  CWaveletFeatureExtractionResult(const CWaveletFeatureExtractionResult&) = default;
  CWaveletFeatureExtractionResult& operator=(const CWaveletFeatureExtractionResult& other);
  // An object of another class, like InvalidateResult(), leaves the features as they are.
  CBaseFilterResult& operator=(const CBaseFilterResult& other) override;
  E_RESULT_CLASSES GetClassID() const override { return kClassID; }
  void GetResult(CResult& target, int& error) const override;

  void SetDetailCoefficients(const std::vector<double>& details) { m_own.details = details; }
  std::vector<double> GetDetailCoefficients() const { return m_own.details; }
  void SetApproxCoefficients(const std::vector<double>& approx) { m_own.approx = approx; }
  std::vector<double> GetApproxCoefficients() const { return m_own.approx; }
  void SetCoefficient2PeakCharacteristic(const Features& features) { m_own.features = features; }
  Features GetCoefficient2PeakCharacteristic() const { return m_own.features; }
  // CCLASSIFICATION_INTERNAL when there is no such feature.
  CQTXError::ERRORCODES GetPeakCharacteristicForFeature(const unsigned int& feature,
                                                        cWaveletPeakInformation_t& record) const;

 private:
  struct {
    std::vector<double> details;
    std::vector<double> approx;
    Features features;
  } m_own;
};

}  // namespace ZELM::QTX
