#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <span>
#include <type_traits>
#include <vector>

#include "qtx/foundation/QTXBaseException.h"

namespace ZELM::QTX::internal {

// Stored numbers lie least significant byte first, without gaps, doubles as IEEE 754 binary64.

template <class T>
requires std::is_arithmetic_v<T> std::array<unsigned char, sizeof(T)> ToLittleEndian(T value) {
  auto bytes = std::bit_cast<std::array<unsigned char, sizeof(T)>>(value);
  if constexpr (std::endian::native == std::endian::big) std::ranges::reverse(bytes);
  return bytes;
}

// Any byte but 0 is a true bool.
template <class T>
requires std::is_arithmetic_v<T> T FromLittleEndian(std::array<unsigned char, sizeof(T)> bytes) {
  if constexpr (std::same_as<T, bool>) {
    return bytes[0] != 0;
  } else {
    if constexpr (std::endian::native == std::endian::big) std::ranges::reverse(bytes);
    return std::bit_cast<T>(bytes);
  }
}

// Appends the values to a record. Pass them in the types in which they are stored:
//
//   AppendLittleEndian(blob, std::uint16_t{1}, constants.delay, constants.interval);
//
// Of a vector, the elements are appended; their number is a value of its own (StoredCount).
template <class... T>
void AppendLittleEndian(std::vector<unsigned char>& blob, const T&... values) {
  const auto append = [&blob](const auto& value) {
    if constexpr (requires { value.begin(); }) {
      for (const auto& element : value) AppendLittleEndian(blob, element);
    } else {
      const auto bytes = ToLittleEndian(value);
      blob.insert(blob.end(), bytes.begin(), bytes.end());
    }
  };
  try {
    (append(values), ...);
  } catch (const std::exception&) {
    throw CQTXBaseException(CQTXBaseException::WRITE_FAILED);
  }
}

// The number of elements of an array as records store it, in 16 bits. What does not fit throws a
// CQTXBaseException WRITE_FAILED.
inline std::uint16_t StoredCount(std::size_t count) {
  if (count > UINT16_MAX) throw CQTXBaseException(CQTXBaseException::WRITE_FAILED);
  return static_cast<std::uint16_t>(count);
}

// Reads values out of a record and never beyond its end: what would not fit throws a
// CQTXBaseException READ_FAILED.
class LittleEndianReader {
 public:
  explicit LittleEndianReader(std::span<const unsigned char> record) : m_record(record) {}

  template <class... T>
  void Read(T&... values) {
    ((values = Next<T>()), ...);
  }

  template <class T>
  std::vector<T> ReadVector(std::size_t count) {
    if (count > Remaining() / sizeof(T)) throw CQTXBaseException(CQTXBaseException::READ_FAILED);
    std::vector<T> values(count);
    for (T& value : values) value = Next<T>();
    return values;
  }

  // An array that stands anywhere behind the start of a record. Records give its offset from their
  // start and its length; one of them is 0 when there is none.
  template <class T>
  std::vector<T> ReadArray(std::size_t recordStart, std::uint32_t offset, std::size_t count) {
    if (offset == 0 || count == 0) return {};
    Seek(recordStart + offset);
    return ReadVector<T>(count);
  }

  // The place of the next value, counted from the start of the record.
  std::size_t Position() const { return m_position; }
  void Seek(std::size_t position) {
    if (position > m_record.size()) throw CQTXBaseException(CQTXBaseException::READ_FAILED);
    m_position = position;
  }
  std::size_t Remaining() const { return m_record.size() - m_position; }

 private:
  template <class T>
  T Next() {
    if (Remaining() < sizeof(T)) throw CQTXBaseException(CQTXBaseException::READ_FAILED);
    std::array<unsigned char, sizeof(T)> bytes;
    std::ranges::copy(m_record.subspan(m_position, sizeof(T)), bytes.begin());
    m_position += sizeof(T);
    return FromLittleEndian<T>(bytes);
  }

  std::span<const unsigned char> m_record;
  std::size_t m_position = 0;
};

}  // namespace ZELM::QTX::internal
