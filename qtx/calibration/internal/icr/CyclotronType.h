#pragma once

#include <algorithm>
#include <cmath>
#include <new>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

#include "qtx/calibration/internal/CalibrationType.h"
#include "qtx/calibration/internal/icr/FrequencyAxis.h"
#include "qtx/calibration/internal/icr/ICRModes.h"
#include "qtx/numerics/fits/internal/LeastSquaresLine.h"

namespace ZELM::QTX::internal {

// Whether a frequency in Hz is far beyond that of any ion: a proton at 21 tesla has 322 MHz. Such
// a value is damaged, and would outweigh all other reference peaks.
inline bool IsImpossibleFrequency(double frequency) { return std::abs(frequency) > 1e12; }

// The least-squares coefficients of a law for the pairs that have a positive frequency: three at
// least for a line and four for a parabola, and none impossible. The direct law keeps those that it
// is given.
std::optional<ICRCoefficients> FitICRLaw(ICRLaw law, const std::vector<double>& frequencies,
                                         const std::vector<double>& masses, ICRCoefficients before);

// Makes Self the strategy of an ICR type. Self gives
//
//   CICRCalibrationConstants& ICR() and its const form: the constants with the axis
//   ICRMode Mode() const;
//   Formulas MakeFormulas() const;
//   double& TunedML1(), TunedML2(): what DistCAL and DeCAL stand for
//
// and Formulas, which are ICRCoefficients and cheap to copy, have the conversions for each law:
//
//   bool IsUsable() const;
//   template <ICRLaw> double Mass(double frequency, bool& hasMass) const;
//   template <ICRLaw> double Frequency(double mass, bool& hasFrequency) const;
//   double FrequencyAt(const FrequencyAxis& axis, double index) const;
//   double IndexAt(const FrequencyAxis& axis, double frequency) const;
//   int WholeIndexAt(const FrequencyAxis& axis, double frequency) const;
//
// A mode without a law is CALIBRATOR_CALIBMODE, and an axis without points or width
// CALIBRATOR_PARAMETER. Before there are constants, frequencies and vectors of masses are -1.
template <class Self, class Constants>
class CyclotronType : public CalibrationType<Self, Constants> {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Vector = std::vector<double>;

  double IndexToRaw(int index) const override { return DIndexToRaw(index); }
  double DIndexToRaw(double index) const override {
    if (LacksConstants()) return -1.0;
    return HasAxis() ? Formulas().FrequencyAt(Axis(), index) : 0.0;
  }
  double RawToDIndex(double raw) const override {
    return !LacksConstants() && HasAxis() ? Formulas().IndexAt(Axis(), raw) : 0.0;
  }
  ERRORCODES IndexToRaw(const std::vector<int>& index, Vector& raw) const override {
    if (!Resize(raw, index.size())) return CQTXError::QTX_ALLOC;
    std::ranges::copy(index, raw.begin());
    return DIndexToRaw(raw, raw);
  }
  ERRORCODES DIndexToRaw(const Vector& index, Vector& raw) const override {
    return AlongAxis(index, raw, [formulas = Formulas(), axis = Axis()](double value) {
      return formulas.FrequencyAt(axis, value);
    });
  }
  ERRORCODES RawToDIndex(const Vector& raw, Vector& index) const override {
    return AlongAxis(raw, index, [formulas = Formulas(), axis = Axis()](double value) {
      return formulas.IndexAt(axis, value);
    });
  }
  // This form truncates where the single one rounds.
  ERRORCODES RawToIndex(const Vector& raw, std::vector<int>& index) const override {
    Vector fractional;
    const ERRORCODES result = RawToDIndex(raw, fractional);
    if (result != CQTXError::QTX_OK) fractional.assign(raw.size(), 0.0);
    ConvertEach(fractional, index, [](double value) { return SaturatingCast<int>(value); });
    return result;
  }
  int RawToIndex(double raw) const override {
    return !LacksConstants() && HasAxis() ? Formulas().WholeIndexAt(Axis(), raw) : 0;
  }
  void RawToIndexEach(const Vector& raw, std::vector<int>& index) const override {
    if (LacksConstants() || !HasAxis()) return index.assign(raw.size(), 0);
    ConvertEach(raw, index, [formulas = Formulas(), axis = Axis()](double value) {
      return formulas.WholeIndexAt(axis, value);
    });
  }

