#pragma once

#include <boost/shared_ptr.hpp>
#include <iosfwd>
#include <span>
#include <string>
#include <vector>

#include "qtx/chemistry/sumformula/ComponentDefinition.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CPerioTab;

// One record of the periodic table: an element with its isotopes, a single isotope such as ^13C, or
// an element with abundances of the user's choice such as C{13,100}. Masses are in Da, abundances
// are fractions. The derived masses follow every change of the isotopes.
class CAtoms {
 public:
  struct Isotope {
    Isotope() = default;
    Isotope(double exactMass, double fraction);

    double mass = 0.0;
    double abundance = 0.0;
    int massNumber = 0;  // the mass, rounded
  };

  CAtoms() = default;
  explicit CAtoms(std::string symbol, unsigned int atomicNumber = 0);
  // The isotopes have distinct mass numbers.
  CAtoms(std::string symbol, unsigned int atomicNumber, std::vector<Isotope> isotopes, int valency);

  std::string GetSym() const { return m_symbol; }
  void SetSym(std::string symbol) { m_symbol = std::move(symbol); }
  // Letters with at most one capital, which comes first, and either a mass number in front (^13C)
  // or one of the modifiers # ' * @ `.
  bool IsWellFormedSymbol() const;

  unsigned int Get_AtomicNumber() const { return m_atomicNumber; }
  void Set_AtomicNumber(unsigned int atomicNumber) { m_atomicNumber = atomicNumber; }
  // All isotopes have the same valency.
  int Valency(unsigned int /*index*/ = 0) const { return m_valency; }

  // A standard record is none of the following: set or changed by the user, a single isotope,
  // marked by a modifier, built by SetUserDefinition.
  bool Get_IsStandardAtom() const;
  bool Get_IsModifiedAtom() const { return m_isModified; }
  void Set_IsModifiedAtom(bool modified) { m_isModified = modified; }
  bool Get_HasIsotopeSymbol() const;
  bool Get_HasModifierSymbol() const;
  bool Get_HasUserDefSymbol() const { return m_isUserDefined; }

  // The isotopes, in the order in which they were inserted. An index beyond them reads 0.
  std::span<const Isotope> Isotopes() const { return m_isotopes; }
  int GetNumberOfIsotopes() const { return static_cast<int>(m_isotopes.size()); }
  int GetNumberOfMasses() const { return GetNumberOfIsotopes(); }
  double IsoMasses(unsigned int index) const { return At(index).mass; }
  double Abundances(unsigned int index) const { return At(index).abundance; }
  int IntMasses(unsigned int index) const { return At(index).massNumber; }
  // The exact mass for a mass number; 0 when the record lacks it.
  double GetIsotopeMass(int massNumber) const;

  // The lightest isotope of positive abundance, and the last such in the list.
  unsigned int GetIndexFirstAbundandIsotope() const { return m_firstAbundant; }
  unsigned int GetIndexLastAbundandIsotope() const { return m_lastAbundant; }
  double GetAbundandIsotopeMassRange() const {
    return IsoMasses(m_lastAbundant) - IsoMasses(m_firstAbundant);
  }

  // The mass of the lightest isotope of positive abundance, which need not be the most abundant.
  static constexpr double kMonoMassWithoutIsotope = 10000.0;
  double GetMonoMass() const { return m_monoMass; }
  // The mass of the most abundant isotope.
  double GetMostProbMass() const { return m_mostProbableMass; }
  // Mean and variance of the exact masses, and of the mass numbers.
  double GetAveMass() const { return m_averageMass; }
  double GetVarianceAve() const { return m_massVariance; }
  double GetIntMass() const { return m_averageMassNumber; }
  double GetVarianceInt() const { return m_massNumberVariance; }

  // How far each isotope lies from the average mass, over the charge (0 counts as 1). Negative
  // distances are raised by `wrap`.
  void CalcWrapMasses(int charge, int wrap, std::vector<double>& offsets) const;

  // Adds an isotope, or replaces the one of the same mass number.
  void InsertMass(double mass, double abundance, int valency);
  // Scales the abundances to a sum of 1. Where they sum to nothing, all isotopes get equal shares.
  void CheckAbundances();
  // Removes the isotopes; the derived masses stay until the next change.
  void Clear() { m_isotopes.clear(); }

  // The record of the isotope at this index alone: that of carbon-13 is named ^13C. An index beyond
  // the isotopes leaves the record as it is.
  CAtoms SingleIsotope(unsigned int index) const;
  void RemoveAllButOneIsotope(unsigned int index) { *this = SingleIsotope(index); }

  // Makes the record a mixture of the definitions, which all name one element, and gives it the
  // atomic number and valency of that element. Counts that sum to more than 1 are scaled down, and
  // what they lack of 1 is the natural element. So it is within a definition: abundances above a
  // sum of 1 are scaled down, in the caller's list, and the isotopes that it does not list share
  // what is left. A failure leaves the isotopes as they were, and answers with
  // PERIOTAB_ATOM_INVALID_USERDEFINITION and one of these numbers:
  //
  //   1  no definition                 5  an unknown mass number; a negative or infinite number
  //   2  a symbol that the table lacks 6  no record of that atomic number
  //   3  different elements            7  less than 100 % of isotopes that do not occur in nature
  //   4  a definition without a kind
  CQTXError::ERRORCODES SetUserDefinition(std::vector<SUMFORMULA::ComponentDefinition>& definitions,
                                          boost::shared_ptr<CPerioTab> table);

  // Writes the record's block of the table's text form; see CPerioTab::PrintOut.
  void PrintOut(std::ostream& stream) const;

 private:
  Isotope At(unsigned int index) const {
    return index < m_isotopes.size() ? m_isotopes[index] : Isotope();
  }
  void Recalc();

  bool m_isModified = false;
  bool m_isUserDefined = false;
  std::string m_symbol;
  unsigned int m_atomicNumber = 0;
  int m_valency = 0;
  std::vector<Isotope> m_isotopes;

  unsigned int m_firstAbundant = 0;
  unsigned int m_lastAbundant = 0;
  double m_monoMass = 0.0;
  double m_mostProbableMass = 0.0;
  double m_averageMass = 0.0;
  double m_averageMassNumber = 0.0;
  double m_massVariance = 0.0;
  double m_massNumberVariance = 0.0;
};

}  // namespace ZELM::QTX
