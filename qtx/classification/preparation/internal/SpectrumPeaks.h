#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/classification/preparation/ClassificationModelPrep.h"
#include "qtx/numerics/functions/Function.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX::internal {

// What the area preparation tells the summation peak finder.
struct AreaFinderSettings {
  using Parameter = CClassificationPrepParameterArea;

  explicit AreaFinderSettings(const Parameter& parameter);
  explicit AreaFinderSettings(const CClassificationModelPrepArea& model);

  Parameter::BASELINE_TYPE baselineType;
  double segmentWidth;
  double threshSN;
  double relativeThreshold;
  bool centroidMultiplePeaks;
  Parameter::PEAK_WIDTH_APPROACHES approach;
  double widthValue;       // a width or a resolving power, as the approach says
  int summationWidth = 0;  // in data points; from 1 on it takes the place of a width
};

// The peaks of one spectrum in ascending order of mass. Their intensities, areas and baselines are
// divided by the total ion current.
struct SpectrumPeaks {
  CSumPeakFinderResult list;
  double divisor = 1.0;
  CFunction noise;  // of the mass, undivided
};

// None without a positive total ion current; CCLASSIFICATION_ZERO_TIC when it is not finite.
CQTXError::ERRORCODES ApplySumPeakFinder(const AreaFinderSettings& settings,
                                         const CCalibrator& calibrator,
                                         std::vector<double> intensities, SpectrumPeaks& peaks);

// For every window of the model the sum of the areas of the peaks in it, ends included.
std::vector<double> SumPeakAreasInWindows(const CClassificationModelPrepArea& model,
                                          const CSumPeakFinderResult& peaks);

// For every window of the model the highest peak in it, also a weak one, or else a substitute that
// is measured on the intensities. A spectrum without peaks gives an empty list.
CQTXError::ERRORCODES FindAndMatchPeaks(const CClassificationModelPrepArea& model,
                                        const CCalibrator& calibrator,
                                        const std::vector<double>& intensities,
                                        CPeakFinderResult& matches, CFunction& noise);

}  // namespace ZELM::QTX::internal
