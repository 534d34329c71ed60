#include "qtx/numerics/Centroid.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Guarded.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/Integration.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/numerics/internal/PeakCentroid.h"

// From its top a peak is followed down either flank to the last point above the cut level. The
// limit, where the peak crosses this level, lies on the line to the next point; half heights are
// found likewise, from there outwards or back towards the top.
//
// Between the limits the profile counts as straight from point to point, above the cut level alone:
// the centroid is its first moment divided by its area. What stands below the cut, where noise and
// neighbours rule, has no say, and the centroid moves smoothly with the peak.

namespace ZELM::QTX {

using namespace internal;

namespace {

// The values y[first..last], of which lo..hi are searched.
struct PeakProfile {
  const double* y;
  std::int64_t first;
  std::int64_t last;
  std::int64_t lo;
  std::int64_t hi;

  static PeakProfile OfArray(const double* y, int n, int lo, int hi) {
    const std::int64_t last = std::int64_t{n} - 1;
    return {y, 0, last, std::max(lo, 0), std::min<std::int64_t>(hi, last)};
  }

  // A range of values is a profile of its own.
  static PeakProfile OfRange(std::span<const double> y, int lo, int hi) {
    if (y.empty()) return {nullptr, 0, -1, 0, -1};
    const std::int64_t last = static_cast<std::int64_t>(y.size()) - 1;
    const std::int64_t from = std::clamp<std::int64_t>(std::min(lo, hi), 0, last);
    const std::int64_t to = std::clamp<std::int64_t>(std::max(lo, hi), 0, last);
    return {y.data(), from, to, from, to};
  }

  bool Has(std::int64_t index) const { return first <= index && index <= last; }
  bool IsSearchedAt(std::int64_t index) const { return lo <= index && index <= hi; }

