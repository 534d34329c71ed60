#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "qtx/calibration/ICRSpaceChargeCorrection.h"
#include "qtx/calibration/internal/icr/CyclotronType.h"

namespace ZELM::QTX {

namespace internal {

// The laws with the coefficients of one total ion current. Both quadratic ones are the parabola
// ml2 + ml1 / x + ml3 / x^2, of the mass or of the frequency. Where it would fall with 1 / x, it is
// mirrored at its turning point.
class SpaceChargeFormulas : public ICRCoefficients {
 public:
  SpaceChargeFormulas(ICRCoefficients adapted, ICRLaw law, double points)
      : ICRCoefficients(adapted), m_points(points) {
    constexpr double kMargin = 1e-4;
    if (std::abs(ml3) <= 1e-32) ml3 = 0.0;
    if (ml3 != 0.0) m_mirror = 2.0 * ml2 - 0.5 * ml1 * ml1 / ml3;
    m_lawLimit = ValueAt(0.0) + kMargin * std::abs(ml2);
    if (law == ICRLaw::kParabolaInMass) m_rawFloor = m_lawLimit;
    if (law == ICRLaw::kParabolaInFrequency) m_rawFloor = 0.0;
  }

  bool IsUsable() const { return std::isfinite(ml1 + ml2 + ml3); }

  template <ICRLaw law>
  double Mass(double frequency, bool&) const {
    if constexpr (law == ICRLaw::kLinear)
      return ml1 > 0.0 && frequency <= -ml2 ? kNoValue : ml1 / (ml2 + frequency);
    if constexpr (law == ICRLaw::kDirect) return ml3 + ml2 * frequency / m_points;
    return law == ICRLaw::kParabolaInMass ? Inverse(frequency) : Parabola(frequency);
  }
  template <ICRLaw law>
  double Frequency(double mass, bool&) const {
    if constexpr (law == ICRLaw::kLinear) return mass <= 0.0 ? kNoValue : ml1 / mass - ml2;
    if constexpr (law == ICRLaw::kDirect) return (mass - ml3) * m_points / ml2;
    return law == ICRLaw::kParabolaInMass ? Parabola(mass) : Inverse(mass);
  }

  double FrequencyAt(const FrequencyAxis& axis, double index) const {
    return std::max(axis.Frequency(index), m_rawFloor);
  }
  double IndexAt(const FrequencyAxis& axis, double frequency) const {
    return axis.Index(frequency);
  }
  int WholeIndexAt(const FrequencyAxis& axis, double frequency) const {
    return RoundedIndex(axis.Index(frequency));
  }

 private:
  static constexpr double kNoValue = CICRSpaceChargeCorrectionCalibrationConstants::kNoValue;

  double ValueAt(double reciprocal) const {
    const double value = ml2 + reciprocal * (ml1 + reciprocal * ml3);
    return ml3 != 0.0 && ml1 + 2.0 * ml3 * reciprocal < 0.0 ? m_mirror - value : value;
  }
  double Parabola(double x) const { return x <= 0.0 ? kNoValue : ValueAt(1.0 / x); }

  // The mirror image of a value has the opposite discriminant.
  double Inverse(double value) const {
    const double discriminant = ml1 * ml1 + 4.0 * ml3 * (value - ml2);
    const double root = std::copysign(std::sqrt(std::abs(discriminant)), discriminant);
    const bool wouldCancel = ml3 == 0.0 || (ml1 > 0.0 && discriminant >= 0.0);
    const double x = (wouldCancel ? ml1 + std::copysign(root, ml1) : 2.0 * ml3) /
                     (wouldCancel ? 2.0 * (value - ml2) : root - ml1);
    return value < m_lawLimit || std::isinf(x) ? kNoValue : x;
  }

  double m_points;
  double m_mirror = 0.0;  // twice the value at the turning point
  double m_lawLimit;      // the smallest value that has an inverse
  double m_rawFloor = -kNoValue;
};

}  // namespace internal

// The calibration of ICR spectra with the correction of the space charge.
class CICRSpaceChargeCorrectionCalibImp
    : public internal::CyclotronType<CICRSpaceChargeCorrectionCalibImp,
                                     CICRSpaceChargeCorrectionCalibrationConstants> {
 public:
  using Data = std::vector<CBaseCalibrateData*>;

  // The mode of the ICR constants decides what is fitted. Data of other classes count as spectra
  // without TIC and intensities.
  using CCalibratorImp::Calibrate;
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 Data& data) override;
  bool Calibrate(const CCalibrator& calibrator, const Vector& raw, const Vector& mass) override;
  // A one-point correction is stored, in place of the one before. In the modes where none acts, it
  // changes the ICR constants.
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const Vector& raw, const Vector& mass) override;
  // The regression of the modes without TIC terms.
  bool CalibrateICRLaw(const CCalibrator& calibrator, const Vector& raw, const Vector& mass);

  // Of each spectrum at its own TIC, which is 0 where it was not set.
  using CCalibratorImp::CalcErrorInPPM;
  void CalcErrorInPPM(const CCalibrator& calibrator, Data& data) const override;

  void SetMainCalibConstants(double ml3, double ml2, double ml1, int mode) override;
  ERRORCODES Get_DeCALConstant(double& value) const override {
    value = 0.0;
    return CyclotronType::Get_DeCALConstant(value);
  }

  CICRCalibrationConstants& ICR() { return m_current.m_ICRCalibConstant; }
  const CICRCalibrationConstants& ICR() const { return m_current.m_ICRCalibConstant; }
  internal::ICRMode Mode() const { return internal::SpaceChargeMode(ICR().m_nCalibMode); }
  internal::SpaceChargeFormulas MakeFormulas() const {
    return {{m_current.m_dAdaptedML1, m_current.m_dAdaptedML2, m_current.m_dAdaptedML3},
            Mode().law,
            static_cast<double>(ICR().m_nTD)};
  }
  // Values tuned by hand last until the coefficients are adapted again.
  double& TunedML1() { return m_current.m_dAdaptedML1; }
  double& TunedML2() { return m_current.m_dAdaptedML2; }

 protected:
  void DoSerialize(Blob& blob) const override;
  void DoDeserialize(internal::LittleEndianReader& record) override;

 private:
  bool FitSpaceCharge(const CCalibrator& calibrator, const Data& data);
};

}  // namespace ZELM::QTX
