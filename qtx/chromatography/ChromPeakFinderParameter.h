#pragma once

#include <vector>

#include "qtx/foundation/Parameter.h"
#include "qtx/foundation/internal/Setting.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// The settings of CChromPeakFinder. Times and widths are in the unit of the retention times,
// heights in that of the intensities. A getter with an argument answers whether its value was set.
// A threshold that is not set removes no peak, except for that of the signal-to-noise ratio.
// Switches are off unless their text says otherwise.
class CChromPeakFinderParameter : public CParameter {
 public:
  using IdentifiedClass = CChromPeakFinderParameter;
  static constexpr E_PARAMETER_CLASSES kClassID = CHROM_PEAK_FINDER_PARAMETER;

  static constexpr double kDefaultThreshSN = 2.0;
  static constexpr unsigned int kDefaultSmoothingWidth = 2;
  static constexpr double kDefaultSkimRatio = 3.0;

  // The order of peaks: by retention time, area, height or signal-to-noise ratio, the largest value
  // first (DESC) or the smallest (ASC).
  enum ENUM_SORTCRITERIA : int {
    SORT_RETTIME_DESC = 0,
    SORT_RETTIME_ASC = 1,
    SORT_AREA_DESC = 2,
    SORT_AREA_ASC = 3,
    SORT_INTENSITY_DESC = 4,
    SORT_INTENSITY_ASC = 5,
    SORT_SNRATIO_DESC = 6,
    SORT_SNRATIO_ASC = 7,
  };

  // How the noise behind the signal-to-noise ratios is estimated. Any other number means
  // NOISE_HALVORN_HIST.
  enum ENUM_NOISE_TYPE : int {
    NOISE_HALVORN_HIST = 1,       // from the histogram of the third derivative
    NOISE_HALVORN_HIST_WIDE = 2,  // the same, however many bins the noise fills
    NOISE_SLIDING = 3,            // from what smoothing takes away, by the sliding baseline
    NOISE_HISTOGRAM = 4,          // from the same by CHistogramNoise
    NOISE_MASS_TRACE = 5,         // as NOISE_HALVORN_HIST
  };

  CChromPeakFinderParameter() = default;
  CChromPeakFinderParameter(const CChromPeakFinderParameter&) = default;
  E_PARAMETER_CLASSES GetClassID() const override { return kClassID; }
  virtual CChromPeakFinderParameter& operator=(const CChromPeakFinderParameter&) = default;

  // Detection

  // The points on either side of the centre over which the trace is smoothed and differentiated; 2
  // by default. About the standard deviation of the peaks in points is best: with much less, wide
  // peaks drown in the noise. Up to about twice as many points have to lie between an apex and
  // either end of the trace, which a short scheduled window may lack.
  void Set_SmoothingWidth(unsigned int points) { m_own.smoothingWidth.Set(points); }
  bool Get_SmoothingWidth(unsigned int& points) const { return m_own.smoothingWidth.Get(points); }
  bool Has_SmoothingWidth() const { return m_own.smoothingWidth.Has(); }
  // The same as the whole width; only odd numbers from 5 on are taken.
  void Set_PeakParameter(unsigned int points);

  // The change of intensity from point to point above which the trace rises or falls. Without it,
  // half the noise, or less when the smoothing is so wide that it leaves less in the slopes.
  // Strategy 1 misses wide and weak peaks without it, whatever the smoothing.
  void Set_SlopeThreshold(double slope) { m_own.slopeThreshold.Set(slope); }
  bool Get_SlopeThreshold(double& slope) const { return m_own.slopeThreshold.Get(slope); }
  bool Has_SlopeThreshold() const { return m_own.slopeThreshold.Has(); }

  // Whether points are looked at one by one (the default), so that the events do not depend on how
  // many arrive at once.
  void Set_Iterative(bool use) { m_own.iterative = use; }
  bool Get_Iterative() const { return m_own.iterative; }

  // Segments of an acquisition are filtered and searched each by itself. They are given by the
  // indices of their last points, which must ascend strictly; what does not is refused. Each has a
  // noise of its own, so let one end behind a solvent front, whose scatter would hide weak peaks.
  bool Set_Segments(const std::vector<unsigned int>& lastPoints);
  bool Add_Segments(const std::vector<unsigned int>& lastPoints);
  bool Add_Segment(unsigned int lastPoint) { return Add_Segments({lastPoint}); }
  bool Get_Segments(std::vector<unsigned int>& lastPoints) const {
    return m_own.segments.Get(lastPoints);
  }
  bool Has_Segments() const { return m_own.segments.Has(); }
  const std::vector<unsigned int>& Get_Segments_Ref() const { return m_own.segments.Value(); }