  double RawToMass(double raw) const override {
    if (!CanConvertMass()) return 0.0;
    bool hasMass = true;
    const double mass =
        WithLaw([&](auto law) { return Formulas().template Mass<law()>(raw, hasMass); });
    return hasMass ? this->MassToPreciseMass(mass) : this->Refuse(CQTXError::CALIBRATOR_ARGUMENT);
  }
  double MassToRaw(double mass) const override {
    if (!CanConvertMass()) return this->GetCalibrationStatus() ? 0.0 : -1.0;
    bool hasFrequency = true;
    const double frequency = WithLaw([&](auto law) {
      return Formulas().template Frequency<law()>(this->PreciseMassToMass(mass), hasFrequency);
    });
    return hasFrequency ? frequency : this->Refuse(CQTXError::CALIBRATOR_PARAMETER);
  }
  ERRORCODES RawToMass(const Vector& raw, Vector& mass) const override {
    if (const auto refusal = RefusalOfMasses(raw.size(), mass, -1.0)) return *refusal;
    bool haveMasses = true;
    WithLaw([&](auto law) {
      ConvertEach(raw, mass, [formulas = Formulas(), &haveMasses](double value) {
        return formulas.template Mass<decltype(law)::value>(value, haveMasses);
      });
    });
    if (!haveMasses) this->Refuse(CQTXError::CALIBRATOR_ARGUMENT);
    this->MassToPreciseMass(mass);
    return CQTXError::QTX_OK;
  }
  ERRORCODES MassToRaw(const Vector& mass, Vector& raw) const override {
    if (RefusalOfMasses(mass.size(), raw, 0.0)) return this->GetCalibrationError();
    bool haveFrequencies = true;
    WithLaw([&](auto law) {
      ConvertEach(this->WithoutCorrection(mass, raw), raw,
                  [formulas = Formulas(), &haveFrequencies](double value) {
                    return formulas.template Frequency<decltype(law)::value>(value,
                                                                             haveFrequencies);
                  });
    });
    this->SetCalibrationError(haveFrequencies ? CQTXError::QTX_OK
                                              : CQTXError::CALIBRATOR_PARAMETER);
    return this->GetCalibrationError();
  }

  // One spectrum does not tell what the total ion current does, but how far its ions are off in
  // common, by their number (a shift of the frequencies) and by the field (a scale). Few masses in
  // a narrow range tell only one of the two.
  bool Refit(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode, const Vector& raw,
             const Vector& mass) override {
    constexpr std::size_t kFewestOfBoth = 4;
    const bool isOnePoint =
        mode == CCalibrator::CALIB_COMMON_SHIFT || mode == CCalibrator::CALIB_COMMON_SCALE;
    const bool tellsBoth = mode != CCalibrator::CALIB_SCALE || raw.size() >= kFewestOfBoth;
    if (isOnePoint || !Mode().FollowsIonCurrent()) {
      return Own().Calibrate(calibrator, mode, raw, mass);
    }
    if (tellsBoth && ShiftAndScale(raw, mass)) return true;
    Self shifted = this->AsSelf(), scaled = this->AsSelf();
    const bool isShifted =
        shifted.Calibrate(calibrator, CCalibrator::CALIB_COMMON_SHIFT, raw, mass);
    const bool isScaled = scaled.Calibrate(calibrator, CCalibrator::CALIB_COMMON_SCALE, raw, mass);
    if (!isShifted && !isScaled) return false;
    const bool takesScale = isScaled && (!isShifted || scaled.CalcStdDevInPPM(raw, mass) <
                                                           shifted.CalcStdDevInPPM(raw, mass));
    Own() = takesScale ? scaled : shifted;
    return true;
  }

  void ApplyRawBounds(double a, double b) override {
    if (!LacksConstants()) CutFrequencyAxis(Own().ICR(), Mode(), a, b);
  }
  void GetMainCalibConstants(double& ml3, double& ml2, double& ml1, int& mode) const override {
    const CICRCalibrationConstants& constants = this->AsSelf().ICR();
    ml3 = constants.m_dML3;
    ml2 = constants.m_dML2;
    ml1 = constants.m_dML1;
    mode = constants.m_nCalibMode;
  }

