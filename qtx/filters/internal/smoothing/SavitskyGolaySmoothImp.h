#pragma once

#include "qtx/filters/internal/smoothing/ParabolaSmoothing.h"

namespace ZELM::QTX {

// Smoothes by the least-squares parabola around every point.
class CSavitskyGolaySmoothImp : public internal::ParabolaSmoothing<CSavitskyGolayParameter> {
 public:
  void Initialize(int& error) override;

 protected:
  int Smooth(std::vector<double>& signal) override;
};

}  // namespace ZELM::QTX
