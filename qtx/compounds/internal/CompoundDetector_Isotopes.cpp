#include <algorithm>
#include <boost/make_shared.hpp>
#include <cmath>

#include "qtx/chemistry/PerioTab.h"
#include "qtx/compounds/internal/CompoundDetector.h"
#include "qtx/compounds/internal/TimeWindow.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/isotopepatterns/IsotopePatternAttributes.h"
#include "qtx/numerics/statistics/Statistics.h"

// From every trace with a peak, the anchor, a chain grows towards higher masses: the next isotope
// lies one step further, which is the distance of isotopes divided by the charge, and its
// intensities follow those of the one before from spectrum to spectrum. That correlation tells
// isotopes from ions that only happen to lie there. Then the chain grows towards lower masses by
// the same tests, since the first isotope may be too weak for a peak of its own.
//
// Other ions lie below as well. A lone anchor takes any that passes, for nothing else tells its
// charge. A chain takes only what could be its first isotope: in an average peptide that is
// 1800 / mass times as high as the second, and half of it will do.
//
// Every charge is tried, the highest first, and a trace may have a place in a chain of each.
// ResolveChargeConflicts() decides between them afterwards. Traces without any chain are compounds
// by themselves.

namespace ZELM::QTX::internal {
namespace {

// What the search along the masses needs of a trace, without a look into it.
struct Candidate {
  double mass;
  SpectrumRange spectra;
  bool canAnchor;
  mutable unsigned int chargeMark;
  TimeWindow peak, width;
  CCompoundCluster* trace;

  const tagChromPeakFinderResult& Peak() const { return trace->Get_ChromPeakFinderResult(); }
  double Height() const { return std::ranges::max(trace->Get_Intensities()); }
};

// The intensities of two traces in the spectra of a window that either reaches; 0 where one has no
// point. Empty when these are fewer than two.
void AlignTraces(const Candidate& a, const Candidate& b, const std::vector<double>& times,
                 TimeWindow window, std::vector<double>& ofA, std::vector<double>& ofB) {
  const SpectrumRange range = window.Spectra(times, {std::min(a.spectra.first, b.spectra.first),
                                                     std::max(a.spectra.last, b.spectra.last)});
  const auto spread = [range](const MassTrace& trace, std::vector<double>& values) {
    values.assign(range.first < range.last ? range.last - range.first + 1 : 0, 0.0);
    const std::vector<unsigned int>& spectra = trace.Get_SpectrumIndices();
    std::size_t k = std::ranges::lower_bound(spectra, range.first) - spectra.begin();
    for (; k < spectra.size() && spectra[k] - range.first < values.size(); ++k) {
      values[spectra[k] - range.first] = trace.Get_Intensities()[k];
    }
  };
  spread(*a.trace, ofA);
  spread(*b.trace, ofB);
}

// Whether the heights of isotope i and the one before it are in the ratio of a pattern, within a
// factor of three.
bool CheckIsotopeRatio(std::size_t i, double before, double height,
                       const std::vector<double>& pattern) {
  if (i >= pattern.size()) return false;
  return 0.33 * pattern[i - 1] * height <= pattern[i] * before &&
         pattern[i] * before <= 3.0 * pattern[i - 1] * height;
}

// Finds the chain of isotopes around a trace, its anchor, and makes a compound of it.
class IsotopeChains {
 public:
  // The patterns are missing unless the ratios of isotopes are to be tested.
  IsotopeChains(const CCompoundDetectionParameter& parameter, const std::vector<double>& times,
                double noise, const TraceMap& traces, IIsotopePattern* patterns)
      : m_parameter(parameter), m_times(times), m_noise(noise), m_patterns(patterns) {
    m_traces.reserve(traces.size());
    for (const auto& [mass, trace] : traces) {
      m_traces.push_back(
          {mass,
           {trace->Get_FirstSpectrumIndex(), trace->Get_LastSpectrumIndex()},
           trace->Has_Peak() && trace->Get_NumberOfPoints() >= parameter.Get_MinTimePoints(),
           trace->Get_ChargeMark(),
           TimeWindow::OfPeak(trace->Get_ChromPeakFinderResult()),
           TimeWindow::OfWidth(trace->Get_ChromPeakFinderResult()),
           trace.get()});
      m_masses.push_back(mass);
    }
  }

