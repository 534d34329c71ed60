#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

namespace ZELM::QTX::internal {

// The masses of the ions of a polymer: an end group and a whole number of repeat units.
struct PolymerSeries {
  double endGroup;
  double repeatUnit;

  double Member(double units) const { return endGroup + repeatUnit * units; }
  // The number of repeat units of the member nearest to a mass.
  double Units(double mass) const { return std::trunc((mass - endGroup) / repeatUnit + 0.5); }
  double NearestMember(double mass) const { return Member(Units(mass)); }

  // The members from low to high, both included. None is lighter than the end group.
  std::vector<double> Members(double low, double high) const {
    constexpr double kHeaviestPolymer = 1e6;
    std::vector<double> members;
    for (double units = 0.0; Member(units) <= std::min(high, kHeaviestPolymer); ++units) {
      if (Member(units) >= low) members.push_back(Member(units));
    }
    return members;
  }
};

// The sodium adducts of polypropylene and polyethylene glycol.
inline constexpr PolymerSeries kPolypropyleneGlycol = {40.999786, 58.04186481};
inline constexpr PolymerSeries kPolyethyleneGlycol = {40.999786, 44.02621475};

}  // namespace ZELM::QTX::internal
