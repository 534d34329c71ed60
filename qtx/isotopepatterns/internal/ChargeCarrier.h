#pragma once

#include <cmath>

#include "qtx/foundation/internal/MassConstants.h"

namespace ZELM::QTX::internal {

// What each charge adds to a positive ion, or takes from a negative one.
struct ChargeCarrier {
  double mass = kProtonMass;
  bool isPositive = true;

  // The sign of the charge does not matter.
  double NeutralMass(double mz, double charge) const {
    return std::abs(charge) * (isPositive ? mz - mass : mz + mass);
  }
};

}  // namespace ZELM::QTX::internal
