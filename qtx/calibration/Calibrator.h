#pragma once

#include <limits>
#include <string>
#include <type_traits>
#include <vector>

#include "qtx/calibration/CalibrateData.h"
#include "qtx/calibration/CalibrationConstants.h"
#include "qtx/calibration/ICalibSerialization.h"
#include "qtx/calibration/ICalibTransformation.h"
#include "qtx/calibration/KWBData.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/ClonePtr.h"

namespace ZELM::QTX {

class CCalibratorImp;
class CResult;
struct tagKirnFinderResult;
struct tagPeakFinderResult;

// Turns the indices of a spectrum into masses and back, for every kind of instrument:
//
//   #include "qtx/calibration/TOFCalibrationConstants.h"
//
//   CTOFCalibrationConstants constants;  // from the instrument; for text files of time-of-flight
//   constants.m_dSampleInterval = 0.01;  // spectra, an interval and all their masses will do:
//   CCalibrator calibrator(constants);
//   calibrator.CalibrateDIndex(indices, masses);
//   const double mass = calibrator.IndexToMass(12345);
//
// Indices count the data points from 0, masses are m/z, and raw values are what the instrument
// measures: flight times or frequencies.
//
// The axes of linear and SELDI instruments often have an offset that CTOFCalibrationConstants lack:
// insulin may be 8 off, although the fit succeeds. CTOF2CalibrationConstants fit them, if
// CalibrateDIndex gets only the points above m/z 100.
//
// Masses at even distances take CLinearCalibrationConstants(first mass, distance).
//
// A calibrator is a value: copies are independent. It holds the calibration of one type, current
// and saved constants, and can fit the current ones to reference masses. Results that were computed
// with the saved constants are brought up to date by the Recalibrate members.
//
// Every call leaves its outcome in the error state: QTX_OK, or the reason why it, and most calls
// after it, refused to work; what they return then means nothing. CALIBRATOR_NOTINIT says that
// there are no constants yet; only constants or a calibration end it. Every other error is ended by
// ClearCalibrationError(). What a strategy throws reaches the caller.
//
// A calibrator belongs to one thread at a time, a const one as well: the error state always
// changes.
class CCalibrator : public ICalibSerialization,
                    public ICalibSerializationCompatibility,
                    public IRefCalibSerialization,
                    public ICalibTransformation {
 public:
  // What a calibration adjusts. Modes without a remark on the type are those of time-of-flight
  // spectra; ICR, ion-trap, linear and VAUL calibrations answer them with the one fit they have.
  enum ENUM_CALIB_MODE : int {
    CALIB_DEFAULT = 0,  // one mass fits the factor, two the offset too, three the quadratic term
    CALIB_OFFSET = 1,   // the time offset
    CALIB_SCALE = 2,    // the mass factor
    CALIB_LINEAR = 3,   // both. TOF keeps the quadratic term; TOF2 drops it and the cubic one
    CALIB_ROBUST = 4,   // as CALIB_QUADRATIC_ELSE_SCALE; from ten masses on, outliers are left out
    // Three reference masses fit the offset, the factor and the quadratic term. Fewer fit less, and
    // the quadratic term is then treated as by CALIB_LINEAR:
    CALIB_QUADRATIC_ELSE_OFFSET = 5,  // two the offset and the factor, one the offset
    CALIB_QUADRATIC_ELSE_SCALE = 6,   // two the offset and the factor, one the factor
    CALIB_QUADRATIC_KEEP_OFFSET = 7,  // two the factor and the quadratic term, one the factor
    // ICR: one factor for all masses, or one shift for all frequencies.
    CALIB_COMMON_SCALE = 8,
    CALIB_COMMON_SHIFT = 9,
    // VAUL2: by the flight times of a peptide's own fragments, the parent last; takes no masses.
    CALIB_PEPTIDE_FRAGMENTS = 10,
    CALIB_STRICTLY_LINEAR = 11,  // drops the quadratic term
    CALIB_SHIFT_RAW = 12,        // by the mean deviation
    CALIB_SCALE_RAW = 13,        // by the ratio of the means
    // TOF2, whose law also has a cubic term and an offset of all masses. With too few reference
    // masses the modes fall back on simpler ones. Those from 15 to 18 use weights.
    CALIB_ALL_THAT_FITS = 14,  // as CALIB_DEFAULT: all constants that the masses determine
    CALIB_QUADRATIC_AND_MASS_OFFSET = 15,
    CALIB_CUBIC_AND_MASS_OFFSET = 16,
    CALIB_CUBIC = 17,
    CALIB_MASS_OFFSET = 18,
    // These drop the mass offset and the cubic term.
    CALIB_DEFAULT_WITHOUT_MASS_OFFSET = 19,
    CALIB_LINEAR_WITHOUT_MASS_OFFSET = 20,
    CALIB_QUADRATIC_WITHOUT_MASS_OFFSET = 21,
  };
  // What a temperature-compensated calibrator takes from a reference. Other types always take the
  // constants and the KWB correction.
  enum ENUM_ADAPT_MODE : int {
    ADAPT_KWB_CORRECTION = 0,
    ADAPT_TO_TEMPERATURE = 1,  // the constants as well, brought to its own temperatures
  };

  // A calibrator without constants, of a type of CCalibrationConstants::E_CALIB_CLASSES.
  CCalibrator() : CCalibrator(CCalibrationConstants::NO_CALIBRATION) {}
  explicit CCalibrator(int strategyID);
  explicit CCalibrator(const CCalibrationConstants& constants);
  CCalibrator(const CCalibrator& other);
  CCalibrator& operator=(const CCalibrator& other);
  ~CCalibrator() override;
  // Whoever keeps a copy of a calibrator keeps a plain CCalibrator, also of a derived class.
  static constexpr bool kCopiedAsValue = true;
  // Frees a calibrator that the library made; null is allowed.
  static void Delete(CCalibrator* calibrator) { delete calibrator; }

  ERRORCODES GetCalibrationError() const;
  void SetCalibrationError(ERRORCODES error) const;
  void ClearCalibrationError() const { SetCalibrationError(CQTXError::QTX_OK); }
  // Whether constants or a calibration were ever applied.
  bool GetCalibrationStatus() const;

  // Conversions, as ICalibTransformation describes them.
  ERRORCODES IndexToRaw(const std::vector<int>& index, std::vector<double>& raw) const override;
  double IndexToRaw(int index) const override;
  ERRORCODES DIndexToRaw(const std::vector<double>& index, std::vector<double>& raw) const override;
  double DIndexToRaw(double index) const override;
  ERRORCODES MassToRaw(const std::vector<double>& mass, std::vector<double>& raw) const override;
  double MassToRaw(double mass) const override;
  ERRORCODES RawToIndex(const std::vector<double>& raw, std::vector<int>& index) const override;
  int RawToIndex(double raw) const override;
  ERRORCODES RawToDIndex(const std::vector<double>& raw, std::vector<double>& index) const override;
  double RawToDIndex(double raw) const override;
  ERRORCODES RawToMass(const std::vector<double>& raw, std::vector<double>& mass) const override;
  double RawToMass(double raw) const override;

  ERRORCODES MassToIndex(const std::vector<double>& mass, std::vector<int>& index) const override;
  int MassToIndex(double mass) const override;
  ERRORCODES IndexToMass(int first, int last, std::vector<double>& mass) const override;
  ERRORCODES IndexToMass(const std::vector<int>& index, std::vector<double>& mass) const override;
  double IndexToMass(int index) const override;
  ERRORCODES MassToDIndex(const std::vector<double>& mass,
                          std::vector<double>& index) const override;
  double MassToDIndex(double mass) const override;
  ERRORCODES DIndexToMass(const std::vector<double>& index,
                          std::vector<double>& mass) const override;
  double DIndexToMass(double index) const override;

  ERRORCODES IndexWidthToMass(double mass, double indexWidth, double& massWidth) const override;
  ERRORCODES MassWidthToIndex(double mass, double massWidth, double& indexWidth) const override;

  // Every index that a conversion gives is kept within these limits. A negative limit is none.
  void SetIndexLimits(int min, int max);
  bool GetIndexLimits(int& min, int& max) const;
  // The data point of the acquisition that index 0 stands for, where a spectrum is only a part.
  void SetIndexOffset(int offset);
  int GetIndexOffset() const;
  // Whether the masses of the indices first to last increase strictly.
  bool CheckIndexRange(const unsigned int& first, const unsigned int& last) const;
  // Lets the data axis start at a raw value.
  void ApplyRawBounds(double low, double high);

  // Fits the constants to reference masses, one for each raw value or index. True when the new
  // constants are usable. To correct a calibration by one or two masses, take
  // CALIB_QUADRATIC_ELSE_SCALE: without a mode, and by CALIB_DEFAULT, the quadratic term is lost.
  // The forms with a number at the end first make it the base calibration mode. A failure leaves no
  // calibration or, in the forms with an ENUM_CALIB_MODE, constants that the fit may have changed;
  // the error state may still be QTX_OK then. To go on with those from before, keep a copy.
  bool Calibrate(const std::vector<double>& raw, const std::vector<double>& mass);
  bool Calibrate(const std::vector<int>& index, const std::vector<double>& mass);
  bool CalibrateDIndex(const std::vector<double>& index, const std::vector<double>& mass);
  bool Calibrate(const std::vector<double>& raw, const std::vector<double>& mass, int baseMode);
  bool Calibrate(const std::vector<int>& index, const std::vector<double>& mass, int baseMode);
  bool CalibrateDIndex(const std::vector<double>& index, const std::vector<double>& mass,
                       int baseMode);
  bool Calibrate(ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                 const std::vector<double>& mass);
  bool Calibrate(ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                 const std::vector<double>& mass, const std::vector<double>& weights);
  // Also gives the mass errors that remain, and their standard deviation.
  bool Calibrate(ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                 const std::vector<double>& mass, std::vector<double>& errorsPPM,
                 double& stdDevPPM);
  bool Calibrate(ENUM_CALIB_MODE mode, std::vector<CBaseCalibrateData*>& data);
  unsigned int MinimalNumberOfPointsForCalibMode(ENUM_CALIB_MODE mode) const;

  // Errors against reference masses; a calibrator that cannot tell gives kUnknownError.
  static constexpr double kUnknownError = 0x1p1023;
  double CalcErrorInPPM(double raw, double refMass) const;
  double CalcErrorInPPM(int index, double refMass) const;
  ERRORCODES CalcErrorInPPM(std::vector<CBaseCalibrateData*>& data) const;
  ERRORCODES CalcErrorInPPM(const std::vector<double>& raw, const std::vector<double>& refMass,
                            std::vector<double>& errorsPPM) const;
  ERRORCODES CalcErrorInPPM(const std::vector<int>& index, const std::vector<double>& refMass,
                            std::vector<double>& errorsPPM) const;
  double CalcStdDev(const std::vector<double>& raw, const std::vector<double>& refMass) const;
  double CalcStdDevInPPM(const std::vector<double>& raw, const std::vector<double>& refMass) const;
  // Takes the number of fitted constants into account; -1 when there are too few points.
  double CalcStdDevInPPMMod(const std::vector<double>& raw, const std::vector<double>& refMass,
                            unsigned int fitted) const;
  // The probability that a normal deviation stays within +-delta.
  double Score(double sigma, double delta) const;

  // The current constants. Constants of another type replace the calibration.
  void SetCalibConstants(const CCalibrationConstants& constants);
  CCalibrationConstants* GetCalibConstants() const;  // a copy, owned by the caller, or null
  void GetCalibConstants(CCalibrationConstants* target) const;  // of the same type, else untouched
  // The three constants that a calibration adjusts, and the base calibration mode (m_nCalibMode),
  // as the class of the constants explains them.
  void SetMainCalibConstants(double a, double b, double c, int baseMode);
  void SetMainCalibConstants(double a, double b, double c);
  void GetMainCalibConstants(double& a, double& b, double& c, int& baseMode) const;
  void GetMainCalibConstants(double& a, double& b, double& c) const;
  void SetCalibMode(int baseMode);

  // Takes over the calibration of a reference and keeps its own data axis, and with it what else
  // belongs to the measurement: temperatures, total ion current, parent mass. A reference of
  // another type gives CALIBRATOR_TYPE_MISMATCH, except that a temperature-compensated TOF
  // calibrator follows such a TOF2 reference, and becomes one of that type.
  ERRORCODES AdaptToReference(const CCalibrator& reference, ENUM_ADAPT_MODE mode);
  // Makes the current constants and temperatures the reference state of a temperature-compensated
  // calibrator, with the temperature coefficients of the reference. CALIBRATOR_NOTINIT when that
  // has none. Writes the types of both to the standard output.
  ERRORCODES PromoteToReference(const CCalibrator& reference);

  // The saved constants.
  void SaveCalibConstants();
  void RestoreCalibConstants();
  void SwitchCalibConstants();  // exchanges current and saved ones
  void GetSavedCalibConstants(CCalibrationConstants* target) const;

  // Bring what was computed with the saved constants up to the current ones. A width belongs to the
  // mass before its recalibration; an area grows like the mass span of its peak.
  ERRORCODES RecalibrateMass(double& mass);
  ERRORCODES RecalibrateMasses(std::vector<double>& masses);
  ERRORCODES RecalibrateMassWidth(double mass, double& width);
  ERRORCODES RecalibrateMassWidths(const std::vector<double>& masses, std::vector<double>& widths);
  ERRORCODES RecalibrateArea(double startDIndex, double endDIndex, double& area);
  ERRORCODES RecalibrateAreas(const std::vector<double>& startDIndex,
                              const std::vector<double>& endDIndex, std::vector<double>& areas);
  // The mass, width and area of a peak, or of all peaks of a list; what is not known stays unknown.
  // A peak or list without masses gives CALIBRATOR_EMPTYTAG, other results stay as they are.
  ERRORCODES RecalibrateResultTags(tagPeakFinderResult& peak);
  ERRORCODES RecalibrateResult(CResult& result);
  // The same for all masses, widths and pattern areas of an isotope pattern; the area of the plain
  // peak stays. Its source is qtx/kirn/Calibrator_KirnRecords.cpp.
  ERRORCODES RecalibrateResultTags(tagKirnFinderResult& peak);
  // Fits the calibration anew to peaks of the spectrum itself; only fragment spectra do.
  ERRORCODES Recalibrate(const std::vector<double>& mass, const std::vector<double>& intensity,
                         int mode);
  // Looks for expected masses in a spectrum that has one intensity for each data point; only VAUL
  // and VAUL2 spectra do, others find nothing. `expectedMasses` keeps only those that were found;
  // beside them are their measured masses and peaks. Each offset is taken off its expected mass.
  // The tolerance is in mass units, the building blocks are those of CKirnParameter. Of several
  // peaks within the tolerance the most intense one counts or, with mode 1 of VAUL2, the nearest.
  ERRORCODES FindCalibMasses(const std::vector<double>& intensities,
                             std::vector<double>& expectedMasses, std::vector<double>& foundMasses,
                             std::vector<tagPeakFinderResult>& peaks,
                             const std::vector<std::string>& buildingBlocks, int mode,
                             double tolerance) const;
  ERRORCODES FindCalibMasses(const std::vector<double>& intensities,
                             std::vector<double>& expectedMasses, std::vector<double>& foundMasses,
                             const std::vector<double>& offsets,
                             std::vector<tagPeakFinderResult>& peaks,
                             const std::vector<std::string>& buildingBlocks, int mode,
                             double tolerance) const;

  // The KWB correction turns the masses of the calibration into precise ones. Every conversion
  // includes it while it is in use; one that is in use and not usable is CALIBRATOR_DATAINVALID.
  void SetKWBData(const CKWBData& data);
  CKWBData* GetKWBData() const;  // a copy, owned by the caller, or null
  void SetKWBUse(bool use);
  bool GetKWBUse() const;
  bool KWB_IsSet() const;
  double PreciseMassToMass(double mass) const;
  ERRORCODES PreciseMassToMass(std::vector<double>& masses) const;
  ERRORCODES PreciseMassToMass(const std::vector<double>& in, std::vector<double>& out) const;
  double MassToPreciseMass(double mass) const;
  ERRORCODES MassToPreciseMass(std::vector<double>& masses) const;
  ERRORCODES MassToPreciseMass(const std::vector<double>& in, std::vector<double>& out) const;

  // Apparent masses differ from masses only in fragment spectra that were recorded in segments.
  double AppMassToMass(double mass) const;
  ERRORCODES AppMassToMass(std::vector<double>& masses) const;
  ERRORCODES AppMassToMass(const std::vector<double>& in, std::vector<double>& out) const;
  double MassToAppMass(double mass) const;
  ERRORCODES MassToAppMass(std::vector<double>& masses) const;
  ERRORCODES MassToAppMass(const std::vector<double>& in, std::vector<double>& out) const;

  // Constants that a user may tune by hand, on ICR instruments only: DeCAL is ML2, an offset of all
  // frequencies, DistCAL is ML1, the factor of the masses. Their ranges reach 50 Hz and 0.02 % to
  // either side of the present value.
  ERRORCODES Set_DeCALConstant(double value);
  ERRORCODES Get_DeCALConstant(double& value) const;
  ERRORCODES Get_DeCALConstantRange(double& low, double& high) const;
  ERRORCODES Set_DistCALConstant(double value);
  ERRORCODES Get_DistCALConstant(double& value) const;
  ERRORCODES Get_DistCALConstantRange(double& low, double& high) const;

  // Replaces the calibration by an empty one of another type. An unknown number leaves none.
  void SetStrategy(int strategyID);
  int GetStrategyID() const { return m_strategyID; }
  // A copy, owned by the caller; null without calibration.
  CCalibratorImp* GetStrategy() const;

  // Two calibrators are equal when they convert alike; saved constants do not matter.
  bool operator==(const CCalibrator& other) const;

  // The text form holds everything. What is no calibrator text leaves the calibrator as it is; an
  // incomplete one throws a CQTXSerializeException.
  friend std::ostream& operator<<(std::ostream& out, const CCalibrator& calibrator);
  friend std::istream& operator>>(std::istream& in, CCalibrator& calibrator);
  void Serialize(std::string& text) const override;

  // A blob holds the current constants and the KWB correction. What cannot be read throws a
  // CQTXBaseException. The caller owns the calibrator.
  void Serialize(std::vector<unsigned char>& blob) const override;
  void Serialize(std::vector<unsigned char>& blob, unsigned char polarity,
                 unsigned char acquisitionMode, unsigned char scanMode,
                 unsigned char msmsLevel) const override;
  void SerializeToTeskQuickInfo(unsigned short& type, unsigned short& flags,
                                std::vector<unsigned char>& data) const override;
  static CCalibrator* Deserialize(const std::vector<unsigned char>& blob);
  static CCalibrator* Deserialize(unsigned short type, unsigned short flags,
                                  const std::vector<unsigned char>& data);

  CalibrationTypes::Id GetCalibrationType() override { return CalibrationTypes::Id(m_strategyID); }
  void SerializeToLinearConstants(double& massAtZero, double& massPerRaw) const override;
  void SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                               double& c2) const override;
  void SerializeToPsdVoltages(double& reflector, double& segment) const override;

