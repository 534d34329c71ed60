/*
 * Smoothes signals in place by weighted means, by a low pass over segments or by shifts from
 * second differences, and sharpens them by third differences. Each Smooth() reads its settings,
 * with defaults for those not set, and refuses unsuitable ones before it changes a point. It then
 * repeats its step for the number of cycles, each on the result of the one before. The Fourier and
 * Laplace filters leave the work to LowPass() and Relax() below.
 */
#include "qtx/filters/internal/smoothing/SmoothingStrategies.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdint>
#include <numeric>

#include "qtx/foundation/internal/Vectorized.h"
#include "qtx/numerics/fft/internal/RealTransform.h"
#include "qtx/numerics/filters1d/internal/Convolution.h"

namespace ZELM::QTX {

using namespace internal;

int CGaussSmoothImp::Smooth(std::vector<double>& signal) {
  using Settings = CGaussParameter;
  const int cycles = SettingOr(m_parameter, &Settings::Get_Cycles, Settings::kDefaultCycles);
  const int sigma = SettingOr(m_parameter, &Settings::Get_SigmaWidth, Settings::kDefaultSigmaWidth);
  const int gaussWidth =
      SettingOr(m_parameter, &Settings::Get_GaussWidth, Settings::kDefaultGaussWidth);
  // Calculated in 64 bits, as the product of two int settings may exceed an int. A sigma of 3 and
  // a Gauss width of 1 give 6 points on either side, thus 13 weights.
  const std::int64_t halfWidth = std::int64_t{2} * sigma * gaussWidth;
  if (cycles < 1 || std::ssize(signal) <= halfWidth) {
    return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  }

  std::vector<double> weights;
  for (std::int64_t i = -halfWidth; i <= halfWidth; ++i) {
    const double deviation = static_cast<double>(i) / sigma;
    weights.push_back(std::exp(-0.5 * deviation * deviation));
  }
  const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
  // With a sum of 1 the mean keeps the level of the signal. For a sigma and a Gauss width of 1,
  // the middle weight is 1 / 2.484 = 0.403 and the outermost are 0.054.
  for (double& weight : weights) weight /= sum;

  Convolution mean(std::move(weights));
  for (int cycle = 0; cycle < cycles; ++cycle) mean.Apply(signal);
  return CQTXError::QTX_OK;
}

int CSquareSmoothImp::Smooth(std::vector<double>& signal) {
  using Settings = CSquareParameter;
  const int cycles = SettingOr(m_parameter, &Settings::Get_Cycles, Settings::kDefaultCycles);
  const int halfWidth =
      SettingOr(m_parameter, &Settings::Get_SmoothingWidth, Settings::kDefaultSmoothingWidth);
  // For an empty signal the end wraps round to the largest unsigned value; stop then becomes 0 and
  // the empty range is refused below.
  unsigned int start = 0, end = static_cast<unsigned int>(signal.size()) - 1;
  m_parameter.Get_StartIndex(start);
  m_parameter.Get_EndIndex(end);
  if (start >= signal.size()) start = 0;
  // The end index belongs to the range. One that is outside the signal or before the start means
  // the end of the signal: of 100 points, a start of 20 and an end of 10 select 20 to 99.
  const std::size_t stop = end >= signal.size() || end < start ? signal.size() : end + 1;
  const std::span range = std::span(signal).subspan(start, stop - start);
  if (cycles < 1 || std::ssize(range) <= halfWidth) {
    return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  }

  const std::size_t points = 2 * static_cast<std::size_t>(halfWidth) + 1;
  // Equal weights of 1 with a common factor: 0.2 for a half width of 2. The convolution gets the
  // range alone, so points outside it neither change nor enter a mean.
  Convolution mean(std::vector<double>(points, 1.0), Convolution::Outside::kEndValue,
                   1.0 / static_cast<double>(points));
  for (int cycle = 0; cycle < cycles; ++cycle) mean.Apply(range);
  return CQTXError::QTX_OK;
}

namespace {

// Leaves the low frequencies of what deviates from the straight line through the ends of a segment.
class SegmentLowPass {
 public:
  SegmentLowPass(int length, int cutOff)
      : m_cutOff(cutOff), m_values(length), m_spectrum(length / 2 + 1) {}

