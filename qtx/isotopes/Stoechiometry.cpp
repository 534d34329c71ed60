/*
 * Turns a formula, or a mass with a block formula, into masses, element lists, isotope patterns
 * and drawn spectra. The setters store the description; GetMolecule builds the molecule at the
 * first question and keeps it until a setter or GetHillSortedString drops it. The molecule holds
 * one block for masses and element lists, and a composition for patterns, which is fitted to the
 * given mass if there is one. It also carries an error code, which GetPattern overwrites with its
 * own outcome. Spectra come from the lines of GetPattern, with a PeakShape drawn at each.
 */
#include "qtx/chemistry/Stoechiometry.h"

#include <boost/make_shared.hpp>
#include <cmath>
#include <iostream>
#include <numeric>

#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/isotopes/internal/IsoDist.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/internal/GaussianWidth.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// With the numbers that the block has.
AC CompositionOf(const CBuildingBlock& block, CPerioTab& table) {
  std::vector<CBlockElement> elements;
  block.GetElementList(elements);
  std::ranges::sort(elements, HillLess, &CBlockElement::Get_Symbol);
  AC composition;
  for (const CBlockElement& element : elements) {
    boost::shared_ptr<CAtoms> atom;
    table.GetAtom(element.Get_Symbol(), atom);
    composition.emplace_back(std::move(atom), element.Get_Number());
  }
  return composition;
}

}  // namespace

// The factories fill the fields by position, so both must change together. Whether tau is set
// decides which function draws the peaks.
struct CStoechiometry::PeakShape {
  static PeakShape Gaussian(double fwhm, double scale) {
    return {fwhm / kWidthOfSigma, std::nullopt, scale, fwhm, 3.0 * fwhm};
  }
  // With a sigma of 0.3 and a tau of 0.4 the margin is 11.7741 * 0.5 = 5.887; with 0.03 and 0.04
  // it would be 0.589, so 0.75 is used.
  static PeakShape Tailed(double sigma, double tau, double scale) {
    constexpr double kFiveWidthsOfSigma = 11.7741;
    constexpr double kLeastMargin = 0.75;
    return {sigma, tau, scale, sigma + tau,
            std::max(kFiveWidthsOfSigma * std::hypot(sigma, tau), kLeastMargin)};
  }

  // NaN fails these comparisons too, and a width of zero would break the division in Resolution.
  bool IsValid() const { return sigma > 0.0 && width > 0.0 && std::isfinite(width); }
  // Lines within a twentieth of the width are drawn as one.
  double Resolution() const { return 20.0 / width; }

  // y needs at least as many places as x. Intensities of 100 and 50 with a scale of 3 give sizes
  // of 2 and 1 for the tailed shape, which add up to the scale, and of 300 and 150 for the
  // Gaussian.
  void Add(const LineList& lines, const std::vector<double>& x, std::vector<double>& y) const {
    const int n = static_cast<int>(x.size());
    const double total = std::reduce(lines.intensities.begin(), lines.intensities.end());
    for (std::size_t i = 0; i < lines.size(); ++i) {
      const double size = scale * lines.intensities[i];
      if (tau) {
        CSpectrumFunction::EMGaussian(x.begin(), y.begin(), n, lines.masses[i], sigma, *tau,
                                      size / total, true, 0);
      } else {
        CSpectrumFunction::Gaussian(x.begin(), y.begin(), n, lines.masses[i], sigma, size, true, 0);
      }
    }
  }

  double sigma;
  std::optional<double> tau;
  double scale;
  double width;
  double margin;  // of a grid, beside the outer lines
};

// Reading a formula adds nothing to it.
class CStoechiometry::SharedTable : public CPerioTab {
 public:
  SharedTable() { InitPerioTab(); }
  // A copy in which this symbol can be changed without changing it in the source.
  SharedTable(const CPerioTab& source, const std::string& symbol) : CPerioTab(source) {
    boost::shared_ptr<CAtoms> atom;
    if (GetAtom(symbol, atom) != CQTXError::QTX_OK) return;
    // The copied map still points to the atoms of the source, so the one to be changed gets a copy
    // of its own.
    m_AtomsMap[symbol] = boost::make_shared<CAtoms>(*atom);
  }

