#pragma once

#include "qtx/peakfinding/BaseFinderParameter.h"
#include "qtx/peakfinding/internal/VaryingPeakWidth.h"

namespace ZELM::QTX {

// Settings of the enhanced summation finder. It takes peaks for Gaussians of a known width, tells
// position and height of each from its rising flank, and subtracts it, so that a neighbour on the
// falling flank comes out. It needs a calibrator, a peak width, and a noise: one that is set, or
// that of the baseline. Peaks are modelled up to about 60 data points wide, but beyond 35 the sums
// get short and weak ones are lost. Below 4 data points heights are unreliable. The last three peak
// widths of the range are not searched.
//
// Give the width rather too large than too small: one that is 5 % too small splits peaks, and one
// that is 10 % too large only lowers their heights by some percent. A single width stands for the
// data points that it takes at their mean density, everywhere: peaks of flight-time and ICR
// instruments are about equally wide in data points. Varying widths follow any others.
//
// A neighbour within two peak widths takes height from the first peak unless it lies at the peak
// distance, and may come out in two parts; an artifact level suppresses what is too low beside the
// tail of the first. A saturated peak, which is no Gaussian, comes out in several parts.
//
// Noise and baseline have to be set through this class; those of the base class are not read.
class CEnhSumPeakFinderParameter
    : public internal::ParameterKind<CEnhSumPeakFinderParameter, CBaseFinderParameter,
                                     CParameter::ENH_SUM_PEAK_FINDER_PARAMETER> {
 public:
  using ParameterKind::operator=;

  // The number of data points in a sum; by default 0.8 peak widths.
  void Set_SummationWidth(int points) { m_own.summationWidth.Set(points); }
  bool Get_SummationWidth(int& points) const { return m_own.summationWidth.Get(points); }

  // How far behind a peak, in mass units, the fit allows for a neighbour; by default 5 data points.
  void Set_PeakDistance(double distance) { m_own.peakDistance.Set(distance); }
  bool Get_PeakDistance(double& distance) const { return m_own.peakDistance.Get(distance); }

  // A peak is subtracted as the Gaussian that its rising flank tells, unless the spectrum is lower
  // than that Gaussian beside the maximum. When it is lower by more than this intensity, a smaller
  // Gaussian is subtracted, which fits the lower flank. By default ThreshSN times the noise.
  void Set_DetectionLimit(double limit) { m_own.detectionLimit.Set(limit); }
  bool Get_DetectionLimit(double& limit) const { return m_own.detectionLimit.Get(limit); }

  // From 0 to 1: how high a peak must be beside the tail of the one before it, as a part of that
  // tail. By default any height will do.
  void Set_ArtifactLevel(double level) { m_own.artifactLevel.Set(level); }
  bool Get_ArtifactLevel(double& level) const { return m_own.artifactLevel.Get(level); }

  // Kept for the host; the finder does not read it.
  void Set_TotalAreaCorrectionTarget(double target) { m_own.areaCorrectionTarget.Set(target); }
  bool Get_TotalAreaCorrectionTarget(double& target) const {
    return m_own.areaCorrectionTarget.Get(target);
  }

  // Keeps a copy; null for none. The finder subtracts the sliding, median, hierarchical and first
  // two convex-hull baselines, takes the noise of HALVORN_HIST_BASELINE, and passes over any other,
  // which leaves it without a noise unless one is set.
  void Set_BaseLineParameter(const CBaseLineParameter* baseLine);
  bool Get_BaseLineParameter(CBaseLineParameter*& baseLine) const;

  using CBaseFinderParameter::Get_Noise;
  virtual void Set_Noise(double average);
  void Set_Noise(const CFunction& noiseOfMass) { m_own.noise.Set(noiseOfMass); }
  bool Get_Noise(CFunction& noiseOfMass) const { return m_own.noise.Get(noiseOfMass); }

  // Peak widths in mass units in the first and the last of `steps` segments. Equal widths or a
  // single segment set the plain peak width instead.
  void Set_VaryingPeakWidth(double startWidth, double endWidth, int steps) {
    if (!m_own.varyingPeakWidth.Set(startWidth, endWidth, steps)) Set_PeakWidth(startWidth);
  }
  bool Get_VaryingPeakWidth(double& startWidth, double& endWidth, int& steps) const {
    return m_own.varyingPeakWidth.Get(startWidth, endWidth, steps);
  }
  bool Has_VaryingPeakWidth() const { return m_own.varyingPeakWidth.Has(); }

 private:
  struct {
    internal::ClonePtr<CBaseLineParameter> baseLine;
    internal::Setting<CFunction> noise;
    internal::Setting<int> summationWidth;
    internal::Setting<double> peakDistance;
    internal::Setting<double> detectionLimit;
    internal::Setting<double> artifactLevel;
    internal::Setting<double> areaCorrectionTarget;
    internal::VaryingPeakWidth varyingPeakWidth;
  } m_own;
};

}  // namespace ZELM::QTX
