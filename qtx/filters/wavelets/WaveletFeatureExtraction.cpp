/*
 * Copies wavelet feature results between objects and looks up one feature by its number. Both
 * polymorphic routes end in the plain assignment, which copies m_own and touches nothing of the
 * base.
 */
#include "qtx/filters/wavelets/WaveletFeatureExtraction.h"

namespace ZELM::QTX {

using Result = CWaveletFeatureExtractionResult;

Result& Result::operator=(const Result& other) {
  m_own = other.m_own;
  return *this;
}

CBaseFilterResult& Result::operator=(const CBaseFilterResult& other) {
  if (const Result* same = internal::AsExactly<Result>(other)) *this = *same;
  return *this;
}

void Result::GetResult(CResult& target, int& error) const {
  Result* same = internal::AsExactly<Result>(target);
  error = same != nullptr ? CQTXError::QTX_OK : CQTXError::UNKNOWN;
  if (same != nullptr) *same = *this;
}

CQTXError::ERRORCODES Result::GetPeakCharacteristicForFeature(
    const unsigned int& feature, cWaveletPeakInformation_t& record) const {
  const auto found = m_own.features.find(static_cast<int>(feature));
  // The record is written only on success, so here it still holds the caller's values.
  if (found == m_own.features.end()) return CQTXError::CCLASSIFICATION_INTERNAL;
  record = found->second;
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
