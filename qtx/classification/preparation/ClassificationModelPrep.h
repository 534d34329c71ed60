#pragma once

#include <memory>
#include <vector>

#include "qtx/classification/preparation/ClassificationPrepParameter.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CMarkupSTL;

// The part of a trained model that remembers how the training spectra became feature vectors, so
// that new spectra are prepared in the same way. This base holds the normalization.
//
// The constructors that read a document expect their element to be the current one. They read what
// they can; a missing element turns an error of QTX_OK into CCLASSIFICATION_XML_ELEMENT_MISSING.
class CClassificationModelPrep {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using NORMALIZATION_METHOD = CClassificationPrepParameter::NORMALIZATION_METHOD;

  // The preparation that was used; CClassificationPrepParameter explains them.
  enum E_KORVANT_PREP_MODEL : int { MODEL_AREA = 0, MODEL_SIMPLE = 1, MODEL_LCMS = 2 };

  static constexpr const char* s_XML_AREA = "PREPARATION_AREA";
  static constexpr const char* s_XML_SIMPLE = "PREPARATION_SIMPLE";
  static constexpr const char* s_XML_Normalization = "NORMALIZATION";
  static constexpr const char* s_XML_NormalizationType = "NORMALIZATION_TYPE";
  static constexpr const char* s_XML_NormalizationMin = "MINIMUM";
  static constexpr const char* s_XML_NormalizationMax = "MAXIMUM";
  static constexpr const char* s_XML_NormalizationAverage = "AVERAGE";
  static constexpr const char* s_XML_NormalizationStdDev = "STDDEV";
  static constexpr const char* s_XML_ListOfPeaks = "LIST_OF_PEAKS";
  static constexpr const char* s_XML_Peak = "PEAK";

  virtual ~CClassificationModelPrep() = default;
  virtual E_KORVANT_PREP_MODEL GetClassID() const = 0;
  // Adds the model to the current element of the document.
  virtual void GetAsXML(CMarkupSTL& document) const;

  // The constants of the features are their minima and maxima for ZERO_ONE_PEAK, and their averages
  // and standard deviations for AUTO_SCALING. The other two methods have none.
  void Set_Normalization(const std::vector<double>& first, const std::vector<double>& second,
                         NORMALIZATION_METHOD method);
  NORMALIZATION_METHOD Get_Normalization() const { return m_normalization; }
  const std::vector<double>& Get_MinimumVector() const { return m_constants.minimum; }
  const std::vector<double>& Get_MaximumVector() const { return m_constants.maximum; }
  const std::vector<double>& Get_AverageVector() const { return m_constants.average; }
  const std::vector<double>& Get_StdDevVector() const { return m_constants.stdDev; }

 protected:
  CClassificationModelPrep() = default;
  CClassificationModelPrep(CMarkupSTL& document, ERRORCODES& error);
  CClassificationModelPrep(const CClassificationModelPrep&) = default;
  CClassificationModelPrep& operator=(const CClassificationModelPrep&) = default;

 private:
  struct Constants {
    std::vector<double> minimum, maximum, average, stdDev;
  };

  NORMALIZATION_METHOD m_normalization = CClassificationPrepParameter::NO_NORMALIZATION;
  Constants m_constants;
};

// The features are the intensities of a spectrum.
class CClassificationModelPrepSimple : public CClassificationModelPrep {
 public:
  CClassificationModelPrepSimple() = default;
  CClassificationModelPrepSimple(CMarkupSTL& document, ERRORCODES& error)
      : CClassificationModelPrep(document, error) {}

  E_KORVANT_PREP_MODEL GetClassID() const override { return MODEL_SIMPLE; }
  void GetAsXML(CMarkupSTL& document) const override;
};

// The features are areas over windows of mass. The settings mean what they mean in
// CClassificationPrepParameterArea. A document keeps two decimals of the segment width.
class CClassificationModelPrepArea : public CClassificationModelPrep {
 public:
  using Parameter = CClassificationPrepParameterArea;
  using INTEGRATION_TYPE = Parameter::INTEGRATION_TYPE;
  using BASELINE_TYPE = Parameter::BASELINE_TYPE;
  using PEAK_WIDTH_APPROACHES = Parameter::PEAK_WIDTH_APPROACHES;

  static constexpr const char* s_XML_IntegrationType = "INTEGRATION_TYPE";
  static constexpr const char* s_XML_PeakWithApproach = "PEAK_WIDTH_APPROACH";
  static constexpr const char* s_XML_PeakStartMass = "START";
  static constexpr const char* s_XML_PeakEndMass = "END";
  static constexpr const char* s_XML_PeakMasses = "PEAK";
  static constexpr const char* s_XML_PeakWidth = "PEAK_WIDTH";
  static constexpr const char* s_XML_PeakShift = "PEAK_SHIFT";
  static constexpr const char* s_XML_BaselineType = "BASELINE_TYPE";
  static constexpr const char* s_XML_SegmentWidth = "SEGMENT_WIDTH";
  static constexpr const char* s_XML_CentroidMultiplePeaks = "CENTROID_MULTIPLE_PEAKS";
  static constexpr const char* s_XML_ListOfReferenceMasses = "LIST_OF_REFERENCE_MASSES";
  static constexpr const char* s_XML_ReferenceMass = "REFERENCE_MASS";
  static constexpr const char* s_XML_SinglePeakApproach = "SINGLE_PEAK_APPROACH";
  static constexpr const char* s_XML_UsePeakAreas = "USE_PEAK_AREAS";
  static constexpr const char* s_XML_ThresholdSignal2Noise = "THRESHOLDSN";
  static constexpr const char* s_XML_RelativeThresholdBasePeak = "RELTHRESHBASEPEAK";

