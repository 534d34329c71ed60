/*
 * Subtracts a running average from a signal point by point, leaving points outside two noise bands
 * out of that average. Whole signals and growing traces share one loop in FilterPoints, which
 * checks the range, estimates level and noise from the first values on a new start, and then hands
 * each point to Run::Follow. The state between calls lies in m_run; its `next`, compared with the
 * range, decides whether a call continues, starts anew or does nothing.
 */
#include "qtx/filters/internal/baselines/SldBaseLineImp.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/CentralService.h"
#include "qtx/numerics/Distributions.h"

namespace ZELM::QTX {

using namespace internal;

inline void CSldBaseLineImp::Band::CountOutside(double step) {
  outside += 1.0;
  if (outside > maxOutside) width += step;
}

// The band narrows only while its count is under the limit. The width can end one factor below
// leastWidth, since it is compared before it is multiplied.
inline void CSldBaseLineImp::Band::Fade(double leastWidth, double remaining) {
  if (leastWidth < width && outside < maxOutside) width *= remaining;
  outside *= remaining;
}

// Height and deviation are both taken against the average before this point moves it. With
// noiseToZero, points below the lower band become 0 as well. A NaN fails both comparisons, so it
// counts as lying below and leaves the average alone.
inline double CSldBaseLineImp::Run::Follow(double value) {
  double height = value - average;
  if (height > upper.width) {
    upper.CountOutside(noiseUnit);
  } else {
    if (height >= -lower.width) {
      const double deviation = value - origin.value_or(average);
      ++count;
      sum += deviation;
      sumOfSquares += deviation * deviation;
      average += weight * height;
    } else {
      lower.CountOutside(noiseUnit);
    }
    if (noiseToZero) height = 0.0;
  }
  const double remaining = 1.0 - weight;
  lower.Fade(noiseUnit, remaining);
  upper.Fade(noiseUnit, remaining);
  return height;
}

double CSldBaseLineImp::Run::Noise() const {
  if (count <= 1) return noiseUnit;
  const auto points = static_cast<double>(count);
  return std::sqrt(VarianceFromMeans(sumOfSquares / points, sum / points));
}

void CSldBaseLineImp::Filter(std::vector<double>* /*x*/, std::vector<double>* y, int& error) {
  Reset(error);
  // For an empty signal this wraps to the largest unsigned number, which FilterPoints then refuses
  // with BASELINE_ARRAYSIZE.
  const unsigned int end = y != nullptr ? static_cast<unsigned int>(y->size()) - 1 : 0;
  FilterPoints(y, y, 0, end, false, error);
}

void CSldBaseLineImp::FilterRange(std::vector<double>* /*x*/, std::vector<double>* values,
                                  std::vector<double>* out, unsigned int start, unsigned int end,
                                  int& error) {
  FilterPoints(values, out, start, end, true, error);
}

void CSldBaseLineImp::FilterPoints(const std::vector<double>* values, std::vector<double>* out,
                                   unsigned int start, unsigned int end, bool includesDrift,
                                   int& error) {
  if (values == nullptr) {
    error = CQTXError::BASELINE_POINTER;
    return;
  }
  if (end >= values->size() || end < start || (out != nullptr && out->size() != values->size())) {
    error = CQTXError::BASELINE_ARRAYSIZE;
    return;
  }
  if (end < m_run.next) return;
  constexpr std::int64_t kFewestFirstValues = 4000, kPartOfFirstValues = 25;
  constexpr double kLeastAveragingWidth = 5000.0;
  const std::int64_t size = std::int64_t{end} - start + 1;
  // After 0..900 `next` is 901: a start at 900 goes on with point 901, while a start at 901 begins
  // a new run. After Reset `next` is 0, so that no start lies below it.
  const bool continues = start < m_run.next;
  if (!continues) {
    // 20,000 points give 4000 first values, 200,000 give 8000, and 100 give all 100.
    const std::int64_t window =
        std::min(size, std::max(kFewestFirstValues, size / kPartOfFirstValues));
    Start(std::span(*values).subspan(start, window));
    if (includesDrift) m_run.origin = m_run.average;
  }
  // Without a given width this is done on each call, so a continued trace takes its width from the
  // length of the current range: 20,000 points in 2 segments give 10,000.
  if (!m_run.isWidthGiven) {
    double flatness;
    const int segments = m_parameter.Get_Flatness(flatness)
                             ? CCentralService().ConvertFlatnessToNumSegs(flatness)
                             : 0;
    SetAveragingWidth(segments == 0
                          ? kLeastAveragingWidth
                          : std::max(kLeastAveragingWidth, static_cast<double>(size) / segments));
  }
  if (!continues) {
    // The counts start at their limits, so that a first point outside widens its band at once.
    // This has to follow SetAveragingWidth, which sets the limits.
    m_run.upper.outside = m_run.upper.maxOutside;
    m_run.lower.outside = m_run.lower.maxOutside;
  }

  Run run = m_run;  // a local copy stays in registers
  for (std::int64_t i = continues ? run.next : start; i <= end; ++i) {
    const double corrected = run.Follow((*values)[i]);
    if (out != nullptr) (*out)[i] = corrected;
  }
  run.next = std::int64_t{end} + 1;
  m_run = run;
  m_result.Set_Average(m_run.average);
  // Noise() reads m_run, so the local copy must be written back before this.
  m_result.Set_Noise(Noise());
}

void CSldBaseLineImp::Reset(int& error) {
  m_run = {};
  error = CQTXError::QTX_OK;
}

// Estimates the average and the noise from the first values unless the settings give them.
void CSldBaseLineImp::Start(std::span<const double> firstValues) {
  m_firstValues.assign(firstValues.begin(), firstValues.end());
  const auto size = static_cast<int>(firstValues.size());
  m_run = {};
  m_run.noiseToZero = SettingOr(m_parameter, &CSlidingBaseLineParameter::Get_NoiseToZero,
                                CSlidingBaseLineParameter::kDefaultNoiseToZero);
  double width = 0.0;
  m_run.isWidthGiven = m_parameter.Get_AveragingWidth(width) && width > 0.0;
  if (m_run.isWidthGiven) SetAveragingWidth(width);

  double median, noise;
  m_medianNoise.Estimate(m_firstValues, size, median, noise);
  m_run.average = median;
  m_parameter.Get_GuessedAverage(m_run.average);
  if (!m_parameter.Get_GuessedNoise(m_run.noiseUnit)) {
    CDistributions().NoiseFromLaggedDifferences(m_firstValues, 0, size, 1, 1.0, 1.5,
                                                m_run.noiseUnit);
    if (m_run.noiseUnit == 0.0) m_run.noiseUnit = noise;
  }
  // The results keep the guesses from before the minimal noise is applied: with a guess of 1 and a
  // minimum of 3 they say 1, while the bands start at 3.
  m_result.Set_GuessedNoise(m_run.noiseUnit);
  m_result.Set_GuessedAverage(m_run.average);

  double minimalNoise;
  if (m_parameter.Get_MinimalNoise(minimalNoise)) {
    m_run.noiseUnit = std::max(m_run.noiseUnit, minimalNoise);
  }
  m_run.upper.width = m_run.lower.width = m_run.noiseUnit;
}

void CSldBaseLineImp::SetAveragingWidth(double width) {
  using Settings = CSlidingBaseLineParameter;
  const double upper = SettingOr(m_parameter, &Settings::Get_RelWidthUpperNoiseBand,
                                 Settings::kDefaultRelWidthUpperNoiseBand);
  const double lower = SettingOr(m_parameter, &Settings::Get_RelWidthLowerNoiseBand,
                                 Settings::kDefaultRelWidthLowerNoiseBand);
  m_run.weight = 1.0 / width;
  m_run.upper.maxOutside = upper * width;
  m_run.lower.maxOutside = lower * width;
  m_result.Set_AveragingWidth(width);
}

}  // namespace ZELM::QTX
