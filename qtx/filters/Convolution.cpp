#include "qtx/filters/Convolution.h"

#include <algorithm>
#include <array>

namespace ZELM::QTX {
namespace {

constexpr std::int64_t kBlock = 256;

// The sums that begin at the first kBlock values. The loops are made for vector registers: 32 sums
// grow side by side, each of which adds its terms in order, and the machine takes the version for
// the widest instructions it has.
__attribute__((target_clones("avx512f", "avx2", "default"))) void SumBlock(
    std::span<const double> weights, const double* values, double* sums) {
  constexpr int kSideBySide = 32;
  for (std::int64_t start = 0; start < kBlock; start += kSideBySide) {
    double growing[kSideBySide] = {};
    const double* term = values + start;
    for (const double weight : weights) {
      for (int i = 0; i < kSideBySide; ++i) growing[i] += weight * term[i];
      ++term;
    }
    std::copy_n(growing, kSideBySide, sums + start);
  }
}

}  // namespace

Convolution::Convolution(std::vector<double> weights, Outside outside, double scale)
    : m_weights(std::move(weights)),
      m_outside(outside),
      m_scale(scale),
      m_window(m_weights.size() - 1 + kBlock) {}

void Convolution::Apply(std::span<const double> signal, std::span<double> out, std::int64_t first,
                        std::int64_t last) {
  // The window holds the values that the sums of a block need, so that out may replace them.
  const std::int64_t overlap = std::ssize(m_weights) - 1;
  const std::int64_t halfWidth = overlap / 2;
  const std::span window(m_window);
  Load(signal, first - halfWidth, window.first(overlap));
  for (std::int64_t start = first; start <= last; start += kBlock) {
    Load(signal, start + halfWidth, window.subspan(overlap));
    std::array<double, kBlock> sums;
    SumBlock(m_weights, m_window.data(), sums.data());
    const std::int64_t count = std::min(kBlock, last - start + 1);
    for (std::int64_t i = 0; i < count; ++i) out[start + i] = sums[i] * m_scale;
    std::copy(window.end() - overlap, window.end(), window.begin());
  }
}

// Copies the values from the place `from` on.
void Convolution::Load(std::span<const double> signal, std::int64_t from,
                       std::span<double> target) const {
  const std::int64_t size = std::ssize(signal);
  const std::int64_t inside = std::clamp<std::int64_t>(from, 0, size);
  const std::int64_t end = std::clamp<std::int64_t>(from + std::ssize(target), inside, size);
  const bool repeats = m_outside == Outside::kEndValue;
  const auto before = std::min(inside - from, std::ssize(target));
  auto place = std::fill_n(target.begin(), std::max<std::int64_t>(before, 0),
                           repeats ? signal.front() : 0.0);
  place = std::copy(signal.begin() + inside, signal.begin() + end, place);
  std::fill(place, target.end(), repeats ? signal.back() : 0.0);
}

}  // namespace ZELM::QTX
