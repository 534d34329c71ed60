/*
 * Turns counts into formula text and takes numbers and words back out of such text.
 */
#include "qtx/chemistry/internal/FormulaText.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX::internal {

std::string FormatCount(double count) {
  constexpr int kDigits = 6;
  std::string text = FormatDouble(count, kDigits);
  const std::size_t exponent = text.find('e');
  if (exponent == text.npos) return text;
  if (std::abs(count) > 1.0) return FormatFixed(count, 0);
  // Five decimals less the exponent keep six significant digits: 1.23456e-05 needs 5 + 5 = 10 and
  // becomes 0.0000123456.
  text = FormatFixed(count, kDigits - 1 - *ParseInt(text.substr(exponent + 1)));
  text.erase(text.find_last_not_of('0') + 1);
  return text;
}

std::optional<double> TakeNumber(std::string_view& text) {
  std::string_view rest = text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
  // std::from_chars refuses a leading plus. The second test keeps "+-3" from being read as -3.
  if (rest.starts_with('+') && !rest.starts_with("+-")) rest.remove_prefix(1);
  double number = 0.0;
  const auto [end, status] = std::from_chars(rest.data(), rest.data() + rest.size(), number);
  // std::from_chars also accepts "inf" and "nan", which are no counts.
  if (status != std::errc() || !std::isfinite(number)) return std::nullopt;
  text = rest.substr(end - rest.data());
  return number;
}

std::vector<std::string_view> Pieces(std::string_view text, std::string_view separators) {
  std::vector<std::string_view> pieces;
  for (std::size_t start = text.find_first_not_of(separators); start != text.npos;) {
    const std::size_t end = text.find_first_of(separators, start);
    pieces.push_back(text.substr(start, end - start));
    // After the last piece `end` is npos, so this search gives npos too and ends the loop.
    start = text.find_first_not_of(separators, end);
  }
  return pieces;
}

}  // namespace ZELM::QTX::internal
