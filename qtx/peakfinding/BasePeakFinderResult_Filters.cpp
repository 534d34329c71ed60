#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/peakfinding/BasePeakFinderResult.h"

// The filters go through the peaks from the strongest down, and erase weak ones around each. What
// is erased acts on no others.
//
// A Fourier transform surrounds strong peaks with side peaks, since the transient ends before it
// has died away. How high they are depends on how it ends, so the strongest peaks of the list tell.
// From a strong peak side peaks follow one another at small distances and fade out: every peak that
// is erased lowers the threshold for the next, and a gap ends the chain. A peak that is much higher
// than both its neighbours is none of them, and stands.
//
// The numbers belong to the method.

namespace ZELM::QTX {
namespace {

using Index = std::ptrdiff_t;

// Which neighbours of a peak are looked at, by the direction in which the index changes.
constexpr Index kLighter = -1;
constexpr Index kHeavier = 1;

enum class MassOrder { kOfList, kAscending };

// What the filters need to know about the peaks of a list, in order of mass, and which peaks they
// have erased so far.
class PeaksByMass {
 public:
  // A list that is in no order of mass is sorted.
  CQTXError::ERRORCODES Read(CBasePeakFinderResult& list, MassOrder order);
  CQTXError::ERRORCODES EraseFrom(CBasePeakFinderResult& list) const;

  Index Size() const { return std::ssize(mass); }
  bool Contains(Index i) const { return 0 <= i && i < Size(); }
  double Distance(Index a, Index b) const { return std::abs(mass[a] - mass[b]); }

  // Whether the peak is so many times higher than both its neighbours, erased or not.
  bool StandsOut(Index i, double factor) const {
    return 0 < i && i < Size() - 1 && intensity[i] >= factor * intensity[i - 1] &&
           intensity[i] >= factor * intensity[i + 1];
  }

  bool IsErased(Index i) const { return m_isErased[i]; }
  void Erase(Index i) { m_isErased[i] = true; }

  std::vector<double> mass, intensity, width;
  std::vector<unsigned int> strongestFirst;  // the peaks whose mass and intensity are known

