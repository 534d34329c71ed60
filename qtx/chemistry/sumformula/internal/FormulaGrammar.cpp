#include "qtx/chemistry/sumformula/internal/FormulaGrammar.h"

#include <algorithm>
#include <boost/make_shared.hpp>

#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/chemistry/internal/FormulaText.h"
#include "qtx/chemistry/sumformula/internal/CopyPredicate.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::SUMFORMULA {
namespace {

using namespace QTX::internal;

// Square brackets do not nest, though the last may stay open. Parentheses need only be as many.
bool CheckBrackets(const std::string& text) {
  int depth = 0;
  for (const char c : text) {
    depth += (c == '[') - (c == ']');
    if (depth < 0 || depth > 1) return false;
  }
  return std::ranges::count(text, '(') == std::ranges::count(text, ')');
}

CopyPredicate PredicateOf(SYMBOLTYPE type, Composition& tokens) {
  if (type == CHEMICAL_FORMULA) {
    return CopyPredicate(boost::make_shared<CopyPredChemicalFormula>(tokens));
  }
  return CopyPredicate(boost::make_shared<CopyPredSingleLetterCode>(tokens));
}

Composition Tokenize(std::string text, SYMBOLTYPE type) {
  Composition tokens;
  const boost::regex* expression = ExpressionOf(type);
  if (expression == nullptr) return tokens;
  std::erase(text, ' ');
  // Each label that never closes would be followed to the end of the text. Its '<' means as little
  // as a stray '>'.
  std::replace(text.rbegin(), std::find(text.rbegin(), text.rend(), '>'), '<', '>');

  CopyPredicate copy = PredicateOf(type, tokens);
  boost::sregex_iterator match(text.begin(), text.end(), *expression);
  while (match != boost::sregex_iterator() && copy(*match)) ++match;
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