  // The smoothed segment, valid until the next call.
  const std::vector<double>& Apply(const std::vector<double>& segment) {
    const int length = static_cast<int>(segment.size());
    const Trend trend{segment.front(), (segment.back() - segment.front()) / length};
    // The transform continues the segment periodically. Without the trend removed, the jump from
    // its last value to its first would spread over the high frequencies, and cutting them would
    // distort the ends.
    Detrend(segment.data(), length, trend);
    m_transform.Forward(length, m_values.data(), m_spectrum.data());
    // The cut-off is the first index that is cleared, so 0 leaves nothing but the trend. It must
    // not exceed the size of the spectrum, which CFourierSmoothImp::Smooth() ensures.
    std::fill(m_spectrum.begin() + m_cutOff, m_spectrum.end(), 0.0);
    m_transform.Backward(length, m_spectrum.data(), m_values.data());
    NormaliseAndRestore(length, trend);
    return m_values;
  }

 private:
  struct Trend {
    double start, slope;

    double At(int i) const { return start + i * slope; }
  };

  QTX_VECTORIZED void Detrend(const double* segment, int length, Trend trend) {
    for (int i = 0; i < length; ++i) m_values[i] = segment[i] - trend.At(i);
  }
  QTX_VECTORIZED void NormaliseAndRestore(int length, Trend trend) {
    // Forward and backward transform together multiply the values by the length.
    for (int i = 0; i < length; ++i) m_values[i] = m_values[i] / length + trend.At(i);
  }

