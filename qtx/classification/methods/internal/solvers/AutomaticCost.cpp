/*
 * Computes the samples' mean squared distance from their centre with kernel values alone, and
 * returns its inverse; at least one sample is needed.
 */
#include "qtx/classification/methods/internal/solvers/AutomaticCost.h"

#include "qtx/classification/internal/FeatureVectors.h"

namespace ZELM::QTX::internal {

double AutomaticCost(const std::vector<std::vector<double>>& samples,
                     const CClassificationKernelParameter& kernel) {
  const double n = samples.size();
  std::vector<double> centre(samples.front().size());
  for (const std::vector<double>& x : samples) AddMultiple(centre, 1.0 / n, x);
  const double ofCentre = kernel.Kernel(centre, centre, -1, -1, 0.0);
  double spread = 0.0;
  for (const std::vector<double>& x : samples) {
    spread +=
        kernel.Kernel(x, x, -1, -1, 0.0) - 2.0 * kernel.Kernel(x, centre, -1, -1, 0.0) + ofCentre;
  }
  // Samples at 0 and 4 under a plain dot product give 8, hence 0.25. Without spread, 1 avoids a
  // division by zero.
  return spread > 0.0 ? n / spread : 1.0;
}

}  // namespace ZELM::QTX::internal
