#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX::internal {

// The singly charged ions of natural organic matter, from m/z 320 to 550: a crowded mixture of
// carbon, hydrogen and oxygen, in which molecules of one nominal mass lie 0.073 apart, since C2H8
// weighs more than O2.
struct MixtureIon {
  LineList lines;
  double height;  // of the monoisotopic line
};

inline std::vector<MixtureIon> OrganicMatter(int charge) {
  std::vector<MixtureIon> ions;
  for (int carbon = 17; carbon <= 30; ++carbon) {
    for (int oxygen = 4; oxygen <= 12; oxygen += 2) {
      for (int unsaturation = 6; unsaturation <= 14; unsaturation += 4) {
        const int hydrogen = 2 * carbon + 2 - 2 * unsaturation + charge;
        const int nominalMass = 12 * carbon + hydrogen + 16 * oxygen;
        if (oxygen > 0.7 * carbon || nominalMass < 320 || nominalMass > 550) continue;
        const double distance =
            std::hypot((carbon - 23) / 5.0, (oxygen - 8) / 3.0, (unsaturation - 10) / 3.0);
        ions.push_back({PatternOf("C" + std::to_string(carbon) + " H" + std::to_string(hydrogen) +
                                      " O" + std::to_string(oxygen),
                                  charge),
                        2000.0 * std::exp(-0.5 * distance * distance)});
      }
    }
  }
  return ions;
}

}  // namespace ZELM::QTX::internal
