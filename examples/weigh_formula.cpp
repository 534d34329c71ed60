// Tells what a sum formula is made of and what it weighs.
//
//   weigh_formula C8H10N4O2
//   weigh_formula 'C{13,99}6 H12 (O)6'
//   weigh_formula 'CuSO4(H2O)5'
#include <boost/make_shared.hpp>
#include <cstdio>
#include <string>

#include "qtx/chemistry/Stoechiometry.h"
#include "qtx/chemistry/SumFormulaConversion.h"
#include "qtx/chemistry/SumFormulaProperties.h"

using namespace ZELM::QTX;

namespace {

// A ratio equal to the marker kRatioOverNothing gets no line at all. The comparison is exact, so
// it works only on a value passed on as ChemicalRules stored it, not on one that was scaled or
// rounded first.
void PrintRatio(const char* name, double ratio) {
  if (ratio != CSumFormulaProperties::kRatioOverNothing) std::printf("%-24s %.3f\n", name, ratio);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fprintf(stderr, "usage: weigh_formula FORMULA\n");
    return 2;
  }
  // This refuses what ParseFormula would skip, as the star and the 5 of CuSO4*5H2O.
  if (CStoechiometry(argv[1], 0, 0.01, 1.0, true).GetErrorCode() != CQTXError::QTX_OK) {
    std::fprintf(stderr, "%s is no formula of known elements\n", argv[1]);
    return 1;
  }
  // The table is filled before the parse, which is handed it together with the formula.
  const auto table = boost::make_shared<CPerioTab>();
  table->InitPerioTab();
  AC molecule;
  CSumFormulaConversion().ParseFormula(molecule, table, argv[1],
                                       ZELM::SUMFORMULA::CHEMICAL_FORMULA);

  const CSumFormulaProperties properties;
  const double average = properties.AveMolecularWeight(molecule);
  // The share is count times average mass over the average mass of the molecule. In H2O, hydrogen
  // gives 100 * 2 * 1.008 / 18.015, about 11.19 %.
  for (const auto& [element, count] : molecule) {
    std::printf("%-12s %8g   %6.2f %% by mass\n", element->GetSym().c_str(), count,
                100.0 * count * element->GetAveMass() / average);
  }
  std::printf("\nlightest isotopes        %.6f\n",
              properties.MonoisotopicMolecularWeight(molecule));
  std::printf("most abundant isotopes   %.6f\n", properties.MostProbMolecularWeight(molecule));
  std::printf("average mass             %.4f\n", average);

  double hc, cn, co, doubleBonds;
  bool nitrogenRule, evenElectrons;
  // The last five arguments and nitrogenRule are outputs, which is why they are declared without
  // values. Of these, nitrogenRule is not printed, and evenElectrons only decides whether the
  // remark follows the double-bond equivalents.
  properties.ChemicalRules(molecule, 0, true, hc, cn, co, nitrogenRule, evenElectrons, doubleBonds);
  PrintRatio("H/C", hc);
  PrintRatio("C/N", cn);
  PrintRatio("C/O", co);
  std::printf("double-bond equivalents  %g%s\n", doubleBonds,
              evenElectrons ? "" : " (a radical, or an ion)");
}
