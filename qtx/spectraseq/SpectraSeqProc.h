#pragma once

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/spectraseq/SpectraSeqData.h"

namespace ZELM::QTX {

class CSpectraSeqProcImp;

// Finds the baseline of a run: at every mass, the background that is left when the compounds that
// come and go are taken away. The result is a short run of its own, whose spectra are the nodes of
// the baseline in time.
//
//   const CSpectraSeqData run(&reader, 0);
//   CQTXError::ERRORCODES error;
//   CSpectraSeqProc processor(CSpectraSeqProc::HIERARCH_BASELINE);
//   processor.ProcessData(run, error);
//   const CSpectraSeqData& baseLine = processor.GetResult(error);
//   baseLine.Add_yValues(time, masses, intensities, CSpectraSeqData::ADD, -1.0, 1.0);
//
// Of profile spectra the baseline is an envelope, so that nothing stays of a peak that is always
// there. It is as high as the background while the mass accuracy of the run is below the distance
// of its data points. With a tenth of the width of a peak it is some 1.25 times as high, with half
// of the width 2.4 times.
//
// The run is read once, in memory that does not grow with its length. When a spectrum cannot be
// loaded the work goes on, and the first such code is reported. What a reader throws reaches the
// caller. Copies are independent.
class CSpectraSeqProc {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  // Any other number means CONST_BASELINE. The flatness of the parameter gives 1 to 100 segments in
  // time. Without it there is one, so that the baseline is a level, or a straight line: set 0.05 to
  // 0.2 for a background that rises and falls during the run.
  enum E_SSPMode : int {
    // Each node is a median of medians over the segments on both its sides. Takes a
    // CSlidingBaseLineParameter.
    CONST_BASELINE = 1,
    // The run is smoothed, robustly against peaks, and halved over and over, down to segments of at
    // least 32 spectra. With fewer than 4 spectra the baseline is 0. Takes a
    // CHierarchBaseLineParameter, whose request can stop it: SPECTRASEQPROC_ABORT and no result.
    HIERARCH_BASELINE = 2,
  };

  explicit CSpectraSeqProc(E_SSPMode mode);
  CSpectraSeqProc(E_SSPMode mode, const CParameter& parameter, ERRORCODES& error);
  CSpectraSeqProc(const CSpectraSeqProc& other);
  CSpectraSeqProc& operator=(const CSpectraSeqProc& other);
  virtual ~CSpectraSeqProc();

  // A parameter of another class is refused with BASELINEFILTER_WRONG_PARAMETERCLASS.
  void SetParameter(const CParameter& parameter, ERRORCODES& error);
  void ProcessData(const CSpectraSeqData& run, ERRORCODES& error) const;
  // The result of the last ProcessData.
  void GetResult(CSpectraSeqData& result, ERRORCODES& error) const;
  const CSpectraSeqData& GetResult(ERRORCODES& error) const;

  // SPECTRASEQPROC_NOTINIT until a parameter was accepted, SPECTRASEQPROC_EXCEPTION after an
  // exception.
  ERRORCODES Get_ErrorCode() const { return m_error; }
  E_SSPMode GetStrategyID() const { return m_mode; }

 private:
  template <class Call>
  void Forward(ERRORCODES& error, Call call) const;

  internal::ClonePtr<CSpectraSeqProcImp> m_strategy;
  mutable ERRORCODES m_error = CQTXError::SPECTRASEQPROC_NOTINIT;
  E_SSPMode m_mode;
};

}  // namespace ZELM::QTX
