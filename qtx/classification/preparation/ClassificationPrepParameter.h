#pragma once

#include <iosfwd>

namespace ZELM::QTX {

// A preparation turns every spectrum into a feature vector of one length. This is the base of its
// settings; their class decides which preparation runs. Streams may be null.
class CClassificationPrepParameter {
 public:
  enum E_KORVANT_PREP_PARAMETER : int {
    PARAMETER_AREA = 0,    // areas of peaks
    PARAMETER_SIMPLE = 1,  // the intensities themselves
    PARAMETER_LCMS = 2,    // sums over buckets of retention time and mass
  };

  // How the finished vectors are scaled. Any other number leaves them as they are.
  enum NORMALIZATION_METHOD : int {
    ZERO_ONE_SPECTRUM = 1,  // every vector runs from 0 to 1
    ZERO_ONE_PEAK = 2,      // every feature runs from 0 to 1 over the training vectors
    AUTO_SCALING = 3,       // every feature has mean 0 and deviation 1 over the training vectors
    NO_NORMALIZATION = 4,
  };
  static constexpr NORMALIZATION_METHOD kDefaultNormalization = ZERO_ONE_SPECTRUM;

  virtual ~CClassificationPrepParameter() = default;
  virtual E_KORVANT_PREP_PARAMETER GetClassID() const = 0;
  virtual void PrintParameters(std::ostream* const stream) const = 0;

  // ZERO_ONE_SPECTRUM by default.
  void Set_NormalizationMethod(NORMALIZATION_METHOD method) { m_normalization = method; }
  NORMALIZATION_METHOD Get_NormalizationMethod() const { return m_normalization; }
  // The line about the normalization, with which every class ends its text.
  void PrintOwnParameter(std::ostream* const stream) const;

 protected:
  CClassificationPrepParameter() = default;
  CClassificationPrepParameter(const CClassificationPrepParameter&) = default;
  CClassificationPrepParameter& operator=(const CClassificationPrepParameter&) = default;

 private:
  NORMALIZATION_METHOD m_normalization = kDefaultNormalization;
};

// The features are the intensities themselves, point by point. All spectra must share one axis.
class CClassificationPrepParameterSimple : public CClassificationPrepParameter {
 public:
  E_KORVANT_PREP_PARAMETER GetClassID() const override { return PARAMETER_SIMPLE; }
  void PrintParameters(std::ostream* const stream) const override;
};

// The features are areas over windows of mass that all spectra share, relative to the total ion
// current. The windows are the peaks of the average spectrum or, in the single peak approach,
// groups of the peaks of all single spectra.
//
// The spectra need calibrators; those without end the preparation with CCLASSIFICATION_INTERNAL.
// Exports without zeros need the one of all their points, or CCLASSIFICATION_SPECTRA_DATA ends it.
// Empty ones end it with CCLASSIFICATION_ZERO_TIC, except new ones in the single peak approach.
// The total ion current is a sum over points, so that features depend on the sampling interval,
// unless ZERO_ONE_SPECTRUM cancels it.
class CClassificationPrepParameterArea : public CClassificationPrepParameter {
 public:
  // Above which level an area counts.
  enum INTEGRATION_TYPE : int {
    END_POINT_LEVEL = 1,  // the line between the ends of the window
    ZERO_LEVEL = 2,
  };
  // As in CFilterBase.
  enum BASELINE_TYPE : int { HIERARCHICAL_BASELINE = 1, TOP_HAT_BASELINE = 2 };
  // How the peak finder learns the width of the peaks.
  enum PEAK_WIDTH_APPROACHES : int {
    USER_PEAK_WIDTH = 1,
    USER_RESOLUTION = 2,
    AUTOMATIC_PEAK_WIDTH = 3,   // measured on the first spectrum
    ITERATIVE_RESOLUTIONS = 4,  // several searches, starting from the value given
    ITERATIVE_PEAK_WIDTHS = 5,  // a single search, as for USER_PEAK_WIDTH
  };
  // Whether the value of the approach is a resolving power; else it is a width.
  static constexpr bool IsResolution(PEAK_WIDTH_APPROACHES approach) {
    return approach == USER_RESOLUTION || approach == ITERATIVE_RESOLUTIONS;
  }

  static constexpr double kDefaultSegmentWidth = 400.0;
  static constexpr double kDefaultThreshSN = 5.0;
  static constexpr double kDefaultPPM = 1500.0;
  static constexpr double kNoPeakWidth = -1.0;

  E_KORVANT_PREP_PARAMETER GetClassID() const override { return PARAMETER_AREA; }
  void PrintParameters(std::ostream* const stream) const override;

  // Whether the spectra are first aligned on peaks that they share, as they are by default, and how
  // far a peak may move, in Da. A shift of 0 or less stands for the width of a peak.
  void Set_UseReCalibration(bool use) { m_useReCalibration = use; }
  bool Get_UseReCalibration() const { return m_useReCalibration; }
  void Set_MaximalPeakShift(double shift) { m_maximalPeakShift = shift; }
  double Get_MaximalPeakShift() const { return m_maximalPeakShift; }

