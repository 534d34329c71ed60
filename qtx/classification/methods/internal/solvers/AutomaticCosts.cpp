/*
 * Gives each sample a cost that starts from the inverse mean squared distance to the centre,
 * measured by the kernel, and is then balanced between the two classes.
 */
#include "qtx/classification/methods/internal/solvers/AutomaticCosts.h"

#include <algorithm>

#include "qtx/classification/internal/FeatureVectors.h"

namespace ZELM::QTX::internal {

std::vector<double> AutomaticCosts(const std::vector<std::vector<double>>& samples,
                                   const std::vector<double>& labels,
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
  const double cost = spread > 0.0 ? n / spread : 1.0;
  const double positives = std::ranges::count_if(labels, [](double y) { return y >= 0.0; });
  std::vector<double> costs;
  for (const double y : labels) {
    // Each class gets half of the total cost. With 1 positive among 4 samples, it pays 2 times the
    // cost and each negative 2/3. A class without samples is never divided by.
    costs.push_back(cost * n / (2.0 * (y >= 0.0 ? positives : n - positives)));
  }
  return costs;
}

}  // namespace ZELM::QTX::internal