 private:
  std::vector<bool> m_isErased;
  bool m_isReversed = false;  // against the list
};

CQTXError::ERRORCODES PeaksByMass::Read(CBasePeakFinderResult& list, MassOrder order) {
  const unsigned int size = list.Size();
  if (size == 0) return CQTXError::QTX_OK;
  const auto isSortedBy = [&](CPeakOrder::ENUM_SORTCRITERIA criteria) {
    return list.IsSorted() && list.GetSortCriteria() == criteria;
  };
  const bool isDescending = isSortedBy(CPeakOrder::SORT_MASS_DESC);
  if (!isDescending && !isSortedBy(CPeakOrder::SORT_MASS_ASC) &&
      !list.Sort(CPeakOrder::SORT_MASS_ASC)) {
    return CQTXError::PEAKLIST_SORTING_PROBLEM;
  }
  m_isReversed = isDescending && order == MassOrder::kAscending;

  for (unsigned int i = 0; i < size; ++i) {
    const unsigned int place = m_isReversed ? size - 1 - i : i;
    mass.push_back(list.Get_XValue(place));
    intensity.push_back(list.Get_Intensity(place));
    width.push_back(list.Get_Width(place));
  }
  m_isErased.assign(size, false);

  // Of equally strong peaks the last one comes first.
  strongestFirst = internal::SortedRows(intensity, internal::SortDirection::kAscending);
  std::ranges::reverse(strongestFirst);
  std::erase_if(strongestFirst,
                [&](unsigned int i) { return std::isnan(mass[i]) || std::isnan(intensity[i]); });
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES PeaksByMass::EraseFrom(CBasePeakFinderResult& list) const {
  std::vector<unsigned int> places;
  for (Index i = 0; i < Size(); ++i) {
    if (m_isErased[i]) places.push_back(m_isReversed ? Size() - 1 - i : i);
  }
  return list.EraseIndexedPeaks(places);
}

enum class Verdict { kStands, kErased, kOutside };

// Decides about a peak beside a strong one, and erases it. The threshold holds at the strong peak
// and falls with the distance, in units of mass: steeply in the inner third of the window, and from
// a higher level on behind it. A strict judge raises it by half. It also falls to 1.4 times the
// height of every peak erased, so that a chain of side peaks fades out.
Verdict Judge(PeaksByMass& peaks, Index i, Index strong, double halfWindow, double& threshold,
              double neighbourFactor, bool isStrict = false) {
  const double distance = peaks.Distance(i, strong);
  if (distance > halfWindow) return Verdict::kOutside;

  const double intensity = peaks.intensity[i];
  const double weight = distance < halfWindow / 3.0 ? 1.0 - 2.0 * distance : 4.0 / 3.0 - distance;
  if (weight * (isStrict ? 1.5 : 1.0) * threshold <= intensity) return Verdict::kStands;
  if (peaks.StandsOut(i, neighbourFactor)) return Verdict::kStands;

  peaks.Erase(i);
  if (1.4 * intensity < threshold) threshold = 1.4 * intensity;
  return Verdict::kErased;
}

void EraseWeakNeighbours(PeaksByMass& peaks, Index strong, Index direction, double halfWindow,
                         double threshold, double neighbourFactor) {
  for (Index i = strong + direction; peaks.Contains(i); i += direction) {
    if (peaks.Distance(i, strong) > halfWindow) return;
    if (peaks.IsErased(i)) continue;
    if (neighbourFactor > 0.0) {
      double ownThreshold = threshold;
      Judge(peaks, i, strong, halfWindow, ownThreshold, neighbourFactor);
    } else if (peaks.intensity[i] < threshold) {
      peaks.Erase(i);
    }
  }
}

// Side peaks follow one another within this many widths of the strong peak.
constexpr double kSidePeakGap = 5.0;
// Peaks below this part of the strong peak's width are narrow.
constexpr double kNarrow = 0.8;

// The height of side peaks relative to their strong peak: the largest that the strongest peaks of
// the list show on this side. Neighbours from half the height on are peaks in their own right.
double LearnSidePeakLevel(const PeaksByMass& peaks, Index direction, bool onlyNarrow) {
  constexpr Index kEnoughPeaks = 10;
  constexpr std::size_t kStrongest = 11;
  constexpr double kDefaultLevel = 0.03;
  if (peaks.Size() < kEnoughPeaks) return kDefaultLevel;

  std::optional<double> level;
  const std::size_t count = std::min(kStrongest, peaks.strongestFirst.size());
  for (std::size_t rank = 0; rank < count; ++rank) {
    const Index strong = peaks.strongestFirst[rank];
    const Index i = strong + direction;
    // The lightest peak of the list never counts as a side peak.
    if (!peaks.Contains(i) || (direction == kLighter && i == 0)) continue;
    if (onlyNarrow && !(peaks.width[i] < kNarrow * peaks.width[strong])) continue;
    const double ratio = peaks.intensity[i] / peaks.intensity[strong];
    if (peaks.Distance(i, strong) < kSidePeakGap * peaks.width[strong] && ratio < 0.5) {
      level = std::max(level.value_or(ratio), ratio);
    }
  }
  return level.value_or(kDefaultLevel);
}

void EraseSidePeaks(PeaksByMass& peaks, Index strong, Index direction, double level,
                    double halfWindow) {
  double threshold = 1.05 * peaks.intensity[strong] * level;
  Index last = strong;
  for (Index i = strong + direction; peaks.Contains(i); i += direction) {
    if (peaks.Distance(i, last) > kSidePeakGap * peaks.width[strong]) return;
    if (peaks.IsErased(i)) continue;
    const Verdict verdict = Judge(peaks, i, strong, halfWindow, threshold, 2.0);
    if (verdict == Verdict::kOutside) return;
    if (verdict == Verdict::kErased) last = i;
  }
}

// Erases very small peaks: below 3.5 percent of the strong one in the narrow window, below 1
// percent in the wide one. Tells whether there were any.
bool SweepSmallPeaks(PeaksByMass& peaks, Index strong, Index direction, double window,
                     double narrowWindow) {
  const auto along = static_cast<double>(direction);
  const double end = along * peaks.mass[strong] + window;
  const double narrowEnd = along * peaks.mass[strong] + narrowWindow;
  bool hasErased = false;
  for (Index i = strong + direction; peaks.Contains(i); i += direction) {
    const double place = along * peaks.mass[i];
    if (place > end) break;
    if (peaks.IsErased(i)) continue;
    const double height = peaks.intensity[i];
    const bool isSmall = (height < 0.035 * peaks.intensity[strong] && place < narrowEnd) ||
                         (height < 0.01 * peaks.intensity[strong] && place < end);
    if (!isSmall || peaks.StandsOut(i, 2.0)) continue;
    peaks.Erase(i);
    hasErased = true;
  }
  return hasErased;
}

// Whether the peak beside the strong one has a narrow neighbour of its own that is closer to it.
bool IsClosePair(const PeaksByMass& peaks, Index i, Index strong, Index direction) {
  const Index next = i + direction;
  // The lightest peak of the list makes no pair.
  if (!peaks.Contains(next) || (direction == kLighter && next == 0)) return false;
  return peaks.Distance(i, strong) > peaks.Distance(next, i) &&
         peaks.width[next] < kNarrow * peaks.width[strong];
}

// The second generation judges only peaks that are low, narrow or part of a close pair.
bool EraseLikelySidePeaks(PeaksByMass& peaks, Index strong, Index direction, double level,
                          double halfWindow) {
  const double strongWidth = peaks.width[strong];
  double threshold = 0.9 * peaks.intensity[strong] * level;
  Index last = strong;
  for (Index i = strong + direction; peaks.Contains(i); i += direction) {
    const bool isFirst = i == strong + direction;
    if (isFirst && peaks.Distance(i, strong) > kSidePeakGap * strongWidth) break;
    if (last != strong && peaks.Distance(i, last) > 3.0 * strongWidth) break;
    if (peaks.IsErased(i)) continue;

    const bool isClosePair = isFirst && IsClosePair(peaks, i, strong, direction);
    const bool isLikely = peaks.intensity[i] < 0.2 * peaks.intensity[strong] ||
                          peaks.width[i] < kNarrow * strongWidth || isClosePair;
    if (!isLikely) continue;
    const Verdict verdict = Judge(peaks, i, strong, halfWindow, threshold, 2.0, isClosePair);
    if (verdict == Verdict::kOutside) break;
    if (verdict == Verdict::kErased) last = i;
  }
  return last != strong;
}

void EraseSidePeaksV2(PeaksByMass& peaks, double window) {
  // Once so many strong peaks in a row had no side peaks, the weaker ones have none either.
  constexpr int kPatience = 80;
  const double narrowWindow = std::min(window, 0.5);
  const double levels[] = {LearnSidePeakLevel(peaks, kHeavier, true),
                           LearnSidePeakLevel(peaks, kLighter, true)};
  int idleSweeps = 0;
  int idlePeaks = 0;
  for (const Index strong : peaks.strongestFirst) {
    if (peaks.IsErased(strong)) continue;
    bool hasSwept = false;
    bool hasErased = false;
    for (const Index direction : {kHeavier, kLighter}) {
      if (idleSweeps < kPatience) {
        hasSwept |= SweepSmallPeaks(peaks, strong, direction, window, narrowWindow);
      }
      hasErased |= EraseLikelySidePeaks(peaks, strong, direction, levels[direction == kLighter],
                                        narrowWindow);
    }
    idleSweeps = hasSwept ? 0 : idleSweeps + 1;
    idlePeaks = hasSwept || hasErased ? 0 : idlePeaks + 1;
    if (idlePeaks > kPatience) return;
  }
}

// The nearest peak within the relative tolerance.
std::optional<Index> FindPeak(const PeaksByMass& peaks, double mass, double tolerance) {
  const auto first = std::ranges::lower_bound(peaks.mass, mass * (1.0 - tolerance));
  std::optional<Index> nearest;
  for (Index i = first - peaks.mass.begin();
       peaks.Contains(i) && peaks.mass[i] <= mass * (1.0 + tolerance); ++i) {
    const bool isNearer =
        !nearest || std::abs(peaks.mass[i] - mass) < std::abs(peaks.mass[*nearest] - mass);
    if (isNearer) nearest = i;
  }
  return nearest;
}

// A strong signal also shows at three times its frequency.
void EraseThirdHarmonics(PeaksByMass& peaks, const CCalibrator& calibrator) {
  constexpr double kTolerance = 0.00001;
  for (const Index strong : peaks.strongestFirst) {
    const double intensity = peaks.intensity[strong];
    if (intensity < 0.01 * peaks.intensity[peaks.strongestFirst.front()]) return;
    if (peaks.IsErased(strong)) continue;
    const double harmonic = calibrator.RawToMass(3.0 * calibrator.MassToRaw(peaks.mass[strong]));
    const std::optional<Index> found = FindPeak(peaks, harmonic, kTolerance);
    if (found && 3.0 * peaks.intensity[*found] < intensity) peaks.Erase(*found);
  }
}

}  // namespace

CQTXError::ERRORCODES CBasePeakFinderResult::ApplyLocalRelativeThreshold(double halfWindow,
                                                                         double percent,
                                                                         double neighbourFactor) {
  PeaksByMass peaks;
  const auto error = peaks.Read(*this, MassOrder::kOfList);
  if (error != CQTXError::QTX_OK) return error;

  for (const Index strong : peaks.strongestFirst) {
    if (peaks.IsErased(strong)) continue;
    const double threshold = peaks.intensity[strong] * percent / 100.0;
    for (const Index direction : {kHeavier, kLighter}) {
      EraseWeakNeighbours(peaks, strong, direction, halfWindow, threshold, neighbourFactor);
    }
  }
  return peaks.EraseFrom(*this);
}

CQTXError::ERRORCODES CBasePeakFinderResult::ApplyFTMSPeakFilter(const CCalibrator& calibrator,
                                                                 double halfWindow) {
  if (!internal::IsICR(calibrator.GetStrategyID())) return CQTXError::CALIBRATOR_PARAMETER;
  PeaksByMass peaks;
  const auto error = peaks.Read(*this, MassOrder::kAscending);
  if (error != CQTXError::QTX_OK) return error;

  const double heavierLevel = LearnSidePeakLevel(peaks, kHeavier, false);
  const double lighterLevel = LearnSidePeakLevel(peaks, kLighter, false);
  for (const Index strong : peaks.strongestFirst) {
    if (peaks.IsErased(strong)) continue;
    EraseSidePeaks(peaks, strong, kHeavier, heavierLevel, halfWindow);
    EraseSidePeaks(peaks, strong, kLighter, lighterLevel, halfWindow);
  }
  return peaks.EraseFrom(*this);
}

CQTXError::ERRORCODES CBasePeakFinderResult::ApplyFTMSPeakFilterV2(const CCalibrator& calibrator,
                                                                   double window, int sidePeakStage,
                                                                   int windowPreset, double, double,
                                                                   double, double) {
  if (!internal::IsICR(calibrator.GetStrategyID())) return CQTXError::CALIBRATOR_PARAMETER;
  PeaksByMass peaks;
  const auto error = peaks.Read(*this, MassOrder::kAscending);
  if (error != CQTXError::QTX_OK) return error;

  if (windowPreset == 0) window = 1.5;
  if (windowPreset == 3) window = 0.25;
  if (windowPreset == 4) window = 0.15;
  if (sidePeakStage != 0) EraseSidePeaksV2(peaks, window);
  EraseThirdHarmonics(peaks, calibrator);
  return peaks.EraseFrom(*this);
}

}  // namespace ZELM::QTX
