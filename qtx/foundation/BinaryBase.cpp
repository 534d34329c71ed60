/*
 * Moves magic numbers and versions through binary streams by way of the typed operators, and
 * refuses a stored version that differs from the expected one.
 */
#include "qtx/foundation/BinaryBase.h"

#include "qtx/foundation/HvkException.h"

namespace ZELM::HVK::GENERIC {

OBinaryBase& operator<<(OBinaryBase& stream, const CMagicNumber& magic) {
  return stream << magic.Value();
}

OBinaryBase& operator<<(OBinaryBase& stream, const CVersionNumber& version) {
  // Checked before the first write, so a refused version leaves no bytes behind.
  if (!version.IsInitialized()) throw CHvkSuppException(CHvkSuppException::NO_VERSION_TO_WRITE);
  return stream << version.GetMajorNumber() << version.GetMinorNumber();
}

IBinaryBase& operator>>(IBinaryBase& stream, const CMagicNumber& expected) {
  std::uint32_t found = 0;
  stream >> found;
  // The number is already consumed when it is checked.
  expected.Check(found);
  return stream;
}

IBinaryBase& operator>>(IBinaryBase& stream, CVersionNumber& version) {
  std::uint16_t majorNumber = 0, minorNumber = 0;
  stream >> majorNumber >> minorNumber;
  const CVersionNumber found(majorNumber, minorNumber);
  if (version.IsInitialized() && version != found) {
    throw CHvkSuppException(CHvkSuppException::WRONG_VERSION,
                            "Found V" + found.AsString() + " but expecting V" + version.AsString());
  }
  // Reached only after the comparison, so a mismatch leaves the caller's version unchanged.
  version = found;
  return stream;
}

}  // namespace ZELM::HVK::GENERIC
