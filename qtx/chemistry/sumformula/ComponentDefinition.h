#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ZELM::SUMFORMULA {

// One isotope of an element with abundances of the user's choice.
struct ComponentIsotope {
  std::int32_t NominalMass = 0;  // the mass number
  double Mass = 0.0;             // not read: exact masses come from the periodic table
  double Abundance = 0.0;        // as a fraction
};

// One share of a user-defined atom: an element with its natural isotopes or with abundances of its
// own.
struct ComponentDefinition {
  enum E_KIND : std::int32_t { NOT_SET = 0, NATURAL_ISOTOPES = 1, OWN_ISOTOPES = 2 };

  std::string Symbol;
  double Count = 1.0;
  std::int32_t Kind = NOT_SET;
  std::vector<ComponentIsotope> Isotopes;  // of OWN_ISOTOPES
};

// Reads the text of a user-defined atom, which has one of two forms:
//
//   C{12,98.9;13,1.1}       a symbol with pairs of mass number and percent
//   X<0.7C + 0.3C{13,100}>  shares, each a count and a symbol or the form above; the name is free
//
// A text that defines nothing gives no definitions. Numbers that cannot be read count as 0.
class CComponentDefinitionParser {
 public:
  explicit CComponentDefinitionParser(std::string text);

  const std::vector<ComponentDefinition>& GetDefinitions() const { return m_definitions; }

  // Reads the text again; tells whether it defines anything.
  bool Parse();

  // Whether the text has a closing bracket of that kind.
  static bool HasAnglePair(std::string_view text) { return text.find('>') != text.npos; }
  static bool HasBracePair(std::string_view text) { return text.find('}') != text.npos; }

  static ComponentDefinition ParseIsotopeForm(std::string_view text);
  static std::vector<ComponentDefinition> ParsePartsForm(std::string_view text);

 private:
  std::string m_text;
  std::vector<ComponentDefinition> m_definitions;
};

}  // namespace ZELM::SUMFORMULA
