#pragma once

#include <vector>

#include "qtx/foundation/Parameter.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/Result.h"
#include "qtx/foundation/internal/ClonePtr.h"

namespace ZELM::QTX {

class CChromPeakFinderImp;

// Finds the peaks of a chromatogram, which is a trace of intensities over ascending retention
// times.
//
//   #include "qtx/chromatography/ChromPeakFinderParameter.h"
//   #include "qtx/chromatography/ChromPeakFinderResult.h"
//
//   CChromPeakFinder finder(CChromPeakFinder::CHROM_FINDER_V2);
//   CQTXError::ERRORCODES error;
//   finder.SetParameter(CChromPeakFinderParameter(), error);
//   finder.Initialize(error);
//   finder.Detect(&times, &intensities, error);
//   CChromPeakFinderResult peaks;
//   finder.GetResult(peaks, error);
//
// The slope of the smoothed trace tells where peaks start, reach their apex, pass into one another
// and end. These events are found as the points arrive: a host that follows an acquisition calls
// DetectEvents with the trace so far and asks Has_NewEvent. Detect takes what points are left and
// builds the peaks. It may be called again, with other thresholds or a trace that has grown.
//
// The threshold of the slopes follows the noise. During the first twenty points strategies 2 and 3
// guess it from the smallest step between two intensities. Events are provisional as long: over a
// high level some are mere noise, and are taken back later. Strategy 2 keeps to such a guess when
// these points are all zero: give a minimal noise, or a segment, where a baseline sets in late.
// Strategy 1 cuts the tail of a peak short on a baseline that falls faster than the threshold.
//
// The codes are QTX_OK, CHROMPEAKFINDER_NOTINIT without settings or with an unknown strategy,
// CHROMPEAKFINDER_ARRAY for points that are missing, unequal in number or not finite,
// CHROMPEAKFINDER_NOISE for a slope threshold or a noise below 0, and those of the noise estimates.
// A copy goes on from where the original stands. A finder belongs to one thread at a time.
class CChromPeakFinder {
 public:
  // The strategies; for most chromatograms choose the second. Where the instrument has smoothed the
  // trace, it takes the ripples that are left for peaks: there choose the third, and a smoothing
  // width that suits the peaks.
  enum STRATEGY_ID : int {
    CHROM_FINDER_V1 = 1,  // peaks begin and end where the slope told so
    CHROM_FINDER_V2 = 2,  // their limits are moved onto a baseline
    CHROM_FINDER_V3 = 3,  // as V2, with a robust noise and the apex sought at the highest point
    CHROM_FINDER_V4 = 4,  // does nothing, and leaves the codes as they are
  };

  explicit CChromPeakFinder(STRATEGY_ID id);
  CChromPeakFinder(const CChromPeakFinder& other);
  CChromPeakFinder& operator=(const CChromPeakFinder& other);
  ~CChromPeakFinder();

  STRATEGY_ID GetStrategyID() const { return m_id; }

  // Takes a CChromPeakFinderParameter, else CHROMPEAKFINDER_WRONG_PARAMETERCLASS. A trace that has
  // begun keeps the width of its filters.
  void SetParameter(const CParameter& parameter, CQTXError::ERRORCODES& error);
  // Starts a new trace.
  void Initialize(CQTXError::ERRORCODES& error);

  // Takes the whole trace so far, and looks at the points that are new.
  void DetectEvents(const float* times, const float* intensities, unsigned int count,
                    CQTXError::ERRORCODES& error);
  void DetectEvents(const std::vector<double>* times, const std::vector<double>* intensities,
                    CQTXError::ERRORCODES& error);
  // Whether there are more events than before the last call, and what the newest one is. Events
  // trail the newest point by a few smoothing widths.
  bool Has_NewEvent(bool& isStart, bool& isEnd, bool& isApex, double& time);

  // Strategy 3 estimates the noise anew for arrays; for vectors it keeps that of the detection,
  // unless this had too few points that scatter.
  void Detect(const float* times, const float* intensities, unsigned int count,
              CQTXError::ERRORCODES& error);
  void Detect(const std::vector<double>* times, const std::vector<double>* intensities,
              CQTXError::ERRORCODES& error);

  // Fills a CChromPeakFinderResult, else CHROMPEAKFINDER_WRONG_RESULTCLASS.
  void GetResult(CResult& result, CQTXError::ERRORCODES& error);

 private:
  // Makes the strategy on first use. Null, with the code set, for an unknown one.
  CChromPeakFinderImp* GetStrategy(CQTXError::ERRORCODES& error);

  internal::ClonePtr<CChromPeakFinderImp> m_strategy;
  STRATEGY_ID m_id;
};

}  // namespace ZELM::QTX
