/*
 * Computes class numbers from names, compares them with numbers found in a stream and guards the
 * numbers of a version. Constructing a CMagicNumber from a name also enters the name in the
 * registry; Check() comes back to it through Describe() to put both names into its error. The
 * registry is shared by the whole process and takes its lock for entering and for looking up. The
 * accessors of a version pass through Require() first, each with its own code.
 */
#include "qtx/foundation/MagicNumber.h"

#include <bit>
#include <map>
#include <mutex>
#include <string_view>

#include "qtx/foundation/BinaryBase.h"
#include "qtx/foundation/HvkException.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::HVK::GENERIC {
namespace {

class ClassRegistry {
 public:
  // Made on first use, which is during the construction of static objects.
  static ClassRegistry& Instance() {
    static ClassRegistry registry;
    return registry;
  }

  void Enter(std::uint32_t magic, std::string_view className) {
    const std::lock_guard lock(m_mutex);
    // Two names can share a number; the later one then replaces the earlier.
    m_names[magic] = className;
  }

  // Returns a copy, since the entry may be overwritten once the lock is released.
  std::string Name(std::uint32_t magic) {
    const std::lock_guard lock(m_mutex);
    const auto entry = m_names.find(magic);
    return entry != m_names.end() ? entry->second : "<unknown number>";
  }

 private:
  std::mutex m_mutex;
  std::map<std::uint32_t, std::string> m_names;
};

// A rolling 16-bit hash of the name, framed by a constant, with the length mixed in.
std::uint32_t MagicOf(std::string_view className) {
  std::uint16_t hash = 0;
  for (const unsigned char c : className) hash = std::rotl(std::uint16_t(hash ^ c), 1);
  // The shift drops the top digit of the constant: "A" hashes to 0x82, which gives 0xBFA00820 and,
  // with length 1, 0xBFA00821. A length above 15 reaches into the digits of the hash.
  return ((0xFBFA0000u | hash) << 4) ^ static_cast<std::uint32_t>(className.size());
}

std::string Describe(std::uint32_t magic) {
  return "0x" + QTX::internal::FormatHex(magic) + " (" + CMagicNumber::ClassName(magic) + ")";
}

}  // namespace

CMagicNumber::CMagicNumber(const char* className) {
  const std::string_view name = className != nullptr ? className : "";
  m_value = MagicOf(name);
  ClassRegistry::Instance().Enter(m_value, name);
}

std::string CMagicNumber::ClassName(std::uint32_t value) {
  return ClassRegistry::Instance().Name(value);
}

void CMagicNumber::Check(std::uint32_t found) const {
  // The place that this message has always named, whatever file it is thrown from.
  constexpr const char* kSourceFile = ".\\Magic";
  constexpr int kSourceLine = 239;
  if (found == m_value) return;
  throw CHvkSuppException(CHvkSuppException::WRONG_MAGIC_NUMBER,
                          "Found " + Describe(found) + " but expected " + Describe(m_value),
                          kSourceFile, kSourceLine);
}

IBinaryBase& CMagicNumber::Deserialize(IBinaryBase& stream) {
  // 0 means that no number was set yet. One taken over from the stream enters no name in the
  // registry.
  if (m_value != 0) return stream >> *this;
  return stream >> m_value;
}

void CVersionNumber::Require(int codeOfMissingNumbers) const {
  if (!m_isInitialized) throw CHvkSuppException(codeOfMissingNumbers);
}

std::string CVersionNumber::AsString() const {
  Require(CHvkSuppException::NO_VERSION_AS_STRING);
  return std::to_string(m_major) + "." + std::to_string(m_minor);
}

std::uint32_t CVersionNumber::AsLong() const {
  Require(CHvkSuppException::NO_VERSION_AS_LONG);
  // The major number fills the upper half, so comparing the results orders by it first.
  return std::uint32_t{m_major} << 16 | m_minor;
}

std::uint16_t CVersionNumber::GetMajorNumber() const {
  Require(CHvkSuppException::NO_MAJOR_NUMBER);
  return m_major;
}

std::uint16_t CVersionNumber::GetMinorNumber() const {
  Require(CHvkSuppException::NO_MINOR_NUMBER);
  return m_minor;
}

bool CVersionNumber::operator==(const CVersionNumber& other) const {
  // Comes before the checks, so a version without numbers equals itself instead of throwing.
  if (this == &other) return true;
  Require(CHvkSuppException::NO_VERSION_TO_COMPARE);
  other.Require(CHvkSuppException::NO_VERSION_TO_COMPARE);
  return AsLong() == other.AsLong();
}

}  // namespace ZELM::HVK::GENERIC
