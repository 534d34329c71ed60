#pragma once

#include "qtx/noise/NoiseParameter.h"
#include "qtx/peakfinding/Area.h"
#include "qtx/peakfinding/AreaWidth.h"
#include "qtx/peakfinding/BaseFinderParameter.h"
#include "qtx/peakfinding/internal/VaryingPeakWidth.h"

namespace ZELM::QTX {

// Settings of the summation finders. The one that matters most is the width of the peaks: the same
// everywhere (Set_PeakWidth), growing along the spectrum (Set_VaryingPeakWidth), or that of a
// resolving power (Set_Resolution), which comes first. A summation width in data points replaces
// what follows from the first two. Half the true width parts more peaks where they lie nearer
// than 2 widths, as unit masses in GC-MS do.
//
// The finders subtract the sliding, median, hierarchical, convex-hull and top-hat baselines, and
// take the noise of HALVORN_HIST_BASELINE. They pass over any other baseline without an error.
class CSumPeakFinderParameter
    : public internal::ParameterKind<CSumPeakFinderParameter, CBaseFinderParameter,
                                     CParameter::SUM_PEAK_FINDER_PARAMETER> {
 public:
  // Any number but 0 switches the iteration on.
  enum ENUM_ITERATION_MODE : int { ITERATE_OFF = 0, ITERATE_ON = 1 };

  static constexpr double kDefaultThreshSN = 1.0;
  // In data points, when nothing says how wide the peaks are.
  static constexpr int kDefaultSummationWidth = 2;
  static constexpr double kDefaultCentroidPercent = 0.0;
  static constexpr auto kDefaultAreaStrategy = CArea::CUBICS;
  static constexpr auto kDefaultAreaWidthStrategy = CAreaWidth::SHOULDERED_FLANKS;
  static constexpr auto kDefaultAreaBaseline = CArea::NO_LEVELS;
  static constexpr bool kDefaultIntensitiesFromAreaWidth = false;

  using ParameterKind::operator=;

  // The three settings of areas and widths are set from the start, to their defaults.
  CSumPeakFinderParameter();

  // How areas are integrated (CUBICS by default; CArea::NO_AREAS leaves them out), and how the
  // limits and widths of peaks are found (SHOULDERED_FLANKS). Peaks of few ions that are some 100
  // points wide lose a good part of their area by default; with LEVEL5_LIMITS they keep it.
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
  // The baseline under each peak, by default none (NO_LEVELS). With levels, intensities count from
  // the line between the limits.
  void Set_AreaBaseline(CArea::ENUM_LEVELBASELINE rule) { m_own.areaBaseline.Set(rule); }
  bool Get_AreaBaseline(CArea::ENUM_LEVELBASELINE& rule) const {
    return m_own.areaBaseline.Get(rule);
  }
  // Lowers intensities to the height of a Gaussian with the area and width of the peak. Off by
  // default.
  void Set_IntensitiesFromAreaWidth(bool use) { m_own.intensitiesFromAreaWidth.Set(use); }
  bool Get_IntensitiesFromAreaWidth(bool& use) const {
    return m_own.intensitiesFromAreaWidth.Get(use);
  }

  // Peak widths in mass units at both ends of the spectrum, and the number of segments in between.
  // Equal widths or a single segment make it a plain peak width.
  void Set_VaryingPeakWidth(double startWidth, double endWidth, int steps) {
    if (!m_own.varyingPeakWidth.Set(startWidth, endWidth, steps)) Set_PeakWidth(startWidth);
  }
  bool Get_VaryingPeakWidth(double& startWidth, double& endWidth, int& steps) const {
    return m_own.varyingPeakWidth.Get(startWidth, endWidth, steps);
  }
  bool Has_VaryingPeakWidth() const { return m_own.varyingPeakWidth.Has(); }

  // Peaks at a mass m are m / resolvingPower wide, and no sum takes fewer points than the minimum.
  void Set_Resolution(double resolvingPower, int minimalSummationWidth) {
    m_own.resolution.Set({resolvingPower, minimalSummationWidth});
  }
  bool Get_Resolution(double& resolvingPower, int& minimalSummationWidth) const;
  bool Has_ResolutionMode() const { return m_own.resolution.Has(); }

  // Searches the spectrum five times, for ever narrower peaks, and joins the lists. The first
  // search is for peaks of the given width, which must be that of the widest ones. Takes a
  // resolving power or a peak width; with neither there is a single search. Short sums see more of
  // the noise: with a peak width, the narrowest peaks have to reach twice ThreshSN. Off by default.
  void Set_IterateDetectMode(ENUM_ITERATION_MODE mode) { m_own.iterateDetectMode.Set(mode); }
  bool Get_IterateDetectMode(ENUM_ITERATION_MODE& mode) const {
    return m_own.iterateDetectMode.Get(mode);
  }
  bool Has_IterateDetectValid() const { return m_own.iterateDetectMode.Value() != ITERATE_OFF; }

  // Weak peaks are judged by the least noise of the spectrum. When that is below 1, half of the
  // noise that came with the baseline takes its place, or half of the average noise of
  // SUM_PEAK_FINDER_ION_NOISE. Without this check, which is on from the start, only a negative
  // noise is replaced.
  void Set_CheckNoiseAgainstOne(bool use) { m_own.checkNoiseAgainstOne = use; }
  bool Get_CheckNoiseAgainstOne() const { return m_own.checkNoiseAgainstOne; }

  // Read by SUM_PEAK_FINDER_ION_NOISE: with a CIonNoiseParameter the noise follows from the
  // statistics of ions; by default it is that of the baseline. Kept as a copy; the reference is
  // good until the next change.
  void Set_NoiseEstimationParameters(const INoiseParameter& parameters) {
    m_own.noiseEstimation = internal::ClonePtr<INoiseParameter>(parameters);
  }
  const INoiseParameter& Get_NoiseEstimationParameters() const {
    static const CNoiseParameterDefault kDefault;
    if (m_own.noiseEstimation) return *m_own.noiseEstimation;
    return kDefault;
  }

 protected:
  // Unsets the settings of areas and widths as well.
  void InvalidateParameter() override;

 private:
  struct Resolution {
    double power;
    int minimalSummationWidth;
  };

  struct {
    internal::Setting<CArea::ENUM_STRATEGY> areaStrategy;
    internal::Setting<CAreaWidth::ENUM_STRATEGY> areaWidthStrategy;
    internal::Setting<CArea::ENUM_LEVELBASELINE> areaBaseline;
    internal::Setting<bool> intensitiesFromAreaWidth;
    internal::VaryingPeakWidth varyingPeakWidth;
    internal::Setting<Resolution> resolution;
    internal::Setting<ENUM_ITERATION_MODE> iterateDetectMode;
    bool checkNoiseAgainstOne = true;
    internal::ClonePtr<INoiseParameter> noiseEstimation;  // null for the default
  } m_own;
};

}  // namespace ZELM::QTX
