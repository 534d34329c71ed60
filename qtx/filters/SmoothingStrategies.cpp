/*
 * Smooths or sharpens a signal in place by weighted means, low-pass filtering or differences
 * between neighbours. Each Smooth reads its settings from m_parameter, returns
 * FILTER_INVALID_PARAMETER_VALUE before touching the signal if they do not fit its length, and
 * then runs the cycles, each on the result of the one before. The Fourier variant works through
 * overlapping segments and blends them, so it needs a second vector per cycle; the two Laplace
 * variants change the signal point by point, which makes the direction of their loops part of the
 * result.
 */
#include "qtx/filters/SmoothingStrategies.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdint>
#include <numeric>

#include "qtx/filters/Convolution.h"
#include "qtx/numerics/fft/RealTransform.h"

namespace ZELM::QTX {

int CGaussSmoothImp::Smooth(std::vector<double>& signal) {
  int cycles = 1, sigma = 5, gaussWidth = 5;
  m_parameter.Get_Cycles(cycles);
  m_parameter.Get_SigmaWidth(sigma);
  m_parameter.Get_GaussWidth(gaussWidth);
  // Computed in 64 bits, since the product of two int settings may not fit an int. With sigma 5
  // and width 5 it is 50, so there are 101 weights and the signal needs at least 51 points.
  const std::int64_t halfWidth = std::int64_t{2} * sigma * gaussWidth;
  if (cycles < 1 || std::ssize(signal) <= halfWidth) {
    return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  }

  std::vector<double> weights;
  for (std::int64_t i = -halfWidth; i <= halfWidth; ++i) {
    const double deviation = static_cast<double>(i) / sigma;
    weights.push_back(std::exp(-0.5 * deviation * deviation));
  }
  // Weights that add up to 1 leave the level of a constant signal as it is.
  const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
  for (double& weight : weights) weight /= sum;

  Convolution mean(std::move(weights));
  for (int cycle = 0; cycle < cycles; ++cycle) mean.Apply(signal);
  return CQTXError::QTX_OK;
}

int CSquareSmoothImp::Smooth(std::vector<double>& signal) {
  int cycles = 1, halfWidth = 5;
  unsigned int start = 0, end = static_cast<unsigned int>(signal.size()) - 1;
  m_parameter.Get_Cycles(cycles);
  m_parameter.Get_SmoothingWidth(halfWidth);
  m_parameter.Get_StartIndex(start);
  m_parameter.Get_EndIndex(end);
  if (start >= signal.size()) start = 0;
  // The end index is inclusive, stop is not: 10 and 19 give ten points. An end outside the signal
  // or before the start means up to the last point; this also covers the wrapped end of an empty
  // signal, which the length check then refuses.
  const std::size_t stop = end >= signal.size() || end < start ? signal.size() : end + 1;
  const std::span range = std::span(signal).subspan(start, stop - start);
  if (cycles < 1 || std::ssize(range) <= halfWidth) {
    return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  }

  const std::size_t points = 2 * static_cast<std::size_t>(halfWidth) + 1;
  Convolution mean(std::vector<double>(points, 1.0), Convolution::Outside::kEndValue,
                   1.0 / static_cast<double>(points));
  for (int cycle = 0; cycle < cycles; ++cycle) mean.Apply(range);
  return CQTXError::QTX_OK;
}

namespace {

// Smoothes segments of a signal by the low frequencies of what deviates from their trend.
class SegmentLowPass {
 public:
  SegmentLowPass(int length, int cutOff)
      : m_cutOff(cutOff), m_values(length), m_spectrum(length / 2 + 1) {}

  // The smoothed segment, valid until the next call.
  const std::vector<double>& Apply(const double* segment) {
    const int length = static_cast<int>(m_values.size());
    // The transform treats the segment as periodic. Taking off the line between its ends removes
    // the jump from last to first value, which would otherwise spread over all frequencies.
    const double slope = (segment[length - 1] - segment[0]) / length;
    const auto trend = [&, origin = segment[0]](int i) { return origin + i * slope; };
    for (int i = 0; i < length; ++i) m_values[i] = segment[i] - trend(i);
    m_transform.Forward(length, m_values.data(), m_spectrum.data());
    // Keeps the frequencies 0 to m_cutOff - 1; a cut-off of 0 leaves nothing but the trend.
    std::fill(m_spectrum.begin() + m_cutOff, m_spectrum.end(), 0.0);
    m_transform.Backward(length, m_spectrum.data(), m_values.data());
    // The transform pair is not normalised, hence the division by length.
    for (int i = 0; i < length; ++i) m_values[i] = m_values[i] / length + trend(i);
    return m_values;
  }

