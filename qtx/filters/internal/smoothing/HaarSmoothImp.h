#pragma once

#include <vector>

#include "qtx/filters/internal/smoothing/SmoothingFilterImp.h"

namespace ZELM::QTX {

// Smoothes by leaving out the small terms of the Haar decomposition (CFixedElementFunction). The
// points count as samples one unit apart, whatever their masses.
class CHaarSmoothImp : public internal::SignalSmoothing<CHaarSmoothParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;
};

}  // namespace ZELM::QTX
