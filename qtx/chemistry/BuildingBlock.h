#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "qtx/chemistry/PerioTab.h"

namespace ZELM::QTX {

// One element of a building block, with the masses that the periodic table gave it.
class CBlockElement {
 public:
  // Whether the masses have been taken from the periodic table.
  enum E_STATE : int { NOT_LOOKED_UP = -1, LOOKED_UP = 0 };

  const std::string& Get_Symbol() const { return m_symbol; }
  void Set_Symbol(const std::string& symbol) { m_symbol = symbol; }
  int Get_State() const { return m_state; }
  void Set_State(int state) { m_state = state; }

  // The monoisotopic, the average and the most probable mass of one atom, and the latter rounded.
  double Get_Mass() const { return m_mass; }
  void Set_Mass(double mass) { m_mass = mass; }
  double Get_AveMass() const { return m_averageMass; }
  void Set_AveMass(double mass) { m_averageMass = mass; }
  double Get_MostProbMass() const { return m_mostProbableMass; }
  void Set_MostProbMass(double mass) { m_mostProbableMass = mass; }
  double Get_NomMass() const { return m_nominalMass; }
  void Set_NomMass(double mass) { m_nominalMass = mass; }

  // The count in one block, and the share that this has of the block's average mass.
  double Get_Abund() const { return m_abundance; }
  void Set_Abund(double count) { m_abundance = count; }
  double Get_MassFraction() const { return m_massFraction; }
  void Set_MassFraction(double fraction) { m_massFraction = fraction; }

  // The count in the composition that was last derived.
  double Get_Number() const { return m_number; }
  void Set_Number(double count) { m_number = count; }
  void Add_Number(double count) { m_number += count; }

 private:
  double m_averageMass = 0.0;
  double m_nominalMass = 0.0;
  double m_mostProbableMass = 0.0;
  double m_mass = 0.0;
  double m_abundance = 0.0;
  double m_massFraction = 0.0;
  double m_number = 0.0;
  std::string m_symbol;
  int m_state = LOOKED_UP;
};

// The average composition of one unit of a class of molecules, from which a plausible formula
// follows for any mass. An additional formula is a part that every molecule has once.
//
//   CBuildingBlock averagine(table);
//   averagine.GetCompStringForMass(1000.0);   // "C 45 H 83 N 12 O 13 S 0 "
class CBuildingBlock {
 public:
  // The average amino acid residue.
  static constexpr const char* kAveragine = "C 4.9384 N 1.3577 O 1.4773 S 0.0417 H 7.7583";

  explicit CBuildingBlock(boost::shared_ptr<CPerioTab> table);
  // Formulas may have groups in parentheses and decimals in their counts.
  CBuildingBlock(boost::shared_ptr<CPerioTab> table, const std::string& blockFormula,
                 const std::string& additionalFormula);

  // QTX_OK, or STOECHIOMETRY_PARSE for a formula that cannot be read or names a symbol that the
  // table lacks.
  int GetStatus() const { return m_status; }

  // The monoisotopic, average, nominal and most probable mass of one block, in Da.
  double GetBlockMass() const { return m_blockMass; }
  double GetAveBlockMass() const { return m_averageBlockMass; }
  double GetNomBlockMass() const { return m_nominalBlockMass; }
  double GetMostProbBlockMass() const { return m_mostProbableBlockMass; }
  double GetAdditionalMass() const { return m_additionalMass; }
  double GetAveAdditionalMass() const { return m_averageAdditionalMass; }

  void GetElementList(std::vector<CBlockElement>& elements) const { elements = m_block; }

  // The masses of any symbol of the table. UNKNOWN when it lacks the symbol; a status other than
  // QTX_OK is handed back.
  int GetMonoMassForAtom(const std::string& symbol, double& mass) const;
  int GetMostProbMassForAtom(const std::string& symbol, double& mass) const;
  int GetAveMassForAtom(const std::string& symbol, double& mass) const;
  int GetIntMassForAtom(const std::string& symbol, double& mass) const;

  // Derives whole numbers of atoms for a monoisotopic or most probable mass: whole blocks first,
  // then a part of a block without its hydrogen, and hydrogen for the rest. No number falls below
  // 0. Returns the mass reached, without that of the additional formula. A block without mass gives
  // no atoms.
  double CalcCompositionForMass(double mass, bool mostProbable);
  // Derives fractional numbers: the block is scaled to the mass, and the additional formula comes
  // on top.
  double CalcCompVar(double mass);
  // Sets the numbers to those of one block and the additional formula.
  void ResetNumbers();

  // The numbers as a formula, in Hill's order. Counts of 1 are written only with allCounts. The
  // first leaves out the additional formula, and keeps the block's elements in its order.
  std::string GetCompString(bool allCounts);
  std::string GetCompStringTotal(bool allCounts) const;
  std::string GetCompStringForMass(double mass);

  // Decides whether C and H come first. Every symbol with a capital C counts, except Co and Cl.
  static bool ContainsCarbon(const std::vector<CBlockElement>& elements);

  void PrintOut(std::ostream& stream) const;

 private:
  int ParseComposition(const std::string& formula, std::vector<CBlockElement>& elements);
  void CalcBlockMasses();
  void CalcAdditionalMasses();
  double ClearNumbers();
  int GetMassForAtom(const std::string& symbol, double (CAtoms::*get)() const, double& mass) const;

  std::vector<CBlockElement> m_block;
  std::vector<CBlockElement> m_additional;
  boost::shared_ptr<CPerioTab> m_table;
  int m_status = CQTXError::QTX_OK;
  double m_additionalMass = 0.0;
  double m_blockMass = 0.0;
  double m_averageAdditionalMass = 0.0;
  double m_averageBlockMass = 0.0;
  double m_nominalBlockMass = 0.0;
  double m_mostProbableBlockMass = 0.0;
};

}  // namespace ZELM::QTX
