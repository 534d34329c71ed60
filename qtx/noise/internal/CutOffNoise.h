#pragma once

#include <optional>
#include <span>
#include <vector>

#include "qtx/noise/internal/NoiseCurve.h"

namespace ZELM::QTX::internal {

// Many exported spectra have all intensities below some height replaced by one value, their floor.
// The noise of such a stretch cannot be seen any more, only what of it rises above that height.

// Whether a stretch is of that kind: more than ten points, and more than a fifth of all, lie on the
// floor of the spectrum.
bool IsCutOff(std::span<const double> values, double floor);

// Three standard deviations of the noise that was there. The scratch vector is working memory.
double NoiseOfCutOff(std::span<const double> values, double floor, std::vector<double>& scratch);

// The same along the masses x of a whole spectrum; nothing for one that was not cut off. Blank ends
// do not make it one.
std::optional<NoiseCurve> FindCutOffNoise(std::span<const double> x, std::span<const double> y);

}  // namespace ZELM::QTX::internal
