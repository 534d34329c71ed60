#pragma once

#include "qtx/filters/internal/smoothing/SmoothingFilterImp.h"

namespace ZELM::QTX {

// Ways to smooth a signal. Their settings say what each does (SmoothingParameter.h); signals that
// are too short for them are refused with FILTER_INVALID_PARAMETER_VALUE.

// The signal is 0 beyond its ends, so that it sinks towards them.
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
