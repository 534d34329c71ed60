#pragma once

#include "qtx/peakfinding/Area.h"
#include "qtx/peakfinding/AreaWidth.h"
#include "qtx/peakfinding/BaseFinderParameter.h"

namespace ZELM::QTX {

// Settings of the Murvek-compatible finder, which needs no peak width. It walks along the spectrum
// and takes a maximum for a peak once the signal has fallen from it by ThreshSN times the noise (3
// times when that is unset), and a minimum for a valley once it has risen as far. The noise comes
// from the settings or with the baseline, and is 1 in counts where those say less. Without either
// it is 1, whatever the unit of the data. With a baseline, intensities that are multiples of one
// step count as ions, and have to fall and rise by more than these scatter on top of a peak, too.
//
// A peak lies at the top of the parabola through its three highest points or, with a
// CentroidPercent from 0 to 100, at its centroid. Without a calibrator there are no masses, widths
// count data points, and areas and widths have to be switched off. The number of peaks is limited
// before areas are known.
class CMurvekPeakFinderParameter
    : public internal::ParameterKind<CMurvekPeakFinderParameter, CBaseFinderParameter,
                                     CParameter::MURVEK_PEAK_FINDER_PARAMETER> {
 public:
  static constexpr CArea::ENUM_STRATEGY kDefaultAreaStrategy = CArea::CUBICS;
  static constexpr CAreaWidth::ENUM_STRATEGY kDefaultAreaWidthStrategy =
      CAreaWidth::SHOULDERED_FLANKS;
  static constexpr CArea::ENUM_LEVELBASELINE kDefaultAreaBaseline = CArea::NO_LEVELS;
  static constexpr double kDefaultMinMaxNoiseMultiplier = 1.0;

  using ParameterKind::operator=;

  // How areas are integrated (CUBICS by default; CArea::NO_AREAS leaves them out), how the limits
  // and widths of peaks are found (SHOULDERED_FLANKS), and the baseline under each peak
  // (NO_LEVELS).
  void Set_AreaStrategy(CArea::ENUM_STRATEGY strategy) { m_own.areaStrategy.Set(strategy); }
  bool Get_AreaStrategy(CArea::ENUM_STRATEGY& strategy) const {
    return m_own.areaStrategy.Get(strategy);
  }
  void Set_AreaWidthStrategy(CAreaWidth::ENUM_STRATEGY strategy) {
    m_own.areaWidthStrategy.Set(strategy);
  }
  bool Get_AreaWidthStrategy(CAreaWidth::ENUM_STRATEGY& strategy) const {
    return m_own.areaWidthStrategy.Get(strategy);
  }
  void Set_AreaBaseline(CArea::ENUM_LEVELBASELINE rule) { m_own.areaBaseline.Set(rule); }
  bool Get_AreaBaseline(CArea::ENUM_LEVELBASELINE& rule) const {
    return m_own.areaBaseline.Get(rule);
  }

  // Kept for the host; the finder does not read it.
  void Set_MaxNumberOfPointsToCentroid(unsigned int count) { m_own.pointsToCentroid.Set(count); }
  bool Get_MaxNumberOfPointsToCentroid(unsigned int& count) const {
    return m_own.pointsToCentroid.Get(count);
  }

  // Takes the parabola even when there is a CentroidPercent. Off by default.
  void Set_ApexCalculation(bool use) { m_own.apexCalculation.Set(use); }
  bool Get_ApexCalculation(bool& use) const { return m_own.apexCalculation.Get(use); }

  // Scales the fall and the rise that the search asks for, but not the height that a peak needs. 1
  // by default.
  void Set_MinMaxNoiseMultiplier(double factor) { m_own.noiseMultiplier.Set(factor); }
  bool Get_MinMaxNoiseMultiplier(double& factor) const { return m_own.noiseMultiplier.Get(factor); }

 private:
  struct {
    internal::Setting<CArea::ENUM_STRATEGY> areaStrategy;
    internal::Setting<CAreaWidth::ENUM_STRATEGY> areaWidthStrategy;
    internal::Setting<CArea::ENUM_LEVELBASELINE> areaBaseline;
    internal::Setting<unsigned int> pointsToCentroid;
    internal::Setting<bool> apexCalculation;
    internal::Setting<double> noiseMultiplier;
  } m_own;
};

}  // namespace ZELM::QTX