  // Where the line between a point and its neighbour in the direction of step crosses the level.
  double Crossing(std::int64_t from, int step, double level) const {
    const double fall = y[from] - y[from + step];
    if (fall == 0.0) return static_cast<double>(from);
    return static_cast<double>(from) + step * std::clamp((y[from] - level) / fall, 0.0, 1.0);
  }
};

struct Peak {
  int top;
  double height;
  double cut = 0.0;
  double leftLimit = 0.0;
  double rightLimit = 0.0;
  double leftHalf = 0.0;
  double rightHalf = 0.0;
};

// Follows the values uphill, and level ground, in one direction. Gives false when the range ends
// before they fall.
bool Climb(const PeakProfile& profile, std::int64_t& index, int step) {
  const double* const y = profile.y;
  while (profile.IsSearchedAt(index + step)) {
    if (y[index + step] < y[index]) return true;
    index += step;
  }
  return false;
}

int FindLocalMaximum(const PeakProfile& profile, int& index) {
  std::int64_t left = index;
  std::int64_t right = index;
  if (!Climb(profile, left, -1) || !Climb(profile, right, 1)) {
    return CQTXError::CENTROID_MAX_OUT_OF_RANGE;
  }
  index = static_cast<int>(profile.y[left] > profile.y[right] ? left : right);
  return CQTXError::QTX_OK;
}

// Walks from the top of the peak down one of its flanks to the last point that belongs to it.
int WalkToCut(const PeakProfile& profile, const CentroidRules& rule, const Peak& peak, int step,
              std::int64_t& index) {
  // Noise on a broad top may stand a little above the maximum, except at the other end of the data.
  constexpr double kToleratedRise = 1.1;
  const std::int64_t otherEnd = profile.hi - profile.first;
  const bool endsInValley = rule.givenMaximum && !rule.riseCheck;
  const double valley = rule.valley - rule.baseline;

  const std::int64_t end = step < 0 ? profile.lo : profile.hi;
  for (index = peak.top; index != end; index += step) {
    const double next = profile.y[index + step];
    if (next < peak.cut) return CQTXError::QTX_OK;
    if (endsInValley) {
      if (next < valley) return CQTXError::QTX_OK;
    } else {
      const std::int64_t distance = std::abs(index + step - peak.top);
      const double threshold = distance < otherEnd ? kToleratedRise * peak.height : peak.height;
      if (next > threshold) return CQTXError::CENTROID_PEAK_PART_OF_OTHER_PEAK;
    }
  }
  return CQTXError::CENTROID_LIM_OUT_OF_RANGE;
}

// Where one flank, which the walk to the cut level left at the index `limit`, has the level `half`.
double HalfHeightPosition(const PeakProfile& profile, const Peak& peak, double half,
                          std::int64_t limit, int step) {
  const double* const y = profile.y;
  if (y[limit] == half) return static_cast<double>(limit);
  if (y[limit] < half) {
    std::int64_t index = limit;
    while (index != peak.top && !(y[index] > half)) index -= step;
    if (y[index] > half) return profile.Crossing(index, step, half);
    // The maximum does not rise above the baseline: the crossing lies beyond it.
    const std::int64_t beyond = peak.top - step;
    return profile.Has(beyond) ? profile.Crossing(beyond, step, half)
                               : static_cast<double>(peak.top);
  }

  const std::int64_t end = step < 0 ? profile.lo : profile.hi;
  std::int64_t lowest = limit;
  for (std::int64_t index = limit;; index += step) {
    if (y[index] < half) {
      return index == end ? static_cast<double>(end) : profile.Crossing(index, -step, half);
    }
    if (y[index] < y[lowest]) lowest = index;
    if (y[index] > peak.height) return static_cast<double>(lowest);
    if (index == end) break;
  }
  // On the left the point before the range still counts.
  return step < 0 && profile.Has(end - 1) ? profile.Crossing(end - 1, 1, half)
                                          : static_cast<double>(end);
}

// Finds the maximum and the flanks of one peak, starting from peak.top.
int FindPeakLimits(const PeakProfile& profile, const CentroidRules& rule, Peak& peak) {
  peak.leftHalf = static_cast<double>(profile.lo);
  peak.rightHalf = static_cast<double>(profile.hi);
  if (!profile.IsSearchedAt(peak.top)) return CQTXError::CENTROID_MAX_OUT_OF_RANGE;
  peak.height = profile.y[peak.top];
  if (!rule.givenMaximum) {
    const int status = FindLocalMaximum(profile, peak.top);
    if (status != CQTXError::QTX_OK) return status;
    peak.height = profile.y[peak.top];
  }
  peak.cut = rule.baseline + (peak.height - rule.baseline) * rule.percent * 0.01;
  if (peak.cut > peak.height) return CQTXError::CENTROID_PEAK_TOO_SMALL;

  const auto walk = [&](int step, std::int64_t& index, double& limit, double& half) {
    const int status = WalkToCut(profile, rule, peak, step, index);
    limit = status == CQTXError::QTX_OK ? profile.Crossing(index, step, peak.cut) : index;
    half = static_cast<double>(index);
    return status;
  };
  std::int64_t left, right;
  const int leftStatus = walk(-1, left, peak.leftLimit, peak.leftHalf);
  if (leftStatus == CQTXError::CENTROID_PEAK_PART_OF_OTHER_PEAK) return leftStatus;
  const int rightStatus = walk(1, right, peak.rightLimit, peak.rightHalf);
  if (rightStatus == CQTXError::CENTROID_PEAK_PART_OF_OTHER_PEAK) return rightStatus;

  // Infinite values leave no crossing.
  if (std::isnan(peak.leftLimit) || std::isnan(peak.rightLimit)) {
    return CQTXError::CENTROID_RESULT_OUT_OF_RANGE;
  }
  if (rule.percent > 50.0 && rule.cutWidth) {
    peak.leftHalf = peak.leftLimit;
    peak.rightHalf = peak.rightLimit;
  } else {
    const double half = rule.baseline + (peak.height - rule.baseline) / 2.0;
    peak.leftHalf = HalfHeightPosition(profile, peak, half, left, -1);
    peak.rightHalf = HalfHeightPosition(profile, peak, half, right, 1);
  }
  return leftStatus != CQTXError::QTX_OK ? leftStatus : rightStatus;
}

// Area and first moment of the linearly interpolated profile above the cut levels of peaks.
struct Moments {
  int origin;  // from which positions are measured, near the peaks so that nothing cancels
  double area = 0.0;
  double first = 0.0;

