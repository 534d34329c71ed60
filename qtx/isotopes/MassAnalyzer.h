#pragma once

#include <iosfwd>
#include <memory>
#include <vector>

#include "qtx/chemistry/PerioTab.h"
#include "qtx/isotopes/MassAnalyzerParameter.h"
#include "qtx/isotopes/MassAnalyzerResult.h"

namespace ZELM::QTX {

namespace internal {
class FormulaSearch;
class MassValueTable;
}  // namespace internal

// The formula generator: which sum formulas have a measured mass?
//
//   #include <boost/make_shared.hpp>
//
//   const auto table = boost::make_shared<CPerioTab>();
//   table->InitPerioTab();
//   CMassAnalyzerParameter parameter;
//   parameter.Set_Constraints("", "C50H100N10O20S2", 1, {}, table,
//                             ZELM::SUMFORMULA::CHEMICAL_FORMULA);
//   parameter.Add_Mass(195.0877);
//   parameter.Set_TolerancePPM(5.0);
//   parameter.Set_MaximalCandidates(2000);
//   CMassAnalyzer generator(table);
//   CQTXError::ERRORCODES error;
//   generator.SetParameter(parameter, error);
//   generator.CalculateFormula(error);
//   CMassAnalyzerResult result;
//   generator.GetResult(result);  // C8 H11 N4 O2, ...
//
// Formulas are those of the ions, with the atoms that carry the charge, and weigh what their most
// abundant isotopes do. Where the measured peak is another one, as the M+2 of a compound with two
// bromine atoms, Set_IsotopePatternSearch(true) finds them. From four bromine or eight chlorine
// atoms on it may miss them and offer others, unless Set_BruteForceIsotopePatternSearch(true) is
// set as well. CFormulaScoring tells which formula fits the measured isotope pattern.
//
// Only the formulas of the smallest errors are kept, 100 unless told otherwise, and nothing says
// that there were more: the right one may be among those left out. Constraints as narrow as the
// sample allows keep their number down, and also the time: beyond 2000 Da that of a search for C,
// H, N, O and S grows with about the fourth power of the mass, to seconds at 6000 Da.
class CMassAnalyzer {
 public:
  // Without a periodic table the generator fills one of its own. A stream holds the value table of
  // the method HIGH as WriteMvValues wrote it; one that is damaged is done without.
  CMassAnalyzer();
  explicit CMassAnalyzer(const boost::shared_ptr<CPerioTab>& table);
  explicit CMassAnalyzer(std::istream& values);
  CMassAnalyzer(std::istream& values, const boost::shared_ptr<CPerioTab>& table);

  // Copies the parameter. It answers
  //
  //   MASSANAL_LOW_REQUIRES_ATOM_CONSTRAINT  the method LOW without any constraint
  //   MASSANAL_DUPLICATE_CONSTRAINT          two constraints for one element
  //   PERIOTAB_NOTINIT                       an element that the table lacks
  //   MASSANAL_PARAMETER                     a block whose minimum exceeds its maximum, an element
  //                                          without mass, or such a block without a maximum
  void SetParameter(const CMassAnalyzerParameter& parameter, CQTXError::ERRORCODES& error);

  // Searches all masses. `error` has to be QTX_OK, as SetParameter leaves it; any other code is
  // kept and nothing is searched. MASSANAL_NOTOLERANCE_SET when both tolerances are 0,
  // MASSANAL_INTERNAL after MASSANAL_PARAMETER, QTX_USER_ABORT with the formulas found so far. A
  // mass or tolerance that is not finite finds nothing.
  void CalculateFormula(CQTXError::ERRORCODES& error);

  // The result of the first mass, if there is one, or those of all masses in their order.
  void GetResult(CMassAnalyzerResult& result) const;
  void GetResult(std::vector<CMassAnalyzerResult>& results) const { results = m_results; }

  void WriteMvValues(std::ostream& stream) const;

 private:
  using Elements = std::vector<boost::shared_ptr<const CAtoms>>;

  Elements ConstrainedElements() const;
  bool HasSoundConstraints() const;
  void Prepare(CQTXError::ERRORCODES& error);
  void ResultBBAHeader();
  bool SearchMass(internal::FormulaSearch& search, CMassAnalyzerResult& result) const;
  static void DropRepetition(CMassAnalyzerResult& result);
  void KeepBest(CMassAnalyzerResult& result) const;

  boost::shared_ptr<CPerioTab> m_table;
  CMassAnalyzerParameter m_parameter;
  std::shared_ptr<const internal::MassValueTable> m_values;
  std::vector<CMassAnalyzerResult> m_results;
};

}  // namespace ZELM::QTX
