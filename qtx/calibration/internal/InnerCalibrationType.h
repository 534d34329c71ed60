#pragma once

#include <vector>

#include "qtx/calibration/internal/CalibrationType.h"

namespace ZELM::QTX::internal {

// Makes Self the strategy of a type that is built around a time-of-flight calibration. Its
// constants have that in m_TOFConstants, and an Inner strategy with these converts between indices
// and flight times. The main constants are the inner ones. Self defines the conversions of masses,
// with the help of Ask() where they are those of the inner strategy, and the fits and records.
//
// The inner strategy has no KWB correction, and keeps no error: every code moves out into the error
// state of this one, where it is cleared like any other.
template <class Self, class Constants, class Inner>
class InnerCalibrationType : public CalibrationType<Self, Constants> {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Vector = std::vector<double>;

  double IndexToRaw(int index) const override { return DIndexToRaw(index); }
  double DIndexToRaw(double index) const override {
    return Ask([&](const Inner& inner) { return inner.DIndexToRaw(index); });
  }
  int RawToIndex(double raw) const override {
    return Ask([&](const Inner& inner) { return inner.RawToIndex(raw); });
  }
  double RawToDIndex(double raw) const override {
    return Ask([&](const Inner& inner) { return inner.RawToDIndex(raw); });
  }
  ERRORCODES IndexToRaw(const std::vector<int>& index, Vector& raw) const override {
    return AskForAll([&](const Inner& inner) { inner.IndexToRaw(index, raw); });
  }
  ERRORCODES DIndexToRaw(const Vector& index, Vector& raw) const override {
    return AskForAll([&](const Inner& inner) { inner.DIndexToRaw(index, raw); });
  }
  ERRORCODES RawToIndex(const Vector& raw, std::vector<int>& index) const override {
    return AskForAll([&](const Inner& inner) { inner.RawToIndexEach(raw, index); });
  }
  void RawToIndexEach(const Vector& raw, std::vector<int>& index) const override {
    RawToIndex(raw, index);
  }
  ERRORCODES RawToDIndex(const Vector& raw, Vector& index) const override {
    return AskForAll([&](const Inner& inner) { inner.RawToDIndex(raw, index); });
  }

  void SetIndexOffset(int offset) override {
    CCalibratorImp::SetIndexOffset(offset);
    m_inner.SetIndexOffset(offset);
  }
  void ApplyRawBounds(double low, double high) override {
    m_inner.ApplyRawBounds(low, high);
    m_inner.GetCalibConstants(&this->m_current.m_TOFConstants);
  }

  void SetMainCalibConstants(double c0, double c1, double c2, int mode) override {
    m_inner.SetMainCalibConstants(c0, c1, c2, mode);
    if (m_inner.GetCalibrationError() == CQTXError::CALIBRATOR_CALIBMODE) {
      this->SetCalibrationError(CQTXError::CALIBRATOR_CALIBMODE);
    }
    m_inner.SetCalibrationError(CQTXError::QTX_OK);
    m_inner.GetCalibConstants(&this->m_current.m_TOFConstants);
    this->RecheckMainConstants();
  }
  void GetMainCalibConstants(double& c0, double& c1, double& c2, int& mode) const override {
    m_inner.GetMainCalibConstants(c0, c1, c2, mode);
  }

 protected:
  InnerCalibrationType() { m_inner.SetCalibrationError(CQTXError::QTX_OK); }

  void SetCalibMode(int mode) override { this->m_current.m_TOFConstants.m_nCalibMode = mode; }
  int GetCalibMode() const override { return this->m_current.m_TOFConstants.m_nCalibMode; }

  // What the inner constants are worth is for the constants around them to say.
  void ApplyInnerConstants() {
    m_inner.SetCalibConstants(this->m_current.m_TOFConstants);
    m_inner.SetCalibrationError(CQTXError::QTX_OK);
  }

  // The result of a call of the inner strategy.
  template <class Call>
  auto Ask(Call call) const {
    const auto result = call(m_inner);
    TakeInnerError();
    return result;
  }
  // The error state after such a call.
  template <class Call>
  ERRORCODES AskForAll(Call call) const {
    call(m_inner);
    TakeInnerError();
    return this->GetCalibrationError();
  }

  // Why single masses cannot be converted by the inner law, if they cannot; recorded. These types
  // give the code in place of the value.
  ERRORCODES RefusalOfMass(bool needsMassFactor) const {
    const ERRORCODES obstacle =
        this->Obstacle(!needsMassFactor || this->m_current.m_TOFConstants.m_dMassFactor != 0.0);
    if (obstacle != CQTXError::QTX_OK) this->Refuse(obstacle);
    return obstacle;
  }
  // The masses of the inner law, or zeros while an error stands. True when they were converted.
  bool ToInnerMasses(const Vector& raw, Vector& mass) const {
    if (RefusalOfMass(false) != CQTXError::QTX_OK ||
        this->GetCalibrationError() != CQTXError::QTX_OK) {
      mass.assign(raw.size(), 0.0);
      return false;
    }
    AskForAll([&](const Inner& inner) { inner.RawToMass(raw, mass); });
    return true;
  }

  Inner m_inner;

 private:
  void TakeInnerError() const {
    if (m_inner.GetCalibrationError() == CQTXError::QTX_OK) return;
    this->SetCalibrationError(m_inner.GetCalibrationError());
    m_inner.SetCalibrationError(CQTXError::QTX_OK);
  }
};

}  // namespace ZELM::QTX::internal