  CClassificationModelPrepArea() = default;
  CClassificationModelPrepArea(const std::vector<double>& referenceMasses, double peakWidth,
                               PEAK_WIDTH_APPROACHES approach)
      : m_referenceMasses(referenceMasses), m_peakWidthApproach(approach), m_peakWidth(peakWidth) {}
  CClassificationModelPrepArea(CMarkupSTL& document, ERRORCODES& error);

  E_KORVANT_PREP_MODEL GetClassID() const override { return MODEL_AREA; }
  void GetAsXML(CMarkupSTL& document) const override;

  // The window of each feature, and the mass of its peak on the average spectrum. The single peak
  // approach knows no such masses; the short form leaves them as they are.
  void Set_Masses(const std::vector<double>& startMasses, const std::vector<double>& endMasses,
                  const std::vector<double>& masses, INTEGRATION_TYPE integrationType);
  void Set_Masses(const std::vector<double>& startMasses, const std::vector<double>& endMasses);
  const std::vector<double>& Get_StartMasses() const { return m_startMasses; }
  const std::vector<double>& Get_EndMasses() const { return m_endMasses; }
  const std::vector<double>& Get_Masses() const { return m_masses; }
  INTEGRATION_TYPE Get_IntegrationType() const { return m_integrationType; }

  // The masses on which the training spectra were aligned; none without recalibration.
  const std::vector<double>& Get_ReferencePeakMasses() const { return m_referenceMasses; }
  void Set_MaximalPeakShift(const double& shift) { m_maximalPeakShift = shift; }
  double Get_MaximalPeakShift() const { return m_maximalPeakShift; }

  // The width or resolving power that the peak finder gets; -1 for a value that is not above 0.
  void Set_PeakWidthApproach(PEAK_WIDTH_APPROACHES approach, double value) {
    m_peakWidthApproach = approach;
    m_peakWidth = value > 0.0 ? value : Parameter::kNoPeakWidth;
  }
  PEAK_WIDTH_APPROACHES Get_PeakWidthApproach() const { return m_peakWidthApproach; }
  double Get_PeakWidth() const { return m_peakWidth; }

  void Set_BaselineType(BASELINE_TYPE type) { m_baselineType = type; }
  BASELINE_TYPE Get_BaselineType() const { return m_baselineType; }
  void Set_SegmentWidth(const double& width) { m_segmentWidth = width; }
  double Get_SegmentWidth() const { return m_segmentWidth; }
  void Set_CentroidMultiplePeaks(bool use) { m_centroidMultiplePeaks = use; }
  bool Get_CentroidMultiplePeaks() const { return m_centroidMultiplePeaks; }

  // The single peak approach, and the thresholds of its peaks.
  void Set_SinglePeakApproach(bool use) { m_singlePeakApproach = use; }
  bool Get_SinglePeakApproach() const { return m_singlePeakApproach; }
  void Set_UsePeakAreas(bool use) { m_usePeakAreas = use; }
  bool Get_UsePeakAreas() const { return m_usePeakAreas; }
  void Set_ThresholdSignal2Noise(const double& ratio) { m_threshSN = ratio; }
  double Get_ThresholdSignal2Noise() const { return m_threshSN; }
  void Set_RelativeThresholdBasePeak(const double& percent) { m_relativeThreshold = percent; }
  double Get_RelativeThresholdBasePeak() const { return m_relativeThreshold; }

  // The noise at every point of every training spectrum, class after class, which is found with the
  // peak characteristics. Copies of the model share it, and documents leave it out.
  void Set_IntensitiesForNoiseSpectrum(std::vector<std::vector<double>> noise);
  const std::vector<std::vector<double>>& Get_IntensitiesForNoiseSpectrum() const;

 private:
  std::vector<double> m_startMasses;
  std::vector<double> m_endMasses;
  std::vector<double> m_masses;
  std::vector<double> m_referenceMasses;
  std::shared_ptr<const std::vector<std::vector<double>>> m_noise;
  INTEGRATION_TYPE m_integrationType = Parameter::END_POINT_LEVEL;
  BASELINE_TYPE m_baselineType = Parameter::HIERARCHICAL_BASELINE;
  PEAK_WIDTH_APPROACHES m_peakWidthApproach = Parameter::AUTOMATIC_PEAK_WIDTH;
  double m_peakWidth = 0.0;
  double m_maximalPeakShift = 0.0;
  double m_segmentWidth = 0.0;
  bool m_centroidMultiplePeaks = false;
  double m_threshSN = 0.0;
  double m_relativeThreshold = 0.0;
  bool m_singlePeakApproach = false;
  bool m_usePeakAreas = false;
};

}  // namespace ZELM::QTX
