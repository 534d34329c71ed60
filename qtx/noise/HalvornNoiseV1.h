#pragma once

#include <vector>

namespace ZELM::QTX {

// The noise of ion-trap spectra from the six acquisition parameters that come with each of them.
// Vectors of any other length, or without a weight each, answer CHALVORNNOISEV1_ARRAY and leave the
// outputs as they are.
class CHalvornNoiseV1 {
 public:
  int CalcNoises(const std::vector<double>& parameters, double& analyticalNoise,
                 double& electronicNoise) const;

  // The parameters of the weighted sum of several spectra.
  int CombineAcqParameter(const std::vector<std::vector<double>>& sets, std::vector<double> weights,
                          std::vector<double>& combined) const;
};

}  // namespace ZELM::QTX
