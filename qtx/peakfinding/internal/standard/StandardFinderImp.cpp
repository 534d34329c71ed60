/*
 * Runs peak detection over whole spectra or about one mass, and turns the entries found into
 * result records. SetParameter stores the settings that the later calls read. Detect prepares
 * m_ofLists and fills m_peaks, which GetResult hands out and EnhanceResult refits in place.
 * PreparePointDetect prepares m_ofPoints instead, and has to succeed before PointDetect can give a
 * peak. With a finder for each way, a point detection between Detect and GetResult leaves the list
 * as it was.
 */
#include "qtx/peakfinding/internal/standard/StandardFinderImp.h"

#include <cmath>
#include <limits>

#include "qtx/numerics/CentralService.h"
#include "qtx/peakfinding/internal/PeakDelivery.h"
#include "qtx/peakfinding/internal/PointSearch.h"
#include "qtx/peakfinding/internal/SearchLimits.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Settings = CStandardFinderParameter;

// An area that is negative or not finite stays unset, so that a caller can tell it from a measured
// one; 0.0 passes and counts as set.
tagPeakFinderResult RecordOf(const CMSPeakEntry& entry) {
  tagPeakFinderResult peak;
  peak.Set_Mass(entry.position);
  peak.Set_Intensity(entry.intensity);
  peak.Set_SNRatio(entry.snRatio);
  peak.Set_StartIdx(entry.m_StartIdx);
  peak.Set_EndIdx(entry.m_EndIdx);
  peak.Set_Width(entry.width);
  if (entry.area >= 0.0 && std::isfinite(entry.area)) peak.Set_Area(entry.area);
  return peak;
}

}  // namespace

void CStandardFinderImp::SetParameter(const CParameter& parameter, int& error) {
  const auto* own = AsExactly<Settings>(parameter);
  error = own != nullptr ? CQTXError::QTX_OK : CQTXError::STANDARDFINDER_WRONG_PARAMETERCLASS;
  if (own == nullptr) return;
  m_parameter = *own;

  std::vector<double> acquisition;
  double analytical, electronic;
  if (m_parameter.Get_HalvornAcqParameter(acquisition) &&
      CCentralService().CalcHalvornNoises(CCentralService::HALVORN_V1, acquisition, analytical,
                                          electronic) == CQTXError::QTX_OK) {
    m_parameter.Set_HalvornAnalyticalNoise(analytical);
    m_parameter.Set_HalvornElectronicNoise(electronic);
  }
  // Writes the default into the copy, so that a criterion is there for LimitNumberOfPeaks even
  // when the host set none.
  m_parameter.Set_MaxNumberOfPeaksCriteria(
      SettingOr(*own, &Settings::Get_MaxNumberOfPeaksCriteria, Settings::SORT_INTENSITY_DESC));
}

int CStandardFinderImp::Prepare(const std::vector<double>* x, const std::vector<double>* y,
                                CPeakFinder& finder) const {
  CCalibrator* calibrator = nullptr;
  if (m_parameter.Get_Calibrator(calibrator)) calibrator->ClearCalibrationError();
  calibrator = UsableCalibrator(m_parameter);
  if (y == nullptr) return CQTXError::STANDARDFINDER_YVALUES_MISSING;
  if (x == nullptr && calibrator == nullptr) {
    return CQTXError::STANDARDFINDER_XVALUES_CALIBRATOR_MISSING;
  }
  // Indices are int below; this bound keeps the cast of the last one in range.
  if (y->size() > std::numeric_limits<int>::max()) return CQTXError::STANDARDFINDER_XVALUES_SIZE;
  // Matching x values win over the calibrator. With 100 intensities and 90 positions x is ignored,
  // and the calibrator, if usable, supplies 100 masses.
  if (x != nullptr && x->size() == y->size()) return finder.PrepareFind(*x, *y, m_parameter);
  if (calibrator == nullptr) return CQTXError::STANDARDFINDER_XVALUES_SIZE;

  std::vector<double> masses;
  // For no intensities last is -1, so the calibrator is not asked and the finder gets two empty
  // arrays.
  const int last = static_cast<int>(y->size()) - 1;
  const int error = y->empty() ? CQTXError::QTX_OK : calibrator->IndexToMass(0, last, masses);
  return error == CQTXError::QTX_OK ? finder.PrepareFind(std::move(masses), *y, m_parameter)
                                    : error;
}

