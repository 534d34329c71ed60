#include "qtx/numerics/filters1d/internal/Convolution.h"

#include <algorithm>
#include <utility>

#include "qtx/foundation/internal/Vectorized.h"

namespace ZELM::QTX::internal {
namespace {

constexpr std::int64_t kBlock = 1024;  // sums that grow together; they stay in the cache

// Adds some terms to every sum: weights[0] * values[i] + weights[Step] * values[i + Step] + ...
template <int Terms, int Step = 1>
QTX_VECTORIZED void AddTerms(const double* weights, const double* values, double* __restrict sums,
                             std::size_t count) noexcept {
  for (std::size_t i = 0; i < count; ++i) {
    double sum = sums[i];
    for (int k = 0; k < Terms * Step; k += Step) sum += weights[k] * values[i + k];
    sums[i] = sum;
  }
}

void WeightedSums(std::span<const double> weights, const double* values, double scale,
                  std::span<double> sums) {
  constexpr int kTermsAtOnce = 8;  // as many weights as stay in registers
  std::ranges::fill(sums, 0.0);
  std::size_t k = 0;
  // Terms that lie a vector register apart find their values in the registers of the sums before.
  constexpr int kStep = 8;
  for (; k + kTermsAtOnce * kStep <= weights.size(); k += kTermsAtOnce * kStep) {
    for (std::size_t first = k; first < k + kStep; ++first) {
      AddTerms<kTermsAtOnce, kStep>(&weights[first], values + first, sums.data(), sums.size());
    }
  }
  for (; k + kTermsAtOnce <= weights.size(); k += kTermsAtOnce) {
    AddTerms<kTermsAtOnce>(&weights[k], values + k, sums.data(), sums.size());
  }
  for (; k < weights.size(); ++k) AddTerms<1>(&weights[k], values + k, sums.data(), sums.size());
  for (double& sum : sums) sum *= scale;
}

}  // namespace

Convolution::Convolution(std::vector<double> weights, Outside outside, double scale)
    : m_weights(std::move(weights)),
      m_outside(outside),
      m_scale(scale),
      m_window(m_weights.size() + kBlock) {}

void Convolution::Apply(std::span<const double> signal, std::span<double> out, std::int64_t first,
                        std::int64_t last) {
  // The window holds the values that the sums of a block need, so that out may replace them.
  const std::int64_t overlap = std::ssize(m_weights) - 1;
  const std::int64_t halfWidth = overlap / 2;
  const std::span window(m_window);
  Load(signal, first - halfWidth, window.first(overlap));
  for (std::int64_t start = first; start <= last; start += kBlock) {
    const std::int64_t count = std::min(kBlock, last - start + 1);
    Load(signal, start + halfWidth, window.subspan(overlap, count));
    WeightedSums(m_weights, window.data(), m_scale, out.subspan(start, count));
    std::copy_n(window.begin() + count, overlap, window.begin());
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

}  // namespace ZELM::QTX::internal
