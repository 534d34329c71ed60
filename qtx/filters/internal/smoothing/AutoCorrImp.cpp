#include "qtx/filters/internal/smoothing/AutoCorrImp.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/Vectorized.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Settings = CAutoCorrParameter;
using Signal = std::vector<double>;

// The reach of the neighbourhood of each of n points. The masses are working memory.
int FindHalfWidths(const Settings& settings, std::int64_t n, Signal& masses,
                   std::vector<int>& halfWidths) {
  constexpr double kWithoutSpacing = 5.0;
  if (n < 3) return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  const auto fitted = [n](double width) {
    return std::clamp(SaturatingCast<int>(width), 1, static_cast<int>((n - 1) / 2));
  };
  int points = Settings::kDefaultPointWidth;
  CCalibrator* calibrator = nullptr;
  if (settings.Get_PointWidth(points) || !settings.Get_Calibrator(calibrator)) {
    halfWidths.assign(n, fitted(points));
    return CQTXError::QTX_OK;
  }
  const int status = calibrator->IndexToMass(0, static_cast<int>(n - 1), masses);
  if (status != CQTXError::QTX_OK) return status;
  const double width = SettingOr(settings, &Settings::Get_MassWidth, Settings::kDefaultMassWidth);
  halfWidths.resize(n);
  for (std::int64_t i = 0; i < n; ++i) {
    const std::int64_t middle = std::clamp<std::int64_t>(i, 1, n - 2);
    const double twoSteps = masses[middle + 1] - masses[middle - 1];
    halfWidths[i] = fitted(twoSteps > 1e-18 ? 2.0 * width / twoSteps : kWithoutSpacing);
  }
  return CQTXError::QTX_OK;
}

// Lifts a signal until its lowest value is as far above 0 as it was below. Tells by how much.
double Raise(Signal& signal) {
  double lowest = 0.0;
  for (const double value : signal) lowest = std::min(lowest, value);
  for (double& value : signal) value -= 2.0 * lowest;
  return -2.0 * lowest;
}

// The reach at a point, as far as the signal goes.
std::int64_t ReachAt(const std::vector<int>& halfWidths, std::int64_t i) {
  return std::min<std::int64_t>({halfWidths[i], i, std::ssize(halfWidths) - i});
}

// Multiplies each value by the mean of the 2 w - 1 values around it, in which it counts twice.
void MultiplyByNeighbourhood(const Signal& in, const std::vector<int>& halfWidths, Signal& out) {
  const std::int64_t n = std::ssize(in);
  std::int64_t w = halfWidths[0];
  double terms = 2.0 * w;
  double sum = 2.0 * std::accumulate(in.begin(), in.begin() + w, 0.0);
  for (std::int64_t i = 0; i < w; ++i) {
    if (i > 0) sum = sum - in[i - 1] + in[w + i - 1];
    out[i] = in[i] * sum / terms;
  }
  for (std::int64_t i = w; i < n - w; ++i) {
    terms = 2.0 * halfWidths[i];
    if (const std::int64_t reach = ReachAt(halfWidths, i); reach == w) {
      sum = sum + in[i] + in[i + w - 1] - in[i - w] - in[i - 1];
    } else {
      w = reach;
      sum = 0.0;
      for (std::int64_t k = 0; k < w; ++k) sum += in[i + k] + in[i - k];
    }
    out[i] = in[i] * sum / terms;
  }
  for (std::int64_t i = n - w; i < n; ++i) {
    sum = sum + in[i] - in[i - w - 1];
    out[i] = in[i] * sum / terms;
  }
}

// Multiplies each value by the sum of sqrt(in[i + k] + in[i - k]) over the distances k up to but
// without its reach w, divided by 2 w. In the middle of a peak both values of every pair are high.
QTX_VECTORIZED void MultiplyByRootsOfPairs(const Signal& in, const std::vector<int>& reaches,
                                           std::int64_t first, std::int64_t end,
                                           Signal& out) noexcept {
  for (std::int64_t i = first; i < end; ++i) {
    double sum = 0.0;
    for (std::int64_t k = 0; k < reaches[i]; ++k) sum += std::sqrt(in[i + k] + in[i - k]);
    out[i] = in[i] * sum / (2.0 * reaches[i]);
  }
}

// Each cycle squares the scale of the signal; a square root for each brings it back.
void TakeRoots(int roots, Signal& signal) {
  for (double& value : signal) {
    value = std::abs(value);
    for (int k = 0; k < roots; ++k) value = std::sqrt(value);
  }
}

void CompressTo(double dynamicRange, Signal& signal) {
  double largest = 0.0, smallest = HUGE_VAL;
  for (const double value : signal) {
    largest = std::max(largest, value);
    if (value > 0.0) smallest = std::min(smallest, value);
  }
  if (!(largest > smallest)) return;
  const double exponent = std::log(dynamicRange) / std::log(largest / smallest);
  for (double& value : signal) value = std::pow(value + 2.0, exponent);
}

}  // namespace

int CAutoCorrImp::Smooth(Signal& signal) {
  constexpr int kCyclesBetweenRoots = 3;
  std::vector<int> halfWidths;
  Signal scratch;
  const int status = FindHalfWidths(m_parameter, std::ssize(signal), scratch, halfWidths);
  if (status != CQTXError::QTX_OK) return status;

  int cycles = SettingOr(m_parameter, &Settings::Get_Cycles, Settings::kDefaultCycles);
  double lift = Raise(signal);
  for (; cycles > 0; cycles -= kCyclesBetweenRoots) {
    const int count = std::min(cycles, kCyclesBetweenRoots);
    for (int cycle = 0; cycle < count; ++cycle) {
      scratch = signal;
      MultiplyByNeighbourhood(scratch, halfWidths, signal);
    }
    TakeRoots(count, signal);
    for (double& value : signal) value -= lift;
    if (count == kCyclesBetweenRoots) lift = Raise(signal);
  }
  return CQTXError::QTX_OK;
}

int CAutoCorrImpRev2::Smooth(Signal& signal) {
  const int status = FindHalfWidths(m_parameter, std::ssize(signal), m_scratch, m_halfWidths);
  if (status != CQTXError::QTX_OK) return status;

  const int cycles = SettingOr(m_parameter, &Settings::Get_Cycles, Settings::kDefaultCycles);
  Raise(signal);
  // The edges stay. Between them each half-width becomes the reach.
  const std::int64_t first = m_halfWidths[0];
  std::int64_t end = first;
  for (std::int64_t reach = first; end < std::ssize(signal) - reach; ++end) {
    reach = m_halfWidths[end] = static_cast<int>(ReachAt(m_halfWidths, end));
  }
  for (int cycle = 0; cycle < cycles; ++cycle) {
    m_scratch = signal;
    MultiplyByRootsOfPairs(m_scratch, m_halfWidths, first, end, signal);
  }
  if (double range; m_parameter.Get_DynamicRange(range)) CompressTo(range, signal);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
