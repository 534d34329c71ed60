/*
 * A random position picks the element and a second draw picks the damage, so the same generator
 * state gives the same result.
 */
#pragma once

#include <array>
#include <random>
#include <string>

namespace ZELM::QTX::internal {

// The XML document with one element inside its root removed, doubled, or given another text.
inline std::string Garbled(std::string document, std::mt19937& random) {
  constexpr std::array kTexts = {"", "-1", "0", "7", "1e308", "99999999999", "1.#QNAN", "x"};
  std::size_t start = 0;
  do {
    // The search starts behind the first character, which spares a root that begins there. The
    // loop ends only if the document has another opening tag.
    start = document.find('<', 1 + random() % (document.size() - 1));
  } while (start == std::string::npos || document[start + 1] == '/');

  const std::size_t behindTag = document.find('>', start) + 1;
  const std::string endTag = "</" + document.substr(start + 1, behindTag - start - 1);
  const std::size_t endOfText = document.find(endTag, start);
  // A tag such as <b/> has no matching end tag, so it is removed alone.
  if (endOfText == std::string::npos) return document.erase(start, behindTag - start);
  const std::size_t length = endOfText + endTag.size() - start;
  switch (random() % 3) {
    case 0:
      return document.erase(start, length);
    case 1:
      return document.insert(start, document.substr(start, length));
    default:
      return document.replace(behindTag, endOfText - behindTag, kTexts[random() % kTexts.size()]);
  }
}

}  // namespace ZELM::QTX::internal
