#pragma once

#include <vector>

#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/classification/preparation/ClassificationModelPrep.h"

namespace ZELM::QTX::internal {

// The areas of a spectrum over the windows of the model, on the masses of the calibrator given and
// divided by the total ion current; CCLASSIFICATION_ZERO_TIC without one.
//
// A window runs from the first point at or behind its start to the first point behind its end, or
// to the last of the spectrum. Its area is the mean intensity over its level times its width. A
// window of a single point has that point's intensity over the level; one behind the spectrum has
// 0.
CQTXError::ERRORCODES CalculateAreas(const CClassificationModelPrepArea& model,
                                     const LoadedSpectrum& spectrum, const CCalibrator& calibrator,
                                     std::vector<double>& areas);

}  // namespace ZELM::QTX::internal
