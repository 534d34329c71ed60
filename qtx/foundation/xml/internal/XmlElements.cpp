#include "qtx/foundation/xml/internal/XmlElements.h"

#include <array>
#include <charconv>
#include <cmath>

namespace ZELM::QTX::internal {

namespace {

std::string ExactDouble(double value) {
  constexpr std::size_t kFewestDecimals = 6, kLongestText = 350;
  std::array<char, kLongestText> buffer;
  const auto [end, ignored] =
      std::to_chars(buffer.data(), buffer.data() + buffer.size(), value, std::chars_format::fixed);
  std::string text(buffer.data(), end);
  if (text.find('.') == text.npos) text += '.';
  const std::size_t decimals = text.size() - text.find('.') - 1;
  if (decimals < kFewestDecimals) text.append(kFewestDecimals - decimals, '0');
  return text;
}

}  // namespace

std::string StoredDouble(double value, int decimals) {
  if (std::isnan(value)) return "1.#QNAN";
  if (std::isinf(value)) return value < 0.0 ? "-1.#INF" : "1.#INF";
  return decimals == kExactDecimals ? ExactDouble(value) : FormatFixed(value, decimals);
}

double ParseStoredDouble(std::string_view text) {
  const std::size_t start = text.find_first_not_of(" \t\r\n\v\f+-");
  const bool hasDigits =
      start != text.npos && (text[start] == '.' || ('0' <= text[start] && text[start] <= '9'));
  return hasDigits ? ParseLeadingDouble(text) : 0.0;
}

}  // namespace ZELM::QTX::internal
