#include "qtx/peakfinding/internal/sum/SumPeakScan.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/peakfinding/internal/PeakValues.h"

// Two sums tell in spite of the noise whether a spectrum rises or falls: those of the points on
// both sides of a centre that moves through it. On the way up the right one is larger. Once it has
// been so by a certain level, the next fall of the difference through zero is the top of a peak.
//
// Where the sums take 0.8 peak widths, the difference reaches 0.7 times the height of a peak for
// each point in a sum. The level is at a quarter of the threshold, so that no peak that reaches
// this is missed; which ones stay is for their height to decide.

namespace ZELM::QTX::internal {
namespace {

// The sums of the points on both sides of a centre that moves through the spectrum.
class SlidingSums {
 public:
  SlidingSums(const std::vector<double>& intensities, std::int64_t centre, std::int64_t width)
      : m_intensities(intensities.data()), m_centre(centre), m_usableFrom(centre) {
    Widen(width);
  }

  std::int64_t Centre() const { return m_centre; }
  std::int64_t Width() const { return m_width; }
  // What the right side has more than the left one. NaN while an intensity that is not finite lies
  // within reach.
  double Difference() const { return m_difference; }

  void Widen(std::int64_t width) {
    AddPoints(m_width + 1, width);
    m_width = width;
    Compare();
  }

  void Advance() {
    ++m_centre;
    m_left += At(m_centre - 1) - At(m_centre - m_width - 1);
    m_right += At(m_centre + m_width) - At(m_centre);
    Compare();
  }

 private:
  // Wide sums near the start of a spectrum take its first point for those before it.
  double At(std::int64_t i) const { return m_intensities[std::max<std::int64_t>(i, 0)]; }

  void AddPoints(std::int64_t nearest, std::int64_t farthest) {
    for (std::int64_t i = nearest; i <= farthest; ++i) {
      m_right += At(m_centre + i);
      m_left += At(m_centre - i);
    }
  }

  // No function takes the address of this object, so that the sums stay in registers.
  void Compare() {
    m_difference = m_right - m_left;
    if (!std::isfinite(m_difference)) [[unlikely]]
      *this = Recovered(*this);
  }

  // Running sums never get rid of a NaN: they are added up anew once it has left their reach.
  static SlidingSums Recovered(SlidingSums sums) {
    sums.m_difference = std::numeric_limits<double>::quiet_NaN();
    if (sums.m_centre < sums.m_usableFrom) return sums;

    const std::int64_t first = sums.m_centre - sums.m_width;
    std::int64_t culprit = sums.m_centre + sums.m_width;
    while (culprit >= first && std::isfinite(sums.At(culprit))) --culprit;
    if (culprit >= first) {
      sums.m_usableFrom = culprit + sums.m_width + 1;
      return sums;
    }
    sums.m_left = sums.m_right = 0.0;
    sums.AddPoints(1, sums.m_width);
    if (std::isfinite(sums.m_right - sums.m_left)) {
      sums.m_difference = sums.m_right - sums.m_left;
    } else {
      // They overflow. All points have to be others before it is worth another try.
      sums.m_usableFrom = sums.m_centre + 2 * sums.m_width + 1;
    }
    return sums;
  }

  const double* m_intensities;
  std::int64_t m_centre;
  std::int64_t m_width = 0;
  std::int64_t m_usableFrom;
  double m_left = 0.0;
  double m_right = 0.0;
  double m_difference = 0.0;
};

// Takes the maxima that keep the limits into the list.
class PeakCollector {
 public:
  PeakCollector(const std::vector<double>& intensities, const PeakLimits& limits,
                const CCalibrator* calibrator, const PeakNoise& noise, CSumPeakFinderResult& peaks)
      : m_intensities(intensities),
        m_limits(limits),
        m_calibrator(calibrator),
        m_noise(noise),
        m_peaks(peaks) {}

