#include "qtx/numerics/functions/FixedElementFunction.h"

#include <bit>
#include <cmath>

#include "qtx/numerics/functions/NodeElements.h"

namespace ZELM::QTX {
namespace {

// The Haar coefficients of samples whose number is a power of two, by the means and the differences
// of the two ends of each interval.
std::vector<double> HaarTransform(const std::vector<double>& y) {
  const std::size_t intervals = y.size() - 1;
  std::vector<double> coefficients(2 * intervals);
  std::vector<double> sums(intervals);
  for (std::size_t k = 0; k < intervals; ++k) {
    sums[k] = 0.5 * (y[k] + y[k + 1]);
    coefficients[intervals - 1 + k] = 0.25 * (y[k] - y[k + 1]);
  }
  for (std::size_t bars = intervals / 2; bars > 0; bars /= 2) {
    const double norm = std::sqrt(static_cast<double>(intervals / bars));
    for (std::size_t bar = 0; bar < bars; ++bar) {
      const double left = sums[2 * bar];
      const double right = sums[2 * bar + 1];
      coefficients[bars - 1 + bar] = (left - right) / norm;
      sums[bar] = left + right;
    }
  }
  coefficients.back() = sums[0] / std::sqrt(static_cast<double>(intervals));
  return coefficients;
}

// The sum of the mean and all wavelets but the finest, on each interval.
std::vector<double> CoarseHaarSums(const std::vector<double>& coefficients) {
  const std::size_t intervals = coefficients.size() / 2;
  std::vector<double> sums(intervals);
  sums[0] = coefficients.back() / std::sqrt(static_cast<double>(intervals));
  for (std::size_t bars = 1; bars < intervals; bars *= 2) {
    const double norm = std::sqrt(static_cast<double>(intervals / bars));
    for (std::size_t bar = bars; bar-- > 0;) {
      const double wavelet = coefficients[bars - 1 + bar] / norm;
      const double sum = sums[bar];
      sums[2 * bar] = sum + wavelet;
      sums[2 * bar + 1] = sum - wavelet;
    }
  }
  return sums;
}

}  // namespace

void CFixedElementFunction::Init(const std::vector<double>& x, const std::vector<double>& y,
                                 int& /*error*/) {
  FunctionNodes nodes(x, y);
  m_x = std::move(nodes.x);
  if (m_elementType == HAAR && !m_x.empty()) {
    ExtendGrid(nodes.y);
    nodes.y = HaarTransform(nodes.y);
  }
  m_coefficients.resize(nodes.y.size());
  SetCoefficients(std::move(nodes.y));
}

void CFixedElementFunction::ExtendGrid(std::vector<double>& y) {
  if (m_x.size() == 1) {
    m_x.push_back(m_x[0] + 1.0);
    y.push_back(y[0]);
  }
  const std::size_t last = m_x.size() - 1;
  const std::size_t intervals = std::bit_ceil(last);
  for (std::size_t i = last + 1; i <= intervals; ++i) {
    const std::size_t mirrored = 2 * last - i;
    m_x.push_back(2.0 * m_x[last] - m_x[mirrored]);
    y.push_back(y[mirrored]);
  }
}

void CFixedElementFunction::SetCoefficients(std::vector<double> coefficients) {
  coefficients.resize(m_coefficients.size());
  m_coefficients = std::move(coefficients);
  if (m_elementType == HAAR && !m_coefficients.empty()) {
    m_coarseSums = CoarseHaarSums(m_coefficients);
  }
}

double CFixedElementFunction::HaarValue(double x, std::int64_t interval, int kind) const {
  constexpr int kBlockShape = 2;
  const std::int64_t intervals = std::ssize(m_x) - 1;
  if (kind == kBlockShape) {
    double sum = m_coefficients.back() / std::sqrt(static_cast<double>(intervals));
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
  std::int64_t place = kNoPlace;
  for (std::size_t i = 0; i < x.size(); ++i) y[i] = ValueAt(x[i], 1, place);
}

void CFixedElementFunction::Inverse(std::span<const double> y, double start, double low,
                                    double high, const InverseOutputs& out) const {
  constexpr InverseAccuracy kAccuracy{1e-10, 0.0};
  FindInverses([this](double x) { return Value(x, 1); },
               [this](double x) { return Derivative(x, 1); }, y, start, low, high, kAccuracy,
               kAccuracy, out);
}

}  // namespace ZELM::QTX
