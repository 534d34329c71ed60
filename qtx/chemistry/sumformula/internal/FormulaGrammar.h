#pragma once

#include <string>

#include "qtx/chemistry/sumformula/SymbolType.h"

namespace ZELM::SUMFORMULA {

// The names of a formula text with their summed counts, in the byte order of the names. What the
// grammar does not know is skipped. Brackets that do not pair, nested square brackets and an
// unknown type give nothing.
Composition ParseComposition(const std::string& text, SYMBOLTYPE type);

// Hill's order; equal names by their counts.
bool ElementOrderLess(const Token& a, const Token& b);

// Sorts the composition into that order and gives its canonical text, such as "C 6 H 12 O 6 ".
std::string FormatComposition(Composition& composition);

}  // namespace ZELM::SUMFORMULA
