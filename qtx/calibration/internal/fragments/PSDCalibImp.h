#pragma once

#include "qtx/calibration/PSDCalibrationConstants.h"
#include "qtx/calibration/internal/fragments/FragmentType.h"
#include "qtx/numerics/functions/internal/PolynomialElements.h"

namespace ZELM::QTX {

// The calibration of a segment of a post-source-decay spectrum. The inner strategy gives apparent
// masses, and a polynomial in their root the masses of the fragments. Outside the range in which it
// holds, the polynomial goes on in straight lines.
class CPSDCalibImp : public internal::FragmentType<CPSDCalibImp, CPSDCalibrationConstants> {
 public:
  double RawToMass(double raw) const override;
  ERRORCODES RawToMass(const Vector& raw, Vector& mass) const override;
  double MassToRaw(double mass) const override;
  ERRORCODES MassToRaw(const Vector& mass, Vector& raw) const override;

  double AppMassToMass(double apparentMass) const override;
  ERRORCODES AppMassToMass(Vector& masses) const override;
  double MassToAppMass(double mass) const override;
  ERRORCODES MassToAppMass(Vector& masses) const override;
  // The apparent mass of a mass, searched from `start`. A mass outside the segment gives the nearer
  // end of it.
  double FindAppMass(double mass, double start) const;

  using CCalibratorImp::Calibrate;
  bool Calibrate(const CCalibrator&, const Vector&, const Vector&) override {
    SetCalibrationError(CQTXError::CALIBRATOR_NOTINIT);
    return false;
  }

  // Also asks for usable TOF constants, and for masses that rise throughout the segment.
  ERRORCODES CheckCalibData() const override;
  void SerializeToPsdVoltages(double& reflector, double& segment) const override {
    reflector = m_current.m_dReflectorVoltage;
    segment = m_current.m_dSegmentVoltage;
  }

 protected:
  void ApplyConstants() override;
  void DoSerialize(Blob& blob) const override;
  void DoDeserialize(internal::LittleEndianReader& record) override;

 private:
  // Of apparent masses.
  struct Range {
    double low = 0.0;
    double high = 100000.0;
  };

  double Slope(double apparentMass) const;
  bool Rises(Range range) const;
  bool CheckMonotonicRange(double middle, Range range) const;
  Range RangeAroundParent() const;

  internal::Polynomial m_polynomial{Vector()};
  Range m_polynomialRange;
  Range m_searchRange;
  double m_slopeBelow = 1.0;
  double m_slopeAbove = 1.0;
};

}  // namespace ZELM::QTX
