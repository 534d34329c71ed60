#include "qtx/filters/HaarSmoothImp.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <span>

namespace ZELM::QTX {
namespace {

constexpr double kFirstThreshold = 1e16;
constexpr int kMostHalvings = 1077;  // until it is below all numbers but 0

// How often the threshold is halved, at least once, until the size of a coefficient exceeds it.
int HalvingsBelow(double size) {
  constexpr int kFractionBits = 52;
  const auto start = std::bit_cast<std::int64_t>(kFirstThreshold);
  const auto distance = (start - std::bit_cast<std::int64_t>(size)) >> kFractionBits;
  return std::max(static_cast<int>(distance) + 1, 1);
}

// The size below which coefficients are dropped. It comes down by halves until the wanted number of
// coefficients exceeds half of it; it is 0 when there are not so many.
double CompressionThreshold(const std::vector<double>& coefficients, double wanted) {
  if (wanted <= 0.0) return 2.0 * kFirstThreshold;
  std::array<unsigned, kMostHalvings + 1> found{};
  for (const double coefficient : coefficients) {
    const double size = std::abs(coefficient);
    if (size > 0.0) ++found[HalvingsBelow(size)];
  }
  double exceeding = 0.0;
  for (int halvings = 1; halvings <= kMostHalvings; ++halvings) {
    exceeding += found[halvings];
    if (exceeding >= wanted) return std::ldexp(kFirstThreshold, 1 - halvings);
  }
  return 0.0;
}

}  // namespace

int CHaarSmoothImp::Smooth(std::vector<double>& signal) {
  double rate = 0.1;
  m_parameter.Get_CompressionRate(rate);
  if (signal.empty() || rate >= 1.0) return CQTXError::FILTER_INVALID_PARAMETER_VALUE;

  m_positions.resize(signal.size());
  std::iota(m_positions.begin(), m_positions.end(), 0.0);
  CCalibrator* calibrator = nullptr;
  if (m_parameter.Get_Calibrator(calibrator)) {
    const std::vector<double> indices = m_positions;
    calibrator->DIndexToMass(indices, m_positions);
  }

  int error = CQTXError::QTX_OK;
  m_function.Init(m_positions, signal, error);
  const double threshold =
      CompressionThreshold(m_function.GetCoefficients(), rate * static_cast<double>(signal.size()));
  m_function.ChangeCoefficients([threshold](std::span<double> coefficients) {
    // The last coefficient is the mean.
    std::replace_if(
        coefficients.begin(), coefficients.end() - 1,
        [threshold](double c) { return std::abs(c) < threshold; }, 0.0);
  });
  m_function.Values(m_positions, signal);
  return error;
}

}  // namespace ZELM::QTX
