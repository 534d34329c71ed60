/*
 * Joins compounds that are one molecule at different charges. Sorting by significance must put the
 * patterns of two or more isotopes first, since the list is split by their count. Each pattern in
 * turn converts its mass to every other charge and takes what lies there at the same time. What
 * was taken is left empty, is passed over from then on and goes at the end.
 */
#include <algorithm>
#include <optional>

#include "qtx/compounds/internal/CompoundDetector.h"
#include "qtx/compounds/internal/TimeWindow.h"
#include "qtx/foundation/internal/MassConstants.h"
#include "qtx/foundation/internal/MassTolerance.h"

namespace ZELM::QTX::internal {
namespace {

// The charge states of one molecule reach their apex within this time of each other. Peaks that
// seem shorter than any can be are timed in minutes; their duration takes the place of that time.
constexpr double kCoelution = 10.0, kShortestPeak = 2.0;

// A compound as it was before any merging.
struct Ion {
  CCompound* compound;
  double mass;
  unsigned int charge;
  std::optional<tagChromPeakFinderResult> peak{};

  const tagChromPeakFinderResult& Peak() {
    if (!peak) {
      peak = compound->Get_ChromPeakFinderResult(CCompoundDetectionParameter::MERGE_MOST_INTENSE);
    }
    return *peak;
  }
  TimeWindow Coelution() {
    const double apex = Peak().Get_RetTime();
    const TimeWindow whole = TimeWindow::OfPeak(Peak());
    const double duration = whole.end - whole.start;
    // A peak from 12.0 to 12.5 with its apex at 12.2 reaches from 11.7 to 12.7. One without
    // duration gets the full reach, as an empty window would find nothing.
    const double reach = 0.0 < duration && duration < kShortestPeak ? duration : kCoelution;
    return {apex - reach, apex + reach};
  }
};

std::vector<Ion*> ByMass(std::span<Ion> ions) {
  std::vector<Ion*> sorted;
  for (Ion& ion : ions) sorted.push_back(&ion);
  std::ranges::stable_sort(sorted, {}, &Ion::mass);
  return sorted;
}

// Where the molecule of an ion appears at another charge.
MassWindow WindowAtCharge(const Ion& ion, unsigned int charge,
                          const CCompoundDetectionParameter& parameter) {
  const double carrier = parameter.Get_Polarity() * kProtonMass;
  const double ratio = static_cast<double>(ion.charge) / charge;
  // The carrier comes off before scaling, as each charge brings its own: with one of 1.007, mass
  // 501.007 at charge 2 becomes 499.997 + 1.007... at charge 1, that is 500 * 2 + 1.007 =
  // 1001.007.
  const auto converted = [&](double mass) { return (mass - carrier) * ratio + carrier; };
  const double here = parameter.Get_MassAccuracyAtMass(ion.mass);
  const double there = parameter.Get_MassAccuracyAtMass(converted(ion.mass));
  // The tolerance of the ion is scaled with its mass, and that at the target is added: 0.01 at
  // both, from charge 2 to 1, allows 0.03 either way.
  return {converted(ion.mass - here) - there, converted(ion.mass + here) + there};
}

}  // namespace

int CompoundDetector::MergeChargeStates(Compounds& compounds,
                                        const LongOperation& operation) const {
  CompoundEditor::SortBySignificance(compounds);
  std::vector<Ion> ions;
  std::size_t patternCount = 0;
  unsigned int highestCharge = 1;
  for (CCompound& compound : compounds) {
    ions.push_back(
        {&compound, compound.Get_Mass(), compound.Get_CompoundChargeStates().front().Get_Charge()});
    if (compound.Get_NumberOfIsotopes() < 2) continue;
    ++patternCount;
    highestCharge = std::max(highestCharge, ions.back().charge);
  }
  // The lists point into the ions, so none may be added from here on.
  const std::vector<Ion*> patterns = ByMass(std::span(ions).first(patternCount));
  const std::vector<Ion*> singles = ByMass(std::span(ions).subspan(patternCount));

  // A pattern must show the charge itself; a single trace may have any.
  const auto take = [&](Ion& ion, unsigned int charge, const std::vector<Ion*>& others) {
    const MassWindow masses = WindowAtCharge(ion, charge, m_parameter);
    const TimeWindow times = ion.Coelution();
    bool hasTaken = false;
    auto next = std::ranges::lower_bound(others, masses.low, {}, &Ion::mass);
    for (; next != others.end() && masses.Contains((*next)->mass); ++next) {
      Ion& other = **next;
      const bool chargeFits = &others == &singles || other.charge == 0 || other.charge == charge;
      // A count other than 1 means that the compound was taken already or has itself taken others;
      // neither may move again.
      if (&other == &ion || other.compound->Get_NumberOfChargeStates() != 1 || !chargeFits ||
          !times.Contains(other.Peak().Get_RetTime())) {
        continue;
      }
      CompoundEditor::MoveChargeState(*other.compound, charge, m_parameter.Get_Polarity(),
                                      *ion.compound);
      hasTaken = true;
    }
    return hasTaken;
  };

  int error = CQTXError::QTX_OK;
  double done = 0.0;
  for (Ion& ion : std::span(ions).first(patternCount)) {
    if (ion.compound->Get_NumberOfChargeStates() == 0) continue;
    if (!operation.Continues()) {
      error = CQTXError::QTX_USER_ABORT;
      break;
    }
    operation.Report(++done / static_cast<double>(ions.size()));
    // Keeps the peak of the ion alone before other charge states join its compound, so that its
    // time window does not shift.
    ion.Peak();
    for (unsigned int charge = 1; charge <= highestCharge; ++charge) {
      // Single traces are weaker evidence and get their turn only where no pattern was taken at
      // this charge.
      if (charge != ion.charge && !take(ion, charge, patterns)) take(ion, charge, singles);
    }
  }
  // Also needed after an abort, which may leave compounds emptied by earlier moves.
  CompoundEditor::RemoveEmpty(compounds);
  return error;
}

}  // namespace ZELM::QTX::internal
