// Chains along a whole peak list, and the chemical noise among them.

#include "qtx/isotopepatterns/ChargeChains.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <span>
#include <utility>

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Chains = CChargeChains<double, double>;
using Chain = CSinglePeakChain<double>;
using Indices = std::vector<unsigned int>;

// Eight times the length of an isotope pattern of that mass.
unsigned int MassDepMinChainLength(double mass) {
  // The fit can be negative: at mass 100 it gives about -0.58 peaks. The cast must therefore not
  // wrap, or the maximum would pick a huge number instead of 30. At mass 1000 it gives about 5.23
  // peaks, and eight times that is about 41.9.
  const double peaks =
      2.2787 * std::log(mass) - 11.142 + 0.00063716 * mass - 2.52365e-9 * mass * mass;
  return std::max(SaturatingCast<unsigned int>(8.0 * peaks), 30u);
}

// How far two peaks may be from a given distance. A relative tolerance gives each of them half.
class PairTolerance {
 public:
  // The factor is half of one millionth, as Between multiplies it by the sum of both m/z. With 10
  // ppm, peaks at 500 and 500.5 may deviate by 5e-6 * 1000.5, about 0.005.
  PairTolerance(double tolerance, bool isRelative)
      : m_absolute(isRelative ? 0.0 : tolerance), m_relative(isRelative ? tolerance * 5e-7 : 0.0) {}

  double Between(double a, double b) const { return m_absolute + m_relative * (a + b); }
  // This solves partner - mz - distance >= -Between(mz, partner) for the partner, which stands on
  // both sides because its own m/z adds to the tolerance. HighestPartner does the same for the
  // upper bound.
  double LowestPartner(double mz, double distance) const {
    return (mz * (1.0 - m_relative) + distance - m_absolute) / (1.0 + m_relative);
  }
  double HighestPartner(double mz, double distance) const {
    return (mz * (1.0 + m_relative) + distance + m_absolute) / (1.0 - m_relative);
  }

 private:
  double m_absolute;
  double m_relative;
};

// ChainSearch keeps a reference to the rules, so they must outlive it. With recordsRelations,
// m_vRelations must be large enough beforehand, since ExtendFrom does not grow it.
struct ChainRules {
  PairTolerance tolerance;
  unsigned int minLength;
  bool dependsOnMass;
  bool recordsRelations;
};

// The chains of one charge. A pass along the list follows one cluster at a time, and leaves the
// peaks between its members to the next pass. A longer list takes more passes, so each visits only
// the peaks that the one before has left open.
class ChainSearch {
 public:
  ChainSearch(std::span<const double> mz, unsigned int first, const ChainRules& rules,
              unsigned int charge, double spacing, CPeakChains<double>& found)
      : m_mz(mz),
        m_rules(rules),
        m_charge(charge),
        m_spacing(spacing),
        m_found(found),
        m_states(mz.size(), State::kOpen),
        m_open(mz.size() - first) {
    std::iota(m_open.begin(), m_open.end(), first);
  }

  // Tells whether it found a chain.
  bool Pass() {
    const std::size_t before = m_found.m_vChains.size();
    unsigned int previous = 0;
    for (const unsigned int i : m_open) {
      // A peak that was dropped from m_open but lies out of reach ends the cluster here, and peak
      // i may then start the next one. When i itself is out of reach, it closes the cluster and
      // stays open for the next pass.
      if (!m_cluster.empty() && EndsBetween(previous, i)) Close();
      previous = i;
      if (IsTaken(i)) continue;
      if (!m_cluster.empty() && IsOutOfReach(i)) {
        Close();
      } else if (m_cluster.empty() || IsMember(i)) {
        ExtendFrom(i);
      }
    }
    Close();
    std::erase_if(m_open, [this](unsigned int i) { return m_states[i] != State::kOpen; });
    return m_found.m_vChains.size() > before;
  }

 private:
  enum class State : std::uint8_t { kOpen, kWithoutSuccessor, kTaken };

  bool IsTaken(unsigned int i) const { return m_states[i] == State::kTaken; }

