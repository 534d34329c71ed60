/*
 * Finds the isoelectric point of a sequence, the pH at which its net charge is zero. SetSequence
 * stores the sequence and counts its residues by their row in kResidues; both calculations read
 * that state and build a Molecule of the two termini and the side chains. Calculate_pI uses a
 * selectable table and a secant search with bisection to fall back on, while Calculate_pI2 uses
 * the fixed set and bisection alone. An empty sequence gives 0.
 */
#include "qtx/chemistry/pI.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>
#include <vector>

namespace {

// kNone marks side chains that carry no charge. Their pKa of 0 only fills the column, so code that
// reads a pKa has to check the kind first.
enum Kind { kNone, kAcid, kBase };

struct Residue {
  char code;
  Kind kind;  // of the side chain
  // By table: the pKa of the N-terminus, the C-terminus and the side chain, and the isoelectric
  // point of the free amino acid.
  double nTerminus[3], cTerminus[3], sideChain[3], freeAminoAcid[3];
  // The fixed set. A terminus of 0 has the common value.
  double fixedNTerminus, fixedCTerminus, fixedSideChain;
};

// clang-format off
constexpr Residue kResidues[] = {
    {'X', kNone, {9.5, 9.51, 8.08}, {2.2, 2.21, 3.13}, {0, 0, 0},
     {5.85, 5.86, 5.61}, 0, 0, 0},
    {'D', kAcid, {9.8, 9.85, 8.6}, {2.1, 2.02, 2.75}, {3.9, 3.82, 3.5},
     {3, 2.92, 3.13}, 0, 4.55, 4.05},
    {'N', kNone, {8.8, 8.82, 7.3}, {2.1, 2.06, 2.75}, {0, 0, 0},
     {5.45, 5.44, 5.02}, 0, 0, 0},
    {'T', kNone, {9.1, 9.1, 8.2}, {2.1, 2.09, 3.2}, {0, 0, 0},
     {5.6, 5.6, 5.7}, 6.82, 0, 0},
    {'S', kNone, {9.2, 9.18, 7.3}, {2.2, 2.2, 3.2}, {0, 0, 0},
     {5.7, 5.69, 5.25}, 6.93, 0, 0},
    {'E', kAcid, {9.7, 9.57, 8.2}, {2.2, 2.15, 3.2}, {4.3, 4.18, 4.5},
     {3.25, 3.16, 3.85}, 7.7, 4.75, 4.45},
    {'Q', kNone, {9.1, 9.13, 7.7}, {2.2, 2.17, 3.2}, {0, 0, 0},
     {5.65, 5.65, 5.45}, 0, 0, 0},
    {'P', kNone, {10.6, 10.62, 9}, {2, 1.98, 3.2}, {0, 0, 0},
     {6.97, 6.96, 6.1}, 8.36, 0, 0},
    {'G', kNone, {9.8, 9.78, 8.2}, {2.4, 2.35, 3.2}, {0, 0, 0},
     {6.98, 6.97, 5.7}, 0, 0, 0},
    {'A', kNone, {9.9, 9.87, 8.2}, {2.4, 2.34, 3.2}, {0, 0, 0},
     {6.98, 6.98, 5.7}, 7.59, 0, 0},
    {'V', kNone, {9.7, 9.68, 8.2}, {2.3, 2.3, 3.2}, {0, 0, 0},
     {6, 5.99, 5.7}, 7.44, 0, 0},
    {'C', kAcid, {10.8, 10.4, 7.3}, {1.7, 1.93, 2.75}, {8.3, 8.26, 10.3},
     {6.93, 6.96, 5.02}, 0, 0, 9},
    {'M', kNone, {9.3, 9.24, 9.2}, {2.1, 2.28, 3.2}, {0, 0, 0},
     {5.7, 5.76, 6.2}, 7, 0, 0},
    {'I', kNone, {9.8, 9.72, 8.2}, {2.3, 2.34, 3.2}, {0, 0, 0},
     {6.97, 6.03, 5.7}, 0, 0, 0},
    {'L', kNone, {9.7, 9.67, 8.2}, {2.3, 2.35, 3.2}, {0, 0, 0},
     {6, 6.01, 5.7}, 0, 0, 0},
    {'Y', kAcid, {9.1, 9.11, 7.7}, {2.2, 2.2, 3.2}, {10.1, 10.11, 10.3},
     {5.63, 5.63, 5.45}, 0, 0, 10},
    {'F', kNone, {9.2, 9.21, 7.7}, {2.2, 2.37, 3.2}, {0, 0, 0},
     {5.7, 5.79, 5.45}, 0, 0, 0},
    {'K', kBase, {9, 9.06, 7.7}, {2.2, 2.17, 3.2}, {10.5, 10.66, 10.3},
     {9.75, 9.86, 9}, 0, 0, 10},
    {'H', kBase, {9.2, 9.18, 8.2}, {1.8, 1.79, 3.2}, {6, 6.08, 6.2},
     {7.6, 7.63, 7.2}, 0, 0, 5.98},
    {'W', kNone, {9.4, 9.42, 8.2}, {2.4, 2.4, 3.2}, {0, 0, 0},
     {5.9, 5.91, 5.7}, 0, 0, 0},
    {'R', kBase, {9, 9.02, 8.2}, {2.2, 1.91, 3.2}, {12.5, 12.48, 12.5},
     {10.75, 10.75, 10.35}, 0, 0, 12},
};
// clang-format on
constexpr double kCommonNTerminus = 7.5;
constexpr double kCommonCTerminus = 3.55;

constexpr double kLowestPH = 0.0;
constexpr double kHighestPH = 14.0;

// A code that is not in the table counts as the first row, so 'X' has to stay there.
std::size_t IndexOf(char code) {
  const auto residue = std::ranges::find(kResidues, code, &Residue::code);
  return residue == std::end(kResidues) ? 0 : residue - kResidues;
}

// The groups of a molecule that take up or give off a proton.
struct Molecule {
  struct Group {
    Kind kind;
    double pKa;
    int count;
  };

