/*
 * Builds the tree of isotopes, charge states and compounds, and derives masses, areas, times and
 * merged peaks from it on request. Merging runs upwards: a charge state merges the peaks of its
 * isotopes, and a compound merges what its charge states have merged, both with PeakMerger. A
 * charge state keeps its merged peaks until an isotope is added, while a compound merges anew at
 * each query. Results are kept in mutable members, which const queries write.
 */
#include "qtx/compounds/CompoundDetectionResult.h"

#include <algorithm>
#include <limits>

#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/foundation/internal/MassConstants.h"

namespace ZELM::QTX {

using namespace internal;
using enum CCompoundDetectionParameter::ENUM_CHROMPEAK_MERGE;
using Peak = tagChromPeakFinderResult;

namespace {

// Merges the peaks of members, each of which brings one for every way of merging and a weight.
class PeakMerger {
 public:
  void Add(const Peak& mostIntense, const Peak& average, const Peak& weightedAverage,
           double weight) {
    // The first member is taken whatever its weight, so that heights of zero or less still give a
    // peak. Of equal weights the first stays. Only the address is kept: the peak must outlive the
    // call of Deliver.
    if (m_heaviest == nullptr || weight > m_greatestWeight) {
      m_heaviest = &mostIntense;
      m_greatestWeight = weight;
    }
    m_plain.GetResultRef().push_back(average);
    m_weighted.GetResultRef().push_back(weightedAverage);
    m_weights.push_back(weight);
  }

  // Without members the records stay as they are.
  void Deliver(MergedPeaks& merged) const {
    merged.exist = m_heaviest != nullptr;
    if (!merged.exist) return;
    merged.mostIntense = *m_heaviest;
    merged.average = m_plain.Average({});
    merged.weightedAverage = m_weighted.Average(m_weights);
  }

