#pragma once

#include <limits>
#include <string>

#include "qtx/chemistry/Atoms.h"

namespace ZELM::QTX {

// An element that a formula search may use, with the fewest and the most atoms of it.
class CAtomConstraint {
 public:
  static constexpr unsigned int kUnlimited = std::numeric_limits<unsigned int>::max();

  CAtomConstraint() = default;
  explicit CAtomConstraint(std::string symbol) : m_name(std::move(symbol)) {}
  CAtomConstraint(std::string symbol, unsigned int minimum, unsigned int maximum)
      : m_name(std::move(symbol)), m_minimum(minimum), m_maximum(maximum) {}

  // The symbol as the periodic table spells it.
  const std::string& Get_Name() const { return m_name; }

  // From 0 to any number by default.
  void Set_AbsoluteMinimum(unsigned int atoms) { m_minimum = atoms; }
  unsigned int Get_AbsoluteMinimum() const { return m_minimum; }
  void Set_AbsoluteMaximum(unsigned int atoms) { m_maximum = atoms; }
  unsigned int Get_AbsoluteMaximum() const { return m_maximum; }

  // Hill's order: C, H, then the others alphabetically.
  static bool cmp_HillSorted(const CAtomConstraint& a, const CAtomConstraint& b);

 protected:
  friend class CMassAnalyzer;
  friend class CMassAnalyzerParameter;

  boost::shared_ptr<const CAtoms> Get_Atom() const { return m_atom; }
  void Set_Atom(boost::shared_ptr<const CAtoms> atom) { m_atom = std::move(atom); }

 private:
  std::string m_name = "C";
  unsigned int m_minimum = 0;
  unsigned int m_maximum = kUnlimited;
  boost::shared_ptr<const CAtoms> m_atom;
};

}  // namespace ZELM::QTX
