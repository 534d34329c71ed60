#pragma once

#include <vector>

#include "qtx/calibration/HalvornCalibrationConstants.h"
#include "qtx/calibration/internal/CalibrationType.h"

namespace ZELM::QTX {

// The scan of an ion trap: the mass is a parabola over the raw value, and nearly a line.
class CHalvornCalibImp
    : public internal::CalibrationType<CHalvornCalibImp, CHalvornCalibrationConstants> {
 public:
  using Vector = std::vector<double>;

  double IndexToRaw(int index) const override { return DIndexToRaw(index); }
  double DIndexToRaw(double index) const override;
  int RawToIndex(double raw) const override;
  double RawToDIndex(double raw) const override;
  ERRORCODES IndexToRaw(const std::vector<int>& index, Vector& raw) const override;
  ERRORCODES DIndexToRaw(const Vector& index, Vector& raw) const override;
  ERRORCODES RawToIndex(const Vector& raw, std::vector<int>& index) const override;
  void RawToIndexEach(const Vector& raw, std::vector<int>& index) const override;
  ERRORCODES RawToDIndex(const Vector& raw, Vector& index) const override;

  // A single raw value that is refused for its constants gives -1.
  double RawToMass(double raw) const override;
  ERRORCODES RawToMass(const Vector& raw, Vector& mass) const override;
  double MassToRaw(double mass) const override;
  ERRORCODES MassToRaw(const Vector& mass, Vector& raw) const override;

  // Takes two pairs at least.
  using CalibrationType::Calibrate;
  bool Calibrate(const CCalibrator& calibrator, const Vector& raw, const Vector& mass) override;

  // The modes for few masses or a narrow range give a line, and keep the quadratic term.
  bool Refit(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode, const Vector& raw,
             const Vector& mass) override;

  void ApplyRawBounds(double low, double high) override;
  void SetMainCalibConstants(double c0, double c1, double c2, int mode) override;
  void GetMainCalibConstants(double& c0, double& c1, double& c2, int& mode) const override;

 protected:
  void DoSerialize(Blob& blob) const override { m_current.AppendFields(blob); }
  void DoDeserialize(internal::LittleEndianReader& record) override {
    m_current.ReadFields(record);
  }

 private:
  bool FitLine(const Vector& raw, const Vector& masses, double quadraticTerm);
  bool HasAxis() const { return GetCalibrationError() != CQTXError::CALIBRATOR_NOTINIT; }
};

}  // namespace ZELM::QTX
