#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ZELM::QTX::internal {

// What the readers and writers of formulas share. None of it depends on the locale.

// A count with six significant digits, never with an exponent, which formulas do not know. From a
// million up it has all digits before the point.
std::string FormatCount(double count);

// Takes a finite number, and the blanks before it, off the front of the text. Without one the text
// stays. "2Er" gives 2 and leaves "Er".
std::optional<double> TakeNumber(std::string_view& text);

// The pieces between the separators that are not empty.
std::vector<std::string_view> Pieces(std::string_view text, std::string_view separators);

}  // namespace ZELM::QTX::internal
