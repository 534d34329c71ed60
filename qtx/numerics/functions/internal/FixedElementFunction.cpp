/*
 * Fits a curve of constant, linear or Haar elements to nodes and evaluates it, its slope and its
 * inverse. Fit() stores the ascending nodes and the coefficients; for Haar elements it also
 * extends the grid and prepares the coarse sums that HaarValue() reads. Those sums are derived
 * from the coefficients, so whatever changes the coefficients must compose them again. Evaluation
 * first checks the range, then finds the interval from a remembered place, then asks the element.
 */
#include "qtx/numerics/functions/internal/FixedElementFunction.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qtx/numerics/functions/internal/NodeElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Extends the nodes to those of the Haar grid by reflection at the last one.
void ExtendGrid(std::vector<double>& x, std::vector<double>& y) {
  // A single node has no interval, so it gets a second one a unit further on with the same value,
  // which makes the curve constant.
  if (x.size() == 1) {
    x.push_back(x[0] + 1.0);
    y.push_back(y[0]);
  }
  const std::size_t last = x.size() - 1;
  const std::size_t intervals = HaarIntervals(x.size());
  for (std::size_t i = last + 1; i <= intervals; ++i) {
    // Nodes 0, 1, 2, 4, 7, 8 need 8 intervals: i = 6, 7, 8 mirror the nodes 7, 4, 2 to 9, 12, 14.
    // The index stays positive because the next power of two is less than twice `last`.
    const std::size_t mirrored = 2 * last - i;
    x.push_back(2.0 * x[last] - x[mirrored]);
    y.push_back(y[mirrored]);
  }
}

}  // namespace

void CFixedElementFunction::Init(const std::vector<double>& x, const std::vector<double>& y,
                                 int& /*error*/) {
  // Fitting a separate object first keeps this one unchanged when Fit() throws.
  CFixedElementFunction fitted(m_elementType);
  fitted.Fit(x, y);
  *this = std::move(fitted);
}

void CFixedElementFunction::Fit(const std::vector<double>& x, const std::vector<double>& y) {
  std::vector<double> values;
  CopyAscending(x, y, m_x, values);
  if (m_elementType != HAAR || x.empty()) {
    m_coefficients = std::move(values);
    return;
  }
  ExtendGrid(m_x, values);
  const std::size_t intervals = m_x.size() - 1;
  // For N intervals there are N - 1 coarser wavelets, N finest ones and the mean, which takes the
  // last entry.
  m_coefficients.resize(2 * intervals);
  m_coarseSums.emplace(intervals);
  const double sum = m_coarseSums->DecomposeNodes(values, m_coefficients);
  m_coefficients.back() = sum / std::sqrt(static_cast<double>(intervals));
  m_coarseSums->Compose(MeanLevel(), m_coefficients);
}

void CFixedElementFunction::SetCoefficients(const std::vector<double>& coefficients) {
  const std::size_t count = m_coefficients.size();
  m_coefficients = coefficients;
  // Keeping the old count keeps each index that evaluation uses valid; surplus coefficients are
  // dropped.
  m_coefficients.resize(count);
  if (m_coarseSums) m_coarseSums->Compose(MeanLevel(), m_coefficients);
}

double CFixedElementFunction::MeanLevel() const {
  return m_coefficients.back() / std::sqrt(static_cast<double>(m_x.size() - 1));
}

double CFixedElementFunction::HaarValue(double x, std::int64_t interval, int kind) const {
  constexpr int kBlockShape = 2;
  const std::int64_t intervals = std::ssize(m_x) - 1;
  if (kind == kBlockShape) {
    double sum = MeanLevel();
    // The level with `bars` wavelets starts at index bars - 1, and halving both numbers moves to
    // the wider wavelet above. In interval 2 of 4 this reads the entries 5, 2 and 0. They are
    // added unscaled and without a sign.
    for (std::int64_t bars = intervals, bar = interval; bars > 0; bars /= 2, bar /= 2) {
      sum += m_coefficients[bars - 1 + bar];
    }
    return sum;
  }
  const double finest = m_coefficients[intervals - 1 + interval];
  const double middle = 0.5 * (m_x[interval] + m_x[interval + 1]);
  // The finest wavelet spans one interval, so its height is the coefficient itself.
  return m_coarseSums->Bars()[interval] + (x <= middle ? finest : -finest);
}

bool CFixedElementFunction::Covers(double x) const {
  // Positions that rounding pushes just past an end still count as inside and use the end element.
  // NaN fails both comparisons and gives 0.
  constexpr double kMargin = 1e-8;
  return m_x.size() >= 2 && m_x.front() - kMargin <= x && x <= m_x.back() + kMargin;
}

double CFixedElementFunction::ValueAt(double x, int kind, std::int64_t& place) const {
  if (!Covers(x)) return 0.0;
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

double CFixedElementFunction::Derivative(double x, int /*kind*/) const {
  if (m_elementType == HAAR || m_elementType == CONSTANT || !Covers(x)) return 0.0;
  const auto slopeIn = [this](std::int64_t k) {
    const double width = m_x[k + 1] - m_x[k];
    // Coinciding nodes would otherwise divide by zero.
    return width > 0.0 ? (m_coefficients[k + 1] - m_coefficients[k]) / width : 0.0;
  };
  // Two intervals at a node, otherwise the same.
  const std::int64_t left = EnclosingInterval(m_x, x, m_place.Get(), Closed::kRight);
  m_place.Set(left);
  // At the peak of the values 0, 10, 0 over 0, 1, 2 this gives (10 - 10) / 2 = 0.
  return 0.5 * (slopeIn(left) + slopeIn(EnclosingInterval(m_x, x, left, Closed::kLeft)));
}

void CFixedElementFunction::Values(const std::vector<double>& x, std::vector<double>& y) const {
  const std::size_t count = std::min(x.size(), y.size());
  Values(std::span(x).first(count), std::span(y).first(count));
}

void CFixedElementFunction::Values(std::span<const double> x, std::span<double> y) const {
  // A local place carries the search from one position to the next and leaves m_place alone.
  std::int64_t place = kNoPlace;
  for (std::size_t i = 0; i < x.size(); ++i) y[i] = ValueAt(x[i], 1, place);
}

void CFixedElementFunction::Inverse(std::span<const double> y, double start, double low,
                                    double high, const InverseOutputs& out) const {
  // Haar and constant elements report slope 0, which ends the Newton search at once and leaves the
  // work to bisection.
  constexpr InverseRule kRule{1e-10, 0.0};
  FindInverses([this](double x) { return Value(x, 1); },
               [this](double x) { return Derivative(x, 1); }, y, start, low, high, kRule, kRule,
               out);
}

}  // namespace ZELM::QTX
