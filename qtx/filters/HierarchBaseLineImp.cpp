#include "qtx/filters/HierarchBaseLineImp.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>

#include "qtx/filters/SegmentCount.h"
#include "qtx/filters/SpectrumAxis.h"
#include "qtx/numerics/CentralService.h"

namespace ZELM::QTX {
namespace {

// Draws a smooth curve through a series of values, one step behind it. The series is mirrored at
// both ends. The curve keeps its course where the values jump away from it, and follows them where
// they return.
class Follower {
 public:
  // Takes the next value and hands the point of the curve before it to the sink.
  template <class Sink>
  void Add(double value, const Sink& sink) {
    if (m_count == 1) {
      m_course = 0.5 * (value + m_last);
      sink(m_course);
    } else if (m_count > 1) {
      Follow(value);
      sink(m_course);
    }
    Skip(value);
  }
  template <class Sink>
  void Finish(const Sink& sink) {
    Follow(m_before);
    sink(m_course);
  }
  // Takes the next value without a point of the curve.
  void Skip(double value) {
    m_before = m_last;
    m_last = value;
    ++m_count;
  }

 private:
  void Follow(double next) {
    constexpr double kSmallest = 1e-12;
    const double jumpBefore = FourthPower(m_before - m_last);
    const double jumpNext = FourthPower(next - m_last);
    double value = next;
    if (jumpBefore <= kSmallest) {
      value = m_course;
    } else if (jumpBefore > kSmallest && jumpNext > kSmallest) {
      const double keep = jumpNext / (jumpBefore + jumpNext);
      value = keep * m_course + (1.0 - keep) * next;
    }
    m_course = std::abs(value) > 10.0 * std::abs(m_course) ? 0.5 * value : value;
  }

  static double FourthPower(double x) { return (x * x) * (x * x); }

  double m_before = 0.0, m_last = 0.0;
  double m_course = 0.0;
  std::size_t m_count = 0;
};

// The first of the two points in the middle of an even number of them, which count as one.
std::optional<std::size_t> MiddleOf(std::size_t size) {
  return size % 2 == 0 ? std::optional(size / 2 - 1) : std::nullopt;
}

// Half as many values as there are, at least five, on a smooth curve through them. A function gives
// the value at each place.
struct HalveValues {
  template <class ValueAt>
  std::vector<double> operator()(std::size_t size, const ValueAt& valueAt) const {
    std::vector<double> half((size + 1) / 2);
    std::size_t count = 0;
    double before = 0.0, last = 0.0;
    // Every second point of the second curve stays, as the mean of its surroundings.
    const auto smooth = [&](double next) {
      if (count == 1) before = next;
      if (count % 2 == 1) half[count / 2] = 0.25 * before + 0.5 * last + 0.25 * next;
      before = last;
      last = next;
      ++count;
    };
    Follower first, second;
    const auto follow = [&](double value) { second.Add(value, smooth); };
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
    return half;
  }

  static double AtEnd(double end, double neighbour) { return (2.0 * end + neighbour) / 3.0; }
};

// The masses of the halved values.
struct HalveMasses {
  template <class MassAt>
  std::vector<double> operator()(std::size_t size, const MassAt& massAt) const {
    std::vector<double> half((size + 1) / 2);
    const std::optional<std::size_t> middle = MiddleOf(size);
    for (std::size_t i = 0; i < half.size(); ++i) {
      // The point that is missing in the middle moves the masses from shortly before it on.
      const std::size_t place = middle && 2 * i + 4 > *middle ? 2 * i + 1 : 2 * i;
      half[i] = massAt(place == 1 ? 0 : place);
      if (middle && place == *middle + 1) half[i] = 0.5 * (massAt(*middle) + half[i]);
    }
    return half;
  }

  static double AtEnd(double end, double /*neighbour*/) { return end; }
};

// Halves a series until it has about one point more than segments. One or two segments make two
// points.
template <class Halve, class At>
std::vector<double> ReduceToNodes(std::size_t size, int segments, const At& at) {
  const Halve halve;
  const std::size_t mostNodes = std::max(segments, 2) + 1;
  const auto isTooLong = [&](std::size_t count) { return (count - 1) / 2 * 2 + 1 > mostNodes; };
  const bool isShort = size < static_cast<std::size_t>(std::max(segments, 0)) + 3;
  std::vector<double> nodes;
  if (isShort || !isTooLong(size)) {
    for (std::size_t i = 0; i < size; ++i) nodes.push_back(at(i));
  } else {
    nodes = halve(size, at);
  }
  if (isShort) return nodes;
  while (isTooLong(nodes.size())) {
    nodes = halve(nodes.size(), [&](std::size_t i) { return nodes[i]; });
  }
  if (segments >= 3) return nodes;
  const std::size_t last = nodes.size() - 1;
  return {Halve::AtEnd(nodes[0], nodes[1]), Halve::AtEnd(nodes[last], nodes[last - 1])};
}

// How far every value lies from what three moving averages over three points leave of it. The
// values are mirrored at both ends.
class Roughness {
 public:
  // At least four values.
  Roughness(std::span<const double> values, double factor)
      : m_values(values), m_last(std::ssize(values) - 1), m_factor(factor) {}

