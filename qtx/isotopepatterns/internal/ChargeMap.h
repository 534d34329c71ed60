#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// The isotope distance of the charge maps. Chains of peaks have their own.
constexpr double kMapIsotopeDistance = 1.0023;

// A value at a fractional index, by a straight line; the end values go on.
double ValueAtIndex(std::span<const double> values, double index);

// A point of a map that is higher than both its neighbours, and the parabola through the three.
struct MapMaximum {
  std::size_t index;
  double gridCharge;
  double value;   // of the map
  double vertex;  // the charge at the top of the parabola
  double height;  // of the parabola

  unsigned int Charge() const;
  // The vertex lies near a whole charge, or the grid point at most a third above one.
  bool IsNearWholeCharge() const;
};

// Values at ascending trial charges. Missing arrays make an empty map.
class ChargeMap {
 public:
  ChargeMap(const double* charges, const double* values, unsigned int count)
      : charges(charges, charges && values ? count : 0), values(values, this->charges.size()) {}

  std::size_t Size() const { return charges.size(); }
  unsigned int HighestCharge() const;
  // On an even grid; 0 outside of it.
  double At(double charge) const;

  bool IsMaximum(std::size_t i) const {
    return 0 < i && i + 1 < Size() && values[i] > values[i - 1] && values[i] > values[i + 1];
  }
  std::optional<MapMaximum> MaximumAt(std::size_t i) const;
  std::vector<MapMaximum> Maxima() const;

  const std::span<const double> charges;
  const std::span<const double> values;
};

// The maximum that is at least eight times as high as every other; null if there is none.
const MapMaximum* DominantMaximum(const std::vector<MapMaximum>& maxima);
// The lower median of the heights; 0 for a single maximum.
double MedianHeight(const std::vector<MapMaximum>& maxima);

// How far the best score is ahead of the second, from 0 to 1.
inline double Lead(double best, double second) {
  return best + second > 0.0 ? (best - second) / (best + second) : 0.0;
}

}  // namespace ZELM::QTX::internal
