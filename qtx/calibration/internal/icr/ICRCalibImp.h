#pragma once

#include <algorithm>
#include <cmath>

#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/calibration/internal/icr/CyclotronType.h"

namespace ZELM::QTX {

namespace internal {

// The laws of CICRCalibrationConstants. Indices are kept within the axis. Where it reaches below
// the frequency of infinite mass, it stays at the last one that has a mass.
struct ICRFormulas : ICRCoefficients {
  ICRFormulas(ICRCoefficients coefficients, ICRLaw law, bool tilt, double points)
      : ICRCoefficients(coefficients),
        takesMainRoot(tilt == (ml1 >= 0.0) || std::abs(ml3) <= 1e-32),
        points(points) {
    constexpr double kInfiniteMass = 1e12;
    if (!(ml1 > 0.0)) return;
    if (law == ICRLaw::kLinear) lowest = ml1 / kInfiniteMass - ml2;
    if (law == ICRLaw::kParabolaInMass && takesMainRoot) lowest = ml1 / kInfiniteMass + ml2;
  }

  bool IsUsable() const { return true; }

  template <ICRLaw law>
  double Mass(double frequency, bool& hasMass) const {
    if (frequency < lowest) {
      hasMass = false;
      return 0.0;
    }
    if constexpr (law == ICRLaw::kLinear) return ml1 / (ml2 + frequency);
    if constexpr (law == ICRLaw::kDirect) return ml3 + ml2 * frequency / points;
    if constexpr (law == ICRLaw::kParabolaInFrequency) {
      const bool falls = !(ml1 * frequency + 2.0 * ml3 < 0.0);
      hasMass &= falls;
      return falls ? (ml3 / frequency + ml1) / frequency + ml2 : 0.0;
    }
    // The two roots in the forms that do not cancel. One of them vanishes with the quadratic term.
    const double discriminant = ml1 * ml1 + 4.0 * ml3 * (frequency - ml2);
    hasMass &= !(discriminant < 0.0);
    const double q = 0.5 * (ml1 + std::copysign(std::sqrt(discriminant), ml1));
    return discriminant < 0.0 ? 0.0 : takesMainRoot ? q / (frequency - ml2) : -ml3 / q;
  }

  template <ICRLaw law>
  double Frequency(double mass, bool& hasFrequency) const {
    if constexpr (law == ICRLaw::kLinear) return ml1 / mass - ml2;
    if constexpr (law == ICRLaw::kDirect) return (mass - ml3) * points / ml2;
    if constexpr (law == ICRLaw::kParabolaInMass) return (ml3 / mass + ml1) / mass + ml2;
    const double discriminant = ml1 * ml1 + 4.0 * ml3 * (mass - ml2);
    hasFrequency &= !(discriminant < 0.0);
    return discriminant < 0.0 ? 0.0 : (std::sqrt(discriminant) + ml1) / (2.0 * (mass - ml2));
  }

  // The last data point, and whatever follows, has the frequency of the one before.
  double FrequencyAt(const FrequencyAxis& axis, double index) const {
    return std::max(axis.Frequency(index >= axis.Last() ? axis.Last() - 1.0 : index), lowest);
  }
  double IndexAt(const FrequencyAxis& axis, double frequency) const {
    const double index = std::max(axis.Index(frequency), 0.0);
    return index >= axis.Last() + 1.0 ? axis.Last() : index;
  }
  int WholeIndexAt(const FrequencyAxis& axis, double frequency) const {
    return SaturatingCast<int>(std::min(IndexAt(axis, frequency) + 0.5, axis.Last()));
  }

  bool takesMainRoot;
  double points;
  double lowest = -HUGE_VAL;  // frequency that has a mass
};

}  // namespace internal

// The calibration of ion-cyclotron-resonance spectra.
class CICRCalibImp : public internal::CyclotronType<CICRCalibImp, CICRCalibrationConstants> {
 public:
  // A single mass that is not positive is CALIBRATOR_ARGUMENT.
  using CyclotronType::MassToRaw;
  double MassToRaw(double mass) const override;

  using CCalibratorImp::Calibrate;
  bool Calibrate(const CCalibrator& calibrator, const Vector& raw, const Vector& mass) override;
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const Vector& raw, const Vector& mass) override;
  void SetMainCalibConstants(double ml3, double ml2, double ml1, int mode) override;

  CICRCalibrationConstants& ICR() { return m_current; }
  const CICRCalibrationConstants& ICR() const { return m_current; }
  internal::ICRMode Mode() const { return internal::PlainICRMode(m_current.m_nCalibMode); }
  internal::ICRFormulas MakeFormulas() const {
    return {internal::CoefficientsOf(m_current), Mode().law, m_current.m_bTilt,
            static_cast<double>(m_current.m_nTD)};
  }
  double& TunedML1() { return m_current.m_dML1; }
  double& TunedML2() { return m_current.m_dML2; }

 protected:
  void DoSerialize(Blob& blob) const override { m_current.AppendRecord(blob); }
  void DoDeserialize(internal::LittleEndianReader& record) override {
    m_current.ReadRecord(record);
  }

 private:
  void ChooseRoot(const Vector& frequencies, const Vector& masses);
};

}  // namespace ZELM::QTX
