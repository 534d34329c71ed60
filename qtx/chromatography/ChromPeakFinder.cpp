/*
 * Forwards each step of a peak search to one of four implementations, which a table picks by the
 * strategy id. The first call that needs the implementation makes it, and it is then kept, so that
 * settings and trace carry over between calls. The calls build on one another: settings,
 * Initialize, DetectEvents or Detect, and GetResult last. With an id that the table lacks, a call
 * only reports CHROMPEAKFINDER_NOTINIT, or false from Has_NewEvent.
 */
#include "qtx/chromatography/ChromPeakFinder.h"

#include "qtx/chromatography/internal/finder/ChromPeakFinderImp.h"
#include "qtx/chromatography/internal/finder/EventPeakFinder.h"
#include "qtx/foundation/internal/Strategy.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// An id without a row here gets no strategy, so a new enumerator needs its row too.
constexpr StrategyRow<CChromPeakFinderImp> kStrategies[] = {
    MakeRow<CChromPeakFinderImp, CChromPeakFinderV1Imp>(CChromPeakFinder::CHROM_FINDER_V1),
    MakeRow<CChromPeakFinderImp, CChromPeakFinderV2Imp>(CChromPeakFinder::CHROM_FINDER_V2),
    MakeRow<CChromPeakFinderImp, CChromPeakFinderV3Imp>(CChromPeakFinder::CHROM_FINDER_V3),
    MakeRow<CChromPeakFinderImp, CChromPeakFinderV4Imp>(CChromPeakFinder::CHROM_FINDER_V4),
};

}  // namespace

CChromPeakFinder::CChromPeakFinder(STRATEGY_ID id) : m_id(id) {}
CChromPeakFinder::CChromPeakFinder(const CChromPeakFinder&) = default;
CChromPeakFinder& CChromPeakFinder::operator=(const CChromPeakFinder&) = default;
CChromPeakFinder::~CChromPeakFinder() = default;

CChromPeakFinderImp* CChromPeakFinder::GetStrategy(CQTXError::ERRORCODES& error) {
  if (!m_strategy) m_strategy = MakeStrategy<CChromPeakFinderImp>(kStrategies, m_id);
  // The code is written only on failure; success is left for the caller or the strategy to report.
  if (!m_strategy) error = CQTXError::CHROMPEAKFINDER_NOTINIT;
  return m_strategy.get();
}

void CChromPeakFinder::SetParameter(const CParameter& parameter, CQTXError::ERRORCODES& error) {
  error = CQTXError::QTX_OK;
  if (auto* strategy = GetStrategy(error)) strategy->SetParameter(parameter, error);
}

void CChromPeakFinder::Initialize(CQTXError::ERRORCODES& error) {
  if (auto* strategy = GetStrategy(error)) strategy->Initialize(error);
}

void CChromPeakFinder::DetectEvents(const float* times, const float* intensities,
                                    unsigned int count, CQTXError::ERRORCODES& error) {
  if (auto* strategy = GetStrategy(error)) strategy->DetectEvents(times, intensities, count, error);
}

void CChromPeakFinder::DetectEvents(const std::vector<double>* times,
                                    const std::vector<double>* intensities,
                                    CQTXError::ERRORCODES& error) {
  if (auto* strategy = GetStrategy(error)) strategy->DetectEvents(times, intensities, error);
}

bool CChromPeakFinder::Has_NewEvent(bool& isStart, bool& isEnd, bool& isApex, double& time) {
  CQTXError::ERRORCODES error;
  if (auto* strategy = GetStrategy(error)) {
    return strategy->Has_NewEvent(isStart, isEnd, isApex, time);
  }
  // The code from above is dropped, as no argument takes it. Clearing the outputs keeps them
  // defined for a caller that ignores the answer.
  isStart = isEnd = isApex = false;
  time = 0.0;
  return false;
}

// Passing arrays on as vectors would change results, since strategy 3 treats the noise differently
// for the two.
void CChromPeakFinder::Detect(const float* times, const float* intensities, unsigned int count,
                              CQTXError::ERRORCODES& error) {
  if (auto* strategy = GetStrategy(error)) strategy->Detect(times, intensities, count, error);
}

void CChromPeakFinder::Detect(const std::vector<double>* times,
                              const std::vector<double>* intensities,
                              CQTXError::ERRORCODES& error) {
  if (auto* strategy = GetStrategy(error)) strategy->Detect(times, intensities, error);
}

void CChromPeakFinder::GetResult(CResult& result, CQTXError::ERRORCODES& error) {
  if (auto* strategy = GetStrategy(error)) strategy->GetResult(result, error);
}

}  // namespace ZELM::QTX
