/*
 * Builds the list of values by counting through carbon, nitrogen and oxygen, and sorts it for the
 * binary search in the header. Covering keeps two such lists, each built on first use. Write puts
 * out the values alone, so Read takes the counts of each value back from the shared list for the
 * same mass.
 */
#include "qtx/isotopes/internal/MassValueTable.h"

#include <cmath>
#include <istream>
#include <ostream>

#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kCarbonMass = 12.0, kHydrogenMass = 1.0078250321;
constexpr double kNitrogenMass = 14.0030740052, kOxygenMass = 15.9949146221;
// Twelve hydrogens weigh 12097740 millionths on the header's scale and one carbon 12003815, which
// leaves 93925.
constexpr int kCarbonValue = 93925, kNitrogenValue = 106504, kOxygenValue = 130320;

// One more than fit into the mass.
int MostAtoms(double mass, double atom) { return 1 + static_cast<int>(mass / atom); }

}  // namespace

std::shared_ptr<const MassValueTable> MassValueTable::CalcMvValues(double mass) {
  auto table = std::make_shared<MassValueTable>();
  // The counters have 8 bits: at 2000 Da carbon runs to 167, but from 3048 Da on the bound would
  // reach 255 and the loop would not end.
  for (std::uint8_t c = 0; c <= MostAtoms(mass, kCarbonMass); ++c) {
    const double withoutC = mass - kCarbonMass * c;
    // The last carbon may overshoot: at 1000 Da, 84 of them leave -8, which truncates to 0 atoms
    // and gives a bound of 1 nitrogen. With that one, -22 truncates to -1 and oxygen stops at 0.
    for (std::uint8_t n = 0; n <= MostAtoms(withoutC, kNitrogenMass); ++n) {
      for (std::uint8_t o = 0; o <= MostAtoms(withoutC - kNitrogenMass * n, kOxygenMass); ++o) {
        table->m_entries.push_back(
            {kCarbonValue * c + kNitrogenValue * n + kOxygenValue * o, c, n, o});
      }
    }
  }
  std::ranges::sort(table->m_entries, {}, &Entry::value);
  table->m_mass = mass;
  return table;
}

std::shared_ptr<const MassValueTable> MassValueTable::Covering(double mass) {
  if (mass <= kSmallMass) {
    static const auto small = CalcMvValues(kSmallMass);
    return small;
  }
  // A mass above kLargeMass gets this table too, so a caller has to compare Mass().
  static const auto large = CalcMvValues(kLargeMass);
  return large;
}

std::shared_ptr<const MassValueTable> MassValueTable::Read(std::istream& stream) {
  constexpr std::size_t kFewestValuesOfSmall = 66020, kValuesOfLarge = 524328;
  // So much carbon leaves no room for hydrogen at any mass: the entry yields nothing.
  constexpr std::uint8_t kNoComposition = 255;

  auto table = std::make_shared<MassValueTable>();
  std::vector<Entry> entries;
  std::int64_t count = 0;
  stream >> count;
  for (std::int32_t value; std::ssize(entries) < count;) {
    if (!(stream >> value) || value <= (entries.empty() ? -1 : entries.back().value)) return table;
    entries.push_back({value, kNoComposition, 0, 0});
  }
  if (entries.size() < kFewestValuesOfSmall) return table;

  // The text carries no mass, so the number of values tells which table it was.
  table->m_mass = entries.size() < kValuesOfLarge ? kSmallMass : kLargeMass;
  const std::vector<Entry>& all = Covering(table->m_mass)->m_entries;
  // Both lists ascend, so one pass pairs them; a value without a partner keeps kNoComposition.
  auto known = all.begin();
  for (Entry& entry : entries) {
    while (known != all.end() && known->value < entry.value) ++known;
    if (known != all.end() && known->value == entry.value) entry = *known;
  }
  table->m_entries = std::move(entries);
  return table;
}

void MassValueTable::Write(std::ostream& stream) const {
  const PlainNumbers plain(stream);
  stream << m_entries.size() << ' ';
  for (const Entry& entry : m_entries) stream << ' ' << entry.value;
}

bool MassValueTable::RestsOn(double carbon, double hydrogen, double nitrogen, double oxygen) {
  // Hundreds of atoms of this difference stay within the electron's mass.
  constexpr double kSameWithin = 1e-6;
  return std::max({std::abs(carbon - kCarbonMass), std::abs(hydrogen - kHydrogenMass),
                   std::abs(nitrogen - kNitrogenMass), std::abs(oxygen - kOxygenMass)}) <
         kSameWithin;
}

}  // namespace ZELM::QTX::internal
