#pragma once

#include <optional>
#include <span>

#include "qtx/noise/internal/NoiseCurve.h"

namespace ZELM::QTX::internal {

// Many spectra lie on their lowest value, the floor, wherever there is no signal: counted ions
// leave zeros between them, digitizers write the same code below their threshold, and exports
// replace what is low. Estimators that look for a scatter around the baseline see none there. What
// rises from the floor tells the noise.

// The floor of values of that kind: more than ten of them, and more than a fifth, lie on it.
std::optional<double> FindFloor(std::span<const double> values);

// The height above the floor that noise hardly exceeds in a part of such a spectrum, about three
// standard deviations; 0 when the values are blank or clean peaks. Nothing where the part holds a
// level of its own.
std::optional<double> NoiseOverFloor(std::span<const double> values, double floor);

// The same along the positions x of a spectrum, and the noise of a level where there is one.
// Nothing when the spectrum does not lie on its floor, or is a level wherever it is not blank.
std::optional<NoiseCurve> FindNoiseOverFloor(std::span<const double> x, std::span<const double> y);
// The mean of that, or 0 without any.
double MeanNoiseOverFloor(std::span<const double> y);

}  // namespace ZELM::QTX::internal
