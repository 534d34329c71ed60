#include "qtx/filters/internal/baselines/HierarchBaseLineImp.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <utility>

#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/filters/internal/baselines/SegmentCount.h"
#include "qtx/noise/internal/CutOffNoise.h"
#include "qtx/numerics/internal/OneCount.h"
#include "qtx/numerics/internal/PeakAvoidingCurve.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// A level of the spectrum and its roughness, which go through the same steps. As a vector of the
// compiler they do so at the same time.
using LevelAndRoughness [[gnu::vector_size(16)]] = double;

// Draws a smooth curve through a series of values, one step behind it. The series is mirrored at
// both ends. Steps of less than a thousandth of a count are none.
class Follower {
 public:
  using Value = LevelAndRoughness;

  explicit Follower(double oneCount) : m_smallest(Leap(0.0, 1e-3 * oneCount)) {}

  // Takes the next value and hands the point of the curve before it to the sink.
  template <class Sink>
  void Add(Value value, const Sink& sink) {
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
  void Skip(Value value) {
    m_leap = Leap(m_last, value);
    m_before = m_last;
    m_last = value;
    ++m_count;
  }

 private:
  void Follow(Value next) {
    const Value leap = Leap(m_last, next);
    const Value between = GoOn(m_course, next, m_leap, leap);
    const Value value = m_leap <= m_smallest                            ? m_course
                        : ((m_leap > m_smallest) & (leap > m_smallest)) ? between
                                                                        : next;
    const auto isFar = Magnitude(value) > kSteepRise * Magnitude(m_course);
    m_course = value;
    if ((isFar[0] | isFar[1]) != 0) m_course = isFar ? 0.5 * value : value;
  }

  static Value Magnitude(Value x) {
    using Bits [[gnu::vector_size(16)]] = std::int64_t;
    return std::bit_cast<Value>(std::bit_cast<Bits>(x) & std::numeric_limits<std::int64_t>::max());
  }

  double m_smallest;
  Value m_before{}, m_last{};
  Value m_leap{};  // between the two
  Value m_course{};
  std::size_t m_count = 0;
};

// The first of the two points in the middle of an even number of them, which count as one.
std::optional<std::size_t> MiddleOf(std::size_t size) {
  return size % 2 == 0 ? std::optional(size / 2 - 1) : std::nullopt;
}

// Half as many values as there are, at least five, on a smooth curve through them. They go to the
// front of `half`, which may be where the values come from.
template <class ValueAt>
void HalveValues(std::size_t size, const ValueAt& valueAt, double oneCount,
                 std::vector<LevelAndRoughness>& half) {
  using Value = LevelAndRoughness;
  std::size_t count = 0;
  Value before{}, last{};
  // Every second point of the second curve stays, as the mean of its surroundings.
  const auto smooth = [&](Value next) {
    if (count == 1) before = next;
    if (count % 2 == 1) half[count / 2] = 0.25 * before + 0.5 * last + 0.25 * next;
    before = last;
    last = next;
    ++count;
  };
  Follower first(oneCount), second(oneCount);
  const auto follow = [&](Value value) { second.Add(value, smooth); };
  const std::size_t middle = MiddleOf(size).value_or(size);
  for (std::size_t i = 0; i < middle; ++i) first.Add(valueAt(i), follow);
  if (middle < size) {
    first.Skip(valueAt(middle));
    first.Add(0.5 * (valueAt(middle) + valueAt(middle + 1)), follow);
    for (std::size_t i = middle + 2; i < size; ++i) first.Add(valueAt(i), follow);
  }
  first.Finish(follow);
  second.Finish(smooth);
  smooth(before);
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

struct Nodes {
  std::vector<double> masses, levels, roughness;

  void Add(double mass, LevelAndRoughness value) {
    masses.push_back(mass);
    levels.push_back(value[0]);
    roughness.push_back(value[1]);
  }
};

// Halves a series until it has about one point more than segments. One or two segments make two
// points.
template <class MassAt, class ValueAt>
Nodes ReduceToNodes(std::size_t size, int segments, const MassAt& massAt, const ValueAt& valueAt,
                    double oneCount) {
  const std::size_t mostNodes = std::max(segments, 2) + 1;
  const bool isShort = size < static_cast<std::size_t>(std::max(segments, 0)) + 3;
  std::vector<std::size_t> sizes;
  std::vector<LevelAndRoughness> values;
  while (!isShort && (size - 1) / 2 * 2 + 1 > mostNodes) {
    const std::size_t half = (size + 1) / 2;
    if (sizes.empty()) {
      values.resize(half);
      HalveValues(size, valueAt, oneCount, values);
    } else {
      HalveValues(
          size, [&](std::size_t i) { return values[i]; }, oneCount, values);
    }
    sizes.push_back(size);
    size = half;
  }

  const auto mass = [&](std::size_t i) { return MassAfterHalving(sizes, i, massAt); };
  const auto value = [&](std::size_t i) { return sizes.empty() ? valueAt(i) : values[i]; };
  Nodes nodes;
  if (isShort || segments >= 3) {
    for (std::size_t i = 0; i < size; ++i) nodes.Add(mass(i), value(i));
  } else {
    const std::size_t last = size - 1;
    nodes.Add(mass(0), (2.0 * value(0) + value(1)) / 3.0);
    nodes.Add(mass(last), (2.0 * value(last) + value(last - 1)) / 3.0);
  }
  return nodes;
}

// How far every value lies from what three moving averages over three points leave of it. The
// values are mirrored at both ends. Of two to five values it is the distance from what the averages
// take away.
class Roughness {
 public:
  Roughness(std::span<const double> values, double factor)
      : m_values(values), m_last(std::ssize(values) - 1), m_factor(factor) {
    constexpr std::ptrdiff_t kFewValues = 5;
    if (m_last < kFewValues) m_ofFew = OfFewValues(values);
  }

  double operator()(std::ptrdiff_t i) const {
    if (!m_ofFew.empty()) return m_factor * m_ofFew[i];
    const bool isInside = i >= 3 && i + 3 <= m_last;
    return isInside ? At(i, [](std::ptrdiff_t k) { return k; }) : At(i, [this](std::ptrdiff_t k) {
      return m_last - std::abs(m_last - std::abs(k));
    });
  }

 private:
  template <class Mirror>
  double At(std::ptrdiff_t i, const Mirror& mirror) const {
    const double value = m_values[i];
    const auto bend = [&](std::ptrdiff_t k) {
      return (value - m_values[mirror(i - k)]) + (value - m_values[mirror(i + k)]);
    };
    return m_factor * std::abs(6.0 * bend(1) + 3.0 * bend(2) + bend(3)) / 27.0;
  }

  static std::vector<double> OfFewValues(std::span<const double> values) {
    std::vector<double> rest(values.begin(), values.end());
    const std::size_t last = values.size() - 1;
    for (int pass = 0; pass < 3; ++pass) {
      const std::vector<double> s = rest;
      for (std::size_t i = 0; i <= last; ++i) {
        const double before = s[i == 0 ? 1 : i - 1], next = s[i == last ? last - 1 : i + 1];
        rest[i] = (2.0 * s[i] - before - next) / 3.0;
      }
    }
    for (std::size_t i = 0; i <= last; ++i) rest[i] = std::abs(values[i] - rest[i]);
    return rest;
  }

  std::span<const double> m_values;
  std::ptrdiff_t m_last;
  double m_factor;
  std::vector<double> m_ofFew;
};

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

  constexpr double kNoiseOfRoughness = 5.75;
  const double noiseFactor = SettingOr(m_parameter, &CHierarchBaseLineParameter::Get_NoiseFactor,
                                       CHierarchBaseLineParameter::kDefaultNoiseFactor);
  const double factor = kNoiseOfRoughness * noiseFactor;
  const std::span<double> range(y->data() + first, size);
  const CCalibrator& calibrator = axis.Calibrator();
  const Roughness roughness(range, factor);
  const Nodes nodes = ReduceToNodes(
      size, segments,
      [&](std::size_t i) { return calibrator.IndexToMass(first + static_cast<int>(i)); },
      [&](std::size_t i) {
        return LevelAndRoughness{range[i], roughness(i)};
      },
      OneCount(range));
  CFunction baseLine(CFunction::FM_LINEAR, nodes.masses, nodes.levels, error);
  CFunction noise(CFunction::FM_LINEAR, nodes.masses, nodes.roughness, error);
  // Where the noise was cut off, the floor between the peaks is smooth.
  if (IsCutOff(*y, std::ranges::min(*y))) {
    std::optional<NoiseCurve> cutOffNoise = FindCutOffNoise(axis.Masses(), *y);
    for (double& level : cutOffNoise->levels) level *= noiseFactor;
    error = cutOffNoise->MakeFunction(CFunction::FM_AKIMA, 0.0, noise);
  }

  const double meanNoise = SubtractBaseLine(baseLine, noise, calibrator, first, range);
  m_result.Set_BaseLineFunction(std::move(baseLine));
  m_result.Set_NoiseFunction(std::move(noise));
  m_result.Set_Noise(meanNoise);
}

}  // namespace ZELM::QTX
