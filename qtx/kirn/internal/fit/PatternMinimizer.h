#pragma once

#include <array>
#include <limits>
#include <span>
#include <vector>

#include "qtx/kirn/internal/fit/GaussPattern.h"

namespace ZELM::QTX::internal {

// One fit of a pattern model: where it starts and may go, and what it came to.
struct BoundedFit {
  static constexpr double kNoFit = std::numeric_limits<double>::max() / 2.0;

  std::array<double, 5> parameters{};  // as the model reads and writes them
  std::array<double, 3> low{}, high{};
  double tolerance = 0.0;  // the chi-square that noise alone would give

  double chi2 = kNoFit;
  // Of the parameters, when the noise of every point is 1.
  std::array<std::array<double, 3>, 3> covariances{};

  // The standard deviation of a value that changes so fast with each parameter.
  double DeviationOf(const std::array<double, 3>& slopes) const;
};

// Levenberg-Marquardt fits of the pattern models, with one weight for each point. They answer
// QTX_OK, or KIRN_MRQKIRN_NOCONVERGENCE and the chi-square kNoFit.
class PatternMinimizer {
 public:
  static constexpr int kMaxIterations = 200;

  // Two parameters. A step that would cross a bound goes nine tenths of the way to it; when both
  // ranges are empty there are no bounds.
  int NLFit2(CGaussPattern& model, std::span<const double> weights, BoundedFit& fit);
  // Three parameters, with bounds of that sort, and at most ten iterations after the start.
  int NLFit3HalvornGaussian(CGaussPattern& model, std::span<const double> weights, BoundedFit& fit);
  // Three parameters. A step that would cross a bound ends on it.
  int NLFit3ExpModGaussian(CGaussPattern& model, std::span<const double> weights, BoundedFit& fit);

 private:
  std::vector<double> m_ymod;  // the model and its derivatives, kept to spare allocations
  std::vector<double> m_dyda;
};

}  // namespace ZELM::QTX::internal
