#pragma once

#include <memory>
#include <typeinfo>
#include <utility>
#include <vector>

#include "qtx/calibration/internal/CalibratorImp.h"

namespace ZELM::QTX::internal {

// Makes Self the strategy of the calibration type with the given constants class:
//
//   class CLinearCalibImp : public CalibrationType<CLinearCalibImp, CLinearCalibrationConstants> {
//
// It holds the current constants, by which Self converts, and the saved ones, and does for a
// calibrator whatever concerns them alone. Self defines the rest, as CCalibratorImp describes it:
//
// - The conversions of a single value, from the index over the raw value to the mass and back.
//   Those of vectors follow from them, without a virtual call per element. Self overrides these
//   only to be faster or to treat vectors differently, and otherwise keeps them visible:
//   `using CalibrationType::RawToMass;`.
// - Calibrate() from raw values and masses, which changes m_current and ends with FinishFit().
// - SetMainCalibConstants(), which ends with RecheckMainConstants(), and GetMainCalibConstants().
// - ApplyRawBounds().
// - DoSerialize() and DoDeserialize(), for the record of m_current in a blob.
//
// What only some types have, such as reference blobs or constants to tune by hand, CCalibratorImp
// refuses until Self overrides it.
//
// Every new set of constants goes through ApplyConstants(), restored and switched ones as well. A
// type that derives anything from its constants overrides this function. InnerCalibrationType does,
// for the types that leave a part of their work to another type.
//
// CalibrationType_test.cpp has a complete small type.
template <class Self, class Constants>
class CalibrationType : public CCalibratorImp {
 public:
  CCalibratorImp* Clone() const override { return new Self(AsSelf()); }

  using CCalibratorImp::DIndexToRaw;
  using CCalibratorImp::IndexToRaw;
  using CCalibratorImp::MassToRaw;
  using CCalibratorImp::RawToDIndex;
  using CCalibratorImp::RawToIndex;
  using CCalibratorImp::RawToMass;
  ERRORCODES IndexToRaw(const std::vector<int>& index, std::vector<double>& raw) const override {
    ConvertEach(index, raw, [this](int i) { return AsSelf().Self::IndexToRaw(i); });
    return GetCalibrationError();
  }
  ERRORCODES DIndexToRaw(const std::vector<double>& index,
                         std::vector<double>& raw) const override {
    ConvertEach(index, raw, [this](double i) { return AsSelf().Self::DIndexToRaw(i); });
    return GetCalibrationError();
  }
  ERRORCODES RawToIndex(const std::vector<double>& raw, std::vector<int>& index) const override {
    RawToIndexEach(raw, index);
    return GetCalibrationError();
  }
  void RawToIndexEach(const std::vector<double>& raw, std::vector<int>& index) const override {
    ConvertEach(raw, index, [this](double value) { return AsSelf().Self::RawToIndex(value); });
  }
  ERRORCODES RawToDIndex(const std::vector<double>& raw,
                         std::vector<double>& index) const override {
    ConvertEach(raw, index, [this](double value) { return AsSelf().Self::RawToDIndex(value); });
    return GetCalibrationError();
  }
  ERRORCODES RawToMass(const std::vector<double>& raw, std::vector<double>& mass) const override {
    ConvertEach(raw, mass, [this](double value) { return AsSelf().Self::RawToMass(value); });
    return GetCalibrationError();
  }
  ERRORCODES MassToRaw(const std::vector<double>& mass, std::vector<double>& raw) const override {
    ConvertEach(mass, raw, [this](double value) { return AsSelf().Self::MassToRaw(value); });
    return GetCalibrationError();
  }

  ERRORCODES AdaptToReference(CCalibrator& calibrator, const CCalibrator& reference,
                              CCalibrator::ENUM_ADAPT_MODE mode) override {
    if (calibrator.GetStrategyID() != reference.GetStrategyID()) {
      return CQTXError::CALIBRATOR_TYPE_MISMATCH;
    }
    if (!reference.GetCalibrationStatus()) return CQTXError::CALIBRATOR_NOTINIT;
    Constants adapted;
    reference.GetCalibConstants(&adapted);
    adapted.SetAxisFrom(m_current);
    const std::unique_ptr<CKWBData> correction(reference.GetKWBData());
    if (correction) SetKWBData(*correction);
    Adopt(adapted, mode);
    return CQTXError::QTX_OK;
  }

  void SetCalibConstants(const CCalibrationConstants& constants) override {
    const auto* own = dynamic_cast<const Constants*>(&constants);
    if (own == nullptr) {
      SetCalibrationError(constants.CheckCalibData());
      throw std::bad_cast();
    }
    m_current = *own;
    ApplyConstants();
  }
  CCalibrationConstants* GetCalibConstants() const override { return m_current.Copy(); }
  void GetCalibConstants(CCalibrationConstants* target) const override {
    CopyTo(target, m_current);
  }
  const CCalibrationConstants* GetCalibConstantsRef() const override { return &m_current; }
  ERRORCODES CheckCalibData() const override {
    const ERRORCODES verdict = m_current.CheckCalibData();
    return verdict == CQTXError::QTX_OK ? GetKWBData().CheckCalibData() : verdict;
  }

  void GetSavedCalibConstants(CCalibrationConstants* target) const override {
    CopyTo(target, m_saved);
  }
  void SaveCalibConstants() override { m_saved = m_current; }
  void RestoreCalibConstants() override {
    SetCalibConstants(m_saved);
    SetCalibrated(true);
  }
  void SwitchCalibConstants() override {
    std::swap(m_current, m_saved);
    ApplyConstants();
  }

 protected:
  // Puts m_current in force, and leaves the verdict on it in the error state.
  virtual void ApplyConstants() {
    SetCalibrated(true);
    SetCalibrationError(CheckCalibData());
  }
  // Follows a reference, whose constants have been given this strategy's data axis.
  virtual void Adopt(const Constants& reference, CCalibrator::ENUM_ADAPT_MODE) {
    SetCalibConstants(reference);
  }

  void SetBaseCalibMode(int mode) override { m_current.m_nCalibMode = mode; }
  int GetBaseCalibMode() const override { return m_current.m_nCalibMode; }

  // Ends a fit: the constants are in force, new ones or, when it failed, those from before. The
  // error state tells whether they are usable; an error that a failed fit recorded stays.
  bool FinishFit(bool isFitted) {
    SetCalibrated(true);
    const ERRORCODES error = GetCalibrationError();
    if (isFitted || error == CQTXError::QTX_OK || error == CQTXError::CALIBRATOR_NOTINIT ||
        error == CQTXError::CALIBRATOR_DATAINVALID) {
      SetCalibrationError(CheckCalibData());
    }
    return isFitted;
  }

  // Replaces a verdict on the main constants by that on the new ones; another error stays.
  void RecheckMainConstants() {
    const ERRORCODES error = GetCalibrationError();
    if (error == CQTXError::QTX_OK || error == CQTXError::CALIBRATOR_DATAINVALID ||
        error == CQTXError::CALIBRATOR_PARAMETER) {
      SetCalibrationError(CheckCalibData());
    }
  }

  Constants m_current;
  Constants m_saved;

  const Self& AsSelf() const { return static_cast<const Self&>(*this); }

 private:
  static void CopyTo(CCalibrationConstants* target, const Constants& constants) {
    if (auto* same = dynamic_cast<Constants*>(target)) *same = constants;
  }
};

}  // namespace ZELM::QTX::internal
