#include "qtx/recalibration/SwissStatData.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr int kLowestTabled = 60;
constexpr int kHighestTabled = 5000;

// The monoisotopic mass of an amino acid in a chain, and its share of all residues in proteins.
struct Residue {
  double mass;
  double percent;
};

constexpr Residue kInnerResidues[] = {
    {57.02146, 7.07},    // G
    {71.03711, 8.25},    // A
    {87.03203, 6.56},    // S
    {97.05276, 4.70},    // P
    {99.06841, 6.87},    // V
    {101.04768, 5.34},   // T
    {103.00919, 1.37},   // C
    {113.08406, 15.62},  // L and I
    {114.04293, 4.06},   // N
    {115.02694, 5.45},   // D
    {128.05858, 3.93},   // Q
    {129.04259, 6.75},   // E
    {131.04049, 2.42},   // M
    {137.05891, 2.27},   // H
    {147.06841, 3.86},   // F
    {163.06333, 2.92},   // Y
    {186.07931, 1.08},   // W
};
constexpr Residue kLastResidues[] = {{128.09496, 5.84}, {156.10111, 5.53}};  // K, R
constexpr double kWaterAndProton = 19.01784;

// Entries that are known from statistics of real peptides and immonium ions.
constexpr std::pair<int, int> kKnownEntries[] = {
    {60, 269},  {70, 458},  {72, 649}, {212, -214}, {1000, 42}, {2000, 16},
    {3000, 8},  {4990, 8},  {4991, 0}, {4992, 16},  {4993, 18}, {4994, 6},
    {4995, 11}, {4996, 11}, {4997, 1}, {4998, 1},   {4999, 16}, {5000, 26}};

// A peptide of a nominal mass is a lighter one and one more residue. The frequency of all peptides
// of each nominal mass and the sum of their masses thus follow from those of the lighter ones.
std::vector<int> TrypticTable(double spacing) {
  std::vector<double> frequency(kHighestTabled + 1), weightedMass(kHighestTabled + 1);
  for (const Residue& last : kLastResidues) {
    const double mass = last.mass + kWaterAndProton;
    frequency[std::lround(mass)] = last.percent;
    weightedMass[std::lround(mass)] = last.percent * mass;
  }
  std::vector<int> table(kHighestTabled + 1);
  for (int nominal = kLowestTabled; nominal <= kHighestTabled; ++nominal) {
    for (const Residue& residue : kInnerResidues) {
      const long lighter = nominal - std::lround(residue.mass);
      if (lighter < 0) continue;
      const double share = residue.percent / 100.0;
      frequency[nominal] += share * frequency[lighter];
      weightedMass[nominal] += share * (weightedMass[lighter] + frequency[lighter] * residue.mass);
    }
    if (frequency[nominal] == 0.0) continue;
    const double centre = weightedMass[nominal] / frequency[nominal];
    table[nominal] = static_cast<int>(std::lround((centre / nominal - spacing) * 1e6));
  }
  for (const auto& [nominal, entry] : kKnownEntries) table[nominal] = entry;
  return table;
}

}  // namespace

void SwissStatData::Set_Data(double c0, double c1, int lowest, int highest,
                             const std::vector<int>& table) {
  m_c0 = c0;
  m_c1 = c1;
  m_lowest = std::max(lowest, 0);
  m_highest = std::min(highest, SaturatingCast<int>(table.size()) - 1);
  m_table = table;
}

double SwissStatData::Centre(double nominalMass) const {
  const bool isTabled = m_lowest <= nominalMass && nominalMass <= m_highest;
  const double shift = isTabled ? m_table[static_cast<int>(nominalMass)] * 1e-6 : 0.0;
  return (shift + m_c1) * nominalMass + m_c0;
}

double SwissStatData::NearestCentre(double mass) const {
  return Centre(std::trunc(FractionalNominalMass(mass) + 0.5));
}

SwissStatRKData::SwissStatRKData() {
  static const std::vector<int> table = TrypticTable(kSpacing);
  Set_Data(0.0, kSpacing, kLowestTabled, kHighestTabled, table);
}

}  // namespace ZELM::QTX
