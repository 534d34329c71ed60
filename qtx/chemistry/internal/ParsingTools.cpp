/*
 * Reads formulas in two passes. ParseBrackets first multiplies out the groups and leaves a flat
 * text; ParseSimpleFormula then sums the counts of that text by symbol. Both rest on ReadCounts,
 * which has Normalised split the text into alternating symbols and counts. CheckSymbol stands
 * apart and judges a single symbol by its characters alone.
 */
#include "qtx/chemistry/internal/ParsingTools.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/chemistry/internal/FormulaText.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

bool IsUpper(char c) { return 'A' <= c && c <= 'Z'; }
bool IsLower(char c) { return 'a' <= c && c <= 'z'; }
bool IsDigit(char c) { return '0' <= c && c <= '9'; }
bool IsNumeric(char c) { return IsDigit(c) || c == '.' || c == ','; }

std::string WithoutSpace(std::string text) {
  std::erase_if(text, [](char c) { return c == ' ' || ('\t' <= c && c <= '\r'); });
  return text;
}

// The formula as symbols and counts in turn, with blanks between them: CH4 becomes "C 1 H 4".
std::string Normalised(const std::string& formula) {
  // Digits are a count except after a caret, where they belong to the symbol until a capital ends
  // the mass number, and in braces, which are copied as they are. So ^13CH4 becomes "^13C 1 H 4",
  // and C{13,99}H2 becomes "C{13,99} 1 H 2".
  std::string words;
  bool inCount = false;
  bool inMassNumber = false;
  bool inBraces = false;
  char before = ' ';
  for (const char c : WithoutSpace(formula)) {
    if (inBraces || c == '{') {
      inBraces = c != '}';
      words += c;
      before = c;
      continue;
    }
    const bool isCaret = CParsingTools::IsIsotopeSymbol(c);
    if (inMassNumber) {
      inMassNumber = !IsUpper(c);
    } else {
      inMassNumber = isCaret;
      if (IsNumeric(c) != inCount) words += ' ';
      inCount = IsNumeric(c);
    }
    const bool startsSymbol = IsUpper(c) || isCaret || CParsingTools::IsModifierSymbol(c);
    // A symbol that directly follows another one shows that the earlier symbol had no count, which
    // means 1.
    if (startsSymbol && (IsUpper(before) || IsLower(before) || before == '}')) words += " 1 ";
    words += c == ',' ? '.' : c;
    before = c;
  }
  if (!words.empty() && !IsNumeric(before)) words += " 1";
  return words;
}

// False when a count is no number; what stands before it has been read then.
bool ReadCounts(const std::string& formula, CountedList<std::string>& composition) {
  const std::string text = Normalised(formula);
  const std::vector<std::string_view> words = Pieces(text, " ");
  // Words go in pairs of symbol and count. "2H" gives the words 2, H and 1 and fails because H is
  // no number.
  for (std::size_t i = 0; i + 1 < words.size(); i += 2) {
    std::string_view rest = words[i + 1];
    const std::optional<double> count = TakeNumber(rest);
    // What is left after the number makes the count invalid, as in 1.2.3.
    if (!count || !rest.empty() || *count < 0.0) return false;
    AddCount(composition, std::string(words[i]), *count);
  }
  // An odd word is a symbol without a count, as the lone "^13" leaves it.
  return words.size() % 2 == 0;
}

// Rewrites the text from `start` on with its counts multiplied. A multiplier without digits is 1.
bool MultiplyTail(std::string& text, std::size_t start, std::string multiplier) {
  std::ranges::replace(multiplier, ',', '.');
  const bool hasDigits = std::ranges::any_of(multiplier, IsDigit);
  const std::optional<double> factor = hasDigits ? ParseDouble(multiplier) : 1.0;
  CountedList<std::string> group;
  if (!factor || !ReadCounts(text.substr(start), group)) return false;
  MultiplyCounts(group, *factor);
  text.resize(start);
  for (const auto& [symbol, count] : group) {
    // The product may overflow, and infinity cannot be written as a count.
    if (!std::isfinite(count)) return false;
    text += symbol + FormatCount(count);
  }
  return true;
}

}  // namespace

bool CParsingTools::ParseBrackets(const std::string& formula, std::string& expanded) {
  if (formula.empty()) return false;
  expanded = WithoutSpace(formula);
  std::string flat;
  // A stack, so that the innermost group closes first. Rewriting its tail leaves the starts of the
  // outer groups valid: ((CH3)2N)2 becomes (C2H6N)2 and then C4H12N2.
  std::vector<std::size_t> openGroups;  // where each starts in the flat text
  for (auto next = expanded.cbegin(); next != expanded.cend();) {
    const char c = *next++;
    if (c == '(') {
      openGroups.push_back(flat.size());
    } else if (c != ')') {
      flat += c;
    } else {
      if (openGroups.empty()) return false;
      const std::string multiplier(next, std::find_if_not(next, expanded.cend(), IsNumeric));
      next += multiplier.size();
      // A group taken once stays as written, so its counts are neither merged nor rounded to six
      // digits.
      const bool once = multiplier.empty() || multiplier == "1";
      if (!once && !MultiplyTail(flat, openGroups.back(), multiplier)) return false;
      openGroups.pop_back();
    }
  }
  if (!openGroups.empty()) return false;
  expanded = std::move(flat);
  return true;
}

bool CParsingTools::ParseSimpleFormula(const std::string& formula,
                                       std::vector<std::string>& symbols,
                                       std::vector<double>& counts) {
  CountedList<std::string> composition;
  const bool complete = ReadCounts(formula, composition);
  // The lists are replaced even on failure and then hold what was read before the bad count.
  symbols.clear();
  counts.clear();
  for (auto& [symbol, count] : composition) {
    symbols.push_back(std::move(symbol));
    counts.push_back(count);
  }
  return complete;
}

bool CParsingTools::CheckSymbol(const std::string& symbol) {
  struct Occurrence {
    std::ptrdiff_t count, first;
  };
  const auto find = [&](auto isOfClass) {
    const auto count = std::ranges::count_if(symbol, isOfClass);
    // A class that does not occur gets position 0, which the order tests below rely on when there
    // is no caret or digit.
    return Occurrence{count, count ? std::ranges::find_if(symbol, isOfClass) - symbol.begin() : 0};
  };
  const Occurrence upper = find(IsUpper), lower = find(IsLower), digit = find(IsNumeric);
  const Occurrence caret = find(IsIsotopeSymbol), modifier = find(IsModifierSymbol);
  // The classes do not overlap, so the sum equals the length only if no other character, such as a
  // brace, occurs.
  const auto known = upper.count + lower.count + digit.count + caret.count + modifier.count;
  return !symbol.empty() && known == std::ssize(symbol) && caret.count + modifier.count <= 1 &&
         upper.count <= 1 && (caret.count > 0) == (digit.count > 0) && caret.first <= digit.first &&
         digit.first <= upper.first && (lower.count == 0 || upper.first <= lower.first);
}

}  // namespace ZELM::QTX
