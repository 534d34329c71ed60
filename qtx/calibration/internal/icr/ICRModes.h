#pragma once

#include <algorithm>
#include <iterator>

#include "qtx/calibration/ICRCalibrationConstants.h"

namespace ZELM::QTX::internal {

enum class ICRLaw {
  kNone,
  kLinear,               // m = ML1 / (f + ML2)
  kParabolaInMass,       // f = ML2 + ML1 / m + ML3 / m^2
  kParabolaInFrequency,  // m = ML2 + ML1 / f + ML3 / f^2
  kDirect,               // m = ML3 + ML2 * f / TD, and f is the index
};

// What a calibration mode of ICR constants stands for.
struct ICRMode {
  enum Traits : unsigned {
    kOneStepFewer = 1,  // the sweep width has TD - 1 steps
    kDistCAL = 2,       // ML1 can be tuned by hand
    // With space-charge correction:
    kOnePoint = 4,  // a stored one-point correction acts
    kTICInML1 = 8,
    kTICInML2 = 16,
    kTICInML3 = 32,
    kInverseTICInML3 = 64,
    kIntensityInML3 = 128,
    kIntensityInResiduals = 256,
  };

  int number;
  ICRLaw law;
  unsigned traits;

  bool Has(Traits trait) const { return (traits & trait) != 0; }
  bool FollowsIonCurrent() const { return (traits & (kTICInML1 | kTICInML2 | kTICInML3)) != 0; }
  // Whether ML2 is an offset of the frequencies, which can be tuned by hand.
  bool HasDeCAL() const { return law == ICRLaw::kLinear || law == ICRLaw::kParabolaInMass; }
};

inline constexpr int kHighestPlainICRMode = 6;

inline const ICRMode& SpaceChargeMode(int number) {
  using enum ICRMode::Traits;
  using enum ICRLaw;
  static constexpr ICRMode kModes[] = {
      {0, kLinear, kOneStepFewer | kDistCAL},
      {1, kParabolaInMass, kOneStepFewer | kDistCAL},
      {2, kDirect, 0},
      {3, kParabolaInFrequency, kOneStepFewer | kOnePoint},
      {4, kLinear, kDistCAL | kOnePoint},
      {5, kParabolaInMass, kDistCAL | kOnePoint},
      {6, kParabolaInFrequency, kDistCAL | kOnePoint},
      {13, kParabolaInFrequency, kDistCAL | kOnePoint | kTICInML3},
      {14, kLinear, kDistCAL | kTICInML2},
      {15, kParabolaInMass, kDistCAL | kOnePoint | kTICInML2},
      {16, kParabolaInFrequency, kDistCAL | kOnePoint | kTICInML3},
      {23, kParabolaInFrequency, kDistCAL | kTICInML3 | kIntensityInML3},
      {24, kNone, kTICInML2},
      {25, kParabolaInMass, kDistCAL | kOnePoint | kTICInML2 | kTICInML1},
      {26, kParabolaInFrequency, kDistCAL | kTICInML3 | kIntensityInML3},
      {33, kParabolaInFrequency, kTICInML3 | kInverseTICInML3},
      {35, kParabolaInMass, kDistCAL | kTICInML2 | kTICInML1 | kIntensityInResiduals},
  };
  static constexpr ICRMode kUnknown = {-1, kNone, 0};
  const auto* mode = std::ranges::find(kModes, number, &ICRMode::number);
  return mode == std::end(kModes) ? kUnknown : *mode;
}

// Without space-charge correction, ML1 can be tuned in every law that has it.
inline ICRMode PlainICRMode(int number) {
  ICRMode mode = SpaceChargeMode(number <= kHighestPlainICRMode ? number : -1);
  if (mode.law == ICRLaw::kParabolaInFrequency) mode.traits |= ICRMode::kDistCAL;
  return mode;
}

struct ICRCoefficients {
  double ml1;
  double ml2;
  double ml3;

  // The one-point corrections. False when the law has no term for them. In the parabola of the
  // frequency, the shift is right to the first order, which leaves some 1e-9 of the mass.
  bool ShiftFrequencies(ICRLaw law, double shift) {
    if (law == ICRLaw::kLinear) ml2 -= shift;
    if (law == ICRLaw::kParabolaInMass) ml2 += shift;
    if (law == ICRLaw::kParabolaInFrequency) ml3 += ml1 * shift;
    return law != ICRLaw::kDirect && law != ICRLaw::kNone;
  }
  bool ScaleMasses(ICRLaw law, double factor) {
    if (law == ICRLaw::kDirect || law == ICRLaw::kNone) return false;
    ml1 *= factor;
    ml3 *= factor;
    if (law == ICRLaw::kParabolaInFrequency) ml2 *= factor;
    return true;
  }

  void StoreIn(CICRCalibrationConstants& constants) const {
    constants.m_dML1 = ml1;
    constants.m_dML2 = ml2;
    constants.m_dML3 = ml3;
  }
};

inline ICRCoefficients CoefficientsOf(const CICRCalibrationConstants& constants) {
  return {constants.m_dML1, constants.m_dML2, constants.m_dML3};
}

}  // namespace ZELM::QTX::internal
