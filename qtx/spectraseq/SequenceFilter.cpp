/*
 * Forwards settings, runs and results to a strategy that is chosen from the mode. Settings and
 * results live in the strategy, so exchanging it drops both. The filter itself keeps the mode and
 * whether settings were ever accepted; the outcome of a run goes to the caller alone.
 */
#include "qtx/spectraseq/SequenceFilter.h"

#include "qtx/spectraseq/internal/calibration/SequenceLockMassImp.h"
#include "qtx/spectraseq/internal/calibration/SequenceOpCalibImp.h"

namespace ZELM::QTX {

std::unique_ptr<CSequenceFilterImp> CSequenceFilter::GetStrategy(E_SequenceFilterMode mode) {
  // Another number, such as 7, gets this strategy too, but GetStrategyID() still returns 7.
  if (mode == LOCK_MASS_CALIBRATION) return std::make_unique<CSequenceLockMassImp>();
  return std::make_unique<CSequenceOpCalibImp>();
}

CSequenceFilter::CSequenceFilter(E_SequenceFilterMode mode)
    : m_strategy(GetStrategy(mode)), m_mode(mode) {}

CSequenceFilter::CSequenceFilter(E_SequenceFilterMode mode, const CParameter& parameter,
                                 ERRORCODES& error)
    : CSequenceFilter(mode) {
  SetParameter(parameter, error);
}

CSequenceFilter& CSequenceFilter::operator=(const CSequenceFilter& other) {
  if (&other == this) return *this;
  // Comes first because it may throw; the filter is then still as it was.
  m_strategy = GetStrategy(other.m_mode);
  m_error = CQTXError::SEQUENCEFILTER_NOTINIT;
  m_mode = other.m_mode;
  return *this;
}

CSequenceFilter::~CSequenceFilter() = default;

void CSequenceFilter::SetParameter(const CParameter& parameter, ERRORCODES& error) {
  error = m_strategy->SetParameter(parameter);
  // Refused settings leave the code alone, so a filter that once accepted some still reports
  // QTX_OK.
  if (error == CQTXError::QTX_OK) m_error = error;
}

void CSequenceFilter::Filter(const ISpectraSeqAccess* reader, ISpectraSeqWrite* writer,
                             ERRORCODES& error, IProgressEvent* progress, IRequest* request) {
  error = CQTXError::SEQUENCEFILTER_NOTINIT;  // stays if the strategy throws
  error = m_strategy->Filter(reader, writer, internal::LongOperation(progress, request));
}

void CSequenceFilter::GetResult(CResult& result, ERRORCODES& error) const {
  error = m_strategy->GetResult(result);
}

}  // namespace ZELM::QTX
