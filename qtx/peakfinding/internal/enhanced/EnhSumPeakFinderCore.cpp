#include "qtx/peakfinding/internal/enhanced/EnhSumPeakFinderCore.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/Numbers.h"

// Sums over a few points of a Gaussian follow a Gaussian themselves. So the ratio of two sums side
// by side tells how far away the top is: it changes by the same factor with each point. The scan
// uses this while the sums rise:
//
//   1. A flank begins where a sum exceeds the one before it by the threshold.
//   2. Three sums side by side tell whether the top is at hand, and how high it is, even if a
//      neighbour at the peak distance has its share in them. Where they never do, the peak lies
//      where the difference of the sums turns.
//   3. The peak is taken off the sums around it, so that a neighbour on its far side comes out as a
//      flank of its own.

namespace ZELM::QTX {

int CEnhSumPeakFinderCore::Margin(const tagEnhSumPeakFinderCoreParameter& core) {
  return std::max(core.SubtractionHalfWidth(), core.CoreOffset() + 1) + core.m_nSWidth + 1;
}

// The scan starts so far before the range that its first window holds nothing.
CEnhSumPeakFinderCore::CEnhSumPeakFinderCore(std::span<const double> intensities,
                                             const CEnhSumPeakModelConstants& model,
                                             double threshold)
    : m_y(intensities),
      m_model(model),
      m_core(model.core),
      m_threshold(threshold),
      m_lead(Margin(m_core) - m_core.m_nSWidth - 1),
      m_lastPlace(static_cast<int>(intensities.size()) - 1 - Margin(m_core)),
      m_place(-m_lead - m_core.m_nSWidth) {}

void CEnhSumPeakFinderCore::Step() {
  const auto intensityAt = [&](int i) { return i >= 0 && std::isfinite(m_y[i]) ? m_y[i] : 0.0; };
  const int leaving = m_place++ + m_lead;
  m_runningSum += intensityAt(leaving + m_core.m_nSWidth) - intensityAt(leaving);
  Sum(leaving + 1) = m_runningSum;
}

std::vector<CEnhSumPeakFinderCore::Peak> CEnhSumPeakFinderCore::Scan() {
  std::vector<Peak> peaks;
  while (m_place < m_lastPlace) {
    Step();
    if (m_place < 1 || !(Slope() > m_threshold)) continue;
    const std::optional<Candidate> peak = ClimbFlank();
    if (!peak || !AcceptPeak(*peak)) continue;
    peaks.push_back({peak->index - peak->fraction, peak->amplitude / m_model.pair});
    SubtractPeakModel(*peak);
  }
  return peaks;
}

// Nothing when the range ends on the flank.
std::optional<CEnhSumPeakFinderCore::Candidate> CEnhSumPeakFinderCore::ClimbFlank() {
  while (m_place < m_lastPlace) {
    const double before = Slope();
    Step();
    if (const double slope = Slope(); slope <= 0.0) {
      const double fraction = slope < before ? slope / (slope - before) : 0.0;
      return Candidate{m_place - 1, fraction, Pair(m_place - 1) / m_model.Gain(fraction)};
    }
    if (const std::optional<Candidate> fitted = FitFlank()) return fitted;
  }
  return std::nullopt;
}

// Three windows side by side are taken for the sum of two peaks: one from two points before the
// place to half a point behind it, and one at the peak distance behind the place. Eliminating the
// second leaves a quadratic equation for the factor by which the position of the first has changed
// its ratios.
std::optional<CEnhSumPeakFinderCore::Candidate> CEnhSumPeakFinderCore::FitFlank() {
  const CEnhSumPeakModelConstants& m = m_model;
  const int start = m_place - m_core.SecondaryCoreOffset();
  const double edge = Sum(start - m_core.m_nSWidth), core = Sum(start);
  const double behind = Sum(start + m_core.m_nSWidth);
  const double ownCore = core - m.coreRatioAtDistance * behind;
  const double ownEdge = edge - m.edgeRatioAtDistance * core;
  if (!(edge > m_threshold && ownCore > m_threshold && behind > m_threshold)) return std::nullopt;
  if (const double ratio = ownEdge / ownCore; !(m.ratioLow < ratio && ratio < m.ratioHigh)) {
    return std::nullopt;
  }

  const double a = -m.edgeRatio * m.coreRatio * ownCore;
  const double b = m.coreRatio * (edge - m.coreRatioAtDistance * m.edgeRatioAtDistance * behind);
  const double c = -m.coreRatioAtDistance * ownEdge;
  const double discriminant = b * b - 4.0 * a * c;
  if (!(discriminant > 0.0)) return std::nullopt;
  const double factor = (-b - std::sqrt(discriminant)) / (2.0 * a);
  const double ownBehind = ownCore / (m.coreRatio * factor - m.coreRatioAtDistance);
  if (!(ownBehind > 0.0 && factor > 0.0)) return std::nullopt;

  const double fraction = std::log(factor) / m.logRho;
  const double onTheSpot = std::exp(fraction * ((1.0 - fraction) * m.logCurvature - m.logSlope));
  return Candidate{m_place, fraction, onTheSpot * ownBehind * m.pair / m.behind};
}

// On the tail of the last peak a new one has to be high enough not to be a leftover of it.
bool CEnhSumPeakFinderCore::AcceptPeak(const Candidate& peak) {
  if (m_lastPeak) {
    const int distance = internal::RoundedIndex(peak.index - peak.fraction -
                                                (m_lastPeak->index - m_lastPeak->fraction));
    if (distance < 0) return false;
    if (distance < std::ssize(m_model.tail)) {
      const double least = m_core.m_dArtifactLevel * m_lastPeak->amplitude * m_model.tail[distance];
      if (!(peak.amplitude >= least && peak.amplitude > 0.0)) return false;
    }
  }
  m_lastPeak = peak;
  return true;
}

void CEnhSumPeakFinderCore::SubtractPeakModel(const Candidate& peak) {
  const CEnhSumPeakModelConstants& m = m_model;
  const int first = peak.index + m_core.CoreOffset();
  if (Sum(first + 1) <= 0.0 || Sum(first - 1) <= 0.0) return;

  // No more is taken away than either flank has.
  const double f = peak.fraction;
  double pair = peak.amplitude * m.Gain(f);
  for (const auto& [side, flank] : {std::pair{-1, m.leftFlank}, {+1, m.rightFlank}}) {
    const double found = Pair(peak.index + side);
    if (pair * flank / m.pair - found > m.flankLimit) pair = found * m.pair / flank;
  }
  const double firstSum = pair * m.behind / m.pair / m.Gain(f) *
                          std::exp(f * m.logSlope + f * (f - 1.0) * m.logCurvature);
  Sum(first) -= firstSum;

  // The sums are continued as a Gaussian, whose ratios change by a constant factor.
  const auto subtractOnward = [&](int direction, int count, double ratio) {
    ratio *= std::exp(2.0 * direction * m.logCurvature * f);
    double modelled = firstSum;
    for (int i = 1; i <= count; ++i) {
      modelled *= ratio;
      ratio *= m.forwardRatio * m.backwardRatio;
      double& sum = Sum(first + direction * i);
      sum = modelled <= sum ? sum - modelled : 0.0;
    }
  };
  subtractOnward(+1, m_core.SubtractionHalfWidth() - m_core.CoreOffset(), m.forwardRatio);
  subtractOnward(-1, 2 * m_core.m_nSWidth + m_core.CoreOffset(), m.backwardRatio);
}

}  // namespace ZELM::QTX
