#pragma once

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"

namespace ZELM::QTX::internal {

// What a long operation does between two units of work. Both interfaces may be missing.
//
//   const LongOperation operation(progress, request);
//   for (std::size_t i = 0; i < spectra.size(); ++i) {
//     if (!operation.Proceed(i, spectra.size())) return CQTXError::QTX_USER_ABORT;
//     ...
class LongOperation {
 public:
  LongOperation(IProgressEvent* progress, IRequest* request)
      : m_progress(progress), m_request(request) {}

  // Reports that `done` of `all` units are done. False when the host asks to stop.
  bool Proceed(double done, double all) const {
    if (m_progress != nullptr) m_progress->Set_ProgressValue(all > 0.0 ? done / all : 1.0);
    return m_request == nullptr || m_request->ContinueCalculation();
  }

 private:
  IProgressEvent* m_progress;
  IRequest* m_request;
};

}  // namespace ZELM::QTX::internal