  const std::vector<Candidate>& Traces() const { return m_traces; }

  // The highest charge whose isotopes lie farther apart than the tolerance at a trace.
  unsigned int HighestCharge(const Candidate& anchor) const {
    return SaturatingCast<unsigned int>(std::floor(1.0 / Tolerance(anchor) + 0.5) + 1.0);
  }

  // False when the anchor stays alone.
  bool Find(const Candidate& anchor, unsigned int charge) {
    m_charge = charge;
    m_step = m_parameter.Get_DistanceOfIsotopes() / charge;
    m_tolerance = Tolerance(anchor);
    m_peak = anchor.peak;
    m_width = anchor.width;
    if (m_patterns != nullptr) GetRepresentativePattern(anchor.mass);

    m_chain.assign(1, &anchor);
    while (const Candidate* next = Neighbour(*m_chain.back(), 1)) m_chain.push_back(next);
    while (const Candidate* next = Neighbour(*m_chain.front(), -1))
      m_chain.insert(m_chain.begin(), next);
    return m_chain.size() > 1;
  }

  // Marks the traces of the chain with its charge.
  CCompound MakeCompound() {
    constexpr double kLeastPartOfHighest = 0.008;
    const Candidate& highest = HighestOfChain();
    const double height = highest.Height();
    SpectrumRange top = highest.width.Spectra(m_times);
    top.last = std::max(top.first, top.last);

    CompoundEditor::Clear(m_state);
    for (const Candidate* member : m_chain) {
      CCompoundCluster& trace = *member->trace;
      trace.Define_PeakFinderResult(highest.trace, height, top.first, top.last, m_noise);
      if (IsTaken(*member) || !(member->Height() > kLeastPartOfHighest * height)) continue;
      CompoundEditor::AddIsotope(
          m_state, IsotopeOf(trace, m_peak.Contains(member->Peak().Get_RetTime())
                                        ? member->Peak()
                                        : trace.Make_ChromPeakFinderResult(
                                              m_noise, m_times, m_peak.start, m_peak.end)));
      Mark(*member);
    }
    MarkFineStructure(height);
    CompoundEditor::SetPattern(m_state, m_charge, m_parameter.Get_Polarity(), m_step);
    return CCompound(m_state);
  }

  CCompound MakeSingleton(const Candidate& single) const {
    const auto [first, last] = single.peak.Spectra(m_times);
    single.trace->Define_PeakFinderResult(single.trace, single.Height(), first, last, m_noise);
    return CCompound(CCompoundChargeState(IsotopeOf(*single.trace, single.Peak())));
  }

 private:
  static CCompoundIsotope IsotopeOf(const CCompoundCluster& trace,
                                    const tagChromPeakFinderResult& peak) {
    CCompoundIsotope isotope(trace.Get_Mass(), trace.Get_StdDevMass(), trace.Get_ClusterID());
    isotope.Set_ChromPeakFinderResult(peak);
    isotope.Set_PeakFinderResult(trace.Get_PeakFinderResult());
    return isotope;
  }

  double Tolerance(const Candidate& anchor) const {
    return m_parameter.Get_MassAccuracyAtMass(anchor.mass) +
           m_parameter.Get_DistanceOfIsotopes_RangeOffset();
  }

  bool IsTaken(const Candidate& candidate) const {
    return candidate.chargeMark == m_charge &&
           candidate.trace->Has_ChargeMark(m_charge, m_width.start, m_width.end);
  }

  // At high resolution an isotope peak has weak companions, as 15N, 34S and 37Cl differ from 13C by
  // some millidaltons. The chain has one trace of each; the others are no compounds of their own.
  // But what lies beside the first member is another ion, and has isotopes as well.
  void MarkFineStructure(double height) {
    constexpr double kMostPartOfHighest = 0.05;
    const std::span<const Candidate> besideFirst = Beside(*m_chain.front());
    for (const Candidate* member : std::span(m_chain).subspan(1)) {
      for (const Candidate& companion : Beside(*member)) {
        const bool isOfAnother = std::ranges::any_of(besideFirst, [&](const Candidate& other) {
          return &other != m_chain.front() && AreStepsApart(other, companion);
        });
        if (!isOfAnother && companion.Height() < kMostPartOfHighest * height) Mark(companion);
      }
    }
  }

