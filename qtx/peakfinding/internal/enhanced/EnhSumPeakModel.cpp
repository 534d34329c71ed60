/*
 * Turns the finder's settings into data points and derives from them what the window sums of a
 * Gaussian of height 1 amount to. The parameters are clamped first, and the constants rely on
 * that: a window has at least one point and the half width is above zero. The constants build on
 * Window, directly or through Pair, and their order matters, since later ones use ratios that were
 * set before.
 */
#include "qtx/peakfinding/internal/enhanced/EnhSumPeakModel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

tagEnhSumPeakFinderCoreParameter::tagEnhSumPeakFinderCoreParameter(
    const CEnhSumPeakFinderParameter& settings, std::optional<double> peakWidth,
    double pointsPerMass, double detectionLimit) {
  constexpr double kSpan = 127.0;  // of two sums and two peak widths
  constexpr double kNarrowest = 0.5, kWidest = (kSpan - 4.0) / 4.0;
  constexpr double kSummedPart = 0.8;
  constexpr int kLargestDistance = 100;
  if (peakWidth) {
    const double points = *peakWidth * pointsPerMass;
    // NaN fails the comparison too and so ends at the narrowest width.
    m_dPeakHWdth = points / 2.0 > kNarrowest ? std::min(points / 2.0, kWidest) : kNarrowest;
    m_nSWidth = std::max(RoundedIndex(kSummedPart * points), m_nSWidth);
  }
  settings.Get_SummationWidth(m_nSWidth);
  // clamp needs an upper bound no lower than 1. At the widest half width, 30.75, it is (127 - 123
  // - 1) / 2 = 1 in whole numbers.
  m_nSWidth = std::clamp(m_nSWidth, 1, static_cast<int>(kSpan - 4.0 * m_dPeakHWdth - 1.0) / 2);

  if (double distance; settings.Get_PeakDistance(distance)) {
    m_nPeakDistance = std::clamp(RoundedIndex(distance * pointsPerMass), 1, kLargestDistance);
  }
  if (double level; settings.Get_ArtifactLevel(level)) {
    m_dArtifactLevel = level < 1.0 ? std::max(level, 0.0) : 1.0;
  }
  settings.Get_DetectionLimit(detectionLimit);
  if (detectionLimit > 0.0) m_dDetLimit = detectionLimit;
}

double CEnhSumPeakModelConstants::Window(double start) const {
  const double alpha = -std::numbers::ln2 / (core.m_dPeakHWdth * core.m_dPeakHWdth);
  double sum = 0.0;
  for (int i = 0; i < core.m_nSWidth; ++i) sum += std::exp(alpha * (start + i) * (start + i));
  return sum;
}

double CEnhSumPeakModelConstants::Pair(double distance) const {
  return Window(distance - core.SecondaryCoreOffset()) + Window(distance - core.CoreOffset());
}

CEnhSumPeakModelConstants::CEnhSumPeakModelConstants(const tagEnhSumPeakFinderCoreParameter& core)
    : core(core) {
  const int width = core.m_nSWidth;
  const int start = -core.SecondaryCoreOffset(), next = core.CoreOffset();
  pair = Pair(0.0);
  // Gain multiplies this by fraction * (1 - fraction), which is 1/4 at half a point, hence the 4.
  halfShiftGain = 4.0 * (Pair(0.5) / pair - 1.0);
  for (int distance = 0; distance < core.SubtractionHalfWidth(); ++distance) {
    tail.push_back(Pair(distance));
  }

  // The logarithm of a sum is nearly a parabola: ln(Window(next + f) / behind) is
  // f logSlope + f (f - 1) logCurvature, exactly so for f = 0, 1/2 and 1.
  behind = Window(next);
  forwardRatio = Window(next + 1) / behind;
  backwardRatio = Window(next - 1) / behind;
  logSlope = std::log(forwardRatio);
  logCurvature = 2.0 * logSlope - 4.0 * std::log(Window(next + 0.5) / behind);

  const int early = start - core.m_nPeakDistance;
  edgeRatio = Window(start - width) / Window(start);
  coreRatio = Window(start) / behind;
  edgeRatioAtDistance = Window(early - width) / Window(early);
  coreRatioAtDistance = Window(early) / Window(early + width);
  const double rho = Window(start + 1) / Window(start) / forwardRatio;
  logRho = std::log(rho);
  // Written in window sums this is (edge - edgeRatioAtDistance * core) / (core -
  // coreRatioAtDistance * behind), from which a second peak at the peak distance cancels. Both
  // ratios are taken to change by the factor rho per point, so the limits below stand for half a
  // point one way and two points the other.
  const auto ratioAt = [&](double x) {
    return (edgeRatio * x - edgeRatioAtDistance) * coreRatio * x /
           (coreRatio * x - coreRatioAtDistance);
  };
  ratioLow = ratioAt(1.0 / std::sqrt(rho));
  ratioHigh = ratioAt(rho * rho);

  leftFlank = Pair(-1.0);
  rightFlank = Pair(1.0);
  // What two windows differ by at half the height of a peak that reaches the detection limit.
  const int halfWidth = RoundedIndex(core.m_dPeakHWdth);
  flankLimit = core.m_dDetLimit * (Window(1 - halfWidth) - Window(-halfWidth - width));
}

bool CEnhSumPeakModelConstants::IsUsable() const {
  // The outer windows of a very narrow peak can underflow to zero, which makes quotients and
  // logarithms infinite or NaN.
  return std::isfinite(logRho) && std::isfinite(logCurvature) && std::isfinite(backwardRatio);
}

}  // namespace ZELM::QTX
