#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/foundation/internal/Kind.h"
#include "qtx/numerics/functions/Function.h"
#include "qtx/peakfinding/PeakOrder.h"

namespace ZELM::QTX {

// What all peak finders can be told. Masses are in units of the mass axis, intensities in those of
// the data. A getter writes its argument only when the value was set, and tells whether it was.
class CBaseFinderParameter : public CParameter, public CPeakOrder {
 public:
  using Family = CBaseFinderParameter;

  // The kind of spectrum, by the instrument it comes from. It chooses the methods of
  // CKirnParameter.
  enum ENUM_SPECTRUMTYPE : int {
    SPECTRUM_TOF = 1,
    SPECTRUM_TOF_VARIANT2 = 2,  // the same as SPECTRUM_TOF
    SPECTRUM_TOF_VARIANT3 = 3,  // chemical noise stays, and no peak is taken for a fragment
    SPECTRUM_LINEAR = 4,        // linear and post-source decay calibrations
    SPECTRUM_ION_TRAP = 5,
    SPECTRUM_ION_TRAP_VARIANT2 = 6,  // for low charges, which neighbouring charges have to confirm
    SPECTRUM_ION_TRAP_VARIANT3 = 7,  // the same as SPECTRUM_ION_TRAP
    SPECTRUM_TOF_HIGH_CHARGES = 8,
    SPECTRUM_ICR = 9,
    SPECTRUM_FRAGMENTS = 10,
  };

  // A new object of the same class and contents, owned by the caller.
  CBaseFinderParameter* Copy() const { return DoCopy(); }

  // Takes over everything from an object of the same class, else the settings of this class alone.
  virtual CBaseFinderParameter& operator=(const CBaseFinderParameter& other) {
    if (&other != this) SetVariables(other);
    return *this;
  }

  // Keeps a copy, which the baseline parameter receives as well. The pointer given out belongs to
  // this object and is good until the calibrator changes.
  void Set_Calibrator(const CCalibrator& calibrator);
  bool Get_Calibrator(CCalibrator*& calibrator) const;

  // The baseline that is subtracted first; null for none. Kept and given out like the calibrator.
  void Set_BaseLineParameter(const CBaseLineParameter* baseLine);
  bool Get_BaseLineParameter(CBaseLineParameter*& baseLine) const;

  // What counts as a peak: its least signal-to-noise ratio, its range of masses, its intensity,
  // also as percentage of the highest peak. The noise comes with the baseline or is set below;
  // without noise there is no ratio to reach. The noise of most baselines is three standard
  // deviations, so that a ratio of 3 means nine of them.
  //
  // By default the ratio is 1, in the Murvek and KIRN finders 3, and nothing else limits the peaks.
  void Set_ThreshSN(double ratio) { m_finder.threshSN.Set(ratio); }
  bool Get_ThreshSN(double& ratio) const { return m_finder.threshSN.Get(ratio); }
  void Set_StartMass(double mass) { m_finder.startMass.Set(mass); }
  bool Get_StartMass(double& mass) const { return m_finder.startMass.Get(mass); }
  void Set_EndMass(double mass) { m_finder.endMass.Set(mass); }
  bool Get_EndMass(double& mass) const { return m_finder.endMass.Get(mass); }
  void Set_MinimumIntensity(double height) { m_finder.minimumIntensity.Set(height); }
  bool Get_MinimumIntensity(double& height) const { return m_finder.minimumIntensity.Get(height); }
  void Set_MaximumIntensity(double height) { m_finder.maximumIntensity.Set(height); }
  bool Get_MaximumIntensity(double& height) const { return m_finder.maximumIntensity.Get(height); }
  void Set_RelativeThresholdBasePeak(double percent) { m_finder.relativeThreshold.Set(percent); }
  bool Get_RelativeThresholdBasePeak(double& percent) const {
    return m_finder.relativeThreshold.Get(percent);
  }

  // How many peaks are kept, and the order in which they come first. Only both together limit them;
  // by default all peaks are kept.
  void Set_MaxNumberOfPeaks(unsigned int count) { m_finder.maxNumberOfPeaks.Set(count); }
  bool Get_MaxNumberOfPeaks(unsigned int& count) const {
    return m_finder.maxNumberOfPeaks.Get(count);
  }
  void Set_MaxNumberOfPeaksCriteria(ENUM_SORTCRITERIA order) { m_finder.peaksCriteria.Set(order); }
  bool Get_MaxNumberOfPeaksCriteria(ENUM_SORTCRITERIA& order) const {
    return m_finder.peaksCriteria.Get(order);
  }
  void Unset_MaxNumberOfPeaks();

  // The width that peaks are expected to have: as a mass, as the resolving power at a mass, or as
  // the number of data points to sum. With a calibrator, a resolving power (above 0) gives the
  // number of points as well. Setting a peak width resets that mass to 0, and ends this. Peaks of
  // ICR instruments are equally wide in data points, so the resolving power at a mass is the width
  // to give for them. Without any of these, a finder measures the width or has a default of its
  // own.
  void Set_PeakWidth(double width);
  bool Get_PeakWidth(double& width) const { return m_finder.peakWidth.Get(width); }
  void Set_ResolutionPowerAtMZ(double resolutionPower, double mz);
  bool Get_ResolutionPowerAtMZ(double& resolutionPower, double& mz) const;
  void Set_SummationWidth(int points) { m_finder.summationWidth.Set(points); }
  bool Get_SummationWidth(int& points) const { return m_finder.summationWidth.Get(points); }

