/*
 * Derives two noise values from the parameters of a spectrum, and merges the parameters of several
 * spectra into one set of the same layout, so that a combined set can go through the noise
 * calculation like a single one. Both methods check the sizes before they write any output.
 */
#include "qtx/noise/HalvornNoiseV1.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

constexpr std::size_t kParameters = 6;

}  // namespace

int CHalvornNoiseV1::CalcNoises(const std::vector<double>& parameters, double& analyticalNoise,
                                double& electronicNoise) const {
  if (parameters.size() != kParameters) return CQTXError::CHALVORNNOISEV1_ARRAY;
  // A fifth parameter of 5 and a sixth of 3 give 15 / 2.5 = 6.
  analyticalNoise = parameters[4] * parameters[5] / 2.5;
  electronicNoise = parameters[0];
  return CQTXError::QTX_OK;
}

int CHalvornNoiseV1::CombineAcqParameter(const std::vector<std::vector<double>>& sets,
                                         std::vector<double> weights,
                                         std::vector<double>& combined) const {
  const auto isComplete = [](const std::vector<double>& set) { return set.size() == kParameters; };
  if (weights.size() != sets.size() || !std::ranges::all_of(sets, isComplete)) {
    return CQTXError::CHALVORNNOISEV1_ARRAY;
  }
  // The second parameter adds up; the third to fifth are averaged in proportion to it.
  double sumOfWeights = 0.0;
  // Unlike the other sums, this one ignores the weights. Neither it nor the sum of the weights may
  // be zero, as both are divisors below.
  double sumOfSecond = 0.0;
  std::vector<double> sums(kParameters);
  for (std::size_t i = 0; i < sets.size(); ++i) {
    const std::vector<double>& p = sets[i];
    const double weight = weights[i];
    sumOfWeights += weight;
    sumOfSecond += p[1];
    // The first and fifth parameters are combined as squares, so their signs are lost.
    sums[0] += weight * p[0] * p[0];
    sums[2] += weight * p[2] * p[1];
    sums[3] += weight * p[3] * p[1];
    sums[4] += weight * p[4] * p[4] * p[1] * p[1];
    sums[5] += weight * p[5];
  }
  // Weights of 3 and 1, second parameters of 1 and 3 and third parameters of 4 and 4 give (12 +
  // 12) / (4 * 4) = 1.5.
  combined = {std::sqrt(sums[0] / sumOfWeights),
              sumOfSecond,
              sums[2] / (sumOfWeights * sumOfSecond),
              sums[3] / (sumOfWeights * sumOfSecond),
              std::sqrt(sums[4] / sumOfWeights) / sumOfSecond,
              sums[5] / sumOfWeights};
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