  int AddUserDefinedAtom(const std::string& text, boost::shared_ptr<CAtoms>& atom) override {
    // Works on a temporary copy of the base class, so the shared table does not grow and this
    // override does not call itself. The atom lives on through its shared pointer.
    return CPerioTab(*this).AddUserDefinedAtom(text, atom);
  }
};

const boost::shared_ptr<CPerioTab>& CStoechiometry::BuiltInTable() {
  // Built once, at the first call, and shared by the objects that bring no table of their own.
  static const boost::shared_ptr<CPerioTab> table = boost::make_shared<SharedTable>();
  return table;
}

CStoechiometry::CStoechiometry() : m_table(BuiltInTable()), m_isTableShared(true) {}

CStoechiometry::CStoechiometry(const std::string& formula, int charge, double threshold,
                               double resolution, bool exactMode)
    : CStoechiometry() {
  SetIonData(formula, charge, threshold, resolution, exactMode);
}

// Members are set up in the order of their declaration, so m_tableCode must be declared before
// m_table, which takes the pointer away. The resolution and the mode are not stored; GetPattern
// gets them with its call.
CStoechiometry::CStoechiometry(boost::shared_ptr<CPerioTab> table, const std::string& formula,
                               int charge, double threshold, double, bool)
    : m_tableCode(table ? table->InitPerioTab() : CQTXError::PERIOTAB_NOIMPLEMENTATION),
      m_table(std::move(table)),
      m_formula(formula),
      m_charge(charge),
      m_threshold(threshold) {}

void CStoechiometry::SetPerioTab(boost::shared_ptr<CPerioTab> table) {
  m_table = std::move(table);
  // From here on SetValuesForAtom changes the caller's table in place instead of copying it first.
  m_isTableShared = false;
  m_molecule.reset();
}

int CStoechiometry::GetValuesForAtom(const std::string& symbol, unsigned int& atomicNumber,
                                     std::vector<double>& masses, std::vector<double>& abundances,
                                     unsigned int& valency) {
  if (!m_table) return m_tableCode = CQTXError::PERIOTAB_NOIMPLEMENTATION;
  return m_tableCode = m_table->GetValuesForAtom(symbol, atomicNumber, masses, abundances, valency);
}

int CStoechiometry::GetValuesForAtom(const std::string& symbol, std::vector<double>& masses,
                                     std::vector<double>& abundances, unsigned int& valency) {
  unsigned int atomicNumber = 0;
  return GetValuesForAtom(symbol, atomicNumber, masses, abundances, valency);
}

int CStoechiometry::SetValuesForAtom(const std::string& symbol, unsigned int atomicNumber,
                                     const std::vector<double>& masses,
                                     const std::vector<double>& abundances, unsigned int valency) {
  if (!m_table) return m_tableCode = CQTXError::PERIOTAB_NOIMPLEMENTATION;
  m_molecule.reset();
  // The flag stays set, so a later call copies again: after C and then H, the newest table keeps
  // the changed C and has an H of its own.
  if (m_isTableShared) m_table = boost::make_shared<SharedTable>(*m_table, symbol);
  return m_tableCode = m_table->SetValuesForAtom(symbol, atomicNumber, masses, abundances, valency);
}

int CStoechiometry::SetValuesForAtom(const std::string& symbol, const std::vector<double>& masses,
                                     const std::vector<double>& abundances, unsigned int valency) {
  if (!m_table) return m_tableCode = CQTXError::PERIOTAB_NOIMPLEMENTATION;
  m_molecule.reset();
  if (m_isTableShared) m_table = boost::make_shared<SharedTable>(*m_table, symbol);
  return m_tableCode = m_table->SetValuesForAtom(symbol, masses, abundances, valency);
}

void CStoechiometry::SetIonData(const std::string& formula, int charge, double threshold, double,
                                bool) {
  m_formula = formula;
  m_mass.reset();
  m_charge = charge;
  m_threshold = threshold;
  m_molecule.reset();
}

void CStoechiometry::SetIonData(double mass, const std::string& blockFormula, int charge,
                                double threshold, double resolution, bool exactMode) {
  // This call clears m_mass, so the mass has to be stored after it.
  SetIonData(blockFormula, charge, threshold, resolution, exactMode);
  m_mass = mass;
}

