/*
 * Forwards every call to a strategy object that is chosen by the id and made on first use.
 * Settings and results live in that object, so SetParameter(), Detect() and GetResult() have to be
 * called on the same detection. With an id that is not in the table there is no strategy, and only
 * Detect() reports it.
 */
#include "qtx/compounds/CompoundDetection.h"

#include "qtx/compounds/internal/CompoundDetector.h"
#include "qtx/foundation/internal/Strategy.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Strategy = CCompoundDetectionImp;

constexpr StrategyRow<Strategy> kStrategies[] = {
    MakeRow<Strategy, CCompoundDetectionV1Imp>(CCompoundDetection::COMPOUND_DETECTION_V1),
    MakeRow<Strategy, CCompoundDetectionV2Imp>(CCompoundDetection::COMPOUND_DETECTION_V2),
    MakeRow<Strategy, CCompoundDetectionV3Imp>(CCompoundDetection::COMPOUND_DETECTION_V3),
};

}  // namespace

CCompoundDetection::CCompoundDetection(STRATEGY_ID id) : m_id(id) {}
CCompoundDetection::CCompoundDetection(const CCompoundDetection& other) : m_id(other.m_id) {}
CCompoundDetection::~CCompoundDetection() = default;

CCompoundDetection& CCompoundDetection::operator=(const CCompoundDetection& other) {
  // The id has to follow the strategy, because GetStrategy() no longer looks at it once a strategy
  // exists.
  if (this != &other) m_strategy = other.m_strategy;
  m_id = other.m_id;
  return *this;
}

Strategy* CCompoundDetection::GetStrategy() const {
  // Even const calls such as GetResult() can create the strategy here. An unknown id leaves the
  // pointer null, and the next call tries again.
  if (!m_strategy) m_strategy = MakeStrategy<Strategy>(kStrategies, m_id);
  return m_strategy.get();
}

void CCompoundDetection::SetParameter(const CCompoundDetectionParameter& parameter) {
  // Without a strategy the settings are dropped silently.
  if (Strategy* strategy = GetStrategy()) strategy->SetParameter(parameter);
}

void CCompoundDetection::Detect(CQTXError::ERRORCODES& error, const Strategy::Run& profiles,
                                const Strategy::Run& lines, IProgressEvent* progress,
                                IRequest* request) {
  Detect(error, profiles, lines, nullptr, nullptr, progress, request);
}

void CCompoundDetection::Detect(CQTXError::ERRORCODES& error, const Strategy::Run& profiles,
                                const Strategy::Run& lines,
                                const Strategy::Background& profileBackground,
                                const Strategy::Background& lineBackground,
                                IProgressEvent* progress, IRequest* request) {
  if (Strategy* strategy = GetStrategy()) {
    strategy->Detect(error, profiles, lines, profileBackground, lineBackground, progress, request);
  } else {
    error = CQTXError::QTX_NO_IMPLEMENTATION;
  }
}

void CCompoundDetection::GetResult(CCompoundDetectionResult& result) const {
  // For an unknown id the caller's result keeps its contents.
  if (const Strategy* strategy = GetStrategy()) strategy->GetResult(result);
}

const CCompoundDetectionResult& CCompoundDetection::GetResult() const {
  // Static, so that the reference returned without a strategy stays valid.
  static const CCompoundDetectionResult kNoCompounds;
  const Strategy* strategy = GetStrategy();
  return strategy != nullptr ? strategy->GetResult() : kNoCompounds;
}

}  // namespace ZELM::QTX
