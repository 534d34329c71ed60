#pragma once

#include <optional>
#include <string>
#include <vector>

#include "qtx/chemistry/BuildingBlock.h"
#include "qtx/chemistry/Composition.h"
#include "qtx/chemistry/PerioTab.h"

namespace ZELM::QTX {

// Everything about one molecule or ion: its formula, masses and elements, its isotope pattern as
// lines, and that pattern as an instrument would show it.
//
//   const CStoechiometry caffeine("C8H11N4O2", 1, 0.001, 1.0, true);
//   caffeine.GetSimulatedPattern(x, y, 0.0, 0.0, 0.001, 0.02, 1000.0, true);
//
// The formula includes the atoms that carry the charge; the charge 0 is the neutral molecule. Lines
// below the threshold, a share of the strongest, are left out. In the exact mode there is one line
// for each nominal mass. Otherwise there is one for each isotopologue, and those closer than
// 1 / resolution Da are merged.
//
// Until a molecule is described the masses are -1. After a failure they are 0, and operations leave
// their outputs alone. Even the constant members serve one thread at a time. Since patterns belong
// to a later folder, the source is qtx/isotopes/Stoechiometry.cpp.
class CStoechiometry {
 public:
  // Without a table the object has one of its own, and a change to it shows in no other object. A
  // table that is given stays the host's: what is changed here shows wherever it is used. The last
  // constructor fills it.
  CStoechiometry();
  explicit CStoechiometry(boost::shared_ptr<CPerioTab> table) : m_table(std::move(table)) {}
  CStoechiometry(const std::string& formula, int charge, double threshold, double resolution,
                 bool exactMode);
  CStoechiometry(boost::shared_ptr<CPerioTab> table, const std::string& formula, int charge,
                 double threshold, double resolution, bool exactMode);

  void SetPerioTab(boost::shared_ptr<CPerioTab> table);

  // As those of CPerioTab, whose answer becomes the error code. The molecule follows a change.
  int GetValuesForAtom(const std::string& symbol, unsigned int& atomicNumber,
                       std::vector<double>& masses, std::vector<double>& abundances,
                       unsigned int& valency);
  int GetValuesForAtom(const std::string& symbol, std::vector<double>& masses,
                       std::vector<double>& abundances, unsigned int& valency);
  int SetValuesForAtom(const std::string& symbol, unsigned int atomicNumber,
                       const std::vector<double>& masses, const std::vector<double>& abundances,
                       unsigned int valency);
  int SetValuesForAtom(const std::string& symbol, const std::vector<double>& masses,
                       const std::vector<double>& abundances, unsigned int valency);

  // Describes the molecule by its formula. Resolution and mode have no lasting effect: every
  // request for a pattern names its own.
  void SetIonData(const std::string& formula, int charge, double threshold, double resolution,
                  bool exactMode);
  // Describes it by its m/z and a building block. Patterns are then those of the formula that
  // CBuildingBlock derives for m/z times charge; masses, formula and elements are those of one
  // block.
  void SetIonData(double mass, const std::string& blockFormula, int charge, double threshold,
                  double resolution, bool exactMode);

  // Counts of 1 are written only with allCounts.
  std::string GetHillSortedString(bool allCounts) const;

  // In Da: with the most abundant isotopes, with the natural mixture, with the mass numbers of the
  // most abundant isotopes, and with the lightest isotopes.
  double GetMonoIsoMass() const { return Mass(&CBuildingBlock::GetMostProbBlockMass, 0); }
  double GetAveMass() const { return Mass(&CBuildingBlock::GetAveBlockMass, 0); }
  double GetNomMass() const { return Mass(&CBuildingBlock::GetNomBlockMass, 0); }
  double GetLowestMass() const { return Mass(&CBuildingBlock::GetBlockMass, 0); }
  // The same with the electrons of the ion. These are masses, not divided by the charge.
  double GetMonoIsoIonMass() const { return Mass(&CBuildingBlock::GetMostProbBlockMass, m_charge); }
  double GetAveIonMass() const { return Mass(&CBuildingBlock::GetAveBlockMass, m_charge); }
  double GetNomIonMass() const { return GetNomMass(); }
  double GetLowestIonMass() const { return Mass(&CBuildingBlock::GetBlockMass, m_charge); }

