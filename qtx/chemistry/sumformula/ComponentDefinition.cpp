/*
 * Turns the text of a user-defined atom into a list of definitions. The constructor stores the
 * text and parses it at once; Parse picks the form by the closing brackets, and the parts form
 * hands each share with braces on to the isotope form. The parsing works on views into the text,
 * from which the symbols are copied.
 */
#include "qtx/chemistry/sumformula/ComponentDefinition.h"

#include <optional>

#include "qtx/chemistry/internal/FormulaText.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::SUMFORMULA {
namespace {

using namespace QTX::internal;

constexpr double kFractionOfPercent = 0.01;

// What stands between the first of each bracket; all that follows the opening one when it comes
// second.
std::optional<std::string_view> Enclosed(std::string_view text, char opening, char closing) {
  const std::size_t open = text.find(opening);
  const std::size_t close = text.find(closing);
  if (open == text.npos || close == text.npos) return std::nullopt;
  return text.substr(open + 1, close > open ? close - open - 1 : text.npos);
}

}  // namespace

CComponentDefinitionParser::CComponentDefinitionParser(std::string text) : m_text(std::move(text)) {
  Parse();
}

bool CComponentDefinitionParser::Parse() {
  // Angle brackets are looked for first, because shares such as 0.3C{13,100} bring braces of their
  // own.
  if (!HasAnglePair(m_text) && HasBracePair(m_text)) {
    m_definitions = {ParseIsotopeForm(m_text)};
  } else {
    m_definitions = ParsePartsForm(m_text);
  }
  return !m_definitions.empty();
}

ComponentDefinition CComponentDefinitionParser::ParseIsotopeForm(std::string_view text) {
  ComponentDefinition definition;
  const auto content = Enclosed(text, '{', '}');
  if (!content) return definition;
  definition.Symbol = text.substr(0, text.find('{'));
  definition.Kind = ComponentDefinition::OWN_ISOTOPES;
  for (const std::string_view pair : Pieces(*content, ";")) {
    const std::size_t comma = pair.find(',');
    // A piece without a comma is dropped; 13,1.1 becomes mass number 13 with abundance 0.011.
    if (comma == pair.npos) continue;
    definition.Isotopes.push_back(
        {.NominalMass = SaturatingCast<std::int32_t>(ParseLeadingDouble(pair.substr(0, comma))),
         .Abundance = ParseLeadingDouble(pair.substr(comma + 1)) * kFractionOfPercent});
  }
  return definition;
}

std::vector<ComponentDefinition> CComponentDefinitionParser::ParsePartsForm(std::string_view text) {
  std::vector<ComponentDefinition> definitions;
  for (std::string_view part : Pieces(Enclosed(text, '<', '>').value_or(""), "+")) {
    const bool hasIsotopes = HasBracePair(part);
    // Skips blank shares, and those with a stray > but no }.
    if (part.find_first_not_of(' ') == part.npos || (HasAnglePair(part) && !hasIsotopes)) continue;

    const std::optional<double> count = TakeNumber(part);
    const std::vector<std::string_view> words = Pieces(part, " \t");
    // A share without a leading count still gets its entry, with an empty symbol and count 0.
    const std::string_view word = count && !words.empty() ? words.front() : "";
    ComponentDefinition& definition = definitions.emplace_back();
    if (hasIsotopes) {
      definition = ParseIsotopeForm(word);
    } else {
      definition.Symbol = word;
      definition.Kind = ComponentDefinition::NATURAL_ISOTOPES;
    }
    // The count is set last, since assigning the isotope form replaces the whole entry, its count
    // included.
    definition.Count = count.value_or(0.0);
  }
  return definitions;
}

}  // namespace ZELM::SUMFORMULA
