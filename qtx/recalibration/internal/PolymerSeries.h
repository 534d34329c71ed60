#pragma once

#include <cmath>

namespace ZELM::QTX::internal {

// The masses of the ions of a polymer: an end group and a whole number of repeat units.
struct PolymerSeries {
  double endGroup;
  double repeatUnit;

  double Member(double units) const { return endGroup + repeatUnit * units; }
  // The number of repeat units of the member nearest to a mass.
  double Units(double mass) const { return std::trunc((mass - endGroup) / repeatUnit + 0.5); }
  double NearestMember(double mass) const { return Member(Units(mass)); }
};

// The sodium adducts of polypropylene and polyethylene glycol.
inline constexpr PolymerSeries kPolypropyleneGlycol = {40.999786, 58.04186481};
inline constexpr PolymerSeries kPolyethyleneGlycol = {40.999786, 44.02621475};

}  // namespace ZELM::QTX::internal
