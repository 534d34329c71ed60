#pragma once

#include <vector>

namespace ZELM::QTX::internal {

// The estimate of CMedianNoiseEstimator for one sample after the other, in the same memory.
class MedianNoise {
 public:
  void Estimate(const std::vector<double>& values, int n, double& median, double& noise);

 private:
  std::vector<double> m_selected, m_scratch;
};

}  // namespace ZELM::QTX::internal
