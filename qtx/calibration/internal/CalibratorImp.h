#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "qtx/calibration/CalibrateData.h"
#include "qtx/calibration/CalibrationConstants.h"
#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/IRefCalibKey.h"
#include "qtx/calibration/internal/KWBCorrection.h"
#include "qtx/calibration/internal/ReferenceKey.h"

namespace ZELM::QTX {

namespace internal {

// out[i] = convert(in[i]); both may be the same vector.
template <class In, class Out, class Convert>
void ConvertEach(const std::vector<In>& in, std::vector<Out>& out, Convert convert) {
  out.resize(in.size());
  std::transform(in.begin(), in.end(), out.begin(), convert);
}

}  // namespace internal

// Base of the strategies behind CCalibrator. Each calibration type has one; it holds the current
// and the saved constants of its type, converts with the current ones, and fits them to reference
// masses. What all types share is here: error state, index offset, KWB correction and the
// statistics of mass errors. Most types derive by way of CalibrationType, which has the handling of
// constants.
//
// The masses that a strategy takes and gives are precise masses: its own formulas work on
// PreciseMassToMass() of them.
//
// Operations that take a calibrator receive the one that owns the strategy.
class CCalibratorImp : public IRefCalibKey {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  // A new object of the same class and contents, owned by the caller.
  virtual CCalibratorImp* Clone() const = 0;

  // Only types with reference blobs have a key.
  bool IsValid() const override { return false; }
  unsigned char GetPolarity() const override;
  unsigned char GetAcquisitionMode() const override;
  unsigned char GetScanMode() const override;
  unsigned char GetMSMSLevel() const override;

  // Conversions. A value that cannot be converted leaves its code in the error state and gives 0.
  // The vector forms size their output, which may be the input vector itself.
  virtual double IndexToRaw(int index) const = 0;
  virtual ERRORCODES IndexToRaw(const std::vector<int>& index, std::vector<double>& raw) const = 0;
  virtual double DIndexToRaw(double index) const = 0;
  virtual ERRORCODES DIndexToRaw(const std::vector<double>& index,
                                 std::vector<double>& raw) const = 0;
  virtual int RawToIndex(double raw) const = 0;
  virtual ERRORCODES RawToIndex(const std::vector<double>& raw, std::vector<int>& index) const = 0;
  virtual double RawToDIndex(double raw) const = 0;
  virtual ERRORCODES RawToDIndex(const std::vector<double>& raw,
                                 std::vector<double>& index) const = 0;
  virtual double RawToMass(double raw) const = 0;
  virtual ERRORCODES RawToMass(const std::vector<double>& raw, std::vector<double>& mass) const = 0;
  virtual double MassToRaw(double mass) const = 0;
  virtual ERRORCODES MassToRaw(const std::vector<double>& mass, std::vector<double>& raw) const = 0;

  // What the single-value RawToIndex() gives for every element. The vector RawToIndex() of some
  // types rounds differently where an index offset is set.
  virtual void RawToIndexEach(const std::vector<double>& raw, std::vector<int>& index) const = 0;

  // Apparent masses differ from masses only for fragment spectra recorded in segments.
  virtual double AppMassToMass(double mass) const { return mass; }
  virtual ERRORCODES AppMassToMass(std::vector<double>&) const { return CQTXError::QTX_OK; }
  virtual double MassToAppMass(double mass) const { return mass; }
  virtual ERRORCODES MassToAppMass(std::vector<double>&) const { return CQTXError::QTX_OK; }

