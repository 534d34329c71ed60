#include "qtx/filters/internal/baselines/HierarchBaseLineImp.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>

#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/filters/internal/baselines/BaseLineNoise.h"
#include "qtx/filters/internal/baselines/SegmentCount.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/numerics/internal/OneCount.h"
#include "qtx/numerics/internal/PeakAvoidingCurve.h"

namespace ZELM::QTX {

using namespace internal;

// The baseline is what is left of the spectrum when it is smoothed and halved until few points
// remain:
//
//   1. A curve goes along the points and passes beneath peaks (PeakAvoidingCurve.h). A second one
//      goes along the first in the same way.
//   2. Of the second curve every other point stays, as the mean of its surroundings.
//   3. That goes on with the points that stay. Straight lines join the last ones.
//
// Both ends of a series are mirrored, and the two points in the middle of an even number count as
// one, so that the first and the last point stay every time. The noise is found in the same way
// from the roughness of the spectrum.

namespace {

// Draws a smooth curve through a series of values, one step behind it. The series is mirrored at
// both ends. Steps of less than a thousandth of a count are none.
class Follower {
 public:
  explicit Follower(double oneCount) : m_smallest(Leap(0.0, 1e-3 * oneCount)) {}

  // Takes the next value and hands the point of the curve before it to the sink.
  template <class Sink>
  void Add(double value, const Sink& sink) {
    if (m_count == 1) {
      m_course = 0.5 * (value + m_last);
    } else if (m_count > 1) {
      Follow(value);
    }
    const bool hasPoint = m_count > 0;
    Skip(value);
    if (hasPoint) sink(m_course);
  }
  template <class Sink>
  void Finish(const Sink& sink) {
    Follow(m_before);
    sink(m_course);
  }
  // Takes the next value without a point of the curve.
  void Skip(double value) {
    m_leap = Leap(m_last, value);
    m_before = m_last;
    m_last = value;
    ++m_count;
  }

 private:
  void Follow(double next) {
    const double leap = Leap(m_last, next);
    const double value = m_leap <= m_smallest ? m_course
                         : m_leap > m_smallest && leap > m_smallest
                             ? GoOn(m_course, next, m_leap, leap)
                             : next;
    const bool isFar = std::abs(value) > kSteepRise * std::abs(m_course);
    m_course = isFar ? 0.5 * value : value;
  }

