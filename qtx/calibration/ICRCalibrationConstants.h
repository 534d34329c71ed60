#pragma once

#include <tuple>

#include "qtx/calibration/CalibrationConstants.h"

namespace ZELM::QTX {

// The constants of an ion-cyclotron-resonance (Fourier-transform) spectrum, by the names of its
// acquisition parameters. The raw values are frequencies on an even grid that runs downwards: index
// 0 has the highest frequency, and so the lowest mass. The base calibration mode chooses the law:
//
//   modes 0 and 4   m = ML1 / (f + ML2)
//   modes 1 and 5   f = ML2 + ML1 / m + ML3 / m^2
//   modes 3 and 6   m = ML2 + ML1 / f + ML3 / f^2
//   mode 2          m = ML3 + ML2 * f / TD, where f is the index itself
//
// An orbital trap has m = ML3 / f^2, which is mode 3 with ML1 and ML2 of 0. Where its frequencies
// are unknown, ML3 = 1 and f = 1 / sqrt(m) serve.
//
// Frequencies are in Hz, masses are m/z. The sweep width is divided into TD - 1 steps in the modes
// 0, 1 and 3, and into TD steps in the modes 4, 5 and 6. The main constants of CCalibrator are ML3,
// ML2 and ML1, in this order. An axis that reaches below the frequency of infinite mass stays at
// the last one that has a mass.
class CICRCalibrationConstants
    : public internal::ConstantsKind<CICRCalibrationConstants, CCalibrationConstants::ICR> {
 public:
  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  double m_dML3 = 0.0;
  double m_dML2 = 0.0;
  double m_dML1 = 0.0;
  bool m_bTilt = false;   // which of the two masses of a frequency counts; true for ML1 > 0
  int m_nTD = 0;          // the number of data points
  int m_nDM = 0;          // 1: the axis ends at the frequency 0, and not at m_dFRLow
  double m_dFRLow = 0.0;  // the lowest frequency
  double m_dSWh = 0.0;    // the sweep width

  static constexpr auto Fields() {
    using Self = CICRCalibrationConstants;
    return std::tuple(&Self::m_dML3, &Self::m_dML2, &Self::m_dML1, &Self::m_bTilt, &Self::m_nTD,
                      &Self::m_nDM, &Self::m_dFRLow, &Self::m_dSWh);
  }
  // What is missing shows in the conversion that needs it.
  bool IsUsable() const { return true; }
  void SetAxisFrom(const CICRCalibrationConstants& other) {
    m_nTD = other.m_nTD;
    m_nDM = other.m_nDM;
    m_dFRLow = other.m_dFRLow;
    m_dSWh = other.m_dSWh;
  }

  // The record in a blob, which has the mode as well.
  void AppendRecord(std::vector<unsigned char>& blob) const;
  void ReadRecord(internal::LittleEndianReader& record);
};

}  // namespace ZELM::QTX
