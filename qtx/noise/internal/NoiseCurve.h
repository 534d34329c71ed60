#pragma once

#include <vector>

#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX::internal {

// The noise levels of consecutive segments of a spectrum, at the positions in their middle.
struct NoiseCurve {
  std::vector<double> positions;
  std::vector<double> levels;

  // Of the levels; 0 without any.
  double Average() const;

  // Puts the levels of the segments that failed on the line between the nearest others. They stay
  // when all failed.
  void BridgeFailures(const std::vector<bool>& failed);

  // Levels that differ by more than a factor of three from both neighbours become their mean. The
  // first level becomes the second, unless it is three times as high as one of the next three.
  void SmoothOutliers();
  // Levels below mass 200 that are less than a third of those that follow are raised to these.
  void RaiseLowMasses();
  // Keeps the levels in proportion to another curve: they become at most factor * other and at
  // least a quarter of that, but none is raised more than fourfold.
  void LimitRatio(const CFunction& other, double factor);
  // Lowers the levels left of the largest one so that they rise all the way.
  void RiseToMaximum();
  void FlattenToSmallest();
  // Raises the levels to that of chemical noise, given as (0, level, a, b): the full level on the
  // side of a, nothing on that of b, linear between. Anything else is no description and is
  // ignored.
  void RaiseToChemicalNoise(const std::vector<double>& chemicalNoise);

  // The noise as a function of the position, nowhere below the minimum. The answer is the status of
  // its construction.
  int MakeFunction(CFunction::E_FunctionMode mode, double minimalNoise, CFunction& function) const;
};

}  // namespace ZELM::QTX::internal
