/*
 * Turns a ladder of model formulas into isotope patterns that can be requested by mass. Data
 * passes through three stores, each filled from the one before: m_formulas, then m_distributions
 * in Calculate_Distributions, then m_tables in Calculate_LookupTables. The tables hold indices
 * into m_distributions, so the calls must come in that order, and changed formulas do not reach
 * requests until both have run again. Get_Pattern only reads these stores: it finds the
 * neighbouring models in a table, lets Blend mix them at full mass, then scales the result and
 * divides it by the charge.
 */
#include "qtx/isotopepatterns/RepresentativeIsotopePattern.h"

#include <algorithm>
#include <cmath>
#include <fstream>

#include "qtx/chemistry/SumFormulaConversion.h"
#include "qtx/chemistry/SumFormulaProperties.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/isotopes/internal/IsoDist.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Code = IIsotopePattern::E_ERRORCODES;
using Source = CRepresentativeIsotopePattern;

// Rounds to the nearest multiple of the step: mass 785.4 at step 0.5 gives 1570.8 and so slot
// 1571. The cast saturates, so a huge quotient stays a large number that the limit in
// Calculate_LookupTables and the clamp in Get_Pattern can catch.
std::size_t SlotOf(double mass, double step) {
  return SaturatingCast<unsigned int>(std::abs(mass / step) + 0.5);
}

// By how many peaks the upper pattern has to move to agree best with the lower one. Their first
// peaks have no say.
std::int64_t BestOffset(const std::vector<double>& lower, const std::vector<double>& upper) {
  std::int64_t best = 0;
  double highest = 0.0;
  for (std::int64_t offset = -2; offset <= 2; ++offset) {
    const std::int64_t end = std::min(std::ssize(lower), std::ssize(upper) + offset);
    double correlation = 0.0;
    // Index a counts in the lower pattern, a - offset in the upper one. Offset 1 starts with
    // lower[2] * upper[1], offset -1 with lower[1] * upper[2].
    for (std::int64_t a = 1 + std::max<std::int64_t>(offset, 0); a < end; ++a) {
      correlation += lower[a] * upper[a - offset];
    }
    // Without overlap beyond the first peaks, as with a model of one peak, the sum stays 0 and so
    // does the offset. A nonzero offset therefore implies overlapping patterns, and Blend gets no
    // gap between them.
    if (correlation > highest) {
      highest = correlation;
      best = offset;
    }
  }
  return best;
}

}  // namespace

Code Source::Add_FormulasAccordingToBuildingBlock(std::string extraFormula,
                                                  std::string buildingBlock, double startMass,
                                                  double endMass, double step, double stepGrowth) {
  constexpr std::size_t kMostModels = 1000000;
  const CSumFormulaConversion conversion;
  const auto parse = [&](const std::string& text, AC& composition) {
    return conversion.ParseFormula(composition, m_spPerioTab, text, SUMFORMULA::CHEMICAL_FORMULA) ==
           CQTXError::QTX_OK;
  };
  AC block, extra;
  if (!parse(buildingBlock, block) || (!extraFormula.empty() && !parse(extraFormula, extra))) {
    return PATTERN_INVALID_FORMULA;
  }
  const double blockMass = CSumFormulaProperties().MonoisotopicMolecularWeight(block);
  const double extraMass = CSumFormulaProperties().MonoisotopicMolecularWeight(extra);
  // Written as a negation so that a NaN weight is refused too. The loop below needs a positive
  // block mass to move forward.
  if (!(blockMass > 0.0) || !AllFinite(std::array{startMass, endMass, step, stepGrowth})) {
    return PATTERN_INVALID_FORMULA;
  }
  if (startMass > endMass) std::swap(startMass, endMass);

  // Counts are collected before any formula is built, so running into the limit leaves m_formulas
  // untouched.
  std::vector<double> blockCounts;
  step = std::abs(step);
  for (double mass = std::max(startMass, extraMass); mass < endMass;) {
    if (blockCounts.size() == kMostModels) return PATTERN_INVALID_FORMULA;
    // The nearest whole count: block 100, extra 18 and mass 270 give 2.52 + 0.5, so 3 blocks. Zero
    // blocks are allowed only on top of an extra formula, as the model would otherwise have no
    // atoms.
    const double count = std::trunc((mass - extraMass) / blockMass + 0.5);
    blockCounts.push_back(extraFormula.empty() ? std::max(count, 1.0) : count);
    // Repeated before each move because a negative stepGrowth shrinks the step again, below -1
    // even past zero.
    step = std::max(step, blockMass);
    mass += step;
    step *= 1.0 + stepGrowth;
  }
  for (const double count : blockCounts) {
    conversion.BBLToAC(m_formulas.emplace_back(), {{extra, 1.0}, {block, count}});
  }
  return PATTERN_OK;
}

Code Source::Add_FormulasAccordingToBuildingBlock(std::string buildingBlock, double startMass,
                                                  double endMass, double step, double stepGrowth) {
  return Add_FormulasAccordingToBuildingBlock("", buildingBlock, startMass, endMass, step,
                                              stepGrowth);
}