  // The noise, the same everywhere or as a function of the mass, in place of the one that the
  // baseline or the finder estimates. An average noise is also kept as the function that is the
  // same everywhere.
  void Set_Noise(double average);
  void Set_Noise(const CFunction& noiseOfMass) { m_finder.noiseFunction.Set(noiseOfMass); }
  bool Get_Noise(double& average) const { return m_finder.noise.Get(average); }
  bool Get_Noise(CFunction& noiseOfMass) const { return m_finder.noiseFunction.Get(noiseOfMass); }
  bool Has_AverageNoiseValue() const { return m_finder.noise.Has(); }
  bool Has_NoiseFunctionObject() const { return m_finder.noiseFunction.Has(); }

  // The noise of ion trap instruments, and the acquisition parameters that it follows from. Unset
  // by default.
  void Set_HalvornAnalyticalNoise(double noise) { m_finder.analyticalNoise.Set(noise); }
  bool Get_HalvornAnalyticalNoise(double& noise) const {
    return m_finder.analyticalNoise.Get(noise);
  }
  void Set_HalvornElectronicNoise(double noise) { m_finder.electronicNoise.Set(noise); }
  bool Get_HalvornElectronicNoise(double& noise) const {
    return m_finder.electronicNoise.Get(noise);
  }
  void Set_HalvornAcqParameter(const std::vector<double>& values) {
    m_finder.acquisition.Set(values);
  }
  bool Get_HalvornAcqParameter(std::vector<double>& values) const {
    return m_finder.acquisition.Get(values);
  }

  // The position of a peak becomes the centre of what lies above this percentage of its height. By
  // default it is the maximum. The three switches below belong to it, and are off by default.
  void Set_CentroidPercent(double percent) { m_finder.centroidPercent.Set(percent); }
  bool Get_CentroidPercent(double& percent) const { return m_finder.centroidPercent.Get(percent); }
  // Neighbours less than 1.5 mass units apart become one peak, even a series of resolved isotopes.
  void Set_CentroidMultiplePeaks(bool use) { m_finder.centroidMultiplePeaks = use; }
  bool Get_CentroidMultiplePeaks(bool& use) const {
    use = m_finder.centroidMultiplePeaks;
    return true;
  }
  // With the setting before: peaks stay apart, and each ends where the signal rises again.
  void Set_CentroidMultiplePeaksConsiderValleys(bool use) { m_finder.considerValleys = use; }
  bool Get_CentroidMultiplePeaksConsiderValleys(bool& use) const {
    use = m_finder.considerValleys;
    return true;
  }
  // With both settings before, above 50 percent: the width of a peak is that at the percentage, not
  // at half its height.
  void Set_LimitCentroidWidthToCutoffWidth(bool use) { m_finder.limitCentroidWidth = use; }
  bool Get_LimitCentroidWidthToCutoffWidth(bool& use) const {
    use = m_finder.limitCentroidWidth;
    return true;
  }

  // Whether the areas and the widths of the peaks are calculated. Both are set, to true, from the
  // start.
  void Set_CalculateArea(bool use) { m_finder.calculateArea.Set(use); }
  bool Get_CalculateArea(bool& use) const { return m_finder.calculateArea.Get(use); }
  void Set_CalculateWidth(bool use) { m_finder.calculateWidth.Set(use); }
  bool Get_CalculateWidth(bool& use) const { return m_finder.calculateWidth.Get(use); }

 protected:
  CBaseFinderParameter();
  CBaseFinderParameter(const CBaseFinderParameter&) = default;

  virtual CBaseFinderParameter* DoCopy() const = 0;
  virtual void InvalidateParameter() = 0;  // returns everything to its unset state
  void SetVariables(const CBaseFinderParameter& other) { m_finder = other.m_finder; }

 private:
  void ConvertResolutionPowerToSummationWidth();
  void HandCalibratorToBaseLine();

  struct {
    internal::ClonePtr<CCalibrator> calibrator;
    internal::ClonePtr<CBaseLineParameter> baseLine;
    internal::Setting<double> threshSN;
    internal::Setting<double> startMass;
    internal::Setting<double> endMass;
    internal::Setting<double> minimumIntensity;
    internal::Setting<double> maximumIntensity;
    internal::Setting<double> relativeThreshold;
    internal::Setting<unsigned int> maxNumberOfPeaks;
    internal::Setting<ENUM_SORTCRITERIA> peaksCriteria;
    internal::Setting<double> peakWidth;
    internal::Setting<double> resolutionPower;
    double resolutionMZ = 0.0;
    internal::Setting<int> summationWidth;
    internal::Setting<double> noise;
    internal::Setting<CFunction> noiseFunction;
    internal::Setting<double> analyticalNoise;
    internal::Setting<double> electronicNoise;
    internal::Setting<std::vector<double>> acquisition;
    internal::Setting<double> centroidPercent;
    bool centroidMultiplePeaks = false;
    bool considerValleys = false;
    bool limitCentroidWidth = false;
    internal::Setting<bool> calculateArea;
    internal::Setting<bool> calculateWidth;
  } m_finder;
};

}  // namespace ZELM::QTX