  // A peak without successor is not visited again, but it still ends a cluster.
  bool EndsBetween(unsigned int previous, unsigned int next) const {
    // Walks down over the peaks between two open ones, which earlier passes removed from m_open.
    // As m/z ascends, it can stop at the first peak within reach, because those below are within
    // reach too.
    for (unsigned int i = next - 1; i > previous && IsOutOfReach(i); --i) {
      if (!IsTaken(i)) return true;
    }
    return false;
  }

  bool IsOutOfReach(unsigned int i) const {
    const double highest = m_mz[m_cluster.back()];
    return m_mz[i] - highest > m_spacing + m_rules.tolerance.Between(highest, m_mz[i]);
  }

  // Within the tolerance of a member; the two around it are the nearest.
  bool IsMember(unsigned int i) const {
    const auto isNear = [&](unsigned int member) {
      return std::abs(m_mz[i] - m_mz[member]) < m_rules.tolerance.Between(m_mz[member], m_mz[i]);
    };
    const auto above = std::ranges::lower_bound(m_cluster, i);
    return (above != m_cluster.end() && isNear(*above)) ||
           (above != m_cluster.begin() && isNear(above[-1]));
  }

  void ExtendFrom(unsigned int i) {
    // At m/z 500, charge 2, the default isotope distance and an absolute tolerance of 0.01,
    // partners lie from 500.491175 to 500.511175. Each one that is not taken is added, so a peak
    // can have several successors. Without a partner the peak is not added and drops out after the
    // pass.
    const double highest = m_rules.tolerance.HighestPartner(m_mz[i], m_spacing);
    auto j = static_cast<unsigned int>(
        FirstPeakFrom(m_mz, i + 1, m_rules.tolerance.LowestPartner(m_mz[i], m_spacing)));
    m_states[i] = State::kWithoutSuccessor;
    for (; j < m_mz.size() && m_mz[j] <= highest; ++j) {
      if (IsTaken(j)) continue;
      m_states[i] = State::kOpen;
      Add(i);
      Add(j);
      if (m_rules.recordsRelations) {
        m_found.m_vRelations[i][m_charge].m_Successors.insert(j);
        m_found.m_vRelations[j][m_charge].m_Predecessors.insert(i);
      }
    }
  }

  void Add(unsigned int peak) {
    const auto place = std::ranges::lower_bound(m_cluster, peak);
    if (place == m_cluster.end() || *place != peak) m_cluster.insert(place, peak);
  }

  void Close() {
    const std::size_t size = m_cluster.size();
    // The floor of two also turns away an empty cluster, with which Pass may call this, before
    // m_cluster[0] is read. The mass is the m/z of the lowest peak times the charge, so 500 at
    // charge 2 counts as 1000.
    if (size >= std::max(m_rules.minLength, 2u) &&
        (!m_rules.dependsOnMass || size >= MassDepMinChainLength(m_mz[m_cluster[0]] * m_charge))) {
      Chain& chain = m_found.m_vChains.emplace_back();
      chain.m_nCharge = m_charge;
      chain.m_vPeakIndices = m_cluster;
      chain.m_vMZ.reserve(size);
      for (const unsigned int peak : m_cluster) chain.m_vMZ.push_back(m_mz[peak]);
    }
    // Members are taken even when the cluster is too short, so later passes at this charge neither
    // start from them nor add them.
    for (const unsigned int peak : m_cluster) m_states[peak] = State::kTaken;
    m_cluster.clear();
  }

  std::span<const double> m_mz;
  const ChainRules& m_rules;
  unsigned int m_charge;
  double m_spacing;
  CPeakChains<double>& m_found;
  std::vector<State> m_states;
  Indices m_open, m_cluster;  // ascending
};

