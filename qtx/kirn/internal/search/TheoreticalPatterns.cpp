/*
 * Calculates the isotope pattern to expect for a charge and an m/z. SetBuildingBlock has to come
 * first, as it creates the block that the formula path needs and decides whether the polynomials
 * may be used. CalcIsotopicPattern then picks one of the two sources, and moves the result to the
 * m/z asked for. Patterns from formulas are kept between calls and copied out, so moving one
 * leaves the stored one unchanged.
 */
#include "qtx/kirn/internal/search/TheoreticalPatterns.h"

#include <cmath>

#include "qtx/chemistry/SumFormulaConversion.h"
#include "qtx/chemistry/SumFormulaProperties.h"
#include "qtx/chemistry/internal/IonMass.h"
#include "qtx/isotopes/internal/IsoDist.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kEndOfPolynomials = 4000.0;        // in Da
constexpr double kNominalIsotopeDistance = 1.0023;  // in m/z, of singly charged peptides
constexpr std::size_t kMostKnownPatterns = 20000;

// The polynomials put isotopes almost 1 Da apart, 2.5 mDa less than peptides have them. Under
// narrow peaks such a pattern misses its last isotopes, which then return as patterns of their own.
void SpaceForNarrowPeaks(double peakWidth, tagKirnPattern& pattern) {
  constexpr double kNarrow = 0.05, kMeanDistance = 1.0028;  // in Da
  // Width times charge is the width in Da: 0.02 at charge 2 gives 0.04 and is narrow, at charge 3
  // it gives 0.06 and is not. The default width of 1 leaves the pattern as it is.
  if (!(peakWidth * pattern.charge < kNarrow)) return;
  std::vector<double>& masses = pattern.massesTheory;
  for (std::size_t k = 1; k < masses.size(); ++k)
    masses[k] = masses[0] + k * kMeanDistance / pattern.charge;
}

}  // namespace

int TheoreticalPatterns::SetBuildingBlock(const boost::shared_ptr<CPerioTab>& table,
                                          const std::string& blockFormula,
                                          const std::string& additionalFormula,
                                          double isoDistLevel) {
  constexpr double kSameMass = 0.0001;
  // The keys hold formula and charge, but neither the table nor the level, so a change of these
  // makes the stored patterns invalid. A new block needs no clearing, since its formulas are keys
  // of their own.
  if (table != m_table || isoDistLevel != m_dIsoDistLevel) m_known.clear();
  m_table = table;
  m_dIsoDistLevel = isoDistLevel;
  // The new block replaces the old one before it is checked, so it stays in place even when this
  // call returns an error.
  const CBuildingBlock& block = m_BldBlock.emplace(table, blockFormula, additionalFormula);
  const CBuildingBlock averagine(table);
  // Masses are compared, not formulas, so a block written in another way still counts as peptide
  // if both its masses agree.
  m_bUsePeptideBldBlock =
      std::abs(block.GetBlockMass() - averagine.GetBlockMass()) < kSameMass &&
      std::abs(block.GetAveBlockMass() - averagine.GetAveBlockMass()) < kSameMass;
  const bool isUsable = block.GetStatus() == CQTXError::QTX_OK && block.GetBlockMass() > 0.0;
  return isUsable ? CQTXError::QTX_OK : CQTXError::STOECHIOMETRY_PARSE;
}

tagKirnPattern TheoreticalPatterns::CalcIsotopicPattern(int charge, double mz,
                                                        std::optional<double> isotopeDistance,
                                                        double peakWidth) {
  tagKirnPattern pattern;
  pattern.charge = charge;
  // The limit applies to m/z times charge: m/z 1500 uses the polynomials at charge 2 (3000) and
  // the formula at charge 3 (4500).
  if (m_bUsePeptideBldBlock && charge * mz < kEndOfPolynomials) {
    FromPolynomials(mz, pattern);
    if (!isotopeDistance) SpaceForNarrowPeaks(peakWidth, pattern);
  } else {
    FromFormula(mz, pattern);
  }
  std::vector<double>& masses = pattern.massesTheory;
  if (masses.empty()) return pattern;
  // The difference adds up along the pattern: a distance of 1.0123 gives a stretch of 0.01, which
  // moves the third peak by 0.02.
  const double stretch = isotopeDistance ? *isotopeDistance - kNominalIsotopeDistance : 0.0;
  // Kept aside because the loop overwrites the first mass, which ends up exactly at the m/z.
  const double first = masses.front();
  for (std::size_t k = 0; k < masses.size(); ++k)
    masses[k] = mz + (masses[k] - first) + k * stretch;
  return pattern;
}

void TheoreticalPatterns::FromPolynomials(double mz, tagKirnPattern& pattern) {
  m_PolynomialModel.CalculatePattern(mz, pattern.charge, m_dIsoDistLevel);
  m_PolynomialModel.GetMasses(pattern.massesTheory);
  m_PolynomialModel.GetIntensities(pattern.intensitiesTheory);
  pattern.indexMostIntensiveTheoryPeak = m_PolynomialModel.GetIndexOfLargestPeak();
  pattern.monoisotopicMassShift = 0.0;
}

void TheoreticalPatterns::FromFormula(double mz, tagKirnPattern& pattern) {
  // Clearing has to come before the insertion, since it would invalidate the entry found there.
  // Lost patterns are simply calculated again.
  if (m_known.size() >= kMostKnownPatterns) m_known.clear();
  // This sets the composition that the formula string is then read from. Nearby masses that give
  // the same composition share one pattern, as the caller moves it anyway.
  m_BldBlock->CalcCompositionForMass(pattern.charge * mz, true);
  const auto [entry, isNew] =
      m_known.try_emplace({m_BldBlock->GetCompStringTotal(true), pattern.charge});
  // A pattern without masses is stored as well, so a formula that fails is not tried again.
  if (isNew) entry->second = PatternOf(entry->first.first, pattern.charge);
  pattern = entry->second;
}

tagKirnPattern TheoreticalPatterns::PatternOf(const std::string& formula, int charge) const {
  tagKirnPattern pattern;
  pattern.charge = charge;
  AC composition;
  CIsoDist distribution(&composition, charge);
  // The distribution was given the address of the composition while that was empty, so parsing has
  // to come first in this chain. After any failure the pattern has its charge but no masses.
  if (CSumFormulaConversion().ParseFormula(composition, m_table, formula,
                                           SUMFORMULA::CHEMICAL_FORMULA) != CQTXError::QTX_OK ||
      distribution.CalculateNominal(m_dIsoDistLevel) != CQTXError::QTX_OK ||
      distribution.Lines().masses.empty()) {
    return pattern;
  }
  distribution.GetMasses(pattern.massesTheory);
  distribution.GetIntensities(pattern.intensitiesTheory);
  pattern.indexMostIntensiveTheoryPeak = static_cast<int>(distribution.GetIndexOfLargestPeak());
  // Stored as a distance from the first peak, it stays valid when the pattern is moved.
  pattern.monoisotopicMassShift =
      MassOverCharge(CSumFormulaProperties().MostProbMolecularWeight(composition), charge) -
      pattern.massesTheory.front();
  return pattern;
}

}  // namespace ZELM::QTX::internal
