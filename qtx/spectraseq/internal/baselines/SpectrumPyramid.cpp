#include "qtx/spectraseq/internal/baselines/SpectrumPyramid.h"

#include <cmath>
#include <limits>

#include "qtx/foundation/internal/Vectorized.h"
#include "qtx/numerics/internal/PeakAvoidingCurve.h"

// How the background of a run is found at one point of the mass axis, as its spectra arrive:
//
// 1. A curve follows the series of intensities and passes beneath its peaks, as PeakAvoidingCurve.h
//    tells. A second curve follows the first one in the same way.
// 2. The result is smoothed with the weights 1/4, 1/2, 1/4, and every second value goes on to the
//    next level, where peaks are half as long. After a few levels no compound is left.
//
// Both ends of a series are mirrored. To keep the first and the last time, a level needs an odd
// number of values; in an even one the two in the middle are taken together.

namespace ZELM::QTX::internal {
namespace {

using Spectrum = std::vector<double>;

bool IsFinite(double value) { return std::abs(value) <= std::numeric_limits<double>::max(); }

// A blend starts at the mean of the first two values, or at the one that is a number.
double StartOfBlend(double a, double b) {
  return !IsFinite(a) ? b : !IsFinite(b) ? a : (a + b) / 2.0;
}

// What is not finite never stays in the recursion.
QTX_VECTORIZED void ContinueBlend(const double* before, const double* centre, const double* after,
                                  const double* previous, double* __restrict out,
                                  std::size_t size) noexcept {
  for (std::size_t k = 0; k < size; ++k) {
    const double next = after[k], last = previous[k];
    const double leapBefore = Leap(before[k], centre[k]), leapAfter = Leap(centre[k], next);
    const double blend = leapBefore + leapAfter == 0.0 ? (next + last) / 2.0
                                                       : GoOn(last, next, leapBefore, leapAfter);
    const double damped = kSteepRise * last < blend ? blend / 2.0 : blend;
    const double fallback = IsFinite(last) ? last : next;
    out[k] = IsFinite(damped) ? damped : fallback;
  }
}

template <class Series>
void Blend(const Spectrum& before, const Spectrum& centre, const Spectrum& after, Series& outputs) {
  Spectrum& out = outputs.Next();
  out.resize(centre.size());
  if (outputs.count == 1) {
    std::ranges::transform(before, centre, out.begin(), StartOfBlend);
  } else {
    ContinueBlend(before.data(), centre.data(), after.data(), outputs[1].data(), out.data(),
                  out.size());
  }
}

}  // namespace

SpectrumPyramid::SpectrumPyramid(unsigned int count, unsigned int mostNodes) {
  const auto odd = [](unsigned int size) { return size % 2 == 1 ? size : size - 1; };
  for (; odd(count) > mostNodes; count = (count + 1) / 2) m_levels.push_back({count});
}

void SpectrumPyramid::Receive(std::size_t depth, double time, Spectrum& spectrum) {
  if (depth == m_levels.size()) return m_nodes.push_back({time, spectrum});
  Level& level = m_levels[depth];
  LastThree& inputs = level.inputs;
  const unsigned int index = inputs.count;

  // Halving keeps both ends of an odd series alone. In an even one the two in the middle count as
  // one.
  const bool isEven = level.size % 2 == 0;
  if (isEven && index == level.size / 2) {
    for (std::size_t k = 0; k < spectrum.size(); ++k)
      spectrum[k] = (spectrum[k] + inputs[2][k]) / 2.0;
    time = (time + level.times[3]) / 2.0;
  }
  inputs.Next().swap(spectrum);
  if (index == 0) return level.times.fill(time);
  if (index == 1) return BlendOnce(depth, inputs[2], inputs[1], inputs[2]);
  level.times = {level.times[1], level.times[2], level.times[3], time};
  if (isEven && index + 1 == level.size / 2) return;
  BlendOnce(depth, inputs[0], inputs[1], inputs[2]);
  if (index + 1 == level.size) Finish(depth);
}

// Each stage mirrors its series at the start.
void SpectrumPyramid::BlendOnce(std::size_t depth, const Spectrum& before, const Spectrum& centre,
                                const Spectrum& after) {
  LastThree& once = m_levels[depth].once;
  Blend(before, centre, after, once);
  if (once.count >= 2) BlendTwice(depth, once[once.count == 2 ? 2 : 0], once[1], once[2]);
}

void SpectrumPyramid::BlendTwice(std::size_t depth, const Spectrum& before, const Spectrum& centre,
                                 const Spectrum& after) {
  LastThree& twice = m_levels[depth].twice;
  Blend(before, centre, after, twice);
  if (twice.count % 2 == 0) Emit(depth, twice[twice.count == 2 ? 2 : 0], twice[1], twice[2]);
}

void SpectrumPyramid::Emit(std::size_t depth, const Spectrum& before, const Spectrum& centre,
                           const Spectrum& after) {
  Spectrum& out = m_levels[depth].output;
  out.resize(centre.size());
  for (std::size_t k = 0; k < out.size(); ++k)
    out[k] = (before[k] + after[k]) / 4.0 + centre[k] / 2.0;
  Receive(depth + 1, m_levels[depth].times[0], out);
}

// The inputs go on with the one before the last but one; the later stages are mirrored.
void SpectrumPyramid::Finish(std::size_t depth) {
  Level& level = m_levels[depth];
  level.times[0] = level.times[1];
  BlendOnce(depth, level.inputs[1], level.inputs[2], level.inputs[0]);
  level.times[0] = level.times[3];
  BlendTwice(depth, level.once[1], level.once[2], level.once[1]);
  Emit(depth, level.twice[1], level.twice[2], level.twice[1]);
}

}  // namespace ZELM::QTX::internal
