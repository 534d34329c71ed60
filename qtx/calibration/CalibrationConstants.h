#pragma once

#include <cmath>
#include <istream>
#include <ostream>
#include <tuple>
#include <type_traits>
#include <vector>

#include "qtx/foundation/CompareVectors.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/LittleEndian.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

// Base of the constants of every calibration type. CCalibrator chooses its strategy by the class of
// the constants it is given.
class CCalibrationConstants {
 public:
  // The calibration types, each with the class of its constants. CCalibrator knows its strategies
  // by the same numbers.
  enum E_CALIB_CLASSES : int {
    TOF = 1,       // time of flight: CTOFCalibrationConstants
    ION_TRAP = 2,  // CHalvornCalibrationConstants
    ICR = 3,       // ion cyclotron resonance, Fourier transform: CICRCalibrationConstants
    LINEAR = 4,    // masses on an even grid: CLinearCalibrationConstants
    NO_CALIBRATION = 5,
    PSD = 6,                             // post-source decay: CPSDCalibrationConstants
    VAUL = 7,                            // tandem time of flight: CVAULCalibrationConstants
    TOF_TEMPERATURE_COMPENSATED_V1 = 8,  // a number without constants of its own
    TOF_TEMPERATURE_COMPENSATED = 9,     // see TemperatureCompensatedConstants.h
    VAUL2 = 10,                          // CVaul2CalibrationConstants
    ICR_SPACE_CHARGE_CORRECTION = 11,    // see ICRSpaceChargeCorrection.h
    TOF2 = 12,                           // time of flight with a cubic term and a mass offset
    TOF2_TEMPERATURE_COMPENSATED = 13,
  };

  virtual ~CCalibrationConstants() = default;

  // A new object of the same class and contents, owned by the caller.
  virtual CCalibrationConstants* Copy() const = 0;
  virtual E_CALIB_CLASSES GetClassID() const { return NO_CALIBRATION; }

  // QTX_OK, or CALIBRATOR_DATAINVALID when no calibration can work with these constants.
  virtual CQTXError::ERRORCODES CheckCalibData() const {
    return GetClassID() == NO_CALIBRATION ? CQTXError::CALIBRATOR_DATAINVALID : CQTXError::QTX_OK;
  }

  // Whether the other constants are of the same class and equal.
  virtual bool IsEqual(const CCalibrationConstants& other) const = 0;

  // The text form, which the stream operators use. What is no text of the class, or ends early,
  // throws a CQTXSerializeException; the values before that place are taken over.
  virtual void Write(std::ostream& out) const = 0;
  virtual void Read(std::istream& in) = 0;

  // The base calibration mode: a number that chooses among the laws or fits of the type. The class
  // of the constants explains it.
  int m_nCalibMode = -1;

 protected:
  CCalibrationConstants() = default;
  CCalibrationConstants(const CCalibrationConstants&) = default;
  CCalibrationConstants& operator=(const CCalibrationConstants&) = default;
};

inline std::ostream& operator<<(std::ostream& out, const CCalibrationConstants& constants) {
  constants.Write(out);
  return out;
}
inline std::istream& operator>>(std::istream& in, CCalibrationConstants& constants) {
  constants.Read(in);
  return in;
}

namespace internal {

// Makes Self the constants class of a calibration type:
//
//   class CLinearCalibrationConstants
//       : public ConstantsKind<CLinearCalibrationConstants, CCalibrationConstants::LINEAR> {
//    public:
//     // The text form. ConstantsText.h has what the types share.
//     void Write(std::ostream& out) const override;
//     void Read(std::istream& in) override;
//
//     double m_dMassAtZero = 0.0;
//     double m_dMassPerRaw = 0.0;
//
//     // All members, but not the base calibration mode.
//     static constexpr auto Fields() {
//       return std::tuple(&CLinearCalibrationConstants::m_dMassAtZero,
//                         &CLinearCalibrationConstants::m_dMassPerRaw);
//     }
//     // Whether a calibration can work with these values. All numbers are finite here.
//     bool IsUsable() const { return m_dMassPerRaw >= 1e-12; }
//   };
//
// Comparison and CheckCalibData() follow from these. A field may also be of a class, such as the
// constants of another type: == compares it, and IsUsable() has to check its numbers as well.
template <class Self, CCalibrationConstants::E_CALIB_CLASSES ClassID>
class ConstantsKind : public CCalibrationConstants {
 public:
  static constexpr E_CALIB_CLASSES kClassID = ClassID;

  CCalibrationConstants* Copy() const override { return new Self(AsSelf()); }
  E_CALIB_CLASSES GetClassID() const override { return ClassID; }

  CQTXError::ERRORCODES CheckCalibData() const override {
    const bool isFinite = std::apply(
        [this](auto... field) { return (IsFinite(AsSelf().*field) && ...); }, Self::Fields());
    return isFinite && AsSelf().IsUsable() ? CQTXError::QTX_OK : CQTXError::CALIBRATOR_DATAINVALID;
  }

  bool IsEqual(const CCalibrationConstants& other) const override {
    const auto* same = dynamic_cast<const Self*>(&other);
    return same != nullptr && AsSelf() == *same;
  }

  // The fields as a record of a blob, one after another in the order of Fields(). For types whose
  // record is just that; the fields have to be numbers.
  void AppendFields(std::vector<unsigned char>& blob) const {
    std::apply([&](auto... field) { AppendLittleEndian(blob, AsSelf().*field...); },
               Self::Fields());
  }
  void ReadFields(LittleEndianReader& record) {
    std::apply([&](auto... field) { record.Read(static_cast<Self&>(*this).*field...); },
               Self::Fields());
  }

  // Takes over the values that describe the data axis of a spectrum, such as the sample interval. A
  // type that has any defines this function itself.
  void SetAxisFrom(const Self&) {}

  // Doubles are equal when they agree to 14 digits.
  friend bool operator==(const Self& a, const Self& b) {
    return a.m_nCalibMode == b.m_nCalibMode &&
           std::apply([&](auto... field) { return (IsSame(a.*field, b.*field) && ...); },
                      Self::Fields());
  }

 private:
  const Self& AsSelf() const { return static_cast<const Self&>(*this); }

  template <class T>
  static bool IsFinite(const T& value) {
    if constexpr (std::is_same_v<T, double>) return std::isfinite(value);
    if constexpr (std::is_same_v<T, std::vector<double>>) return AllFinite(value);
    return true;
  }

  template <class T>
  static bool IsSame(const T& a, const T& b) {
    constexpr double kTolerance = 1e-14;
    if constexpr (std::is_same_v<T, double>) {
      return CRelativeAccuracyPredicate<double>(kTolerance)(a, b);
    } else if constexpr (std::is_same_v<T, std::vector<double>>) {
      return CCompareVectors<double>(kTolerance).CheckMeanRelativeVectorIdentity(a, b);
    } else {
      return a == b;
    }
  }
};

}  // namespace internal

}  // namespace ZELM::QTX
