#pragma once

#include <cmath>
#include <tuple>
#include <vector>

#include "qtx/calibration/TOF2CalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"

namespace ZELM::QTX {

namespace internal {

// What the two generations of temperature compensation do not share: their modes, and the constants
// of their law.
struct TOFTemperatureModel {
  using TOFConstants = CTOFCalibrationConstants;
  enum ENUM_TOFTEMPERATURECOMPENSATION_MODE : int {
    NO_TEMPERATURES = 0,
    FIRST_SENSOR = 1,       // compensates by the first temperature alone
    TEMPERATURES_ONLY = 2,  // they are carried along and change nothing
    ALL_SENSORS = 3,        // compensates by all temperatures
  };
  static constexpr const char* kClassName = "CTOFTemperatureCompensatedCalibrationConstants";

  // The constants that hold at the reference temperatures.
  double m_dRefTimeOffset = 0.0;
  double m_dRefMassFactor = 0.0;
  double m_dRefQuadraticTerm = 0.0;

  static constexpr auto ReferenceFields() {
    using Self = TOFTemperatureModel;
    return std::tuple(&Self::m_dRefTimeOffset, &Self::m_dRefMassFactor, &Self::m_dRefQuadraticTerm);
  }
  void SetReference(const TOFConstants& law) {
    *this = {law.m_dTimeOffset, law.m_dMassFactor, law.m_dQuadraticTerm};
  }
  static void Scale(TOFConstants& law, double factor) {
    law.m_dMassFactor *= factor;
    law.m_dQuadraticTerm /= factor;
  }
  static bool Compensates(int mode) { return mode == FIRST_SENSOR || mode == ALL_SENSORS; }
};

struct TOF2TemperatureModel {
  using TOFConstants = CTOF2CalibrationConstants;
  enum ENUM_TOFTEMPERATURECOMPENSATION_MODE : int {
    NO_TEMPERATURES = 0,
    TEMPERATURES_ONLY = 1,  // they are carried along and change nothing
    ALL_SENSORS = 2,        // compensates by all temperatures
  };
  static constexpr const char* kClassName = "CTOF2TemperatureCompensatedCalibrationConstants";

  double m_dRefTimeOffset = 0.0;
  double m_dRefMassFactor = 0.0;
  double m_dRefQuadraticTerm = 0.0;
  double m_dRefCubicTerm = 0.0;
  double m_dRefMassOffset = 0.0;

  static constexpr auto ReferenceFields() {
    using Self = TOF2TemperatureModel;
    return std::tuple(&Self::m_dRefTimeOffset, &Self::m_dRefMassFactor, &Self::m_dRefQuadraticTerm,
                      &Self::m_dRefCubicTerm, &Self::m_dRefMassOffset);
  }
  void SetReference(const TOFConstants& law) {
    *this = {law.m_dTimeOffset, law.m_dMassFactor, law.m_dQuadraticTerm, law.m_dCubicTerm,
             law.m_dMassOffset};
  }
  static void Scale(TOFConstants& law, double factor) {
    law.m_dMassFactor *= factor;
    law.m_dQuadraticTerm /= factor;
    law.m_dCubicTerm /= factor;
  }
  static bool Compensates(int mode) { return mode == ALL_SENSORS; }
};

// Time-of-flight constants that follow the temperature of the instrument, whose flight tube grows
// as it warms. Each sensor has a reference temperature, at which the calibration was made, a
// measured one, and a coefficient in ppm per degree. The mass factor is multiplied, and the higher
// terms are divided, by
//
//   1 + 10^-6 * sum of (reference temperature - measured temperature) * coefficient.
//
// This happens once: by Init(), or when a calibrator is given constants that are not compensated
// yet. Constants that cannot be compensated, because a sensor lacks a value, are not usable.
template <class Self, CCalibrationConstants::E_CALIB_CLASSES ClassID, class Model>
class TemperatureCompensated : public ConstantsKind<Self, ClassID>, public Model {
 public:
  using TOFConstants = typename Model::TOFConstants;
  using Mode = typename Model::ENUM_TOFTEMPERATURECOMPENSATION_MODE;
  using Vector = std::vector<double>;

  // From constants that hold at the reference temperatures or, if they are compensated, at the
  // measured ones.
  void Init(TOFConstants constants, bool isTempCompensated, Mode mode, Vector referenceTemperatures,
            Vector measuredTemperatures, Vector coefficients);
  // From other constants, brought from their measured temperatures to these.
  void Init(const Self& other, const Vector& measuredTemperatures) {
    Init(other.m_TOFConstants, false, other.m_nCompensationMode, other.m_vdMeasTemperature,
         measuredTemperatures, other.m_vdTempCoefficient);
  }
  // From constants that hold at the measured temperatures, and without a reference state.
  void Init(const TOFConstants& constants, const Vector& measuredTemperatures, Mode mode) {
    const Vector zeros(measuredTemperatures.size());
    Init(constants, true, mode, zeros, measuredTemperatures, zeros);
    this->SetReference({});
  }

