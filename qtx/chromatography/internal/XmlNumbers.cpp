/*
 * Writes numbers as the text of child elements and reads them back. A reader leaves its output
 * untouched and returns false when it finds no child with the tag.
 */
#include "qtx/chromatography/internal/XmlNumbers.h"

#include <cstdlib>
#include <limits>
#include <string>

#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX::internal {

void AddXmlNumber(CMarkupSTL& xml, const char* tag, double value) {
  xml.AddChildElem(tag, FormatDouble(value, 25).c_str());
}

void AddXmlNumber(CMarkupSTL& xml, const char* tag, unsigned int value) {
  // The cast makes large values negative: 4294967295 is written as -1, which ReadXmlNumber wraps
  // back to 4294967295.
  xml.AddChildElem(tag, std::to_string(static_cast<int>(value)).c_str());
}

bool ReadXmlNumber(CMarkupSTL& xml, const char* tag, double& value) {
  if (!xml.FindChildElem(tag)) return false;
  value = ParseLeadingDouble(xml.GetChildData());
  return true;
}

bool ReadXmlNumber(CMarkupSTL& xml, const char* tag, unsigned int& value) {
  if (!xml.FindChildElem(tag)) return false;
  // Negative numbers wrap around; those of more than 32 bits give the largest.
  constexpr long long kLargest = std::numeric_limits<unsigned int>::max();
  // strtoll stops at the limits of long long when the text has too many digits, so such text still
  // fails the range test below.
  const long long number = std::strtoll(xml.GetChildData().c_str(), nullptr, 10);
  value = static_cast<unsigned int>(-kLargest <= number && number <= kLargest ? number : kLargest);
  return true;
}

}  // namespace ZELM::QTX::internal
