/*
 * Looks up how the annotation treats a kind of spectrum. Each constant set names just the members
 * in which it departs from the defaults of the struct, so a changed default reaches all sets that
 * leave that member out. A type of calibration can be turned into a kind first, and a kind then
 * selects its set by its numeric value. The table must therefore keep the order of the
 * enumeration: an entry inserted in the middle would shift all later kinds to the wrong set.
 */
#include "qtx/kirn/internal/KirnKind.h"

#include <iterator>

namespace ZELM::QTX::internal {
namespace {

using Candidates = KirnKind::Candidates;
using Search = KirnKind::Search;
using Significance = KirnKind::Significance;
using FitModel = KirnKind::FitModel;
using Choice = KirnKind::Choice;
using Fragments = KirnKind::Fragments;

// Stands in the table twice, for the values 1 and 2, so a change here reaches both kinds.
constexpr KirnKind kTOF = {.fitModel = FitModel::kTailedGaussian,
                           .fragments = Fragments::kEveryPeakJudged,
                           .instrumentMode = INSTRUMENT_REFLECTOR_TOF,
                           .hasChemicalNoise = true,
                           .allowsBroadPeaks = true,
                           .addsLabelledPartners = true,
                           .reportsChargeOneOnly = true};
// Has the fit and filter mode of kTOF, but leaves out chemical noise, broad peaks, labelled
// partners and the judging of fragments.
constexpr KirnKind kPlainTOF = {.fitModel = FitModel::kTailedGaussian,
                                .instrumentMode = INSTRUMENT_REFLECTOR_TOF,
                                .reportsChargeOneOnly = true};
constexpr KirnKind kLinear = {.candidates = Candidates::kFragments,
                              .instrumentMode = INSTRUMENT_FRAGMENT_TOF,
                              .allowsBroadPeaks = true,
                              .addsLabelledPartners = true,
                              .leastWidth = 0.5,
                              .greatestWidth = 1.0,
                              .chargeLimit = 1,
                              .reportsChargeOneOnly = true,
                              .maxIsotopeDistance = 1.3};
constexpr KirnKind kIonTrap = {.candidates = Candidates::kIonTrap,
                               .search = Search::kScoring,
                               .significance = Significance::kStrict,
                               .fitModel = FitModel::kIonTrap,
                               .choice = Choice::kByShift,
                               .instrumentMode = INSTRUMENT_ION_TRAP,
                               .chargeLimit = 4};
// Its search is the default one, yet UsesDeconvolution() is false for it, because the way its
// candidates are found makes it an ion trap.
constexpr KirnKind kIonTrapOfLowCharges = {.candidates = Candidates::kIonTrap,
                                           .fitModel = FitModel::kIonTrap,
                                           .instrumentMode = INSTRUMENT_ION_TRAP,
                                           .addsLabelledPartners = true};
constexpr KirnKind kTOFOfHighCharges = {.candidates = Candidates::kHighCharges,
                                        .search = Search::kScoring,
                                        .significance = Significance::kStrict,
                                        .choice = Choice::kByMass,
                                        .fragments = Fragments::kEveryPeakJudged,
                                        .instrumentMode = INSTRUMENT_HIGH_CHARGE_TOF,
                                        .allowsBroadPeaks = true,
                                        .chargeLimit = 4};
// The limit of 20 does not bring the scoring of all charges: the search stays the default, which
// is handed a pattern of charge 1 and asks for others as it needs them.
constexpr KirnKind kICR = {
    .significance = Significance::kStrict, .instrumentMode = INSTRUMENT_ICR, .chargeLimit = 20};
// The least width stays 0, so the fits are bound from above alone.
constexpr KirnKind kVAUL = {.candidates = Candidates::kFragments,
                            .search = Search::kVAUL,
                            .fragments = Fragments::kOnlyFragmentsMarked,
                            .instrumentMode = INSTRUMENT_FRAGMENT_TOF,
                            .allowsBroadPeaks = true,
                            .addsLabelledPartners = true,
                            .greatestWidth = 0.9,
                            .chargeLimit = 1,
                            .reportsChargeOneOnly = true};
// Both the entry for the value 0 and the fallback for values outside the table.
constexpr KirnKind kUnknown = {.significance = Significance::kStrict};

// By ENUM_SPECTRUMTYPE.
constexpr KirnKind kKinds[] = {
    kUnknown,          kTOF, kTOF, kPlainTOF, kLinear, kIonTrap, kIonTrapOfLowCharges, kIonTrap,
    kTOFOfHighCharges, kICR, kVAUL};

}  // namespace

// The reference is to a constant that lives as long as the program, so callers may keep it.
const KirnKind& KirnKind::Of(CBaseFinderParameter::ENUM_SPECTRUMTYPE kind) {
  // The table has 11 entries: 10 gives kVAUL, while 11 or a negative value gives kUnknown instead
  // of reading past the ends.
  return kind >= 0 && kind < std::ssize(kKinds) ? kKinds[kind] : kUnknown;
}

std::optional<CBaseFinderParameter::ENUM_SPECTRUMTYPE> KirnKind::OfCalibration(int type,
                                                                               int chargeLimit) {
  using P = CBaseFinderParameter;
  using enum CCalibrationConstants::E_CALIB_CLASSES;
  // Without a default the compiler asks for the kind of every new type.
  switch (static_cast<CCalibrationConstants::E_CALIB_CLASSES>(type)) {
    case TOF:
    case TOF2:
      // A limit of 2 still gives the plain kind, 3 the one for high charges.
      return chargeLimit > 2 ? P::SPECTRUM_TOF_HIGH_CHARGES : P::SPECTRUM_TOF;
    case TOF_TEMPERATURE_COMPENSATED_V1:
    case TOF_TEMPERATURE_COMPENSATED:
    case TOF2_TEMPERATURE_COMPENSATED:
      // The charge limit has no say for these types, even when it is 1.
      return P::SPECTRUM_TOF_HIGH_CHARGES;
    case ION_TRAP:
      return P::SPECTRUM_ION_TRAP;
    case ICR:
    case ICR_SPACE_CHARGE_CORRECTION:
      return P::SPECTRUM_ICR;
    case LINEAR:
    case PSD:
      return P::SPECTRUM_LINEAR;
    case VAUL:
    case VAUL2:
      return P::SPECTRUM_FRAGMENTS;
    case NO_CALIBRATION:
      break;
  }
  // Also reached by numbers that are no enumerator, since the cast above does not check them.
  return std::nullopt;
}

}  // namespace ZELM::QTX::internal
