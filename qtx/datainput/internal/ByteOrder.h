#pragma once

#include <algorithm>
#include <cstddef>
#include <span>
#include <type_traits>

namespace ZELM::QTX::internal {

// Turns numbers of 16, 32 or 64 bits from big-endian into little-endian, or back.
template <class T>
requires std::is_arithmetic_v<T>
void ReverseByteOrder(T* values, std::size_t count) {
  for (T& value : std::span(values, count))
    std::ranges::reverse(std::as_writable_bytes(std::span(&value, 1)));
}

}  // namespace ZELM::QTX::internal
