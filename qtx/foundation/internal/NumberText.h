#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace ZELM::QTX::internal {

// Numbers as text, whatever the locale of the process.

// The number that the whole text spells, a leading plus sign allowed. Knows "inf", "nan" and the
// spellings of old files such as "1.#INF" and "-1.#IND".
std::optional<double> ParseDouble(std::string_view text);

// The number that the text starts with, behind blanks; 0 without one.
double ParseLeadingDouble(std::string_view text);

// Numbers outside the range give its nearest limit.
std::optional<std::int32_t> ParseInt(std::string_view text);

// The integer that the text starts with, behind blanks; 0 without one.
std::int32_t ParseLeadingInt(std::string_view text);

// As printf's "%.*g" and "%.*f".
std::string FormatDouble(double value, int significantDigits);
std::string FormatFixed(double value, int decimals);

// As printf's "%x".
std::string FormatHex(std::uint32_t value);

}  // namespace ZELM::QTX::internal