void CStandardFinderImp::Detect(std::vector<double>* x, std::vector<double>* y, int& error) {
  // Cleared first, so that a failed call leaves an empty list and not the peaks of the spectrum
  // before.
  m_peaks.Clear();
  error = Prepare(x, y, m_ofLists);
  if (error != CQTXError::QTX_OK) return;
  const double startMass = SettingOr(m_parameter, &Settings::Get_StartMass, 0.0);
  const double endMass = SettingOr(m_parameter, &Settings::Get_EndMass, 0.0);
  for (CMSPeakEntry& entry : m_ofLists.FindPeaks(m_parameter, startMass, endMass)) {
    // Turns the finder's own indices into those of the caller's arrays, since SetEndPointIntensity
    // gets the caller's y below.
    entry.m_StartIdx = m_ofLists.GivenPoint(entry.m_StartIdx);
    entry.m_EndIdx = m_ofLists.GivenPoint(entry.m_EndIdx);
    m_peaks.push_back_PeakItem(RecordOf(entry));
  }
  if (unsigned int count; m_parameter.Get_MaxNumberOfPeaks(count)) {
    LimitNumberOfPeaks(m_parameter, m_peaks);
  } else {
    m_peaks.Sort(Settings::SORT_MASS_DESC);
  }
  m_peaks.SetEndPointIntensity(y);
}

void CStandardFinderImp::PreparePointDetect(std::vector<double>* x, std::vector<double>* y,
                                            int& error) {
  // A failure also withdraws an earlier preparation, and PointDetect then reports it missing.
  error = Prepare(x, y, m_ofPoints);
  m_isPrepared = error == CQTXError::QTX_OK;
}

bool CStandardFinderImp::PointDetect(double mass, CResult& result, int& error) {
  constexpr double kMoreForOverlaps = 0.04;
  const auto kind = result.GetClassID();
  error = CQTXError::QTX_OK;
  if (kind != CResult::PEAK_FINDER_RESULT && kind != CResult::SUM_PEAK_FINDER_RESULT) {
    error = CQTXError::STANDARDFINDER_WRONG_RESULTCLASS;
  }
  if (!m_isPrepared) error = CQTXError::STANDARDFINDER_PREPARE_POINTDETECT_MISSING;
  const std::vector<double>& x = m_ofPoints.Positions();
  if (error != CQTXError::QTX_OK || x.empty() || !std::isfinite(mass)) return false;

  double reach = PointTolerance(mass) + kLeastPointTolerance;
  if (SettingOr(m_parameter, &Settings::Get_CentroidMultiplePeaks, false)) {
    reach += kMoreForOverlaps * mass;
  }
  const int place = m_ofPoints.FindIndex(mass);
  // The window starts from the points before and after the place, so that it spans data even where
  // points lie further apart than the reach. Both are clamped: place 0 uses x[0] and x[1].
  const CMSPeakList entries =
      m_ofPoints.FindPeaks(m_parameter, x[std::max(place - 1, 0)] - reach,
                           x[std::min<std::size_t>(place + 1, x.size() - 1)] + reach);
  if (entries.empty()) return false;

  const auto distance = [=](const CMSPeakEntry& entry) { return std::abs(entry.position - mass); };
  CPeakFinderResult found;
  const CMSPeakEntry& nearest = std::ranges::min(entries, {}, distance);
  found.push_back_PeakItem(RecordOf(nearest));
  // The indices still count the finder's own points here, as Intensities() does, so the caller's
  // numbering may replace them only afterwards.
  found.SetEndPointIntensity(&m_ofPoints.Intensities());
  found.GetResultRef().front().Set_StartIdx(m_ofPoints.GivenPoint(nearest.m_StartIdx));
  found.GetResultRef().front().Set_EndIdx(m_ofPoints.GivenPoint(nearest.m_EndIdx));
  return DeliverPeaks(found, result);
}

void CStandardFinderImp::GetResult(CResult& result, int& error) {
  error = DeliverPeaks(m_peaks, result) ? CQTXError::QTX_OK
                                        : CQTXError::STANDARDFINDER_WRONG_RESULTCLASS;
}

void CStandardFinderImp::EnhanceResult(const std::vector<double>* x, const std::vector<double>* y,
                                       int& error) {
  std::vector<double> masses, widths, heights, corrected;
  if (y != nullptr) corrected = *y;
  if (CBaseLineParameter * baseLine;
      UsableCalibrator(m_parameter) != nullptr && m_parameter.Get_BaseLineParameter(baseLine)) {
    SpectrumBackground().SubtractBaseLine(baseLine, corrected);
  }
  LocEnhanceResult(x, y != nullptr ? &corrected : nullptr, masses, widths, heights, error);
  // Without one value for each peak nothing can be assigned, so the list stays as detected.
  if (masses.size() != m_peaks.Size()) return;

  // The values come in ascending order.
  m_peaks.Sort(Settings::SORT_MASS_DESC);
  // Reversed to match the descending sort: 1005, 1012, 1020 become 1020, 1012, 1005.
  m_peaks.Set_XValues({masses.rbegin(), masses.rend()});
  m_peaks.Set_Widths({widths.rbegin(), widths.rend()});
  m_peaks.Set_Intensities({heights.rbegin(), heights.rend()});
}

}  // namespace ZELM::QTX
