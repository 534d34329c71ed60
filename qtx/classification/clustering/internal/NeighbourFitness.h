#pragma once

#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/clustering/internal/SelectedFeatures.h"

namespace ZELM::QTX::internal {

// How badly the training vectors classify each other, from 0 to 1; 1 without vectors or a
// parameter. It holds the distances of one vector at a time.
double NeighbourFitness(const SelectedFeatures& training, const CClusteringParameterKNN* parameter);

}  // namespace ZELM::QTX::internal