  const TOFConstants& Get_TOFCalibrationConstant() const { return m_TOFConstants; }
  TOFConstants& Get_TOFCalibrationConstant() { return m_TOFConstants; }
  Mode Get_TOFTemperatureCompensationMode() const { return m_nCompensationMode; }
  bool Get_IsTempCompensated() const { return m_bTempCompensated; }
  Vector Get_MeasTemperature() const { return m_vdMeasTemperature; }

  // The reference state: behind the coefficients come the time offset, the mass factor and the
  // quadratic term and, for TOF2, the cubic term and the mass offset. False for NO_TEMPERATURES.
  template <class... Doubles>
  bool Get_ReferenceData(Mode& mode, Vector& referenceTemperatures, Vector& coefficients,
                         Doubles&... constants) const {
    mode = m_nCompensationMode;
    referenceTemperatures = m_vdRefTemperature;
    coefficients = m_vdTempCoefficient;
    std::apply([&](auto... field) { ((constants = this->*field), ...); }, Model::ReferenceFields());
    return mode != Model::NO_TEMPERATURES;
  }

  // Does nothing to constants that are compensated, or cannot be.
  void TemperatureCompensation();
  // Makes the constants and the measured temperatures the reference state.
  void MakeReference() {
    this->SetReference(m_TOFConstants);
    m_vdRefTemperature = m_vdMeasTemperature;
  }

  CQTXError::ERRORCODES CheckCalibData() const override {
    return IsUsable() ? CQTXError::QTX_OK : CQTXError::CALIBRATOR_DATAINVALID;
  }
  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  Mode m_nCompensationMode = Model::NO_TEMPERATURES;
  TOFConstants m_TOFConstants;
  Vector m_vdRefTemperature = {0.0};
  Vector m_vdMeasTemperature = {0.0};
  Vector m_vdTempCoefficient = {0.0};
  bool m_bTempCompensated = true;

  static constexpr auto Fields() {
    return std::tuple_cat(std::tuple(&Self::m_nCompensationMode, &Self::m_TOFConstants,
                                     &Self::m_vdRefTemperature, &Self::m_vdMeasTemperature,
                                     &Self::m_vdTempCoefficient, &Self::m_bTempCompensated),
                          Model::ReferenceFields());
  }
  bool IsUsable() const {
    return m_TOFConstants.CheckCalibData() == CQTXError::QTX_OK &&
           (m_bTempCompensated || std::isfinite(Factor()));
  }
  void SetAxisFrom(const Self& other) { m_TOFConstants.SetAxisFrom(other.m_TOFConstants); }

 protected:
  // Everything but the mode and the reference constants that only one generation has.
  template <class Other>
  void SetVariablesFrom(const Other& other) {
    this->m_nCalibMode = other.m_nCalibMode;
    m_TOFConstants = other.m_TOFConstants;
    m_vdRefTemperature = other.m_vdRefTemperature;
    m_vdMeasTemperature = other.m_vdMeasTemperature;
    m_vdTempCoefficient = other.m_vdTempCoefficient;
    m_bTempCompensated = other.m_bTempCompensated;
    this->m_dRefTimeOffset = other.m_dRefTimeOffset;
    this->m_dRefMassFactor = other.m_dRefMassFactor;
    this->m_dRefQuadraticTerm = other.m_dRefQuadraticTerm;
  }

 private:
  double Factor() const;  // NaN when a sensor lacks a value
};

}  // namespace internal

class CTOF2TemperatureCompensatedCalibrationConstants;

// The two generations convert into each other. The first has no cubic term and no mass offset, and
// compensates by its first sensor what the second compensates by all.
class CTOFTemperatureCompensatedCalibrationConstants
    : public internal::TemperatureCompensated<CTOFTemperatureCompensatedCalibrationConstants,
                                              CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED,
                                              internal::TOFTemperatureModel> {
 public:
  CTOFTemperatureCompensatedCalibrationConstants() = default;
  CTOFTemperatureCompensatedCalibrationConstants(
      const CTOF2TemperatureCompensatedCalibrationConstants& other);
};

class CTOF2TemperatureCompensatedCalibrationConstants
    : public internal::TemperatureCompensated<CTOF2TemperatureCompensatedCalibrationConstants,
                                              CCalibrationConstants::TOF2_TEMPERATURE_COMPENSATED,
                                              internal::TOF2TemperatureModel> {
 public:
  CTOF2TemperatureCompensatedCalibrationConstants() = default;
  CTOF2TemperatureCompensatedCalibrationConstants(
      const CTOFTemperatureCompensatedCalibrationConstants& other);
};

}  // namespace ZELM::QTX
