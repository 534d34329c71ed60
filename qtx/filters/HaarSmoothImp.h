#pragma once

#include "qtx/filters/SmoothingFilterImp.h"

namespace ZELM::QTX {

// Smoothes by leaving out the small terms of the Haar decomposition, whose blocks lie over the
// masses when there is a calibrator.
class CHaarSmoothImp : public SignalSmoothing<CHaarSmoothParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;
};

}  // namespace ZELM::QTX
