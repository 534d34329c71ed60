#pragma once

#include <vector>

#include "qtx/calibration/Vaul2CalibrationConstants.h"
#include "qtx/calibration/internal/fragments/FragmentType.h"
#include "qtx/calibration/internal/fragments/PowerSeries.h"

namespace ZELM::QTX {

// The calibration of VAUL2 fragment spectra. A flight time that has no mass in the range of the
// spectrum gives 0, and no error.
class CVaul2CalibImp : public internal::FragmentType<CVaul2CalibImp, CVaul2CalibrationConstants> {
 public:
  using Data = std::vector<CBaseCalibrateData*>;

  double RawToMass(double raw) const override;
  ERRORCODES RawToMass(const Vector& raw, Vector& mass) const override;
  double MassToRaw(double mass) const override;
  ERRORCODES MassToRaw(const Vector& mass, Vector& raw) const override;

  // CALIB_DEFAULT fits all calibration data to CVaul2CalibrateData; false when none of them has
  // usable fragments. Other modes take the pairs of all data together.
  using CCalibratorImp::Calibrate;
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 Data& data) override;
  // Plain pairs name no parent: of all modes, only CALIB_PEPTIDE_FRAGMENTS can work with them.
  bool Calibrate(const CCalibrator&, const Vector&, const Vector&) override { return false; }
  bool Calibrate(const CCalibrator&, CCalibrator::ENUM_CALIB_MODE mode, const Vector& raw,
                 const Vector&) override {
    return mode == CCalibrator::CALIB_PEPTIDE_FRAGMENTS && CalibrateByPeptideFragments(raw);
  }
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const Vector& raw, const Vector& mass, const Vector&) override {
    return Calibrate(calibrator, mode, raw, mass);
  }
  // One pair moves the time correction. Several, the parent last, refit the constant and the
  // quadratic term, and leave this polynomial as the only local one.
  ERRORCODES Recalibrate(const CCalibrator& calibrator, const Vector& reference,
                         const Vector& measured, int) override;

  // Of each set of fragments for its own parent.
  using CCalibratorImp::CalcErrorInPPM;
  void CalcErrorInPPM(const CCalibrator& calibrator, Data& data) const override;
  // Mode 1 takes the nearest pattern within the tolerance, any other the most prominent. Its source
  // is qtx/kirn/Calibrator_FragmentMasses.cpp.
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
  void Widen(double time) const;
  void ResetSearchInterval();

  // The body is in recalibration/, which knows where the masses of peptides lie.
  bool CalibrateByPeptideFragments(const Vector& times);
  void FileAmongLocalPolynomials();

  CFunction m_timeOfRoot;     // less the time correction, over the root of the corrected mass
  CFunction m_correctedMass;  // over the mass
  mutable internal::SearchInterval m_roots;
  double m_globalSearchWidth = 0.0;  // how far a mass may lie from its corrected one
};

}  // namespace ZELM::QTX
