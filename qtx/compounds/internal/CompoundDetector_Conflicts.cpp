#include <algorithm>
#include <cmath>
#include <map>

#include "qtx/compounds/internal/CompoundDetector.h"
#include "qtx/compounds/internal/TimeWindow.h"

// Every second isotope of a doubly charged ion lies where those of a singly charged one would, and
// correlates as well. So the same traces are found at several charges. The true charge explains all
// of them, and a wrong one only some: the longer pattern is right.

namespace ZELM::QTX::internal {
namespace {

// A compound of one charge state, with what must be known of it after it has been emptied.
struct Pattern {
  CCompound* compound;
  double mass;
  unsigned int charge, isotopes;
  double irregularity;  // how far the distances of its isotopes are from what the charge asks for

  bool IsEmptied() const { return compound->Get_NumberOfChargeStates() == 0; }
  void Empty() const { CompoundEditor::RemoveChargeStates(*compound); }
  const CCompoundChargeState& State() const { return compound->Get_CompoundChargeStates().front(); }
};

Pattern PatternOf(CCompound& compound, double distanceOfIsotopes) {
  const CCompoundChargeState& state = compound.Get_CompoundChargeStates().front();
  const std::vector<CCompoundIsotope>& isotopes = state.Get_CompoundIsotopes();
  double squares = 0.0;
  for (std::size_t i = 1; i < isotopes.size(); ++i) {
    const double offset = isotopes[i].Get_PeakFinderResult().m_dMass -
                          isotopes[i - 1].Get_PeakFinderResult().m_dMass -
                          distanceOfIsotopes / state.Get_Charge();
    squares += offset * offset;
  }
  return {&compound, state.Get_MonoIsotopicMass(), state.Get_Charge(), state.Get_NumberOfIsotopes(),
          std::sqrt(squares / state.Get_NumberOfIsotopes())};
}

// A trace as an isotope of a pattern.
struct Use {
  unsigned int trace;
  double time;
  const Pattern* pattern;
};

// A pattern of a higher charge that has so many traces in common with one.
struct Conflict {
  const Pattern *lower, *higher;
  unsigned int shared;
};

// Appends those of a pattern, in the order of the masses of the others. The uses are sorted by
// trace.
void FindConflicts(const Pattern& pattern, const std::vector<Use>& uses, double reach,
                   std::vector<Conflict>& conflicts) {
  std::map<std::pair<double, const Pattern*>, unsigned int> shared;
  const TimeWindow width =
      TimeWindow::OfWidth(pattern.State().Get_MaxCompoundIsotopes().Get_ChromPeakFinderResult());
  for (const CCompoundIsotope& isotope : pattern.State().Get_CompoundIsotopes()) {
    for (const Use& use :
         std::ranges::equal_range(uses, isotope.Get_ClusterID(), {}, &Use::trace)) {
      const Pattern& other = *use.pattern;
      if (other.charge > pattern.charge && width.Contains(use.time) &&
          std::abs(other.mass - pattern.mass) <= reach) {
        ++shared[{other.mass, &other}];
      }
    }
  }
  for (const auto& [other, count] : shared) conflicts.push_back({&pattern, other.second, count});
}

// The longer pattern wins; of equal ones the more regular.
void Decide(const Conflict& conflict) {
  const Pattern &lower = *conflict.lower, &higher = *conflict.higher;
  if (higher.IsEmptied()) return;
  const Pattern& shorter = lower.isotopes < higher.isotopes ? lower : higher;
  const unsigned int most = std::max(lower.isotopes, higher.isotopes);
  if (most == shorter.isotopes) {
    if (!lower.IsEmptied()) (higher.irregularity > lower.irregularity ? higher : lower).Empty();
  } else if (most == shorter.isotopes + 1) {
    if (higher.isotopes == 2) higher.Empty();
    if (conflict.shared == shorter.isotopes || conflict.shared >= most / 2) shorter.Empty();
  } else {
    shorter.Empty();
  }
}

// Whether the chromatogram resolves two isomers although the finder has cut only the traces of
// their heavier isotopes. The one that they share falls between the apex of one isomer and its
// highest point in the peak of the other, below 0.6 of the lower of these two heights. At 0.7 the
// scatter within a peak would do, and at 0.5 more isomers would be missed.
bool HasValley(const MassTrace& trace, const std::vector<double>& times, double apex,
               TimeWindow peak) {
  const std::vector<double>& heights = trace.Get_Intensities();
  const auto pointAt = [&](double time) {  // or the next one
    const std::vector<unsigned int>& spectra = trace.Get_SpectrumIndices();
    const auto timeOf = [&](unsigned int spectrum) { return times[spectrum]; };
    return heights.begin() +
           (std::ranges::lower_bound(spectra, time, {}, timeOf) - spectra.begin());
  };
  const auto here = pointAt(apex);
  const auto there = std::max_element(pointAt(peak.start), pointAt(peak.end));
  const auto [left, right] = std::minmax(here, there);
  return right != heights.end() && *std::min_element(left, right) < 0.6 * std::min(*left, *right);
}

// Whether a larger pattern of its charge begins with the same trace, in a peak around its own and
// without a valley between them. The traces stand in the order of their numbers.
bool IsRepeated(const Pattern& pattern, const std::vector<Use>& uses,
                const std::vector<const MassTrace*>& traces, const std::vector<double>& times) {
  const CCompoundIsotope& first = pattern.State().Get_CompoundIsotopes().front();
  const tagChromPeakFinderResult& peak = first.Get_ChromPeakFinderResult();
  const auto isPartOf = [&](const Use& use) {
    const Pattern& other = *use.pattern;
    if (other.charge != pattern.charge || other.IsEmptied()) return false;
    const CCompoundIsotope& whole = other.State().Get_CompoundIsotopes().front();
    if (whole.Get_ClusterID() != use.trace ||
        !(other.State().Get_Area() > pattern.State().Get_Area()) ||
        !TimeWindow::OfPeak(whole.Get_ChromPeakFinderResult()).Contains(peak.Get_RetTime())) {
      return false;
    }
    const double apex =
        other.State().Get_MaxCompoundIsotopes().Get_ChromPeakFinderResult().Get_RetTime();
    return traces.empty() ||
           !HasValley(*traces[use.trace - 1], times, apex, TimeWindow::OfPeak(peak));
  };
  return std::ranges::any_of(std::ranges::equal_range(uses, first.Get_ClusterID(), {}, &Use::trace),
                             isPartOf);
}

}  // namespace

void CompoundDetector::ResolveChargeConflicts(Compounds& compounds, const TraceMap& traces,
                                              const Times& times) const {
  std::vector<Pattern> patterns;
  unsigned int mostIsotopes = 0;
  for (CCompound& compound : compounds) {
    const Pattern pattern = PatternOf(compound, m_parameter.Get_DistanceOfIsotopes());
    if (pattern.charge > 0) patterns.push_back(pattern);
    mostIsotopes = std::max(mostIsotopes, pattern.isotopes);
  }
  std::vector<Use> uses;
  for (const Pattern& pattern : patterns) {
    for (const CCompoundIsotope& isotope : pattern.State().Get_CompoundIsotopes()) {
      uses.push_back(
          {isotope.Get_ClusterID(), isotope.Get_ChromPeakFinderResult().Get_RetTime(), &pattern});
    }
  }
  std::ranges::sort(uses, {}, &Use::trace);

  // A pattern that has lost before its turn challenges no other; one that loses in its turn goes
  // on.
  std::vector<Conflict> conflicts;
  for (const Pattern& pattern : patterns) {
    if (pattern.IsEmptied()) continue;
    conflicts.clear();
    FindConflicts(pattern, uses, mostIsotopes + 1.0, conflicts);
    std::ranges::for_each(conflicts, Decide);
  }

  // Two traces lie at the distance of some higher charge by chance too often.
  for (const Pattern& pattern : patterns) {
    if (pattern.charge > 1 && pattern.isotopes < 3) pattern.Empty();
  }
  // A ripple of a heavier isotope leads to the first one again.
  std::vector<const MassTrace*> numbered;
  for (const auto& [mass, trace] : traces) numbered.push_back(trace.get());
  for (const Pattern& pattern : patterns) {
    if (!pattern.IsEmptied() && IsRepeated(pattern, uses, numbered, times)) pattern.Empty();
  }
  CompoundEditor::RemoveEmpty(compounds);
}

}  // namespace ZELM::QTX::internal
