/*
 * Adds temperature compensation around an inner time-of-flight strategy. Conversions translate
 * between precise masses and those of the inner strategy and leave the flight-time law to it.
 * Calibrations fit a copy of the inner strategy and, on success, make its constants the reference
 * state. ApplyConstants then computes the compensated constants and hands them to the inner
 * strategy, so it has to run after each change of m_current. The two classes at the end choose the
 * constants and the inner strategy, and define the records.
 */
#pragma once

#include <vector>

#include "qtx/calibration/TemperatureCompensatedConstants.h"
#include "qtx/calibration/internal/InnerCalibrationType.h"
#include "qtx/calibration/internal/ReferenceKey.h"
#include "qtx/calibration/internal/tof/TOF2CalibImp.h"
#include "qtx/calibration/internal/tof/TOFCalibImp.h"

namespace ZELM::QTX {

namespace internal {

// The strategy of temperature-compensated constants, without its records. The inner strategy has
// the compensated constants, and converts and fits.
template <class Self, class Constants, class Inner>
class TemperatureCompensatedType
    : public WithReferenceKey<InnerCalibrationType<Self, Constants, Inner>> {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Vector = std::vector<double>;

  double RawToMass(double raw) const override {
    if (const ERRORCODES error = this->RefusalOfMass(true); error != CQTXError::QTX_OK)
      return error;
    // The inner strategy knows nothing of the mass correction, so it is applied to the result.
    // MassToRaw takes it out before asking.
    return this->MassToPreciseMass(
        this->Ask([&](const Inner& inner) { return inner.RawToMass(raw); }));
  }
  double MassToRaw(double mass) const override {
    if (const ERRORCODES error = this->RefusalOfMass(false); error != CQTXError::QTX_OK)
      return error;
    return this->Ask(
        [&](const Inner& inner) { return inner.MassToRaw(this->PreciseMassToMass(mass)); });
  }
  ERRORCODES RawToMass(const Vector& raw, Vector& mass) const override {
    // The correction is applied only if the inner conversion went through; otherwise the error
    // code tells the caller.
    if (this->ToInnerMasses(raw, mass)) this->MassToPreciseMass(mass);
    return this->GetCalibrationError();
  }
  ERRORCODES MassToRaw(const Vector& mass, Vector& raw) const override {
    if (const ERRORCODES error = this->RefusalOfMass(false); error != CQTXError::QTX_OK)
      return error;
    // raw also serves WithoutCorrection as its buffer, so it holds no result until the inner
    // strategy has filled it.
    return this->AskForAll(
        [&](const Inner& inner) { inner.MassToRaw(this->WithoutCorrection(mass, raw), raw); });
  }

  using CCalibratorImp::Calibrate;
  bool Calibrate(const CCalibrator& calibrator, const Vector& raw, const Vector& mass) override {
    return Calibrate(calibrator, CCalibrator::CALIB_DEFAULT, raw, mass);
  }
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const Vector& raw, const Vector& mass) override {
    // Without weights each pair counts the same, with a weight of 1.0. The vector follows the size
    // of raw, so a mismatch with mass is left for the inner strategy to find.
    return Calibrate(calibrator, mode, raw, mass, Vector(raw.size(), 1.0));
  }
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const Vector& raw, const Vector& mass, const Vector& weights) override {
    // FitBy supplies the copy to fit and the uncorrected masses; the lambda adds what only this
    // call knows.
    return FitBy(mass, [&](Inner& inner, const Vector& masses) {
      return inner.Calibrate(calibrator, mode, raw, masses, weights);
    });
  }
  // Takes the same way as Calibrate, so a refit also becomes the reference state.
  bool Refit(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode, const Vector& raw,
             const Vector& mass) override {
    return FitBy(mass, [&](Inner& inner, const Vector& masses) {
      return inner.Refit(calibrator, mode, raw, masses);
    });
  }

