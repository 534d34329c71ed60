#include "qtx/chromatography/internal/finder/TraceNoise.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <span>

#include "qtx/noise/HistogramNoise.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX::internal {
namespace {

using Parameter = CChromPeakFinderParameter;

CSlidingBaseLineParameter SlidingSettings(const FinderSettings& settings) {
  constexpr double kAveragingWidth = 50.0;  // points
  CSlidingBaseLineParameter sliding;
  sliding.Set_AveragingWidth(kAveragingWidth);
  if (settings.minimalNoise) sliding.Set_MinimalNoise(*settings.minimalNoise);
  return sliding;
}

double SlidingNoise(CSldBaseLineImp& sliding, std::vector<double>& residuals, PointRange range) {
  int error = CQTXError::QTX_OK;  // the range lies within the residuals
  sliding.FilterRange(nullptr, &residuals, nullptr, range.first, range.last, error);
  return sliding.Noise();
}

// Where single ions are counted most points have none, and nothing scatters but the peaks. The
// noise is one ion then, which is what stands between two zeros. 0 for any other trace.
double NoiseOfSingleIons(const Chromatogram& trace, PointRange range) {
  const std::span points(&trace.intensities[range.first], range.Count());
  std::vector<double> ions, scratch;
  if (2 * std::ranges::count(points, 0.0) <= range.Count()) return 0.0;
  for (std::size_t i = 1; i + 1 < points.size(); ++i) {
    if (points[i] > 0.0 && points[i - 1] == 0.0 && points[i + 1] == 0.0) ions.push_back(points[i]);
  }
  return Quantile(ions, 0.5, scratch);
}

// Half of what the estimate for ion traps finds in the third derivative. Its histogram is made for
// counts; other units are brought to its range by whole decades, which keeps the edges of its bins.
double HalvornNoise(IonTrapNoise& estimator, const Chromatogram& trace, std::int64_t smoothingWidth,
                    bool isLimitedToTwoBins = true) {
  constexpr int kOrder = 3;
  const int width = std::max(static_cast<int>(smoothingWidth), 1);
  const double oneCount = std::pow(10.0, std::floor(std::log10(OneCount(trace.intensities))));
  return 0.5 *
         estimator.Estimate(trace.intensities, 0, kOrder, width, isLimitedToTwoBins, oneCount);
}

// The threshold of the slopes as a part of the noise: half of it. A slope over n points has a
// standard error of sqrt(12 / (n (n² - 1))) times the deviation of a point, and a wide filter
// leaves so little that wide peaks show above twice that.
double ThresholdOfSlopes(std::int64_t smoothingWidth) {
  const double n = 2.0 * static_cast<double>(smoothingWidth) + 1.0;
  return std::min(0.5, 2.0 * std::sqrt(12.0 / (n * (n * n - 1.0))));
}

// A threshold of zero would let no stretch count as level, not even a constant one.
double AtLeastRounding(double estimate, double intensity) {
  using Limits = std::numeric_limits<double>;
  constexpr double kRounding = 16.0 * Limits::epsilon();
  return std::max({estimate, kRounding * std::abs(intensity), Limits::min()});
}

template <class Order>
void Push(std::vector<double>& heap, double value, Order order) {
  heap.push_back(value);
  std::ranges::push_heap(heap, order);
}

template <class Order>
double Pop(std::vector<double>& heap, Order order) {
  std::ranges::pop_heap(heap, order);
  const double top = heap.back();
  heap.pop_back();
  return top;
}

}  // namespace

double MeanOverTime(const CFunction& noise, double start, double end) {
  constexpr int kSamples = 20;
  if (start == end) return noise(start);
  const double step = (end - start) / (kSamples - 1);
  double sum = 0.0;
  for (int i = 0; i < kSamples; ++i) sum += noise(start + i * step);
  return sum / kSamples;
}

double ThirdDifferenceNoise::Follow(const std::vector<double>& residuals, PointRange range) {
  if (range.first != m_first) {
    m_first = m_next = range.first;
    for (auto* values : {&m_values, &m_lowerHalf, &m_upperHalf}) values->clear();
  }
  constexpr std::size_t kSpan = 7;  // of a difference
  for (; m_next < range.last; ++m_next) {
    if (residuals[m_next] == 0.0) continue;
    m_values.push_back(residuals[m_next]);
    if (m_values.size() < kSpan) continue;
    const double* c = &m_values[m_values.size() - kSpan];
    Add(std::abs(-c[0] + 3.0 * c[2] - 3.0 * c[4] + c[6]));
  }
  // Three standard deviations, for a difference whose weights have squares that add up to 20.
  constexpr double kThreeSigmasOfMedian = 4.447806;
  return m_values.size() > kSpan ? m_lowerHalf.front() * kThreeSigmasOfMedian / std::sqrt(20.0)
                                 : 0.0;
}