  ERRORCODES Set_DeCALConstant(double value) override {
    if (!Mode().HasDeCAL()) return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
    Own().TunedML2() = value;
    return CQTXError::QTX_OK;
  }
  ERRORCODES Get_DeCALConstant(double& value) const override {
    if (!Mode().HasDeCAL()) return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
    value = Formulas().ml2;
    return CQTXError::QTX_OK;
  }
  ERRORCODES Get_DeCALConstantRange(double& low, double& high) const override {
    constexpr double kReach = 50.0;
    return RangeIf(Mode().HasDeCAL(), Formulas().ml2 - kReach, Formulas().ml2 + kReach, low, high);
  }
  ERRORCODES Set_DistCALConstant(double value) override {
    if (!Mode().Has(ICRMode::kDistCAL)) return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
    Own().TunedML1() = value;
    return CQTXError::QTX_OK;
  }
  ERRORCODES Get_DistCALConstant(double& value) const override {
    if (!Mode().Has(ICRMode::kDistCAL)) return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
    value = Formulas().ml1;
    return CQTXError::QTX_OK;
  }
  ERRORCODES Get_DistCALConstantRange(double& low, double& high) const override {
    return RangeIf(Mode().Has(ICRMode::kDistCAL), Formulas().ml1 * 0.9998, Formulas().ml1 * 1.0002,
                   low, high);
  }

 protected:
  // Makes up for a common deviation by the constants themselves. False when there are no pairs that
  // convert, or when the law has no term for it or no main coefficient yet. The law of an
  // orbital trap, m = ML3 / f^2, can only be scaled.
  bool CorrectConstants(bool scales, const Vector& raw, const Vector& mass) {
    const auto deviation = MeanDeviation(scales, raw, mass);
    ICRCoefficients coefficients = CoefficientsOf(this->AsSelf().ICR());
    const bool hasMain = coefficients.ml1 != 0.0 || (scales && coefficients.ml3 != 0.0);
    if (!deviation || !hasMain) return false;
    const bool isCorrected = scales ? coefficients.ScaleMasses(Mode().law, 1.0 + *deviation)
                                    : coefficients.ShiftFrequencies(Mode().law, *deviation);
    coefficients.StoreIn(Own().ICR());
    return isCorrected;
  }
  std::optional<double> MeanDeviation(bool scales, const Vector& raw, const Vector& mass) const {
    return scales ? MeanRelativeDeviation(raw, mass) : MeanFrequencyDeviation(raw, mass);
  }

 private:
  // By the line that leads from the expected to the measured frequencies.
  bool ShiftAndScale(const Vector& raw, const Vector& mass) {
    Vector expected;
    if (raw.size() < 2 || raw.size() != mass.size() ||
        std::ranges::any_of(raw, IsImpossibleFrequency) ||
        MassToRaw(mass, expected) != CQTXError::QTX_OK) {
      return false;
    }
    const LeastSquaresLine line(expected, raw);
    ICRCoefficients coefficients = CoefficientsOf(this->AsSelf().ICR());
    if (!std::isfinite(line.Intercept() + line.Slope()) ||
        !coefficients.ScaleMasses(Mode().law, line.Slope()) ||
        !coefficients.ShiftFrequencies(Mode().law, line.Intercept())) {
      return false;
    }
    Own().SetMainCalibConstants(coefficients.ml3, coefficients.ml2, coefficients.ml1,
                                Mode().number);
    return true;
  }

  // What the one-point corrections have to make up for: the mean relative deviation of the
  // reference masses, and the mean deviation of the frequencies. Nothing without pairs that
  // convert.
  std::optional<double> MeanRelativeDeviation(const Vector& raw, const Vector& mass) const {
    Vector measured;
    RawToMass(raw, measured);
    for (std::size_t i = 0; i < measured.size(); ++i) {
      if (IsImpossibleFrequency(raw[i])) measured[i] = 0.0;
    }
    return MeanOver(measured, mass, [](double value, double reference) {
      return value > 1e-10 && value < kLargestValue ? std::optional((reference - value) / value)
                                                    : std::nullopt;
    });
  }
  std::optional<double> MeanFrequencyDeviation(const Vector& raw, const Vector& mass) const {
    const auto paired = std::span(raw).first(std::min(raw.size(), mass.size()));
    if (std::ranges::any_of(paired, IsImpossibleFrequency)) return std::nullopt;
    Vector expected;
    if (MassToRaw(mass, expected) != CQTXError::QTX_OK) return std::nullopt;
    return MeanOver(raw, expected, [](double value, double reference) {
      return reference < kLargestValue ? std::optional(value - reference) : std::nullopt;
    });
  }