// Null without a description.
CStoechiometry::Molecule* CStoechiometry::GetMolecule() const {
  if (!m_formula) return nullptr;
  if (!m_molecule) m_molecule = Build();
  return &*m_molecule;
}

CStoechiometry::Molecule CStoechiometry::Build() const {
  CBuildingBlock block(m_table, *m_formula, "");
  if (block.GetStatus() != CQTXError::QTX_OK) return {block.GetStatus(), std::nullopt, {}};

  block.ResetNumbers();
  // Copied before the numbers are fitted to the mass, so masses and element lists refer to one
  // block.
  const CBuildingBlock oneBlock = block;
  // A charge of 0 counts as 1, and an m/z of 500 with a charge of -2 asks for a mass of 1000. The
  // conversion to double comes before std::abs, because the smallest int has no positive
  // counterpart.
  const double charges = std::max(std::abs(double(m_charge)), 1.0);
  if (m_mass) block.CalcCompositionForMass(charges * *m_mass, false);
  return {CQTXError::QTX_OK, oneBlock, CompositionOf(block, *m_table)};
}

bool CStoechiometry::IsSound() const {
  // Builds the molecule if needed, so m_molecule can be read after a true result. Its block may
  // still be missing, once ResetErrorCode has cleared the code of a formula that failed.
  return GetMolecule() != nullptr && m_molecule->code == CQTXError::QTX_OK;
}

int CStoechiometry::GetErrorCode() const {
  if (m_tableCode != CQTXError::QTX_OK) return m_tableCode;
  return GetMolecule() == nullptr ? CQTXError::STOECHIOMETRY_NOTINIT : m_molecule->code;
}

void CStoechiometry::ResetErrorCode() {
  if (GetMolecule() != nullptr) m_molecule->code = CQTXError::QTX_OK;
}

// Builds the molecule anew, with what others have changed in the table since.
std::string CStoechiometry::GetHillSortedString(bool allCounts) const {
  m_molecule.reset();
  // A fresh build with QTX_OK has a block, so no further check is needed here. A given mass has
  // the same effect as allCounts.
  return IsSound() ? m_molecule->block->GetCompStringTotal(allCounts || m_mass) : "";
}

double CStoechiometry::Mass(double (CBuildingBlock::*mass)() const, int charge) const {
  // -1 means that nothing was described, and 0 below that the formula gave no block.
  if (GetMolecule() == nullptr) return -1.0;
  return m_molecule->block ? IonMass((*m_molecule->block.*mass)(), charge) : 0.0;
}

void CStoechiometry::ListElements(double (CBlockElement::*value)() const,
                                  std::vector<std::string>& symbols,
                                  std::vector<double>& values) const {
  if (!IsSound()) return;
  std::vector<CBlockElement> elements;
  if (m_molecule->block) m_molecule->block->GetElementList(elements);
  symbols.clear();
  values.clear();
  for (const CBlockElement& element : elements) {
    symbols.push_back(element.Get_Symbol());
    values.push_back((element.*value)());
  }
}

void CStoechiometry::GetMassFractions(std::vector<std::string>& symbols,
                                      std::vector<double>& fractions) const {
  ListElements(&CBlockElement::Get_MassFraction, symbols, fractions);
}

void CStoechiometry::GetAtomCount(std::vector<std::string>& symbols,
                                  std::vector<double>& counts) const {
  ListElements(&CBlockElement::Get_Number, symbols, counts);
}

void CStoechiometry::GetPattern(std::vector<double>& masses, std::vector<double>& intensities,
                                double resolution, bool exactMode) const {
  if (!IsSound()) return;
  CIsoDist distribution(&m_molecule->composition, m_charge);
  if (m_molecule->composition.empty()) {
    m_molecule->code = CQTXError::STOECHIOMETRY_PARSE;
  } else if (exactMode) {
    m_molecule->code = distribution.Calculate(m_threshold);
  } else {
    m_molecule->code = distribution.CalculateFineStructure(m_threshold, resolution);
  }
  distribution.GetMasses(masses);
  distribution.GetIntensities(intensities);
}

