#pragma once

#include <vector>

namespace ZELM::QTX {

// A quick noise level: the standard deviation of the quietest of several short stretches that are
// spread evenly over a signal.
class CRoughNoiseEst {
 public:
  // Cuts the signal into equal segments and summarises the first `width` values of each. Gives the
  // means of these stretches and the noise. CROUGHNOISEEST_ARRAYSIZE, with untouched outputs, when
  // there is no segment or a stretch does not fit into one.
  int EstimateNoise(const std::vector<double>& signal, int segments, int width,
                    std::vector<double>& means, double& noise) const;

  // Mean and population variance of `width` values from `start`, as far as the signal has them; NaN
  // of no values. Always 1.
  int CalcMeanAndVariance(const std::vector<double>& signal, int start, int width, double& mean,
                          double& variance) const;
};

}  // namespace ZELM::QTX
