#pragma once

#include <string>
#include <vector>

namespace ZELM::QTX {

// The formula reader of building blocks. Unlike CSumFormula it skips nothing: whatever is no count
// becomes a symbol, for the periodic table to refuse. A comma serves as a decimal point, and white
// space means nothing. Braces belong to the symbol before them: C{13,99}.
class CParsingTools {
 public:
  // Multiplies out groups in parentheses: C2(CH3)2O becomes C2C2H6O. False for an empty formula,
  // parentheses that do not pair, and a group whose counts are no numbers.
  static bool ParseBrackets(const std::string& formula, std::string& expanded);

  // The symbols of a formula without groups, in the order in which they appear, with their summed
  // counts. False when a count is no number.
  static bool ParseSimpleFormula(const std::string& formula, std::vector<std::string>& symbols,
                                 std::vector<double>& counts);

  // Whether this can be the symbol of an element: letters with at most one capital, which comes
  // first, and either a mass number in front (^13C) or one modifier (#C).
  static bool CheckSymbol(const std::string& symbol);

  static bool IsModifierSymbol(char c) {
    return c == '#' || c == '\'' || c == '*' || c == '@' || c == '`';
  }
  static bool IsIsotopeSymbol(char c) { return c == '^'; }
};

}  // namespace ZELM::QTX
