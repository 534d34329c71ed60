#pragma once

#include <string>
#include <utility>
#include <vector>

namespace ZELM::SUMFORMULA {

// How a formula text is written. All three know groups in parentheses, which are multiplied out,
// and groups in square brackets, which stay one entry.
enum SYMBOLTYPE : int {
  CHEMICAL_FORMULA = 1,    // C6H12O6, ^13C2, C{13,100}, and also _Glu; and :G
  SINGLE_LETTER_CODE = 2,  // GGA, whose letters become the codes :G and :A
  USER_COMPONENTS = 3,     // _Glu;2_Gly;
};

// A name with its count, which may be fractional, zero or negative.
using Token = std::pair<std::string, double>;
using Composition = std::vector<Token>;

// Pairs of a key and the formula that it stands for: ("G", "C2H3NO") serves :G and _G; alike.
using UserDefinitions = std::vector<std::pair<std::string, std::string>>;

}  // namespace ZELM::SUMFORMULA
