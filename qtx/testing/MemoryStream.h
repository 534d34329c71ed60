/*
 * Keeps one byte vector that grows at its end with each write and is read from a separate
 * position, which starts at 0. A test can therefore write objects and read them back from the
 * start without a seek in between.
 */
#pragma once

#include <cstring>
#include <stdexcept>
#include <vector>

#include "qtx/foundation/BinaryBase.h"

namespace ZELM::HVK::GENERIC {

// A stream of objects in memory, for tests. Reading past the end throws a std::runtime_error.
class MemoryStream : public OBinaryBase, public IBinaryBase {
 public:
  explicit MemoryStream(std::vector<unsigned char> bytes = {}) : m_bytes(std::move(bytes)) {}

  const std::vector<unsigned char>& Bytes() const { return m_bytes; }

  // Appends wherever the position stands, so a seek affects reading only.
  void write(const void* buffer, unsigned int byteCount) override {
    const auto* bytes = static_cast<const unsigned char*>(buffer);
    m_bytes.insert(m_bytes.end(), bytes, bytes + byteCount);
  }
  void read(void* buffer, unsigned int byteCount) override {
    // Checked before the copy, so a read that fails here leaves the buffer and the position as
    // they were.
    if (m_bytes.size() - m_position < byteCount) throw std::runtime_error("end of stream");
    std::memcpy(buffer, m_bytes.data() + m_position, byteCount);
    m_position += byteCount;
  }
  std::int64_t tell() override { return m_position; }
  void seek(std::int64_t position) override { m_position = position; }
  bool eof() override { return m_position == m_bytes.size(); }

 private:
  std::vector<unsigned char> m_bytes;
  std::size_t m_position = 0;
};

}  // namespace ZELM::HVK::GENERIC
