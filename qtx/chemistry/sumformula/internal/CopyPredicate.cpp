/*
 * Supplies the regular expression for each way of writing a formula and turns its matches into
 * tokens. The predicates find the parts of a match by fixed group numbers, so the expressions and
 * the Group values must change together. Brackets become tokens of their own, a closing one with
 * the multiplier behind it; nothing is multiplied out here.
 */
#include "qtx/chemistry/sumformula/internal/CopyPredicate.h"

#include <optional>

#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::SUMFORMULA {
namespace {

// The first group of each alternative. Where a count may follow, the name and the count are the
// next two groups; an element has its isotope prefix before them.
enum Group : int {
  kOpenParenthesis = 1,
  kCloseParenthesis = 2,
  kOpenSquare = 5,
  kCloseSquare = 6,
  // The bracket alternatives use groups 1 to 8. An element then takes 9 for the whole, 10 for the
  // isotope prefix, 11 for the symbol and 12 for the count, which puts the user component at 13.
  kElement = 9,
  kCode = 9,  // in the expressions that have no elements
  kUserComponent = 13,
  kColonCode = 16,
  kLabel = 19,
  kBrace = 22,
};

// The count may match nothing, so this group is present but empty when no number follows.
std::string Counted(const std::string& name) { return "(" + name + R"((\d{0,}\.{0,1}\d{0,})))"; }

std::string Brackets() {
  return R"((\()|)" + Counted(R"((\)))") + R"(|(\[)|)" + Counted(R"((\]))");
}

std::string UserComponent() { return Counted(R"((_[^_;<>\{\}]*?;))"); }

std::string ChemicalFormula() {
  const std::string element = R"((\^\d{1,}){0,1}([\*,\#,\',\`,\@]{0,1}[A-Z][a-z]{0,1}))";
  const std::string colonCode = R"((\:[A-Z, a-z]))";
  // The label ends at the first > and takes in whatever stands before it, so the brackets in <[b]>
  // open no group.
  const std::string label = "(<.*?>)";
  const std::string brace = R"((\{[^_;<>\{\}]*?\}))";
  return Brackets() + "|" + Counted(element) + "|" + UserComponent() + "|" + Counted(colonCode) +
         "|" + Counted(label) + "|" + Counted(brace);
}

double CountOr(const boost::ssub_match& number, double otherwise) {
  if (number.length() == 0) return otherwise;
  return QTX::internal::ParseLeadingDouble(std::string_view(number.first, number.second));
}

Token TokenOf(const boost::smatch& match, int alternative) {
  return {match.str(alternative + 1), CountOr(match[alternative + 2], 1.0)};
}

std::optional<Token> Bracket(const boost::smatch& match) {
  for (const Group group : {kOpenParenthesis, kOpenSquare}) {
    // An opening bracket has no count of its own and gets 1.
    if (match[group].matched) return Token(match.str(group), 1.0);
  }
  for (const Group group : {kCloseParenthesis, kCloseSquare}) {
    if (match[group].matched) return TokenOf(match, group);
  }
  return std::nullopt;
}

}  // namespace

bool CopyPredChemicalFormula::operator()(const boost::smatch& match) {
  if (auto bracket = Bracket(match)) {
    m_tokens->push_back(std::move(*bracket));
  } else if (match[kElement].matched) {
    // Passing kElement + 1 steps over the isotope prefix, which the next line puts back in front:
    // ^13 and C give ^13C.
    m_tokens->push_back(TokenOf(match, kElement + 1));
    m_tokens->back().first.insert(0, match.str(kElement + 1));
  } else if (match[kUserComponent].matched) {
    m_tokens->push_back(TokenOf(match, kUserComponent));
  } else if (match[kColonCode].matched) {
    m_tokens->push_back(TokenOf(match, kColonCode));
  } else if (m_tokens->empty()) {
    // A label or abundance at the very start has no token to extend, so a nameless one is added.
    m_tokens->emplace_back("", 1.0);
  } else {
    const Group suffix = match[kLabel].matched ? kLabel : kBrace;
    auto& [name, count] = m_tokens->back();
    name += match.str(suffix + 1);
    // A number behind the suffix replaces the count, otherwise the earlier one stays: N<x>3 gets
    // 3, and O6<glu> keeps 6.
    count = CountOr(match[suffix + 2], count);
  }
  return true;
}

bool CopyPredSingleLetterCode::operator()(const boost::smatch& match) {
  std::optional<Token> token = Bracket(match);
  if (!token) {
    token = TokenOf(match, kCode);
    // A single letter gets its colon here; a user component has at least _ and ; and passes
    // unchanged.
    if (token->first.size() == 1) token->first.insert(0, ":");
  }
  m_tokens->push_back(std::move(*token));
  return true;
}

}  // namespace ZELM::SUMFORMULA

namespace ZELM::QTX::internal {

using namespace SUMFORMULA;

const boost::regex* ExpressionOf(SYMBOLTYPE type) {
  // The first call builds all three expressions, whatever the type, and later calls reuse them;
  // the returned pointers stay valid while the program runs.
  static const boost::regex chemicalFormula(ChemicalFormula());
  static const boost::regex singleLetters(Brackets() + "|" + Counted("([A-Z, a-z])"));
  static const boost::regex userComponents(Brackets() + "|" + UserComponent());
  switch (type) {
    case CHEMICAL_FORMULA:
      return &chemicalFormula;
    case SINGLE_LETTER_CODE:
      return &singleLetters;
    case USER_COMPONENTS:
      return &userComponents;
  }
  // Reached for a value outside the enumerators, so callers must check for null.
  return nullptr;
}

}  // namespace ZELM::QTX::internal