  void Add(const double* y, const Peak& peak, bool partialEnds) {
    const auto a = SaturatingCast<std::int64_t>(std::ceil(peak.leftLimit));
    const auto b = SaturatingCast<std::int64_t>(std::floor(peak.rightLimit));
    const auto height = [&](std::int64_t index) { return y[index] - peak.cut; };
    const auto add = [this](double part, double position) {
      area += part;
      first += part * (position - origin);
    };
    for (std::int64_t j = a + 1; j < b; ++j) add(height(j), static_cast<double>(j));
    const auto from = static_cast<double>(a);
    const auto to = static_cast<double>(b);
    add(0.5 * height(a), from + 1.0 / 3.0);
    add(0.5 * height(b), to - 1.0 / 3.0);
    if (partialEnds) {
      add(0.5 * height(a) * (from - peak.leftLimit), (2.0 * from + peak.leftLimit) / 3.0);
      add(0.5 * height(b) * (peak.rightLimit - to), (2.0 * to + peak.rightLimit) / 3.0);
    }
  }
};

int Fail(int status, int top, PeakCentroid& centroid) {
  centroid.position = centroid.leftCut = centroid.rightCut = top;
  return status;
}

int FinishCentroid(const PeakProfile& profile, const Moments& moments, int top,
                   PeakCentroid& centroid) {
  if (moments.area != 0.0) {
    centroid.position = moments.origin + moments.first / moments.area;
    return CQTXError::QTX_OK;
  }
  if (!profile.Has(top)) return Fail(CQTXError::CENTROID_MAX_OUT_OF_RANGE, top, centroid);
  centroid.position = top;
  centroid.height = profile.y[top];
  return CQTXError::CENTROID_DENOMINATOR_ZERO;
}

int CentroidOfOne(const PeakProfile& profile, const CentroidRules& rule, int& top,
                  PeakCentroid& centroid) {
  Peak peak{.top = top, .height = centroid.height};
  const int status = FindPeakLimits(profile, rule, peak);
  top = peak.top;
  centroid.height = peak.height;
  centroid.leftHalf = peak.leftHalf;
  centroid.rightHalf = peak.rightHalf;
  if (status != CQTXError::QTX_OK) return Fail(status, top, centroid);
  centroid.leftCut = peak.leftLimit;
  centroid.rightCut = peak.rightLimit;
  Moments moments{.origin = peak.top};
  moments.Add(profile.y, peak, rule.partialEnds);
  return FinishCentroid(profile, moments, top, centroid);
}

int CentroidOfSeveral(const PeakProfile& profile, const CentroidRules& rule, int top,
                      PeakCentroid& centroid) {
  const std::vector<int>& tops = *rule.peaks;
  Moments moments{.origin = tops.empty() ? 0 : tops.front()};
  bool isFirst = true;
  double lastLeft = 0.0;
  double lastRight = 0.0;
  for (std::size_t k = 0; k < tops.size(); ++k) {
    Peak peak{.top = tops[k], .height = 0.0};
    const int status = FindPeakLimits(profile, rule, peak);
    centroid.rightHalf = peak.rightHalf;
    if (k == 0) centroid.leftHalf = peak.leftHalf;
    if (status == CQTXError::CENTROID_PEAK_TOO_SMALL) continue;
    if (status != CQTXError::QTX_OK && status != CQTXError::CENTROID_LIM_OUT_OF_RANGE) {
      return Fail(status, top, centroid);
    }
    // Maxima with no cut between them share their region, which counts once.
    if (isFirst || (peak.leftLimit > lastLeft && peak.rightLimit > lastRight)) {
      moments.Add(profile.y, peak, rule.partialEnds);
    }
    if (isFirst) centroid.leftCut = peak.leftLimit;
    if (k + 1 == tops.size()) centroid.rightCut = peak.rightLimit;
    if (tops[k] == top) centroid.height = peak.height;
    isFirst = false;
    lastLeft = peak.leftLimit;
    lastRight = peak.rightLimit;
  }
  return FinishCentroid(profile, moments, top, centroid);
}

// The top and the centroid keep what is not found.
int CentroidIn(const PeakProfile& profile, const CentroidRules& rule, int& top,
               PeakCentroid& centroid) {
  if (profile.y == nullptr) return CQTXError::CENTROID_ARRAY;
  if (rule.givenMaximum && !rule.riseCheck && rule.peaks != nullptr) {
    return CentroidOfSeveral(profile, rule, top, centroid);
  }
  return CentroidOfOne(profile, rule, top, centroid);
}

struct StdOutputs {
  int& idx;
  double& centroid;
  double& height;
  double& leftLimit;
  double& rightLimit;
  double& leftHalf;
  double& rightHalf;
};

int StdCentroidIn(const PeakProfile& profile, const CentroidRules& rules, const StdOutputs& out) {
  PeakCentroid found{out.centroid,   out.height,   out.leftLimit,
                     out.rightLimit, out.leftHalf, out.rightHalf};
  const int status = CentroidIn(profile, rules, out.idx, found);
  out.centroid = found.position;
  out.height = found.height;
  out.leftLimit = found.leftCut;
  out.rightLimit = found.rightCut;
  out.leftHalf = found.leftHalf;
  out.rightHalf = found.rightHalf;
  return status;
}

// Integrates the heights above a level, in buffers that the caller keeps.
struct AreaIntegrator {
  std::vector<double>& x;
  std::vector<double>& y;
  std::vector<double>& xy;