 private:
  const Peak* m_heaviest = nullptr;
  double m_greatestWeight = 0.0;
  CChromPeakFinderResult m_plain, m_weighted;
  std::vector<double> m_weights;
};

template <class Record>
bool CopyIf(bool exists, const Record& record, Record& copy) {
  if (exists) copy = record;
  return exists;
}

}  // namespace

const Peak& MergedPeaks::operator[](int mode) const {
  return mode == MERGE_AVERAGE            ? average
         : mode == MERGE_WEIGHTED_AVERAGE ? weightedAverage
                                          : mostIntense;
}

void CCompoundIsotope::Set_PeakFinderResult(const tagPeakFinderResult& peak) {
  m_peak = peak;
  m_hasPeak = true;
}

bool CCompoundIsotope::Get_PeakFinderResult(tagPeakFinderResult& peak) const {
  return CopyIf(m_hasPeak, m_peak, peak);
}

void CCompoundIsotope::Set_ChromPeakFinderResult(const Peak& peak) {
  // The first peak is stored whatever its height; a later one of equal height is ignored.
  if (!m_hasChromPeak || peak.Get_Intensity() > m_chromPeak.Get_Intensity()) m_chromPeak = peak;
  m_hasChromPeak = true;
}

bool CCompoundIsotope::Get_ChromPeakFinderResult(Peak& peak) const {
  return CopyIf(m_hasChromPeak, m_chromPeak, peak);
}

void CCompoundChargeState::Add_CompoundIsotope(const CCompoundIsotope& isotope) {
  m_isMergedCurrent = false;
  // The index stays 0 as isotopes are added, so a lighter one that is inserted in front becomes
  // the monoisotopic one: after 501.0, adding 500.0 puts 500.0 at index 0.
  if (m_isotopes.empty()) m_monoIsotopicIndex = 0;
  // An insertion can shift the highest isotope or bring a higher one, so the index is searched
  // again when it is next needed.
  m_highestIndex = m_isotopes.empty() ? 0 : kNotDetermined;
  m_isotopes.insert(std::ranges::lower_bound(m_isotopes, isotope.Get_AverageMass(), {},
                                             &CCompoundIsotope::Get_AverageMass),
                    isotope);
}

// Gives a lasting empty isotope for an index out of range, so that callers can read a state
// without isotopes and need no check of their own.
const CCompoundIsotope& CCompoundChargeState::IsotopeAt(std::size_t index) const {
  static const CCompoundIsotope kNoIsotope;
  return index < m_isotopes.size() ? m_isotopes[index] : kNoIsotope;
}

double CCompoundChargeState::Get_MonoIsotopicMass() const {
  const CCompoundIsotope& mono = IsotopeAt(m_monoIsotopicIndex);
  return mono.m_peak.m_bMass ? mono.m_peak.m_dMass : mono.Get_AverageMass();
}

double CCompoundChargeState::Get_MonoIsotopicIntensity() const {
  const CCompoundIsotope& mono = IsotopeAt(m_monoIsotopicIndex);
  if (mono.m_peak.m_bIntensity) return mono.m_peak.m_dIntensity;
  return mono.m_chromPeak.Has_Intensity() ? mono.m_chromPeak.Get_Intensity() : 0.0;
}

bool CCompoundChargeState::Get_MassM(double& mass) const {
  if (m_charge == 0) return false;
  // As a double, because the unsigned charge would turn a polarity of -1 into a huge positive
  // factor. At m/z 500.5 and charge 2, positive ions give 1001 - 2 * 1.00728 = 998.985 and
  // negative ones 1003.015.
  const double charge = m_charge;
  mass = Get_MonoIsotopicMass() * charge - m_polarity * charge * kProtonMass;
  return true;
}

int CCompoundChargeState::DetermineHighestPeak() const {
  // A lone isotope is the highest even without a chromatographic peak. Among several, only those
  // with a peak count, and the lighter wins a tie.
  if (m_isotopes.size() == 1) return 0;
  int highest = kNotDetermined;
  double height = std::numeric_limits<double>::lowest();
  for (int i = 0; i < std::ssize(m_isotopes); ++i) {
    if (m_isotopes[i].m_hasChromPeak && m_isotopes[i].m_chromPeak.Get_Intensity() > height) {
      highest = i;
      height = m_isotopes[i].m_chromPeak.Get_Intensity();
    }
  }
  return highest;
}

const CCompoundIsotope& CCompoundChargeState::Get_MaxCompoundIsotopes() const {
  int index = m_highestIndex;
  if (index < 0 || index >= std::ssize(m_isotopes)) index = DetermineHighestPeak();
  // An index from a document that lies outside is written back as it was.
  if (m_highestIndex == kNotDetermined) m_highestIndex = index;
  return IsotopeAt(index == kNotDetermined ? m_monoIsotopicIndex : index);
}

double CCompoundChargeState::Get_HighestPeakIntensity() const {
  return Get_MaxCompoundIsotopes().m_chromPeak.Get_Intensity();
}

double CCompoundChargeState::Get_Area() const {
  double area = 0.0;
  for (const CCompoundIsotope& isotope : m_isotopes) area += isotope.m_chromPeak.Get_Area();
  return area;
}

double CCompoundChargeState::Get_Time() const {
  double time = 0.0;
  if (Merged().exist && m_merged.weightedAverage.Get_RetTime(time)) return time;
  // Without a merged time, the first isotope in the list whose peak has one decides.
  for (const CCompoundIsotope& isotope : m_isotopes) {
    if (isotope.m_chromPeak.Get_RetTime(time)) break;
  }
  return time;
}

bool CCompoundChargeState::Get_ChromPeakFinderResult(Peak& peak, ENUM_CHROMPEAK_MERGE mode) const {
  const MergedPeaks& merged = Merged();
  return CopyIf(merged.exist, merged[mode], peak);
}

const MergedPeaks& CCompoundChargeState::Merged() const {
  if (!m_isMergedCurrent) DefineChromPeakFinderResultFromCompoundIsotopes();
  return m_merged;
}

void CCompoundChargeState::DefineChromPeakFinderResultFromCompoundIsotopes() const {
  PeakMerger merger;
  for (const CCompoundIsotope& isotope : m_isotopes) {
    const Peak& peak = isotope.m_chromPeak;
    // An isotope has just one peak, which therefore serves all three ways of merging.
    if (isotope.m_hasChromPeak) merger.Add(peak, peak, peak, peak.Get_Intensity());
  }
  merger.Deliver(m_merged);
  m_isMergedCurrent = true;
}

void CCompound::Add_CompoundChargeState(CCompoundChargeState state) {
  m_neutralMass.reset();
  const auto same =
      std::ranges::find(m_states, state.Get_Charge(), &CCompoundChargeState::Get_Charge);
  if (same != m_states.end()) {
    if (state.Get_HighestPeakIntensity() > same->Get_HighestPeakIntensity())
      *same = std::move(state);
    return;
  }
  // Stops at the first state that is not heavier, which keeps the order descending: 501.0 goes
  // between 751.0 and 376.0.
  const auto lighter = std::ranges::find_if(m_states, [&](const CCompoundChargeState& other) {
    return other.Get_MonoIsotopicMass() <= state.Get_MonoIsotopicMass();
  });
  m_states.insert(lighter, std::move(state));
}

unsigned int CCompound::Get_NumberOfIsotopes() const {
  unsigned int count = 0;
  for (const CCompoundChargeState& state : m_states) count += state.Get_NumberOfIsotopes();
  return count;
}

bool CCompound::Get_MassM(double& mass) const {
  if (!m_neutralMass) {
    double sum = 0.0, weights = 0.0;
    for (const CCompoundChargeState& state : m_states) {
      double ofState;
      if (!state.Get_MassM(ofState)) continue;
      // The first known mass stands in case all the weights add up to 0. Otherwise the mean
      // replaces it: 1000.0 at intensity 300 and 1000.4 at 100 give 1000.1.
      if (!m_neutralMass) m_neutralMass = ofState;
      sum += ofState * state.Get_MonoIsotopicIntensity();
      weights += state.Get_MonoIsotopicIntensity();
    }
    if (weights != 0.0) m_neutralMass = sum / weights;
  }
  if (m_neutralMass) mass = *m_neutralMass;
  return m_neutralMass.has_value();
}

double CCompound::Get_Area() const {
  double area = 0.0;
  for (const CCompoundChargeState& state : m_states) area += state.Get_Area();
  return area;
}

double CCompound::Get_Time() const {
  double time = 0.0;
  if (m_states.empty() || (Merged().exist && m_merged.weightedAverage.Get_RetTime(time)))
    return time;
  double weights = 0.0;
  for (const CCompoundChargeState& state : m_states) {
    const double height = state.Get_HighestPeakIntensity();
    // A weight of 1 for states without a positive height keeps the divisor above 0. Times 10 and
    // 12 with heights 0 and 3 give (10 + 36) / 4 = 11.5.
    const double weight = height > 0.0 ? height : 1.0;
    time += weight * state.Get_Time();
    weights += weight;
  }
  return time / weights;
}

bool CCompound::Get_ChromPeakFinderResult(Peak& peak, ENUM_CHROMPEAK_MERGE mode) const {
  const MergedPeaks& merged = Merged();
  return CopyIf(merged.exist, merged[mode], peak);
}

const MergedPeaks& CCompound::Merged() const {
  // No flag tells whether m_merged is current, so it is filled at each call, and a reference from
  // an earlier call sees the new values.
  DefineChromPeakFinderResultFromCompoundChargeStates();
  return m_merged;
}

void CCompound::DefineChromPeakFinderResultFromCompoundChargeStates() const {
  PeakMerger merger;
  for (const CCompoundChargeState& state : m_states) {
    const MergedPeaks& peaks = state.Merged();
    // The records of such a state hold no merged peak and would distort the averages.
    if (!peaks.exist) continue;
    merger.Add(peaks.mostIntense, peaks.average, peaks.weightedAverage,
               state.Get_HighestPeakIntensity());
  }
  merger.Deliver(m_merged);
}

bool CCompound::cmp_Intensity(const CCompound& a, const CCompound& b) {
  // Isotopes are counted over all charge states. Two isotopes of height 5 come before a single
  // trace of height 1000. Heights are compared for the first charge states only, so both compounds
  // need at least one.
  const bool isPattern = a.Get_NumberOfIsotopes() > 1;
  if (isPattern != (b.Get_NumberOfIsotopes() > 1)) return isPattern;
  return a.m_states.front().Get_HighestPeakIntensity() >
         b.m_states.front().Get_HighestPeakIntensity();
}

}  // namespace ZELM::QTX