  double operator()(std::ptrdiff_t i) const {
    const double value = m_values[i];
    const auto bend = [&](std::ptrdiff_t k) {
      return (value - m_values[std::abs(i - k)]) +
             (value - m_values[m_last - std::abs(m_last - i - k)]);
    };
    return m_factor * std::abs(6.0 * bend(1) + 3.0 * bend(2) + bend(3)) / 27.0;
  }

 private:
  std::span<const double> m_values;
  std::ptrdiff_t m_last;
  double m_factor;
};

// The roughness of two to five values: the distance from what the averages take away.
std::vector<double> ShortRoughness(std::span<const double> values, double factor) {
  std::vector<double> rest(values.begin(), values.end());
  const std::size_t last = values.size() - 1;
  for (int pass = 0; pass < 3; ++pass) {
    const std::vector<double> s = rest;
    for (std::size_t i = 0; i <= last; ++i) {
      const double before = s[i == 0 ? 1 : i - 1], next = s[i == last ? last - 1 : i + 1];
      rest[i] = (2.0 * s[i] - before - next) / 3.0;
    }
  }
  for (std::size_t i = 0; i <= last; ++i) rest[i] = factor * std::abs(values[i] - rest[i]);
  return rest;
}

}  // namespace

void CHierarchBaseLineImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = CheckSpectrum(x, y, 0);
  if (error != CQTXError::QTX_OK) return;
  if (y->empty()) {
    m_result.InvalidateResult();
    return;
  }
  const SpectrumAxis axis(m_parameter, x, y->size());
  const int first = axis.First(), last = axis.Last();
  if (first >= std::ssize(*y)) {
    error = CQTXError::FILTER_INVALID_PARAMETER_VALUE;
    return;
  }
  m_result.InvalidateResult();
  double flatness = 0.14;
  m_parameter.Get_Flatness(flatness);
  const int segments = CountSegmentsByWidth(m_parameter, axis.Calibrator(), axis.StartMass(),
                                            axis.EndMass(), first, last)
                           .value_or(CCentralService().ConvertFlatnessToNumSegs(flatness));
  const int size = last - first + 1;
  if (size < 2 || size <= segments) return;

  constexpr double kNoiseOfRoughness = 5.75;
  double noiseFactor = 1.0;
  m_parameter.Get_NoiseFactor(noiseFactor);
  const double factor = kNoiseOfRoughness * noiseFactor;
  const std::span<double> range(y->data() + first, size);
  const CCalibrator& calibrator = axis.Calibrator();
  const auto masses = ReduceToNodes<HalveMasses>(size, segments, [&](std::size_t i) {
    return calibrator.IndexToMass(first + static_cast<int>(i));
  });
  const auto levels =
      ReduceToNodes<HalveValues>(size, segments, [&](std::size_t i) { return range[i]; });
  std::vector<double> noiseLevels;
  if (size >= 6) {
    noiseLevels = ReduceToNodes<HalveValues>(size, segments, Roughness(range, factor));
  } else {
    const std::vector<double> roughness = ShortRoughness(range, factor);
    noiseLevels =
        ReduceToNodes<HalveValues>(size, segments, [&](std::size_t i) { return roughness[i]; });
  }
  CFunction baseLine(CFunction::FM_LINEAR, masses, levels, error);
  CFunction noise(CFunction::FM_LINEAR, masses, noiseLevels, error);

  // Blocks stay in the cache.
  constexpr int kBlock = 4096;
  double sumOfNoise = 0.0;
  std::vector<double> blockMasses, values;
  for (int start = 0; start < size; start += kBlock) {
    const int count = std::min(kBlock, size - start);
    calibrator.IndexToMass(first + start, first + start + count - 1, blockMasses);
    baseLine(blockMasses, values);
    for (int i = 0; i < count; ++i) range[start + i] -= values[i];
    noise(blockMasses, values);
    for (const double value : values) sumOfNoise += std::abs(value);
  }
  m_result.Set_BaseLineFunction(std::move(baseLine));
  m_result.Set_NoiseFunction(std::move(noise));
  m_result.Set_Noise(sumOfNoise / size);
}

}  // namespace ZELM::QTX