Code Source::Calculate_Distributions() {
  // The tables index the models, so both are dropped together. If a formula fails below, the
  // tables stay empty and requests return PATTERN_NOT_AVAILABLE.
  m_distributions.clear();
  m_tables = {};
  const CSumFormulaProperties properties;
  for (AC& formula : m_formulas) {
    // Rounds in place: Get_Formulas returns whole atoms from here on, and the masses and peaks
    // below belong to the same composition.
    CSumFormulaConversion().RoundAtomNumbers(formula);
    CIsotopePatternAttributes model;
    model.m_realMonoisotopicMass = properties.MonoisotopicMolecularWeight(formula);
    model.m_monoisotopicMass = properties.MostProbMolecularWeight(formula);
    model.m_averageMass = properties.AveMolecularWeight(formula);
    CIsoDist distribution(&formula, 0);
    if (distribution.Calculate(m_isoDistLevel) != CQTXError::QTX_OK) {
      return PATTERN_DISTRIBUTION_FAILED;
    }
    distribution.GetMasses(model.m_masses);
    distribution.GetIntensities(model.m_intensities);
    // A model always keeps at least one peak, which Blend and the search for the largest peak in
    // Get_Pattern rely on.
    if (model.m_masses.empty()) {
      model.m_masses = {model.m_monoisotopicMass};
      model.m_intensities = {1.0};
    }
    model.m_indexLargestPeak = distribution.GetIndexOfLargestPeak();
    model.m_largestPeakMass = model.m_masses[model.m_indexLargestPeak];
    m_distributions.push_back(std::move(model));
  }
  return PATTERN_OK;
}

// A slot points at the last model at or below its mass. Where the walk passes a model, the next one
// wins if it is nearer.
void Source::LookupTable::Fill(const std::vector<CIsotopePatternAttributes>& models,
                               E_KIND_OF_MASS kind, double step) {
  masses.clear();
  for (const CIsotopePatternAttributes& model : models) masses.push_back(model.Get_Mass(kind));
  order = SortedRows(masses, SortDirection::kAscending);
  TakeRows(masses, order);

  // Needs at least one model, which Calculate_LookupTables ensures. The heaviest model sets the
  // last slot.
  slots.resize(SlotOf(masses.back(), step) + 1);
  unsigned int next = 0, best = 0;
  for (std::size_t slot = 0; slot < slots.size(); ++slot) {
    const double mass = static_cast<double>(slot) * step;
    if (next < masses.size()) {
      // Taken before the walk moves next. With models at 99.2 and 100.3 and step 1, slot 100
      // passes the first at distance 0.8 and then takes the second, which is only 0.3 away.
      const double distance = std::abs(masses[next] - mass);
      while (next < masses.size() && masses[next] <= mass) best = next++;
      if (next < masses.size() && masses[next] - mass < distance) best = next;
    }
    slots[slot] = best;
  }
}

Code Source::Calculate_LookupTables(double step) {
  constexpr std::size_t kMostSlots = 50000000;
  constexpr E_KIND_OF_MASS kKinds[] = {REAL_MONOISOTOPIC_PEAK, MONOISOTOPIC_PEAK, AVERAGE_MASS,
                                       LARGEST_PEAK};
  // Refuses zero, subnormal, infinite and NaN steps. All refusals come before the first change, so
  // the previous step and tables stay usable as a pair.
  if (!std::isnormal(step)) return PATTERN_NOT_AVAILABLE;
  for (const CIsotopePatternAttributes& model : m_distributions) {
    for (const E_KIND_OF_MASS kind : kKinds) {
      if (SlotOf(model.Get_Mass(kind), step) > kMostSlots) return PATTERN_NOT_AVAILABLE;
    }
  }
  m_lookupStep = std::abs(step);
  if (m_distributions.empty()) return PATTERN_OK;
  for (const E_KIND_OF_MASS kind : kKinds) m_tables[kind].Fill(m_distributions, kind, m_lookupStep);
  return PATTERN_OK;
}

