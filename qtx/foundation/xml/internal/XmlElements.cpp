/*
 * StoredDouble() reads its own text back to measure what rounding lost, and ParseStoredDouble()
 * lets only text that starts like a number, after blanks and signs, reach the parser.
 */
#include "qtx/foundation/xml/internal/XmlElements.h"

#include <array>
#include <charconv>
#include <cmath>

namespace ZELM::QTX::internal {

std::string StoredDouble(double value, int decimals) {
  if (std::isnan(value)) return "1.#QNAN";
  if (std::isinf(value)) return value < 0.0 ? "-1.#INF" : "1.#INF";
  constexpr double kLargestLoss = 0.01;
  const std::string text = FormatFixed(value, decimals);
  const double loss = std::abs(ParseLeadingDouble(text) - value);
  if (loss <= kLargestLoss * std::abs(value)) return text;
  // The shortest fixed form of 5e-324 takes 326 characters and a sign adds one, so 350 are enough.
  std::array<char, 350> all;
  const auto end = std::to_chars(all.begin(), all.end(), value, std::chars_format::fixed);
  return std::string(all.begin(), end.ptr);
}

double ParseStoredDouble(std::string_view text) {
  const std::size_t start = text.find_first_not_of(" \t\r\n\v\f+-");
  const bool hasDigits =
      start != text.npos && (text[start] == '.' || ('0' <= text[start] && text[start] <= '9'));
  return hasDigits ? ParseLeadingDouble(text) : 0.0;
}

}  // namespace ZELM::QTX::internal
