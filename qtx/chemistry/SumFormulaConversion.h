#pragma once

#include <string>
#include <vector>

#include "qtx/chemistry/Composition.h"
#include "qtx/chemistry/PerioTab.h"
#include "qtx/chemistry/sumformula/SymbolType.h"

namespace ZELM::QTX {

// The ways between formula texts and compositions. Entries without a record are passed over.
//
//   AC glucose;  // with a table as CPerioTab shows it
//   CSumFormulaConversion().ParseFormula(glucose, table, "C6H12O6",
//                                        ZELM::SUMFORMULA::CHEMICAL_FORMULA);
class CSumFormulaConversion {
 public:
  // Reads the text as CSumFormula does, and answers as ECToAC. What cannot be read is skipped
  // without a word: "CuSO4*5H2O" has one water, "CuSO4(H2O)5" all five. A text of which nothing can
  // be read gives an empty composition and QTX_OK. CStoechiometry refuses such texts.
  CQTXError::ERRORCODES ParseFormula(AC& composition, boost::shared_ptr<CPerioTab> table,
                                     const std::string& formula, SUMFORMULA::SYMBOLTYPE type) const;

  // Looks up each symbol. One that the table lacks is added to it as a user-defined atom, or ends
  // the call with a code of CAtoms::SetUserDefinition and the entries before it. Without a table:
  // PERIOTAB_NOIMPLEMENTATION.
  CQTXError::ERRORCODES ECToAC(AC& composition, boost::shared_ptr<CPerioTab> table,
                               const EC& elements) const;
  CQTXError::ERRORCODES ACToEC(const AC& composition, EC& elements) const;

  // A text such as "C O 2", or "C 1 O 2" with writeOnes. Entries of count 0 are left out.
  std::string GetFormula(const AC& composition, bool writeOnes) const;

  // Halves go up.
  void RoundAtomNumbers(AC& composition) const;
  void MultiplyAtomNumbers(AC& composition, double factor) const;

  // The sum of the blocks, with each element once.
  void BBLToAC(AC& composition, const BBL& blocks) const;

  // A generated formula is a count for each element and a count for each building block. Its text
  // is "C2 H4 O1 (Gly)3", or has the blocks first.
  void GetFormulaForAtomAndBBData(const std::vector<BuildingBlockData>& blocks,
                                  const std::vector<boost::shared_ptr<const CAtoms>>& elements,
                                  const std::vector<unsigned int>& elementCounts,
                                  const std::vector<unsigned int>& blockCounts,
                                  std::string& formula, bool blocksFirst) const;
  // Its composition, which is empty unless there are as many counts as elements.
  void AtomAndBBDataToAC(const std::vector<BuildingBlockData>& blocks,
                         const std::vector<boost::shared_ptr<const CAtoms>>& elements,
                         const std::vector<unsigned int>& elementCounts,
                         const std::vector<unsigned int>& blockCounts, AC& composition) const;
};

// The same service under its second name.
class CSumFormulaConversionImpl : public CSumFormulaConversion {};

}  // namespace ZELM::QTX
