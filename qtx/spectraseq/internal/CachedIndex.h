#pragma once

#include <optional>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX::internal {

// Which spectrum a buffer holds. After a load that failed or threw, it holds none.
class CachedIndex {
 public:
  // Calls load() unless the buffer holds spectrum i.
  template <class Load>
  CQTXError::ERRORCODES Fetch(unsigned int i, Load load) {
    if (m_index == i) return CQTXError::QTX_OK;
    Drop();
    const CQTXError::ERRORCODES error = load();
    if (error == CQTXError::QTX_OK) m_index = i;
    return error;
  }
  void Drop() { m_index.reset(); }

 private:
  std::optional<unsigned int> m_index;
};

}  // namespace ZELM::QTX::internal
