/*
 * Declares the linear strategy and defines its index conversions, which add or subtract the index
 * offset and do not involve the line. Raw values are therefore counted in data points, shifted by
 * that offset. The mass conversions, the fit and the access to the constants work on m_current,
 * which the base template holds.
 */
#pragma once

#include <vector>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/internal/CalibrationType.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

// A straight line from raw value to mass; the raw value of a data point is its index.
class CLinearCalibImp
    : public internal::CalibrationType<CLinearCalibImp, CLinearCalibrationConstants> {
 public:
  using CalibrationType::RawToDIndex;
  using CalibrationType::RawToIndex;
  double IndexToRaw(int index) const override { return DIndexToRaw(index); }
  double DIndexToRaw(double index) const override { return index + GetIndexOffset(); }
  // Rounds to the nearest point after taking off the offset: with an offset of 5, 5.4 gives 0 and
  // 5.5 gives 1.
  int RawToIndex(double raw) const override { return internal::RoundedIndex(RawToDIndex(raw)); }
  double RawToDIndex(double raw) const override { return raw - GetIndexOffset(); }
  ERRORCODES IndexToRaw(const std::vector<int>& index, std::vector<double>& raw) const override;
  ERRORCODES DIndexToRaw(const std::vector<double>& index, std::vector<double>& raw) const override;

  double RawToMass(double raw) const override;
  ERRORCODES RawToMass(const std::vector<double>& raw, std::vector<double>& mass) const override;
  double MassToRaw(double mass) const override;
  ERRORCODES MassToRaw(const std::vector<double>& mass, std::vector<double>& raw) const override;

  using CalibrationType::Calibrate;
  // One pair fixes the slope and keeps massAtZero, two pairs determine the line, and more are
  // fitted by regression.
  bool Calibrate(const CCalibrator& calibrator, const std::vector<double>& raw,
                 const std::vector<double>& mass) override;

  // The line starts at the data point of the lower bound.
  void ApplyRawBounds(double low, double high) override;
  // The unnamed third constant is ignored; the getter reports 0 for it.
  void SetMainCalibConstants(double massAtZero, double massPerRaw, double, int mode) override;
  void GetMainCalibConstants(double& massAtZero, double& massPerRaw, double& unused,
                             int& mode) const override;
  void SerializeToLinearConstants(double& massAtZero, double& massPerRaw) const override;

 protected:
  // Writing and reading are both left to the constants, so AppendFields() and ReadFields() must
  // agree on the field order.
  void DoSerialize(Blob& blob) const override { m_current.AppendFields(blob); }
  void DoDeserialize(internal::LittleEndianReader& record) override {
    m_current.ReadFields(record);
  }
};

}  // namespace ZELM::QTX
