/*
 * Runs detections for whole spectra, for raw counts and for single masses, and keeps the last peak
 * list in m_result for GetResult(). Detect() and PointDetect() choose by the settings between one
 * search and a series with narrowing widths, while DetectOTOF() makes one search. Detection
 * changes the intensities it is given, so DetectOTOF() and PointDetect() work on a copy of the
 * kept spectrum. PreparePointDetect() or DetectOTOF() has to supply that spectrum before
 * PointDetect().
 */
#include "qtx/peakfinding/internal/sum/SumPeakFinder.h"

#include <cmath>
#include <cstddef>
#include <limits>
#include <utility>

#include "qtx/peakfinding/internal/PeakDelivery.h"
#include "qtx/peakfinding/internal/PeakListMerge.h"
#include "qtx/peakfinding/internal/PointSearch.h"
#include "qtx/peakfinding/internal/SearchLimits.h"

namespace ZELM::QTX::internal {

void SumPeakFinder::SetParameter(const CParameter& parameter, int& error) {
  const auto* own = AsExactly<CSumPeakFinderParameter>(parameter);
  error = own != nullptr ? CQTXError::QTX_OK : CQTXError::SUMPEAKFINDER_WRONG_PARAMETERCLASS;
  if (own != nullptr) m_parameter = *own;
}

void SumPeakFinder::Detect(std::vector<double>* x, std::vector<double>* y, int& error) {
  m_result.Clear();
  // This error stands if the points are refused. The temporary noise object lives until the inner
  // call returns.
  error = CQTXError::QTX_ARRAYSIZE;
  if (HasAllPoints(m_parameter, x, y)) Detect(y, *MakeNoise(), error);
}

void SumPeakFinder::DetectOTOF(const unsigned int* data, unsigned int first, unsigned int last,
                               int& error, bool calcArea, bool calcWidth, bool, bool) {
  m_result.Clear();
  error = CQTXError::SUMPEAKFINDER_ARRAY;
  // The order of first and last is tested before the unsigned difference is formed, which would
  // wrap around. The range includes last, so 10 to 19 are 10 points, and their number has to fit
  // an int.
  if (data == nullptr || first > last || last - first >= std::numeric_limits<int>::max()) return;

  m_preparedIntensities.assign(data + first, data + last + std::size_t{1});
  std::vector<double> intensities = m_preparedIntensities;
  error = FindPeaksOnce(&intensities, *MakeNoise(), {calcArea && HasAreaStrategy(), calcWidth});
}

bool SumPeakFinder::HasAreaStrategy() const {
  const auto strategy = SettingOr(m_parameter, &CSumPeakFinderParameter::Get_AreaStrategy,
                                  CSumPeakFinderParameter::kDefaultAreaStrategy);
  return strategy != CArea::NO_AREAS;
}

SumPeakFinder::Wanted SumPeakFinder::WantedBySettings() const {
  Wanted wanted;
  m_parameter.Get_CalculateArea(wanted.areas);
  m_parameter.Get_CalculateWidth(wanted.widths);
  // The area strategy NO_AREAS overrules the setting CalculateArea.
  if (!HasAreaStrategy()) wanted.areas = false;
  return wanted;
}

bool SumPeakFinder::SearchesForManyWidths() const {
  double width;
  // A series needs a starting width to scale, from the resolution or from the peak width. The
  // value read here only shows that there is one.
  return m_parameter.Has_IterateDetectValid() &&
         (m_parameter.Has_ResolutionMode() || m_parameter.Get_PeakWidth(width));
}

int SumPeakFinder::FindPeaks(std::vector<double>* intensities, PeakNoise& noise, Wanted wanted) {
  // The series returns early on an error without touching m_result, so the list is emptied here.
  m_result.Clear();
  return SearchesForManyWidths() ? FindPeaksOfManyWidths(intensities, noise, wanted)
                                 : FindPeaksOnce(intensities, noise, wanted);
}

int SumPeakFinder::FindPeaksOnce(std::vector<double>* intensities, PeakNoise& noise,
                                 Wanted wanted) {
  SumPeakDetection detection(m_parameter, noise, m_areaWidth, wanted);
  int error = detection.Prepare(intensities, m_baseLineFilter, m_background);
  if (error == CQTXError::QTX_OK) error = detection.FindPeaks(m_result);
  if (error == CQTXError::QTX_OK) error = detection.CompletePeaks(m_result);
  // A failure in CompletePeaks() would otherwise leave the unfinished list of the scan.
  if (error != CQTXError::QTX_OK) m_result.Clear();
  return error;
}

// Wide sums miss narrow peaks, narrow ones split wide peaks: the widest peaks come first, and later
// searches add what lies between them. The noise of a mean grows with the inverse root of the
// number of points, and so does the threshold.
int SumPeakFinder::FindPeaksOfManyWidths(std::vector<double>* intensities, PeakNoise& noise,
                                         Wanted wanted) {
  // A peak width of 0.4 is searched as 0.4, 0.264, 0.2, 0.132 and 0.1, and a threshold of 3 ends
  // at 3 / sqrt(0.25) = 6. In resolution mode the resolution is multiplied instead, and the
  // threshold stays.
  constexpr struct {
    double resolution, peakWidth;
  } kPasses[] = {{1.0, 1.0}, {1.5, 0.66}, {2.0, 0.5}, {3.0, 0.33}, {4.0, 0.25}};
  constexpr int kMinimalSummationWidth = 3;  // after the first search

  // The widths of the searches don't reach the settings of the finder.
  CSumPeakFinderParameter settings = m_parameter;
  double resolution = 0.0, peakWidth = 0.0;
  int minimalSummationWidth = 0;
  // The starting values are read once, so that the factors apply to them and not to the result of
  // the pass before.
  settings.Get_Resolution(resolution, minimalSummationWidth);
  settings.Get_PeakWidth(peakWidth);
  const double threshold = SettingOr(settings, &CSumPeakFinderParameter::Get_ThreshSN,
                                     CSumPeakFinderParameter::kDefaultThreshSN);
  const auto levelRule = SettingOr(settings, &CSumPeakFinderParameter::Get_AreaBaseline,
                                   CSumPeakFinderParameter::kDefaultAreaBaseline);

  // Lists are joined by the limits of their peaks.
  SumPeakDetection detection(settings, noise, m_areaWidth, {true, true, wanted.limitedCount});
  int error = detection.Prepare(intensities, m_baseLineFilter, m_background);
  if (error != CQTXError::QTX_OK) return error;
  CSumPeakFinderResult found, added;
  for (const auto& pass : kPasses) {
    // The detection refers to these settings, so a change reaches the next scan without another
    // Prepare().
    if (settings.Has_ResolutionMode()) {
      settings.Set_Resolution(resolution * pass.resolution, minimalSummationWidth);
      minimalSummationWidth = kMinimalSummationWidth;
    } else {
      settings.Set_PeakWidth(peakWidth * pass.peakWidth);
      settings.Set_ThreshSN(threshold / std::sqrt(pass.peakWidth));
    }
    error = detection.FindPeaks(added);
    if (error == CQTXError::QTX_OK) error = detection.CompletePeaks(added);
    if (error != CQTXError::QTX_OK) return error;
    // CompletePeaks() fails without a calibrator when areas are wanted, as they are here, so the
    // pointer is set at this point.
    MergePeakList(found, added, *detection.Calibrator(), *intensities, levelRule);
  }
  // Each list was limited by itself, but joined they may exceed the number again.
  if (wanted.limitedCount) LimitNumberOfPeaks(settings, found);
  m_result = std::move(found);
  return error;
}

void SumPeakFinder::GetResult(CResult& result, int& error) {
  const bool isDelivered = DeliverPeaks(m_result, 0, std::numeric_limits<int>::max(), result);
  error = isDelivered ? CQTXError::QTX_OK : CQTXError::SUMPEAKFINDER_WRONG_RESULTCLASS;
}

void SumPeakFinder::PreparePointDetect(std::vector<double>* /*x*/, std::vector<double>* y,
                                       int& error) {
  // Without intensities the spectrum kept before stays in place.
  error = y != nullptr ? CQTXError::QTX_OK : CQTXError::SUMPEAKFINDER_ARRAY;
  if (y != nullptr) m_preparedIntensities = *y;
}

bool SumPeakFinder::PointDetect(double mass, CResult& result, int& error) {
  const CCalibrator* calibrator = UsableCalibrator(m_parameter);
  if (calibrator == nullptr) {
    m_result.Clear();
    error = CQTXError::SUMPEAKFINDER_NOCALIB;
    return false;
  }
  Wanted wanted = WantedBySettings();
  // The limit on the number could remove the peak asked for in favour of others elsewhere in the
  // spectrum.
  wanted.limitedCount = false;
  std::vector<double> intensities = m_preparedIntensities;
  error = FindPeaks(&intensities, *MakeNoise(), wanted);
  if (error != CQTXError::QTX_OK) return false;

  bool overlapping = false;
  m_parameter.Get_CentroidMultiplePeaks(overlapping);
  const double tolerance = overlapping ? OverlapTolerance(mass) : PointTolerance(mass);
  const auto nearest = NearestToMass(m_result.m_dDoubleIndex, *calibrator, mass, tolerance);
  // No peak within the tolerance gives false with the error still at QTX_OK.
  if (!nearest) return false;
  const bool isDelivered = DeliverPeaks(m_result, *nearest, *nearest, result);
  if (!isDelivered) error = CQTXError::SUMPEAKFINDER_WRONG_RESULTCLASS;
  return isDelivered;
}

void SumPeakFinder::EnhanceResult(const std::vector<double>* x, const std::vector<double>* y,
                                  int& error) {
  if (x == nullptr || y == nullptr) {
    error = CQTXError::SUMPEAKFINDER_ARRAY;
    return;
  }
  std::vector<double> masses, widths, heights;
  LocEnhanceResult(x, y, masses, widths, heights, error);
  // Values that don't match the list in number are not taken over, and error keeps what
  // LocEnhanceResult() reported.
  if (masses.size() != m_result.m_dMass.size()) return;

  // The values come in ascending order.
  m_result.Sort(CPeakOrder::SORT_MASS_DESC);
  // Read backwards, masses of 100, 200 and 300 meet rows sorted as 300, 200 and 100. Sorting has
  // to come first, since it needs the old masses to bring the other columns into line.
  m_result.m_dMass.assign(masses.rbegin(), masses.rend());
  m_result.m_dWidth.assign(widths.rbegin(), widths.rend());
  m_result.m_dIntensity.assign(heights.rbegin(), heights.rend());
}

int SumPeakFinder::DIndexToMass(double dIndex, double& mass) const {
  const CCalibrator* calibrator = UsableCalibrator(m_parameter);
  if (calibrator == nullptr) return CQTXError::SUMPEAKFINDER_NOCALIB;
  mass = calibrator->DIndexToMass(dIndex);
  return CQTXError::QTX_OK;
}

int SumPeakFinder::DIndexToMass(CSumPeakFinderResult& result) const {
  const CCalibrator* calibrator = UsableCalibrator(m_parameter);
  if (calibrator == nullptr) return CQTXError::SUMPEAKFINDER_NOCALIB;
  // A list without fractional indices is no error: it ends with no masses and QTX_OK. A failed
  // conversion clears the masses too, but returns SUMPEAKFINDER_NOCALIB.
  result.m_bMass =
      result.m_bDoubleIndex &&
      calibrator->DIndexToMass(result.m_dDoubleIndex, result.m_dMass) == CQTXError::QTX_OK;
  if (!result.m_bMass) result.m_dMass.clear();
  return result.m_bMass || !result.m_bDoubleIndex ? CQTXError::QTX_OK
                                                  : CQTXError::SUMPEAKFINDER_NOCALIB;
}

}  // namespace ZELM::QTX::internal