 protected:
  // What the inner strategy fits holds at the measured temperatures, and becomes the reference
  // state.
  template <class Fit>
  bool FitBy(const Vector& mass, Fit fit) {
    Vector buffer;
    // The fit works on a copy, so a failure leaves m_inner and m_current as they were.
    Inner fitted = this->m_inner;
    // A fit that returns true but leaves an error counts as failed too.
    if (!fit(fitted, this->WithoutCorrection(mass, buffer)) ||
        fitted.GetCalibrationError() != CQTXError::QTX_OK) {
      // An error of the copy would be lost with it, so it is passed on. A fit that fails without
      // an error reports just false.
      if (fitted.GetCalibrationError() != CQTXError::QTX_OK)
        this->Refuse(fitted.GetCalibrationError());
      return false;
    }
    // The order matters: the new constants come first, then MakeReference declares them the
    // reference state, and then ApplyConstants derives everything else from it.
    fitted.GetCalibConstants(&this->m_current.m_TOFConstants);
    this->m_current.MakeReference();
    ApplyConstants();
    return true;
  }
  void ApplyConstants() override {
    // Has to come first, since the inner strategy is to get the compensated constants and not
    // those of the reference state.
    this->m_current.TemperatureCompensation();
    this->ApplyInnerConstants();
    // Names the base explicitly, so that its part runs and not this override again.
    CalibrationType<Self, Constants>::ApplyConstants();
  }
  void Adopt(const Constants& reference, CCalibrator::ENUM_ADAPT_MODE mode) override {
    // Other modes change nothing and are no error.
    if (mode != CCalibrator::ADAPT_TO_TEMPERATURE) return;
    // Takes the reference but keeps the temperatures measured here, so that ApplyConstants
    // compensates from the state of the reference to that of this spectrum.
    this->m_current.Init(reference, this->m_current.m_vdMeasTemperature);
    ApplyConstants();
  }

  // Reference records hold the data axis with the constants of the reference state.
  void AppendReferenceConstants(CCalibratorImp::Blob& blob) const {
    const Constants& constants = this->m_current;
    // The delay and interval lead because DoDeserializeRef reads these fields with ReadFields of
    // the plain constants.
    AppendLittleEndian(blob, constants.m_TOFConstants.m_dDelay,
                       constants.m_TOFConstants.m_dSampleInterval);
    // Expands the tuple of member pointers and writes the fields in its order. Reordering
    // ReferenceFields would therefore change the record format.
    std::apply([&](auto... field) { AppendLittleEndian(blob, constants.*field...); },
               Constants::ReferenceFields());
  }
};

}  // namespace internal

// Its records have room for one sensor. The values of several follow in the extension of the blob.
class CTOFTemperatureCompensatedCalibImp
    : public internal::TemperatureCompensatedType<CTOFTemperatureCompensatedCalibImp,
                                                  CTOFTemperatureCompensatedCalibrationConstants,
                                                  CTOFCalibImp> {
 protected:
  // Each writer and its reader below must name the same fields in the same order, as the records
  // carry no field names.
  void DoSerialize(Blob& blob) const override;
  void DoDeserialize(internal::LittleEndianReader& record) override;
  void DoSerializeExtension(Blob& blob) const override;
  void DoDeserializeExtension(internal::LittleEndianReader& block) override;
  void DoSerializeAsRefBlob(Blob& blob, const internal::ReferenceKey& key) const override;
  void DoDeserializeRef(internal::LittleEndianReader& record) override;
  void DoSerializeRefExtension(Blob& blob) const override;
  void DoDeserializeRefExtension(internal::LittleEndianReader& block) override;
};

// Its records carry offsets and counts for their arrays, so they hold several sensors without an
// extension.
class CTOF2TemperatureCompensatedCalibImp
    : public internal::TemperatureCompensatedType<CTOF2TemperatureCompensatedCalibImp,
                                                  CTOF2TemperatureCompensatedCalibrationConstants,
                                                  CTOF2CalibImp> {
 protected:
  void DoSerialize(Blob& blob) const override;
  void DoDeserialize(internal::LittleEndianReader& record) override;
  void DoSerializeAsRefBlob(Blob& blob, const internal::ReferenceKey& key) const override;
  void DoDeserializeRef(internal::LittleEndianReader& record) override;
};

}  // namespace ZELM::QTX
