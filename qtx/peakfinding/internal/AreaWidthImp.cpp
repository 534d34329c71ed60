/*
 * Completes peaks whose tops are known with their start, end, area and width. Complete() first
 * makes the derivative, then finds the limits, integrates, settles overlaps, measures widths and
 * finally converts areas to mass; the later stages read the limits that the earlier ones stored in
 * the peaks. Left and right flanks run through the same code, since a Flank carries its direction.
 * The base class owns the walks and the two derivative buffers, the second filled on demand, while
 * the derived classes replace the rules for limits, half height and interpolation.
 */
#include "qtx/peakfinding/internal/AreaWidthImp.h"

#include <algorithm>
#include <cmath>

#include "qtx/filters/SmoothingParameter.h"

// Limits, areas and widths of peaks whose tops are known. The slope, taken from sums over about
// half a peak width, leads the way down each flank, since noise hardly turns it:
//
//   1. The flank begins behind the top, gets steeper, and flattens towards its foot. The peak ends
//      between the steepest point and the foot, or in the valley before its neighbour.
//   2. Areas are integrated between these limits. Peaks that overlap meet half way.
//   3. The width is the distance between the points at half height, which lie on lines between data
//      points. A flank that ends higher goes on as a Gaussian. Where only one flank gets there, it
//      counts twice.

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr std::int64_t kLeft = -1;
constexpr std::int64_t kRight = 1;

// Of the steepest slope of a flank: with less the data are level.
constexpr double kShareOfSlope = 0.05;

// Zero has no sign here, so both this and HaveSameSign() are false when either value is 0.
bool HaveOppositeSigns(double a, double b) { return (a < 0.0 && b > 0.0) || (a > 0.0 && b < 0.0); }
bool HaveSameSign(double a, double b) { return (a < 0.0 && b < 0.0) || (a > 0.0 && b > 0.0); }

// The limits are whole numbers by now, so the casts lose nothing. When the integrator reports an
// error, the peak's area is not set here.
void SetArea(tagPeakFinderResult& peak, const std::vector<double>& heights,
             const CAreaWidthImp::AreaRule& rule) {
  double area;
  int error;
  rule.integrator.IntegrateOverIndex(area, &heights, static_cast<int>(peak.m_dStartIdx),
                                     static_cast<int>(peak.m_dEndIdx), rule.levels, error);
  if (error == CQTXError::QTX_OK) peak.Set_Area(area);
}

// Peaks that overlap meet half way.
void SplitOverlaps(CAreaWidthImp::Peaks& peaks, const std::vector<double>& heights,
                   const CAreaWidthImp::AreaRule* areaRule) {
  // Works on adjacent pairs in ascending order. A peak that overlaps on both sides is integrated
  // twice, and the second time its two limits are final. An end at 15 and a start at 10 both
  // become floor(12.5) = 12.
  for (std::size_t i = 1; i < peaks.size(); ++i) {
    tagPeakFinderResult& first = peaks[i - 1];
    tagPeakFinderResult& second = peaks[i];
    if (!(first.m_dEndIdx > second.m_dStartIdx)) continue;
    const double middle = std::floor((second.m_dStartIdx + first.m_dEndIdx) / 2.0);
    first.Set_EndIdx(middle);
    second.Set_StartIdx(middle);
    if (areaRule == nullptr) continue;
    SetArea(first, heights, *areaRule);
    SetArea(second, heights, *areaRule);
  }
}

// From intensity times data points to intensity times mass.
void ConvertAreaToMass(tagPeakFinderResult& peak, const CCalibrator& calibrator) {
  // The size of a data point in mass varies along the spectrum, so the one at the centre of the
  // peak stands for the whole. With 0.01 per point an area of 50 becomes 0.5. If the calibrator
  // reports an error, the area stays in data points.
  const double centre = (peak.m_dStartIdx + peak.m_dEndIdx) / 2.0;
  double widthOfPoint = 0.0;
  if (calibrator.IndexWidthToMass(calibrator.DIndexToMass(centre), 1.0, widthOfPoint) ==
      CQTXError::QTX_OK) {
    peak.m_dArea *= widthOfPoint;
  }
}

}  // namespace

