/*
 * Keeps an element's isotope list and the masses derived from it in step. Methods that change
 * isotopes or abundances end in Recalc, which rebuilds the derived values from the whole list, so
 * getters can return stored numbers. Recalc takes abundances as they are; averages are true means
 * only once these sum to 1, which CheckAbundances brings about. A caller that inserts isotopes one
 * by one therefore calls it last.
 */
#include "qtx/chemistry/Atoms.h"

#include <algorithm>
#include <ostream>

#include "qtx/chemistry/internal/ParsingTools.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {

using namespace internal;

// Adding a half before the cast rounds to the nearest whole number: 34.97 becomes 35.47 and then
// 35.
CAtoms::Isotope::Isotope(double exactMass, double fraction)
    : mass(exactMass), abundance(fraction), massNumber(SaturatingCast<int>(exactMass + 0.5)) {}

// Without a call of Recalc the monoisotopic mass is 0 here, not kMonoMassWithoutIsotope, until the
// first change.
CAtoms::CAtoms(std::string symbol, unsigned int atomicNumber)
    : m_symbol(std::move(symbol)), m_atomicNumber(atomicNumber) {}

CAtoms::CAtoms(std::string symbol, unsigned int atomicNumber, std::vector<Isotope> isotopes,
               int valency)
    : m_symbol(std::move(symbol)),
      m_atomicNumber(atomicNumber),
      m_valency(valency),
      m_isotopes(std::move(isotopes)) {
  Recalc();
}

bool CAtoms::IsWellFormedSymbol() const { return CParsingTools::CheckSymbol(m_symbol); }

bool CAtoms::Get_IsStandardAtom() const {
  return !m_isModified && !m_isUserDefined && !Get_HasIsotopeSymbol() && !Get_HasModifierSymbol();
}

// An empty symbol may be asked too: element 0 of an empty std::string is the null character.
bool CAtoms::Get_HasIsotopeSymbol() const { return CParsingTools::IsIsotopeSymbol(m_symbol[0]); }

bool CAtoms::Get_HasModifierSymbol() const { return CParsingTools::IsModifierSymbol(m_symbol[0]); }

double CAtoms::GetIsotopeMass(int massNumber) const {
  const auto isotope = std::ranges::find(m_isotopes, massNumber, &Isotope::massNumber);
  return isotope == m_isotopes.end() ? 0.0 : isotope->mass;
}

void CAtoms::CalcWrapMasses(int charge, int wrap, std::vector<double>& offsets) const {
  const double z = charge == 0 ? 1.0 : charge;
  offsets.clear();
  for (const Isotope& isotope : m_isotopes) {
    // A lone isotope gets exactly 0, even if its abundance is not 1 and the average thus differs
    // from its mass. A negative charge turns the signs around before the wrap is added.
    const double offset = m_isotopes.size() == 1 ? 0.0 : isotope.mass / z - m_averageMass / z;
    offsets.push_back(offset < 0.0 ? offset + wrap : offset);
  }
}

void CAtoms::InsertMass(double mass, double abundance, int valency) {
  const Isotope isotope(mass, abundance);
  const auto same = std::ranges::find(m_isotopes, isotope.massNumber, &Isotope::massNumber);
  if (same == m_isotopes.end()) {
    // A new isotope goes to the end and a replaced one keeps its place, so indexes that callers
    // hold stay valid.
    m_isotopes.push_back(isotope);
  } else {
    *same = isotope;
  }
  m_valency = valency;
  Recalc();
}

void CAtoms::CheckAbundances() {
  double sum = 0.0;
  for (const Isotope& isotope : m_isotopes) sum += isotope.abundance;
  for (Isotope& isotope : m_isotopes) {
    // Abundances 3 and 1 become 0.75 and 0.25. An empty list never gets to the division by the
    // number of isotopes.
    isotope.abundance = sum <= 0.0 ? 1.0 / GetNumberOfIsotopes() : isotope.abundance / sum;
  }
  Recalc();
}

CAtoms CAtoms::SingleIsotope(unsigned int index) const {
  if (index >= m_isotopes.size()) return *this;
  CAtoms single('^' + std::to_string(IntMasses(index)) + m_symbol, m_atomicNumber,
                {Isotope(IsoMasses(index), 1.0)}, m_valency);
  // The constructor leaves both flags false, so they are carried over by hand.
  single.m_isModified = m_isModified;
  single.m_isUserDefined = m_isUserDefined;
  return single;
}

void CAtoms::PrintOut(std::ostream& stream) const {
  const PlainNumbers plain(stream);
  stream << '*' << m_symbol << '\t' << m_isotopes.size() << '\t' << m_atomicNumber << '\n';
  for (const Isotope& isotope : m_isotopes) {
    stream << isotope.massNumber << m_symbol << '\t' << isotope.mass << '\t' << isotope.abundance
           << '\t' << m_valency << '\n';
  }
}

void CAtoms::Recalc() {
  m_firstAbundant = m_lastAbundant = 0;
  m_monoMass = kMonoMassWithoutIsotope;
  m_mostProbableMass = m_averageMass = m_averageMassNumber = 0.0;
  // Starting below 0 lets the first isotope set the most probable mass even with abundance 0. A
  // value of 0 or less also tells the loop that no abundant isotope has come yet, so the first one
  // replaces the placeholder mass whatever its own mass is.
  double largestAbundance = -1.0;
  for (unsigned int i = 0; i < m_isotopes.size(); ++i) {
    const auto& [mass, abundance, massNumber] = m_isotopes[i];
    if (abundance > 0.0) {
      if (largestAbundance <= 0.0 || mass < m_monoMass) {
        m_monoMass = mass;
        m_firstAbundant = i;
      }
      m_lastAbundant = i;
    }
    // This must follow the test above, which needs the largest abundance of the preceding
    // isotopes. On a tie the earlier isotope stays.
    if (abundance > largestAbundance) {
      largestAbundance = abundance;
      m_mostProbableMass = mass;
    }
    m_averageMass += abundance * mass;
    m_averageMassNumber += abundance * massNumber;
  }

  const auto square = [](double x) { return x * x; };
  // The variances need the finished averages, hence a second pass.
  m_massVariance = m_massNumberVariance = 0.0;
  for (const auto& [mass, abundance, massNumber] : m_isotopes) {
    m_massVariance += square(mass - m_averageMass) * abundance;
    m_massNumberVariance += square(massNumber - m_averageMassNumber) * abundance;
  }
}

}  // namespace ZELM::QTX
