#pragma once

#include <sstream>
#include <vector>

#include "qtx/calibration/CalibrateData.h"

namespace ZELM::QTX {

// The fragments of one calibrant for a VAUL2 calibration: their flight times as raw data, their
// masses, and the mass and the VAUL time of their parent. CCalibrator::Calibrate(CALIB_DEFAULT,
// data) takes those of several parents, and its settings from the first.
class CVaul2CalibrateData : public CBaseCalibrateData {
 public:
  E_DATA_ID GetClassID() const override { return VAUL2_CALIBRATE_DATA; }

  void Set_ParentMass(double mass) { m_dParentMass = mass; }
  double Get_ParentMass() const { return m_dParentMass; }
  void Set_VAULTime(double time) { m_dVaulTime = time; }
  double Get_VAULTime() const { return m_dVaulTime; }

  // Up to four numbers: the degree of the global polynomial (6), that of the local polynomials from
  // which it is found (2), that of the local polynomials that are kept (as the first), and a code
  // that says what is fitted besides these:
  //
  //   code   global polynomial   C0 polynomial
  //   0      yes                 through the origin
  //   1      no                  through the origin
  //   2      no                  yes
  //   3      no                  no
  //   4      yes                 yes
  //   5      yes                 no
  //
  // The global polynomial only serves to find the C0 polynomial, unless 10 is added to the code (20
  // to the code 0).
  void Set_PolynomialDegrees(const std::vector<unsigned int>& degrees) {
    m_vnPolynomialDegrees = degrees;
  }
  const std::vector<unsigned int>& Get_PolynomialDegrees() const { return m_vnPolynomialDegrees; }

  // With a mode other than 0 the calibration tells its steps to the stream, which is not copied
  // with the data.
  void Set_DebugMode(unsigned int mode) { m_nDebugMode = mode; }
  unsigned int Get_DebugMode() const { return m_nDebugMode; }
  std::stringstream& Get_DebugInfo() { return m_DebugInfo.stream; }

 private:
  struct OwnStream {
    OwnStream() = default;
    OwnStream(const OwnStream&) {}
    OwnStream& operator=(const OwnStream&) { return *this; }

    std::stringstream stream;
  };

  double m_dParentMass = 0.0;
  double m_dVaulTime = 0.0;
  std::vector<unsigned int> m_vnPolynomialDegrees;
  unsigned int m_nDebugMode = 0;
  OwnStream m_DebugInfo;
};

}  // namespace ZELM::QTX
