/*
 * Fills the settings of a finder from its host: a smoothing width, slope threshold, minimal noise
 * or noise function that the host does not give leaves the default or the empty optional.
 */
#include "qtx/chromatography/internal/finder/FinderRules.h"

#include <utility>

namespace ZELM::QTX::internal {

FinderSettings::FinderSettings(const FinderRules& ofStrategy,
                               const CChromPeakFinderParameter& ofHost)
    : rules(ofStrategy), parameter(ofHost), isGiven(true) {
  if (unsigned int width; parameter.Get_SmoothingWidth(width)) smoothingWidth = width;
  // Follows from the width just read: 0 or 1 gives 1 point, 2 gives 2, 5 gives 4.
  runLength = smoothingWidth < 2 ? 1 : (smoothingWidth + 3) / 2;
  parameter.Get_ThreshSN(threshSN);
  parameter.Get_SkimRatio(skimRatio);
  if (double slope; parameter.Get_SlopeThreshold(slope)) slopeThreshold = slope;
  if (double least; parameter.Get_MinimalNoise(least)) minimalNoise = least;
  if (CFunction function; parameter.Get_Noise(function)) noise = std::move(function);
}

}  // namespace ZELM::QTX::internal
