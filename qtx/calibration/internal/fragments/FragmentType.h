#pragma once

#include "qtx/calibration/internal/InnerCalibrationType.h"
#include "qtx/calibration/internal/tof/TOFCalibImp.h"

namespace ZELM::QTX::internal {

// The types for spectra of fragment ions, which carry the TOF constants of their parent spectrum.
template <class Self, class Constants>
class FragmentType : public InnerCalibrationType<Self, Constants, CTOFCalibImp> {
 public:
  void SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                               double& c2) const override {
    this->m_inner.SerializeToTofConstants(delay, interval, c0, c1, c2);
  }
};

}  // namespace ZELM::QTX::internal
