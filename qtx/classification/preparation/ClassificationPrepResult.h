#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/peakfinding/PeakFinderResult.h"

namespace ZELM::QTX {

// Base of what a preparation finds besides the feature vectors.
class CClassificationPrepResult {
 public:
  // The preparation that was used; CClassificationPrepParameter explains them.
  enum E_KORVANT_PREP_RESULT : int { RESULT_AREA = 0, RESULT_LCMS = 1 };

  virtual ~CClassificationPrepResult() = default;
  // Copies nothing; results are assigned as objects of their own class.
  virtual CClassificationPrepResult& operator=(const CClassificationPrepResult&) { return *this; }
  virtual E_KORVANT_PREP_RESULT GetClassID() const = 0;

 protected:
  CClassificationPrepResult() = default;
  CClassificationPrepResult(const CClassificationPrepResult&) = default;
};

// An average spectrum.
class CClassificationSpectrum {
 public:
  CClassificationSpectrum() = default;
  CClassificationSpectrum(const std::vector<double>& x, const std::vector<double>& y,
                          const CCalibrator& calibrator)
      : m_x(x), m_y(y), m_calibrator(calibrator) {}
  CClassificationSpectrum(const CClassificationSpectrum&) = default;
  CClassificationSpectrum& operator=(const CClassificationSpectrum&) = default;
  virtual ~CClassificationSpectrum() = default;

  std::vector<double> m_x;  // masses
  std::vector<double> m_y;  // intensities
  CCalibrator m_calibrator;
};

// The averages and the peaks of an area preparation. Intensities and areas are in millionths of the
// total ion current of their spectrum. A class that the result does not hold gives
// CCLASSIFICATION_PARAMETER_FIXED_INDEX_TOO_LARGE.
class CClassificationPrepResultArea : public CClassificationPrepResult {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using CClassificationPrepResult::operator=;

  CClassificationPrepResultArea() = default;
  CClassificationPrepResultArea(const CClassificationPrepResultArea&) = default;

  E_KORVANT_PREP_RESULT GetClassID() const override { return RESULT_AREA; }
  virtual CClassificationPrepResultArea& operator=(const CClassificationPrepResultArea&) = default;

  // The average of all training spectra, in which every class weighs the same.
  ERRORCODES Set_AverageSpectrum(const std::vector<double>& x, const std::vector<double>& y,
                                 const CCalibrator& calibrator);
  void Get_AverageSpectrum(std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator) const;
  const std::vector<double>& Get_XValuesAverage() const { return m_average.m_x; }
  const std::vector<double>& Get_YValuesAverage() const { return m_average.m_y; }
  const CCalibrator& Get_CalibratorAverage() const { return m_average.m_calibrator; }

  // The average of one class, as CClassification::Recalibrate() leaves it. Classes are added in
  // their order.
  ERRORCODES Set_AverageSpectrum(unsigned int c, const std::vector<double>& x,
                                 const std::vector<double>& y, const CCalibrator& calibrator);
  ERRORCODES Get_AverageSpectrumForSingleClass(unsigned int c, std::vector<double>& x,
                                               std::vector<double>& y,
                                               CCalibrator& calibrator) const;

  // The peaks that became the windows of the features.
  void Set_PeaksOnAverage(CPeakFinderResult peaks) { m_peaksOnAverage = peaks; }
  const CPeakFinderResult& Get_PeaksOnAverage() const { return m_peaksOnAverage; }

  // For every spectrum of a class its highest peak in each window. Where it has none, the record
  // holds the highest point over the line between the ends of the window; a spectrum without any
  // peak has an empty list.
  void Add_PeaksClass(unsigned int c, const CPeakFinderResult& peaks);
  ERRORCODES Get_PeakResults(unsigned int c, std::vector<CPeakFinderResult>& peaks) const;

  // Forgets the peaks of the average and of the spectra.
  void Clear_Peaks();

 private:
  std::vector<std::vector<CPeakFinderResult>> m_peaksOfClasses;
  CClassificationSpectrum m_average;
  std::vector<CClassificationSpectrum> m_averagesOfClasses;
  CPeakFinderResult m_peaksOnAverage;
};

}  // namespace ZELM::QTX