  static constexpr double kLargestValue = 0x1p1023;

  Self& Own() { return static_cast<Self&>(*this); }
  ICRMode Mode() const { return this->AsSelf().Mode(); }
  auto Formulas() const { return this->AsSelf().MakeFormulas(); }
  FrequencyAxis Axis() const { return {this->AsSelf().ICR(), Mode(), this->GetIndexOffset()}; }
  bool LacksConstants() const {
    return this->GetCalibrationError() == CQTXError::CALIBRATOR_NOTINIT;
  }

  // These record why not.
  bool Holds(bool condition, ERRORCODES otherwise) const {
    if (!condition) this->Refuse(otherwise);
    return condition;
  }
  bool HasLaw() const {
    return Holds(Mode().law != ICRLaw::kNone, CQTXError::CALIBRATOR_CALIBMODE);
  }
  bool HasAxis() const {
    return HasLaw() && Holds(Axis().IsUsable(), CQTXError::CALIBRATOR_PARAMETER);
  }
  bool HasFormulas() const {
    return Holds(Formulas().IsUsable() && (Mode().law != ICRLaw::kDirect || Axis().IsUsable()),
                 CQTXError::CALIBRATOR_PARAMETER);
  }
  // A single value of a mode without a law is converted by the linear one.
  bool CanConvertMass() const {
    if (!Holds(this->GetCalibrationStatus(), CQTXError::CALIBRATOR_NOTINIT)) return false;
    HasLaw();
    return HasFormulas();
  }
  bool Resize(Vector& values, std::size_t count) const {
    try {
      values.resize(count);
      return true;
    } catch (const std::bad_alloc&) {
      return Holds(false, CQTXError::QTX_ALLOC);
    }
  }

  // Fills the output and gives the result if a vector cannot be converted.
  std::optional<ERRORCODES> RefusalOfMasses(std::size_t count, Vector& out, double unknown) const {
    if (!Resize(out, count)) return CQTXError::QTX_ALLOC;
    if (!LacksConstants() && HasLaw() && HasFormulas()) return std::nullopt;
    out.assign(count, LacksConstants() ? unknown : 0.0);
    return this->GetCalibrationError();
  }
  // In the direct law, vectors pass as they are.
  template <class Convert>
  ERRORCODES AlongAxis(const Vector& in, Vector& out, Convert convert) const {
    if (!Resize(out, in.size())) return CQTXError::QTX_ALLOC;
    if (LacksConstants() || !HasAxis()) {
      out.assign(in.size(), LacksConstants() ? -1.0 : 0.0);
      return this->GetCalibrationError();
    }
    if (Mode().law == ICRLaw::kDirect) {
      out = in;
    } else {
      ConvertEach(in, out, convert);
    }
    return CQTXError::QTX_OK;
  }

  // Calls with the law as a constant, so that a loop does not ask for it again.
  template <class Call>
  auto WithLaw(Call call) const {
    using enum ICRLaw;
    switch (Mode().law) {
      case kParabolaInMass:
        return call(std::integral_constant<ICRLaw, kParabolaInMass>());
      case kParabolaInFrequency:
        return call(std::integral_constant<ICRLaw, kParabolaInFrequency>());
      case kDirect:
        return call(std::integral_constant<ICRLaw, kDirect>());
      default:
        return call(std::integral_constant<ICRLaw, kLinear>());
    }
  }

  static ERRORCODES RangeIf(bool exists, double from, double to, double& low, double& high) {
    low = exists ? from : 0.0;
    high = exists ? to : 0.0;
    return exists ? CQTXError::QTX_OK : CQTXError::CALIBRATOR_NOIMPLEMENTATION;
  }
  template <class Deviation>
  static std::optional<double> MeanOver(const Vector& a, const Vector& b, Deviation deviationOf) {
    double sum = 0.0, count = 0.0;
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
      const std::optional<double> deviation = deviationOf(a[i], b[i]);
      sum += deviation.value_or(0.0);
      count += deviation.has_value();
    }
    return std::isfinite(sum / count) ? std::optional(sum / count) : std::nullopt;
  }
};

}  // namespace ZELM::QTX::internal
