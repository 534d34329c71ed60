#pragma once

#include "qtx/calibration/VAULCalibrationConstants.h"
#include "qtx/calibration/internal/fragments/FragmentType.h"
#include "qtx/calibration/internal/fragments/PowerSeries.h"

namespace ZELM::QTX {

// The calibration of VAUL fragment spectra. A mass that has no flight time in the range of the
// spectrum gives 0, and no error.
class CVAULCalibImp : public internal::FragmentType<CVAULCalibImp, CVAULCalibrationConstants> {
 public:
  double RawToMass(double raw) const override;
  ERRORCODES RawToMass(const Vector& raw, Vector& mass) const override;
  double MassToRaw(double mass) const override;
  ERRORCODES MassToRaw(const Vector& mass, Vector& raw) const override;

  // Fits the seven calibration coefficients to six pairs or more; those that the pairs do not
  // determine are 0.
  using CCalibratorImp::Calibrate;
  bool Calibrate(const CCalibrator& calibrator, const Vector& raw, const Vector& mass) override;
  // Moves the time correction so that the first measured mass becomes the first reference mass.
  ERRORCODES Recalibrate(const CCalibrator& calibrator, const Vector& reference,
                         const Vector& measured, int) override;
  // Takes the most prominent pattern within the tolerance, whatever the mode. Its source is
  // qtx/kirn/Calibrator_FragmentMasses.cpp.
  ERRORCODES FindCalibMasses(const CCalibrator& calibrator, const Vector& intensities,
                             Vector& expectedMasses, Vector& foundMasses, const Vector& offsets,
                             std::vector<tagPeakFinderResult>& peaks,
                             const std::vector<std::string>& buildingBlocks, int mode,
                             double tolerance) const override;

 protected:
  void ApplyConstants() override;
  void DoSerialize(Blob& blob) const override;
  void DoDeserialize(internal::LittleEndianReader& record) override;

 private:
  void ResetInverseRange();
  void ExtendInverseRange(double mass) const;

  CFunction m_massOfTime;  // of the corrected flight time
  mutable internal::SearchInterval m_times;
};

}  // namespace ZELM::QTX
