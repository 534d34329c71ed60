#pragma once

#include "qtx/peakfinding/Area.h"
#include "qtx/peakfinding/BaseFinderParameter.h"

namespace ZELM::QTX {

// Settings of the standard finder, which looks for the places where the smoothed slope of a
// spectrum turns downward. It takes ascending masses from x and so needs no calibrator, also for
// exports without zeros, and it leaves the intensities as they are. It smooths over the summation
// width, else over 0.7 peak widths, which it measures where they are not given. It may miss peaks
// of a single data point, so sum spectra into bins narrower than their peaks.
//
// Only with a calibrator does it subtract a baseline and use a given noise, or that of the baseline
// if it follows the mass. Otherwise it estimates the noise itself, as one level for the whole
// spectrum. Heights then include what lies under the peaks, but peaks have to stand out of the
// valleys beside them. ThreshSN is 1 when unset, which noise reaches as well. Where the noise falls
// with the mass, a calibrator and a median baseline do better, at half the ThreshSN. The peaks come
// in descending order of mass, and have no indices but those of their limits.
class CStandardFinderParameter
    : public internal::ParameterKind<CStandardFinderParameter, CBaseFinderParameter,
                                     CParameter::STANDARD_FINDER_PARAMETER> {
 public:
  // Where peaks lie. Any other number finds nothing.
  enum E_ALGORITHM : unsigned int {
    MAXIMA = 0,
    // The centres of what lies above CentroidPercent, here 80 by default; of overlapping peaks
    // together, if the settings say so.
    CENTROIDS = 1,
    MAXIMA_WITHOUT_AREAS = 3,  // these are 0
  };

  static constexpr unsigned int kDefaultPeakDetectionAlgorithm = MAXIMA;
  static constexpr CArea::ENUM_LEVELBASELINE kDefaultAreaBaseline = CArea::LEVELS_AT_LIMITS;
  static constexpr double kDefaultCentroidPercent = 80.0;

  using ParameterKind::operator=;

  // MAXIMA by default.
  void Set_PeakDetectionAlgorithm(unsigned int algorithm) { m_own.algorithm.Set(algorithm); }
  bool Get_PeakDetectionAlgorithm(unsigned int& algorithm) const {
    return m_own.algorithm.Get(algorithm);
  }

  // The baseline under each peak, for its area. The signal at the limits, which is the default,
  // takes too much from peaks that run into each other, such as barely resolved isotopes: those
  // need CArea::NO_LEVELS. A peak whose area is negative has none.
  void Set_AreaBaseline(CArea::ENUM_LEVELBASELINE rule) { m_own.areaBaseline.Set(rule); }
  bool Get_AreaBaseline(CArea::ENUM_LEVELBASELINE& rule) const {
    return m_own.areaBaseline.Get(rule);
  }

 private:
  struct {
    internal::Setting<unsigned int> algorithm;
    internal::Setting<CArea::ENUM_LEVELBASELINE> areaBaseline;
  } m_own;
};

}  // namespace ZELM::QTX
