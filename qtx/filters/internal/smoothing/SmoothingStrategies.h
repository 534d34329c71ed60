#pragma once

#include "qtx/filters/internal/smoothing/SmoothingFilterImp.h"

namespace ZELM::QTX {

// Ways to smooth a signal. Their settings say what each does (SmoothingParameter.h); signals that
// are too short for them are refused with FILTER_INVALID_PARAMETER_VALUE.

// Beyond the ends of the signal the curve is cut off, and the rest of it weighs more.
class CGaussSmoothImp : public internal::SignalSmoothing<CGaussParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;
};

// The end values of the range go on beyond it.
class CSquareSmoothImp : public internal::SignalSmoothing<CSquareParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;
};

class CFourierSmoothImp : public internal::SignalSmoothing<CFourierParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;
};

class CLaplaceSmoothImp : public internal::SignalSmoothing<CLaplaceParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;
};

class CLaplaceRoughImp : public internal::SignalSmoothing<CLaplaceRoughParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;
};

}  // namespace ZELM::QTX
