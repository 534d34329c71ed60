/*
 * Stores a growing trace and keeps its slopes, smoothed values and residuals in step with it.
 * Append adds a point with zeros in the derived columns, and Filter then fills these segment by
 * segment. Restart has to come before a new trace, since points and filters carry state from call
 * to call.
 */
#include "qtx/chromatography/internal/finder/Chromatogram.h"

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX::internal {
namespace {

constexpr int kUsualWidth = 2;

// A slope needs one point on either side. A parabola through three points would smooth nothing.
int HalfWidthOf(ParabolaFilter::Output output, std::int64_t width) {
  const int narrowest = output == ParabolaFilter::Output::kSlope ? 1 : 2;
  // Limited before the cast, because a 64-bit width may not fit into an int. A width of 1 gives 1
  // for slopes but the usual 2 for values.
  const auto halfWidth = std::min<std::int64_t>(width, std::numeric_limits<int>::max());
  return width < narrowest ? kUsualWidth : static_cast<int>(halfWidth);
}

IncrementalParabolaFilter MakeFilter(ParabolaFilter::Output output, std::int64_t width) {
  return IncrementalParabolaFilter({output, HalfWidthOf(output, width)});
}

}  // namespace

Chromatogram::Chromatogram()
    : m_smoothingWidth(kUsualWidth),
      m_derivative(MakeFilter(ParabolaFilter::Output::kSlope, kUsualWidth)),
      m_smoothing(MakeFilter(ParabolaFilter::Output::kValue, kUsualWidth)) {}

void Chromatogram::Restart(std::int64_t width) {
  for (auto* values : {&times, &intensities, &slopes, &smoothed, &residuals}) values->clear();
  // With the same width the filters only forget their points; another width needs new ones.
  if (width == m_smoothingWidth) {
    m_derivative.Restart();
    m_smoothing.Restart();
    return;
  }
  m_smoothingWidth = width;
  m_derivative = MakeFilter(ParabolaFilter::Output::kSlope, width);
  m_smoothing = MakeFilter(ParabolaFilter::Output::kValue, width);
}

std::int64_t Chromatogram::WindowLength() const {
  // Follows the width really used for values: a width of 1 becomes 2, so the window has 5 points.
  return 2 * std::int64_t{HalfWidthOf(ParabolaFilter::Output::kValue, m_smoothingWidth)} + 1;
}

void Chromatogram::Append(double time, double intensity) {
  times.push_back(time);
  intensities.push_back(intensity);
  // Keeps all five vectors equally long, as the filters write into places that exist already.
  for (auto* values : {&slopes, &smoothed, &residuals}) values->push_back(0.0);
}

void Chromatogram::Filter(std::int64_t firstNew, bool smoothes) {
  int error = CQTXError::QTX_OK;  // the filters refuse nothing but vectors that don't fit
  for (std::size_t segment = SegmentOf(firstNew); segment <= LastSegment(); ++segment) {
    const auto [first, last] = Points(segment);
    m_derivative.FilterRange(&intensities, &slopes, first, last, error);
    // Without smoothing, the smoothed values and residuals of new points stay 0.
    if (!smoothes) continue;
    m_smoothing.FilterRange(&intensities, &smoothed, first, last, error);
    // A new point changes all points of a window that was not yet full.
    for (std::int64_t i = std::max(first, firstNew - WindowLength() + 1); i <= last; ++i) {
      // With a window of 5 points and firstNew 10, the residuals are renewed from point 6 on, or
      // from the start of the segment if that is later.
      residuals[i] = intensities[i] - smoothed[i];
    }
  }
}

}  // namespace ZELM::QTX::internal
