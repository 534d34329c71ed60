/*
 * Keeps two views of one spectrum in step: the residual intensities per point and the working
 * peaks. FindMostIntensivePeak takes the strongest working peak and tests it against the noise at
 * its point. It leaves the working intensity of a returned peak as it is, so the caller has to
 * follow with CorrectPeakIntensities or ClearPeakRange, which lower both views; otherwise the same
 * peak comes up again until IsExhausted stops it. All changes go to the data passed to the
 * constructor, so data and settings must outlive the queue.
 */
#include "qtx/kirn/internal/detect/CandidateQueue.h"

#include <algorithm>
#include <numeric>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

CandidateQueue::CandidateQueue(CKirnInputData& data, const KirnSettings& settings)
    : m_data(data), m_settings(settings) {
  // Only residuals are cleared here. Peaks inside such a region stay in the working list, and
  // StandsOut turns them away later because their residual is 0.
  ClearSaturatedRegions();
}

// A region reaches to where the signal has fallen to the minimum intensity.
void CandidateQueue::ClearSaturatedRegions() {
  std::vector<double>& residual = m_data.m_intensitiesResidual;
  const int from = m_data.m_pCalibrator->MassToIndex(m_settings.startMass);
  const int to = m_data.m_pCalibrator->MassToIndex(m_settings.endMass);
  for (int i = from; i < to; ++i) {
    if (!(residual[i] > m_settings.maximumIntensity)) continue;
    // With a minimum of 10 and a maximum of 1000, the residuals 5, 50, 2000, 40, 8 become 0, 0, 0,
    // 0, 8: begin stops on the 5, which is cleared too, and end on the 8, which is kept.
    int begin = i, end = i;
    while (begin > from && residual[begin] > m_settings.minimumIntensity) --begin;
    while (end < to && residual[end] > m_settings.minimumIntensity) ++end;
    std::fill(residual.begin() + begin, residual.begin() + end, 0.0);
    i = end;
  }
}

std::optional<int> CandidateQueue::FindMostIntensivePeak() {
  const double leastSNRatio = std::max(1.5, 0.5 * m_settings.threshSN);
  while (true) {
    const int peak = m_data.workingPeaks.IndexOfMostIntensivePeakInRange(m_settings.startMass,
                                                                         m_settings.endMass);
    if (peak < 0) return std::nullopt;
    if (IsExhausted(peak)) {
      m_data.workingPeaks.Deactivate(peak);
      continue;
    }
    const int point = RoundedIndex(m_data.workingPeaks[peak].doubleIndex);
    const double threshold = leastSNRatio * (*m_data.m_pAverageDeviations)[point];
    const double intensity = m_data.workingPeaks[peak].intensity;
    // The remaining peaks are no stronger, so one weak peak ends the whole search. Peaks set to
    // zero below also end up here.
    if (intensity <= 0.5 * m_settings.minimumIntensity || intensity <= 0.1 * threshold)
      return std::nullopt;

    if (StandsOut(point, threshold)) {
      m_data.peaksUnassigned.SetIntensity(peak, 0.0);
      return peak;
    }
    m_data.workingPeaks.SetIntensity(peak, 0.0);
  }
}

// A series that comes to nothing is cleared around its first peak, which may lie below the
// candidate and leave that as it was.
bool CandidateQueue::IsExhausted(int peak) {
  constexpr int kMostRepetitions = 3;
  m_repetitions = peak == m_lastMostIntensivePeak ? m_repetitions + 1 : 0;
  m_lastMostIntensivePeak = peak;
  // The first sighting counts as 0, so the fifth in a row reaches 4 and is refused.
  if (m_repetitions <= kMostRepetitions) return false;
  m_lastMostIntensivePeak = m_repetitions = 0;
  return true;
}

// At its point, and in the mean of the seven points around it.
bool CandidateQueue::StandsOut(int point, double threshold) const {
  constexpr int kReach = 3;
  const double residual = m_data.m_intensitiesResidual[point];
  if (!(residual > threshold && residual > m_settings.minimumIntensity)) return false;
  if (point < kReach || point >= m_data.n_data_points - kReach) return true;
  const auto centre = m_data.m_intensitiesData.begin() + point;
  // The sum runs over the measured data, not the residual. For a threshold of 30 it must reach 7 *
  // 30 = 210.
  return std::accumulate(centre - kReach, centre + kReach + 1, 0.0) >= (2 * kReach + 1) * threshold;
}

// A little more than the curve is subtracted, so that its flanks do not return as candidates.
void CandidateQueue::CorrectPeakIntensities(const tagKirnFinderResult& record) {
  constexpr double kExcess = 1.2;
  const std::vector<double>& curve = record.PatternProfile;
  const int start = RoundedIndex(record.StartIndexPattern);
  const int count = std::min(static_cast<int>(curve.size()), m_data.n_data_points - start);
  if (count <= 0) return;
  // The first point serves as the floor, and only the height above it is enlarged: a floor of 10
  // and a value of 110 give 10 + 1.2 * 100 = 130. An empty curve has already returned above, so
  // curve[0] exists.
  const auto explained = [&](int k) { return curve[0] + kExcess * (curve[k] - curve[0]); };

  for (int k = 0; k < count; ++k) {
    double& residual = m_data.m_intensitiesResidual[start + k];
    residual = std::max(residual - explained(k), 0.0);
  }
  const CCalibrator& calibrator = *m_data.m_pCalibrator;
  KirnPeakList& peaks = m_data.workingPeaks;
  for (const int i : peaks.IndicesOfPeaksInMassRange(calibrator.IndexToMass(start),
                                                     calibrator.IndexToMass(start + count - 1))) {
    // The range is looked up by mass, so a peak at its edge may round to a point just outside the
    // curve.
    const int k = std::clamp(RoundedIndex(peaks[i].doubleIndex) - start, 0, count - 1);
    peaks.SetIntensity(i, peaks[i].intensity - explained(k));
  }
}

void CandidateQueue::ClearPeakRange(int firstPeak) {
  constexpr double kWidth = 0.5;  // in m/z
  constexpr int kReachOnCoarseAxis = 5;
  const CCalibrator& calibrator = *m_data.m_pCalibrator;
  KirnPeakList& peaks = m_data.workingPeaks;
  const tagKirnPeak& peak = peaks[firstPeak];
  double points = 0.0;
  calibrator.MassWidthToIndex(peak.mass, kWidth, points);
  int begin = RoundedIndex(peak.doubleIndex - 0.5 * points);
  int end = RoundedIndex(peak.doubleIndex + 0.5 * points);
  // On a coarse axis both ends can round to one point: 0.4 points around 1000.2 give 1000 twice,
  // which would clear nothing. The range then becomes 995 to 1005.
  if (begin == end) {
    begin -= kReachOnCoarseAxis;
    end += kReachOnCoarseAxis;
  }
  begin = std::max(begin, 0);
  end = std::clamp(end, begin, m_data.n_data_points);

  std::fill(m_data.m_intensitiesResidual.begin() + begin,
            m_data.m_intensitiesResidual.begin() + end, 0.0);
  for (const int i : peaks.IndicesOfPeaksInMassRange(calibrator.IndexToMass(begin),
                                                     calibrator.IndexToMass(end))) {
    peaks.SetIntensity(i, 0.0);
  }
}

}  // namespace ZELM::QTX::internal
