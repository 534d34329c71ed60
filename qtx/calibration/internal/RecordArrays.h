#pragma once

#include <cstdint>
#include <vector>

namespace ZELM::QTX::internal {

// The arrays of a record follow its fixed part, which gives for each its offset from the start of
// the record; that of an empty array is 0. Next() is asked for them in their order.
class ArrayOffsets {
 public:
  explicit ArrayOffsets(std::uint32_t sizeOfFixedPart) : m_end(sizeOfFixedPart) {}

  std::uint32_t Next(const std::vector<double>& array) {
    const std::uint32_t offset = array.empty() ? 0 : m_end;
    m_end += static_cast<std::uint32_t>(array.size() * sizeof(double));
    return offset;
  }
  // The size of the record so far.
  std::uint32_t End() const { return m_end; }

 private:
  std::uint32_t m_end;
};

}  // namespace ZELM::QTX::internal