  // The share of a group that is charged follows from the equation of Henderson and Hasselbalch:
  // 1 / (1 + 10^(pH - pKa)) for a base, and 1 / (1 + 10^(pKa - pH)) for an acid.
  double Charge(double pH) const {
    double charge = 0.0;
    for (const auto& [kind, pKa, count] : groups) {
      // The sign gives the charge its direction and also turns the exponent round for an acid. At
      // pH 7 a base with pKa 9 contributes 1 / (1 + 0.01), about 0.99.
      const double sign = kind == kBase ? 1.0 : -1.0;
      if (kind != kNone) charge += sign * count / (1.0 + std::exp(logOfTen * sign * (pH - pKa)));
    }
    return charge;
  }

  // Held here because the two calculations use different precision for it.
  double logOfTen;
  std::vector<Group> groups;
};

// Nothing when the steps run far off the scale, or come to rest where the molecule has a charge.
std::optional<double> SecantSearch(const Molecule& molecule, double accuracy) {
  constexpr int kMostSteps = 98;
  constexpr double kFarthestFromAPKa = 40.0;
  double before = kLowestPH, chargeBefore = molecule.Charge(before);
  double pH = kHighestPH, charge = molecule.Charge(pH);
  const auto isNear = [&](const auto& group) {
    // Even groups with a count of 0 limit the range: the side chain of 'R' with pKa 12.5 stops a
    // search below -27.5. A pH that is not a number fails the comparison too.
    return group.kind == kNone || std::abs(pH - group.pKa) <= kFarthestFromAPKa;
  };
  for (int step = 0; step < kMostSteps; ++step) {
    const double next = pH - (pH - before) / (charge - chargeBefore) * charge;
    before = std::exchange(pH, next);
    chargeBefore = std::exchange(charge, molecule.Charge(pH));
    if (!std::ranges::all_of(molecule.groups, isNear)) return std::nullopt;
    if (std::abs(charge - chargeBefore) <= accuracy) break;
  }
  // Two steps with nearly the same charge can also lie on a flat stretch of the curve, so the
  // charge itself has to be near zero.
  return std::abs(charge) <= accuracy ? std::optional(pH) : std::nullopt;
}

// The charge falls all along the scale, which is halved until a step is no longer than given.
double Bisection(const Molecule& molecule, double shortestStep) {
  double pH = (kLowestPH + kHighestPH) / 2.0;
  // Starts at pH 7 and moves by 3.5, 1.75 and so on, down while the charge is negative and up
  // otherwise. The result stays inside the scale, and a shortest step of 0.001 takes 13 halvings.
  for (double step = pH - kLowestPH; step > shortestStep;) {
    step /= 2.0;
    pH += molecule.Charge(pH) < 0.0 ? -step : step;
  }
  return pH;
}

}  // namespace