  // Each element's share of the average mass, and its count, in the order of the formula given.
  void GetMassFractions(std::vector<std::string>& symbols, std::vector<double>& fractions) const;
  void GetAtomCount(std::vector<std::string>& symbols, std::vector<double>& counts) const;

  // The lines in ascending m/z, the strongest with the intensity 1.
  void GetPattern(std::vector<double>& masses, std::vector<double>& intensities, double resolution,
                  bool exactMode) const;

  // The pattern as Gaussian peaks of this full width at half maximum; the strongest line has the
  // height `scale`. A width that is not above 0, or a pattern without lines, gives empty outputs.
  void GetSimulatedPattern(std::vector<double> x, std::vector<double>& y, double fwhm, double scale,
                           bool exactMode) const;
  // The same as Gaussian peaks with an exponential tail; all together have the area `scale`.
  void GetSimulatedPatternEMG(std::vector<double> x, std::vector<double>& y, double sigma,
                              double tau, double scale, bool exactMode) const;

  // Both on a grid of at most 10^8 points, from start in steps for as far as end is away. When
  // start and end are 0 it covers the pattern of the mode given. What is drawn is always the exact
  // mode.
  void GetSimulatedPattern(std::vector<double>& x, std::vector<double>& y, double start, double end,
                           double step, double fwhm, double scale, bool exactMode) const;
  void GetSimulatedPatternEMG(std::vector<double>& x, std::vector<double>& y, double start,
                              double end, double step, double sigma, double tau, double scale,
                              bool exactMode) const;

  // The code of the last operation on the table if that failed, else that of the molecule:
  // STOECHIOMETRY_NOTINIT without one, STOECHIOMETRY_PARSE for a formula that cannot be read, or
  // the code of the last pattern.
  int GetErrorCode() const;
  // Forgets the code of the molecule, and repairs nothing.
  void ResetErrorCode();

  // Writes the pattern as peaks 0.2 wide and up to 1000 high to standard output, a position and a
  // height on each line, from 1 below its first line to 1 above its last: at 200 positions, and
  // after five empty lines in steps of 0.005.
  void PrintOut() const;

 private:
  struct PeakShape;
  class SharedTable;
  static const boost::shared_ptr<CPerioTab>& BuiltInTable();

  // What follows from the description.
  struct Molecule {
    int code = CQTXError::QTX_OK;
    std::optional<CBuildingBlock> block;  // with the numbers of one block; none after a failure
    AC composition;
  };

  Molecule* GetMolecule() const;
  Molecule Build() const;
  bool IsSound() const;
  double Mass(double (CBuildingBlock::*mass)() const, int charge) const;
  void ListElements(double (CBlockElement::*value)() const, std::vector<std::string>& symbols,
                    std::vector<double>& values) const;
  void Draw(const PeakShape& shape, const std::vector<double>& x, std::vector<double>& y,
            bool exactMode) const;
  void DrawOnGrid(const PeakShape& shape, std::vector<double>& x, std::vector<double>& y,
                  double start, double end, double step, bool exactMode) const;

  int m_tableCode = CQTXError::QTX_OK;
  boost::shared_ptr<CPerioTab> m_table;
  // Whether other objects may have the table too, which is then replaced and never changed.
  bool m_isTableShared = false;
  std::optional<std::string> m_formula;  // of the molecule, or of its block
  std::optional<double> m_mass;          // the m/z, in a description by mass
  int m_charge = -1;
  double m_threshold = 0.01;
  mutable std::optional<Molecule> m_molecule;  // built when first asked for
};

}  // namespace ZELM::QTX
