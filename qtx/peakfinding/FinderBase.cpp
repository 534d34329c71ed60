/*
 * Passes each call on to the strategy that belongs to the identifier and is made on first use.
 * Settings and peaks live in that strategy, so SetParameter, Detect and GetResult have to be
 * called on the same finder, in this order.
 */
#include "qtx/peakfinding/FinderBase.h"

#include "qtx/foundation/QTXError.h"
#include "qtx/peakfinding/internal/FinderBaseImp.h"

namespace ZELM::QTX {

// Makes no strategy yet, so an identifier without a finder shows up as an error in the first call,
// not here.
CFinderBase::CFinderBase(STRATEGY_ID id) : m_id(id) {}
CFinderBase::CFinderBase(const CFinderBase& other) = default;
CFinderBase& CFinderBase::operator=(const CFinderBase& other) = default;
CFinderBase::~CFinderBase() = default;

void CFinderBase::SetParameter(const CParameter& parameter, int& error) {
  // Reset here, as GetStrategy writes the error only on failure.
  error = CQTXError::QTX_OK;
  if (auto* strategy = GetStrategy(error)) strategy->SetParameter(parameter, error);
}

void CFinderBase::Detect(std::vector<double>* x, std::vector<double>* y, int& error) {
  if (auto* strategy = GetStrategy(error)) strategy->Detect(x, y, error);
}

void CFinderBase::EnhanceResult(const std::vector<double>* x, const std::vector<double>* y,
                                int& error) {
  if (auto* strategy = GetStrategy(error)) strategy->EnhanceResult(x, y, error);
}

void CFinderBase::GetResult(CResult& result, int& error) {
  if (auto* strategy = GetStrategy(error)) strategy->GetResult(result, error);
}

void CFinderBase::PreparePointDetect(std::vector<double>* x, std::vector<double>* y, int& error) {
  if (auto* strategy = GetStrategy(error)) strategy->PreparePointDetect(x, y, error);
}

bool CFinderBase::PointDetect(double mass, CResult& result, int& error) {
  auto* strategy = GetStrategy(error);
  // Without a strategy the answer is false, and the error tells this from a mass without a peak.
  return strategy != nullptr && strategy->PointDetect(mass, result, error);
}

CFinderBaseImp* CFinderBase::GetStrategy(int& error) {
  // Later calls reuse the strategy and so its settings; if none could be made, each call tries
  // again.
  if (!m_strategy) m_strategy = NewStrategy(m_id);
  if (!m_strategy) error = CQTXError::QTX_NO_IMPLEMENTATION;
  return m_strategy.get();
}

}  // namespace ZELM::QTX