// Both models move onto the mass. Intensities are weighted by nearness; masses are those of the
// nearer model, where it has a peak.
void Source::Blend(const CIsotopePatternAttributes& lower, const CIsotopePatternAttributes& upper,
                   E_KIND_OF_MASS kind, double mass, CIsotopePatternAttributes& pattern) {
  struct Neighbour {
    const CIsotopePatternAttributes* model;
    double weight;
    std::int64_t firstPeak;  // in the blend
  };
  const double distance = upper.Get_Mass(kind) - lower.Get_Mass(kind);
  // Between models at 200 and 300, mass 225 gives the upper one weight 0.25 and the lower one
  // 0.75. The distance is 0 when Get_Pattern passes one model twice, for an exact hit or a mass
  // beyond the ladder.
  const double share = distance == 0.0 ? 0.0 : (mass - lower.Get_Mass(kind)) / distance;
  const std::int64_t offset = BestOffset(lower.m_intensities, upper.m_intensities);
  // One of the two starts at index 0, so no index is negative: offset -1 puts the lower model at 1
  // and the upper at 0.
  Neighbour farther{&lower, 1.0 - share, std::max<std::int64_t>(-offset, 0)};
  Neighbour nearer{&upper, share, std::max<std::int64_t>(offset, 0)};
  if (farther.weight > nearer.weight) std::swap(farther, nearer);

  const auto end = [](const Neighbour& n) { return n.firstPeak + n.model->m_masses.size(); };
  pattern.m_masses.resize(std::max(end(farther), end(nearer)));
  pattern.m_intensities.assign(pattern.m_masses.size(), 0.0);
  double shift = 0.0;
  // The nearer model must come last: its masses overwrite those of the farther one, and its shift
  // remains for the three masses set after the loop.
  for (const auto& [model, weight, firstPeak] : {farther, nearer}) {
    shift = mass - model->Get_Mass(kind);
    for (std::size_t i = 0; i < model->m_masses.size(); ++i) {
      pattern.m_masses[firstPeak + i] = model->m_masses[i] + shift;
      pattern.m_intensities[firstPeak + i] += weight * model->m_intensities[i];
    }
  }
  pattern.m_realMonoisotopicMass = nearer.model->m_realMonoisotopicMass + shift;
  pattern.m_monoisotopicMass = nearer.model->m_monoisotopicMass + shift;
  pattern.m_averageMass = nearer.model->m_averageMass + shift;
}

Code Source::Get_Pattern(double mz, E_KIND_OF_MASS kind, int charge,
                         CIsotopePatternAttributes& pattern) {
  if (kind < REAL_MONOISOTOPIC_PEAK || kind > LARGEST_PEAK) kind = REAL_MONOISOTOPIC_PEAK;
  const LookupTable& table = m_tables[kind];
  // Converted before taking the absolute value, since the lowest int has no positive counterpart.
  const double charges = std::max(std::abs(static_cast<double>(charge)), 1.0);
  const double mass = charges * mz;
  if (table.slots.empty() || !std::isfinite(mass)) return PATTERN_NOT_AVAILABLE;

  // The slot only gives the search a place to start; the comparison with the exact masses decides.
  const unsigned int near =
      table.slots[std::min(SlotOf(mass, m_lookupStep), table.slots.size() - 1)];
  const std::int64_t lighter = CountBefore(table.masses, near, [=](double m) { return m < mass; });
  const std::int64_t upper = std::min(lighter, std::ssize(table.masses) - 1);
  // Upper is the first model not lighter than the mass, or the last one if all are lighter. Its
  // predecessor joins only when upper is truly heavier, so lower and upper may be the same model.
  const std::int64_t lower = table.masses[upper] > mass && upper > 0 ? upper - 1 : upper;
  Blend(m_distributions[table.order[lower]], m_distributions[table.order[upper]], kind, mass,
        pattern);

  const auto top = std::ranges::max_element(pattern.m_intensities);
  const double height = *top;
  // Blend has already overwritten the pattern here, so its contents are not a result when this
  // code is returned.
  if (!(height > 0.0)) return PATTERN_BLEND_FAILED;
  pattern.m_largestPeakMass = pattern.m_masses[top - pattern.m_intensities.begin()];
  for (double& intensity : pattern.m_intensities) intensity /= height;
  // In the blend another peak may be the largest than in the models.
  const double shift = kind == LARGEST_PEAK ? mz - pattern.m_largestPeakMass / charges : 0.0;
  // For charge 2 and m/z 500, a largest peak blended at 1001 lands on 500.5, and everything moves
  // by -0.5.
  for (double& value : pattern.m_masses) value = value / charges + shift;
  for (double* value : {&pattern.m_realMonoisotopicMass, &pattern.m_monoisotopicMass,
                        &pattern.m_averageMass, &pattern.m_largestPeakMass}) {
    *value = *value / charges + shift;
  }
  return PATTERN_OK;
}

void Source::Dump_LookupTables(const char* fileName) const {
  if (fileName == nullptr) return;
  std::ofstream file = OpenForWriting(fileName);
  for (const CIsotopePatternAttributes& model : m_distributions) {
    for (std::size_t i = 0; i < model.m_masses.size(); ++i) {
      file << model.m_masses[i] << ' ' << model.m_intensities[i] << '\n';
    }
    file << '\n';
  }
  const auto dump = [&](const char* title, const LookupTable& table) {
    file << title << '\n';
    for (std::size_t slot = 0; slot < table.slots.size(); ++slot) {
      const unsigned int position = table.slots[slot];
      // Columns: slot, mass of the slot, position in the table, index of the model in
      // m_distributions, mass of that model.
      file << slot << ' ' << static_cast<double>(slot) * m_lookupStep << ' ' << position << ' '
           << table.order[position] << ' ' << table.masses[position] << '\n';
    }
  };
  dump("RealMonoisotopicPeaks", m_tables[REAL_MONOISOTOPIC_PEAK]);
  dump("LargestPeaks", m_tables[LARGEST_PEAK]);
}

}  // namespace ZELM::QTX