 private:
  // What a member asks for before it calls the strategy, and what it does about the outcome.
  enum Rules : unsigned {
    kNeedsStrategy = 1,
    kNeedsConstants = 2,
    kNeedsSuccess = 4,  // of everything before; includes kNeedsConstants
    kThrowsNotInit = 8,
    kRecordsException = 16,
    kRechecksConstants = 32,
  };
  // Runs a call by these rules (CalibratorGuard.h). A refused call gives what failure() returns, or
  // the error state, or nothing.
  template <class Call, class Failure>
  std::invoke_result_t<Call> Guarded(unsigned rules, Call call, Failure failure) const;
  template <class Call>
  std::invoke_result_t<Call> Guarded(unsigned rules, Call call) const;
  // A refused call fills the output with zeros, one for each element of the input.
  template <class From, class To, class Call>
  ERRORCODES GuardedVector(const std::vector<From>& from, std::vector<To>& to, Call call) const;

  template <class From, class To>
  using Conversion = ERRORCODES (CCalibrator::*)(const std::vector<From>&, std::vector<To>&) const;
  template <class From, class To>
  ERRORCODES ConvertThroughRaw(const std::vector<From>& from, std::vector<To>& to,
                               Conversion<From, double> toRaw,
                               Conversion<double, To> fromRaw) const;
  template <class Call>
  double ConvertMass(Call call) const;
  double IndexWidthBetween(double lowMass, double highMass) const;
  double IndexWidthWithinLimits(double mass, double massWidth) const;
  double IndexWidthFromStart(double mass, double massWidth) const;
  // Calls with the change from the saved to the current constants (CalibratorChange.h).
  template <class Call>
  ERRORCODES FromSavedConstants(Call call);
  ERRORCODES AdaptTOFToTOF2Reference(const CCalibrator& reference, ENUM_ADAPT_MODE mode);
  template <class Place>
  ERRORCODES CalcErrorsInPPM(const std::vector<Place>& places, const std::vector<double>& refMass,
                             std::vector<double>& errorsPPM) const;
  template <class Fit>
  bool CalibrateBy(Fit fit);
  template <class Fit>
  bool CalibrateAnew(Fit fit);  // a failure leaves the calibrator without calibration

