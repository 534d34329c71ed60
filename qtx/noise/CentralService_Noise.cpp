// The members of the central service that estimators of this folder carry out.

#include <utility>

#include "qtx/noise/HalvornNoiseV1.h"
#include "qtx/noise/RoughNoiseEst.h"
#include "qtx/numerics/CentralService.h"

namespace ZELM::QTX {

// Each call works with an estimator of its own, so nothing carries over from one call to the next.
// The status of the estimator is returned unchanged.
int CCentralService::EstimateNoise(const std::vector<double>& data, int segments, int segmentLength,
                                   std::vector<double>& means, double& noise) const {
  return CRoughNoiseEst().EstimateNoise(data, segments, segmentLength, means, noise);
}

// The version is not looked at: whichever is passed, the same calculation runs.
int CCentralService::CalcHalvornNoises(E_VERSION, const std::vector<double>& parameters,
                                       double& analyticalNoise, double& electronicNoise) const {
  return CHalvornNoiseV1().CalcNoises(parameters, analyticalNoise, electronicNoise);
}

// The weights arrive as a copy and are moved on, so the vector of the caller stays as it was.
int CCentralService::CombineHalvornAcqParameter(E_VERSION,
                                                const std::vector<std::vector<double>>& sets,
                                                std::vector<double> weights,
                                                std::vector<double>& combined) const {
  return CHalvornNoiseV1().CombineAcqParameter(sets, std::move(weights), combined);
}

}  // namespace ZELM::QTX
