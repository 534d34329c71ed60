#include "qtx/peakfinding/internal/sum/SumPeakDetection.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <utility>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {
namespace {

// The sums on one side of a place take this part of the peak width. Noise moves a top least at 0.9;
// shorter sums part neighbours better.
constexpr double kSummedPart = 0.8;

}  // namespace

int SumPeakDetection::Prepare(std::vector<double>* intensities, KeptFilter& filter,
                              SpectrumBackground& background) {
  if (intensities == nullptr || intensities->empty() ||
      intensities->size() > std::numeric_limits<int>::max()) {
    return CQTXError::SUMPEAKFINDER_ARRAY;
  }
  m_intensities = intensities;
  m_calibrator = UsableCalibrator(m_settings);

  background.Clear(filter);
  CBaseLineParameter* baseLine = nullptr;
  CFunction noise;
  m_settings.Get_BaseLineParameter(baseLine);
  if (m_settings.Get_Noise(noise)) background.noiseFunction = std::move(noise);
  int error = background.SubtractBaseLine(baseLine, *intensities, filter);
  if (error == CQTXError::QTX_OK) error = m_noise.Estimate(*intensities, m_calibrator, background);
  m_baseLine = background.baseLine ? &*background.baseLine : nullptr;
  return error;
}

void SumPeakDetection::SetLimits() {
  m_limits = {};
  double percent, minimum;
  if (m_settings.Get_RelativeThresholdBasePeak(percent)) {
    double highest = std::numeric_limits<double>::lowest();
    for (const double intensity : *m_intensities) highest = std::max(highest, intensity);
    m_limits.minimumIntensity = std::max(m_limits.minimumIntensity, highest * percent / 100.0);
  }
  if (m_settings.Get_MinimumIntensity(minimum)) {
    m_limits.minimumIntensity = std::max(m_limits.minimumIntensity, minimum);
  }
  m_settings.Get_MaximumIntensity(m_limits.maximumIntensity);

  m_firstIndex = 0;
  m_lastIndex = LastIndex();
  const auto indexOf = [&](double mass) {
    // Far beyond the spectrum a calibration need not have an inverse.
    const auto [lowest, highest] =
        std::minmax({m_calibrator->IndexToMass(0), m_calibrator->IndexToMass(LastIndex())});
    return std::clamp(m_calibrator->MassToIndex(std::clamp(mass, lowest, highest)), 0, LastIndex());
  };
  if (m_settings.Get_StartMass(m_limits.startMass) && m_calibrator != nullptr) {
    m_firstIndex = indexOf(m_limits.startMass);
  }
  if (m_settings.Get_EndMass(m_limits.endMass) && m_calibrator != nullptr) {
    m_lastIndex = indexOf(m_limits.endMass);
  }

  // Heights that follow from areas are judged when they are known.
  const bool fromAreas =
      SettingOr(m_settings, &CSumPeakFinderParameter::Get_IntensitiesFromAreaWidth,
                CSumPeakFinderParameter::kDefaultIntensitiesFromAreaWidth);
  m_limits.thresholdSN = fromAreas && m_wanted.areas && m_wanted.widths ? 0.0 : ThresholdSN();
}

double SumPeakDetection::ThresholdSN() const {
  const double threshold = SettingOr(m_settings, &CSumPeakFinderParameter::Get_ThreshSN,
                                     CSumPeakFinderParameter::kDefaultThreshSN);
  return std::max(threshold, 0.0);
}

double SumPeakDetection::MeanMass() const {
  return 0.5 * (m_calibrator->IndexToMass(LastIndex()) + m_calibrator->IndexToMass(0));
}

// How many data points the width takes on average between two of them.
int SumPeakDetection::PointsOf(double massWidth, int first, int last) const {
  constexpr double kLargestPartOfMass = 0.05;
  const double start = m_calibrator->IndexToMass(first), end = m_calibrator->IndexToMass(last);
  massWidth = std::min(massWidth, kLargestPartOfMass * 0.5 * (start + end));
  const double points =
      start == end ? massWidth : massWidth * (last - first) / std::abs(end - start);
  return std::clamp(RoundedIndex(points), 1, static_cast<int>(m_intensities->size() / 2) + 1);
}

