#include "qtx/foundation/xml/internal/XmlElements.h"

#include <cmath>

namespace ZELM::QTX::internal {

std::string StoredDouble(double value, int decimals) {
  if (std::isnan(value)) return "1.#QNAN";
  if (std::isinf(value)) return value < 0.0 ? "-1.#INF" : "1.#INF";
  return FormatFixed(value, decimals);
}

double ParseStoredDouble(std::string_view text) {
  const std::size_t start = text.find_first_not_of(" \t\r\n\v\f+-");
  const bool hasDigits =
      start != text.npos && (text[start] == '.' || ('0' <= text[start] && text[start] <= '9'));
  return hasDigits ? ParseLeadingDouble(text) : 0.0;
}

}  // namespace ZELM::QTX::internal
