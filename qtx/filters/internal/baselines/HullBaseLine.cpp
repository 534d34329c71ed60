/*
 * Takes the baseline off a signal: a padded, smoothed copy yields the nodes, and an Akima curve
 * through them is subtracted from the signal itself. Subtract drives it all and calls Load,
 * TrimZeros, Smooth and FindNodes in this order, as each builds on the one before. FindNodes also
 * sets the window that Point, Mass, Intensity and Select read. The joined nodes and their slopes
 * stay in the object, where AsFunction finds them.
 */
#include "qtx/filters/internal/baselines/HullBaseLine.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/functions/internal/PiecewiseCubic.h"

namespace ZELM::QTX::internal {

void HullSpectrum::Load(std::span<const double> masses, std::span<const double> intensities) {
  m_masses = masses;
  m_intensities.reserve(intensities.size() + 2 * kMargin);
  m_intensities.assign(kMargin, 0.0);
  m_intensities.insert(m_intensities.end(), intensities.begin(), intensities.end());
  m_intensities.resize(m_intensities.size() + kMargin);

  const auto isFinite = [](double value) { return std::isfinite(value); };
  const auto firstFinite = std::ranges::find_if(intensities, isFinite);
  // Bad values at the start take the first finite one, as none stands before them: NaN, 5, inf, 7
  // becomes 5, 5, 5, 7.
  double before = firstFinite != intensities.end() ? *firstFinite : 0.0;
  for (double& value : std::span(m_intensities).subspan(kMargin, intensities.size())) {
    if (!isFinite(value)) value = before;
    before = value;
  }
}

bool HullSpectrum::Smooth(HullWindow window, int width) {
  const int count = window.last - window.first + 1;
  if (count <= width) return false;
  if (!m_mean || width != m_smoothingWidth) {
    const std::size_t points = 2 * static_cast<std::size_t>(width) + 1;
    m_mean.emplace(std::vector<double>(points, 1.0), Convolution::Outside::kEndValue,
                   1.0 / static_cast<double>(points));
    m_smoothingWidth = width;
  }
  m_mean->Apply(std::span(m_intensities).subspan(kMargin + window.first, count));
  return true;
}

HullWindow HullSpectrum::TrimZeros(HullWindow window) const {
  window.first = TrimZeros(window.first, window.last, 1);
  // The moved first point is the limit here, so the ends cannot cross. A window of zeros alone
  // shrinks to one point, which Smooth then refuses.
  window.last = TrimZeros(window.last, window.first, -1);
  return window;
}

// Takes one end of a window off a run of zeros: past it to the second value that is not 0, a step
// back, and up to the first top. The step leads into the window, which ends at the limit.
int HullSpectrum::TrimZeros(int place, int limit, int step) const {
  const double* y = &m_intensities[kMargin];
  if (y[place] != 0.0) return place;
  // For 0, 0, 3, 5, 4 the walk stops at the 5, steps back to the 3 and climbs to the 5 again, as
  // it is above the 4.
  int values = 0;
  while (place != limit && (y[place] == 0.0 || ++values < 2)) place += step;
  if (values == 2) place -= step;
  while (place != limit && !(y[place] > y[place + step])) place += step;
  return place;
}

const std::vector<int>& HullSpectrum::FindNodes(HullWindow window, int end,
                                                const HullNodeRules& rules) {
  m_window = window;
  m_end = end;
  const double levelOfEnd = m_intensities[kMargin + end];
  // Points are stored kMargin further on, so this stands kMargin points before the window, and
  // place 100 of the search is the window's first point. The margins from Load keep it in bounds.
  const auto first = m_intensities.begin() + window.first;
  const auto last = m_intensities.begin() + kMargin + window.last;
  std::fill_n(first, kMargin, first[kMargin]);
  std::fill_n(last + 1, kMargin, levelOfEnd);
  return FindHullNodes({first, last + 1 + kMargin}, rules, m_memory);
}

double HullSpectrum::Mass(int place) const {
  const auto [first, last] = m_window;
  const int point = Point(place);
  const double step = m_masses[1] - m_masses[0];
  if (point < first) return m_masses[first] - (first - point) * step;
  // Goes on from m_end, not from the last point. With steps of 0.5, a last point at 110 and m_end
  // at 109.5, the first margin point is at 110 too, so masses can be equal.
  if (point > last) return m_masses[m_end] + (point - last) * step;
  return m_masses[point];
}

void HullSpectrum::Select(std::span<const int> places, double lastMass, HullNodeList& nodes) const {
  const double firstMass = m_masses[m_window.first];
  const double endMass = m_masses[m_end];
  nodes.Clear();
  // Needs at least one place, or the count wraps around. The first node at or past the window's
  // start lends it its level: with a start at 100, a node of height 7 at 102 gives 7 at both.
  for (const int place : places.first(places.size() - 1)) {
    const double mass = Mass(place);
    if (nodes.x.empty() && mass >= firstMass) nodes.Add(firstMass, Intensity(place));
    if (!nodes.x.empty() && firstMass < mass && mass <= lastMass) nodes.Add(mass, Intensity(place));
  }
  if (!nodes.x.empty() && nodes.x.back() != endMass) nodes.Add(endMass, nodes.y.back());
}

bool HullBaseLine::Subtract(std::span<const double> masses, std::span<double> y, HullWindow range,
                            const Rules& rules) {
  constexpr int kSmoothingWidth = 4;
  m_spectrum.Load(masses, y);
  // The search needs peaks sorted by their last points. A peak from 10 to 20 holds 11 to 19, so
  // nodes at its ends stay.
  const auto isInPeak = [&](int point) {
    const auto peak = std::ranges::upper_bound(rules.peaks, point, {}, &HullWindow::last);
    return peak != rules.peaks.end() && peak->first < point;
  };
  HullWindow window = m_spectrum.TrimZeros(range);
  // Zeros that reach up to a known peak are its baseline.
  if (isInPeak(window.first)) window.first = range.first;
  if (isInPeak(window.last)) window.last = range.last;
  if (!m_spectrum.Smooth(window, kSmoothingWidth)) return false;

  constexpr int kFewestSegments = 8;
  const HullNodeRules nodeRules{
      HullNodeRules::ArchWidth(rules.flatness),
      std::max(static_cast<int>(y.size()) / kFewestSegments, rules.leastStretch)};
  SortPlaces(m_spectrum.FindNodes(window, window.last - 1, nodeRules), rules.generation);
  std::erase_if(m_places, [&](int place) {
    const int point = m_spectrum.Point(place);
    // Places past the window are margin, whatever peak their point numbers would fall into.
    return point <= window.last && isInPeak(point);
  });
  if (m_places.empty()) return false;
  m_spectrum.Select(m_places, masses[range.last], m_nodes);

  constexpr double kMostNodes = 400.0;  // from zero up to the last mass
  // The least double would become 0 when JoinCloseNodes rounds to float. No gap of 0 is less than
  // that, and equal masses would stay apart.
  constexpr double kHardlyAnything = std::numeric_limits<float>::min();  // still joins equal masses
  const double distance =
      std::max({masses.back() / kMostNodes, rules.leastDistance, kHardlyAnything});
  JoinCloseNodes(m_nodes.x, m_nodes.y, distance, rules.generation == Generation::kThird, m_memory);

  m_slopes.resize(m_nodes.x.size());
  AkimaSlopes(m_nodes.x, m_nodes.y, m_slopes);
  const HermiteCurve curve{m_nodes.x, m_nodes.y, m_slopes};
  CubicCursor cursor;
  const int last = std::min(window.last + 1, static_cast<int>(y.size()) - 1);
  for (int i = window.first; i <= last; ++i) {
    y[i] -= std::max(curve.At(masses[i], cursor).value, kFloor);
  }
  return true;
}

// The second generation goes by place. The third goes by mass, and keeps the order of equal ones.
void HullBaseLine::SortPlaces(const std::vector<int>& found, Generation generation) {
  m_allNodes.Clear();
  for (const int place : found) m_allNodes.Add(m_spectrum.Mass(place), m_spectrum.Intensity(place));
  m_places = found;
  if (generation == Generation::kSecond) {
    std::ranges::sort(m_places);
    return;
  }
  // Indices into found are sorted, not places, so that equal masses can fall back on the order of
  // finding. The last loop turns them into places.
  std::iota(m_places.begin(), m_places.end(), 0);
  std::ranges::sort(m_places, [&masses = m_allNodes.x](int a, int b) {
    const AscendingNaNLast isBefore;
    return isBefore(masses[a], masses[b]) || (a < b && !isBefore(masses[b], masses[a]));
  });
  for (int& place : m_places) place = found[place];
}

CFunction HullBaseLine::AsFunction(std::span<const double> masses) const {
  int error;
  CFunction baseLine;
  if (m_nodes.x.empty()) {
    baseLine.Init(CFunction::FM_CONSTANT, {masses.front(), masses.back()}, {0.0, 0.0}, error);
    return baseLine;
  }
  // The layout is heights, slopes, floor: 3 nodes give 7 values.
  std::vector<double> values = m_nodes.y;
  values.insert(values.end(), m_slopes.begin(), m_slopes.end());
  values.push_back(kFloor);
  baseLine.Init(CFunction::FM_AKIMA, m_nodes.x, values, error);
  return baseLine;
}

}  // namespace ZELM::QTX::internal
