/*
 * Keeps the average spectra and the peaks of an area preparation and copies them out on request.
 * Classes are numbered from 0 in two separate lists: averages can only be replaced or appended one
 * class at a time, while peaks may start at any class and gather one record per call. A class can
 * therefore have peaks without an average, and the reverse.
 */
#include "qtx/classification/preparation/ClassificationPrepResult.h"

namespace ZELM::QTX {
namespace {

constexpr auto kNoSuchClass = CQTXError::CCLASSIFICATION_PARAMETER_FIXED_INDEX_TOO_LARGE;

void CopyOut(const CClassificationSpectrum& spectrum, std::vector<double>& x,
             std::vector<double>& y, CCalibrator& calibrator) {
  x = spectrum.m_x;
  y = spectrum.m_y;
  calibrator = spectrum.m_calibrator;
}

}  // namespace

CQTXError::ERRORCODES CClassificationPrepResultArea::Set_AverageSpectrum(
    const std::vector<double>& x, const std::vector<double>& y, const CCalibrator& calibrator) {
  m_average = {x, y, calibrator};
  return CQTXError::QTX_OK;
}

void CClassificationPrepResultArea::Get_AverageSpectrum(std::vector<double>& x,
                                                        std::vector<double>& y,
                                                        CCalibrator& calibrator) const {
  CopyOut(m_average, x, y, calibrator);
}

CQTXError::ERRORCODES CClassificationPrepResultArea::Set_AverageSpectrum(
    unsigned int c, const std::vector<double>& x, const std::vector<double>& y,
    const CCalibrator& calibrator) {
  // With two classes held, c = 1 replaces an average, c = 2 appends one, and c = 3 fails without
  // changing anything, so the list never has gaps.
  if (c > m_averagesOfClasses.size()) return kNoSuchClass;
  if (c == m_averagesOfClasses.size()) m_averagesOfClasses.emplace_back();
  m_averagesOfClasses[c] = {x, y, calibrator};
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CClassificationPrepResultArea::Get_AverageSpectrumForSingleClass(
    unsigned int c, std::vector<double>& x, std::vector<double>& y, CCalibrator& calibrator) const {
  // On failure the caller's vectors and calibrator stay as they were, whereas Get_PeakResults()
  // empties its list first.
  if (c >= m_averagesOfClasses.size()) return kNoSuchClass;
  CopyOut(m_averagesOfClasses[c], x, y, calibrator);
  return CQTXError::QTX_OK;
}

void CClassificationPrepResultArea::Add_PeaksClass(unsigned int c, const CPeakFinderResult& peaks) {
  // Skipped classes get empty lists: c = 2 on an empty result creates classes 0 to 2, and
  // Get_PeakResults() then succeeds for 0 and 1 with no peaks.
  if (c >= m_peaksOfClasses.size()) m_peaksOfClasses.resize(std::size_t{c} + 1);
  m_peaksOfClasses[c].push_back(peaks);
}

CQTXError::ERRORCODES CClassificationPrepResultArea::Get_PeakResults(
    unsigned int c, std::vector<CPeakFinderResult>& peaks) const {
  peaks.clear();
  if (c >= m_peaksOfClasses.size()) return kNoSuchClass;
  peaks = m_peaksOfClasses[c];
  return CQTXError::QTX_OK;
}

// The averages stay. Since Add_PeaksClass() only appends, peaks of an earlier run remain in front
// of new ones unless they are cleared here.
void CClassificationPrepResultArea::Clear_Peaks() {
  m_peaksOfClasses.clear();
  m_peaksOnAverage.Clear();
}

}  // namespace ZELM::QTX
