#pragma once

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX::internal {

// Runs a call that may throw. An exception ends it and leaves the given code in error.
//
//   int status = CQTXError::QTX_OK;
//   Guarded(status, CQTXError::QTX_ALLOC, [&] { counters.resize(size); });
template <class Call>
void Guarded(int& error, CQTXError::ERRORCODES codeOfException, Call&& call) {
  try {
    call();
  } catch (...) {
    error = codeOfException;
  }
}

}  // namespace ZELM::QTX::internal