  // Fits the constants to reference masses. False leaves the reason in the error state. Types
  // without calibration modes or weights ignore them.
  virtual bool Calibrate(const CCalibrator& calibrator, const std::vector<double>& raw,
                         const std::vector<double>& mass) = 0;
  virtual bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                         const std::vector<double>& raw, const std::vector<double>& mass);
  virtual bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                         const std::vector<double>& raw, const std::vector<double>& mass,
                         const std::vector<double>& weights);
  virtual bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                         std::vector<CBaseCalibrateData*>& data);
  // The same for the reference masses of one more spectrum: constants that the mode does not fit
  // stay as they are.
  virtual bool Refit(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                     const std::vector<double>& raw, const std::vector<double>& mass) {
    return Calibrate(calibrator, mode, raw, mass);
  }
  bool Calibrate(const CCalibrator& calibrator, const std::vector<int>& index,
                 const std::vector<double>& mass);
  bool CalibrateDIndex(const CCalibrator& calibrator, const std::vector<double>& index,
                       const std::vector<double>& mass);
  virtual ERRORCODES Recalibrate(const CCalibrator&, const std::vector<double>&,
                                 const std::vector<double>&, int) {
    return CQTXError::QTX_OK;
  }
  // Types that don't search spectra empty all that is to hold what was found. Missing offsets
  // are 0.
  virtual ERRORCODES FindCalibMasses(
      const CCalibrator& calibrator, const std::vector<double>& intensities,
      std::vector<double>& expectedMasses, std::vector<double>& foundMasses,
      const std::vector<double>& offsets, std::vector<tagPeakFinderResult>& peaks,
      const std::vector<std::string>& buildingBlocks, int mode, double tolerance) const;

  // Takes over the calibration of a reference of the same type, but not its data axis.
  virtual ERRORCODES AdaptToReference(CCalibrator& calibrator, const CCalibrator& reference,
                                      CCalibrator::ENUM_ADAPT_MODE mode) = 0;

  // The current constants. The type refuses constants of another class with std::bad_cast, and
  // leaves a target of another class as it is.
  virtual void SetCalibConstants(const CCalibrationConstants& constants) = 0;
  virtual CCalibrationConstants* GetCalibConstants() const = 0;  // a copy, owned by the caller
  virtual void GetCalibConstants(CCalibrationConstants* target) const = 0;
  virtual const CCalibrationConstants* GetCalibConstantsRef() const = 0;
  virtual ERRORCODES CheckCalibData() const = 0;  // also judges a KWB correction in use
  virtual void SetMainCalibConstants(double a, double b, double c, int mode) = 0;
  virtual void GetMainCalibConstants(double& a, double& b, double& c, int& mode) const = 0;

  // The saved constants: the calibration with which earlier results were computed.
  virtual void GetSavedCalibConstants(CCalibrationConstants* target) const = 0;
  virtual void SaveCalibConstants() = 0;
  virtual void RestoreCalibConstants() = 0;
  virtual void SwitchCalibConstants() = 0;

  virtual ERRORCODES Set_DeCALConstant(double);
  virtual ERRORCODES Get_DeCALConstant(double&) const;
  virtual ERRORCODES Get_DeCALConstantRange(double& low, double& high) const;
  virtual ERRORCODES Set_DistCALConstant(double);
  virtual ERRORCODES Get_DistCALConstant(double&) const;
  virtual ERRORCODES Get_DistCALConstantRange(double& low, double& high) const;

  // The constants as hosts of one instrument kind keep them; other types throw.
  virtual void SerializeToLinearConstants(double& massAtZero, double& massPerRaw) const;
  virtual void SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                                       double& c2) const;
  virtual void SerializeToPsdVoltages(double& reflector, double& segment) const;

  // The current constants and the KWB correction as a blob. A reference blob also holds the
  // acquisition conditions that the calibration was made for; types without them throw.
  using Blob = std::vector<unsigned char>;
  void Serialize(Blob& blob) const;
  void Serialize(Blob& blob, const internal::ReferenceKey& key) const;
  // A new strategy from either blob; null for the blob of no calibration. What cannot be read
  // throws a CQTXBaseException.
  static std::unique_ptr<CCalibratorImp> CreateFromBlob(const Blob& blob);

  void SetCalibrationError(ERRORCODES error) const { m_error = error; }
  virtual ERRORCODES GetCalibrationError() const { return m_error; }
  // Whether constants or a calibration were ever applied.
  bool GetCalibrationStatus() const { return m_isCalibrated; }

  // The data point that index 0 stands for.
  virtual void SetIndexOffset(int offset) { m_indexOffset = offset; }
  int GetIndexOffset() const { return m_indexOffset; }
  // Lets the data axis start at a raw value.
  virtual void ApplyRawBounds(double low, double high) = 0;
  // Whether the masses of the indices first to last increase strictly.
  bool CheckIndexRange(unsigned int first, unsigned int last, const CCalibrator& calibrator) const;

  void SetKWBData(const CKWBData& data);
  const CKWBData& GetKWBData() const { return m_correction.Data(); }
  void SetKWBUse(bool use);
  bool KWB_IsSet() const { return m_correction.IsSet(); }
  double PreciseMassToMass(double mass) const { return m_correction.PreciseMassToMass(mass); }
  void PreciseMassToMass(std::vector<double>& masses) const;
  double MassToPreciseMass(double mass) const { return m_correction.MassToPreciseMass(mass); }
  void MassToPreciseMass(std::vector<double>& masses) const;

  // Errors against reference masses, in ppm; 0 where a reference mass is not positive.
  double CalcErrorInPPM(double raw, double reference) const;
  double CalcErrorInPPM(int index, double reference) const;
  void CalcErrorInPPM(const std::vector<double>& raw, const std::vector<double>& reference,
                      std::vector<double>& errors) const;
  void CalcErrorInPPM(const std::vector<int>& index, const std::vector<double>& reference,
                      std::vector<double>& errors) const;
  virtual void CalcErrorInPPM(const CCalibrator& calibrator,
                              std::vector<CBaseCalibrateData*>& data) const;

  // Their root mean square with n - 1 degrees of freedom, in mass units and in ppm. The last form
  // takes `fitted` degrees off and the bias of few points out; -1 when there are too few.
  double CalcStdDev(const std::vector<double>& raw, const std::vector<double>& reference) const;
  double CalcStdDevInPPM(const std::vector<double>& raw,
                         const std::vector<double>& reference) const;
  double CalcStdDevInPPMMod(const std::vector<double>& raw, const std::vector<double>& reference,
                            unsigned int fitted) const;

 protected:
  CCalibratorImp() = default;
  CCalibratorImp(const CCalibratorImp&) = default;
  CCalibratorImp& operator=(const CCalibratorImp&) = default;

  // Two calibration modes travel with a stored calibration: that of the constants and, for types
  // built around another, that of the inner constants.
  virtual void SetBaseCalibMode(int mode) = 0;
  virtual int GetBaseCalibMode() const = 0;
  virtual void SetCalibMode(int) {}
  virtual int GetCalibMode() const { return 0; }

  // What a type adds to the frame of a blob: the record of its current constants, and, behind the
  // frame, values that older readers skip. Reference blobs have a record of their own.
  virtual void DoSerialize(Blob& blob) const = 0;
  virtual void DoDeserialize(internal::LittleEndianReader& record) = 0;
  virtual void DoSerializeExtension(Blob&) const {}
  virtual void DoDeserializeExtension(internal::LittleEndianReader&) {}
  virtual void DoSerializeAsRefBlob(Blob& blob, const internal::ReferenceKey& key) const;
  virtual void DoDeserializeRef(internal::LittleEndianReader& record);
  virtual void DoSerializeRefExtension(Blob&) const {}
  virtual void DoDeserializeRefExtension(internal::LittleEndianReader&) {}

  // Why masses cannot be converted: there are no constants yet, or no mass follows from those there
  // are. QTX_OK when nothing is in the way.
  ERRORCODES Obstacle(bool isLawUsable) const {
    if (!m_isCalibrated) return CQTXError::CALIBRATOR_NOTINIT;
    return isLawUsable ? CQTXError::QTX_OK : CQTXError::CALIBRATOR_PARAMETER;
  }

  // Records why a conversion is refused, and gives the value that it returns then.
  double Refuse(ERRORCODES error) const {
    m_error = error;
    return 0.0;
  }

  // Converts every element, unless an error stands in the way: that is recorded and returned, and
  // leaves zeros.
  template <class In, class Out, class Convert>
  ERRORCODES ConvertUnless(ERRORCODES obstacle, const std::vector<In>& in, std::vector<Out>& out,
                           Convert convert) const {
    if (obstacle == CQTXError::QTX_OK) {
      internal::ConvertEach(in, out, convert);
    } else {
      out.assign(in.size(), Out(Refuse(obstacle)));
    }
    return obstacle;
  }

  // The masses that the formulas of a type work on: the given ones, or the buffer with their
  // corrected values when the KWB correction is on.
  const std::vector<double>& WithoutCorrection(const std::vector<double>& masses,
                                               std::vector<double>& buffer) const;

  // Whether a fit has anything to work on. Records CALIBRATOR_ARRAYSIZE when the raw values do not
  // have one reference mass each.
  bool HasReferencePairs(const std::vector<double>& raw, const std::vector<double>& mass) const {
    if (raw.size() != mass.size()) m_error = CQTXError::CALIBRATOR_ARRAYSIZE;
    return raw.size() == mass.size() && !raw.empty();
  }

  void SetCalibrated(bool isCalibrated) {
    m_isCalibrated = isCalibrated;
    m_hasHadConstants |= isCalibrated;
  }

  // Whether a type has a base calibration mode; others are recorded as CALIBRATOR_CALIBMODE. The
  // one that the constants came with may always be written back.
  bool HasBaseMode(int mode, int currentMode, int highest) const {
    const bool exists = mode == currentMode || (0 <= mode && mode <= highest);
    if (!exists) m_error = CQTXError::CALIBRATOR_CALIBMODE;
    return exists;
  }

 private:
  void RecheckCorrection();
  void AppendCorrectionAndModes(Blob& blob) const;
  void ReadExtension(internal::LittleEndianReader& reader, bool isReference);

  internal::KWBCorrection m_correction;
  mutable ERRORCODES m_error = CQTXError::CALIBRATOR_NOTINIT;
  bool m_isCalibrated = false;
  bool m_hasHadConstants = false;
  int m_indexOffset = 0;
};

}  // namespace ZELM::QTX
