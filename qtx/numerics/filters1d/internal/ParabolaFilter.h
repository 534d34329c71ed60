#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "qtx/numerics/filters1d/internal/Convolution.h"

namespace ZELM::QTX::internal {

// The filter of Savitzky and Golay of degree two: every point becomes the value, or the slope per
// point, that the least-squares parabola through the 2m+1 points around it has there. The m points
// at either end take theirs from the parabola through the first or last 2m+1 points. A signal that
// is shorter has a narrower window.
class ParabolaFilter {
 public:
  enum class Output { kValue, kSlope };

  ParabolaFilter(Output output, int halfWidth) : m_output(output), m_halfWidth(halfWidth) {}

  int HalfWidth() const { return m_halfWidth; }

  // Filters the whole signal in place.
  void Apply(std::span<double> signal) { Apply(signal, signal, 0, 0, std::ssize(signal) - 1); }

  // Filters the points from first on of a segment that begins at start and ends at last. The
  // parabolas may reach into the signal around the segment.
  void Apply(std::span<const double> signal, std::span<double> out, std::int64_t start,
             std::int64_t first, std::int64_t last);

 private:
  struct Parabola {
    double value, slope, curvature;  // at the centre; the curvature is half the second derivative
  };
  Parabola Fit(std::span<const double> signal, std::int64_t centre, std::int64_t halfWidth) const;
  double Evaluate(const Parabola& parabola, double offset) const;
  Convolution& InnerPoints();

  Output m_output;
  int m_halfWidth;
  std::optional<Convolution> m_inner;
};

// Filters a trace that arrives piece by piece, segment after segment. The last points of a piece
// change when the next piece continues its segment.
class IncrementalParabolaFilter {
 public:
  explicit IncrementalParabolaFilter(ParabolaFilter filter) : m_filter(std::move(filter)) {}

  // Filters the segment that begins at start up to the index end. Leaves the error alone unless the
  // vectors are missing, unequal or too short.
  void FilterRange(const std::vector<double>* in, std::vector<double>* out, unsigned int start,
                   unsigned int end, int& error);

  // Starts a new trace.
  void Restart() {
    m_lastEnd.reset();
    m_lastValidIndex = -1;
  }

  // The last index that no further piece will change, or -1.
  int LastValidIndex() const { return m_lastValidIndex; }

 private:
  ParabolaFilter m_filter;
  std::optional<std::int64_t> m_lastEnd;
  int m_lastValidIndex = -1;
};

}  // namespace ZELM::QTX::internal