  double m_smallest;
  double m_before = 0.0, m_last = 0.0;
  double m_leap = 0.0;  // between the two
  double m_course = 0.0;
  std::size_t m_count = 0;
};

// The first of the two points in the middle of an even number of them, which count as one.
std::optional<std::size_t> MiddleOf(std::size_t size) {
  return size % 2 == 0 ? std::optional(size / 2 - 1) : std::nullopt;
}

// Leaves half of the values, at least five, on a smooth curve through them.
void Halve(std::vector<double>& values, double oneCount) {
  std::size_t count = 0;
  double before = 0.0, last = 0.0;
  // Every second point of the second curve stays, as the mean of its surroundings. The first curve
  // is ahead of it, so that the place is free.
  const auto smooth = [&](double next) {
    if (count == 1) before = next;
    if (count % 2 == 1) values[count / 2] = 0.25 * before + 0.5 * last + 0.25 * next;
    before = last;
    last = next;
    ++count;
  };
  Follower first(oneCount), second(oneCount);
  const auto follow = [&](double value) { second.Add(value, smooth); };
  const std::size_t size = values.size(), middle = MiddleOf(size).value_or(size);
  for (std::size_t i = 0; i < middle; ++i) first.Add(values[i], follow);
  if (middle < size) {
    first.Skip(values[middle]);
    first.Add(0.5 * (values[middle] + values[middle + 1]), follow);
    for (std::size_t i = middle + 2; i < size; ++i) first.Add(values[i], follow);
  }
  first.Finish(follow);
  second.Finish(smooth);
  smooth(before);
  values.resize((size + 1) / 2);
}

// The mass of a point that is left after the series was halved. The sizes are those of the series
// before every halving.
template <class MassAt>
double MassAfterHalving(std::span<const std::size_t> sizes, std::size_t i, const MassAt& massAt) {
  if (sizes.empty()) return massAt(i);
  const auto massBefore = [&](std::size_t place) {
    return MassAfterHalving(sizes.first(sizes.size() - 1), place, massAt);
  };
  // The point that is missing in the middle moves the masses from shortly before it on.
  const std::optional<std::size_t> middle = MiddleOf(sizes.back());
  const std::size_t place = middle && 2 * i + 4 > *middle ? 2 * i + 1 : 2 * i;
  const double mass = massBefore(place == 1 ? 0 : place);
  return middle && place == *middle + 1 ? 0.5 * (massBefore(*middle) + mass) : mass;
}

// Halves a series until it has about one point more than segments, and makes a line through the
// points that are left. One or two segments make two points.
template <class MassAt>
CFunction MakeCurve(std::vector<double>& values, int segments, double oneCount,
                    const MassAt& massAt, int& error) {
  const std::size_t mostNodes = std::max(segments, 2) + 1;
  const bool isShort = values.size() < static_cast<std::size_t>(std::max(segments, 0)) + 3;
  std::vector<std::size_t> sizes;
  while (!isShort && (values.size() - 1) / 2 * 2 + 1 > mostNodes) {
    sizes.push_back(values.size());
    Halve(values, oneCount);
  }
  std::vector<double> masses;
  for (std::size_t i = 0; i < values.size(); ++i) {
    masses.push_back(MassAfterHalving(sizes, i, massAt));
  }
  if (!isShort && segments < 3) {
    masses = {masses.front(), masses.back()};
    values = {(2.0 * values.front() + values[1]) / 3.0,
              (2.0 * values.back() + values[values.size() - 2]) / 3.0};
  }
  return CFunction(CFunction::FM_LINEAR, masses, values, error);
}

// How far every value lies from what three moving averages over three points leave of it, times a
// factor. The values are mirrored at both ends. Of two to five values it is the distance from what
// the averages take away.
void FindRoughness(std::span<const double> values, double factor, std::vector<double>& roughness) {
  constexpr std::ptrdiff_t kFewValues = 5;
  const std::ptrdiff_t last = std::ssize(values) - 1;
  const auto at = [&](std::ptrdiff_t i) { return values[last - std::abs(last - std::abs(i))]; };
  roughness.assign(values.begin(), values.end());
  if (last >= kFewValues) {
    for (std::ptrdiff_t i = 0; i <= last; ++i) {
      const auto bend = [&](std::ptrdiff_t k) {
        return (values[i] - at(i - k)) + (values[i] - at(i + k));
      };
      roughness[i] = factor * std::abs(6.0 * bend(1) + 3.0 * bend(2) + bend(3)) / 27.0;
    }
    return;
  }
  for (int pass = 0; pass < 3; ++pass) {
    const std::vector<double> s = roughness;
    for (std::ptrdiff_t i = 0; i <= last; ++i) {
      const double before = s[i == 0 ? 1 : i - 1], next = s[i == last ? last - 1 : i + 1];
      roughness[i] = (2.0 * s[i] - before - next) / 3.0;
    }
  }
  for (std::ptrdiff_t i = 0; i <= last; ++i) {
    roughness[i] = factor * std::abs(values[i] - roughness[i]);
  }
}

// Takes the baseline off the intensities of a range that starts at the point `first`. Gives the
// mean noise there.
double SubtractBaseLine(const CFunction& baseLine, const CFunction& noise,
                        const CCalibrator& calibrator, int first, std::span<double> range) {
  // Blocks stay in the cache.
  constexpr int kBlock = 4096;
  const int size = static_cast<int>(range.size());
  double sumOfNoise = 0.0;
  std::vector<double> masses, values;
  for (int start = 0; start < size; start += kBlock) {
    const int count = std::min(kBlock, size - start);
    calibrator.IndexToMass(first + start, first + start + count - 1, masses);
    baseLine(masses, values);
    for (int i = 0; i < count; ++i) range[start + i] -= values[i];
    noise(masses, values);
    for (const double value : values) sumOfNoise += std::abs(value);
  }
  return sumOfNoise / size;
}

}  // namespace

void CHierarchBaseLineImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = CheckSpectrum(x, y, 0);
  if (error != CQTXError::QTX_OK) return;
  if (y->empty()) {
    m_result.InvalidateResult();
    return;
  }
  SpectrumAxis axis(m_parameter, x, y->size());
  const int first = axis.First(), last = axis.Last();
  if (first >= std::ssize(*y)) {
    error = CQTXError::FILTER_INVALID_PARAMETER_VALUE;
    return;
  }
  m_result.InvalidateResult();
  const int segments = CountSegmentsByWidth(m_parameter, axis.Calibrator(), axis.StartMass(),
                                            axis.EndMass(), first, last)
                           .value_or(CountSegmentsByFlatness(m_parameter));
  const int size = last - first + 1;
  if (size < 2 || size <= segments) return;

  constexpr double kNoiseOfRoughness = 5.75;  // three standard deviations of normal noise
  const double noiseFactor = SettingOr(m_parameter, &CHierarchBaseLineParameter::Get_NoiseFactor,
                                       CHierarchBaseLineParameter::kDefaultNoiseFactor);
  const std::span<double> range(y->data() + first, size);
  const CCalibrator& calibrator = axis.Calibrator();
  const double oneCount = OneCount(range);
  const auto massAt = [&](std::size_t i) {
    return calibrator.IndexToMass(first + static_cast<int>(i));
  };
  m_series.assign(range.begin(), range.end());
  CFunction baseLine = MakeCurve(m_series, segments, oneCount, massAt, error);
  FindRoughness(range, kNoiseOfRoughness * noiseFactor, m_series);
  CFunction noise = MakeCurve(m_series, segments, oneCount, massAt, error);
  std::optional<NoiseCurve> noiseOverFloor = FindNoiseOverFloor(axis.Masses(), *y);

  const double meanNoise = SubtractBaseLine(baseLine, noise, calibrator, first, range);
  m_result.Set_BaseLineFunction(std::move(baseLine));
  m_result.Set_NoiseFunction(std::move(noise));
  m_result.Set_Noise(meanNoise);
  if (noiseOverFloor) {
    for (double& level : noiseOverFloor->levels) level *= noiseFactor;
    error = SetNoise(*noiseOverFloor, {}, m_result);
  }
}

}  // namespace ZELM::QTX
