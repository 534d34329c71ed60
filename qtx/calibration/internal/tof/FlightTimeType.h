#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/calibration/internal/CalibrationType.h"
#include "qtx/calibration/internal/ReferenceKey.h"
#include "qtx/calibration/internal/SamplingGrid.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {

// Makes Self the strategy of a time-of-flight type, of which Self then has little more to define
// than the fit. The raw values are flight times. Constants has at least the members of
// CTOFCalibrationConstants, and Law is the formula that turns masses into flight times and back:
//
//   static constexpr int kHighestBaseMode;  // the largest base calibration mode there is
//
//   explicit Law(const Constants& constants);
//   bool IsUsable() const;  // false when the constants give no masses
//   double FlightTime(double mass) const;
//   double Mass(double flightTime, bool& hasMass) const;  // clears hasMass where there is none
//   bool IsTurningPoint(double flightTime) const;  // where the time stops growing with the mass
template <class Self, class Constants, class Law>
class FlightTimeType : public WithReferenceKey<CalibrationType<Self, Constants>> {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  double IndexToRaw(int index) const override { return DIndexToRaw(index); }
  double DIndexToRaw(double index) const override {
    return IsGridUsable() ? Grid().Raw(this->GetIndexOffset() + index) : 0.0;
  }
  int RawToIndex(double raw) const override { return RoundedIndex(RawToDIndex(raw)); }
  double RawToDIndex(double raw) const override {
    return IsGridUsable() ? Grid().Index(raw) - this->GetIndexOffset() : 0.0;
  }

  ERRORCODES IndexToRaw(const std::vector<int>& index, std::vector<double>& raw) const override {
    return ToRaw(index, raw);
  }
  ERRORCODES DIndexToRaw(const std::vector<double>& index,
                         std::vector<double>& raw) const override {
    return ToRaw(index, raw);
  }
  // The offset comes off the rounded index here, and off the place before rounding in
  // RawToIndex(double).
  ERRORCODES RawToIndex(const std::vector<double>& raw, std::vector<int>& index) const override {
    return FromRaw(raw, index, [grid = Grid(), offset = this->GetIndexOffset()](double value) {
      return SaturatingCast<int>(std::trunc(grid.Index(value) + 0.5) - offset);
    });
  }
  void RawToIndexEach(const std::vector<double>& raw, std::vector<int>& index) const override {
    index.assign(raw.size(), 0);
    FromRaw(raw, index, [grid = Grid(), offset = this->GetIndexOffset()](double value) {
      return SaturatingCast<int>(grid.Index(value) - offset + 0.5);
    });
  }
  ERRORCODES RawToDIndex(const std::vector<double>& raw,
                         std::vector<double>& index) const override {
    return FromRaw(raw, index, [grid = Grid(), offset = this->GetIndexOffset()](double value) {
      return grid.Index(value) - offset;
    });
  }

  double MassToRaw(double mass) const override {
    const Law law(this->m_current);
    const ERRORCODES obstacle = this->Obstacle(law.IsUsable());
    if (obstacle != CQTXError::QTX_OK) return this->Refuse(obstacle);
    return law.FlightTime(this->PreciseMassToMass(mass));
  }
  ERRORCODES MassToRaw(const std::vector<double>& mass, std::vector<double>& raw) const override {
    const Law law(this->m_current);
    return this->ConvertUnless(this->Obstacle(law.IsUsable()), this->WithoutCorrection(mass, raw),
                               raw, [law](double value) { return law.FlightTime(value); });
  }

  // A single flight time at the turning point of the law is refused, a vector accepts it.
  double RawToMass(double raw) const override {
    const Law law(this->m_current);
    const ERRORCODES obstacle = this->Obstacle(law.IsUsable());
    if (obstacle != CQTXError::QTX_OK) return this->Refuse(obstacle);
    bool hasMass = !law.IsTurningPoint(raw);
    const double mass = law.Mass(raw, hasMass);
    return hasMass ? this->MassToPreciseMass(mass) : this->Refuse(CQTXError::CALIBRATOR_PARAMETER);
  }
  ERRORCODES RawToMass(const std::vector<double>& raw, std::vector<double>& mass) const override {
    const Law law(this->m_current);
    bool haveMasses = true;
    const ERRORCODES result = this->ConvertUnless(
        this->Obstacle(law.IsUsable()), raw, mass,
        [law, &haveMasses](double value) { return law.Mass(value, haveMasses); });
    if (!haveMasses) this->Refuse(CQTXError::CALIBRATOR_PARAMETER);
    if (result == CQTXError::QTX_OK) this->MassToPreciseMass(mass);
    return result;
  }

