#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <vector>

#include "qtx/chemistry/PerioTab.h"
#include "qtx/chemistry/sumformula/SymbolType.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/foundation/internal/Setting.h"
#include "qtx/isotopes/AtomConstraint.h"
#include "qtx/isotopes/BuildingBlockConstraint.h"

namespace ZELM::QTX {

// What CMassAnalyzer searches for: the measured masses, their tolerance, the elements and building
// blocks that formulas may hold, and the rules that they have to obey. Every value has a default,
// but one of the two tolerances has to be set. Without constraints formulas are made of C, H, N and
// O alone.
class CMassAnalyzerParameter {
 public:
  // How formulas are looked for.
  enum METHOD : int {
    UNSPECIFIED = 0,  // as LOW, but without asking for a constraint
    LOW = 1,          // goes through the counts of all elements that have a constraint
    // Solves for C, H, N and O, which is much faster up to 2000 Da. Those of them that have no
    // constraint may occur in any number. Formulas with far more hydrogen than any molecule can
    // hold are missed.
    HIGH = 2,
  };
  // Which numbers of double-bond equivalents, rings and double bonds, are allowed.
  enum VALENCY_MODE : int {
    // From -2 to the neutral mass / 26 + 1.5. Many aromatics have more, for example naphthalene,
    // biphenyl, stilbene and flavone, and as negative ions also naphthols and chrysin: they need
    // one of the others.
    AUTOMATIC = 0,
    OFF = 1,    // any
    RANGE = 2,  // from DbeMin to DbeMax
  };
  // Whether the ion may have an odd or an even number of electrons.
  enum ELECTRON_CONFIGURATION : int { BOTH = 0, ODD = 1, EVEN = 2 };

  static constexpr unsigned int kDefaultMaximalCandidates = 100;
  static constexpr int kDefaultDbeMin = -100;
  static constexpr int kDefaultDbeMax = 100;
  static constexpr unsigned int kDefaultIsotopePatternSearchDistance = 8;
  static constexpr double kNoMaximalRatio = std::numeric_limits<double>::max();

  CMassAnalyzerParameter() = default;
  // These store every value as it is given, without the corrections of the setters.
  CMassAnalyzerParameter(const std::vector<double>& ionMasses, double tolerance,
                         double tolerancePPM, int polarity, unsigned int charges,
                         bool checkNitrogenRule, ELECTRON_CONFIGURATION electrons,
                         VALENCY_MODE valencyMode, METHOD method, int dbeMin, int dbeMax,
                         double minimalHC, double maximalHC, double minimalCN, double maximalCN,
                         double minimalCO, double maximalCO, unsigned int maximalCandidates,
                         bool isotopeSearch, bool bruteForce, unsigned int searchDistance);
  CMassAnalyzerParameter(double ionMass, double tolerance, double tolerancePPM, int polarity,
                         unsigned int charges, bool checkNitrogenRule,
                         ELECTRON_CONFIGURATION electrons, VALENCY_MODE valencyMode, METHOD method,
                         int dbeMin, int dbeMax, double minimalHC, double maximalHC,
                         double minimalCN, double maximalCN, double minimalCO, double maximalCO,
                         unsigned int maximalCandidates, bool isotopeSearch, bool bruteForce,
                         unsigned int searchDistance);

  // The measured m/z values. The neutral masses, those of the ions' atoms, are known only to the
  // generator's own copy.
  void Add_Mass(double ionMass) { m_ionMasses.push_back(std::abs(ionMass)); }
  void Add_Masses(std::vector<double> ionMasses);
  void Delete_AllMasses() { m_ionMasses.clear(); }
  const std::vector<double>& Get_IonMasses() const { return m_ionMasses; }
  const std::vector<double>& Get_NeutralMasses() const { return m_neutralMasses; }

  // The sign of the ions' charge, and their number of charges; 1 and 1 by default. With a polarity
  // of 0 the masses are those of neutral molecules.
  void Set_Polarity(int polarity) { m_polarity = std::clamp(polarity, -1, 1); }
  int Get_Polarity() const { return m_polarity; }
  void Set_NumCharges(unsigned int charges) { m_charges = std::max(charges, 1u); }
  unsigned int Get_NumCharges() const { return m_charges; }

