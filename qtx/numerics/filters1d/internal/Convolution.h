#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// Weighted sums over a window of 2m+1 points that moves along a signal. The window's memory is
// kept: one object serves many signals.
class Convolution {
 public:
  // What the signal is beyond its ends.
  enum class Outside { kZero, kEndValue };

  // 2m+1 weights; every sum is multiplied by the scale.
  explicit Convolution(std::vector<double> weights, Outside outside = Outside::kZero,
                       double scale = 1.0);

  // Writes the sums around the points first to last of the signal, to the same places of out,
  // which may be the signal itself.
  void Apply(std::span<const double> signal, std::span<double> out, std::int64_t first,
             std::int64_t last);
  void Apply(std::span<double> signal) { Apply(signal, signal, 0, std::ssize(signal) - 1); }

 private:
  void Load(std::span<const double> signal, std::int64_t from, std::span<double> target) const;

  std::vector<double> m_weights;
  Outside m_outside;
  double m_scale;
  std::vector<double> m_window;
};

}  // namespace ZELM::QTX::internal