  // A maximum just before the data point i, where the difference of the sums crosses zero.
  void Add(std::int64_t i, double differenceBefore, double difference) {
    const double position =
        static_cast<double>(i - 1) + differenceBefore / (differenceBefore - difference);
    const double intensity = std::max(m_intensities[i - 1], m_intensities[i]);
    if (intensity < m_limits.minimumIntensity || intensity > m_limits.maximumIntensity) return;
    const double mass = m_calibrator != nullptr ? m_calibrator->DIndexToMass(position) : -1.0;
    if (mass < m_limits.startMass || mass > m_limits.endMass) return;

    const int index = RoundedIndex(position);
    double ratio = PeakValues::kSNRatio.Filler();
    if (const std::optional<double> noise = m_noise.At(index, mass)) {
      ratio = *noise == 0.0 ? intensity : intensity / *noise;
      if (ratio <= 0.0) ratio = intensity;
      if (!(ratio > m_limits.thresholdSN)) return;
    }
    m_peaks.m_nPeakIndex.push_back(index);
    m_peaks.m_dDoubleIndex.push_back(position);
    m_peaks.m_dMass.push_back(mass);
    m_peaks.m_dIntensity.push_back(intensity);
    m_peaks.m_dSNRatio.push_back(ratio);
  }

  void Finish() {
    const std::size_t size = m_peaks.m_dDoubleIndex.size();
    for (const auto* value : {&PeakValues::kWidth, &PeakValues::kArea, &PeakValues::kStartIdx,
                              &PeakValues::kEndIdx, &PeakValues::kBaseline}) {
      value->Column(m_peaks).assign(size, value->Filler());
    }
    if (size == 0) return;
    m_peaks.m_bPeakIndex = m_peaks.m_bDoubleIndex = m_peaks.m_bMass = m_peaks.m_bIntensity =
        m_peaks.m_bSNRatio = true;
  }

 private:
  const std::vector<double>& m_intensities;
  const PeakLimits& m_limits;
  const CCalibrator* m_calibrator;
  const PeakNoise& m_noise;
  CSumPeakFinderResult& m_peaks;
};

}  // namespace

int ScanForPeaks(const std::vector<double>& intensities, const SummationWidths& summation,
                 const PeakLimits& limits, const CCalibrator* calibrator, const PeakNoise& noise,
                 CSumPeakFinderResult& peaks) {
  const auto& [bounds, widths] = summation;
  peaks.Clear();
  if (bounds.size() < 2 || widths.size() + 1 < bounds.size()) return CQTXError::SUMPEAKFINDER_ARRAY;
  const std::int64_t firstWidth = widths[0];
  const std::int64_t firstCentre = bounds.front() + firstWidth;
  if (bounds.back() - firstWidth < firstCentre) return CQTXError::SUMPEAKFINDER_ARRAY;

  // How far the right sum must rise above the left one.
  const double threshold = limits.thresholdSN * noise.Least();
  const auto levelFor = [&](std::int64_t width) {
    return 0.25 * static_cast<double>(width + 1) * threshold;
  };

  SlidingSums sums(intensities, firstCentre, firstWidth);
  PeakCollector collector(intensities, limits, calibrator, noise, peaks);
  double level = levelFor(firstWidth);
  // Both go on from segment to segment, or a top on a border would be lost. The first difference of
  // wider sums is compared with the last one of the narrower sums.
  bool isRising = false;
  double before = sums.Difference();
  for (std::size_t k = 0; k + 1 < bounds.size(); ++k) {
    // Sums only ever widen, and never reach beyond their segment.
    const std::int64_t width = std::max<std::int64_t>(widths[k], sums.Width());
    const std::int64_t end = bounds[k + 1] - width;
    if (width > sums.Width()) {
      level = levelFor(width);
      if (sums.Centre() >= end) continue;
      sums.Widen(width);
    }
    while (sums.Centre() < end) {
      sums.Advance();
      const double difference = sums.Difference();
      isRising = difference > level || (isRising && !std::isnan(difference));
      if (isRising && before >= 0.0 && difference < 0.0) {
        collector.Add(sums.Centre(), before, difference);
        isRising = false;
      }
      before = difference;
    }
  }
  collector.Finish();
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX::internal
