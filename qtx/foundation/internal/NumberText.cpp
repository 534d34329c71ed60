/*
 * Converts numbers to text and back with std::to_chars and std::from_chars, which ignore the
 * locale. The parsers for leading numbers cut the text down to its numeric part and hand that to
 * the whole-text parsers, so both kinds share the rules for signs and for numbers out of range.
 * The formatters write into local arrays large enough for their longest result.
 */
#include "qtx/foundation/internal/NumberText.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <limits>

namespace ZELM::QTX::internal {
namespace {

// The sign, 309 digits of the largest double, the point and the decimals.
constexpr int kMaxDecimals = 1100;
constexpr std::size_t kLongestNumber = 1 + 309 + 1 + kMaxDecimals;

// Capping the precision keeps the longest result within the array, which is why the status of
// to_chars is not looked at.
std::string Format(double value, std::chars_format format, int precision) {
  std::array<char, kLongestNumber> text;
  const auto end = std::to_chars(text.data(), text.data() + text.size(), value, format,
                                 std::min(precision, kMaxDecimals));
  return std::string(text.data(), end.ptr);
}

// from_chars accepts no leading plus. "+-1" keeps its plus and so fails instead of reading as -1.
std::string_view WithoutPlus(std::string_view text) {
  const bool plus = text.size() > 1 && text[0] == '+' && text[1] != '-';
  return plus ? text.substr(1) : text;
}

// Old runtimes wrote "1.#INF", "1.#QNAN" and "-1.#IND", the latter cut or filled with digits to the
// wanted length.
std::optional<double> ParseOldSpelling(std::string_view text) {
  const bool negative = text.starts_with('-');
  if (negative) text.remove_prefix(1);
  if (!text.starts_with("1.#")) return std::nullopt;
  text.remove_prefix(3);
  // Comparing only the beginning lets padding through, as in "INF00".
  if (text.starts_with("INF")) {
    const double infinity = std::numeric_limits<double>::infinity();
    return negative ? -infinity : infinity;
  }
  if (text.starts_with("QNAN") || text.starts_with("SNAN") || text.starts_with("IND")) {
    return std::numeric_limits<double>::quiet_NaN();
  }
  return std::nullopt;
}

}  // namespace

std::optional<double> ParseDouble(std::string_view text) {
  text = WithoutPlus(text);
  double value = 0.0;
  const char* end = text.data() + text.size();
  const auto [rest, status] = std::from_chars(text.data(), end, value);
  // Of "1.#INF" from_chars reads just "1.", so old spellings arrive here along with texts such as
  // "1.5x", which then give nothing.
  if (rest != end || text.empty()) return ParseOldSpelling(text);
  // from_chars leaves the value untouched when it is out of range, so the text itself must tell
  // whether it was too large or too small.
  if (status == std::errc::result_out_of_range) {
    const bool negative = text.starts_with('-');
    const std::size_t exponent = text.find_first_of("eE");
    // The sign of an exponent decides: "1e-999" becomes 0. Without an exponent, a first nonzero
    // digit behind the point means too small; without a point, find gives npos and the number
    // counts as too large.
    const bool tooSmall = exponent != text.npos ? text[exponent + 1] == '-'
                                                : text.find_first_of("123456789") > text.find('.');
    value = tooSmall ? 0.0 : std::numeric_limits<double>::infinity();
    return negative ? -value : value;
  }
  if (status != std::errc()) return std::nullopt;
  return value;
}

double ParseLeadingDouble(std::string_view text) {
  // For a text of blanks the search gives npos; min limits it to the size, since remove_prefix
  // must not go past the end.
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n\v\f"), text.size()));
  text = WithoutPlus(text);
  // Has to come first, as from_chars would take the "1." of "1.#INF" for the number 1.
  if (const auto special = ParseOldSpelling(text)) return *special;
  double ignored = 0.0;
  // Only the end of the match matters here: "12.5 Da" is cut to "12.5". Without a match the cut
  // text is empty and the result 0.
  const char* rest = std::from_chars(text.data(), text.data() + text.size(), ignored).ptr;
  return ParseDouble(text.substr(0, rest - text.data())).value_or(0.0);
}

std::optional<std::int32_t> ParseInt(std::string_view text) {
  text = WithoutPlus(text);
  std::int32_t value = 0;
  const char* end = text.data() + text.size();
  const auto [rest, status] = std::from_chars(text.data(), end, value);
  // Digits that overflow are still matched to the end and go on to the limits below, while "12.0"
  // stops at the point and is refused.
  if (rest != end || status == std::errc::invalid_argument) return std::nullopt;
  if (status == std::errc::result_out_of_range) {
    using Limits = std::numeric_limits<std::int32_t>;
    return text.starts_with('-') ? Limits::min() : Limits::max();
  }
  return value;
}

std::int32_t ParseLeadingInt(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n\v\f"), text.size()));
  // Skips one sign so that the search for the end of the digits does not stop at it; a sign alone
  // then fails in ParseInt and gives 0.
  const std::size_t firstDigit = text.starts_with('+') || text.starts_with('-') ? 1 : 0;
  return ParseInt(text.substr(0, text.find_first_not_of("0123456789", firstDigit))).value_or(0);
}

std::string FormatDouble(double value, int significantDigits) {
  return Format(value, std::chars_format::general, significantDigits);
}

std::string FormatFixed(double value, int decimals) {
  return Format(value, std::chars_format::fixed, decimals);
}

std::string FormatHex(std::uint32_t value) {
  // 32 bits take at most 8 hexadecimal digits.
  std::array<char, 8> text;
  const auto end = std::to_chars(text.data(), text.data() + text.size(), value, 16);
  return std::string(text.data(), end.ptr);
}

}  // namespace ZELM::QTX::internal