  // The traces within the tolerance of one, which is among them.
  std::span<const Candidate> Beside(const Candidate& trace) const {
    const auto begin = std::ranges::lower_bound(m_masses, trace.mass - m_tolerance);
    const auto end = std::lower_bound(begin, m_masses.end(), trace.mass + m_tolerance);
    return std::span(m_traces).subspan(begin - m_masses.begin(), end - begin);
  }

  // Whether there are whole steps between two traces, with the tolerance for each.
  bool AreStepsApart(const Candidate& a, const Candidate& b) const {
    const double distance = std::abs(a.mass - b.mass);
    const double steps = std::floor(distance / m_step + 0.5);
    return std::abs(distance - steps * m_step) <= steps * m_tolerance;
  }

  void Mark(const Candidate& candidate) const {
    candidate.trace->Set_ChargeMark(m_charge, m_width.start, m_width.end);
    candidate.chargeMark = candidate.trace->Get_ChargeMark();
  }

  // The pattern before serves while the mass has hardly changed, and when there is no other.
  void GetRepresentativePattern(double mass) {
    constexpr double kSameMass = 10.0;
    if (std::abs(mass * m_charge - m_massOfPattern) <= kSameMass) return;
    m_massOfPattern = mass * m_charge;
    CIsotopePatternAttributes pattern;
    if (m_patterns->Get_Pattern(mass, IIsotopePattern::LARGEST_PEAK, static_cast<int>(m_charge),
                                pattern) == IIsotopePattern::PATTERN_OK) {
      pattern.Get_Intensities(m_pattern);
    }
  }

  // The nearest trace toward higher (1) or lower (-1) masses that can be the next isotope.
  const Candidate* Neighbour(const Candidate& last, int direction) {
    // Nothing can pass that is nearer than one step less the tolerance, or farther than all steps
    // with theirs. Twice the tolerance leaves room for rounding.
    const double mostSteps = m_parameter.Get_IsotopeGaps() + 1.0;
    const double widestGap =
        std::min((mostSteps + 0.5) * m_step, mostSteps * (m_step + 2.0 * m_tolerance));
    const double nearest = last.mass + direction * std::max(m_step - 2.0 * m_tolerance, 0.0);
    const std::int64_t own = &last - m_traces.data();
    const std::int64_t below =
        CountBefore(m_masses, own, [nearest](double mass) { return mass < nearest; });
    std::int64_t k = direction > 0 ? std::max(below, own + 1) : std::min(below, own - 1);
    for (; 0 <= k && k < std::ssize(m_traces); k += direction) {
      const Candidate& candidate = m_traces[k];
      const double distance = std::abs(candidate.mass - last.mass);
      if (distance < m_tolerance) continue;
      if (distance > widestGap) break;
      if (!candidate.spectra.Overlaps(last.spectra)) continue;
      if (AreStepsApart(last, candidate) && !IsTaken(candidate) &&
          HeightsFit(last, candidate, direction) && Correlate(last, candidate)) {
        return &candidate;
      }
    }
    return nullptr;
  }

  bool HeightsFit(const Candidate& last, const Candidate& next, int direction) const {
    double lighter = last.trace->Get_MaxIntensityInTimeRange(m_times, m_peak.start, m_peak.end);
    double heavier = next.trace->Get_MaxIntensityInTimeRange(m_times, m_peak.start, m_peak.end);
    if (direction < 0) std::swap(lighter, heavier);
    bool isLimited;
    double factor;
    m_parameter.Get_MaxIntensityIncreaseFactor(isLimited, factor);
    // Molecules with few carbon atoms have a weak first 13C peak, and a single charge.
    const double ofFall = m_charge == 1 ? 2.5 * factor : factor;
    if (isLimited && (lighter > ofFall * heavier || heavier > factor * lighter)) return false;
    constexpr double kMassOfEqualHeights = 1800.0;  // of the first two isotopes
    const double expected = heavier * kMassOfEqualHeights / (last.mass * m_charge);
    if (direction < 0 && m_chain.size() > 1 && lighter < 0.5 * expected) return false;
    return m_patterns == nullptr ||
           CheckIsotopeRatio(direction > 0 ? m_chain.size() : 1, lighter, heavier, m_pattern);
  }

