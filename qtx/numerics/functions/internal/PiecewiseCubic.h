#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "qtx/foundation/internal/AscendingAxis.h"

namespace ZELM::QTX::internal {

// Curves that are a cubic polynomial between each two neighbouring nodes.

// A cubic in powers of the distance from the node at which its interval begins.
struct CubicPiece {
  double c0 = 0.0, c1 = 0.0, c2 = 0.0, c3 = 0.0;

  double Value(double distance) const {
    return c0 + distance * (c1 + distance * (c2 + distance * c3));
  }
  double Slope(double distance) const { return c1 + distance * (2.0 * c2 + distance * 3.0 * c3); }
};

// Where the last evaluation of a curve ended, with the piece found there. Evaluations at ascending
// positions share one cursor, which belongs to one curve.
struct CubicCursor {
  std::int64_t place = kNoPlace;
  std::int64_t pieceOf = kNoPlace;
  CubicPiece piece{};

  // Moves to the interval that contains x; makePiece(interval) is called only for a new one.
  template <class MakePiece>
  void MoveTo(std::span<const double> nodes, double x, MakePiece makePiece) {
    place = EnclosingInterval(nodes, x, place);
    if (place == pieceOf) return;
    piece = makePiece(place);
    pieceOf = place;
  }
};

// The cubic spline through the nodes (x, y) with the given second derivatives. Beyond the nodes the
// end pieces go on. There is at least one node.
struct SplineCurve {
  std::span<const double> x, y, secondDerivatives;

  double Value(double position, CubicCursor& cursor) const {
    cursor.MoveTo(x, position, [this](std::int64_t k) { return Piece(k); });
    return cursor.piece.Value(position - x[cursor.place]);
  }
  double Slope(double position, CubicCursor& cursor) const {
    cursor.MoveTo(x, position, [this](std::int64_t k) { return Piece(k); });
    return cursor.piece.Slope(position - x[cursor.place]);
  }

 private:
  CubicPiece Piece(std::int64_t k) const {
    if (x.size() == 1) return {.c0 = y[0]};
    const double width = x[k + 1] - x[k];
    const double left = secondDerivatives[k];
    const double right = secondDerivatives[k + 1];
    return {.c0 = y[k],
            .c1 = (y[k + 1] - y[k]) / width - width * (2.0 * left + right) / 6.0,
            .c2 = left / 2.0,
            .c3 = (right - left) / (6.0 * width)};
  }
};

// What CSpline::xy_spline calculates, in the memory of the caller: both outputs have a place for
// each of the nodes, of which there are two or more.
void SplineSecondDerivatives(std::span<const double> x, std::span<const double> y,
                             double firstSlope, double lastSlope,
                             std::span<double> secondDerivatives, std::span<double> scratch);

// Likewise what CAkima::CalcAkimaDerivatives calculates, for any number of nodes.
void AkimaSlopes(std::span<const double> x, std::span<const double> y, std::span<double> slopes);

// The cubic Hermite curve through the nodes (x, y) with the given slopes. Beyond three or more
// nodes it keeps the end values; two nodes give a straight line, one a constant, none 0.
struct HermiteCurve {
  // Whether the curve may leave the range of the two node values around a position.
  enum class Bound { kNone, kAbove, kBelow };

  struct Point {
    double value = 0.0;
    double slope = 0.0;
  };

  std::span<const double> x, y, slopes;
  Bound bound = Bound::kNone;

  Point At(double position, CubicCursor& cursor) const {
    if (x.size() < 2) return {x.empty() ? 0.0 : y[0], 0.0};
    if (x.size() > 2) {
      if (position < x.front()) return {y[0], 0.0};
      if (position > x.back()) return {y[x.size() - 1], 0.0};
    }
    cursor.MoveTo(x, position, [this](std::int64_t k) { return Piece(k); });
    const std::int64_t k = cursor.place;
    const double distance = position - x[k];
    const Point point{cursor.piece.Value(distance), cursor.piece.Slope(distance)};
    if (bound == Bound::kAbove) {
      const double highest = std::max(y[k], y[k + 1]);
      if (point.value > highest) return {highest, 0.0};
    } else if (bound == Bound::kBelow) {
      const double lowest = std::min(y[k], y[k + 1]);
      if (point.value < lowest) return {lowest, 0.0};
    }
    return point;
  }

 private:
  CubicPiece Piece(std::int64_t k) const {
    if (x.size() == 2) return {.c0 = y[0], .c1 = slopes[0]};
    const double width = x[k + 1] - x[k];
    const double chord = (y[k + 1] - y[k]) / width;
    return {.c0 = y[k],
            .c1 = slopes[k],
            .c2 = (3.0 * chord - 2.0 * slopes[k] - slopes[k + 1]) / width,
            .c3 = (slopes[k] + slopes[k + 1] - 2.0 * chord) / (width * width)};
  }
};

}  // namespace ZELM::QTX::internal
