#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// Estimates the baseline of a spectrum, and the noise around it, segment by segment: a quantile of
// the intensities is the level of a segment. A cubic spline joins the levels over the mass,
// straight lines join the noise. Noise levels are three standard deviations, or two in the modes of
// the mean deviation.
//
// The mode of the noise is a CMedianBaseLineParameter::ENUM_MEDIAN_BASELINE_NOISE_MODUS, the level
// of the quantile lies between 0 and 1 (else CENTRALSERVICES_MEDIANLEVEL). Segments with many
// points at the smallest intensity of the spectrum have had their baseline cut off already; their
// noise comes from what rises above it.
class CBaseLine {
 public:
  // The calibrator of the spectrum must outlive this object.
  explicit CBaseLine(const CCalibrator* calibrator) : m_calibrator(calibrator) {}
  virtual ~CBaseLine() = default;

  // In segments of a width in units of mass, which have 20 points at least where the range starts.
  // x are the masses that the calibrator gives the points. The range includes both indices. The
  // levels are corrected by what the first spline leaves. The global noise is the mean of all
  // segments, or 1 when there is none.
  //
  // Returns 1, BASELINE_ARRAYSIZE for a range or masses that don't fit the intensities,
  // FILTER_ARRAYSIZE when the range starts behind the spectrum, or the error of the calibrator or
  // of a baseline function that failed before.
  int CalcBaseLineBySegmentWidth(const std::vector<double>& x, const std::vector<double>& y,
                                 CFunction& baseLine, CFunction& noise, int noiseMode,
                                 double segmentWidth, int startIndex, int endIndex,
                                 double& globalNoise, double medianLevel) const;

  // In a number of segments with equally many points, in one pass. The spectrum has `count` points;
  // the one at the end index takes no part. Returns 1, or BASELINE_ARRAYSIZE for sizes that don't
  // fit each other.
  int CalcBaseLine(const std::vector<double>& y, CFunction& baseLine, CFunction& noise,
                   int noiseMode, int count, int numberOfSegments, int startIndex, int endIndex,
                   double& globalNoise, double medianLevel) const;

 private:
  struct Segment;
  struct SegmentedRange;

  int CutByWidth(int size, int startIndex, int endIndex, double width, SegmentedRange& range) const;
  double NoiseOf(int noiseMode, const std::vector<double>& residuals, double meanDeviation,
                 double heightOfBaseLine, double mass) const;

  const CCalibrator* m_calibrator;
};

}  // namespace ZELM::QTX
