/*
 * Turns formula texts into compositions, which pair element records with counts, and back into
 * texts. A text is first parsed into symbols with counts, then sorted, and ECToAC looks up the
 * record of each symbol in the table. The other operations need no table, since a composition
 * carries its records. Those for building blocks and generated formulas either add everything up
 * by element or write the two parts side by side.
 */
#include "qtx/chemistry/SumFormulaConversion.h"

#include <algorithm>

#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/chemistry/internal/FormulaText.h"
#include "qtx/chemistry/sumformula/internal/FormulaGrammar.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

// Neither an empty text nor an empty word brings a space, so callers can join parts that may be
// missing.
void AppendWord(std::string& text, const std::string& word) {
  if (!text.empty() && !word.empty()) text += ' ';
  text += word;
}

}  // namespace

CQTXError::ERRORCODES CSumFormulaConversion::ParseFormula(AC& composition,
                                                          boost::shared_ptr<CPerioTab> table,
                                                          const std::string& formula,
                                                          SUMFORMULA::SYMBOLTYPE type) const {
  EC elements = SUMFORMULA::ParseComposition(formula, type);
  // ECToAC keeps the order it is given, so the sorting here decides the order of the composition.
  std::ranges::sort(elements, SUMFORMULA::ElementOrderLess);
  return ECToAC(composition, std::move(table), elements);
}

CQTXError::ERRORCODES CSumFormulaConversion::ECToAC(AC& composition,
                                                    boost::shared_ptr<CPerioTab> table,
                                                    const EC& elements) const {
  // Cleared before the table is checked, so that a failure leaves no entries of an earlier call.
  composition.clear();
  if (!table) return CQTXError::PERIOTAB_NOIMPLEMENTATION;
  // Entries are not merged: H 1 and H 2 stay two entries.
  for (const auto& [symbol, count] : elements) {
    boost::shared_ptr<CAtoms> record;
    const auto code = static_cast<CQTXError::ERRORCODES>(table->GetAtom(symbol, record));
    // A symbol that cannot be read counts as a bad user definition. Other codes pass through
    // unchanged.
    if (code == CQTXError::PERIOTAB_PARSE) return CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION1;
    if (code != CQTXError::QTX_OK) return code;
    composition.emplace_back(std::move(record), count);
  }
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CSumFormulaConversion::ACToEC(const AC& composition, EC& elements) const {
  elements.clear();
  for (const auto& [record, count] : composition) {
    if (record) elements.emplace_back(record->GetSym(), count);
  }
  return CQTXError::QTX_OK;
}

std::string CSumFormulaConversion::GetFormula(const AC& composition, bool writeOnes) const {
  std::string text;
  for (const auto& [record, count] : composition) {
    // Only an exact 0 is left out; a negative or fractional count is written.
    if (!record || count == 0.0) continue;
    AppendWord(text, record->GetSym());
    if (writeOnes || count != 1.0) AppendWord(text, FormatCount(count));
  }
  return text;
}

void CSumFormulaConversion::RoundAtomNumbers(AC& composition) const { RoundCounts(composition); }

void CSumFormulaConversion::MultiplyAtomNumbers(AC& composition, double factor) const {
  MultiplyCounts(composition, factor);
}

void CSumFormulaConversion::BBLToAC(AC& composition, const BBL& blocks) const {
  // Summed apart from the output, so the composition may itself be one of the blocks and its old
  // content is not counted.
  AC sum;
  for (const auto& [block, times] : blocks) AddCounts(sum, block, times);
  composition = std::move(sum);
}

void CSumFormulaConversion::GetFormulaForAtomAndBBData(
    const std::vector<BuildingBlockData>& blocks,
    const std::vector<boost::shared_ptr<const CAtoms>>& elements,
    const std::vector<unsigned int>& elementCounts, const std::vector<unsigned int>& blockCounts,
    std::string& formula, bool blocksFirst) const {
  std::string blockText, elementText;
  // The shorter list sets the end, so blocks without a count are passed over.
  for (std::size_t i = 0; i < std::min(blocks.size(), blockCounts.size()); ++i) {
    if (blockCounts[i] == 0) continue;
    // A count of 1 is written here, as in "(B)1", unlike in GetFormula.
    AppendWord(blockText, '(' + blocks[i].alias + ')' + std::to_string(blockCounts[i]));
  }
  for (std::size_t i = 0; i < std::min(elements.size(), elementCounts.size()); ++i) {
    if (!elements[i] || elementCounts[i] == 0) continue;
    AppendWord(elementText, elements[i]->GetSym() + std::to_string(elementCounts[i]));
  }
  // Whichever part comes first may be empty; AppendWord then adds the other without a leading
  // space.
  formula = blocksFirst ? blockText : elementText;
  AppendWord(formula, blocksFirst ? elementText : blockText);
}

void CSumFormulaConversion::AtomAndBBDataToAC(
    const std::vector<BuildingBlockData>& blocks,
    const std::vector<boost::shared_ptr<const CAtoms>>& elements,
    const std::vector<unsigned int>& elementCounts, const std::vector<unsigned int>& blockCounts,
    AC& composition) const {
  composition.clear();
  // Elements need exactly one count each, while blocks are cut to the shorter list below.
  if (elements.size() != elementCounts.size()) return;
  for (std::size_t i = 0; i < elements.size(); ++i) {
    AddCount(composition, elements[i], elementCounts[i]);
  }
  for (std::size_t i = 0; i < std::min(blocks.size(), blockCounts.size()); ++i) {
    // Adds to the entries of the elements: 10 H and two blocks OH give 12 H and 2 O.
    AddCounts(composition, blocks[i].composition, blockCounts[i]);
  }
}

}  // namespace ZELM::QTX