// The peaks must be in ascending order with tops inside the spectrum, because neighbours bound the
// searches and the tops are used as indices unchecked.
void CAreaWidthImp::Complete(const Spectrum& spectrum, Peaks& peaks, const AreaRule* areaRule,
                             bool computeWidths) {
  // One value that is no number would spoil the running sums of all later ones.
  m_derivative = spectrum.heights;
  std::ranges::replace_if(
      m_derivative, [](double height) { return !std::isfinite(height); }, 0.0);
  Differentiate(m_derivative, spectrum.summation);
  // An empty buffer means "not made yet". Without this the curvature of the previous spectrum
  // would be used again.
  m_secondDerivative.clear();

  FindLimits(spectrum, peaks);
  if (areaRule != nullptr) {
    for (tagPeakFinderResult& peak : peaks) {
      // A peak of a single point spans no interval to integrate, so it gets half its height
      // instead.
      if (peak.m_dStartIdx == peak.m_dEndIdx) {
        peak.Set_Area(spectrum.heights[static_cast<Index>(peak.m_dStartIdx)] / 2.0);
      } else {
        SetArea(peak, spectrum.heights, *areaRule);
      }
    }
  }
  // Has to come before the widths, whose search goes no farther than the limits, and before the
  // conversion, because it integrates anew in data points.
  SplitOverlaps(peaks, spectrum.heights, areaRule);
  if (computeWidths) {
    for (tagPeakFinderResult& peak : peaks) {
      if (!peak.m_bMass || !peak.m_bIntensity) continue;
      const double half = HalfHeight(spectrum, peak);
      // A half height of 0 gives no level to search for, and the width stays unset.
      if (half != 0.0) peak.Set_Width(FindWidth(spectrum, peak, half));
    }
  }
  if (areaRule != nullptr) {
    for (tagPeakFinderResult& peak : peaks) ConvertAreaToMass(peak, spectrum.calibrator);
  }
}

// Widths that don't fit leave the signal as it is.
void CAreaWidthImp::Differentiate(std::vector<double>& signal, const SummationWidths& summation) {
  CSlidingSumParameter parameter;
  if (!parameter.Set_VaryingSummationWidth(summation.bounds, summation.widths)) return;
  int error;
  m_filter.SetParameter(parameter, error);
  m_filter.Filter(nullptr, &signal, error);
}

// FindLimit() asks for this only in some cases, so the work is done at the first request and then
// shared by the remaining peaks. It differentiates a copy, which leaves m_derivative intact for
// the flanks that refer to it.
const std::vector<double>& CAreaWidthImp::SecondDerivative(const Spectrum& spectrum) {
  if (m_secondDerivative.empty()) {
    m_secondDerivative = m_derivative;
    Differentiate(m_secondDerivative, WidthsForSecondDerivative(spectrum));
  }
  return m_secondDerivative;
}

SummationWidths CAreaWidthImp::WidthsForSecondDerivative(const Spectrum& spectrum) const {
  constexpr double kMassWidth = 0.5;
  return SummationWidths::Of(kMassWidth, spectrum.calibrator, spectrum.heights.size());
}

CAreaWidthImp::Flank CAreaWidthImp::MakeFlank(const Spectrum& spectrum,
                                              const tagPeakFinderResult& peak, Index out) const {
  // The flank holds references to the heights and to m_derivative, so it must not outlive the
  // current call of Complete().
  return {spectrum.heights, m_derivative, peak.m_nPeakIndex, out};
}