  bool IsInitialised() const { return m_error != CQTXError::CALIBRATOR_NOTINIT && m_strategy; }
  // Replaces a verdict on the constants by a new one. False when it is bad.
  bool RecheckConstants() const;

  struct IndexLimits {
    bool operator==(const IndexLimits&) const = default;

    bool isSet = false;
    int min = std::numeric_limits<int>::min();
    int max = std::numeric_limits<int>::max();

    // Limits may have been given in either order.
    int Lower() const { return min < max ? min : max; }
    int Upper() const { return min < max ? max : min; }

    template <class Index>
    Index Clamp(Index index) const {
      if (!isSet) return index;
      return index < Lower() ? Lower() : index > Upper() ? Upper() : index;
    }
    template <class Index>
    void Clamp(std::vector<Index>& indices) const {
      if (!isSet) return;
      for (Index& index : indices) index = Clamp(index);
    }
  };

  friend struct CalibratorAccess;  // lets tests put a strategy of their own to work

  internal::ClonePtr<CCalibratorImp> m_strategy;
  int m_strategyID = CCalibrationConstants::NO_CALIBRATION;
  mutable ERRORCODES m_error = CQTXError::CALIBRATOR_NOTINIT;
  IndexLimits m_limits;
};

}  // namespace ZELM::QTX