  // Noise. Where most points of a trace are 0, it is the height of a single ion, if there are any
  // between two zeros.

  // The noise as a function of the time or as a constant, in place of any estimate.
  void Set_Noise(const CFunction& noise) { m_own.noise.Set(noise); }
  void Set_Noise(double noise);
  bool Get_Noise(CFunction& noise) const { return m_own.noise.Get(noise); }
  bool Has_Noise() const { return m_own.noise.Has(); }

  // No estimate is lower.
  void Set_MinimalNoise(double noise) { m_own.minimalNoise.Set(noise); }
  bool Get_MinimalNoise(double& noise) const { return m_own.minimalNoise.Get(noise); }
  bool Has_MinimalNoise() const { return m_own.minimalNoise.Has(); }

  // The estimate for ion traps. Strategy 1 goes by this alone, the others by the type.
  void Set_UseHalvornHistNoise(bool use) { m_own.useHalvornHistNoise = use; }
  bool Get_UseHalvornHistNoise() const { return m_own.useHalvornHistNoise; }
  // Without a type, NOISE_HALVORN_HIST if that is asked for, else NOISE_SLIDING.
  void Set_NoiseType(ENUM_NOISE_TYPE type) { m_own.noiseType.Set(type); }
  ENUM_NOISE_TYPE Get_NoiseType() const;

  // Baselines. Strategy 1 knows the skim ratio alone.

  // A peak behind a valley is skimmed off the one before when that is at least `ratio` times as
  // high as the valley, and the peak itself at most `ratio` times; 3 by default.
  void Set_SkimRatio(double ratio) { m_own.skimRatio.Set(ratio); }
  bool Get_SkimRatio(double& ratio) const { return m_own.skimRatio.Get(ratio); }
  bool Has_SkimRatio() const { return m_own.skimRatio.Has(); }

  // Peaks end where local regression lines become level, instead of on a convex hull.
  void Set_UseLinearRegression(bool use) { m_own.useLinearRegression = use; }
  bool Get_UseLinearRegression() const { return m_own.useLinearRegression; }
  // Peaks may begin and end between two data points.
  void Set_InterpolateEndpoints(bool use) { m_own.interpolateEndpoints = use; }
  bool Get_InterpolateEndpoints() const { return m_own.interpolateEndpoints; }
  // For mass traces: no peak is skimmed off at a valley, and the regression takes the ends of the
  // trace as they are.
  void Set_FACMode(bool use) { m_own.facMode = use; }
  bool Get_FACMode() const { return m_own.facMode; }

  // The peaks that are kept

  // The retention times between which the apex lies.
  void Set_StartTime(double time) { m_own.startTime.Set(time); }
  bool Get_StartTime(double& time) const { return m_own.startTime.Get(time); }
  bool Has_StartTime() const { return m_own.startTime.Has(); }
  void Set_EndTime(double time) { m_own.endTime.Set(time); }
  bool Get_EndTime(double& time) const { return m_own.endTime.Get(time); }
  bool Has_EndTime() const { return m_own.endTime.Has(); }

  // The least signal-to-noise ratio, which is the height over twice the noise; 2 by default.
  void Set_ThreshSN(double ratio) { m_own.threshSN.Set(ratio); }
  bool Get_ThreshSN(double& ratio) const { return m_own.threshSN.Get(ratio); }
  bool Has_ThreshSN() const { return m_own.threshSN.Has(); }

  // The least and, except in strategy 1, the greatest width at half height.
  void Set_PeakWidthThreshold(double width) { m_own.peakWidthThreshold.Set(width); }
  bool Get_PeakWidthThreshold(double& width) const { return m_own.peakWidthThreshold.Get(width); }
  bool Has_PeakWidthThreshold() const { return m_own.peakWidthThreshold.Has(); }
  void Set_PeakWidthMaxThreshold(double width) { m_own.peakWidthMaxThreshold.Set(width); }
  bool Get_PeakWidthMaxThreshold(double& width) const {
    return m_own.peakWidthMaxThreshold.Get(width);
  }
  bool Has_PeakWidthMaxThreshold() const { return m_own.peakWidthMaxThreshold.Has(); }