void CAreaWidthImp::FindLimits(const Spectrum& spectrum, Peaks& peaks) {
  const Index last = std::ssize(spectrum.heights) - 1;
  for (std::size_t i = 0; i < peaks.size(); ++i) {
    tagPeakFinderResult& peak = peaks[i];
    // The adjacent tops bound the search; the outermost peaks are bounded by the first and last
    // data point. Limits of other peaks aren't read, so the order of the loop doesn't matter.
    const Index before = i == 0 ? 0 : peaks[i - 1].m_nPeakIndex;
    const Index after = i + 1 == peaks.size() ? last : peaks[i + 1].m_nPeakIndex;
    const Bracket bracket = FindBracket(peak);
    const Flank left = MakeFlank(spectrum, peak, kLeft), right = MakeFlank(spectrum, peak, kRight);
    const Index start = FindLimit(spectrum, left, FindFall(left, bracket.left, before), before);
    const Index end = FindLimit(spectrum, right, FindFall(right, bracket.right, after), after);
    // Later steps use the limits as indices into the heights without checking them again.
    peak.Set_StartIdx(static_cast<double>(std::clamp<Index>(start, 0, last)));
    peak.Set_EndIdx(static_cast<double>(std::clamp<Index>(end, 0, last)));
  }
}

CAreaWidthImp::Bracket CAreaWidthImp::FindBracket(const tagPeakFinderResult& peak) const {
  const Index top = peak.m_nPeakIndex;
  Bracket bracket{top, top};
  // The test needs a slope on both sides of the top. Slopes 3, -1, -4 around top 10 change sign
  // before it and give the bracket 9 to 10; slopes 4, 1, -3 give 10 to 11. In other cases both
  // ends stay at the top.
  if (0 < top && top < std::ssize(m_derivative) - 1) {
    const double* const slope = &m_derivative[top];
    if (HaveOppositeSigns(slope[-1], slope[0]) && HaveSameSign(slope[0], slope[1])) {
      --bracket.left;
    } else if (HaveSameSign(slope[-1], slope[0]) && HaveOppositeSigns(slope[0], slope[1])) {
      ++bracket.right;
    }
  }
  return bracket;
}

// Takes two passes, because the threshold depends on the steepest fall of the upper half of the
// flank. If that is 200, the second pass stops at the first point that falls by more than 10. If
// nothing falls, it runs on to half height or to the neighbour.
CAreaWidthImp::Index CAreaWidthImp::FindFall(const Flank& flank, Index start, Index neighbour) {
  const double half = flank.heights[flank.top] / 2.0;
  const auto isAtTop = [&](Index i) {
    return flank.IsFarther(neighbour, i) && flank.heights[i] > half;
  };
  double steepest = 0.0;
  for (Index i = start; isAtTop(i); i += flank.out) steepest = std::max(steepest, flank.Fall(i));
  Index i = start;
  while (isAtTop(i) && !(flank.Fall(i) > kShareOfSlope * steepest)) i += flank.out;
  return i;
}

CAreaWidthImp::Index CAreaWidthImp::FindSteepestPoint(const Flank& flank, Index start,
                                                      Index neighbour, bool acrossRises) {
  const Index out = flank.out;
  Index i = start;
  // The loop reads one point on either side. The start is checked here; farther out, the neighbour
  // keeps i + out within the data.
  if (!flank.HasPoint(i - 1) || !flank.HasPoint(i + 1)) return i;
  while (flank.IsFarther(neighbour, i)) {
    const double next = flank.Fall(i + out);
    const double here = flank.Fall(i);
    const double previous = flank.Fall(i - out);
    const bool rises = here < 0.0 || next < 0.0 || previous < 0.0;
    // Comparing with the previous point as well carries the walk over a single outlier: with falls
    // of 5, 7, 6 it goes on from 7, since 6 is still more than 5. It stops when the next fall
    // exceeds neither.
    if (!(next > here || next > previous || (acrossRises && rises))) break;
    i += out;
  }
  return i;
}

// Reads the point before i, so that one must exist. Falls of 2 and then -5 choose the earlier
// point, 5 and then -2 the later one.
CAreaWidthImp::Index CAreaWidthImp::NearestToValley(const Flank& flank, Index i) {
  const double before = std::abs(flank.Fall(i - flank.out));
  return flank.Fall(i) < 0.0 && std::abs(flank.Fall(i)) > before ? i - flank.out : i;
}

