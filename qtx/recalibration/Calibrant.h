#pragma once

namespace ZELM::QTX {

// A reference mass of a recalibration, with what CReCalibrationControl found for it: whether a
// measured mass was assigned to it, and how far apart the two are.
class CCalibrant {
 public:
  enum ENUM_CALIB_STATUS : int {
    NOT_ASSIGNED = 0,
    ASSIGNED = 1,
    USED = 2,  // assigned, and part of the calibration that was accepted
  };

  CCalibrant() = default;
  // The probability says how sure the calibrant is to be found in a spectrum. The comparison of
  // methods relies most on those with the highest.
  CCalibrant(double mass, double probability) : m_mass(mass), m_probability(probability) {}

  // The setters leave the assignment as it is.
  void Set_Data(double mass, double probability) {
    m_mass = mass;
    m_probability = probability;
  }
  void Set_Probability(double probability) { m_probability = probability; }
  double Get_Mass() const { return m_mass; }
  bool Get_Probability(double& probability) const {
    probability = m_probability;
    return true;
  }

  ENUM_CALIB_STATUS Get_Status() const { return m_status; }
  bool IsAssigned() const { return m_status != NOT_ASSIGNED; }
  // (reference - measured) / reference in ppm, without its sign where the nearest mass was searched
  // for. False, and nothing is written, for a calibrant that is not assigned.
  bool Get_ErrorInPPM(double& error) const {
    if (IsAssigned()) error = m_error;
    return IsAssigned();
  }

 private:
  friend class CReCalibrationControl;

  static constexpr int kNoIndex = -1;

  void Set_Status(ENUM_CALIB_STATUS status) { m_status = status; }
  void Unassign() {
    m_status = NOT_ASSIGNED;
    m_index = kNoIndex;
  }
  double ErrorOf(double measured) const { return (m_mass - measured) / m_mass * 1e6; }

  double m_mass = 0.0;
  double m_probability = 1.0;
  ENUM_CALIB_STATUS m_status = NOT_ASSIGNED;
  double m_error = 0.0;
  int m_index = kNoIndex;  // of the measured mass
};

}  // namespace ZELM::QTX
