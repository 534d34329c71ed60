#pragma once

#include <string>
#include <vector>

#include "qtx/chemistry/Composition.h"

namespace ZELM::QTX {

// One candidate formula. Its counts follow the elements and building blocks of the result that
// holds it.
struct tagMassAnalyzerResult {
  using Counts = std::vector<unsigned int>;

  tagMassAnalyzerResult() = default;
  tagMassAnalyzerResult(const Counts& atoms, const Counts& blocks, const double& ionMass,
                        const double& neutralMass, const double& errorDa, const double& errorPPM,
                        const double& dbe, bool nitrogenRuleOK, bool evenElectron);

  const Counts& Get_NumberOfAtoms() const { return m_atoms; }
  void Get_NumberOfAtoms(Counts& atoms) const { atoms = m_atoms; }
  void Set_NumberOfAtoms(const Counts& atoms) { m_atoms = atoms; }
  const Counts& Get_NumberOfBuildingBlocks() const { return m_blocks; }
  void Get_NumberOfBuildingBlocks(Counts& blocks) const { blocks = m_blocks; }
  void Set_NumberOfBuildingBlocks(const Counts& blocks) { m_blocks = blocks; }

  // The isotope pattern, of a formula that was found through another isotope peak.
  const std::vector<double>& Get_PatternMZ() const { return m_patternMZ; }
  void Set_PatternMZ(const std::vector<double>& masses) { m_patternMZ = masses; }
  const std::vector<double>& Get_PatternIntensity() const { return m_patternIntensity; }
  void Set_PatternIntensity(const std::vector<double>& values) { m_patternIntensity = values; }

  // The m/z of the ion and the mass of its atoms, with the most abundant isotopes.
  double Get_IonMass() const { return m_ionMass; }
  void Set_IonMass(const double& mass) { m_ionMass = mass; }
  double Get_NeutralMass() const { return m_neutralMass; }
  void Set_NeutralMass(const double& mass) { m_neutralMass = mass; }

  // Calculated minus measured, for the ion mass or the line of the pattern that comes nearest.
  double Get_ErrorDa() const { return m_errorDa; }
  void Set_ErrorDa(const double& error) { m_errorDa = error; }
  double Get_ErrorPPM() const { return m_errorPPM; }
  void Set_ErrorPPM(const double& error) { m_errorPPM = error; }

  // The double-bond equivalents and the two parity rules; see CSumFormulaProperties.
  double Get_Dbe() const { return m_dbe; }
  void Set_Dbe(const double& dbe) { m_dbe = dbe; }
  bool Get_NitrogenRuleOK() const { return m_nitrogenRuleOK; }
  void Set_NitrogenRuleOK(bool ok) { m_nitrogenRuleOK = ok; }
  bool Get_EvenElectron() const { return m_evenElectron; }
  void Set_EvenElectron(bool even) { m_evenElectron = even; }

  // Whether a comes before b in a descending or ascending order.
  using Order = bool(const tagMassAnalyzerResult& a, const tagMassAnalyzerResult& b);
  static Order cmp_MassDesc, cmp_MassAsc;
  static Order cmp_ErrorDaDesc, cmp_ErrorDaAsc;
  static Order cmp_ErrorPPMDesc, cmp_ErrorPPMAsc;
  static Order cmp_DbeDesc, cmp_DbeAsc;

 private:
  Counts m_atoms;
  Counts m_blocks;
  std::vector<double> m_patternMZ;
  std::vector<double> m_patternIntensity;
  double m_ionMass = 0.0;
  double m_neutralMass = 0.0;
  double m_errorDa = 0.0;
  double m_errorPPM = 0.0;
  double m_dbe = 0.0;
  bool m_nitrogenRuleOK = false;
  bool m_evenElectron = false;
};

// The candidate formulas for one measured m/z. They come from CMassAnalyzer with the smallest error
// first, and go on to CFormulaScoring.
class CMassAnalyzerResult {
 public:
  // By mass, by error in Da or ppm, or by double-bond equivalents.
  enum SORTCRITERIA : int {
    SORT_MASS_ASC = 0,
    SORT_MASS_DESC = 1,
    SORT_ERROR_DA_ASC = 2,
    SORT_ERROR_DA_DESC = 3,
    SORT_ERROR_PPM_ASC = 4,
    SORT_ERROR_PPM_DESC = 5,
    SORT_DBE_ASC = 6,
    SORT_DBE_DESC = 7,
  };

  CMassAnalyzerResult() = default;
  CMassAnalyzerResult(const double& ionMass, const int& polarity, const unsigned int& charges);

  // The measured m/z, and the mass of the ion's atoms that follows from it.
  double Get_IonMass() const { return m_ionMass; }
  double Get_NeutralMass() const;

  unsigned int Get_NumberOfFormulas() const { return static_cast<unsigned int>(m_formulas.size()); }
  std::vector<tagMassAnalyzerResult> Get_Formulas() const { return m_formulas; }
  // How many compositions the search has tested; with the isotope search, at its last position.
  unsigned int Get_CheckedFormulas() const { return m_checkedFormulas; }
  // What the counts of the formulas refer to.
  void Get_AtomsAndBB(std::vector<BuildingBlockData>& blocks,
                      std::vector<boost::shared_ptr<const CAtoms>>& elements) const;

  // One formula as a text such as "C2 H4 O1 (Gly)3", and as atoms. An index beyond the formulas
  // gives an empty text and leaves the composition alone.
  std::string Get_FormulaString(unsigned int index, bool blocksFirst) const;
  void Get_FormulaAC(unsigned int index, AC& composition) const;
  void Get_FormulaAC(std::vector<AC>& compositions) const;

  // Equal formulas keep their order.
  void Sort(SORTCRITERIA order);

  // Errors are absolute values, and those in Da refer to m/z, unless these say otherwise. A change
  // leaves the order as it is.
  void Set_NeutralMassError(bool ofNeutralMass);
  void Set_SignedError(bool withSign);

 protected:
  friend class CMassAnalyzer;

  void Set_AtomsAndBB(const std::vector<BuildingBlockData>& blocks,
                      const std::vector<boost::shared_ptr<const CAtoms>>& elements);
  void Add_Formula(const std::vector<unsigned int>& atoms, const std::vector<unsigned int>& blocks,
                   const double& neutralMass, const double& dbe, bool nitrogenRuleOK,
                   bool evenElectron, const std::vector<double>& patternMZ,
                   const std::vector<double>& patternIntensity);
  bool Delete_Formula(unsigned int index);
  void Resize(unsigned int count) { m_formulas.resize(count); }
  void Set_CheckedFormulas(unsigned int count) { m_checkedFormulas = count; }
  double Get_ErrorDaOfFormula(unsigned int index) const;
  double Get_ErrorPPMOfFormula(unsigned int index) const;

 private:
  void CalcError(tagMassAnalyzerResult& formula, const std::vector<double>& patternMZ) const;
  void ReCalcAllErrors();

  std::vector<BuildingBlockData> m_blocks;
  std::vector<boost::shared_ptr<const CAtoms>> m_elements;
  std::vector<tagMassAnalyzerResult> m_formulas;
  int m_polarity = 0;
  unsigned int m_charges = 1;
  double m_ionMass = 0.0;
  bool m_neutralMassError = false;
  bool m_signedError = false;
  unsigned int m_checkedFormulas = 0;
};

}  // namespace ZELM::QTX