// Half way between the steepest point and the foot, where the slope stops falling; or the valley,
// where the data rise again.
CAreaWidthImp::Index CAreaWidthImp::FindLimit(const Spectrum& spectrum, const Flank& flank,
                                              Index start, Index neighbour) {
  const Index out = flank.out;
  const Index steepest = FindSteepestPoint(flank, start, neighbour, false);
  // The flank kept getting steeper up to the neighbour, so the slope shows no end. The curvature
  // is followed to its first maximum instead, and if that isn't reached either, the middle is
  // taken: tops at 100 and 120 give 110.
  if (!flank.IsFarther(neighbour, steepest)) {
    const std::vector<double>& curvature = SecondDerivative(spectrum);
    Index i = start;
    while (flank.IsFarther(neighbour, i) && curvature[i + out] > curvature[i]) i += out;
    return flank.IsFarther(neighbour, i) ? i : MiddleToNeighbour(flank, neighbour);
  }

  Index i = steepest;
  while (i != neighbour && flank.HasPoint(i + 2 * out)) {
    const double next = flank.Fall(i + out);
    // The foot needs support from several points, so that one noisy value doesn't end the walk.
    // With falls of 4, 1, 2, 5, 6 it isn't at 1, because 4 exceeds the next value 2, but at 2,
    // where 5 is at least as steep as both 1 and 2, and 6 is no flatter than 2.
    if (flank.Fall(i) <= next && flank.HasPoint(i - out) && flank.Fall(i - out) <= next &&
        flank.Fall(i) <= flank.Fall(i + 2 * out)) {
      break;
    }
    i += out;
    if (flank.Fall(steepest) > 0.0 && flank.Fall(i) < 0.0) return NearestToValley(flank, i);
  }
  // An odd sum rounds up: steepest point 20 and foot 31 give 26.
  return (i + steepest + 1) / 2;
}

double CAreaWidthImp::FindWidth(const Spectrum& spectrum, const tagPeakFinderResult& peak,
                                double half) const {
  const Flank leftFlank = MakeFlank(spectrum, peak, kLeft);
  const Flank rightFlank = MakeFlank(spectrum, peak, kRight);
  const Bracket bracket = FindBracket(peak);
  // Starts behind a flat top and ends at the stored limit, which an overlap may have moved
  // inwards.
  const auto findPoint = [&](const Flank& flank, Index start, double end) {
    const Index limit = static_cast<Index>(end);
    return FindHalfHeightPoint(flank, FindFall(flank, start, limit), limit, half);
  };
  const Index leftPoint = findPoint(leftFlank, bracket.left, peak.m_dStartIdx);
  const Index rightPoint = findPoint(rightFlank, bracket.right, peak.m_dEndIdx);

  const double apex = peak.m_dDoubleIndex;
  // Needs the points of both flanks first, since interpolation may walk across the top as far as
  // the other one.
  const Crossing left = FindCrossing(leftFlank, leftPoint, rightPoint, apex, half);
  const Crossing right = FindCrossing(rightFlank, rightPoint, leftPoint, apex, half);

  const auto massBetween = [&](double low, double high) {
    return spectrum.calibrator.DIndexToMass(high) - spectrum.calibrator.DIndexToMass(low);
  };
  if (left.isFound || right.isFound) {
    // Distances are taken between masses, not indices, because the calibration needn't be linear.
    // With the top at 50 and only the right crossing found at 54, the width is twice the mass from
    // 50 to 54.
    const double width = !left.isFound    ? 2.0 * massBetween(apex, right.position)
                         : !right.isFound ? 2.0 * massBetween(left.position, apex)
                                          : massBetween(left.position, right.position);
    if (IsWidth(width)) return width;
  }
  // Falls back to the size of one data point. The lower bound of 1 keeps end - 1 from going below
  // index 0.
  const double end = std::max(right.position, 1.0);
  return massBetween(end - 1.0, end);
}

