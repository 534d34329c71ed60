#pragma once

#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"
#include "qtx/filters/internal/baselines/HullBaseLine.h"

namespace ZELM::QTX {

// Take the baseline off a spectrum that is stretched beneath it like a rope: a smooth curve through
// the points of its lower convex hull, and through further ones where the spectrum lies below an
// arch between two of them (HullNodes.h). Masses ascend; without them and without a calibrator the
// indices take their place. There are three generations.
//
// All of them answer FILTER_POINTER, FILTER_ARRAYSIZE below three points, and
// FILTER_INVALID_PARAMETER_VALUE to a range of masses without points in the spectrum. Spectra that
// are too short to be smoothed, or all zero, stay as they are and have no baseline, which is no
// error. Intensities that are not finite stay as they are and do not count.

// The baseline is a cubic spline. Negative intensities become 0, and those outside the range of
// masses stay as they are. The result holds nothing.
class CConvexHullBaseLineImp
    : public internal::FilterStrategy<CConvexHullBaseLineParameter, CBaseLineFilterImp> {
 public:
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
};

// Leaves out zeros at the ends of the range, joins nodes that are close to each other and corrects
// intensities in the range alone. The result holds the baseline and the noise of what is left as
// functions of the mass, and the average noise. The error is the status of the noise.
class CConvexHullBaseLineV2Imp
    : public internal::FilterStrategy<CConvexHullV2BaseLineParameter, CBaseLineFilterImp> {
 public:
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
  // The same without the noise.
  int FilterWithoutNoise(const std::vector<double>* x, std::vector<double>* y);

 private:
  internal::HullBaseLine m_hull;  // kept for the sake of its memory
};

// The same with a choice of the flatness and of the noise estimator. Every run writes all nodes to
// the file nodes.dat in the working directory, in the order in which they were found.
class CConvexHullBaseLineV3Imp
    : public internal::FilterStrategy<CConvexHullV3BaseLineParameter, CBaseLineFilterImp> {
 public:
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;

 private:
  internal::HullBaseLine m_hull;  // kept for the sake of its memory
};

}  // namespace ZELM::QTX