// A y that is longer than x keeps its length.
void CStoechiometry::Draw(const PeakShape& shape, const std::vector<double>& x,
                          std::vector<double>& y, bool exactMode) const {
  if (!IsSound()) return;
  LineList lines;
  if (shape.IsValid()) GetPattern(lines.masses, lines.intensities, shape.Resolution(), exactMode);
  // Old values must go before the peaks are drawn. With 100 values in x and 150 in y, 150 zeros
  // are laid out and the first 100 are drawn on; without lines y ends up empty.
  y.assign(lines.empty() ? 0 : std::max(x.size(), y.size()), 0.0);
  shape.Add(lines, x, y);
}

void CStoechiometry::DrawOnGrid(const PeakShape& shape, std::vector<double>& x,
                                std::vector<double>& y, double start, double end, double step,
                                bool exactMode) const {
  constexpr double kMostPoints = 1e8;
  if (!IsSound()) return;
  x.clear();
  y.clear();
  if (!shape.IsValid()) return;
  // A range from 0 to 0 asks for the range of the pattern itself. Taking front and back as the
  // outer lines relies on ascending masses.
  if (start == 0.0 && end == 0.0) {
    LineList lines;
    GetPattern(lines.masses, lines.intensities, shape.Resolution(), exactMode);
    if (lines.empty()) return;
    start = lines.masses.front() - shape.margin;
    end = lines.masses.back() + shape.margin;
  }
  // A range of 1 with a step of 0.25 gives trunc(4.5) + 1 = 5 points, both ends included.
  const double points = std::trunc(std::abs((end - start) / step) + 0.5) + 1.0;
  // The negated comparison also turns away the NaN or infinity that a step of zero gives. An
  // infinite step would pass it with one point, so it is refused separately.
  if (!(points <= kMostPoints) || !std::isfinite(step)) return;
  for (double i = 0.0; i < points; ++i) x.push_back(start + i * step);
  Draw(shape, x, y, true);
  // Without lines y is empty, and x is cleared to match it.
  if (y.empty()) x.clear();
}

void CStoechiometry::GetSimulatedPattern(std::vector<double> x, std::vector<double>& y, double fwhm,
                                         double scale, bool exactMode) const {
  Draw(PeakShape::Gaussian(fwhm, scale), x, y, exactMode);
}

void CStoechiometry::GetSimulatedPatternEMG(std::vector<double> x, std::vector<double>& y,
                                            double sigma, double tau, double scale,
                                            bool exactMode) const {
  Draw(PeakShape::Tailed(sigma, tau, scale), x, y, exactMode);
}

void CStoechiometry::GetSimulatedPattern(std::vector<double>& x, std::vector<double>& y,
                                         double start, double end, double step, double fwhm,
                                         double scale, bool exactMode) const {
  DrawOnGrid(PeakShape::Gaussian(fwhm, scale), x, y, start, end, step, exactMode);
}

void CStoechiometry::GetSimulatedPatternEMG(std::vector<double>& x, std::vector<double>& y,
                                            double start, double end, double step, double sigma,
                                            double tau, double scale, bool exactMode) const {
  DrawOnGrid(PeakShape::Tailed(sigma, tau, scale), x, y, start, end, step, exactMode);
}

void CStoechiometry::PrintOut() const {
  constexpr double kWidth = 0.2, kHeight = 1000.0, kMargin = 1.0;
  constexpr double kCoarseSteps = 199.0, kFineStep = 0.005;
  LineList lines;
  GetPattern(lines.masses, lines.intensities, 1.0, true);
  if (lines.empty()) return;
  const double start = lines.masses.front() - kMargin, end = lines.masses.back() + kMargin;
  const PlainNumbers plain(std::cout);
  const auto print = [&](double step) {
    std::vector<double> x, y;
    GetSimulatedPattern(x, y, start, end, step, kWidth, kHeight, true);
    for (std::size_t i = 0; i < x.size(); ++i) std::cout << x[i] << ' ' << y[i] << '\n';
  };
  // A pattern from 100 to 104 is drawn from 99 to 105: 200 points in steps of 6 / 199, then, after
  // the blank lines, 1201 points in steps of 0.005.
  print((end - start) / kCoarseSteps);
  std::cout << "\n\n\n\n\n";
  print(kFineStep);
}

}  // namespace ZELM::QTX
