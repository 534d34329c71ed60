#pragma once

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/foundation/ProgressEvent.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX::internal {

// What a long operation does between two units of work. Both interfaces may be missing.
//
//   const LongOperation operation(progress, request);
//   for (std::size_t i = 0; i < spectra.size(); ++i) {
//     if (!operation.Proceed(i, spectra.size())) return CQTXError::QTX_USER_ABORT;
//     ...
//
// An operation in stages hands each of them a part of its progress:
//
//   if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
//   CProgressEvent averaging = operation.Part(0.0, 0.3);
//   ...
//   return operation.Finish();
class LongOperation {
 public:
  LongOperation(IProgressEvent* progress, IRequest* request)
      : m_progress(progress), m_request(request) {}

  // Reports that `done` of `all` units are done. False when the host asks to stop.
  bool Proceed(double done, double all) const {
    Report(all > 0.0 ? done / all : 1.0);
    return Continues();
  }

  // Reports 0, unless the host asks to stop at once.
  [[nodiscard]] bool Start() const {
    if (!Continues()) return false;
    Report(0.0);
    return true;
  }
  // Reports 1, and gives the code to return.
  CQTXError::ERRORCODES Finish(CQTXError::ERRORCODES outcome = CQTXError::QTX_OK) const {
    Report(1.0);
    return outcome;
  }

  bool Continues() const { return m_request == nullptr || m_request->ContinueCalculation(); }
  void Report(double fraction) const {
    if (m_progress != nullptr) m_progress->Set_ProgressValue(fraction);
  }
  CProgressEvent Part(double start, double end) const { return {start, end, m_progress}; }
  IRequest* Request() const { return m_request; }

 private:
  IProgressEvent* m_progress;
  IRequest* m_request;
};

}  // namespace ZELM::QTX::internal