  // Half the correlation will do when a trace is weak, unless both together are.
  bool Correlate(const Candidate& a, const Candidate& b) {
    constexpr double kStrong = 5.0;
    const double snA = a.trace->Get_MaxSNRatio(), snB = b.trace->Get_MaxSNRatio();
    const bool isLenient = std::min(snA, snB) < kStrong && snA + snB > kStrong;
    AlignTraces(a, b, m_times, m_peak, m_alignedA, m_alignedB);
    double correlation = 0.0;
    CStatistics().Correlation(m_alignedA, m_alignedB, correlation);
    return correlation > (isLenient ? 0.5 : 1.0) * m_parameter.Get_MinimalCorrelation();
  }

  // Among the members with a peak of their own within that of the anchor.
  const Candidate& HighestOfChain() const {
    const Candidate* highest = nullptr;
    for (const Candidate* member : m_chain) {
      if (member->trace->Has_Peak() && m_peak.Contains(member->Peak().Get_RetTime()) &&
          (highest == nullptr ||
           member->Peak().Get_Intensity() > highest->Peak().Get_Intensity())) {
        highest = member;
      }
    }
    return highest != nullptr ? *highest : *m_chain.front();
  }

  const CCompoundDetectionParameter& m_parameter;
  const std::vector<double>& m_times;
  double m_noise;
  IIsotopePattern* m_patterns;
  std::vector<Candidate> m_traces;
  std::vector<double> m_masses;  // of these

  // Of the current anchor.
  unsigned int m_charge = 0;
  double m_step = 0.0, m_tolerance = 0.0;
  TimeWindow m_peak{}, m_width{};
  std::vector<const Candidate*> m_chain;  // in ascending mass
  CCompoundChargeState m_state;           // under construction

  std::vector<double> m_pattern;
  double m_massOfPattern = 0.0;
  std::vector<double> m_alignedA, m_alignedB;
};

}  // namespace

// Average peptides every 250 Da up to 120 kDa. When that fails there are no patterns, and no
// chains.
void CompoundDetector::SetupRepresentativePatterns() {
  if (m_peptidePatterns) return;
  const auto table = boost::make_shared<CPerioTab>();
  table->InitPerioTab();
  CRepresentativeIsotopePattern& patterns = m_peptidePatterns.emplace();
  patterns.Set_PerioTab(table);
  if (patterns.Add_FormulasAccordingToBuildingBlock(
          "", "C 4.96188 N 1.35703 O 1.58853 S 0.0394741 H 8.1741", 0.0, 120000.0, 250.0, 0.1) ==
          IIsotopePattern::PATTERN_OK &&
      patterns.Calculate_Distributions() == IIsotopePattern::PATTERN_OK) {
    patterns.Calculate_LookupTables(1.0);
  }
}

int CompoundDetector::GroupIsotopes(double noise, const Times& times, TraceMap& traces,
                                    Compounds& compounds, const LongOperation& operation) {
  if (traces.empty()) return CQTXError::QTX_OK;
  if (m_parameter.Get_Proteomics()) SetupRepresentativePatterns();
  IsotopeChains chains(m_parameter, times, noise, traces,
                       m_parameter.Get_Proteomics() ? &*m_peptidePatterns : nullptr);

  // A charge ends at the first anchor that cannot resolve it, so the lightest one sets the highest.
  const auto lightest = std::ranges::find(chains.Traces(), true, &Candidate::canAnchor);
  if (lightest == chains.Traces().end()) return CQTXError::QTX_OK;
  const unsigned int highestCharge =
      std::min(std::max(m_parameter.Get_MaxNumOfCharges(), 1u), chains.HighestCharge(*lightest));

  const double visits = static_cast<double>(traces.size()) * highestCharge;
  double done = 0.0;
  for (unsigned int charge = highestCharge; charge >= 1; --charge) {
    for (const Candidate& anchor : chains.Traces()) {
      if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
      operation.Report(++done / visits);
      if (!anchor.canAnchor || anchor.chargeMark == charge) continue;
      if (chains.HighestCharge(anchor) < charge) break;
      if (chains.Find(anchor, charge)) compounds.push_back(chains.MakeCompound());
    }
  }
  for (const Candidate& single : chains.Traces()) {
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
    if (single.canAnchor && single.chargeMark == 0) {
      compounds.push_back(chains.MakeSingleton(single));
    }
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX::internal