CAreaWidthImp::Crossing CAreaWidthImp::FindCrossing(const Flank& flank, Index i, Index farSide,
                                                    double apex, double half) const {
  // A flank that has hardly fallen does not tell where it would go on.
  constexpr double kHighestPoint = 0.95;
  const double height = flank.heights[i];
  const double point = static_cast<double>(i);
  Crossing crossing{point, height == half};
  // Three cases remain besides an exact hit: below half height it interpolates, up to 95% of the
  // full height it extrapolates, and higher up the point itself is a guess marked as not found.
  if (height < half) {
    crossing = Interpolate(flank, i, farSide, half);
  } else if (half < height && height < kHighestPoint * 2.0 * half) {
    // On the Gaussian through this point and the top.
    const double stretch = std::sqrt(std::log(0.5) / std::log(height / (2.0 * half)));
    crossing = {apex + (point - apex) * stretch, true};
  }
  return std::isfinite(crossing.position) ? crossing : Crossing{point, false};
}

double CAreaWidthV1Imp::HalfHeight(const Spectrum& spectrum,
                                   const tagPeakFinderResult& peak) const {
  return spectrum.heights[peak.m_nPeakIndex] / 2.0;
}

CAreaWidthImp::Index CAreaWidthV1Imp::FindHalfHeightPoint(const Flank& flank, Index start,
                                                          Index limit, double half) const {
  // Ends at the limit when the data don't get down to half height; FindCrossing() then
  // extrapolates.
  Index i = start;
  while (flank.IsFarther(limit, i) && flank.heights[i] > half) i += flank.out;
  return i;
}

CAreaWidthImp::Crossing CAreaWidthV1Imp::Interpolate(const Flank& flank, Index i, Index /*farSide*/,
                                                     double half) const {
  const double point = static_cast<double>(i);
  if (!flank.HasPoint(i - flank.out)) return {point, false};
  const double rise = flank.heights[i - flank.out] - flank.heights[i];
  // Heights of 80 and 40 with a half height of 50 give a share of 10 / 40, so from point 12 on the
  // right flank the crossing is at 11.75. Equal heights would divide by zero and take the middle.
  const double share = rise == 0.0 ? 0.5 : (half - flank.heights[i]) / rise;
  return {point - static_cast<double>(flank.out) * share, true};
}

// Widened to contain the exact position of the top.
CAreaWidthImp::Bracket CAreaWidthV2Imp::FindBracket(const tagPeakFinderResult& peak) const {
  Bracket bracket = CAreaWidthImp::FindBracket(peak);
  const Index last = std::ssize(Derivative()) - 1;
  // With the top's data point at 10 and its exact position at 9.6, the left end moves from 10 to
  // 9. One step is the most that either end moves.
  if (static_cast<double>(bracket.left) > peak.m_dDoubleIndex && bracket.left > 0) --bracket.left;
  if (static_cast<double>(bracket.right) < peak.m_dDoubleIndex && bracket.right < last) {
    ++bracket.right;
  }
  return bracket;
}

double CAreaWidthV2Imp::HalfHeight(const Spectrum& /*spectrum*/,
                                   const tagPeakFinderResult& peak) const {
  return peak.m_dIntensity / 2.0;
}

// A steady flank ends below half the height. Across a shoulder or a dip the search goes on to a
// quarter of the height, or past the steepest point.
CAreaWidthImp::Index CAreaWidthV2Imp::FindHalfHeightPoint(const Flank& flank, Index start,
                                                          Index limit, double half) const {
  const Index out = flank.out;
  bool isSteady = true;
  bool isPastSteepest = false;
  Index i = start;
  // Both flags change once and stay that way. Below a quarter of the full height the walk ends
  // whatever they say.
  while (flank.IsFarther(limit, i)) {
    const double height = flank.heights[i];
    if (height < half / 2.0 || (isSteady ? height < half : isPastSteepest)) break;
    if (flank.Fall(i) > flank.Fall(i + out)) isPastSteepest = true;
    i += out;
    // Looks one point ahead before the next round compares heights. With a half height of 50, a
    // point at 45 before one at 60 is thus known as a dip and isn't taken for the crossing of a
    // steady flank.
    if (flank.HasPoint(i + out) && flank.heights[i] < flank.heights[i + out]) isSteady = false;
  }
  return i;
}

