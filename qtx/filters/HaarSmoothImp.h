#pragma once

#include <vector>

#include "qtx/filters/SmoothingFilterImp.h"
#include "qtx/numerics/functions/FixedElementFunction.h"

namespace ZELM::QTX {

// Smoothes by leaving out the small terms of the Haar decomposition, whose blocks lie over the
// masses when there is a calibrator.
class CHaarSmoothImp : public SignalSmoothing<CHaarSmoothParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;

 private:
  // They keep their memory between calls.
  std::vector<double> m_positions;
  CFixedElementFunction m_function{CFixedElementFunction::HAAR};
};

}  // namespace ZELM::QTX
