#pragma once

#include <vector>

#include "qtx/classification/preparation/ClassificationModelPrep.h"
#include "qtx/foundation/IProgressEvent.h"

namespace ZELM::QTX::internal {

using FeatureRows = std::vector<std::vector<double>>;  // one feature vector for each spectrum
using FeatureData = std::vector<FeatureRows>;          // the rows of every class

// Scales the rows by the normalization of the model. Features that it has no constants for stay.
void Normalize(const CClassificationModelPrep& model, FeatureRows& rows);

// Fits a normalization to the training data, stores it in the model and applies it. A number that
// is no method counts as NO_NORMALIZATION. The progress goes up with every class.
void NormalizeTrainingData(CClassificationPrepParameter::NORMALIZATION_METHOD method,
                           FeatureData& data, CClassificationModelPrep& model,
                           IProgressEvent& progress);

}  // namespace ZELM::QTX::internal