  // How far a formula may lie from the neutral mass, in Da and in ppm, both 0 by default. The wider
  // one counts.
  void Set_Tolerance(double mass) { m_tolerance = std::abs(mass); }
  double Get_Tolerance() const { return m_tolerance; }
  void Set_TolerancePPM(double ppm) { m_tolerancePPM = std::abs(ppm); }
  double Get_TolerancePPM() const { return m_tolerancePPM; }

  // Derives the constraints from the smallest and the largest formula allowed, such as "" and
  // "C50H100N10O10S2". An element that only the first names has no upper limit, and there always is
  // a constraint for carbon. The method HIGH also tries H, N and O in any number where neither
  // names them: "C30H60N0O10" keeps nitrogen out. A group in square brackets is a building block:
  // "[_Gly;]3" with a definition of Gly, or "[C2H3NO]3". The atom constraints are replaced, the
  // blocks added to those that are there. CSUMFORMULA_PARSING when nothing of the maximal formula
  // can be read; a block with an unknown element gives the code of CSumFormulaConversion::ECToAC.
  CQTXError::ERRORCODES Set_Constraints(const std::string& minimalFormula,
                                        const std::string& maximalFormula,
                                        unsigned int minimalCarbons,
                                        const SUMFORMULA::UserDefinitions& definitions,
                                        boost::shared_ptr<CPerioTab> table,
                                        SUMFORMULA::SYMBOLTYPE type);
  const std::vector<CAtomConstraint>* Get_AtomConstraints() const { return &m_atoms; }
  std::vector<CAtomConstraint> Get_AtomConstraintsCopy() const { return m_atoms; }
  // The index of the constraint for a symbol; -1 without one.
  int Get_AtomConstraint(const std::string& symbol) const;
  std::vector<CBuildingBlockConstraint>& Get_BuildingBlockConstraints() { return m_blocks; }
  const std::vector<CBuildingBlockConstraint>& Get_BuildingBlockConstraints() const {
    return m_blocks;
  }

  // HIGH by default.
  void Set_Method(METHOD method) { m_method = method; }
  METHOD Get_Method() const { return m_method; }
  // So many formulas are kept for each mass, those of the smallest errors; 100 by default.
  void Set_MaximalCandidates(unsigned int count) { m_maximalCandidates = count; }
  unsigned int Get_MaximalCandidates() const { return m_maximalCandidates; }

  // The chemical rules. Double-bond equivalents: AUTOMATIC by default; the limits, which only RANGE
  // uses, are -100 and 100.
  void Set_ValencyMode(VALENCY_MODE mode) { m_valencyMode = mode; }
  VALENCY_MODE Get_ValencyMode() const { return m_valencyMode; }
  void Set_DbeMin(int equivalents) { m_dbeMin = equivalents; }
  int Get_DbeMin() const { return m_dbeMin; }
  void Set_DbeMax(int equivalents) { m_dbeMax = equivalents; }
  int Get_DbeMax() const { return m_dbeMax; }
  // Whether formulas have to obey the nitrogen rule, false by default, and how many electrons the
  // ion may have, BOTH by default.
  void Set_CheckNitrogenRule(bool check) { m_checkNitrogenRule = check; }
  bool Get_CheckNitrogenRule() const { return m_checkNitrogenRule; }
  void Set_ElectronConfiguration(ELECTRON_CONFIGURATION electrons) { m_electrons = electrons; }
  ELECTRON_CONFIGURATION Get_ElectronConfiguration() const { return m_electrons; }