  // Gives the area between two positions and, when asked for, its first moment about the origin.
  int Integrate(const PeakProfile& profile, double level, double from, double to, int origin,
                double& area, double* moment) const {
    int status = CQTXError::QTX_OK;
    Guarded(status, CQTXError::CENTROID_ARRAY, [&] {
      x.clear();
      y.clear();
      const auto add = [&](double position, double height) {
        x.push_back(position - origin);
        y.push_back(height);
      };
      // The start is rounded to the nearest point, the end stops at the crossing.
      const std::int64_t first = RoundedIndex(from);
      const std::int64_t last = SaturatingCast<std::int64_t>(to);
      if (static_cast<double>(first) > from) add(from, 0.0);
      for (std::int64_t j = first; j <= last; ++j) {
        add(static_cast<double>(j), profile.y[j] - level);
      }
      if (static_cast<double>(last) < to) add(to, 0.0);

      const CIntegration integration;
      const auto points = static_cast<unsigned int>(x.size());
      double error;
      status = integration.DiscrIntegrFourPoint(x.data(), y.data(), points, area, error);
      if (status != CQTXError::QTX_OK) {
        status = CQTXError::CENTROID_INTEGRATION_ERROR;
      } else if (moment != nullptr) {
        xy.resize(points);
        std::ranges::transform(x, y, xy.begin(), std::multiplies());
        integration.DiscrIntegrFourPoint(x.data(), xy.data(), points, *moment, error);
      }
    });
    return status;
  }
};

struct AreaOutputs {
  int& idx;
  double& centroid;
  double& height;
  double& leftLimit;
  double& rightLimit;
  double& width;
  double& area;
};

int AreaBasedCentroidIn(const PeakProfile& profile, const AreaIntegrator& integrator,
                        double percent, double baseline, const AreaOutputs& out) {
  // A Gaussian one standard deviation from its centre: its height there in percent, and the ratio
  // of its area to that between both such points.
  constexpr double kPercentAtSigma = 60.65;
  constexpr double kAreaBetweenSigmas = 1.46;

  if (profile.y == nullptr) return CQTXError::CENTROID_ARRAY;
  Peak peak{.top = out.idx,
            .height = out.height,
            .leftLimit = out.leftLimit,
            .rightLimit = out.rightLimit};
  int status = FindPeakLimits(profile, {percent, baseline}, peak);
  out.idx = peak.top;
  out.height = peak.height;
  out.leftLimit = peak.leftLimit;
  out.rightLimit = peak.rightLimit;
  if (status != CQTXError::QTX_OK) return status;

  double area = 0.0;
  double moment = 0.0;
  status = integrator.Integrate(profile, peak.cut, peak.leftLimit, peak.rightLimit, peak.top, area,
                                &moment);
  if (status != CQTXError::QTX_OK) return status;
  if (area == 0.0) return CQTXError::CENTROID_DENOMINATOR_ZERO;
  out.centroid = peak.top + moment / area;

  if (FindPeakLimits(profile, {kPercentAtSigma, baseline}, peak) != CQTXError::QTX_OK) {
    return CQTXError::CENTROID_INTEGRATION_ERROR;
  }
  const double twoSigma = peak.rightLimit - peak.leftLimit;
  out.width = 0.5 * twoSigma * kWidthOfSigma;
  status = integrator.Integrate(profile, peak.cut, peak.leftLimit, peak.rightLimit, peak.top, area,
                                nullptr);
  if (status != CQTXError::QTX_OK) return status;
  out.area = kAreaBetweenSigmas * (area + twoSigma * peak.cut);
  return CQTXError::QTX_OK;
}

}  // namespace

std::optional<PeakCentroid> internal::FindCentroid(std::span<const double> y, int lo, int hi,
                                                   int top, const CentroidRules& rules) {
  PeakCentroid centroid;
  const int status = CentroidIn(PeakProfile::OfRange(y, lo, hi), rules, top, centroid);
  const bool isInside =
      0.0 <= centroid.position && centroid.position < static_cast<double>(y.size()) - 1.0;
  return status == CQTXError::QTX_OK && isInside ? std::optional(centroid) : std::nullopt;
}

int CCentroid::StdCentroid(const double* y, int n, int lo, int hi, int& idx, double percent,
                           double& centroid, double& height, double& leftLimit, double& rightLimit,
                           double& leftHalf, double& rightHalf, double baseline, bool partialEnds,
                           bool givenMaximum, double valley, const std::vector<int>* peaks,
                           bool riseCheck, bool cutWidth) const {
  return StdCentroidIn(
      PeakProfile::OfArray(y, n, lo, hi),
      {percent, baseline, partialEnds, givenMaximum, valley, peaks, riseCheck, cutWidth},
      {idx, centroid, height, leftLimit, rightLimit, leftHalf, rightHalf});
}

int CCentroid::StdCentroid(const std::vector<double>& y, int lo, int hi, int& idx, double percent,
                           double& centroid, double& height, double& leftLimit, double& rightLimit,
                           double& leftHalf, double& rightHalf, double baseline, bool partialEnds,
                           bool givenMaximum, double valley, const std::vector<int>* peaks,
                           bool riseCheck, bool cutWidth) const {
  return StdCentroidIn(
      PeakProfile::OfRange(y, lo, hi),
      {percent, baseline, partialEnds, givenMaximum, valley, peaks, riseCheck, cutWidth},
      {idx, centroid, height, leftLimit, rightLimit, leftHalf, rightHalf});
}

int CCentroid::AreaBasedCentroid(const double* y, int n, int lo, int hi, int& idx, double percent,
                                 double& centroid, double& height, double& leftLimit,
                                 double& rightLimit, double& width, double& area, double baseline) {
  return AreaBasedCentroidIn(PeakProfile::OfArray(y, n, lo, hi), {m_x, m_y, m_xy}, percent,
                             baseline, {idx, centroid, height, leftLimit, rightLimit, width, area});
}

int CCentroid::AreaBasedCentroid(const std::vector<double>& y, int lo, int hi, int& idx,
                                 double percent, double& centroid, double& height,
                                 double& leftLimit, double& rightLimit, double& width, double& area,
                                 double baseline) {
  return AreaBasedCentroidIn(PeakProfile::OfRange(y, lo, hi), {m_x, m_y, m_xy}, percent, baseline,
                             {idx, centroid, height, leftLimit, rightLimit, width, area});
}

}  // namespace ZELM::QTX