Chains::E_ERRORCODES FindChains(const double* mz, unsigned int first, unsigned int end,
                                const ChainRules& rules, unsigned int lowestCharge,
                                unsigned int highestCharge, double isotopeDistance,
                                CPeakChains<double>& found) {
  if (first > end || lowestCharge > highestCharge) return Chains::CHAINS_INVALID_RANGE;
  if (rules.recordsRelations) found.m_vRelations.resize(std::size_t{end} + 1);
  if (mz == nullptr || first == end) return Chains::CHAINS_OK;
  // The wider counter lets the loop end when highestCharge is the largest unsigned value. Charge 0
  // is skipped because the distance is divided by the charge.
  for (std::uint64_t charge = std::max(lowestCharge, 1u); charge <= highestCharge; ++charge) {
    ChainSearch search({mz, end}, first, rules, charge, isotopeDistance / charge, found);
    // A pass that finds a chain takes at least two peaks out for good, so this comes to an end.
    // The first pass without a new chain is the last.
    while (search.Pass()) {
    }
  }
  return Chains::CHAINS_OK;
}

// For each chain the later ones that continue it, in their order.
std::vector<Indices> Continuations(const std::vector<Chain>& chains, double tolerance,
                                   bool isRelative, unsigned int largestGap, double distance) {
  Indices byStart(chains.size());
  std::iota(byStart.begin(), byStart.end(), 0u);
  std::erase_if(byStart, [&](unsigned int k) { return chains[k].m_vMZ.empty(); });
  const auto start = [&](unsigned int k) { return chains[k].m_vMZ.front(); };
  std::ranges::stable_sort(byStart, AscendingNaNLast(), start);

  std::vector<Indices> continuations(chains.size());
  for (auto from = byStart.begin(); from != byStart.end(); ++from) {
    const Chain& chain = chains[*from];
    const double end = chain.m_vMZ.back();
    auto to = std::ranges::lower_bound(from + 1, byStart.end(), end, AscendingNaNLast(), start);
    for (; to != byStart.end(); ++to) {
      const double gap = chain.m_nCharge * (start(*to) - end);
      // With largestGap 3 the limit is five isotope distances: three missing peaks make a gap of
      // four, and the rest leaves room for deviation. The negated comparison also stops at a NaN
      // start, and those sort last.
      if (!(gap < (largestGap + 2.0) * distance)) break;
      // The gap is compared with the nearest multiple of the distance. A relative deviation is in
      // ppm of the mean of both m/z: 0.01 between ends at 1000 and 1002 gives 0.01 * 2e6 / 2002,
      // about 10.
      const double deviation = std::abs(gap - std::trunc(gap / distance + 0.5) * distance);
      // Links lead only to higher positions in the list, which rules out cycles.
      if (*to > *from && chains[*to].m_nCharge == chain.m_nCharge &&
          (isRelative ? deviation * 2e6 / (start(*to) + end) : deviation) <= tolerance) {
        continuations[*from].push_back(*to);
      }
    }
    std::ranges::sort(continuations[*from]);
  }
  return continuations;
}

// Divides the intensities of a ladder by its lower third, which the compounds on top of it leave
// alone. Along a long ladder that level is taken in overlapping windows.
void Normalize(std::span<const double> intensities, const Indices& peaks, double* normalized) {
  constexpr std::size_t kWindow = 100;
  const std::size_t last = intensities.size() - 1;
  std::vector<double> scratch;
  // A window writes its middle half; the first one also writes its start and the last its end. For
  // 181 peaks the windows 0-100, 50-150 and 100-180 write 0-75, 75-125 and 125-180.
  for (std::size_t low = 0; low == 0 || low + kWindow / 2 <= last; low += kWindow / 2) {
    const std::size_t high = std::min(last, low + kWindow);
    const double level = Quantile(intensities.subspan(low, high - low + 1), 1.0 / 3.0, scratch);
    // Nothing can be divided by a level of zero, so such a window writes no entries.
    if (std::abs(level) > 0.0) {
      const std::size_t to = high < last ? low + 3 * kWindow / 4 : last;
      for (std::size_t k = low > 0 ? low + kWindow / 4 : 0; k <= to; ++k) {
        normalized[peaks[k]] = intensities[k] / level;
      }
      if (high == last) return;
    } else if (intensities.size() < kWindow) {
      return;
    }
  }
}

}  // namespace

