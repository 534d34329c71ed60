/*
 * Keeps peaks sorted by mass for binary searches, and above them a tree of winners that tells
 * which active peak is strongest. The constructor builds both; SetIntensity and Deactivate change
 * a peak and then replay its path, so that the tree agrees with the peaks. Masses stay fixed after
 * construction, so indices remain valid.
 */
#include "qtx/kirn/internal/KirnPeakList.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace ZELM::QTX::internal {

KirnPeakList::KirnPeakList(std::vector<tagKirnPeak> peaks)
    : m_peaks(std::move(peaks)), m_winners(2 * m_peaks.size()) {
  if (!std::ranges::is_sorted(m_peaks, {}, &tagKirnPeak::mass)) {
    std::ranges::stable_sort(m_peaks, {}, &tagKirnPeak::mass);
  }
  for (int i = 0; i < Size(); ++i) m_winners[Size() + i] = Contestant(i);
  for (int k = Size() - 1; k > 0; --k)
    m_winners[k] = Stronger(m_winners[2 * k], m_winners[2 * k + 1]);
}

void KirnPeakList::SetIntensity(int i, double intensity) {
  m_peaks[i].intensity = intensity;
  Replay(i);
}

void KirnPeakList::Deactivate(int i) {
  m_peaks[i].active = false;
  Replay(i);
}

int KirnPeakList::Contestant(int i) const {
  return m_peaks[i].active && !std::isnan(m_peaks[i].intensity) ? i : -1;
}

int KirnPeakList::Stronger(int a, int b) const {
  // The lower index comes first, so equal intensities go to it, and -1 loses to any peak: 2 and 5
  // tied give 2, -1 and 5 give 5.
  const auto [first, second] = std::minmax(a, b);
  return first < 0 || m_peaks[second].intensity > m_peaks[first].intensity ? second : first;
}

void KirnPeakList::Replay(int i) {
  m_winners[Size() + i] = Contestant(i);
  for (int k = (Size() + i) / 2; k > 0; k /= 2) {
    const int winner = Stronger(m_winners[2 * k], m_winners[2 * k + 1]);
    // An unchanged winner settles the rest of the path, unless it is peak i itself, whose new
    // intensity may change later matches.
    if (winner == m_winners[k] && winner != i) break;
    m_winners[k] = winner;
  }
}

int KirnPeakList::CountBelow(double mass) const {
  return static_cast<int>(std::ranges::lower_bound(m_peaks, mass, {}, &tagKirnPeak::mass) -
                          m_peaks.begin());
}

int KirnPeakList::FindNearestPeak(double mass) const {
  if (m_peaks.empty()) return -1;
  const int above = CountBelow(mass);
  if (above == 0) return 0;
  int below = above - 1;
  if (above < Size() && m_peaks[above].mass - mass < mass - m_peaks[below].mass) return above;
  while (below > 0 && m_peaks[below - 1].mass == m_peaks[below].mass) --below;
  return below;
}

KirnPeakList::Indices KirnPeakList::IndicesOfPeaksInMassRange(double lowMass,
                                                              double highMass) const {
  // Written so that a NaN limit gives an empty range too.
  if (!(lowMass <= highMass)) return {};
  const auto end = std::ranges::upper_bound(m_peaks, highMass, {}, &tagKirnPeak::mass);
  return Indices(CountBelow(lowMass), static_cast<int>(end - m_peaks.begin()));
}

int KirnPeakList::IndexOfMostIntensivePeakInRange(double lowMass, double highMass) const {
  const Indices range = IndicesOfPeaksInMassRange(lowMass, highMass);
  if (range.empty()) return -1;
  int winner = -1;
  // Climbs from both ends and takes the nodes that lie wholly inside: with 4 peaks and the range 1
  // to 3, node 5 and then node 3.
  for (int low = Size() + range.front(), end = Size() + range.back() + 1; low < end;
       low /= 2, end /= 2) {
    if (low % 2 == 1) winner = Stronger(winner, m_winners[low++]);
    if (end % 2 == 1) winner = Stronger(winner, m_winners[--end]);
  }
  return winner;
}

int KirnPeakList::IndexOfMostIntensivePeak() const {
  return m_peaks.empty() ? -1 : Stronger(0, m_winners[1]);
}

}  // namespace ZELM::QTX::internal
