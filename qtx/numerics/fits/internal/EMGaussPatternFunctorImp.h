#pragma once

#include <vector>

#include "qtx/numerics/fits/PatternFunctor.h"
#include "qtx/numerics/fits/internal/LinearAmplitudes.h"
#include "qtx/numerics/fits/internal/ParameterFunctorImp.h"

namespace ZELM::QTX {

// A sum of peak patterns. The free parameters are the position and the amplitude of every pattern;
// the patterns themselves, which belong to the caller, move to the positions of the model.
//
// The fit varies positions as offsets from the start value in tenths of the x unit, and amplitudes
// as factors on it. The mode tells which of them:
//
//   1  positions and amplitudes
//   2  positions; the amplitudes are linear
//   3  none: the positions are fixed, the amplitudes linear
//
// Amplitudes start at 1.2 times their start value. Linear amplitudes are solved for with each
// pattern inside its range of data points only, as if it were 0 elsewhere. LinOptResiduum() returns
// 1 in all modes.
class CEMGaussPatternFunctorImp : public internal::RelativeParameterFunctorImp {
 public:
  // Functors that are no CPatternFunctor leave the model without parameters.
  CEMGaussPatternFunctorImp(const std::vector<CDoubleFunctor*>& functors, int mode);
  CParameterFunctorImp* Clone() const override { return new CEMGaussPatternFunctorImp(*this); }

  double Value(double x) const override;
  int SetFreeParameters(const std::vector<double>& parameters) override;
  int SetNonlinFreeParameters(const std::vector<double>& parameters) override;
  int LinOptResiduum(const std::vector<double>& x, std::vector<double>& y, int mode) override;

 private:
  // The parameters of a pattern, whose first one has the index kValues * pattern.
  enum : std::size_t { POSITION, AMPLITUDE, kValues };

  void UpdateParameters() override;
  void SetProfile(const std::vector<double>& x, std::size_t pattern);

  std::vector<CPatternFunctor*> m_patterns;
  int m_mode;

  internal::LinearAmplitudes m_amplitudes;
  std::vector<double> m_windowX;
  std::vector<double> m_windowY;
};

}  // namespace ZELM::QTX
