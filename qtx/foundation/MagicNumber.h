#pragma once

#include <cstdint>
#include <string>

namespace ZELM::HVK::GENERIC {

class IBinaryBase;

// The number at the head of a stored object that tells its class. It is computed from the class
// name. A class keeps its own as a static object: that also enters the name in a registry of the
// process, so that an error can name the class that was found and the one that was expected.
class CMagicNumber {
 public:
  // Holds 0, which stands for no class.
  CMagicNumber() = default;
  explicit CMagicNumber(const char* className);

  std::uint32_t Value() const { return m_value; }

  // The class name last registered under a number, or "<unknown number>".
  static std::string ClassName(std::uint32_t value);
  std::string ClassName() const { return ClassName(m_value); }

  // Throws a CHvkSuppException WRONG_MAGIC_NUMBER when a number found in a stream is not this one.
  void Check(std::uint32_t found) const;

  // Checks the next number of the stream, or takes it over when there is none here yet.
  IBinaryBase& Deserialize(IBinaryBase& stream);

 private:
  std::uint32_t m_value = 0;
};

// The version of a stored object. Without numbers it is not initialized, and every use of them
// throws a CHvkSuppException.
class CVersionNumber {
 public:
  CVersionNumber() = default;
  CVersionNumber(std::uint16_t majorNumber, std::uint16_t minorNumber)
      : m_major(majorNumber), m_minor(minorNumber), m_isInitialized(true) {}

  bool IsInitialized() const { return m_isInitialized; }
  std::uint16_t GetMajorNumber() const;
  std::uint16_t GetMinorNumber() const;

  // Such as "1.2" and 0x00010002.
  std::string AsString() const;
  std::uint32_t AsLong() const;

  bool operator==(const CVersionNumber& other) const;
  bool operator>(const CVersionNumber& other) const { return AsLong() > other.AsLong(); }

 private:
  void Require(int codeOfMissingNumbers) const;

  std::uint16_t m_major = 0;
  std::uint16_t m_minor = 0;
  bool m_isInitialized = false;
};

}  // namespace ZELM::HVK::GENERIC