  void ApplyRawBounds(double low, double) override {
    this->m_current.m_dDelay = Grid().From(low).delay;
  }

  void SetMainCalibConstants(double c0, double c1, double c2, int mode) override {
    if (!this->HasBaseMode(mode, this->m_current.m_nCalibMode, Law::kHighestBaseMode)) return;
    this->m_current.m_dTimeOffset = c0;
    this->m_current.m_dMassFactor = c1;
    this->m_current.m_dQuadraticTerm = c2;
    this->m_current.m_nCalibMode = mode;
    this->RecheckMainConstants();
  }
  void GetMainCalibConstants(double& c0, double& c1, double& c2, int& mode) const override {
    c0 = this->m_current.m_dTimeOffset;
    c1 = this->m_current.m_dMassFactor;
    c2 = this->m_current.m_dQuadraticTerm;
    mode = this->m_current.m_nCalibMode;
  }

 protected:
  // Whether the base calibration mode keeps the quadratic term out.
  bool IsLinear() const { return this->m_current.m_nCalibMode == 1; }

  // Whether a fit has pairs to work on. A negative mass is CALIBRATOR_NOTINIT.
  bool HasReferenceMasses(const std::vector<double>& raw, const std::vector<double>& mass) const {
    if (!this->HasReferencePairs(raw, mass)) return false;
    const auto isMass = [this](double value) {
      return value >= 0.0 && this->PreciseMassToMass(value) >= 0.0;
    };
    if (std::ranges::all_of(mass, isMass)) return true;
    this->SetCalibrationError(CQTXError::CALIBRATOR_NOTINIT);
    return false;
  }

  // Takes the main constants from the polynomial in the root of the mass.
  void TakeCoefficients(const std::vector<double>& coefficients, bool takesMassFactor) {
    constexpr double kScale = CTOFCalibrationConstants::kMassFactorScale;
    this->m_current.m_dTimeOffset = coefficients[0];
    if (takesMassFactor) this->m_current.m_dMassFactor = kScale / coefficients[1] / coefficients[1];
    this->m_current.m_dQuadraticTerm = coefficients[2];
  }

  // Brings the mean flight time of the reference masses to that of their peaks.
  bool ShiftOrScale(CCalibrator::ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                    const std::vector<double>& mass) {
    std::vector<double> expected;
    this->SetCalibrationError(MassToRaw(mass, expected));
    if (this->GetCalibrationError() != CQTXError::QTX_OK) return false;

    if (mode == CCalibrator::CALIB_SHIFT_RAW) {
      const double shift = Mean(raw) - Mean(expected);
      if (!std::isfinite(shift)) return false;
      this->m_current.m_dTimeOffset += shift;
    } else {
      const double scale = Mean(expected) / Mean(raw);
      if (!std::isfinite(scale)) return false;
      this->m_current.m_dMassFactor *= scale * scale;
    }
    return true;
  }

  using Blob = CCalibratorImp::Blob;
  void DoSerialize(Blob& blob) const override { this->m_current.AppendFields(blob); }
  void DoDeserialize(LittleEndianReader& record) override { this->m_current.ReadFields(record); }
  void DoSerializeAsRefBlob(Blob& blob, const ReferenceKey& key) const override {
    DoSerialize(blob);
    key.AppendTo(blob);
  }
  void DoDeserializeRef(LittleEndianReader& record) override {
    DoDeserialize(record);
    this->m_key = ReferenceKey::ReadFrom(record);
  }

 private:
  SamplingGrid Grid() const {
    return {this->m_current.m_dDelay, this->m_current.m_dSampleInterval};
  }

  // A strategy without constants says so already; nothing is recorded then.
  bool IsGridUsable() const {
    if (this->GetCalibrationError() == CQTXError::CALIBRATOR_NOTINIT) return false;
    if (this->m_current.m_dSampleInterval != 0.0) return true;
    this->SetCalibrationError(CQTXError::CALIBRATOR_PARAMETER);
    return false;
  }

  template <class Index>
  ERRORCODES ToRaw(const std::vector<Index>& index, std::vector<double>& raw) const {
    ConvertEach(index, raw, [grid = Grid(), offset = double(this->GetIndexOffset())](Index value) {
      return grid.Raw(offset + value);
    });
    return CQTXError::QTX_OK;
  }
  template <class Index, class Convert>
  ERRORCODES FromRaw(const std::vector<double>& raw, std::vector<Index>& index,
                     Convert convert) const {
    if (!IsGridUsable()) return this->GetCalibrationError();
    ConvertEach(raw, index, convert);
    return CQTXError::QTX_OK;
  }
};

}  // namespace ZELM::QTX::internal
