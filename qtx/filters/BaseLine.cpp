/*
 * Both calculations fill a SegmentedRange segment by segment and then let it build the functions
 * over the mass. A segment first tries TakeFromFloor(); where that fails, its level is a quantile
 * and its noise comes from NoiseOf(). The calculation by width needs the levels of all segments
 * before it can draw the first spline, so it goes over them twice, while the one by number is done
 * after a single pass.
 */
#include "qtx/filters/BaseLine.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <limits>
#include <numbers>
#include <optional>
#include <span>
#include <utility>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/numerics/Distributions.h"
#include "qtx/numerics/functions/Spline.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/OneCount.h"

// The level of a segment is a quantile of its intensities, which peaks hardly move while they cover
// the lesser part of it. A baseline that is steep or bent within the segment does move it. So a
// first spline is taken off the spectrum, and the same quantile of what it leaves corrects the
// level. The noise is that of the rest as well, so that no slope counts for noise.

namespace ZELM::QTX {

using namespace internal;

// The indices count from the start of the spectrum, not of the range, so Of() has to be given
// values that reach back to index 0.
struct CBaseLine::Segment {
  int first, last;  // both included
  double mass;      // in the middle
  double level = 0.0;
  double noise = 0.0;
  bool isOnFloor = false;

  std::span<const double> Of(std::span<const double> values) const {
    return values.subspan(first, last - first + 1);
  }

  // Takes level and noise from the floor of the spectrum where the intensities lie on it.
  bool TakeFromFloor(std::span<const double> y, double floor,
                     std::optional<NoiseOverFloor>& ofSpectrum) {
    // The exact comparison keeps out a segment that has a floor of its own above that of the whole
    // spectrum.
    if (FindFloor(Of(y)) != floor) return false;
    // Built for the first segment that needs it and shared by those that follow.
    if (!ofSpectrum) ofSpectrum.emplace(y, floor);
    level = floor;
    noise = ofSpectrum->Within(Of(y)).value_or(0.0);
    return true;
  }
};

// There has to be at least one segment before the mean or the nodes are asked for, as these divide
// by the count and read the first and last segment.
struct CBaseLine::SegmentedRange {
  double startMass, endMass;
  std::vector<Segment> segments;

  double MeanNoise() const {
    double sum = 0.0;
    for (const Segment& segment : segments) sum += segment.noise;
    return sum / static_cast<double>(segments.size());
  }

  // One value of the segments over the mass. Those of the outer segments go on to the ends.
  struct Nodes {
    // Both vectors grow together in Add(), so they stay equally long.
    std::vector<double> x, y;

    void Add(double mass, double value) {
      // Keeps the masses strictly ascending, so that no interval between nodes has a width of 0. A
      // first segment whose middle is the start of the range adds no second node there.
      if (!x.empty() && !(mass > x.back())) return;
      x.push_back(mass);
      y.push_back(value);
    }
  };
  // The member pointer picks level or noise. Segments from 100 to 150 and 150 to 200 give nodes at
  // 100, 125, 175 and 200, the first two with the value of the first segment and the last two with
  // that of the second.
  Nodes NodesOf(double Segment::*value) const {
    Nodes nodes;
    nodes.Add(startMass, segments.front().*value);
    for (const Segment& segment : segments) nodes.Add(segment.mass, segment.*value);
    nodes.Add(endMass, segments.back().*value);
    return nodes;
  }

  int MakeBaseLine(CFunction& baseLine) const {
    Nodes nodes = NodesOf(&Segment::level);
    std::vector<double> secondDerivatives;
    CSpline().xy_spline(nodes.x, nodes.y, 0.0, 0.0, secondDerivatives);
    // The function takes a single vector of values, so the second derivatives follow behind the
    // levels.
    nodes.y.insert(nodes.y.end(), secondDerivatives.begin(), secondDerivatives.end());
    int status;
    baseLine.Init(CFunction::FM_CUBICSPLINE, nodes.x, nodes.y, status);
    return status;
  }

