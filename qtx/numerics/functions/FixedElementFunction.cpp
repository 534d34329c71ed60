/*
 * Evaluates a function given by nodes as lines, steps or Haar wavelets, with 0 outside the nodes.
 * Init copies the input; for the Haar kind it also extends the grid, transforms the values and
 * fills m_coarseSums. These sums are derived from m_coefficients, so later changes have to go
 * through ChangeCoefficients, which renews them. Values, slopes and inverses all end in ValueAt,
 * which finds the interval first and then chooses the formula.
 */
#include "qtx/numerics/functions/FixedElementFunction.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "qtx/numerics/functions/NodeElements.h"

namespace ZELM::QTX {
namespace {

// The intervals of the Haar grid over some nodes.
std::size_t HaarIntervals(std::size_t nodes) {
  // The result is a power of two, so that the intervals can be halved down to one: 4 and 5 nodes
  // both give 4, up to 2 nodes give 1.
  return std::bit_ceil(std::max<std::size_t>(nodes, 2) - 1);
}

// Extends the nodes to those of the Haar grid by reflection at the last one.
void ExtendGrid(std::vector<double>& x, std::vector<double>& y) {
  // A grid needs at least one interval, so a single node gets a partner one unit to its right with
  // the same value.
  if (x.size() == 1) {
    x.push_back(x[0] + 1.0);
    y.push_back(y[0]);
  }
  const std::size_t last = x.size() - 1;
  const std::size_t intervals = HaarIntervals(x.size());
  for (std::size_t i = last + 1; i <= intervals; ++i) {
    // The number of intervals is below 2 * last, so the mirrored index never falls below 1. The
    // nodes 1, 2, 3, 5 need a fifth: i = 4 mirrors index 2, which gives 2 * 5 - 3 = 7.
    const std::size_t mirrored = 2 * last - i;
    x.push_back(2.0 * x[last] - x[mirrored]);
    y.push_back(y[mirrored]);
  }
}

// Writes the Haar coefficients of the values at the nodes of a grid, by the means and the
// differences of the two ends of each interval. Uses the values up.
void HaarTransform(std::span<double> y, std::vector<double>& coefficients) {
  const std::size_t intervals = y.size() - 1;
  // A level of n bars starts at index n - 1 and the mean takes the last place. With 4 intervals
  // the levels start at 0, 1 and 3, and the mean is at 7.
  coefficients.resize(2 * intervals);
  const std::span<double> sums = y.first(intervals);
  for (std::size_t k = 0; k < intervals; ++k) {
    coefficients[intervals - 1 + k] = 0.25 * (y[k] - y[k + 1]);
    sums[k] = 0.5 * (y[k] + y[k + 1]);
  }
  for (std::size_t bars = intervals / 2; bars > 0; bars /= 2) {
    const double norm = std::sqrt(static_cast<double>(intervals / bars));
    for (std::size_t bar = 0; bar < bars; ++bar) {
      const double left = sums[2 * bar];
      const double right = sums[2 * bar + 1];
      coefficients[bars - 1 + bar] = (left - right) / norm;
      // The sums stay without a norm, which is applied only to the coefficients. Storing at bar
      // overwrites nothing that is still needed, as the next pair starts at 2 * bar + 2.
      sums[bar] = left + right;
    }
  }
  coefficients.back() = sums[0] / std::sqrt(static_cast<double>(intervals));
}

// Writes the sum of the mean and all wavelets but the finest, on each interval.
void SumCoarseWavelets(std::span<const double> coefficients, std::span<double> sums) {
  const std::size_t intervals = coefficients.size() / 2;
  sums[0] = coefficients.back() / std::sqrt(static_cast<double>(intervals));
  for (std::size_t bars = 1; bars < intervals; bars *= 2) {
    const double norm = std::sqrt(static_cast<double>(intervals / bars));
    // Runs from the last bar down, because each sum is replaced by two in the same memory;
    // upwards, bar 0 would overwrite the sum of bar 1 before it is read.
    for (std::size_t bar = bars; bar-- > 0;) {
      const double wavelet = coefficients[bars - 1 + bar] / norm;
      const double sum = sums[bar];
      sums[2 * bar] = sum + wavelet;
      sums[2 * bar + 1] = sum - wavelet;
    }
  }
}

}  // namespace

void CFixedElementFunction::Init(const std::vector<double>& x, const std::vector<double>& y,
                                 int& /*error*/) {
  if (m_elementType != HAAR || x.empty()) {
    CopyAscending(x, y, m_x, m_coefficients);
    m_coarseSums.clear();
    return;
  }
  // For long signals fresh memory is what costs most: the nodes grow in place, and the sums take
  // over the memory of the values.
  m_x.reserve(HaarIntervals(x.size()) + 1);
  m_coarseSums.reserve(HaarIntervals(x.size()) + 1);
  CopyAscending(x, y, m_x, m_coarseSums);
  ExtendGrid(m_x, m_coarseSums);
  HaarTransform(m_coarseSums, m_coefficients);
  SumCoarseWavelets(m_coefficients, m_coarseSums);
}

void CFixedElementFunction::SetCoefficients(const std::vector<double>& coefficients) {
  ChangeCoefficients([&](std::span<double> own) {
    const std::size_t count = std::min(own.size(), coefficients.size());
    std::copy_n(coefficients.begin(), count, own.begin());
    // Coefficients that the caller leaves out become 0, and surplus ones are ignored: the number
    // is fixed by the nodes.
    std::ranges::fill(own.subspan(count), 0.0);
  });
}

void CFixedElementFunction::ChangeCoefficients(
    const std::function<void(std::span<double>)>& change) {
  change(m_coefficients);
  // The sums are empty unless this is a Haar function with nodes.
  if (!m_coarseSums.empty()) SumCoarseWavelets(m_coefficients, m_coarseSums);
}

double CFixedElementFunction::HaarValue(double x, std::int64_t interval, int kind) const {
  constexpr int kBlockShape = 2;
  const std::int64_t intervals = std::ssize(m_x) - 1;
  if (kind == kBlockShape) {
    double sum = m_coefficients.back() / std::sqrt(static_cast<double>(intervals));
    // Climbs from the finest bar to the coarsest one over the interval and adds each coefficient
    // without sign or norm. Interval 2 of 4 takes the indices 5, 2 and 0.
    for (std::int64_t bars = intervals, bar = interval; bars > 0; bars /= 2, bar /= 2) {
      sum += m_coefficients[bars - 1 + bar];
    }
    return sum;
  }
  const double finest = m_coefficients[intervals - 1 + interval];
  const double middle = 0.5 * (m_x[interval] + m_x[interval + 1]);
  return m_coarseSums[interval] + (x <= middle ? finest : -finest);
}

double CFixedElementFunction::ValueAt(double x, int kind, std::int64_t& place) const {
  constexpr double kMargin = 1e-8;
  // The condition is negated so that a NaN also gives 0. In that case place keeps what it held.
  if (m_x.size() < 2 || !(m_x.front() - kMargin <= x && x <= m_x.back() + kMargin)) return 0.0;
  // A node belongs to the interval on its left.
  place = EnclosingInterval(m_x, x, place, Closed::kRight);
  if (m_elementType == HAAR) return HaarValue(x, place, kind);
  if (m_elementType == CONSTANT) return m_coefficients[place];
  return InterpolateInInterval(m_x, m_coefficients, place, x);
}

double CFixedElementFunction::Value(double x, int kind) const {
  std::int64_t place = m_place.Get();
  const double value = ValueAt(x, kind, place);
  m_place.Set(place);
  return value;
}

double CFixedElementFunction::Derivative(double x, int kind) const {
  return CentralDifference([&](double at) { return Value(at, kind); }, x);
}

void CFixedElementFunction::Values(const std::vector<double>& x, std::vector<double>& y) const {
  const std::size_t count = std::min(x.size(), y.size());
  Values(std::span(x).first(count), std::span(y).first(count));
}

void CFixedElementFunction::Values(std::span<const double> x, std::span<double> y) const {
  // A local place lets each search begin at the interval before it and leaves m_place alone.
  std::int64_t place = kNoPlace;
  for (std::size_t i = 0; i < x.size(); ++i) y[i] = ValueAt(x[i], 1, place);
}

void CFixedElementFunction::Inverse(std::span<const double> y, double start, double low,
                                    double high, const InverseOutputs& out) const {
  constexpr InverseRule kRule{1e-10, 0.0};
  FindInverses([this](double x) { return Value(x, 1); },
               [this](double x) { return Derivative(x, 1); }, y, start, low, high, kRule, kRule,
               out);
}

}  // namespace ZELM::QTX
