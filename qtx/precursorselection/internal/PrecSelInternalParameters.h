#pragma once

#include "qtx/precursorselection/PrecSelConfigParam.h"

namespace ZELM::QTX {

// The values that the search for isotope chains is tuned with.
template <class T>
struct CPrecSelInternalParameters {
  explicit CPrecSelInternalParameters(const CPrecSelConfigParam<T>& settings) {
    constexpr T kLeastEffCorrFactor = T(0.3);
    T intensityPerEffCorrFactor = 3;
    if (settings.GetInstrument() == settings.HIGH_RESOLUTION ||
        settings.GetInstrument() == settings.HIGH_RESOLUTION_VARIANT2) {
      minChainPeakIntensity = intensityPerEffCorrFactor = 1;
      massDeviationWeight = 10000;
      massDeviationOffset = 1;
      chargeTrialLimit = 15;
    }
    if (settings.GetEffCorrFactor() > kLeastEffCorrFactor) {
      minChainPeakIntensity = intensityPerEffCorrFactor * settings.GetEffCorrFactor();
    }
  }

  // Neighbours in a chain lie nearer than this.
  static constexpr T kMaxPeakSpacing = T(1.5);

  // The ratio of an isotope peak to the one before grows with the mass, up to a limit. The factors
  // widen what is expected into what is accepted.
  static constexpr T kRatioPerMass = T(0.00015);
  static constexpr T kRatioLimit = T(0.8);
  static constexpr T kLowerIntensityFactor = T(0.5);
  static constexpr T kUpperIntensityFactor = T(1.5);

  // A step scores 1 / (offset + weight * ratio) for the ratio, 1 or more, between the intensity
  // found and that expected. Intensities too small to form one get the penalty.
  static constexpr T kRatioOffset = T(0.5);
  static constexpr T kRatioWeight = T(0.4);
  static constexpr T kMinRatioIntensity = 1;
  static constexpr T kWeakPeakPenalty = T(0.01);

  static constexpr T kMinChainScore = T(0.1);
  // A chain is followed while it has this share of the best score. Only a best score above this
  // number itself starts the search downward.
  static constexpr T kScoreFraction = T(0.8);

  // What a peak that misses its place by the deviation divides the score by.
  T MassPenalty(T deviation) const {
    return massDeviationOffset + massDeviationWeight * deviation * deviation;
  }

  T minChainPeakIntensity = 10;  // a chain goes on only from stronger peaks
  T massDeviationWeight = T(16.7);
  T massDeviationOffset = T(0.668);
  int chargeTrialLimit = 5;  // one more than the highest charge
};

}  // namespace ZELM::QTX