  int m_cutOff;
  std::vector<double> m_values;
  std::vector<std::complex<double>> m_spectrum;
  RealTransform m_transform;
};

// Smoothes a signal by segments. Neighbours overlap by a quarter, where one fades out while the
// other fades in.
void LowPass(std::vector<double>& signal, int length, int cutOff) {
  // The signal must have at least length points. With 18 points and a length of 8 the overlap is 2
  // and the segments start at 0, 6 and 12; the last is calculated from point 10 on.
  const std::int64_t size = std::ssize(signal);
  const std::int64_t overlap = length / 4;
  std::vector<double> fadeIn(overlap);
  // Runs up to 1, and the fade-out is 1 less these weights, so both add up to 1 at each point: 0.5
  // and 1 against 0.5 and 0 for an overlap of 2.
  for (std::int64_t i = 0; i < overlap; ++i) fadeIn[i] = static_cast<double>(i + 1) / overlap;
  SegmentLowPass lowPass(length, cutOff);
  // The signal changes in place; a segment takes its overlap from the one before.
  const std::vector<double> lastSegment(signal.end() - length, signal.end());
  std::vector<double> segment(signal.begin(), signal.begin() + length);
  for (std::int64_t start = 0;; start += length - overlap) {
    // The last segment begins earlier, so that it ends with the signal, but counts from start on.
    const bool isLast = start + length >= size;
    if (isLast) {
      segment = lastSegment;
    } else if (start > 0) {
      const auto rest = std::copy(segment.end() - overlap, segment.end(), segment.begin());
      // The points behind the overlap are still untouched, as the segment before wrote no further
      // than that.
      std::copy_n(signal.begin() + start + overlap, length - overlap, rest);
    }
    const std::vector<double>& smooth = lowPass.Apply(segment);

    const std::int64_t end = std::min(start + length, size);
    // Skips what the last segment has in front of start: in the example above, 8 - (18 - 12) = 2
    // values.
    const double* const values = &smooth[length - (end - start)];
    double* const target = &signal[start];
    const std::int64_t fadeInEnd = start == 0 ? 0 : overlap;
    const std::int64_t fadeOutStart = isLast ? end - start : length - overlap;
    // Adds to what the segment before has left here faded out. More than overlap points remain
    // even in the last segment, since the one before did not reach the end of the signal.
    for (std::int64_t i = 0; i < fadeInEnd; ++i) target[i] += fadeIn[i] * values[i];
    std::copy(values + fadeInEnd, values + fadeOutStart, target + fadeInEnd);
    for (std::int64_t i = fadeOutStart; i < end - start; ++i) {
      target[i] = (1.0 - fadeIn[i - fadeOutStart]) * values[i];
    }
    if (isLast) return;
  }
}

}  // namespace

int CFourierSmoothImp::Smooth(std::vector<double>& signal) {
  using Settings = CFourierParameter;
  const int cycles = SettingOr(m_parameter, &Settings::Get_Cycles, Settings::kDefaultCycles);
  const int width =
      SettingOr(m_parameter, &Settings::Get_FourierWidth, Settings::kDefaultFourierWidth);
  const int cutOff =
      SettingOr(m_parameter, &Settings::Get_UpperCutOff, Settings::kDefaultUpperCutOff);
  // A signal shorter than the width becomes a single segment without fading, and the limit of the
  // cut-off shrinks with it: 10 points allow at most 5.
  const int length = static_cast<int>(std::min<std::int64_t>(width, std::ssize(signal)));
  if (cycles < 1 || length < 2 || cutOff > length / 2) {
    return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  }
  for (int cycle = 0; cycle < cycles; ++cycle) LowPass(signal, length, cutOff);
  return CQTXError::QTX_OK;
}

namespace {

// Moves every inner point by a part of the second difference around it, in which the point before
// has moved already.
template <class Iterator>
void Relax(Iterator first, Iterator last) {
  constexpr double kRelaxation = 0.6;
  // The shift from the values before the pass. Since the point before has moved by its own shift,
  // kRelaxation times that shift is added: 0, 0, 10, 0, 0 becomes 0, 6, 1.6, 0.96, 0.
  const auto ownShift = [](double before, double value, double next) {
    return kRelaxation * (before - 2.0 * value + next);
  };
  double before = *first;
  double shift = 0.0;  // of the point before
  Iterator point = first + 1;
  // Two points at a time, so that the second does not wait for the first.
  for (; last - point > 2; point += 2) {
    // Both shifts need the old values, so they are calculated before either point is written, and
    // before keeps the old value of the second point for the next round.
    const double firstShift = ownShift(before, point[0], point[1]);
    const double secondShift = ownShift(point[0], point[1], point[2]) + kRelaxation * firstShift;
    before = point[1];
    point[0] += firstShift + kRelaxation * shift;
    shift = secondShift + kRelaxation * kRelaxation * shift;
    point[1] += shift;
  }
  // One inner point is left over if their number is odd. The end points never move.
  if (last - point == 2) point[0] += ownShift(before, point[0], point[1]) + kRelaxation * shift;
}

}  // namespace

int CLaplaceSmoothImp::Smooth(std::vector<double>& signal) {
  const int cycles =
      SettingOr(m_parameter, &CLaplaceParameter::Get_Cycles, CLaplaceParameter::kDefaultCycles);
  if (cycles < 1 || signal.size() < 2) return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  for (int cycle = 0; cycle < cycles; ++cycle) {
    Relax(signal.begin(), signal.end());
    // The pass in reverse lets the shifts run the other way too, as each pass carries them along
    // in one direction only.
    Relax(signal.rbegin(), signal.rend());
  }
  return CQTXError::QTX_OK;
}

int CLaplaceRoughImp::Smooth(std::vector<double>& signal) {
  using Settings = CLaplaceRoughParameter;
  const int cycles = SettingOr(m_parameter, &Settings::Get_Cycles, Settings::kDefaultCycles);
  const double scaling = SettingOr(m_parameter, &Settings::Get_Scaling, Settings::kDefaultScaling);
  if (cycles < 1 || signal.size() < 2 || scaling == 0.0) {
    return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  }
  // Also keeps the loop below from starting at a wrapped index, as size - 3 would be for two
  // points.
  if (signal.size() < 5) return CQTXError::QTX_OK;

  for (int cycle = 0; cycle < cycles; ++cycle) {
    // The two points behind k have changed already; these are their values before.
    double next = signal[signal.size() - 2];
    double afterNext = signal[signal.size() - 1];
    // Runs downwards, so signal[k - 1] still has its old value. The first two points and the last
    // one never change.
    for (std::size_t k = signal.size() - 3; k >= 2; --k) {
      const double value = signal[k];
      const double difference = afterNext - 3.0 * next + 3.0 * value - signal[k - 1];  // the third
      // What one point gains its neighbour loses, so the sum of the signal remains. With a scaling
      // of 0.1, 0, 0, 1, 0, 0 has a difference of 3 at the peak and becomes 0, 0, 1.3, -0.3, 0.
      signal[k] += scaling * difference;
      signal[k + 1] -= scaling * difference;
      afterNext = next;
      next = value;
    }
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
