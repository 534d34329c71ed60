#include "qtx/spectraseq/internal/LeftOutZeros.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace ZELM::QTX::internal {
namespace {

constexpr double kUnknown = std::numeric_limits<double>::infinity();

// Each stretch of the mass axis ends 5 % above its beginning. The first begins at 1 and takes what
// is below, the last takes what is above.
constexpr int kStretches = 400;
const double kLogOfRatio = std::log(1.05);
int StretchOf(double mass) {
  return mass > 1.0 ? std::min(std::log(mass) / kLogOfRatio, kStretches - 1.0) : 0.0;
}
double EndOf(int stretch) {
  return stretch + 1 < kStretches ? std::exp((stretch + 1) * kLogOfRatio) : kUnknown;
}

// Which points on the axis of a calibrator have these masses. Empty unless each of them has a point
// of its own, in ascending order.
std::vector<std::int64_t> PointsOnAxis(const CCalibrator& calibrator,
                                       std::span<const double> masses) {
  constexpr double kOnPoint = 0.25, kMostPoints = 1e9;
  if (calibrator.GetStrategyID() == CCalibrationConstants::NO_CALIBRATION) return {};
  std::vector<std::int64_t> points;
  points.reserve(masses.size());
  for (const double mass : masses) {
    const double index = calibrator.MassToDIndex(mass);
    if (!(std::abs(index) < kMostPoints)) return {};
    const std::int64_t point = std::llround(index);
    if (std::abs(index - static_cast<double>(point)) > kOnPoint) return {};
    if (!points.empty() && point <= points.back()) return {};
    points.push_back(point);
  }
  return points;
}

}  // namespace

WholeSpectrum FillAxis(const CCalibrator& calibrator, std::span<const double> masses,
                       std::span<const double> intensities) {
  constexpr double kMostPoints = 1e7;
  if (masses.empty() || masses.size() != intensities.size()) return {};
  const double last = calibrator.MassToDIndex(masses.back());
  if (!(last < kMostPoints) || std::llround(last) + 1 <= std::ssize(masses)) return {};
  const std::vector<std::int64_t> points = PointsOnAxis(calibrator, masses);
  if (points.empty() || points.front() < 0) return {};

  WholeSpectrum whole{{}, std::vector<double>(points.back() + 1)};
  for (std::size_t k = 0; k < points.size(); ++k) whole.intensities[points[k]] = intensities[k];
  const int error = calibrator.IndexToMass(0, static_cast<int>(points.back()), whole.masses);
  const bool isWhole =
      error == CQTXError::QTX_OK && whole.masses.size() == whole.intensities.size();
  return isWhole ? whole : WholeSpectrum();
}

void PointSpacing::Learn(std::span<const double> masses, const CCalibrator* calibrator) {
  constexpr double kMostSteps = 10.0;  // single ions are further apart
  if (masses.size() < 2) return;
  if (m_closest.empty()) m_closest.assign(kStretches, {kUnknown, kUnknown, kUnknown});
  int stretch = 0;
  double end = -kUnknown;
  for (std::size_t k = 1; k < masses.size(); ++k) {
    if (masses[k] >= end) end = EndOf(stretch = StretchOf(masses[k]));
    Closest& closest = m_closest[stretch];
    const double distance = masses[k] - masses[k - 1];
    if (!(distance > 0.0 && distance < std::min(closest.back(), kMostSteps * m_step))) continue;
    closest.back() = distance;
    std::ranges::sort(closest);
  }
  Spread();
  if (FindLeftOutZeros(masses).empty()) return;
  m_hasGaps = true;

  if (calibrator == nullptr) return;
  const CCalibrator axis = *calibrator;  // which remembers failed conversions
  if (PointsOnAxis(axis, masses).empty()) return;
  for (int i = StretchOf(masses.front()); i <= StretchOf(masses.back()); ++i) {
    const double index = axis.MassToDIndex(std::min(EndOf(i), masses.back()));
    const double distance = std::abs(axis.DIndexToMass(index) - axis.DIndexToMass(index - 1.0));
    if (distance > 0.0) m_closest[i].fill(distance);
  }
  Spread();
}

// The closest distances of a stretch show the spacing when they agree. Elsewhere it follows from
// the stretches around: with the mass, no analyser's spacing shrinks or grows faster than the
// square.
void PointSpacing::Spread() {
  constexpr double kSame = 1.25;
  const double growth = std::exp(2.0 * kLogOfRatio);
  m_shown.resize(kStretches);
  double bound = kUnknown;
  for (int i = 0; i < kStretches; ++i) {
    const Closest& closest = m_closest[i];
    const bool agree = closest.back() <= kSame * closest.front();
    m_shown[i] = bound = std::min(agree ? closest.back() : kUnknown, growth * bound);
  }
  for (int i = kStretches - 1; i > 0; --i) m_shown[i - 1] = std::min(m_shown[i - 1], m_shown[i]);
}

double PointSpacing::ShownAt(double mass) const {
  return m_shown.empty() ? kUnknown : m_shown[StretchOf(mass)];
}

double PointSpacing::At(double mass) const {
  const double shown = ShownAt(mass);
  return shown < kUnknown ? shown : m_step;
}

// Gaps are intervals in which two points or more could lie. Points that follow each other evenly
// are not single ions but another kind of scan, or a part of the axis with another spacing, unless
// they are very far apart.
std::vector<LeftOutZero> PointSpacing::FindLeftOutZeros(std::span<const double> masses) const {
  constexpr double kGap = 2.5, kGapInRow = 10.0;  // spacings
  constexpr std::size_t kRow = 5;                 // intervals
  const auto width = [&](std::size_t k) { return masses[k + 1] - masses[k]; };
  const auto areAlike = [&](std::size_t k, std::size_t next) {
    constexpr double kAlike = 1.1;
    return width(next) <= kAlike * width(k) && width(k) <= kAlike * width(next);
  };
  std::vector<LeftOutZero> zeros;
  const std::size_t intervals = masses.empty() ? 0 : masses.size() - 1;
  for (std::size_t k = 0, end; k < intervals; k = end) {
    for (end = k + 1; end < intervals && areAlike(end - 1, end);) ++end;
    const bool isRow = end - k >= std::clamp<std::size_t>(intervals, 2, kRow);
    const double spacing = At(masses[k]);
    if (!(width(k) > (isRow ? kGapInRow * ShownAt(masses[k]) : kGap * spacing))) continue;
    for (std::size_t i = k; i < end; ++i) {
      zeros.push_back({i + 1, masses[i] + spacing});
      zeros.push_back({i + 1, masses[i + 1] - spacing});
    }
  }
  return zeros;
}

}  // namespace ZELM::QTX::internal
