#pragma once

#include "qtx/kirn/KirnResult.h"

namespace ZELM::QTX::internal {

// Copies the patterns of a finder into a caller's CKirnResult or CPeakFinderResult. Any other
// result stays as it is.
inline CQTXError::ERRORCODES DeliverPatterns(const CKirnResult& patterns, CResult& result) {
  if (auto* records = AsExactly<CKirnResult>(result)) {
    *records = patterns;
  } else if (auto* peaks = AsExactly<CPeakFinderResult>(result)) {
    *peaks = patterns;
  } else {
    return CQTXError::KIRN_WRONG_RESULTCLASS;
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX::internal
