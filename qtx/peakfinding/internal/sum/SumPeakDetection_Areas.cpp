/*
 * Turns the positions found by a scan into complete peaks: limits, areas and widths, then
 * centroids if asked for, then intensities above the line between the limits. The order of these
 * steps is fixed, because later ones read columns that earlier ones wrote into the list. Areas and
 * widths are computed on a copy of the list and carried back row by row. The last steps lower
 * intensities and signal-to-noise ratios and may drop rows.
 */
#include <algorithm>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/peakfinding/AreaWidth.h"
#include "qtx/peakfinding/internal/PeakDelivery.h"
#include "qtx/peakfinding/internal/PeakValues.h"
#include "qtx/peakfinding/internal/SearchLimits.h"
#include "qtx/peakfinding/internal/sum/SumPeakDetection.h"

namespace ZELM::QTX::internal {
namespace {

// Of a Gaussian with the area 1 and the full width 1 at half maximum: 2 sqrt(ln 2 / pi).
constexpr double kHeightOfUnitGaussian = 0.9394372786996513;

}  // namespace

int SumPeakDetection::CompletePeaks(CSumPeakFinderResult& peaks) const {
  const double percent = CentroidPercent();
  bool overlapping = false, considerValleys = false;
  m_settings.Get_CentroidMultiplePeaks(overlapping);
  m_settings.Get_CentroidMultiplePeaksConsiderValleys(considerValleys);
  // Without a calibrator the centroids of overlapping peaks are left out, but a percentage other
  // than 0 still leads to FindAreasAndWidths(), which then fails with SUMPEAKFINDER_NOCALIB. A
  // list that needs neither centroids nor areas nor widths passes without a calibrator.
  if (m_calibrator == nullptr) overlapping = false;
  const bool centroids = overlapping || percent != 0.0;

  if (centroids || m_wanted.areas || m_wanted.widths) {
    // Centroids are searched between the limits that come with the areas.
    const int error = FindAreasAndWidths(peaks, centroids || m_wanted.areas);
    if (error != CQTXError::QTX_OK) return error;
  }
  if (overlapping) {
    considerValleys ? CentroidBetweenValleys(peaks) : CentroidOverlappingPeaks(peaks);
  } else if (centroids) {
    CentroidPeaks(peaks);
  }
  // Centroids may have moved the limits, so the intensities there are set after them and before
  // SubtractLevels() draws its line. The limit on the number comes last, when rows have gone and
  // the heights are final.
  peaks.SetEndPointIntensity(m_intensities);
  SubtractLevels(peaks);
  LowerToAreas(peaks);
  if (m_wanted.limitedCount) LimitNumberOfPeaks(m_settings, peaks);
  return CQTXError::QTX_OK;
}

// The sums take half of the peak width.
SummationWidths SumPeakDetection::WidthsForAreas() const {
  // Varying widths come first. Otherwise one width serves the whole spectrum: the set peak width,
  // or the constant width in points converted at the mean mass, or 0.1 if that conversion fails. A
  // set width of 0.4 gives sums of 0.2.
  if (auto varying = VaryingWidths(0, LastIndex(), 0.5)) return *std::move(varying);

  double width;
  if (!m_settings.Get_PeakWidth(width) &&
      m_calibrator->IndexWidthToMass(MeanMass(), ConstantWidth(), width) != CQTXError::QTX_OK) {
    width = 0.1;
  }
  return SummationWidths::Of(0.5 * width, *m_calibrator, m_intensities->size());
}

int SumPeakDetection::FindAreasAndWidths(CSumPeakFinderResult& peaks, bool areas) const {
  if (m_calibrator == nullptr) return CQTXError::SUMPEAKFINDER_NOCALIB;
  if (peaks.Size() == 0) return CQTXError::QTX_OK;

  CPeakFinderResult records;
  CopyPeaks(peaks, 0, LastIndex(), records);
  // They come back in the order that the list is said to have: that of the scan.
  records.SetSorted(true);
  records.SetSortCriteria(CPeakOrder::SORT_DOUBLEINDEX_ASC);

  using Settings = CSumPeakFinderParameter;
  const auto strategy =
      SettingOr(m_settings, &Settings::Get_AreaWidthStrategy, Settings::kDefaultAreaWidthStrategy);
  const auto levelRule =
      SettingOr(m_settings, &Settings::Get_AreaBaseline, Settings::kDefaultAreaBaseline);
  bool overlapping = false;
  m_settings.Get_CentroidMultiplePeaks(overlapping);
  const auto areaStrategy = overlapping ? CArea::CUBICS
                                        : SettingOr(m_settings, &Settings::Get_AreaStrategy,
                                                    Settings::kDefaultAreaStrategy);

  const SummationWidths summation = WidthsForAreas();
  int error = CQTXError::QTX_OK;
  m_areaWidth = CAreaWidth(strategy);
  m_areaWidth.FindAreaAndWidth(*m_calibrator, m_intensities, &records, error, summation.bounds,
                               summation.widths, areas, m_wanted.widths, levelRule, areaStrategy);
  if (error != CQTXError::QTX_OK) return error;

  const std::vector<tagPeakFinderResult>& completed = records.GetResultRef();
  // Rows match by position, so the records have to stay in the order of the list. Set values are
  // copied in any case, but a column is marked as present only on request. Centroids request areas
  // too, to get the limits.
  const auto take = [&](const PeakValue<double>& value, bool isWanted) {
    for (std::size_t i = 0; i < completed.size(); ++i) {
      if (value.IsSet(completed[i])) value.Column(peaks)[i] = value.Get(completed[i]);
    }
    if (isWanted) value.SetPresent(peaks, true);
  };
  take(PeakValues::kArea, areas);
  take(PeakValues::kStartIdx, areas);
  take(PeakValues::kEndIdx, areas);
  take(PeakValues::kWidth, m_wanted.widths);
  return CQTXError::QTX_OK;
}

// The area in units of intensity times mass, without a baseline.
double SumPeakDetection::Integrate(double start, double end) const {
  const auto nearest = [&](double index) {
    return std::clamp(RoundedIndex(index), 0, LastIndex());
  };
  const int first = nearest(start);
  const int last = nearest(end);
  double area = 0.0, massPerPoint = 0.0;
  int error;
  CArea().IntegrateOverIndex(area, m_intensities, first, last, CArea::NO_LEVELS, error);
  // The mass of one point is taken at the middle of the range, for 10 to 20 at index 15, and
  // stands for all its points. If it comes out as 0, the area stays in units of intensity times
  // index.
  m_calibrator->IndexWidthToMass(m_calibrator->DIndexToMass(0.5 * first + 0.5 * last), 1.0,
                                 massPerPoint);
  return massPerPoint == 0.0 ? area : area * massPerPoint;
}

// Intensities count from the line between the limits of their peaks. Next to a higher neighbour the
// line can lie above the data: what doesn't rise above it is no peak, and an area below it is none.
void SumPeakDetection::SubtractLevels(CSumPeakFinderResult& peaks) const {
  const auto rule = SettingOr(m_settings, &CSumPeakFinderParameter::Get_AreaBaseline,
                              CSumPeakFinderParameter::kDefaultAreaBaseline);
  const bool hasLevels = rule == CArea::LEVELS_AT_LIMITS || rule == CArea::LEVELS_OUTSIDE_LIMITS;
  if (!hasLevels || m_calibrator == nullptr || !peaks.m_bStartIdx || !peaks.m_bEndIdx) return;

  std::vector<double> startMasses, endMasses;
  if (m_calibrator->DIndexToMass(peaks.m_dStartIdx, startMasses) != CQTXError::QTX_OK ||
      m_calibrator->DIndexToMass(peaks.m_dEndIdx, endMasses) != CQTXError::QTX_OK) {
    return;
  }
  std::vector<unsigned int> kept;
  for (unsigned int i = 0; i < peaks.m_dIntensity.size(); ++i) {
    const double width = endMasses[i] - startMasses[i];
    // No line can be drawn for a peak without extent or without a known start, so it stays
    // unchanged.
    if (width == 0.0 || PeakValues::kStartIdx.IsMarker(peaks.m_dStartIdx[i])) {
      kept.push_back(i);
      continue;
    }
    // With limits at masses 100.0 and 100.4, intensities of 20 and 60 there and the peak at 100.1,
    // the level is 20 + 0.25 * 40 = 30. An intensity of 150 becomes 120, and a ratio of 10 becomes
    // 8.
    const double start = peaks.m_dStartIntensity[i];
    const double level =
        start + (peaks.m_dMass[i] - startMasses[i]) / width * (peaks.m_dEndIntensity[i] - start);
    double& intensity = peaks.m_dIntensity[i];
    double& ratio = peaks.m_dSNRatio[i];
    // The ratio shrinks by the same factor as the intensity, so it has to be scaled before the
    // level is taken off.
    if (intensity != 0.0 && !PeakValues::kSNRatio.IsMarker(ratio)) {
      ratio *= (intensity - level) / intensity;
    }
    intensity -= level;
    if (peaks.m_bBaseline) peaks.m_dBaseline[i] += level;
    if (peaks.m_dArea[i] <= 0.0) peaks.m_dArea[i] = PeakValues::kArea.Filler();
    if (!(intensity <= 0.0)) kept.push_back(i);
  }
  if (kept.size() < peaks.m_dIntensity.size()) peaks.KeepRows(kept);
}

// No peak is higher than a Gaussian with its area and width. What falls below the threshold goes.
void SumPeakDetection::LowerToAreas(CSumPeakFinderResult& peaks) const {
  const bool use = SettingOr(m_settings, &CSumPeakFinderParameter::Get_IntensitiesFromAreaWidth,
                             CSumPeakFinderParameter::kDefaultIntensitiesFromAreaWidth);
  if (!use || !m_wanted.areas || !m_wanted.widths) return;

  const double threshold = ThresholdSN();
  std::vector<unsigned int> kept;
  for (unsigned int i = 0; i < peaks.m_dIntensity.size(); ++i) {
    const double area = peaks.m_dArea[i];
    const double width = peaks.m_dWidth[i];
    // An area of 2 and a width of 0.1 allow a height of about 18.8. An intensity of 25 is lowered
    // to it, a ratio of 10 falls to about 7.5, and the baseline takes up the difference of 6.2.
    const double height = area * kHeightOfUnitGaussian / width;
    const bool isKnown = !PeakValues::kArea.IsMarker(area) && !PeakValues::kWidth.IsMarker(width);
    double& intensity = peaks.m_dIntensity[i];
    double& ratio = peaks.m_dSNRatio[i];
    const bool hasRatio = !PeakValues::kSNRatio.IsMarker(ratio);
    if (isKnown && intensity > height) {
      if (hasRatio) ratio *= height / intensity;
      if (peaks.m_bBaseline) peaks.m_dBaseline[i] += intensity - height;
      intensity = height;
    }
    // This also tests peaks that weren't lowered here, since SubtractLevels() may have reduced
    // their ratio. A peak without a ratio stays.
    if (!hasRatio || !(ratio < threshold)) kept.push_back(i);
  }
  if (kept.size() < peaks.m_dIntensity.size()) peaks.KeepRows(kept);
}

}  // namespace ZELM::QTX::internal
