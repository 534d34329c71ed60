#include "qtx/peakfinding/internal/sum/SumPeakDetection.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {
namespace {

// The sums on one side of a place take this part of the peak width.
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
  if (error == CQTXError::QTX_OK) SetLimits();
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

int SumPeakDetection::PointsOf(double massWidth) const {
  constexpr double kLargestPartOfMass = 0.05;
  massWidth = std::min(massWidth, kLargestPartOfMass * MeanMass());
  const double range = m_calibrator->IndexToMass(LastIndex()) - m_calibrator->IndexToMass(0);
  const double points = range == 0.0 ? massWidth : massWidth * LastIndex() / std::abs(range);
  return std::clamp(RoundedIndex(points), 1, static_cast<int>(m_intensities->size() / 2) + 1);
}

int SumPeakDetection::SummationWidth() const {
  int points = 0;
  m_settings.Get_SummationWidth(points);
  return points > 0 ? points : CSumPeakFinderParameter::kDefaultSummationWidth;
}

void SumPeakDetection::SetDefaultSummationWidth() {
  int points = CSumPeakFinderParameter::kDefaultSummationWidth, minimum = 0, steps;
  if (m_settings.Get_SummationWidth(points)) return;

  double resolution, width, endWidth;
  if (m_calibrator == nullptr) {
    // Widths in mass units say nothing about data points.
  } else if (m_settings.Get_Resolution(resolution, minimum)) {
    width = MeanMass() / std::max(1.0, resolution);
    points = std::max(PointsOf(width * kSummedPart), minimum);
  } else if (m_settings.Get_VaryingPeakWidth(width, endWidth, steps)) {
    points = PointsOf(0.5 * (width + endWidth) * kSummedPart);
  } else if (m_settings.Get_PeakWidth(width)) {
    points = PointsOf(width * kSummedPart);
  }
  m_settings.Set_SummationWidth(points);
}

// For sums over a part of the peak width. Nothing when it is the same everywhere, or cannot be
// found.
std::optional<SummationWidths> SumPeakDetection::VaryingWidths(int first, int last,
                                                               double part) const {
  if (m_calibrator == nullptr) return std::nullopt;
  SummationWidths summation;
  double resolution, startWidth, endWidth;
  int minimum, steps;
  if (m_settings.Get_Resolution(resolution, minimum)) {
    const int error = CCalibrationTools().CalcPointWidth(*m_calibrator, first, last,
                                                         resolution / part, std::max(minimum, 0),
                                                         summation.bounds, summation.widths);
    if (error == CQTXError::QTX_OK) return summation;
  } else if (m_settings.Get_VaryingPeakWidth(startWidth, endWidth, steps)) {
    // The summation width, which is known by now, holds for all segments.
    const int points = last - first + 1;
    if (steps > points) steps = 1;
    for (int k = 0; k < steps; ++k) summation.bounds.push_back(first + k * (points / steps));
    summation.bounds.push_back(last);
    summation.widths.assign(steps, SummationWidth());
    return summation;
  }
  return std::nullopt;
}

int SumPeakDetection::FindPeaks(CSumPeakFinderResult& peaks) {
  SetDefaultSummationWidth();
  const auto summation = VaryingWidths(m_firstIndex, m_lastIndex, kSummedPart);
  const SummationWidths constant{
      {static_cast<unsigned int>(m_firstIndex), static_cast<unsigned int>(m_lastIndex)},
      {static_cast<unsigned int>(SummationWidth())}};
  const int error = ScanForPeaks(*m_intensities, summation.value_or(constant), m_limits,
                                 m_calibrator, m_noise, peaks);
  if (error == CQTXError::QTX_OK && m_baseLine && peaks.m_bMass) {
    (*m_baseLine)(peaks.m_dMass, peaks.m_dBaseline);
    peaks.m_bBaseline = true;
  }
  return error;
}

}  // namespace ZELM::QTX::internal