void ThirdDifferenceNoise::Add(double difference) {
  if (m_lowerHalf.empty() || difference <= m_lowerHalf.front()) {
    Push(m_lowerHalf, difference, std::less());
  } else {
    Push(m_upperHalf, difference, std::greater());
  }
  if (m_lowerHalf.size() > m_upperHalf.size() + 1) {
    Push(m_upperHalf, Pop(m_lowerHalf, std::less()), std::greater());
  } else if (m_upperHalf.size() > m_lowerHalf.size()) {
    Push(m_lowerHalf, Pop(m_upperHalf, std::greater()), std::less());
  }
}

void RunningNoise::Configure(const FinderSettings& settings, Chromatogram& trace) {
  CSlidingBaseLineParameter sliding = SlidingSettings(settings);
  if (settings.rules.runningNoise != FinderRules::RunningNoise::kSlidingAtOnce) {
    sliding.Set_RelWidthLowerNoiseBand(1.0);
    sliding.Set_RelWidthUpperNoiseBand(1.0);
    sliding.Set_GuessedAverage(0.0);
  }
  int error;
  m_sliding.SetParameter(sliding, error);
  RestartEstimates();
  m_slopeThreshold =
      settings.slopeThreshold || settings.noise ? 0.5 : ThresholdOfSlopes(settings.smoothingWidth);
  m_noise.resize(trace.SegmentCount());
  if (settings.slopeThreshold || trace.LastFinal() < 0) {
    Restart(settings);
  } else if (settings.noise) {
    Update(settings, trace, 0);
  }
}

void RunningNoise::Restart(const FinderSettings& settings) {
  std::ranges::fill(m_noise, 2.0 * settings.slopeThreshold.value_or(0.0));
  m_leastIfGuessed.reset();
  RestartEstimates();
}

void RunningNoise::RestartEstimates() {
  int error;
  m_sliding.Reset(error);
  m_differences.Restart();
  m_lastFinal = 0;
  m_guessedFrom = {-1, -1};
}

bool RunningNoise::Update(const FinderSettings& settings, Chromatogram& trace,
                          std::int64_t firstNew) {
  if (settings.slopeThreshold) return true;
  if (settings.rules.runningNoise == FinderRules::RunningNoise::kSlidingAtOnce) {
    return UpdateAtOnce(settings, trace, firstNew);
  }
  constexpr std::int64_t kEnoughPoints = 20;
  const std::size_t open = trace.LastSegment();
  for (std::size_t segment = trace.SegmentOf(firstNew); segment <= open; ++segment) {
    PointRange range = trace.Points(segment);
    if (segment == open) range.last = std::max(trace.LastFinal(), range.first);
    double& noise = m_noise[segment];
    const bool isShort = segment == open && range.Count() < kEnoughPoints && !settings.noise;
    m_leastIfGuessed.reset();
    if (isShort && !(settings.minimalNoise > 0.0)) m_leastIfGuessed = 0.0;
    noise = isShort ? 0.0 : Estimate(settings, trace, range);
    if (!(noise > 0.0)) {
      noise = settings.minimalNoise > 0.0 ? *settings.minimalNoise : Guess(trace, range);
    }
  }
  return true;
}

bool RunningNoise::UpdateAtOnce(const FinderSettings& settings, Chromatogram& trace,
                                std::int64_t firstNew) {
  const bool isForIonTrap = settings.parameter.Get_UseHalvornHistNoise();
  if (isForIonTrap && !settings.noise) {
    const std::int64_t width = std::min(settings.smoothingWidth, trace.Size());
    std::ranges::fill(
        m_noise, AtLeastRounding(HalvornNoise(m_ionTrap, trace, width), trace.intensities.back()));
    return true;
  }
  const std::size_t from = trace.SegmentOf(isForIonTrap ? m_lastFinal : firstNew);
  m_lastFinal = trace.LastFinal();
  const std::size_t open = trace.SegmentOf(m_lastFinal);
  for (std::size_t segment = from; segment <= open; ++segment) {
    PointRange range = trace.Points(segment);
    range.last = std::min(range.last, m_lastFinal);
    const bool isFilled = settings.noise || trace.Points(segment).Count() >= trace.WindowLength();
    if (segment == open && (range.Count() < 2 || !isFilled)) return false;
    double& noise = m_noise[segment];
    noise = Estimate(settings, trace, range);
    if (!settings.noise) noise = AtLeastRounding(noise, trace.intensities[range.last]);
  }
  return true;
}

