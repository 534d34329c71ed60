#pragma once

#include <cmath>

#include "qtx/foundation/internal/MassConstants.h"

namespace ZELM::QTX::internal {

// The ways between a composition's mass and the m/z of its ion. They account for electrons alone:
// atoms that carry the charge belong to the composition. Charges are signed.

constexpr double IonMass(double neutralMass, double charge) {
  return neutralMass - charge * kElectronMass;
}

// The charge 0 leaves the mass as it is.
inline double MassOverCharge(double neutralMass, double charge) {
  return charge == 0.0 ? neutralMass : IonMass(neutralMass, charge) / std::abs(charge);
}

// Both ways for a charge given as its sign, which may be 0, and its size.
constexpr double MassOverCharge(double neutralMass, int polarity, unsigned int charges) {
  return IonMass(neutralMass / charges, polarity);
}
constexpr double NeutralMass(double massOverCharge, int polarity, unsigned int charges) {
  return (massOverCharge + polarity * kElectronMass) * charges;
}

}  // namespace ZELM::QTX::internal