  // Straight lines stay between the values they join, so noise that is nowhere negative in the
  // segments is not negative between them either.
  int MakeNoise(CFunction& noise) const {
    const Nodes nodes = NodesOf(&Segment::noise);
    int status;
    noise.Init(CFunction::FM_LINEAR, nodes.x, nodes.y, status);
    return status;
  }
};

namespace {

constexpr double kPointsPerSegment = 20.0;

// NaN fails both comparisons and is refused as well.
bool IsLevel(double medianLevel) { return medianLevel >= 0.0 && medianLevel <= 1.0; }

double Smallest(std::span<const double> values) {
  // Several minima side by side, as each has to wait for its last comparison.
  std::array<double, 8> smallest;
  // Infinity gives way to any finite value, so slots that a short input never fills do no harm. An
  // empty input gives infinity.
  smallest.fill(std::numeric_limits<double>::infinity());
  for (; values.size() >= smallest.size(); values = values.subspan(smallest.size())) {
    for (std::size_t k = 0; k < smallest.size(); ++k) {
      smallest[k] = std::min(smallest[k], values[k]);
    }
  }
  // Takes the up to seven values that fill no whole block: of 19 values, 16 went through the loop
  // above and three come here.
  for (const double value : values) smallest[0] = std::min(smallest[0], value);
  return *std::ranges::min_element(smallest);
}

double SigmaOfDifferences(const std::vector<double>& residuals, int lag, double outlierFactor) {
  double sigma = 0.0;
  CDistributions().NoiseFromLaggedDifferences(residuals, 0, static_cast<unsigned>(residuals.size()),
                                              lag, outlierFactor, outlierFactor, sigma);
  return sigma;
}

}  // namespace

// Turns what a segment leaves over its baseline into one noise level. Just the lagged modes read
// the residuals point by point; the mean deviation modes rely on the deviation that the caller has
// worked out.
double CBaseLine::NoiseOf(int noiseMode, const std::vector<double>& residuals, double meanDeviation,
                          double heightOfBaseLine, double mass) const {
  // Of normal noise this makes 2.1 standard deviations.
  const double kNoisePerMeanDeviation = 1.5 * std::sqrt(std::numbers::pi);
  switch (noiseMode) {
    case CMedianBaseLineParameter::LAGGED_DIFFERENCES:
      return 3.0 * SigmaOfDifferences(residuals, 1, 20.0);
    case CMedianBaseLineParameter::LAGGED_DIFFERENCES_BY_DENSITY: {
      // One standard deviation from each lag. The wider it is, the more differences peaks have a
      // part in, and the sooner these are left out.
      double pointsPerMass = 0.0;
      m_calibrator->MassWidthToIndex(mass, 1.0, pointsPerMass);
      // With 50 points per mass unit the lags are 5, 10 and 25. With 2 points they would shrink to
      // nothing, and the lower limits make them 1, 2 and 5.
      const int shortLag = std::max(SaturatingCast<int>(0.1 * pointsPerMass), 1);
      const int middleLag = std::max(SaturatingCast<int>(0.2 * pointsPerMass), 2);
      const int longLag = SaturatingCast<int>(0.5 * pointsPerMass);
      return SigmaOfDifferences(residuals, shortLag, 20.0) +
             SigmaOfDifferences(residuals, middleLag, 10.0) +
             SigmaOfDifferences(residuals, longLag < 2 ? 5 : longLag, 5.0);
    }
    case CMedianBaseLineParameter::MEAN_DEVIATION:
      return kNoisePerMeanDeviation * meanDeviation;
    case CMedianBaseLineParameter::LIMITED_MEAN_DEVIATION:
      // A height of 0 or less sets no limit, as it would turn the noise into 0 or a negative
      // number.
      if (heightOfBaseLine > 0.0) meanDeviation = std::min(meanDeviation, heightOfBaseLine);
      return kNoisePerMeanDeviation * meanDeviation;
    // HISTOGRAM_NOISE ends up here, so segments off the floor have no noise in that mode.
    default:
      return 0.0;
  }
}

// Divides the masses between two indices, given in either order, into adjoining segments, and
// returns the status of the calibrator or an error of its own.
int CBaseLine::CutByWidth(int size, int startIndex, int endIndex, double width,
                          SegmentedRange& range) const {
  range.startMass = m_calibrator->IndexToMass(startIndex);
  range.endMass = m_calibrator->IndexToMass(endIndex);
  if (range.startMass > range.endMass) std::swap(range.startMass, range.endMass);
  const double wholeWidth = range.endMass - range.startMass;
  // The conversions above return masses and no status, so the error has to be asked for
  // afterwards.
  if (m_calibrator->GetCalibrationError() != CQTXError::QTX_OK) {
    return m_calibrator->GetCalibrationError();
  }
  if (!std::isfinite(wholeWidth)) return CQTXError::BASELINE_NUMERIC;

  const int points = std::abs(endIndex - startIndex) + 1;
  // Written as a negation so that NaN, like 0, a negative width or one as wide as the range, makes
  // a single segment.
  if (!(width > 0.0 && width < wholeWidth)) {
    width = wholeWidth;
  } else {
    double pointsInWidth = 0.0;
    if (m_calibrator->MassWidthToIndex(range.startMass + 0.5 * width, width, pointsInWidth) !=
        CQTXError::QTX_OK) {
      return m_calibrator->GetCalibrationError();
    }
    // A width of 2 that holds 8 points becomes 2 * 20 / 8 = 5. If it holds none, the width becomes
    // infinite and the loop below ends after one segment.
    if (pointsInWidth < kPointsPerSegment) width *= kPointsPerSegment / pointsInWidth;
    // Where the points are far apart at high masses, segments could outnumber them.
    width = std::max(width, wholeWidth / points);
  }

  int first = std::max(m_calibrator->MassToIndex(range.startMass), 0);
  if (first >= size) return CQTXError::FILTER_ARRAYSIZE;
  double start = range.startMass;
  // Runs at least once, so even a range of a single mass has the segment that SegmentedRange
  // relies on.
  do {
    double end = start + width;
    // A rest of less than half a width belongs to the last segment.
    if (!(range.endMass - end >= 0.5 * width)) end = range.endMass;
    const int last = std::clamp(m_calibrator->MassToIndex(end), 0, size - 1);
    // A segment narrower than the distance of the points can end before its first index. Putting
    // the two in order leaves it at least one point.
    range.segments.push_back({.first = std::min(first, last),
                              .last = std::max(first, last),
                              .mass = 0.5 * (start + end)});
    // Goes on behind the last point taken, but stays inside the spectrum: segments at its very end
    // may share the last point.
    first = std::min(last + 1, size - 1);
    start = end;
  } while (start < range.endMass && std::ssize(range.segments) < points);
  // Reports a failure of the index conversions within the loop.
  return m_calibrator->GetCalibrationError();
}

int CBaseLine::CalcBaseLineBySegmentWidth(const std::vector<double>& x,
                                          const std::vector<double>& y, CFunction& baseLine,
                                          CFunction& noise, int noiseMode, double segmentWidth,
                                          int startIndex, int endIndex, double& globalNoise,
                                          double medianLevel) const {
  if (m_calibrator == nullptr) return CQTXError::BASELINE_POINTER;
  const int size = static_cast<int>(y.size());
  // The indices may come in either order, but both have to be points of the spectrum.
  if (x.size() != y.size() || std::min(startIndex, endIndex) < 0 ||
      std::max(startIndex, endIndex) >= size) {
    return CQTXError::BASELINE_ARRAYSIZE;
  }
  if (!IsLevel(medianLevel)) return CQTXError::CENTRALSERVICES_MEDIANLEVEL;
  SegmentedRange range;
  int status = CutByWidth(size, startIndex, endIndex, segmentWidth, range);
  if (status != CQTXError::QTX_OK) return status;

  globalNoise = 0.0;
  // Taken from the whole spectrum, not just from the range, so a part of it is judged by the same
  // floor.
  const double floor = Smallest(y);
  std::optional<NoiseOverFloor> noiseOverFloor;
  std::vector<double> scratch;
  for (Segment& segment : range.segments) {
    segment.isOnFloor = segment.TakeFromFloor(y, floor, noiseOverFloor);
    if (!segment.isOnFloor) segment.level = Quantile(segment.Of(y), medianLevel, scratch);
  }
  CFunction firstBaseLine;
  status = range.MakeBaseLine(firstBaseLine);
  if (status == CQTXError::QTX_OK) status = baseLine.Get_Error();
  if (status != CQTXError::QTX_OK) return status;

  std::vector<double> residuals;
  for (Segment& segment : range.segments) {
    // Level and noise are final here already; a shift would move the level off the floor.
    if (segment.isOnFloor) continue;
    const std::span<const double> values = segment.Of(y);
    residuals.resize(values.size());
    // Fills the residuals with the first spline at the masses of the segment; the next step
    // replaces them in place by intensity minus spline.
    firstBaseLine(segment.Of(x), residuals);
    std::ranges::transform(values, residuals, residuals.begin(), std::minus());
    const double shift = Quantile(residuals, medianLevel, scratch);
    // If the quantile was 10 and the residuals have theirs at -0.5, the level becomes 9.5. The
    // noise below measures the height from this corrected level, so the order matters.
    segment.level += shift;
    segment.noise = NoiseOf(noiseMode, residuals, MeanAbsoluteDeviation(residuals, shift),
                            segment.level - Smallest(values), segment.mass);
  }
  const double meanNoise = range.MeanNoise();
  globalNoise = meanNoise > 0.0 ? meanNoise : OneCount(y);

  status = range.MakeBaseLine(baseLine);
  // In this mode the caller's noise function is left as it was passed in.
  if (status != CQTXError::QTX_OK || noiseMode == CMedianBaseLineParameter::HISTOGRAM_NOISE) {
    return status;
  }
  return range.MakeNoise(noise);
}

int CBaseLine::CalcBaseLine(const std::vector<double>& y, CFunction& baseLine, CFunction& noise,
                            int noiseMode, int count, int numberOfSegments, int startIndex,
                            int endIndex, double& globalNoise, double medianLevel) const {
  if (m_calibrator == nullptr) return CQTXError::BASELINE_POINTER;
  // The end index may equal the count, since the point at that index is not read.
  if (startIndex < 0 || endIndex < startIndex || count < endIndex || count <= startIndex ||
      std::ssize(y) < count) {
    return CQTXError::BASELINE_ARRAYSIZE;
  }
  if (!IsLevel(medianLevel)) return CQTXError::CENTRALSERVICES_MEDIANLEVEL;

  // Intensities behind the count must not take part in the search for the floor.
  const std::span<const double> spectrum = std::span(y).first(count);
  const double floor = Smallest(spectrum);
  std::optional<NoiseOverFloor> noiseOverFloor;
  // Equal indices still make one point, so neither the limits of the clamp nor the length below
  // can become 0.
  const int points = std::max(endIndex - startIndex, 1);
  const int segments = std::clamp(numberOfSegments, 1, points);
  const int length = points / segments;
  SegmentedRange range{
      m_calibrator->IndexToMass(startIndex), m_calibrator->IndexToMass(endIndex), {}};
  std::vector<double> residuals, scratch;
  for (int k = 0; k < segments; ++k) {
    const int first = startIndex + k * length;
    // The last segment takes the remainder of the division: 103 points in 10 segments make nine of
    // 10 points and one of 13.
    const int end = k + 1 == segments ? startIndex + points : first + length;
    Segment& segment = range.segments.emplace_back(
        Segment{first, end - 1, m_calibrator->IndexToMass(first + (end - first) / 2)});
    if (segment.TakeFromFloor(spectrum, floor, noiseOverFloor)) continue;
    const std::span<const double> values = segment.Of(y);
    segment.level = Quantile(values, medianLevel, scratch);
    residuals.assign(values.begin(), values.end());
    for (double& residual : residuals) residual -= segment.level;
    // With equal indices the one segment ends a point behind the range, and its end is brought
    // back to that of the range.
    const double endMass = std::min(m_calibrator->IndexToMass(end), range.endMass);
    segment.noise = NoiseOf(noiseMode, residuals, MeanAbsoluteDeviation(values, segment.level),
                            segment.level - Smallest(values),
                            0.5 * (m_calibrator->IndexToMass(first) + endMass));
  }
  // Can be 0, as nothing replaces it here, unlike in the calculation by width.
  globalNoise = range.MeanNoise();
  const int status = range.MakeBaseLine(baseLine);
  return status == CQTXError::QTX_OK ? range.MakeNoise(noise) : status;
}

}  // namespace ZELM::QTX
