#pragma once

#include "qtx/calibration/internal/InnerCalibrationType.h"
#include "qtx/calibration/internal/tof/TOFCalibImp.h"

namespace ZELM::QTX::internal {

// The types for spectra of fragment ions, which carry the TOF constants of their parent spectrum.
template <class Self, class Constants>
class FragmentType : public InnerCalibrationType<Self, Constants, CTOFCalibImp> {
 public:
  void ApplyRawBounds(double low, double high) override {
    CTOFCalibrationConstants cut;
    this->m_inner.ApplyRawBounds(low, high);
    this->m_inner.GetCalibConstants(&cut);
    this->m_current.SetAxis(cut);
  }

  void SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                               double& c2) const override {
    this->m_inner.SerializeToTofConstants(delay, interval, c0, c1, c2);
  }

 protected:
  // Of a data point by which the constants name the range where they hold. An index offset, which
  // comes and goes, does not move it.
  double FlightTimeOfPoint(double point) const {
    const CTOFCalibrationConstants& axis = this->m_current.m_TOFConstants;
    return SamplingGrid{axis.m_dDelay, axis.m_dSampleInterval}.Raw(point);
  }
};

}  // namespace ZELM::QTX::internal
