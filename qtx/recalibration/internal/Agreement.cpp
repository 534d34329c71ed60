#include "qtx/recalibration/internal/Agreement.h"

#include <cmath>

// A reference mass that is not in the spectrum takes a neighbour, whose error may be anything
// within the window. The other errors follow from what happened to the instrument since it was
// calibrated: its raw values r were shifted and stretched, which changes the masses, relative to
// themselves, by a + b / r. This holds for flight times, frequencies and scans alike.
//
// So a line is laid through every two errors, and then a constant through every one. The one that
// comes near most others decides. The lines come first, since a line that does as well as a
// constant has one pair more on its side. Pairs that lie several times further off than they
// scatter are strays.
namespace ZELM::QTX::internal {

std::vector<bool> FindAgreeingPairs(const std::vector<double>& raw,
                                    const std::vector<double>& measured,
                                    const std::vector<double>& references, double accuracy) {
  constexpr std::size_t kMostAnchors = 12;  // of lines, when there are many pairs
  constexpr double kFar = 4.0;              // relative to the accuracy
  const std::size_t count = measured.size();
  const std::size_t step = (count + kMostAnchors - 1) / kMostAnchors;
  std::vector<double> x(count), errors(count);
  for (std::size_t k = 0; k < count; ++k) {
    if (!raw.empty() && std::isfinite(1.0 / raw[k])) x[k] = 1.0 / raw[k];
    errors[k] = (measured[k] / references[k] - 1.0) * 1e6;
  }
  std::vector<bool> agree(count, true);
  std::size_t mostOthers = 0;

  const auto tryLine = [&](std::size_t i, double slope, std::size_t ownPairs) {
    const auto isWithin = [&](double distance, std::size_t k) {
      return std::abs(errors[k] - errors[i] - slope * (x[k] - x[i])) < distance;
    };
    std::size_t near = 0;
    for (std::size_t k = 0; k < count; ++k) near += isWithin(accuracy, k);
    if (near <= ownPairs + mostOthers) return;
    mostOthers = near - ownPairs;
    for (std::size_t k = 0; k < count; ++k) agree[k] = isWithin(kFar * accuracy, k);
  };
  for (std::size_t i = 0; i < count; i += step) {
    for (std::size_t j = i + step; j < count; j += step) {
      const double slope = (errors[j] - errors[i]) / (x[j] - x[i]);
      if (std::isfinite(slope)) tryLine(i, slope, 2);
    }
  }
  for (std::size_t i = 0; i < count; i += step) tryLine(i, 0.0, 1);
  return agree;
}

}  // namespace ZELM::QTX::internal