double RunningNoise::Estimate(const FinderSettings& settings, Chromatogram& trace,
                              PointRange range) {
  if (settings.noise) {
    return MeanOverTime(*settings.noise, trace.times[range.first], trace.times[range.last]);
  }
  if (settings.rules.runningNoise != FinderRules::RunningNoise::kThirdDifferences) {
    return settings.AtLeastMinimal(SlidingNoise(m_sliding, trace.residuals, range));
  }
  double noise = m_differences.Follow(trace.residuals, range);
  // A peak that is alone among zeros has all the residuals, and would pass for the noise. Where the
  // smoothing width is its standard deviation, it has fewer than this even with a million counts.
  constexpr std::int64_t kWidthsOfPeak = 15;
  const std::int64_t width = trace.WindowLength() / 2;
  const std::int64_t count = m_differences.Count();
  if (2 * count < range.Count() && count < kWidthsOfPeak * width) {
    const double guess = Guess(trace, range);
    if (guess < noise) m_leastIfGuessed = noise = guess;
  }
  return settings.AtLeastMinimal(noise);
}

// The smallest intensity is one count of a trace that comes down to zero. In any other trace it is
// the baseline, which no slope may ever reach; there the first step above it takes its place.
double RunningNoise::Guess(const Chromatogram& trace, PointRange range) {
  if (range.first != m_guessedFrom.first) {
    m_guessedFrom = {range.first, range.first - 1};
    m_smallestIntensity = m_lowest = m_nextLowest = kUnknown;
  }
  while (m_guessedFrom.last < range.last) {
    const double intensity = trace.intensities[++m_guessedFrom.last];
    if (intensity > 0.0) m_smallestIntensity = std::min(m_smallestIntensity, intensity);
    if (intensity == m_lowest) continue;
    m_nextLowest = std::min(m_nextLowest, std::max(m_lowest, intensity));
    m_lowest = std::min(m_lowest, intensity);
  }
  return m_lowest <= 0.0 ? m_smallestIntensity
                         : std::min(m_smallestIntensity, m_nextLowest - m_lowest);
}

// The noise in what a parabola over five points takes away.
int FinalNoise::EstimateFromResiduals(const FinderSettings& settings,
                                      Parameter::ENUM_NOISE_TYPE type, const Chromatogram& trace,
                                      std::vector<double>& noise) {
  m_residuals.resize(trace.Size());
  int error = CQTXError::QTX_OK;
  for (std::size_t segment = 0; segment <= trace.LastSegment(); ++segment) {
    const PointRange range = trace.Points(segment);
    m_smoothing.Apply(trace.intensities, m_residuals, range.first, range.first, range.last);
    for (std::int64_t i = range.first; i <= range.last; ++i) {
      m_residuals[i] = trace.intensities[i] - m_residuals[i];
    }
    double estimate = 0.0;
    if (type == Parameter::NOISE_SLIDING) {
      m_sliding.SetParameter(SlidingSettings(settings), error);
      estimate = SlidingNoise(m_sliding, m_residuals, range);
    } else {
      constexpr unsigned int kMostSegments = 100;
      CFunction overTime;
      error = CHistogramNoise().CalculateNoise(
          trace.times, m_residuals, trace.times[range.first], trace.times[range.last], false,
          kMostSegments, settings.minimalNoise.value_or(0.0), estimate, overTime);
    }
    noise[segment] = settings.AtLeastMinimal(estimate);
    if (error != CQTXError::QTX_OK) break;
  }
  return error;
}

int FinalNoise::Estimate(const FinderSettings& settings, const Chromatogram& trace,
                         std::vector<double>& noise) {
  Parameter::ENUM_NOISE_TYPE type = settings.parameter.Get_NoiseType();
  if (settings.rules.finalNoise == FinderRules::FinalNoise::kSlidingOrHalvorn) {
    type = settings.parameter.Get_UseHalvornHistNoise() ? Parameter::NOISE_HALVORN_HIST
                                                        : Parameter::NOISE_SLIDING;
  }
  if (type == Parameter::NOISE_SLIDING || type == Parameter::NOISE_HISTOGRAM) {
    const int error = EstimateFromResiduals(settings, type, trace, noise);
    if (error != CQTXError::QTX_OK) return error;
  } else {
    const bool isLimitedToTwoBins = type != Parameter::NOISE_HALVORN_HIST_WIDE;
    std::ranges::fill(
        noise, settings.AtLeastMinimal(HalvornNoise(m_ionTrap, trace, 1, isLimitedToTwoBins)));
  }
  for (std::size_t segment = 0; segment <= trace.LastSegment(); ++segment) {
    const double ofIons = NoiseOfSingleIons(trace, trace.Points(segment));
    if (ofIons > 0.0) noise[segment] = settings.AtLeastMinimal(ofIons);
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX::internal
