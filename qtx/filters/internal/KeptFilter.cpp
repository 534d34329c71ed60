/*
 * Runs a baseline filter that is reused between spectra, and passes it the memory of earlier
 * result functions.
 */
#include "qtx/filters/internal/KeptFilter.h"

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"

namespace ZELM::QTX::internal {

CBaseLineResult* KeptFilter::SubtractBaseLine(CFilterBase::E_FilterMode mode,
                                              const CParameter& settings,
                                              std::vector<double>& intensities, int& error) {
  // Only the first call and a change of mode build a new filter.
  if (!m_filter || m_filter->GetStrategyID() != mode) {
    m_filter = std::make_unique<CFilterBase>(mode);
  }
  m_filter->SetParameter(settings, error);
  if (error != CQTXError::QTX_OK) return nullptr;

  // Filters leave in their result what a run does not find anew.
  CBaseLineResult& result = dynamic_cast<CBaseLineFilterImp&>(*m_filter->m_strategy).OwnResult();
  // The old result has to go before the run, or a function that the filter does not set could pass
  // for a new one.
  result.InvalidateResult();
  result.ReuseMemoryOf(std::move(m_spareBaseLine), std::move(m_spareNoise));
  m_filter->Filter(nullptr, &intensities, error);
  return error == CQTXError::QTX_OK ? &result : nullptr;
}

}  // namespace ZELM::QTX::internal
