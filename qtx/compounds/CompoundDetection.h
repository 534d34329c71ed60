#pragma once

#include <boost/shared_ptr.hpp>

#include "qtx/compounds/CompoundDetectionParameter.h"
#include "qtx/compounds/CompoundDetectionResult.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/spectraseq/SpectraSeqData.h"

namespace ZELM::QTX {

class CCompoundDetectionImp;

// Finds the molecules of an LC-MS run. Peaks of nearly one mass in consecutive spectra form mass
// traces, which are cut into chromatographic peaks. Traces that elute together at the distances of
// isotopes form a charge state, and charge states of one neutral mass that elute together form a
// compound.
//
//   CQTXError::ERRORCODES error;
//   CCompoundDetectionParameter settings;
//   settings.Set_MassAccuracy(10.0, true);
//   settings.Set_ChromPeakFinderParameter(CChromPeakFinder::CHROM_FINDER_V2, {});
//   CCompoundDetection detection(CCompoundDetection::COMPOUND_DETECTION_V1);
//   detection.SetParameter(settings);
//   detection.Detect(error, nullptr, lineSpectra, nullptr, nullptr);
//   for (const CCompound& compound : detection.GetResult().Get_Compounds()) {
//     std::cout << compound.Get_Mass() << ' ' << compound.Get_Time() << '\n';
//   }
//
// Isotopes have to be resolved, and for charges above 1 three of them seen. Peaks that the run cuts
// off are not found.
//
// An object belongs to one thread at a time. What a run throws reaches the caller.
class CCompoundDetection {
 public:
  enum STRATEGY_ID : int {
    COMPOUND_DETECTION_V1 = 1,
    COMPOUND_DETECTION_V2 = 2,  // the same
    COMPOUND_DETECTION_V3 = 3,  // does nothing, and leaves the code as it is
  };

  explicit CCompoundDetection(STRATEGY_ID id);
  // A copy has the strategy alone; an assignment brings settings and result as well.
  CCompoundDetection(const CCompoundDetection& other);
  CCompoundDetection& operator=(const CCompoundDetection& other);
  ~CCompoundDetection();

  STRATEGY_ID GetStrategyID() const { return m_id; }

  void SetParameter(const CCompoundDetectionParameter& parameter);

  // Takes the run as line spectra or, when these are missing, as profile spectra. Times and masses
  // ascend. Lines that are an IPeakListSeqAccess as well bring their own signal-to-noise ratios,
  // and a run that is an IMSMSInfoSeqAccess is taken without its fragment spectra, unless it has no
  // others. Progress and request may be null.
  //
  // The compounds are appended to those of earlier calls; after a failure, as far as they had come.
  // The code is QTX_OK, QTX_USER_ABORT, CCOMPOUNDDETECTION_DATACONTAINER without a run or with
  // profiles in the place of lines, CCOMPOUNDDETECTION_MISSING_PARAMETER without the settings of
  // the chromatographic peak finder or, for profiles, of the peak finder, QTX_NO_IMPLEMENTATION for
  // an unknown strategy, or that of the run, the peak finder or the background, which answers a
  // stop with SPECTRASEQPROC_ABORT.
  void Detect(CQTXError::ERRORCODES& error, const boost::shared_ptr<ISpectraSeqAccess>& profiles,
              const boost::shared_ptr<ISpectraSeqAccess>& lines, IProgressEvent* progress,
              IRequest* request);
  // The same with backgrounds that are known already; either may be missing. That of the profiles
  // is subtracted before their peaks are sought. Lines below theirs are passed over, and the others
  // keep their heights.
  void Detect(CQTXError::ERRORCODES& error, const boost::shared_ptr<ISpectraSeqAccess>& profiles,
              const boost::shared_ptr<ISpectraSeqAccess>& lines,
              const boost::shared_ptr<CSpectraSeqData>& profileBackground,
              const boost::shared_ptr<CSpectraSeqData>& lineBackground, IProgressEvent* progress,
              IRequest* request);

  void GetResult(CCompoundDetectionResult& result) const;
  const CCompoundDetectionResult& GetResult() const;

 private:
  // Makes the strategy on first use; null for an unknown one.
  CCompoundDetectionImp* GetStrategy() const;

  mutable internal::ClonePtr<CCompoundDetectionImp> m_strategy;
  STRATEGY_ID m_id;
};

}  // namespace ZELM::QTX