void CpI::SetSequence(const std::string& sequence) {
  m_sequence = sequence;
  // Clears the counts of an earlier sequence. Unknown codes are counted under 'X', which has no
  // charged side chain.
  m_composition = {};
  for (const char code : std::string_view(sequence.c_str())) ++m_composition[IndexOf(code)];
}

double CpI::Calculate_pI() const {
  constexpr double kRoundedLogOfTen = 2.3026;
  constexpr double kShortestStep = 1e-9;
  if (m_sequence.empty()) return 0.0;
  // The value is used as an index into the table columns, so one outside the range moves to the
  // nearer end.
  const int table = std::clamp(m_table, PKA_AMINO_ACIDS_1, PKA_PEPTIDES);
  const Residue& first = kResidues[IndexOf(m_sequence.front())];
  const Residue& last = kResidues[IndexOf(m_sequence.back())];
  // A single residue takes the tabulated value without a search: "G" gives 6.98 with the first
  // column.
  if (m_sequence.size() == 1) return first.freeAminoAcid[table];

  Molecule molecule{kRoundedLogOfTen,
                    {{kBase, first.nTerminus[table], 1}, {kAcid, last.cTerminus[table], 1}}};
  for (std::size_t i = 0; i < m_composition.size(); ++i) {
    // Up to CYS_BOUND the side chain of 'C' adds no charge. A 'C' at either end still sets the pKa
    // of that terminus.
    if (kResidues[i].code == 'C' && m_cysteine <= CYS_BOUND) continue;
    molecule.groups.push_back({kResidues[i].kind, kResidues[i].sideChain[table], m_composition[i]});
  }
  const std::optional<double> pH = SecantSearch(molecule, m_accuracy);
  // The bisection cannot run off the scale, so there is a result even when the secant search gives
  // up.
  return pH ? *pH : Bisection(molecule, kShortestStep);
}

// Does not use the table, cysteine and accuracy settings: the side chain of 'C' counts in any
// case. A single residue is searched like any other sequence. "GG" has only the common termini and
// ends near (7.5 + 3.55) / 2 = 5.525.
double CpI::Calculate_pI2() const {
  constexpr double kShortestStep = 0.001;
  if (m_sequence.empty()) return 0.0;
  const double nTerminus = kResidues[IndexOf(m_sequence.front())].fixedNTerminus;
  const double cTerminus = kResidues[IndexOf(m_sequence.back())].fixedCTerminus;
  Molecule molecule{std::numbers::ln10,
                    {{kBase, nTerminus != 0.0 ? nTerminus : kCommonNTerminus, 1},
                     {kAcid, cTerminus != 0.0 ? cTerminus : kCommonCTerminus, 1}}};
  for (std::size_t i = 0; i < m_composition.size(); ++i) {
    molecule.groups.push_back({kResidues[i].kind, kResidues[i].fixedSideChain, m_composition[i]});
  }
  return Bisection(molecule, kShortestStep);
}
