#pragma once

#include <vector>

#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX::internal {

// The two ways in which the single peak approach groups the peaks of all training spectra.

// The least and the greatest mass of every group.
struct PeakGroups {
  std::vector<double> lowerMasses, upperMasses;
};

// Takes the peaks from the highest down. Each joins the bin with the nearest centre, the weighted
// mean of its masses, when that is less than half the bin width away; else it opens a bin. Writes
// "Results.txt" and five tables "*.dat" about the bins into the working directory, if it can.
PeakGroups BinSinglePeaks(const std::vector<CSumPeakFinderResult>& peakLists, double widthPPM);

// Merges the two nearest neighbouring clusters again and again, as long as they are nearer than the
// cut level. Their distance is the mean of |b - a| / |b + a| over all pairs of their masses.
PeakGroups ClusterSinglePeaks(const std::vector<CSumPeakFinderResult>& peakLists, double cutPPM);

}  // namespace ZELM::QTX::internal
