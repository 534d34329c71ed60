#pragma once

#include <vector>

namespace ZELM::QTX {

// Turns one peak of a sampled profile into its position, height and width. Positions are fractional
// indices of the data points.
//
// A peak reaches down to its cut level, `percent` of its height above the baseline, on both sides
// of its maximum. Arguments that all operations share:
//   y, n         the profile; the vector forms see nothing outside of lo..hi
//   lo, hi       the range to search
//   idx          in: on or near the peak; out: its maximum
//   centroid     the centre of mass of what lies above the cut level
//   height       the value at the maximum
//   leftLimit, rightLimit  where the peak crosses the cut level
//
// Status codes: 1; CENTROID_ARRAY without data; CENTROID_MAX_OUT_OF_RANGE when the range holds no
// maximum with a lower point on both sides; CENTROID_LIM_OUT_OF_RANGE when the peak does not come
// down to the cut level inside the range; CENTROID_PEAK_TOO_SMALL for a maximum below the cut
// level; CENTROID_PEAK_PART_OF_OTHER_PEAK when a higher neighbour rises before the cut level is
// reached; CENTROID_RESULT_OUT_OF_RANGE for limits outside the data; CENTROID_DENOMINATOR_ZERO when
// nothing lies above the cut level; CENTROID_INTEGRATION_ERROR.
class CCentroid {
 public:
  // leftHalf, rightHalf  where the peak crosses half its height above the baseline
  // partialEnds   counts the parts between the limits and the nearest points to the area
  // givenMaximum  takes idx for the maximum as it stands
  // valley        with a given maximum, values below valley - baseline end the peak
  // peaks         with a given maximum, the indices of several overlapping maxima: the result is
  //               their common centroid, from the first left to the last right limit
  // riseCheck     with a given maximum, looks for a higher neighbour instead of the valley
  // cutWidth      reports the limits as half-height positions when percent is above 50
  //
  // Takes time in proportion to the width of the peak and allocates nothing. When the peak is not
  // complete, the centroid and both limits are idx.
  int StdCentroid(const double* y, int n, int lo, int hi, int& idx, double percent,
                  double& centroid, double& height, double& leftLimit, double& rightLimit,
                  double& leftHalf, double& rightHalf, double baseline, bool partialEnds,
                  bool givenMaximum, double valley, const std::vector<int>* peaks, bool riseCheck,
                  bool cutWidth) const;
  int StdCentroid(const std::vector<double>& y, int lo, int hi, int& idx, double percent,
                  double& centroid, double& height, double& leftLimit, double& rightLimit,
                  double& leftHalf, double& rightHalf, double baseline, bool partialEnds,
                  bool givenMaximum, double valley, const std::vector<int>* peaks, bool riseCheck,
                  bool cutWidth) const;

  // The centroid by integration under cubics, with the width at half height and the area of the
  // Gaussian that is as wide as the peak one standard deviation from its centre.
  int AreaBasedCentroid(const double* y, int n, int lo, int hi, int& idx, double percent,
                        double& centroid, double& height, double& leftLimit, double& rightLimit,
                        double& width, double& area, double baseline);
  int AreaBasedCentroid(const std::vector<double>& y, int lo, int hi, int& idx, double percent,
                        double& centroid, double& height, double& leftLimit, double& rightLimit,
                        double& width, double& area, double baseline);

 private:
  // The points of the area that is being integrated, kept between calls.
  std::vector<double> m_x;
  std::vector<double> m_y;
  std::vector<double> m_xy;
};

}  // namespace ZELM::QTX
