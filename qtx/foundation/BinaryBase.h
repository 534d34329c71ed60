#pragma once

#include <concepts>
#include <cstdint>

#include "qtx/foundation/MagicNumber.h"
#include "qtx/foundation/internal/LittleEndian.h"

namespace ZELM::QTX::internal {

// The types that streams write: each has one size everywhere.
template <class T>
concept StreamValue = std::same_as<T, bool> || std::same_as<T, char> ||
    std::same_as<T, signed char> || std::same_as<T, unsigned char> ||
    std::same_as<T, std::int16_t> || std::same_as<T, std::uint16_t> ||
    std::same_as<T, std::int32_t> || std::same_as<T, std::uint32_t> || std::same_as<T, double>;

}  // namespace ZELM::QTX::internal

namespace ZELM::HVK::GENERIC {

// Binary streams of objects. The host derives its streams from OBinaryBase and IBinaryBase and
// reports failures in its own way; the operators below move typed values through them. A stored
// object begins with the magic number of its class and its version; its values follow without gaps,
// the least significant byte of each first.

class BinaryBase {
 public:
  // A set of flags. Flag 2 asks for sizes of 64 instead of 32 bits; no operator here stores sizes.
  int GetMode() const { return m_mode; }

 protected:
  explicit BinaryBase(int mode = 1) : m_mode(mode) {}
  BinaryBase(const BinaryBase&) = default;
  ~BinaryBase() = default;

 private:
  int m_mode;
};

// As for every virtual base, the mode is set by the constructor of the host's class.
class OBinaryBase : public virtual BinaryBase {
 public:
  OBinaryBase() = default;
  explicit OBinaryBase(int mode) : BinaryBase(mode) {}

  virtual void write(const void* buffer, unsigned int byteCount) = 0;
  virtual ~OBinaryBase() = default;
};

class IBinaryBase : public virtual BinaryBase {
 public:
  IBinaryBase() = default;
  explicit IBinaryBase(int mode) : BinaryBase(mode) {}

  virtual void read(void* buffer, unsigned int byteCount) = 0;

  // The library reads every stream from its start to its end and calls none of these.
  virtual std::int64_t tell() = 0;
  virtual void seek(std::int64_t position) = 0;
  virtual bool eof() = 0;

  virtual ~IBinaryBase() = default;
};

template <QTX::internal::StreamValue T>
OBinaryBase& operator<<(OBinaryBase& stream, T value) {
  const auto bytes = QTX::internal::ToLittleEndian(value);
  stream.write(bytes.data(), bytes.size());
  return stream;
}

template <class T>
requires QTX::internal::StreamValue<T> || std::same_as<T, std::int64_t> ||
    std::same_as<T, std::uint64_t>
        IBinaryBase& operator>>(IBinaryBase& stream, T& value) {
  auto bytes = QTX::internal::ToLittleEndian(T{});
  stream.read(bytes.data(), bytes.size());
  value = QTX::internal::FromLittleEndian<T>(bytes);
  return stream;
}

OBinaryBase& operator<<(OBinaryBase& stream, const CMagicNumber& magic);

// Throws a CHvkSuppException NO_VERSION_TO_WRITE when the version is not initialized.
OBinaryBase& operator<<(OBinaryBase& stream, const CVersionNumber& version);

// Reads a magic number and throws a CHvkSuppException WRONG_MAGIC_NUMBER when it is not the
// expected one.
IBinaryBase& operator>>(IBinaryBase& stream, const CMagicNumber& expected);

// Reads a version. A version that is not initialized takes it over; any other must equal it, or a
// CHvkSuppException WRONG_VERSION is thrown.
IBinaryBase& operator>>(IBinaryBase& stream, CVersionNumber& version);

}  // namespace ZELM::HVK::GENERIC
