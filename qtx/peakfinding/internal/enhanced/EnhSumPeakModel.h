#pragma once

#include <optional>
#include <vector>

#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"

namespace ZELM::QTX {

// The settings of the enhanced summation finder in data points, held within what its scan can do:
// two sums and two peak widths span less than 128 points.
struct tagEnhSumPeakFinderCoreParameter {
  // The width is in mass units. The limit serves when the settings have none.
  tagEnhSumPeakFinderCoreParameter(const CEnhSumPeakFinderParameter& settings,
                                   std::optional<double> peakWidth, double pointsPerMass,
                                   double detectionLimit);

  // The windows that start so far before a peak lie on its top; for an even width they are one.
  int CoreOffset() const { return m_nSWidth / 2; }
  int SecondaryCoreOffset() const { return m_nSWidth - CoreOffset(); }
  // How far behind its top a peak is subtracted.
  int SubtractionHalfWidth() const { return static_cast<int>(4.0 * m_dPeakHWdth + 0.5) + 1; }

  int m_nSWidth = 2;  // the points in a window
  int m_nPeakDistance = 5;
  double m_dPeakHWdth = 2.5;  // half the width at half maximum
  double m_dDetLimit = 0.0;
  double m_dArtifactLevel = 0.0;
};

// What the window sums of a Gaussian of height 1 have to tell. The core pair, the sum of the two
// windows on its top, is the measure of a peak's amplitude.
struct CEnhSumPeakModelConstants {
  explicit CEnhSumPeakModelConstants(const tagEnhSumPeakFinderCoreParameter& core);

  // The sum of the window that starts so far behind the top.
  double Window(double start) const;
  // The core pair of a place that lies so far behind the top.
  double Pair(double distance) const;
  // False when the peak is too narrow for its windows.
  bool IsUsable() const;

  // What the core pair has when the top lies a fraction of a point before its place.
  double Gain(double fraction) const { return 1.0 + halfShiftGain * fraction * (1.0 - fraction); }

  tagEnhSumPeakFinderCoreParameter core;
  double pair;
  double halfShiftGain;
  std::vector<double> tail;  // the core pairs behind the top, as far as the subtraction goes

  // Three windows side by side on the rising flank (edge, core and the one behind it): the ratio of
  // each to the next, for a peak on the spot and for one at the peak distance.
  double edgeRatio, coreRatio;
  double edgeRatioAtDistance, coreRatioAtDistance;
  double logRho;               // how these ratios change from point to point
  double ratioLow, ratioHigh;  // between which a peak lies near enough to be fitted

  // The window behind the core, and the parabola of its logarithm.
  double behind;
  double logSlope, logCurvature;
  double forwardRatio, backwardRatio;

  // The core pairs one point before and behind the top.
  double leftFlank, rightFlank;
  double flankLimit;  // by which they may fall short
};

}  // namespace ZELM::QTX
