/*
 * Turns a row of bars into Haar wavelets and back, level by level in one binary tree stored as an
 * array. Decomposing passes sums from the bars up to the root, and composing passes levels from
 * the root down to the bars. Both overwrite the same tree, so results in Bars() must be read
 * before the next call.
 */
#include "qtx/numerics/functions/internal/HaarTransform.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "qtx/foundation/internal/Vectorized.h"

namespace ZELM::QTX::internal {
namespace {

QTX_VECTORIZED void JoinEnds(const double* nodes, std::size_t count, double* __restrict sums,
                             double* __restrict wavelets) {
  for (std::size_t k = 0; k < count; ++k) {
    sums[k] = 0.5 * (nodes[k] + nodes[k + 1]);
    // A line from 0 to 2 averages 0.5 and 1.5 over its halves: the mean 1 plus and minus this
    // -0.5.
    wavelets[k] = 0.25 * (nodes[k] - nodes[k + 1]);
  }
}

QTX_VECTORIZED void JoinHalves(const double* halves, std::size_t count, double height,
                               double* __restrict sums, double* __restrict wavelets) {
  for (std::size_t k = 0; k < count; ++k) {
    sums[k] = halves[2 * k] + halves[2 * k + 1];
    wavelets[k] = (halves[2 * k] - halves[2 * k + 1]) * height;
  }
}

QTX_VECTORIZED void SplitInHalves(const double* levels, const double* wavelets, std::size_t count,
                                  double height, double* __restrict halves) {
  for (std::size_t k = 0; k < count; ++k) {
    halves[2 * k] = levels[k] + wavelets[k] * height;
    halves[2 * k + 1] = levels[k] - wavelets[k] * height;
  }
}

}  // namespace

std::size_t HaarIntervals(std::size_t nodes) {
  // Six nodes give 8 intervals. The lower bound of 2 keeps zero nodes from wrapping around.
  return std::bit_ceil(std::max<std::size_t>(nodes, 2) - 1);
}

HaarTransform::HaarTransform(std::size_t bars, std::size_t intervalsPerBar)
    : m_intervals(bars * intervalsPerBar), m_tree(2 * bars) {}

double HaarTransform::Decompose(std::span<double> wavelets) {
  for (std::size_t count = Bars().size() / 2; count > 0; count /= 2) {
    // Each pass reads the sums that the previous one wrote, so the finest level comes first.
    JoinHalves(&m_tree[2 * count], count, Height(count), &m_tree[count], &wavelets[count - 1]);
  }
  return m_tree[1];
}

double HaarTransform::DecomposeNodes(std::span<const double> nodes, std::span<double> wavelets) {
  JoinEnds(nodes.data(), m_intervals, Bars().data(), &wavelets[m_intervals - 1]);
  return Decompose(wavelets);
}

void HaarTransform::Compose(double level, std::span<const double> wavelets) {
  m_tree[1] = level;
  // The loop stops above the finest wavelets of DecomposeNodes(), which the caller must add
  // itself.
  for (std::size_t count = 1; count < Bars().size(); count *= 2) {
    SplitInHalves(&m_tree[count], &wavelets[count - 1], count, Height(count), &m_tree[2 * count]);
  }
}

double HaarTransform::Height(std::size_t count) const {
  // Over 4 intervals, one wavelet has the height 1/2 and each of four has 1.
  return 1.0 / std::sqrt(static_cast<double>(m_intervals) / static_cast<double>(count));
}

}  // namespace ZELM::QTX::internal
