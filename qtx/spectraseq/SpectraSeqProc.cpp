/*
 * Passes the calls of CSpectraSeqProc to one of two baseline strategies, which is chosen at
 * construction and holds the result between calls. Forward wraps the calls that set a parameter,
 * process a run or copy the result out, so that an exception is noted in both error codes and
 * still reaches the caller.
 */
#include "qtx/spectraseq/SpectraSeqProc.h"

#include "qtx/spectraseq/internal/baselines/SSPConstBaseLineImp.h"
#include "qtx/spectraseq/internal/baselines/SSPHierarchBaseLineImp.h"

namespace ZELM::QTX {
namespace {

std::unique_ptr<CSpectraSeqProcImp> NewStrategy(CSpectraSeqProc::E_SSPMode mode) {
  if (mode == CSpectraSeqProc::HIERARCH_BASELINE)
    return std::make_unique<CSSPHierarchBaseLineImp>();
  return std::make_unique<CSSPConstBaseLineImp>();
}

}  // namespace

CSpectraSeqProc::CSpectraSeqProc(E_SSPMode mode) : m_strategy(NewStrategy(mode)), m_mode(mode) {}

CSpectraSeqProc::CSpectraSeqProc(E_SSPMode mode, const CParameter& parameter, ERRORCODES& error)
    : CSpectraSeqProc(mode) {
  SetParameter(parameter, error);
}

CSpectraSeqProc::CSpectraSeqProc(const CSpectraSeqProc&) = default;
CSpectraSeqProc& CSpectraSeqProc::operator=(const CSpectraSeqProc&) = default;
CSpectraSeqProc::~CSpectraSeqProc() = default;

template <class Call>
void CSpectraSeqProc::Forward(ERRORCODES& error, Call call) const {
  try {
    call();
  } catch (...) {
    // m_error is mutable because const calls end up here too. Codes that a strategy reports
    // without throwing reach only the caller's argument.
    error = m_error = CQTXError::SPECTRASEQPROC_EXCEPTION;
    throw;
  }
}

void CSpectraSeqProc::SetParameter(const CParameter& parameter, ERRORCODES& error) {
  Forward(error, [&] { m_strategy->SetParameter(parameter, error); });
  // Only the initial state is lifted. After an exception m_error keeps that code, even when a
  // later parameter is accepted.
  if (error == CQTXError::QTX_OK && m_error == CQTXError::SPECTRASEQPROC_NOTINIT) m_error = error;
}

void CSpectraSeqProc::ProcessData(const CSpectraSeqData& run, ERRORCODES& error) const {
  Forward(error, [&] { m_strategy->ProcessData(run, error); });
}

void CSpectraSeqProc::GetResult(CSpectraSeqData& result, ERRORCODES& error) const {
  Forward(error, [&] { result = GetResult(error); });
}

const CSpectraSeqData& CSpectraSeqProc::GetResult(ERRORCODES& error) const {
  error = CQTXError::QTX_OK;
  return m_strategy->GetResult();
}

}  // namespace ZELM::QTX
