/*
 * Smooths or differentiates a signal by least-squares parabolas. Inner points go through one
 * convolution with fixed weights, while the points near the ends of a segment are read off two
 * fitted edge parabolas. The incremental filter keeps the end of the last piece and filters again
 * those points whose parabola changes when the segment grows.
 */
#include "qtx/numerics/filters1d/internal/ParabolaFilter.h"

#include <algorithm>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX::internal {
namespace {

// How the points at the offsets -m to m determine their parabola.
struct Window {
  explicit Window(std::int64_t halfWidth) : m(static_cast<double>(halfWidth)) {}

  double m;
  // Initialised from m, which must stay declared first. At m = 0 the product is 0 and the slope
  // and curvature weights would divide by it.
  double product = m * (m + 1);
  double norm = (2 * m - 1) * (2 * m + 1) * (2 * m + 3);

  // For m = 2 the product is 6 and the norm 105, which gives the weights -3, 12, 17, 12, -3 over
  // 35.
  double ValueWeight(double offset) const {
    return 3 * (3 * product - 1 - 5 * offset * offset) / norm;
  }
  double SlopeWeight(double offset) const { return 3 * offset / (product * (2 * m + 1)); }
  double CurvatureWeight(double offset) const {
    return 15 * (3 * offset * offset - product) / (norm * product);
  }
};

}  // namespace

void ParabolaFilter::Apply(std::span<const double> signal, std::span<double> out,
                           std::int64_t start, std::int64_t first, std::int64_t last) {
  const std::int64_t size = std::ssize(signal);
  // Eight points with a half-width of 5 get m = 3, a window of seven points.
  const std::int64_t m = std::min<std::int64_t>(m_halfWidth, (size - 1) / 2);
  if (m == 0) {  // too few points for a parabola
    for (std::int64_t k = first; k <= last; ++k) {
      out[k] = m_output == Output::kValue ? signal[k] : 0.0;
    }
    return;
  }
  // The edge windows are shifted to stay inside the signal, so a centre can lie outside a short
  // segment. Both edges are fitted before anything is written, as out may be the signal itself.
  const std::int64_t left = std::min(start + m, size - 1 - m);
  const std::int64_t right = std::max(last - m, m);
  const Parabola leftEdge = first < start + m ? Fit(signal, left, m) : Parabola{};
  const Parabola rightEdge = Fit(signal, right, m);

  const std::int64_t firstInner = std::max(first, start + m);
  if (m == m_halfWidth) {
    // Must come before the edge loops: in place, those overwrite points that the inner windows
    // still read.
    if (firstInner <= last - m) InnerPoints().Apply(signal, out, firstInner, last - m);
  } else {  // a signal that is too short has two inner points at most
    // With eight points and m = 3 the inner points are 3 and 4; the right edge is already centred
    // on 4.
    if (firstInner < last - m) out[firstInner] = Evaluate(Fit(signal, firstInner, m), 0.0);
    if (firstInner <= last - m) out[last - m] = Evaluate(rightEdge, 0.0);
  }
  for (std::int64_t k = first; k < std::min(start + m, last + 1); ++k) {
    out[k] = Evaluate(leftEdge, static_cast<double>(k - left));
  }
  // In a segment shorter than 2m points the two edge loops overlap, and the right edge wins.
  for (std::int64_t k = std::max(first, last - m + 1); k <= last; ++k) {
    out[k] = Evaluate(rightEdge, static_cast<double>(k - right));
  }
}

ParabolaFilter::Parabola ParabolaFilter::Fit(std::span<const double> signal, std::int64_t centre,
                                             std::int64_t halfWidth) const {
  const Window window(halfWidth);
  Parabola parabola{};
  for (std::int64_t i = -halfWidth; i <= halfWidth; ++i) {
    const double offset = static_cast<double>(i);
    const double value = signal[centre + i];
    parabola.value += window.ValueWeight(offset) * value;
    parabola.slope += window.SlopeWeight(offset) * value;
    parabola.curvature += window.CurvatureWeight(offset) * value;
  }
  return parabola;
}

double ParabolaFilter::Evaluate(const Parabola& parabola, double offset) const {
  const auto [value, slope, curvature] = parabola;
  return m_output == Output::kValue ? value + offset * (slope + offset * curvature)
                                    : slope + 2 * offset * curvature;
}

Convolution& ParabolaFilter::InnerPoints() {
  if (m_inner) return *m_inner;
  const std::int64_t halfWidth = m_halfWidth;
  const Window window(halfWidth);
  std::vector<double> weights;
  weights.reserve(2 * halfWidth + 1);
  for (std::int64_t i = -halfWidth; i <= halfWidth; ++i) {
    const double offset = static_cast<double>(i);
    // At the centre the offset is 0, so Evaluate() would need no other coefficient. The weights
    // run from -m to m, in the order of the signal; reversed, the slope would change its sign.
    weights.push_back(m_output == Output::kValue ? window.ValueWeight(offset)
                                                 : window.SlopeWeight(offset));
  }
  return m_inner.emplace(std::move(weights));
}

void IncrementalParabolaFilter::FilterRange(const std::vector<double>* in, std::vector<double>* out,
                                            unsigned int start, unsigned int end, int& error) {
  if (in == nullptr || out == nullptr) {
    error = CQTXError::FILTER_POINTER;
    return;
  }
  if (in->size() != out->size() || end >= in->size()) {
    error = CQTXError::FILTER_ARRAYSIZE;
    return;
  }
  const std::int64_t lastEnd = m_lastEnd.value_or(-1);
  if ((lastEnd > 0 && end <= lastEnd) || start > end) return;

  // The last points of the piece before were those of a right edge. While its segment was shorter
  // than the window, all of them were.
  const std::int64_t m = m_filter.HalfWidth();
  const std::int64_t next = std::max<std::int64_t>(lastEnd + 1, start);
  // Up to 2m old points, the left edge also reached beyond the old end, so the segment is redone
  // from its start. With m = 2, start 0 and an old end of 9, next is 10 and filtering resumes at
  // 8.
  const std::int64_t first = next <= start + 2 * m ? start : next - m;
  m_filter.Apply(*in, *out, start, first, end);
  m_lastEnd = end;
  m_lastValidIndex = end >= m ? static_cast<int>(end - m) : -1;
}

}  // namespace ZELM::QTX::internal
