// The maxima of a prepared spectrum.

#include <cmath>
#include <limits>

#include "qtx/peakfinding/internal/SearchLimits.h"
#include "qtx/peakfinding/internal/StandsOut.h"
#include "qtx/peakfinding/internal/standard/PeakFinder.h"

namespace ZELM::QTX {

using namespace internal;

// Each turn of the slope is tested by AnalyzeMaximum and then completed. Merging needs the whole
// list, so it comes last, and until then the peaks keep their maxima and get no areas.
CMSPeakList CPeakFinder::FindPeaks(const Settings& settings, double startMass,
                                   double endMass) const {
  const unsigned int algorithm = SettingOr(settings, &Settings::Get_PeakDetectionAlgorithm,
                                           Settings::kDefaultPeakDetectionAlgorithm);
  const bool isCentroid = algorithm == Settings::CENTROIDS;
  if (m_slope.empty() || !(isCentroid || algorithm == Settings::MAXIMA ||
                           algorithm == Settings::MAXIMA_WITHOUT_AREAS)) {
    return {};
  }
  const bool merges =
      isCentroid && SettingOr(settings, &Settings::Get_CentroidMultiplePeaks, false);
  double least = SettingOr(settings, &Settings::Get_MinimumIntensity, 0.0);
  double most = SettingOr(settings, &Settings::Get_MaximumIntensity, 0x1p1023);
  // An upper limit of 0 means none, unless the lower one is negative.
  if (most == 0.0 && least >= 0.0) most = std::numeric_limits<double>::max();
  const double percent = SettingOr(settings, &Settings::Get_RelativeThresholdBasePeak, 0.0);
  least = std::max(least, m_highest * percent / 100.0);
  const double thresholdSN = PositiveThreshSN(settings);

  CMSPeakList peaks;
  const int end = endMass != 0.0 ? FindIndex(endMass) : Size();
  // SlopeTurnsAt looks back to i - 1, so the walk starts one point after the first.
  for (int i = (startMass != 0.0 ? FindIndex(startMass) : 0) + 1; i < end; ++i) {
    if (!SlopeTurnsAt(i)) continue;
    const double noiseThreshold = NoiseAt(m_x[i]) * thresholdSN;
    const double threshold = std::max(noiseThreshold, least);
    std::optional<CMSPeakEntry> peak = AnalyzeMaximum(i, noiseThreshold, threshold, most);
    if (!peak) continue;
    if (isCentroid && !merges) CentroidAlone(settings, *peak);
    // The centroid may have brought another height than the one AnalyzeMaximum tested. Here a
    // height equal to the threshold fails, while for plain maxima it passes.
    if (isCentroid && !(peak->intensity > threshold)) continue;
    Complete(settings, *peak, !merges && algorithm != Settings::MAXIMA_WITHOUT_AREAS);
    peaks.push_back(*peak);
  }
  if (!merges) return peaks;
  return SettingOr(settings, &Settings::Get_CentroidMultiplePeaksConsiderValleys, false)
             ? MergeMultiplePeaksWithValleys(settings, peaks)
             : MergeMultiplePeaks(settings, peaks);
}

// The slope turns between the points i - 1 and i. A Gaussian that was smoothed over 0.7 of its
// width has a curvature of 0.7 times its height over the square of the reach; a seventh of that
// will do.
std::optional<CMSPeakEntry> CPeakFinder::AnalyzeMaximum(int i, double noiseThreshold,
                                                        double threshold,
                                                        double maximumIntensity) const {
  const int reach = m_smoothingWidth;
  const double before = m_curvature[i - 1], after = m_curvature[i];
  // A seventh of 0.7 is the tenth used here: a threshold of 50 and a reach of 5 ask for a
  // curvature below -0.2. The sum counts when both points curve down, the lower one when only one
  // does.
  if (!(std::min({before, after, before + after}) < -noiseThreshold / 10.0 / reach / reach)) {
    return std::nullopt;
  }
  CMSPeakEntry peak;
  // The highest point within the reach counts, as smoothing may have shifted the turn away from
  // it.
  peak.intensity = *std::max_element(m_y.begin() + std::max(i - reach, 1),
                                     m_y.begin() + i + std::min(reach + 1, Size() - i));
  if (!(threshold <= peak.intensity && peak.intensity <= maximumIntensity)) return std::nullopt;

  peak.apex = m_y[i] > m_y[i - 1] ? i : i - 1;
  // Slopes of 3 and -1 put the top three quarters of the way to point i. The divisor is positive,
  // since SlopeTurnsAt has seen a rise before the turn and none after it.
  peak.position = std::lerp(m_x[i - 1], m_x[i], m_slope[i - 1] / (m_slope[i - 1] - m_slope[i]));
  // The smoothed flanks give the limits of the peak. From there left and right go on down the
  // unsmoothed signal to its valleys, which serve only for the half heights and the rise.
  int left = peak.m_StartIdx = EndOfFlank(i - 1, 1, -1);
  int right = peak.m_EndIdx = EndOfFlank(i, Size() - 1, +1);
  while (left > 0 && m_y[left - 1] < m_y[left]) --left;
  while (right < Size() - 1 && m_y[right + 1] < m_y[right]) ++right;
  const Crossing leftHalf = HalfHeightCrossing(left, i, +1, peak.intensity);
  const Crossing rightHalf = HalfHeightCrossing(right, i, -1, peak.intensity);
  peak.width = rightHalf.position - leftHalf.position;
  // With the apex at 20 and crossings at 17.5 and 24 this gives 5 points.
  peak.points = 2.0 * std::min(peak.apex - leftHalf.index, rightHalf.index - peak.apex);
  peak.rise = peak.intensity - std::max(m_y[left], m_y[right]);
  // Written as a negation, so that a width that is NaN is dropped too.
  if (!(peak.width > 0.0 && std::isfinite(peak.position))) return std::nullopt;
  // An estimated noise is lower than others.
  const double leastHeight = m_calibratorOfNoise ? noiseThreshold : 2.2 * noiseThreshold;
  // Dividing by the smoothed part turns the reach back into a peak width: 7 points stand for 10.
  if (!StandsOut(m_y, peak.apex, reach / kSmoothedPart, leastHeight)) return std::nullopt;
  return peak;
}

// Where the flank from a valley towards the point i is half as high over the valley as the peak.
CPeakFinder::Crossing CPeakFinder::HalfHeightCrossing(int valley, int i, int direction,
                                                      double height) const {
  // A valley of 20 under a peak of 100 gives a level of 60.
  const double level = (m_y[valley] + height) / 2.0;
  int k = valley;
  while (k != i && m_y[k] < level) k += direction;
  // The level lies behind k, unless the walk has stopped short of it.
  const bool isPassed = direction > 0 ? m_y[k] > level : m_y[k] >= level;
  // The pair a, b encloses the level, or is the next one uphill if the walk ended at i below it;
  // the line through that pair is then extended. Clamping keeps both points inside the spectrum.
  const int a = std::clamp(isPassed == (direction > 0) ? k - 1 : k, 0, Size() - 2), b = a + 1;
  // Heights of 50 and 90 around a level of 60 give a quarter. Equal heights would divide by zero,
  // so the middle is taken.
  const double part = m_y[a] == m_y[b] ? 0.5 : (level - m_y[a]) / (m_y[b] - m_y[a]);
  return {a + part, std::lerp(m_x[a], m_x[b], part)};
}

// Position and limits have to be final by now, since the noise is read at the one and the area
// taken between the others.
void CPeakFinder::Complete(const Settings& settings, CMSPeakEntry& peak, bool withArea) const {
  peak.snRatio = peak.intensity / NoiseAt(peak.position);
  if (!withArea) return;
  int error;
  CArea().IntegrateOverMass(
      peak.area, &m_x, &m_y, peak.m_StartIdx, peak.m_EndIdx,
      SettingOr(settings, &Settings::Get_AreaBaseline, Settings::kDefaultAreaBaseline), error);
  // A failed integration costs the peak its area but doesn't remove it from the list.
  if (error != CQTXError::QTX_OK) peak.area = std::numeric_limits<double>::quiet_NaN();
}

}  // namespace ZELM::QTX