void CPeakChains<double>::LinkGappedChains(double tolerance, bool isRelative,
                                           unsigned int largestGap, double isotopeDistance,
                                           std::vector<Indices>& groups) const {
  groups.clear();
  if (m_vChains.size() < 2) return;
  const std::vector<Indices> continuations =
      Continuations(m_vChains, tolerance, isRelative, largestGap, isotopeDistance);
  // The group number serves as the visited mark, so nothing is reset between groups. Links from 0
  // to 2 and from 1 to 2 give the groups {0, 2} and {1, 2}: a chain can be in several groups, but
  // once in each, and only one that no earlier group holds becomes a root.
  std::vector<std::size_t> lastGroup(m_vChains.size());  // that holds a chain, counted from 1
  Indices pending;
  for (unsigned int root = 0; root < m_vChains.size(); ++root) {
    if (lastGroup[root] != 0) continue;
    Indices& group = groups.emplace_back();
    for (pending = {root}; !pending.empty();) {
      const unsigned int chain = pending.back();
      pending.pop_back();
      if (std::exchange(lastGroup[chain], groups.size()) == groups.size()) continue;
      group.push_back(chain);
      // Pushed in reverse, so that the lowest position is popped first.
      pending.insert(pending.end(), continuations[chain].rbegin(), continuations[chain].rend());
    }
  }
}

Chains::E_ERRORCODES Chains::ChainAnalysis(const double* mz, unsigned int first, unsigned int end,
                                           double tolerance, bool isRelative,
                                           unsigned int lowestCharge, unsigned int highestCharge,
                                           unsigned int minLength, bool dependsOnMass,
                                           CPeakChains<double>& chains) const {
  const ChainRules rules{{tolerance, isRelative}, minLength, dependsOnMass, true};
  return FindChains(mz, first, end, rules, lowestCharge, highestCharge,
                    m_dAssumedIsotopeMassDistance, chains);
}

Chains::E_ERRORCODES Chains::ChemicalNoise(const double* mz, const double* intensity,
                                           double* normalized, unsigned int first, unsigned int end,
                                           double tolerance, bool isRelative,
                                           unsigned int lowestCharge,
                                           unsigned int highestCharge) const {
  constexpr unsigned int kShortestPiece = 15;
  constexpr unsigned int kLargestGap = 3;
  // Pieces count from 15 peaks on, whatever their mass, since the length that matters is that of
  // the whole ladder, judged below.
  const ChainRules rules{{tolerance, isRelative}, kShortestPiece, false, false};
  CPeakChains<double> pieces;
  const E_ERRORCODES status = FindChains(mz, first, end, rules, lowestCharge, highestCharge,
                                         m_dAssumedIsotopeMassDistance, pieces);
  if (status != CHAINS_OK || intensity == nullptr || normalized == nullptr) return status;

  std::vector<Indices> ladders;
  // Three missing peaks make a gap of four spacings, so the tolerance is taken four times. Fewer
  // than two pieces give no ladder, and normalized then stays untouched.
  pieces.LinkGappedChains((kLargestGap + 1) * tolerance, isRelative, kLargestGap,
                          m_dAssumedIsotopeMassDistance, ladders);
  Indices peaks;
  std::vector<double> intensities;
  for (const Indices& ladder : ladders) {
    peaks.clear();
    for (const unsigned int piece : ladder) {
      const Indices& members = pieces.m_vChains[piece].m_vPeakIndices;
      peaks.insert(peaks.end(), members.begin(), members.end());
    }
    const Chain& start = pieces.m_vChains[ladder.front()];
    // The minimum is never below 30, so Normalize does not get an empty ladder, for which its last
    // index would wrap.
    if (peaks.size() < MassDepMinChainLength(start.m_nCharge * start.m_vMZ.front())) continue;
    intensities.clear();
    for (const unsigned int peak : peaks) intensities.push_back(intensity[peak]);
    Normalize(intensities, peaks, normalized);
  }
  return CHAINS_OK;
}

}  // namespace ZELM::QTX
