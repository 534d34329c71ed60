/*
 * Picks a strategy by mode when a filter is built or assigned, then hands settings, signals and
 * requests for results on to it. Each such call passes through Forward, so the caller gets an
 * error code where the strategy throws or could not be created. Settings and runs also store that
 * code for Get_Error; fetching a result does not.
 */
#include "qtx/filters/FilterBase.h"

#include "qtx/filters/internal/FilterBaseImp.h"
#include "qtx/foundation/internal/Guarded.h"

namespace ZELM::QTX {

using namespace internal;

CFilterBase::CFilterBase(E_FilterMode mode) : m_mode(mode), m_lastError(CQTXError::FILTER_NOTINIT) {
  CreateStrategy();
}

CFilterBase::CFilterBase(E_FilterMode mode, const CParameter& parameter, int& error)
    : CFilterBase(mode) {
  SetParameter(parameter, error);
}

CFilterBase::~CFilterBase() = default;

CFilterBase& CFilterBase::operator=(const CFilterBase& other) {
  if (&other == this) return *this;
  m_mode = other.m_mode;
  // Copied before CreateStrategy, which writes its own error over it when the creation fails.
  m_lastError = other.m_lastError;
  CreateStrategy();
  return *this;
}

void CFilterBase::SetParameter(const CParameter& parameter, int& error) {
  Forward(error, [&] { m_strategy->SetParameter(parameter, error); });
  m_lastError = error;
}

void CFilterBase::Filter(std::vector<double>* in, std::vector<double>* out, int& error) {
  Forward(error, [&] { m_strategy->Filter(in, out, error); });
  m_lastError = error;
}

void CFilterBase::Filter(std::vector<double>* in, std::vector<double>* out,
                         CParameter& spectrumData, int& error) {
  Forward(error, [&] { m_strategy->Filter(in, out, spectrumData, error); });
  m_lastError = error;
}

void CFilterBase::GetResult(CResult& result, int& error) const {
  Forward(error, [&] { m_strategy->GetResult(result, error); });
}

void CFilterBase::CreateStrategy() {
  // Dropping the old strategy first leaves null if NewStrategy throws, so that no filter of the
  // former mode stays behind.
  m_strategy.reset();
  Guarded(m_lastError, CQTXError::FILTER_EXCEPTION, [this] { m_strategy = NewStrategy(m_mode); });
}

template <class Call>
void CFilterBase::Forward(int& error, Call call) const {
  if (m_strategy) {
    Guarded(error, CQTXError::FILTER_EXCEPTION, call);
  } else {
    error = CQTXError::FILTER_EXCEPTION;
  }
}

}  // namespace ZELM::QTX
