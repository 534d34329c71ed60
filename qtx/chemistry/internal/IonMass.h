#pragma once

#include <cmath>

namespace ZELM::QTX::internal {

// The ways between a composition's mass and the m/z of its ion. They account for electrons alone:
// atoms that carry the charge belong to the composition. Charges are signed.

constexpr double kElectronMass = 0.000548579911;  // in Da

constexpr double IonMass(double neutralMass, double charge) {
  return neutralMass - charge * kElectronMass;
}

// The charge 0 leaves the mass as it is, in both directions.
inline double MassOverCharge(double neutralMass, double charge) {
  return charge == 0.0 ? neutralMass : IonMass(neutralMass, charge) / std::abs(charge);
}
inline double NeutralMass(double massOverCharge, double charge) {
  return charge == 0.0 ? massOverCharge
                       : (massOverCharge + std::copysign(kElectronMass, charge)) * std::abs(charge);
}

}  // namespace ZELM::QTX::internal
