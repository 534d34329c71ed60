#pragma once

#include <algorithm>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <vector>

#include "qtx/chemistry/internal/IonMass.h"
#include "qtx/foundation/internal/MassTolerance.h"

namespace ZELM::QTX::internal {

// Finds the compositions of C, H, N and O in a mass window without going through their counts.
//
// On the scale where oxygen weighs 16, a composition of nominal mass M weighs, in millionths,
//
//   1008145 M - V,   V = 93925 C + 106504 N + 130320 O:
//
// as much as M hydrogen atoms, less a value that its other atoms alone decide. A window thus leaves
// a short stretch of values for each nominal mass. The table holds all values in ascending order,
// each with its counts, and hydrogen makes up the nominal mass.
class MassValueTable {
 public:
  struct Atoms {
    int carbon, hydrogen, nitrogen, oxygen;
  };

  static constexpr double kSmallMass = 1000.0;
  static constexpr double kLargeMass = 2000.0;

  // The table up to kSmallMass if that reaches the mass, else that up to kLargeMass. Each is built
  // once and shared by all threads.
  static std::shared_ptr<const MassValueTable> Covering(double mass);

  // The text form is the number of values and the values. A text that ends early, does not ascend
  // or has too few values gives an empty table.
  static std::shared_ptr<const MassValueTable> Read(std::istream& stream);
  void Write(std::ostream& stream) const;

  // The mass up to which it holds all compositions; 0 for an empty one.
  double Mass() const { return m_mass; }

  // Whether these are the masses of C, H, N and O on which the values rest.
  static bool RestsOn(double carbon, double hydrogen, double nitrogen, double oxygen);

  // Calls visit(atoms) for the compositions in the window, and for some that lie up to an
  // electron's mass outside. Those that weigh more than their nominal mass by `largestDefect`,
  // rounded up to the next whole number, are left out.
  template <class Visit>
  void ForEachIn(MassWindow window, double largestDefect, Visit visit) const {
    const double low = std::max(kScale * (window.low - kElectronMass), 0.0);
    const double high = kScale * (window.high + kElectronMass);
    const int reach = static_cast<int>(largestDefect);
    for (int nominal = std::max(static_cast<int>(low) - reach, 0); nominal <= high; ++nominal) {
      const double ofHydrogen = kHydrogenMillionths * nominal;
      const double lowest = ofHydrogen - 1e6 * std::min(high, nominal + reach + 1.0);
      const double highest = ofHydrogen - 1e6 * std::max(low, nominal - 1e-6);
      auto entry = std::ranges::lower_bound(m_entries, lowest, {}, &Entry::value);
      for (; entry != m_entries.end() && entry->value <= highest; ++entry) {
        const int hydrogen =
            nominal - 12 * entry->carbon - 14 * entry->nitrogen - 16 * entry->oxygen;
        if (hydrogen >= 0) visit(Atoms{entry->carbon, hydrogen, entry->nitrogen, entry->oxygen});
      }
    }
  }

 private:
  static constexpr double kScale = 16.0 / 15.99491464;
  static constexpr double kHydrogenMillionths = 1008145.0;

  struct Entry {
    std::int32_t value;
    std::uint8_t carbon, nitrogen, oxygen;
  };

  static std::shared_ptr<const MassValueTable> CalcMvValues(double mass);

  std::vector<Entry> m_entries;
  double m_mass = 0.0;
};

}  // namespace ZELM::QTX::internal
