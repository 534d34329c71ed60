#pragma once

#include <optional>
#include <string>
#include <vector>

#include "qtx/kirn/KirnParameter.h"
#include "qtx/kirn/internal/KirnKind.h"

namespace ZELM::QTX::internal {

// Distances in m/z between the isotope-labelled forms of a compound, and what follows from them.
struct LabelSettings {
  std::vector<double> distances;  // ascending
  bool isMultiplex = false;
  unsigned int strongCount = 0;
  double partnerThreshSN = CKirnParameter::kDefaultICATPartnerThreshSN;
};

// A CKirnParameter with all its defaults filled in. A run works on a copy, which it may narrow.
struct KirnSettings {
  static constexpr double kLowestMass = 10.0, kHighestMass = 10000.0;
  static constexpr double kNoIntensityLimit = 0x1p1023;

  KirnSettings() = default;
  KirnSettings(const CKirnParameter& parameter, const CCalibrator& calibrator);

  // The kind of spectrum that is set, or else that of the calibrator.
  static std::optional<CBaseFinderParameter::ENUM_SPECTRUMTYPE> KindOf(
      const CKirnParameter& parameter, const CCalibrator& calibrator);

  // A limit that is NaN would silently let nothing pass, or everything.
  bool HasNaN() const;

  KirnKind kind;
  double startMass = kLowestMass;
  double endMass = kHighestMass;

  bool removesChemicalNoise = false;
  bool usesMeanBaseline = false;
  bool usesTopHatBaseline = false;
  double flatness = 0.0;
  std::optional<double> analyticalNoise, electronicNoise;

  std::string blockFormula, additionalFormula;
  double isoDistLevel = 0.0;
  double maxIsotopeDistance = 0.0;
  int chargeLimit = 0;
  int chargeThreshold = 0;
  double chargeCarrierMass = 0.0;

  double threshSN = 0.0;
  double minimumIntensity = 0.0;
  double maximumIntensity = kNoIntensityLimit;
  double relativeThreshold = 0.0;  // a share of the highest pattern
  double goodnessThreshold = 0.0;
  std::vector<double> exclusionMassRanges;
  double widthFragments = 0.0;
  bool removesFragments = false;
  unsigned int maxNumberOfPeaks = 0;
  CBaseFinderParameter::ENUM_SORTCRITERIA order = CBaseFinderParameter::SORT_GOODNESS_DESC;
  std::optional<LabelSettings> labels;
  bool deliversVectors = false;
};

}  // namespace ZELM::QTX::internal
