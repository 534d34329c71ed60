#pragma once

#include "qtx/filters/SmoothingParameter.h"

namespace ZELM::QTX {

// Settings of the filters that sharpen peaks against the noise: each cycle multiplies every
// intensity by the mean of its neighbourhood. Negative signals are raised first.
//
// AUTO_CORRELATION takes roots that bring the intensities back to their scale.
// AUTO_CORRELATION_REV2 multiplies by the mean of the roots instead, leaves the ends of the signal
// alone, and compresses the result to a dynamic range if one is set. Unlike the first it takes the
// longer, the more points a neighbourhood has.
class CAutoCorrParameter : public internal::ParameterKind<CAutoCorrParameter, CSmoothingParameter,
                                                          CParameter::AUTO_CORR_PARAMETER> {
 public:
  using ParameterKind::operator=;

  static constexpr int kDefaultCycles = 1;
  static constexpr int kDefaultPointWidth = 10;
  static constexpr double kDefaultMassWidth = 0.35;

  // 1 by default.
  bool Set_Cycles(int cycles) { return m_own.cycles.SetIf(cycles >= 0, cycles); }
  bool Get_Cycles(int& cycles) const { return m_own.cycles.Get(cycles); }
  // The reach of the neighbourhood to each side, and never more than half the signal: in points, at
  // least 2, or, when that is unset and there is a calibrator, as a mass. By default it is 0.35
  // mass units with a calibrator, and 10 points without. Fourier transform spectra, whose peaks
  // are some 4 points wide, want 3.
  bool Set_PointWidth(int width) { return m_own.pointWidth.SetIf(width >= 2, width); }
  bool Get_PointWidth(int& width) const { return m_own.pointWidth.Get(width); }
  bool Set_MassWidth(double width) { return m_own.massWidth.SetIf(width > 0.0, width); }
  bool Get_MassWidth(double& width) const { return m_own.massWidth.Get(width); }
  // The ratio of the largest to the smallest positive intensity; unset by default. AUTO_CORRELATION
  // does not read it.
  bool Set_DynamicRange(double range) { return m_own.dynamicRange.SetIf(range > 0.0, range); }
  bool Get_DynamicRange(double& range) const { return m_own.dynamicRange.Get(range); }

 private:
  struct {
    internal::Setting<int> cycles;
    internal::Setting<int> pointWidth;
    internal::Setting<double> massWidth;
    internal::Setting<double> dynamicRange;
  } m_own;
};

}  // namespace ZELM::QTX
