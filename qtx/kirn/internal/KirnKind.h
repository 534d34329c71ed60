#pragma once

#include <optional>

#include "qtx/peakfinding/BaseFinderParameter.h"

namespace ZELM::QTX::internal {

// How the annotation treats one kind of spectrum.
struct KirnKind {
  // How the measured peaks are found.
  enum class Candidates { kBySegments, kFragments, kIonTrap, kHighCharges };
  // How the monoisotopic peak is found: with one charge from the start, or by scoring them all.
  enum class Search { kTOF, kVAUL, kScoring };
  // How much of a pattern earlier ones may have explained already: four fifths, or half.
  enum class Significance { kLenient, kStrict };
  enum class FitModel { kGaussian, kTailedGaussian, kIonTrap };
  // How the charge is chosen among the fits.
  enum class Choice { kFirst, kByShift, kByMass };
  // Whether broad peaks and their weaker neighbours are marked as fragments, and whether the others
  // are marked as none.
  enum class Fragments { kNone, kEveryPeakJudged, kOnlyFragmentsMarked };

  static const KirnKind& Of(CBaseFinderParameter::ENUM_SPECTRUMTYPE kind);
  // The kind that a type of calibration stands for, when charges up to the limit are expected.
  static std::optional<CBaseFinderParameter::ENUM_SPECTRUMTYPE> OfCalibration(int type,
                                                                              int chargeLimit);

  bool IsIonTrap() const { return candidates == Candidates::kIonTrap; }
  bool IsFragmentSpectrum() const { return candidates == Candidates::kFragments; }
  // Whether a deconvolution checks the monoisotopic position before the fit.
  bool UsesDeconvolution() const { return !IsIonTrap() && search != Search::kScoring; }

  Candidates candidates = Candidates::kBySegments;
  Search search = Search::kTOF;
  Significance significance = Significance::kLenient;
  FitModel fitModel = FitModel::kGaussian;
  Choice choice = Choice::kFirst;
  Fragments fragments = Fragments::kNone;
  E_INSTRUMENTMODE instrumentMode = INSTRUMENT_UNKNOWN;  // of the baseline filters
  bool hasChemicalNoise = false;
  bool allowsBroadPeaks = false;
  bool addsLabelledPartners = false;
  // The width of peaks, in m/z, to which fits are bound; 0 and 0 leave them free.
  double leastWidth = 0.0, greatestWidth = 0.0;

  // Defaults.
  int chargeLimit = 2;
  bool reportsChargeOneOnly = false;
  double maxIsotopeDistance = 1.4;
};

}  // namespace ZELM::QTX::internal