// From the next higher point, across a dip. A flank that doesn't rise towards the top has none.
CAreaWidthImp::Crossing CAreaWidthV2Imp::Interpolate(const Flank& flank, Index i, Index farSide,
                                                     double half) const {
  const std::vector<double>& heights = flank.heights;
  const double point = static_cast<double>(i);
  Index higher = i - flank.out;
  if (!flank.HasPoint(higher)) return {point, false};
  while (flank.IsFarther(higher, farSide) && heights[higher] < heights[i]) higher -= flank.out;
  if (!(heights[i] < heights[higher])) return {point, false};
  // Distance and step are signed and point towards the top. From point 20 with height 30 to point
  // 17 with height 60, a half height of 40 gives a step of -1 and the crossing 19. For 50 the step
  // would be -2, more than one point, and the crossing stays at 20.
  const double distance = static_cast<double>(higher - i);
  const double step = distance * (half - heights[i]) / (heights[higher] - heights[i]);
  return {std::abs(step) <= 1.0 ? point + step : point, true};
}

CAreaWidthImp::Index CAreaWidthV2_StartEnd_Level5_Imp::FindLimit(const Spectrum& spectrum,
                                                                 const Flank& flank, Index start,
                                                                 Index neighbour) {
  const Index out = flank.out;
  Index i = FindSteepestPoint(flank, start, neighbour, true);
  if (flank.IsFarther(neighbour, i) && !flank.HasPoint(i + 2 * out)) return i;

  const bool isFalling = flank.Fall(i) > 0.0;
  double steepest = flank.Fall(i);
  // A later, steeper stretch raises the threshold: after a fall of 400 the flank ends below 20. If
  // the flank doesn't fall at the starting point, the loop doesn't run.
  while (flank.IsFarther(neighbour, i) && flank.Fall(i) > kShareOfSlope * steepest) {
    i += out;
    steepest = std::max(steepest, flank.Fall(i));
    if (isFalling && flank.Fall(i) < kShareOfSlope * steepest) {
      i = FindFoot(SecondDerivative(spectrum), flank, i);
      break;
    }
  }
  // FindFoot() is bounded by the data and not by the neighbour, so its result may lie at or behind
  // that and is replaced here.
  return flank.IsFarther(neighbour, i) ? i : MiddleToNeighbour(flank, neighbour);
}

// Follows the end of a flank while it still flattens strongly.
CAreaWidthImp::Index CAreaWidthV2_StartEnd_Level5_Imp::FindFoot(
    const std::vector<double>& curvature, const Flank& flank, Index start) {
  constexpr double kShareOfCurvature = 0.8;
  const Index out = flank.out;
  // A curvature of 50 at the start lets the walk go on while the next one exceeds 40. Its sign is
  // ignored.
  const double least = kShareOfCurvature * std::abs(curvature[start]);
  Index i = start;
  while (flank.HasPoint(i + out) && flank.Fall(i) > 0.0 && std::abs(curvature[i + out]) > least) {
    i += out;
  }
  return NearestToValley(flank, i);
}

CAreaWidthImp::Index CAreaWidthV2_StartEnd_Level5_Imp::FindHalfHeightPoint(const Flank& flank,
                                                                           Index /*start*/,
                                                                           Index limit,
                                                                           double half) const {
  // Walks inwards from the limit, so dips nearer the top don't count. For heights of 100, 45, 70,
  // 60, 30, 10 from the top outwards and a half height of 50, it stops at 30, next to the 60.
  Index i = limit;
  if (!(flank.heights[i] < half)) return i;
  while (flank.IsFarther(i - flank.out, flank.top) && flank.heights[i - flank.out] < half) {
    i -= flank.out;
  }
  return i;
}

}  // namespace ZELM::QTX
