#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "qtx/noise/internal/NoiseCurve.h"

namespace ZELM::QTX::internal {

// Points of a spectrum by ascending position, each with the value that it brings to the estimate of
// the noise.
struct NoiseSample {
  std::vector<double> positions;
  std::vector<double> values;

  void Reserve(std::size_t size) {
    positions.reserve(size);
    values.reserve(size);
  }
  void Add(double position, double value) {
    positions.push_back(position);
    values.push_back(value);
  }
  // Whether there are too few points for an estimate.
  bool IsTooSmall() const {
    constexpr std::size_t kFewestPoints = 30;
    return values.size() < kFewestPoints;
  }
};

// Where an instrument counts ions, the height of one: the smallest difference between neighbours
// that are not equal, as long as it recurs. Next to nothing or 0 elsewhere.
double HeightOfOneIon(std::span<const double> intensities);

// The part of a spectrum whose noise is estimated: the points between two positions. An end that is
// not finite becomes that of the spectrum.
struct NoiseRegion {
  std::span<const double> x;  // ascending
  std::span<const double> y;
  double start, end;

  NoiseRegion(std::span<const double> positions, std::span<const double> intensities,
              double startPosition, double endPosition);

  struct IndexRange {
    std::size_t first, end;
  };
  IndexRange Inside() const;          // start < x < end
  IndexRange InsideOrAtEnds() const;  // start <= x <= end

  // The smallest difference between the intensities of neighbours inside: the step in which the
  // instrument counts. 0 without any.
  enum class EqualNeighbours { kCount, kIgnore };
  double IntensityStep(EqualNeighbours equalNeighbours) const;

  // All points inside.
  NoiseSample AllPoints() const;
  // What is left to say with too few points: one level in the middle of the spectrum.
  NoiseCurve SingleLevel(double intensityStep, double minimalNoise) const;
};

// Consecutive points of a sample or a spectrum, and the position that their noise belongs to.
struct NoiseSegment {
  std::size_t first, end;
  double position;
};

// One segment per pointsPerSegment points, but not more than maxSegments. With less than four of
// them it is countOfFew, whatever the limit.
std::size_t CountSegments(std::size_t points, std::size_t pointsPerSegment, std::size_t countOfFew,
                          unsigned int maxSegments);

// Cuts points into segments of equal size. They cover the range from start to end, and meet halfway
// between the first two points of each.
std::vector<NoiseSegment> CutIntoSegments(std::span<const double> positions, std::size_t count,
                                          double start, double end);

}  // namespace ZELM::QTX::internal