  // The least area and height, as they are or in percent of the greatest.
  void Set_AreaThresholdAbs(double area) { m_own.areaThresholdAbs.Set(area); }
  bool Get_AreaThresholdAbs(double& area) const { return m_own.areaThresholdAbs.Get(area); }
  bool Has_AreaThresholdAbs() const { return m_own.areaThresholdAbs.Has(); }
  void Set_AreaThresholdRel(double percent) { m_own.areaThresholdRel.Set(percent); }
  bool Get_AreaThresholdRel(double& percent) const { return m_own.areaThresholdRel.Get(percent); }
  bool Has_AreaThresholdRel() const { return m_own.areaThresholdRel.Has(); }
  void Set_IntensityThresholdAbs(double height) { m_own.intensityThresholdAbs.Set(height); }
  bool Get_IntensityThresholdAbs(double& height) const {
    return m_own.intensityThresholdAbs.Get(height);
  }
  bool Has_IntensityThresholdAbs() const { return m_own.intensityThresholdAbs.Has(); }
  void Set_IntensityThresholdRel(double percent) { m_own.intensityThresholdRel.Set(percent); }
  bool Get_IntensityThresholdRel(double& percent) const {
    return m_own.intensityThresholdRel.Get(percent);
  }
  bool Has_IntensityThresholdRel() const { return m_own.intensityThresholdRel.Has(); }

  // The greatest height, and the greatest height plus baseline.
  void Set_IntensityMaximumAbs(double height) { m_own.intensityMaximumAbs.Set(height); }
  bool Get_IntensityMaximumAbs(double& height) const {
    return m_own.intensityMaximumAbs.Get(height);
  }
  bool Has_IntensityMaximumAbs() const { return m_own.intensityMaximumAbs.Has(); }
  void Set_SignalMaximumAbs(double signal) { m_own.signalMaximumAbs.Set(signal); }
  bool Get_SignalMaximumAbs(double& signal) const { return m_own.signalMaximumAbs.Get(signal); }
  bool Has_SignalMaximumAbs() const { return m_own.signalMaximumAbs.Has(); }

  // When both are set, only the first `count` peaks in that order are kept.
  void Set_MaxNumberOfPeaks(unsigned int count) { m_own.maxNumberOfPeaks.Set(count); }
  bool Get_MaxNumberOfPeaks(unsigned int& count) const { return m_own.maxNumberOfPeaks.Get(count); }
  bool Has_MaxNumberOfPeaks() const { return m_own.maxNumberOfPeaks.Has(); }
  void Set_MaxNumberOfPeaksCriteria(ENUM_SORTCRITERIA order) {
    m_own.maxNumberOfPeaksCriteria.Set(order);
  }
  bool Get_MaxNumberOfPeaksCriteria(ENUM_SORTCRITERIA& order) const {
    return m_own.maxNumberOfPeaksCriteria.Get(order);
  }
  bool Has_MaxNumberOfPeaksCriteria() const { return m_own.maxNumberOfPeaksCriteria.Has(); }

 protected:
  // For derived settings: these become as new, or as those of another.
  void InvalidateParameter() { m_own = {}; }
  void SetVariables(const CChromPeakFinderParameter& other) { m_own = other.m_own; }

 private:
  struct {
    internal::Setting<double> threshSN;
    internal::Setting<double> startTime;
    internal::Setting<double> endTime;
    internal::Setting<double> skimRatio;
    internal::Setting<double> slopeThreshold;
    internal::Setting<double> minimalNoise;
    internal::Setting<double> peakWidthThreshold;
    internal::Setting<double> peakWidthMaxThreshold;
    internal::Setting<double> areaThresholdAbs;
    internal::Setting<double> areaThresholdRel;
    internal::Setting<double> intensityThresholdAbs;
    internal::Setting<double> intensityThresholdRel;
    internal::Setting<double> intensityMaximumAbs;
    internal::Setting<double> signalMaximumAbs;
    internal::Setting<unsigned int> smoothingWidth;
    internal::Setting<std::vector<unsigned int>> segments;
    internal::Setting<CFunction> noise;
    internal::Setting<unsigned int> maxNumberOfPeaks;
    internal::Setting<ENUM_SORTCRITERIA> maxNumberOfPeaksCriteria;
    internal::Setting<ENUM_NOISE_TYPE> noiseType;
    bool iterative = true;
    bool useHalvornHistNoise = false;
    bool useLinearRegression = false;
    bool interpolateEndpoints = false;
    bool facMode = false;
  } m_own;
};

}  // namespace ZELM::QTX