  // Limits of the element ratios H/C, C/N and C/O, from 0 to any by default. A ratio over no atoms
  // exceeds every maximum that is set.
  void Set_MinimalRatioHC(double ratio) { m_minimalHC = ratio; }
  double Get_MinimalRatioHC() const { return m_minimalHC; }
  void Set_MaximalRatioHC(double ratio) { m_maximalHC = ratio; }
  double Get_MaximalRatioHC() const { return m_maximalHC; }
  void Set_MinimalRatioCN(double ratio) { m_minimalCN = ratio; }
  double Get_MinimalRatioCN() const { return m_minimalCN; }
  void Set_MaximalRatioCN(double ratio) { m_maximalCN = ratio; }
  double Get_MaximalRatioCN() const { return m_maximalCN; }
  void Set_MinimalRatioCO(double ratio) { m_minimalCO = ratio; }
  double Get_MinimalRatioCO() const { return m_minimalCO; }
  void Set_MaximalRatioCO(double ratio) { m_maximalCO = ratio; }
  double Get_MaximalRatioCO() const { return m_maximalCO; }

  // Also finds formulas of which the measured peak is another isotope peak, fewer than `distance`
  // positions away (8 by default), that has more than 80 % of the strongest. The search gives up
  // after two positions without a formula. By brute force it tries all positions, and takes peaks
  // from 1 %. Both are off by default.
  void Set_IsotopePatternSearch(bool search) { m_isotopeSearch = search; }
  bool Get_IsotopePatternSearch() const { return m_isotopeSearch; }
  void Set_BruteForceIsotopePatternSearch(bool bruteForce) { m_bruteForce = bruteForce; }
  bool Get_BruteForceIsotopePatternSearch() const { return m_bruteForce; }
  void Set_IsotopePatternSearchDistance(unsigned int distance) { m_searchDistance = distance; }
  unsigned int Get_IsotopePatternSearchDistance() const { return m_searchDistance; }

  // Through this the host, who owns it, can stop the search.
  void Set_IRequest(IRequest* request) { m_request.Set(request); }
  bool Get_IRequest(IRequest** request) const {
    return request == nullptr ? m_request.Has() : m_request.Get(*request);
  }

 protected:
  friend class CMassAnalyzer;

  void Add_AtomConstraint(const CAtomConstraint& atom) { m_atoms.push_back(atom); }
  void Add_AtomConstraints(std::vector<CAtomConstraint> atoms) {
    m_atoms.insert(m_atoms.end(), atoms.begin(), atoms.end());
  }
  void Delete_AllAtomConstraints() { m_atoms.clear(); }
  void Add_BuildingBlockConstraint(const CBuildingBlockConstraint& block) {
    m_blocks.push_back(block);
  }
  void Add_BuildingBlockConstraints(std::vector<CBuildingBlockConstraint> blocks) {
    m_blocks.insert(m_blocks.end(), blocks.begin(), blocks.end());
  }
  void Delete_AllBuildingBlockConstraints() { m_blocks.clear(); }

  void CalcNeutralMasses();
  // Looks up the elements of the atom constraints that have none yet.
  void InsertLinks(boost::shared_ptr<CPerioTab> table, CQTXError::ERRORCODES& error);

 private:
  internal::Setting<IRequest*> m_request;
  double m_tolerance = 0.0;
  double m_tolerancePPM = 0.0;
  unsigned int m_maximalCandidates = kDefaultMaximalCandidates;
  int m_dbeMin = kDefaultDbeMin;
  int m_dbeMax = kDefaultDbeMax;
  double m_minimalHC = 0.0, m_maximalHC = kNoMaximalRatio;
  double m_minimalCN = 0.0, m_maximalCN = kNoMaximalRatio;
  double m_minimalCO = 0.0, m_maximalCO = kNoMaximalRatio;
  VALENCY_MODE m_valencyMode = AUTOMATIC;
  METHOD m_method = HIGH;
  int m_polarity = 1;
  unsigned int m_charges = 1;
  bool m_checkNitrogenRule = false;
  bool m_isotopeSearch = false;
  bool m_bruteForce = false;
  unsigned int m_searchDistance = kDefaultIsotopePatternSearchDistance;
  ELECTRON_CONFIGURATION m_electrons = BOTH;
  std::vector<double> m_ionMasses;
  std::vector<double> m_neutralMasses;
  std::vector<CAtomConstraint> m_atoms;
  std::vector<CBuildingBlockConstraint> m_blocks;
};

}  // namespace ZELM::QTX