// For sums that are the same everywhere.
int SumPeakDetection::ConstantWidth() const {
  int points = 0;
  double width, resolution, endWidth;
  int steps;
  if (m_settings.Get_SummationWidth(points)) {
    if (points > 0) return points;
  } else if (m_calibrator == nullptr) {
    // Widths in mass units say nothing about data points.
  } else if (m_settings.Get_Resolution(resolution, points)) {
    width = MeanMass() / std::max(1.0, resolution);
    return std::max(PointsOf(width * kSummedPart, 0, LastIndex()), points);
  } else if (m_settings.Get_VaryingPeakWidth(width, endWidth, steps)) {
    return PointsOf(0.5 * (width + endWidth) * kSummedPart, 0, LastIndex());
  } else if (m_settings.Get_PeakWidth(width)) {
    return PointsOf(width * kSummedPart, 0, LastIndex());
  }
  return CSumPeakFinderParameter::kDefaultSummationWidth;
}

// For sums over a part of the peak width. Nothing when it is the same everywhere, or cannot be
// found.
std::optional<SummationWidths> SumPeakDetection::VaryingWidths(int first, int last,
                                                               double part) const {
  if (m_calibrator == nullptr) return std::nullopt;
  SummationWidths summation;
  double resolution, startWidth, endWidth;
  int points, steps;
  if (m_settings.Get_Resolution(resolution, points)) {
    const int error =
        CCalibrationTools().CalcPointWidth(*m_calibrator, first, last, resolution / part,
                                           std::max(points, 0), summation.bounds, summation.widths);
    if (error == CQTXError::QTX_OK) return summation;
  } else if (m_settings.Get_VaryingPeakWidth(startWidth, endWidth, steps)) {
    // The widths are those at the ends of the spectrum, whichever part of it is searched. Where the
    // peaks are wide, sums for their mean width still do, and part doublets better.
    const bool isGiven = m_settings.Get_SummationWidth(points);
    const int longest = ConstantWidth();
    steps = std::min(steps, LastIndex());
    const auto startOf = [&](std::int64_t k) { return static_cast<int>(k * LastIndex() / steps); };
    for (int k = 0; steps > 1 && k < steps; ++k) {
      const int start = startOf(k), end = startOf(k + 1);
      if (end < first || start > last) continue;
      const double width = startWidth + (endWidth - startWidth) * k / (steps - 1);
      summation.bounds.push_back(std::max(start, first));
      summation.widths.push_back(isGiven ? longest
                                         : std::min(longest, PointsOf(part * width, start, end)));
    }
    summation.bounds.push_back(last);
    if (!summation.widths.empty()) return summation;
  }
  return std::nullopt;
}

// Reaches beyond the range, as the sums for a peak at its end do.
SummationWidths SumPeakDetection::WidthsForScan() const {
  const auto first = static_cast<unsigned int>(m_firstIndex);
  const auto last = static_cast<unsigned int>(m_lastIndex);
  SummationWidths summation =
      VaryingWidths(m_firstIndex, m_lastIndex, kSummedPart)
          .value_or(SummationWidths{{first, last}, {static_cast<unsigned int>(ConstantWidth())}});
  if (first <= last) {
    summation.bounds.front() = first - std::min(first, 2 * summation.widths.front());
    summation.bounds.back() += std::min(LastIndex() - last, 2 * summation.widths.back());
  }
  return summation;
}

int SumPeakDetection::ScannedWidthAt(int index) const {
  const auto& [bounds, widths] = m_scanned;
  const auto next = std::upper_bound(bounds.begin(), bounds.end() - 1, std::max(index, 0));
  return static_cast<int>(widths[std::max<std::ptrdiff_t>(next - bounds.begin() - 1, 0)]);
}

int SumPeakDetection::FindPeaks(CSumPeakFinderResult& peaks) {
  SetLimits();
  m_scanned = WidthsForScan();
  const int error = ScanForPeaks(*m_intensities, m_scanned, m_limits, m_calibrator, m_noise, peaks);
  if (error == CQTXError::QTX_OK && m_baseLine && peaks.m_bMass) {
    (*m_baseLine)(peaks.m_dMass, peaks.m_dBaseline);
    peaks.m_bBaseline = true;
  }
  return error;
}

}  // namespace ZELM::QTX::internal
