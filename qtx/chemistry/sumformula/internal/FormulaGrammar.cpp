#include "qtx/chemistry/sumformula/internal/FormulaGrammar.h"

#include <algorithm>
#include <boost/regex.hpp>
#include <optional>
#include <span>

#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/chemistry/internal/FormulaText.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::SUMFORMULA {
namespace {

using namespace QTX::internal;

// The first group of each alternative. Where a count may follow, the name and the count are the
// next two groups; an element has its isotope prefix before them.
enum Capture : int {
  kOpenParenthesis = 1,
  kCloseParenthesis = 2,
  kOpenSquare = 5,
  kCloseSquare = 6,
  kElement = 9,
  kCode = 9,  // in the expressions that have no elements
  kUserComponent = 13,
  kColonCode = 16,
  kLabel = 19,
  kBrace = 22,
};

std::string Counted(const std::string& name) { return "(" + name + R"((\d{0,}\.{0,1}\d{0,})))"; }

std::string Brackets() {
  return R"((\()|)" + Counted(R"((\)))") + R"(|(\[)|)" + Counted(R"((\]))");
}

std::string UserComponent() { return Counted(R"((_[^_;<>\{\}]*?;))"); }

std::string ChemicalFormula() {
  const std::string element = R"((\^\d{1,}){0,1}([\*,\#,\',\`,\@]{0,1}[A-Z][a-z]{0,1}))";
  const std::string colonCode = R"((\:[A-Z, a-z]))";
  const std::string label = "(<.*?>)";
  const std::string brace = R"((\{[^_;<>\{\}]*?\}))";
  return Brackets() + "|" + Counted(element) + "|" + UserComponent() + "|" + Counted(colonCode) +
         "|" + Counted(label) + "|" + Counted(brace);
}

double CountOr(const boost::ssub_match& number, double otherwise) {
  if (number.length() == 0) return otherwise;
  return ParseLeadingDouble(std::string_view(number.first, number.second));
}

Token TokenOf(const boost::smatch& match, int alternative) {
  return {match.str(alternative + 1), CountOr(match[alternative + 2], 1.0)};
}

std::optional<Token> Bracket(const boost::smatch& match) {
  for (const Capture group : {kOpenParenthesis, kOpenSquare}) {
    if (match[group].matched) return Token(match.str(group), 1.0);
  }
  for (const Capture group : {kCloseParenthesis, kCloseSquare}) {
    if (match[group].matched) return TokenOf(match, group);
  }
  return std::nullopt;
}

// A label or a brace joins the token before it.
void TakeFromChemicalFormula(const boost::smatch& match, Composition& tokens) {
  if (auto bracket = Bracket(match)) {
    tokens.push_back(std::move(*bracket));
  } else if (match[kElement].matched) {
    tokens.push_back(TokenOf(match, kElement + 1));
    tokens.back().first.insert(0, match.str(kElement + 1));
  } else if (match[kUserComponent].matched) {
    tokens.push_back(TokenOf(match, kUserComponent));
  } else if (match[kColonCode].matched) {
    tokens.push_back(TokenOf(match, kColonCode));
  } else if (tokens.empty()) {
    tokens.emplace_back("", 1.0);
  } else {
    const Capture suffix = match[kLabel].matched ? kLabel : kBrace;
    auto& [name, count] = tokens.back();
    name += match.str(suffix + 1);
    count = CountOr(match[suffix + 2], count);
  }
}

void TakeFromCodes(const boost::smatch& match, Composition& tokens) {
  std::optional<Token> token = Bracket(match);
  if (!token) {
    token = TokenOf(match, kCode);
    if (token->first.size() == 1) token->first.insert(0, ":");
  }
  tokens.push_back(std::move(*token));
}

// What a text of one type holds, and what becomes of each match.
struct Grammar {
  SYMBOLTYPE type;
  boost::regex expression;
  void (*take)(const boost::smatch& match, Composition& tokens);
};

std::span<const Grammar> Grammars() {
  static const Grammar grammars[] = {
      {CHEMICAL_FORMULA, boost::regex(ChemicalFormula()), TakeFromChemicalFormula},
      {SINGLE_LETTER_CODE, boost::regex(Brackets() + "|" + Counted("([A-Z, a-z])")), TakeFromCodes},
      {USER_COMPONENTS, boost::regex(Brackets() + "|" + UserComponent()), TakeFromCodes}};
  return grammars;
}

// Square brackets do not nest, though the last may stay open. Parentheses need only be as many.
bool CheckBrackets(const std::string& text) {
  int depth = 0;
  for (const char c : text) {
    depth += (c == '[') - (c == ']');
    if (depth < 0 || depth > 1) return false;
  }
  return std::ranges::count(text, '(') == std::ranges::count(text, ')');
}

Composition Tokenize(std::string text, SYMBOLTYPE type) {
  Composition tokens;
  const auto grammar = std::ranges::find(Grammars(), type, &Grammar::type);
  if (grammar == Grammars().end()) return tokens;
  std::erase(text, ' ');
  // Each label that never closes would be followed to the end of the text. Its '<' means as little
  // as a stray '>'.
  std::replace(text.rbegin(), std::find(text.rbegin(), text.rend(), '>'), '<', '>');

  for (boost::sregex_iterator match(text.begin(), text.end(), grammar->expression), end;
       match != end; ++match) {
    grammar->take(*match, tokens);
  }
  return tokens;
}

// Makes one token of the square group that opens here, and takes the names of the others.
void CollapseSquareGroup(Composition& tokens, std::size_t open) {
  Token group("", 1.0);
  for (std::size_t i = open; i < tokens.size(); ++i) {
    const std::string name = std::exchange(tokens[i].first, "");
    group.first += name;
    if (name.starts_with(']')) {
      group.second = tokens[i].second;
      break;
    }
    if (!name.starts_with('(') && !name.starts_with('[')) {
      group.first += FormatCount(tokens[i].second);
    }
  }
  tokens[open] = std::move(group);
}

// The tokens from `begin` up to `end`, and how often they are meant.
struct Group {
  std::size_t begin, end;
  double factor;
};

// The groups in the order in which they open, the whole text first. Their parentheses lose their
// names. A closing one without a partner multiplies all before it and leaves the rest unread.
std::vector<Group> ProcessGroups(Composition& tokens) {
  std::vector<Group> groups = {{0, tokens.size(), 1.0}};
  std::vector<std::size_t> open = {0};
  for (std::size_t i = 0; i < tokens.size() && !open.empty(); ++i) {
    auto& [name, count] = tokens[i];
    if (name == "[") {
      CollapseSquareGroup(tokens, i);
    } else if (name.starts_with('(')) {
      name.clear();
      open.push_back(groups.size());
      groups.push_back({i, tokens.size(), 1.0});
    } else if (name.starts_with(')')) {
      name.clear();
      groups[open.back()].end = i;
      groups[open.back()].factor = count;
      open.pop_back();
    }
  }
  return groups;
}

// Multiplies each token once, by the product over the groups around it.
void MultiplyGroups(Composition& tokens, const std::vector<Group>& groups) {
  std::vector<Group> around = {{0, tokens.size(), 1.0}};
  auto next = groups.begin();
  for (std::size_t i = 0; i < tokens.size(); ++i) {
    for (; next != groups.end() && next->begin == i; ++next) {
      around.push_back({i, next->end, around.back().factor * next->factor});
    }
    while (around.back().end <= i) around.pop_back();
    tokens[i].second *= around.back().factor;
  }
}

}  // namespace

Composition ParseComposition(const std::string& text, SYMBOLTYPE type) {
  if (!CheckBrackets(text)) return {};
  Composition tokens = Tokenize(text, type);
  MultiplyGroups(tokens, ProcessGroups(tokens));
  std::erase_if(tokens, [](const Token& token) { return token.first.empty(); });
  MergeByKey(tokens);
  return tokens;
}

bool ElementOrderLess(const Token& a, const Token& b) {
  return a.first == b.first ? AscendingNaNLast()(a.second, b.second) : HillLess(a.first, b.first);
}

std::string FormatComposition(Composition& composition) {
  std::ranges::sort(composition, ElementOrderLess);
  std::string text;
  for (const auto& [name, count] : composition) text += name + ' ' + FormatCount(count) + ' ';
  return text;
}

}  // namespace ZELM::SUMFORMULA
