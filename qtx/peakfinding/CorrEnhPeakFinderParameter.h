#pragma once

#include "qtx/filters/FilterBase.h"
#include "qtx/peakfinding/BaseFinderParameter.h"

namespace ZELM::QTX {

// Settings of the correlation-enhanced finder, which is made for weak fragment spectra with peaks
// about 0.25 wide. It removes the baseline, sharpens the signal by autocorrelation, smooths it with
// a standard deviation of 10 data points, and hands it to the summation finder. The caller's
// intensities become that signal. Its baselines need some noise and some tens of mass units to rest
// on: in a shorter spectrum, or one without noise, they cut into the peaks and move them by up to a
// third of their width. Peaks up to 30 data points apart merge: those 0.3 apart with 100 points per
// mass unit, and isotopes 1 apart with fewer than 30. The time grows with the number of points
// times the number of those within 0.3 mass units.
//
// Of the settings that all finders share it reads the calibrator, which it needs, and ThreshSN (1
// when unset), which refers to the sharpened signal. Areas are those of Gaussians.
class CCorrEnhPeakFinderParameter
    : public internal::ParameterKind<CCorrEnhPeakFinderParameter, CBaseFinderParameter,
                                     CParameter::CORR_ENH_PEAK_FINDER_PARAMETER> {
 public:
  static constexpr double kDefaultThreshSN = 1.0;

  using ParameterKind::operator=;

  CCorrEnhPeakFinderParameter() {
    Set_ChemicalNoiseFilterStrategy(CFilterBase::CHEMICAL_NOISE_V3_SMOOTHING);
    Set_EnhancedIntensity(false);
  }

  // Kept for the host; the finder does not read it. Any mode but the second or third filter of
  // chemical noise is refused and leaves it unset.
  bool Set_ChemicalNoiseFilterStrategy(CFilterBase::E_FilterMode mode) {
    m_own.chemicalNoiseFilter = {};
    return m_own.chemicalNoiseFilter.SetIf(mode == CFilterBase::CHEMICAL_NOISE_V2_SMOOTHING ||
                                               mode == CFilterBase::CHEMICAL_NOISE_V3_SMOOTHING,
                                           mode);
  }
  bool Get_ChemicalNoiseFilterStrategy(CFilterBase::E_FilterMode& mode) const {
    return m_own.chemicalNoiseFilter.Get(mode);
  }

  // Reads the intensities of peaks from the sharpened signal instead of the lightly smoothed
  // spectrum with its baseline. Off by default.
  bool Set_EnhancedIntensity(bool use) { return m_own.enhancedIntensity.Set(use); }
  bool Get_EnhancedIntensity(bool& use) const { return m_own.enhancedIntensity.Get(use); }

 protected:
  // The two settings above stay.
  void InvalidateParameter() override { ResetFamilyPart(); }

 private:
  struct {
    internal::Setting<CFilterBase::E_FilterMode> chemicalNoiseFilter;
    internal::Setting<bool> enhancedIntensity;
  } m_own;
};

}  // namespace ZELM::QTX