  // The baseline under the peaks, by default the hierarchical one; the segment width, 400 Da by
  // default, belongs to that.
  void Set_BaselineType(BASELINE_TYPE type) { m_baselineType = type; }
  BASELINE_TYPE Get_BaselineType() const { return m_baselineType; }
  void Set_SegmentWidth(double width) { m_segmentWidth = width; }
  double Get_SegmentWidth() const { return m_segmentWidth; }

  // What counts as a peak: its signal-to-noise ratio, 5 by default, and its height in percent of
  // the highest, 0 by default.
  void Set_ThreshSN(double ratio) { m_threshSN = ratio; }
  double Get_ThreshSN() const { return m_threshSN; }
  void Set_RelativeThresholdBasePeak(double percent) { m_relativeThreshold = percent; }
  double Get_RelativeThresholdBasePeak() const { return m_relativeThreshold; }
  // Peaks that overlap get a common centroid. Off by default.
  void Set_CentroidMultiplePeaks(bool use) { m_centroidMultiplePeaks = use; }
  bool Get_CentroidMultiplePeaks() const { return m_centroidMultiplePeaks; }

  // The value is a width in Da or a resolving power, as the approach says. One that is not above 0
  // selects AUTOMATIC_PEAK_WIDTH, the default.
  void Set_PeakWidthApproach(PEAK_WIDTH_APPROACHES approach, double value) {
    m_peakWidthApproach = value > 0.0 ? approach : AUTOMATIC_PEAK_WIDTH;
    m_peakWidthValue = value > 0.0 ? value : kNoPeakWidth;
  }
  PEAK_WIDTH_APPROACHES Get_PeakWidthApproach() const { return m_peakWidthApproach; }
  double Get_PeakWidthValue() const { return m_peakWidthValue; }

  // END_POINT_LEVEL by default.
  void Set_IntegrationType(INTEGRATION_TYPE type) { m_integrationType = type; }
  INTEGRATION_TYPE Get_IntegrationType() const { return m_integrationType; }

  // Whether the result also gets the peak of every spectrum in every window, as it does by default.
  // The features do not depend on it, and finding these peaks takes longer than all the rest.
  void Set_CalcPeakCharacteristics(bool use) { m_calcPeakCharacteristics = use; }
  bool Get_CalcPeakCharacteristics() const { return m_calcPeakCharacteristics; }

  // The single peak approach, which is off by default. Its features are the areas of the peaks
  // found in a window (default), or the area of the spectrum there; windows are narrow, so the
  // latter wants ZERO_LEVEL. Peaks are grouped into bins of a width in ppm (default), or by a
  // clustering that stops at this width, 1500 ppm by default. A window reaches at least half this
  // width to either side, or to the middle between neighbours. Binning writes Results.txt and five
  // files *.dat about its bins into the working directory.
  void Set_SinglePeakApproach(bool use) { m_singlePeakApproach = use; }
  bool Get_SinglePeakApproach() const { return m_singlePeakApproach; }
  void Set_UsePeakAreas(bool use) { m_usePeakAreas = use; }
  bool Get_SPA_UsePeakAreas() const { return m_usePeakAreas; }
  void Set_Binning(bool use) { m_binning = use; }
  bool Get_Binning() const { return m_binning; }
  void Set_PPM(double ppm) { m_ppm = ppm; }
  double Get_PPM() const { return m_ppm; }

 private:
  double m_maximalPeakShift = 0.0;
  double m_segmentWidth = kDefaultSegmentWidth;
  double m_threshSN = kDefaultThreshSN;
  double m_relativeThreshold = 0.0;
  INTEGRATION_TYPE m_integrationType = END_POINT_LEVEL;
  BASELINE_TYPE m_baselineType = HIERARCHICAL_BASELINE;
  PEAK_WIDTH_APPROACHES m_peakWidthApproach = AUTOMATIC_PEAK_WIDTH;
  bool m_centroidMultiplePeaks = false;
  bool m_useReCalibration = true;
  bool m_calcPeakCharacteristics = true;
  bool m_singlePeakApproach = false;
  bool m_usePeakAreas = true;
  bool m_binning = true;
  double m_ppm = kDefaultPPM;
  double m_peakWidthValue = kNoPeakWidth;
};

// Whether the similarity test aligns the spectra before it compares them, which it does not by
// default, and within which distance two peaks are the same: the maximal peak shift of 1 Da
// (default), or else the width of 500 ppm.
class CClassificationRecalibrationParameter {
 public:
  static constexpr double kDefaultMaxPeakShift = 1.0;
  static constexpr double kDefaultMassWidthPPM = 500.0;

  void SetUseRecalibration(bool use) { m_useRecalibration = use; }
  bool GetUseRecalibration() const { return m_useRecalibration; }
  void SetUseMaxPeakShift(bool use) { m_useMaxPeakShift = use; }
  bool GetUseMaxPeakShift() const { return m_useMaxPeakShift; }
  void SetMaxPeakShift(double shift) { m_maxPeakShift = shift; }
  double GetMaxPeakShift() const { return m_maxPeakShift; }
  void SetMassWidthPPM(double ppm) { m_massWidthPPM = ppm; }
  double GetMassWidthPPM() const { return m_massWidthPPM; }

 private:
  bool m_useMaxPeakShift = true;
  double m_maxPeakShift = kDefaultMaxPeakShift;
  double m_massWidthPPM = kDefaultMassWidthPPM;
  bool m_useRecalibration = false;
};

}  // namespace ZELM::QTX
