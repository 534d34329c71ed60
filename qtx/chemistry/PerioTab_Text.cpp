// The text form of the periodic table.

#include <algorithm>
#include <boost/make_shared.hpp>
#include <cmath>
#include <istream>
#include <optional>
#include <ostream>

#include "qtx/chemistry/PerioTab.h"
#include "qtx/chemistry/internal/FormulaText.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

// Significant digits that PrintOut sets on the stream. Abundances get rounded there too, so the
// sum of a written block may miss 1 slightly, which IsComplete allows for.
constexpr int kDigits = 14;
constexpr std::string_view kHeader =
    "# Except for the valencies these data are based on the values published on\n"
    "# the web pages of the NIST Physical Reference Data, in version 2.3.1:\n"
    "#\n"
    "# J. S. Coursey, D. J. Schwab and R. A. Dragoset,\n"
    "# Atomic Weights and Isotopic Compositions (version 2.3.1), [Online].\n"
    "# Available: http://physics.nist.gov/Comp\n"
    "# National Institute of Standards and Technology, Gaithersburg, MD.\n"
    "#\n"
    "# Those tables draw on three publications:\n"
    "# T. B. Coplen, Atomic Weights of the Elements 1999;\n"
    "# K. J. R. Rosman and P. D. P. Taylor,\n"
    "#   Isotopic Compositions of the Elements 1997;\n"
    "# G. Audi and A. H. Wapstra,\n"
    "#   The 1995 Update to the Atomic Mass Evaluation.\n";

// None for a comment, and for a line that starts with a control character or one beyond ASCII.
std::vector<std::string_view> FieldsOf(const std::string& line) {
  constexpr signed char kLowestFirstCharacter = 31;
  // An empty line is caught here as well, since line[0] is then the null character. A tab in front
  // drops the line although tabs separate fields; a space in front does not.
  if (static_cast<signed char>(line[0]) < kLowestFirstCharacter) return {};
  std::vector<std::string_view> fields = Pieces(line, " \t");
  if (!fields.empty() && fields[0].starts_with('#')) fields.clear();
  return fields;
}

// The symbol is a copy because isotopes wait in a block while the buffer of the line they came
// from is read over.
struct IsotopeLine {
  std::string symbol;
  double mass, abundance;
  int valency;
};

// The mass number before the symbol is not needed: it follows from the mass.
std::optional<IsotopeLine> ReadIsotope(std::vector<std::string_view> fields) {
  if (fields.size() < 4) return std::nullopt;
  // In "13C" the symbol starts at 2 and is "C". A field of digits alone gives npos and must be
  // refused before substr, which would throw.
  const std::size_t symbol = fields[0].find_first_not_of("0123456789");
  const auto mass = TakeNumber(fields[1]);
  const auto abundance = TakeNumber(fields[2]);
  const auto valency = TakeNumber(fields[3]);
  if (symbol == std::string_view::npos || !mass || !abundance || !valency || *abundance < 0.0) {
    return std::nullopt;
  }
  return IsotopeLine{std::string(fields[0].substr(symbol)), *mass, *abundance,
                     SaturatingCast<int>(*valency)};
}

// Whether a block has all isotopes of its record, as PrintOut writes them.
bool IsComplete(const std::vector<IsotopeLine>& block) {
  // Fractions such as 0.9893 and 0.0107 add up to 1 and make a block complete; a lone 0.01 does
  // not. An empty block has the sum 0, so a header without isotopes never clears a record.
  constexpr double kRounding = 1e-9;
  double sum = 0.0;
  for (const IsotopeLine& isotope : block) sum += isotope.abundance;
  return std::abs(sum - 1.0) < kRounding;
}

}  // namespace

int CPerioTab::InitPerioTabStream(std::istream* stream, bool modified) {
  // The table and its status stay as they were, so a table not yet filled still answers that it is
  // not initialised.
  if (stream == nullptr || stream->fail()) return m_status;
  unsigned int atomicNumber = 0;
  const auto insert = [&](const IsotopeLine& isotope) {
    // operator[] leaves a null pointer for a new symbol, filled just below with the atomic number
    // of the latest header. A record that exists keeps its number and its modified flag.
    boost::shared_ptr<CAtoms>& record = m_AtomsMap[isotope.symbol];
    if (!record) {
      record = boost::make_shared<CAtoms>(isotope.symbol, atomicNumber);
      record->Set_IsModifiedAtom(modified);
    }
    record->InsertMass(isotope.mass, isotope.abundance, isotope.valency);
  };

  std::string symbol;  // of the block
  std::vector<IsotopeLine> block;
  const auto insertBlock = [&] {
    const auto record = m_AtomsMap.find(symbol);
    // Clearing has to come before the inserts: a complete block replaces the isotopes, a partial
    // one adds to them.
    if (record != m_AtomsMap.end() && IsComplete(block)) record->second->Clear();
    std::ranges::for_each(block, insert);
    block.clear();
  };
  for (std::string line; std::getline(*stream, line);) {
    const std::vector<std::string_view> fields = FieldsOf(line);
    if (fields.size() < 3) continue;
    if (fields[0].starts_with('*')) {
      // The block before goes in first, while symbol and atomicNumber still belong to it.
      insertBlock();
      atomicNumber = SaturatingCast<unsigned int>(ParseLeadingDouble(fields[2]));
      symbol = fields[0].substr(1);
    } else if (const auto isotope = ReadIsotope(fields)) {
      // An isotope of another symbol than the header's goes in at once and can only add.
      isotope->symbol == symbol ? block.push_back(*isotope) : insert(*isotope);
    }
  }
  insertBlock();
  // Abundances count relative to the others of their record, so this waits for the last line: 1
  // and 3 end as 0.25 and 0.75.
  CheckAllAbundances();
  return m_status = CQTXError::QTX_OK;
}

void CPerioTab::PrintOut(std::ostream& stream, bool onlyModified) const {
  const PlainNumbers plain(stream);
  if (!onlyModified) stream << kHeader;
  stream.precision(kDigits);
  for (const auto& [symbol, record] : m_AtomsMap) {
    if (onlyModified && !record->Get_IsModifiedAtom()) continue;
    record->PrintOut(stream);
    // The empty line ends a block for the eye only; the reader gets no fields from it.
    stream << '\n';
  }
}

}  // namespace ZELM::QTX
