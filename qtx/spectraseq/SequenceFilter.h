#pragma once

#include <memory>
#include <vector>

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"
#include "qtx/spectraseq/SequenceFilterResults.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"

namespace ZELM::QTX {

class CSequenceFilterImp;

// The base of the settings of CSequenceFilter.
class CSequenceFilterParameter
    : public internal::ParameterKind<CSequenceFilterParameter, CBaseFilterParameter,
                                     CParameter::SEQUENCE_FILTER_PARAMETER> {
 public:
  using ParameterKind::operator=;
};

// Settings of CSequenceFilter::OPERATOR_CALIBRATION.
class CSequenceOpCalibParameter
    : public internal::ParameterKind<CSequenceOpCalibParameter, CSequenceFilterParameter,
                                     CParameter::SEQUENCE_OP_CALIB_PARAMETER> {
 public:
  using ParameterKind::operator=;

  // How each spectrum is recalibrated. Unless it gives the calibrants, a first pass over the run
  // collects them.
  bool Set_SpectraSeqOpCalibParameter(const CSpectraSeqOpCalibParameter& settings) {
    return m_own.settings.Set(settings);
  }
  bool Get_SpectraSeqOpCalibParameter(CSpectraSeqOpCalibParameter& settings) const {
    return m_own.settings.Get(settings);
  }
  // The factor with which each spectrum goes into the sum; 1 by default, and past the end of the
  // list.
  bool Set_Scaling(const std::vector<double>& factors) { return m_own.scaling.Set(factors); }
  bool Get_Scaling(std::vector<double>& factors) const { return m_own.scaling.Get(factors); }

 private:
  struct {
    internal::Setting<CSpectraSeqOpCalibParameter> settings;
    internal::Setting<std::vector<double>> scaling;
  } m_own;
};

// Recalibrates a whole run.
//
//   #include "qtx/spectraseq/SequenceFilterResults.h"
//
//   CSpectraSeqLockMassParameter settings;
//   settings.Set_LockMasses({CLockMass(622.0290, 0.05, true)});
//   settings.Set_MinimalAveragingTime(10.0);
//   settings.Set_IntensityThreshold(500.0);  // or noise passes for a lock peak that is missing
//   CQTXError::ERRORCODES error;
//   CSequenceFilter filter(CSequenceFilter::LOCK_MASS_CALIBRATION, settings, error);
//   filter.Filter(&run, nullptr, error, nullptr, nullptr);
//   CSequenceLockMassResult result;
//   filter.GetResult(result, error);  // a corrected calibrator for every spectrum
//
// A parameter of another class is refused with SEQUENCE_WRONG_PARAMETERCLASS, a result of another
// class with SEQUENCEFILTER_RESULT. Exceptions reach the caller.
class CSequenceFilter {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  // Any other number means OPERATOR_CALIBRATION.
  enum E_SequenceFilterMode : int {
    // Fits the calibrator of every profile spectrum to calibrants (CSequenceOpCalibParameter,
    // CSequenceOpCalibResult). The writer receives every spectrum that could be loaded, with its
    // new masses; what cannot be recalibrated stays as it is. A run that fails leaves the result
    // before.
    OPERATOR_CALIBRATION = 1,
    // Takes the drift out of time-of-flight line spectra, by ions that are in the MS1 spectra
    // throughout (CSpectraSeqLockMassParameter, CSequenceLockMassResult). The reader has to deliver
    // calibrators and to be an IMSMSInfoSeqAccess as well, which marks MS1 spectra by a negative
    // index; other readers are refused with LOCKMASS_IREADACCESS_WRONG. A CVectorSSA, or an ANDI-MS
    // file with its file of calibrators, goes through a CMSnSSA, which takes the indices; with
    // CMSnSSA(run, nullptr, nullptr, error) all spectra are MS1.
    // Where the calibrators of a run are lost, CTOFCalibrationConstants(0, 0.01, 0, 1, 0) will do
    // for every spectrum, if the drift scales the flight times.
    // The writer is not used: an ICalibSSA with the calibrators of the result is the corrected run.
    //
    // The drift is smoothed by a running median. With several lock masses its width is the one that
    // leaves them the least scatter, which tends to be the least that is allowed: set a minimal
    // averaging time. Spectra between two MS1 spectra get the mean of their corrections, and all
    // before the first and after the last lock peak get none. Failures have the LOCKMASS_ codes, or
    // that of a calibrator that is unusable after its correction.
    LOCK_MASS_CALIBRATION = 2,
  };

  explicit CSequenceFilter(E_SequenceFilterMode mode);
  CSequenceFilter(E_SequenceFilterMode mode, const CParameter& parameter, ERRORCODES& error);
  // A copy has the same mode, and starts without settings and result.
  CSequenceFilter(const CSequenceFilter& other) : CSequenceFilter(other.m_mode) {}
  CSequenceFilter& operator=(const CSequenceFilter& other);
  virtual ~CSequenceFilter();

  void SetParameter(const CParameter& parameter, ERRORCODES& error);
  // Writer, progress and request may be null. A stop gives QTX_USER_ABORT.
  void Filter(const ISpectraSeqAccess* reader, ISpectraSeqWrite* writer, ERRORCODES& error,
              IProgressEvent* progress, IRequest* request);
  void GetResult(CResult& result, ERRORCODES& error) const;

  // SEQUENCEFILTER_NOTINIT until a parameter was accepted.
  ERRORCODES Get_ErrorCode() const { return m_error; }
  E_SequenceFilterMode GetStrategyID() const { return m_mode; }

 private:
  static std::unique_ptr<CSequenceFilterImp> GetStrategy(E_SequenceFilterMode mode);

  std::unique_ptr<CSequenceFilterImp> m_strategy;
  ERRORCODES m_error = CQTXError::SEQUENCEFILTER_NOTINIT;
  E_SequenceFilterMode m_mode;
};

}  // namespace ZELM::QTX
