#pragma once

#include "qtx/filters/SmoothingParameter.h"

namespace ZELM::QTX {

// Settings of the filters that remove chemical noise, the background that repeats at every nominal
// mass. All three need a calibrator.
//
// CHEMICAL_NOISE_SMOOTHING fits a sine of one mass unit to each nominal mass and subtracts it where
// its amplitude is steady; its CSmoothingResult has the amount removed as noise level. It alone
// reads the two settings below. The other two need the masses, and work between start and end mass
// in whole blocks of ten mass units, from twelve units on: V2 subtracts what correlates with a comb
// of ten peaks, V3 damps the frequencies of that period.
class CChemNoiseParameter : public internal::ParameterKind<CChemNoiseParameter, CSmoothingParameter,
                                                           CParameter::CHEM_NOISE_PARAMETER> {
 public:
  using ParameterKind::operator=;

  static constexpr int kDefaultDaAnalysisWidth = 5;
  static constexpr double kDefaultDataDamping = 0.0;

  // Over how many nominal masses the amplitude has to be steady; at least 2, and 5 by default.
  bool Set_DaAnalysisWidth(int width) { return m_own.daAnalysisWidth.SetIf(width >= 2, width); }
  bool Get_DaAnalysisWidth(int& width) const { return m_own.daAnalysisWidth.Get(width); }
  // The share, from 0 to 1, that points lose which no fit reaches, at the ends of the spectrum. 0
  // by default.
  bool Set_DataDamping(double share) {
    return m_own.dataDamping.SetIf(0.0 <= share && share <= 1.0, share);
  }
  bool Get_DataDamping(double& share) const { return m_own.dataDamping.Get(share); }

 private:
  struct {
    internal::Setting<int> daAnalysisWidth;
    internal::Setting<double> dataDamping;
  } m_own;
};

}  // namespace ZELM::QTX