 private:
  int m_cutOff;
  std::vector<double> m_values;
  std::vector<std::complex<double>> m_spectrum;
  RealTransform m_transform;
};

// Neighbouring segments overlap by a quarter, where one fades out while the other fades in.
std::vector<double> LowPass(const std::vector<double>& signal, int length, int cutOff) {
  const std::int64_t size = std::ssize(signal);
  const std::int64_t overlap = length / 4;
  std::vector<double> smooth(signal.size());
  SegmentLowPass lowPass(length, cutOff);
  for (std::int64_t start = 0;; start += length - overlap) {
    // The last segment begins earlier, so that it ends with the signal, and counts from start on.
    const bool isLast = start + length >= size;
    const std::int64_t origin = isLast ? size - length : start;
    const std::vector<double>& values = lowPass.Apply(&signal[origin]);
    const std::int64_t fadeIn = start == 0 ? start : start + overlap;
    const std::int64_t fadeOut = isLast ? size : start + length - overlap;
    for (std::int64_t k = start; k < origin + length; ++k) {
      double weight = 1.0;
      // The weights of two neighbours add up to 1. With length 128 the overlap is 32 and the next
      // segment starts 96 later: at its first point it has 1/32 and the earlier one 31/32. Lengths
      // below 4 have no overlap, so neither division is reached.
      if (k < fadeIn) weight = static_cast<double>(k - start + 1) / overlap;
      if (k >= fadeOut) weight = static_cast<double>(start + length - 1 - k) / overlap;
      smooth[k] += weight * values[k - origin];
    }
    if (isLast) return smooth;
  }
}

}  // namespace

int CFourierSmoothImp::Smooth(std::vector<double>& signal) {
  int cycles = 1, width = 128, cutOff = 10;
  m_parameter.Get_Cycles(cycles);
  m_parameter.Get_FourierWidth(width);
  m_parameter.Get_UpperCutOff(cutOff);
  const int length = static_cast<int>(std::min<std::int64_t>(width, std::ssize(signal)));
  if (cycles < 1 || length < 2 || cutOff > length / 2) {
    return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  }
  for (int cycle = 0; cycle < cycles; ++cycle) {
    // Segments overlap, so all of them must read the signal as it was before this cycle.
    const std::vector<double> smooth = LowPass(signal, length, cutOff);
    std::copy(smooth.begin(), smooth.end(), signal.begin());
  }
  return CQTXError::QTX_OK;
}

int CLaplaceSmoothImp::Smooth(std::vector<double>& signal) {
  int cycles = 1;
  m_parameter.Get_Cycles(cycles);
  if (cycles < 1 || signal.size() < 2) return CQTXError::FILTER_INVALID_PARAMETER_VALUE;

  constexpr double kRelaxation = 0.6;
  const auto relax = [&](std::size_t k) {
    // The left or right neighbour is already relaxed, depending on the direction of the sweep. For
    // 0, 1, 0 the sweep forth gives -0.2 and the sweep back 0.04. First and last value never
    // change.
    signal[k] += kRelaxation * (signal[k - 1] - 2.0 * signal[k] + signal[k + 1]);
  };
  for (int cycle = 0; cycle < cycles; ++cycle) {
    for (std::size_t k = 1; k + 1 < signal.size(); ++k) relax(k);
    for (std::size_t k = signal.size() - 2; k > 0; --k) relax(k);
  }
  return CQTXError::QTX_OK;
}

int CLaplaceRoughImp::Smooth(std::vector<double>& signal) {
  int cycles = 1;
  double scaling = 1.0;
  m_parameter.Get_Cycles(cycles);
  m_parameter.Get_Scaling(scaling);
  if (cycles < 1 || signal.size() < 2 || scaling == 0.0) {
    return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  }
  // Five points are the fewest with a k to work on; with two, size() - 3 would wrap around.
  if (signal.size() < 5) return CQTXError::QTX_OK;

  for (int cycle = 0; cycle < cycles; ++cycle) {
    // The two points behind k have changed already; these are their values before.
    double next = signal[signal.size() - 2];
    double afterNext = signal[signal.size() - 1];
    for (std::size_t k = signal.size() - 3; k >= 2; --k) {
      const double value = signal[k];
      // A third difference, added at k and taken off at k + 1, so the sum of the signal stays the
      // same. With scaling 1, the signal 0, 0, 1, 0, 0 becomes 0, 0, 4, -3, 0.
      const double difference = afterNext - 3.0 * next + 3.0 * value - signal[k - 1];
      signal[k] += scaling * difference;
      signal[k + 1] -= scaling * difference;
      afterNext = next;
      next = value;
    }
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
