#pragma once

#include <vector>

#include "qtx/classification/methods/ClassificationKernelParameter.h"

namespace ZELM::QTX::internal {

// What a machine pays for the slack of a sample when its caller sets no cost. A plane steep enough
// to part classes costs the more the smaller the features are, so the cost is 1 over the mean
// squared distance of the samples from their centre, as the kernel measures it.
double AutomaticCost(const std::vector<std::vector<double>>& samples,
                     const CClassificationKernelParameter& kernel = {});

// With a constant K of 0, sequential optimisation works with this cost at least. The smaller one of
// large features would leave most samples within the margin.
inline constexpr double kSmallestAutomaticBound = 1e-5;

}  // namespace ZELM::QTX::internal
