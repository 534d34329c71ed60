/*
 * Runs a whole detection of isotope patterns and decides which candidates count as new. Detect
 * derives the instrument from the calibration, loads its presets, picks peaks unless it is given
 * some, prepares the theoretical patterns and starts the iterative search. The records of that
 * search are shared state: a list, an index into it by m/z and a count of the useful ones, all
 * emptied at the start. CheckNewPattern consults them to refuse repetitions, satellites and
 * leftovers of subtraction. At the end the useful records become the result, whose compounds are
 * then gathered and may bring a new calibrator.
 */
#include "qtx/isotopepatterns/internal/Deisotoping.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "qtx/foundation/internal/MassConstants.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/KirnKind.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Engine = CDeisotoping<double, double>;
using P = CKirn2Parameter;

// Both presets give the precision of distances, which is used as it is: 20 ppm at m/z 1000 allows
// 0.02. As the precision of a single m/z it would allow 3 * 0.02 + 0.002 = 0.062.
constexpr CInternalParameters kFTMSPreset = {
    .m_dMassPrecisionPPM = 20.0, .m_bPrecisionOfDistances = true, .m_bSuppressSatellites = true};
constexpr CInternalParameters kTOFPreset = {.m_dMinChargeQualityPeaks = 0.3,
                                            .m_dMassPrecisionPPM = 20.0,
                                            .m_bPrecisionOfDistances = true,
                                            .m_dMaxDeviationFactor = 3.0};

// What the calibration reveals about the instrument goes before the setting, which counts only for
// other kinds of calibration.
P::SUPPORTED_INSTRUMENTS InstrumentOf(const P& parameter, const CCalibrator& calibrator) {
  const auto kind = KirnKind::OfCalibration(calibrator.GetStrategyID(), 0);
  if (kind == P::SPECTRUM_TOF || kind == P::SPECTRUM_TOF_HIGH_CHARGES) return P::INSTRUMENT_TOF;
  return kind == P::SPECTRUM_ICR
             ? P::INSTRUMENT_FTMS
             : SettingOr(parameter, &P::Get_InstrumentType, P::INSTRUMENT_GENERIC);
}

// That of the middle point of the profile, or else of the middle peak.
double MiddleMass(const CCalibrator& calibrator, unsigned int points,
                  const Engine::PeakList& peakList) {
  // The profile has priority. Without a peak list this branch is taken even for 0 points, so the
  // list is never read through a null pointer.
  if (points > 0 || !peakList) return calibrator.IndexToMass(static_cast<int>(points / 2));
  std::vector<double> masses;
  peakList->Get_XValues(masses);
  if (masses.empty()) return 0.0;
  const auto middle = masses.begin() + masses.size() / 2;
  // Finds the middle by rank without sorting everything, so the list may come in any order. Of
  // four masses it takes the third smallest. NaNs rank last.
  std::ranges::nth_element(masses, middle, AscendingNaNLast());
  return *middle;
}

std::optional<CInternalParameters> GenericPreset(const P& parameter, double middleMass) {
  using Width = WidthDefinition<double>;
  const Width precision = SettingOr(parameter, &P::Get_MassPrecision, Width());
  switch (precision.m_mode) {
    case Width::WIDTH_ABSOLUTE:
      // The larger of both precisions counts, so the relative one must be set to 0: its default of
      // 30 ppm would be 0.03 at m/z 1000 and override an absolute 0.01.
      return CInternalParameters{.m_dMassPrecisionDa = precision.m_value,
                                 .m_dMassPrecisionPPM = 0.0,
                                 .m_bMassPrecisionRelative = false};
    case Width::WIDTH_PPM:
      return CInternalParameters{.m_dMassPrecisionPPM = precision.m_value};
    case Width::WIDTH_INVERSE:
      // Here the relative width grows with the mass, while the parameters hold a single ppm value,
      // so it is fixed at the middle mass. A value of 1e-8 at mass 1000 gives 1000 * 1e-8 * 1e6 =
      // 10 ppm.
      return CInternalParameters{.m_dMassPrecisionPPM = middleMass * precision.m_value * 1e6};
    default:
      return std::nullopt;
  }
}

// A recalibration that fails is no failure of the detection.
void GatherCompounds(const P& parameter, const CCalibrator& original, CKirnResult& result) {
  constexpr double kTolerancePPM = 200.0;
  const double carrierMass =
      SettingOr(parameter, &P::Get_ChargeCarrierMass, P::kDefaultChargeCarrierMass);
  const auto mode = SettingOr(parameter, &P::Get_RecalibrationMode, CDeconvolution::RECAL_DECAL);
  CCalibrator calibrator = original;
  // The carrier mass carries its sign as a separate flag; an unordered or zero value counts as not
  // negative.
  const auto code = CDeconvolution().Deconvolute(result, calibrator, mode, std::abs(carrierMass),
                                                 !(carrierMass < 0.0), 0.0, kTolerancePPM);
  // A calibrator that was changed is stored even if the code reports a failure.
  if (code == CDeconvolution::DECONV_OK || !(calibrator == original))
    result.SetNewCalibrator(calibrator);
}

// Whether a pattern is what the subtraction of another of its charge has left. Carbon and sulfur
// vary from one compound to the next, by up to a twentieth of the two isotopes before. The second
// peak of small molecules, from sugars to hydrocarbons, varies by up to a fifth of the first.
bool IsRemainder(const CInternalResults& candidate, const CInternalResults& subtracted) {
  constexpr double kShare = 0.05, kShareOfSecondPeak = 0.2;
  constexpr double kSmallMolecule = 1000.0;  // Da
  const std::vector<double>& masses = subtracted.m_PatternAttributes.Get_Masses();
  const std::vector<double>& heights = subtracted.m_PatternAttributes.Get_Intensities();
  const std::vector<double>& own = candidate.m_PatternAttributes.Get_Intensities();
  // The first mass and the maximum below need at least one element each.
  if (masses.empty() || heights.empty() || own.empty()) return false;
  const double spacing = kPeptideIsotopeDistance / std::max(candidate.m_nCharge, 1u);
  // The distance from the first mass of the subtracted pattern, counted in isotope spacings of the
  // candidate's charge. Near a whole number, the candidate sits where that pattern has an isotope.
  const double isotopes = (candidate.m_dMZ - masses[0]) / spacing;
  const int isotope = RoundedIndex(isotopes);
  const double scatter = CInternalParameters::kIsotopeScatterPPM * 1e-6 * candidate.m_dMZ;
  // Allows half the peak width, but at least the natural scatter of isotope distances. At m/z 1000
  // the scatter is 0.005, so a width of 0.02 allows 0.01, and a width of 0.004 still allows 0.005.
  if (std::abs(isotopes - isotope) * spacing > std::max(0.5 * candidate.m_dWidth, scatter))
    return false;
  double before = 0.0;
  // Takes the higher of the two isotopes before the candidate. At the first isotope, below it, or
  // more than one place past the end of the pattern, there is none, so the height stays 0 and the
  // candidate is not taken for a remainder.
  for (int k = std::max(isotope - 2, 0); k < isotope && k < std::ssize(heights); ++k)
    before = std::max(before, heights[k]);
  const bool isSecondPeak = isotope == 1 && candidate.m_dMZ * candidate.m_nCharge < kSmallMolecule;
  // With a height of 1000 before it, a candidate is a remainder if its tallest peak is below 50,
  // or below 200 as the second peak of a small molecule.
  return std::ranges::max(own) < (isSecondPeak ? kShareOfSecondPeak : kShare) * before;
}

}  // namespace

Engine::E_ERRORCODES Engine::Detect(double* x, double* y, unsigned int n, PeakList& peakList,
                                    const P& parameter, CKirnResult& result) {
  CCalibrator* ofParameter = nullptr;
  if (!parameter.Get_Calibrator(ofParameter)) return NO_CALIBRATOR;
  const CCalibrator calibrator = *ofParameter;
  const int chargeLimit = SettingOr(parameter, &P::Get_ChargeLimit, kChargeLimitUnlessSet);
  // The charge maps have a fixed size with three values for each charge, so a higher limit must be
  // refused before the search fills them.
  if (chargeLimit < 0 || chargeLimit > P::kHighestChargeLimit) return CHARGE_DETERMINATION_FAILED;
  ForgetRecords();

  const auto instrument = InstrumentOf(parameter, calibrator);
  const std::optional<CInternalParameters> preset =
      instrument == P::INSTRUMENT_FTMS ? kFTMSPreset
      : instrument == P::INSTRUMENT_TOF
          ? kTOFPreset
          : GenericPreset(parameter, MiddleMass(calibrator, n, peakList));
  if (!preset) return UNSUPPORTED_INSTRUMENT;
  // Set afresh for each detection, so that nothing adjusted during the last one carries over.
  m_InternalParameters = *preset;

  E_ERRORCODES code = DEISOTOPING_OK;
  if (!peakList) {
    // An unknown instrument has no peak picking of its own, so it works only with a peak list from
    // the caller. A picked list goes back through the same reference.
    code = instrument == P::INSTRUMENT_FTMS  ? Do_PeakPickingFTMS(y, n, peakList, parameter)
           : instrument == P::INSTRUMENT_TOF ? Do_PeakPickingTarsyn(x, y, n, peakList, parameter)
                                             : UNSUPPORTED_INSTRUMENT;
  }
  if (code == DEISOTOPING_OK) code = Setup_IsotopePatterns_Basic(parameter);
  if (code == DEISOTOPING_OK)
    code = Do_IterativeDeisotopingLargestPeaksFirst(x, y, n, peakList, parameter);
  // An empty peak list is a valid outcome and leads to an empty result. All other failures return
  // here, before the caller's result is touched.
  if (code != DEISOTOPING_OK && code != PEAKLIST_EMPTY) return code;

  result = CKirnResult();
  result.GetResultRef().reserve(m_nUsefulResults);
  for (const CInternalResults& record : m_vInternalResults) {
    // Records that are not useful stay in the internal list but do not reach the result.
    if (record.m_bUseful)
      record.FillKirnFinderResult(calibrator, result.GetResultRef().emplace_back());
  }
  if (!m_vInternalResults.empty()) GatherCompounds(parameter, *ofParameter, result);
  return DEISOTOPING_OK;
}

Engine::E_ERRORCODES Engine::Setup_IsotopePatterns_Basic(const P& parameter) {
  boost::shared_ptr<IIsotopePatternsContainer>* container = nullptr;
  const bool hasContainer = parameter.Get_IsotopePatternsContainer(container);
  std::vector<std::string> defaultBlock;
  const bool isReady = m_PatternGenerator.Setup_IsotopePatterns_Basic(
      container, hasContainer, m_spIsotopePatterns, parameter.m_perioTab.IfMade(), defaultBlock);
  // A null model counts as failure here, so that the search can use each one without checking.
  return isReady && m_spIsotopePatterns &&
                 std::ranges::all_of(*m_spIsotopePatterns,
                                     [](const auto& model) { return model != nullptr; })
             ? DEISOTOPING_OK
             : NO_ISOTOPE_PATTERN;
}

// These belong together: the index by m/z holds positions in the list, which would point past its
// end if only the list were emptied.
void Engine::ForgetRecords() {
  m_vInternalResults.clear();
  m_recordsByMZ.clear();
  m_nUsefulResults = 0;
}

bool Engine::CheckNewPattern(const CInternalResults& candidate) const {
  constexpr double kMostIsotopes = 30.5;  // of a subtracted pattern
  // Looks only at records of equal charge within the given reach in m/z below and above the
  // candidate, and stops at the first that refutes it.
  const auto isRefutedBy = [&](double below, double above, auto refutes) {
    const auto first = m_recordsByMZ.lower_bound(candidate.m_dMZ - below);
    const auto last = m_recordsByMZ.upper_bound(candidate.m_dMZ + above);
    return std::any_of(first, last, [&](const auto& entry) {
      const CInternalResults& record = m_vInternalResults[entry.second];
      return record.m_nCharge == candidate.m_nCharge && refutes(record);
    });
  };

  // Narrow peaks have their neighbours, and their side peaks, nearer.
  const double width =
      candidate.m_dWidth > 0.0 ? candidate.m_dWidth : std::numeric_limits<double>::infinity();
  // A width of 0.02 gives reaches of 0.01 and 0.24, one of 0.005 gives 0.005 and 0.06. An unknown
  // width counts as infinite, which leaves the caps of 0.01 and 0.3.
  const double sameMZ = std::min(0.01, width), satelliteReach = std::min(0.3, 12.0 * width);
  const double z = std::max(candidate.m_nCharge, 1u);
  const auto isSame = [](const CInternalResults&) { return true; };
  const auto isMain = [&](const CInternalResults& record) {
    constexpr double kTolerance = 0.2, kShare = 0.15;
    // Truncation keeps records that lie whole isotopes above the candidate out of this.
    const double isotopes = (candidate.m_dMZ - record.m_dMZ) * z;
    // At charge 4, a candidate 0.25 above a record is 1 isotope away and fits; one 0.25 below
    // gives -1, truncated to 0, and does not. The record must also be more than 6.7 times as
    // strong: 100 refutes 14, but not 16.
    return std::abs(isotopes - std::trunc(isotopes + 0.5)) < kTolerance / z &&
           kShare * record.m_dSNRatio > candidate.m_dSNRatio;
  };
  const auto isSubtracted = [&](const CInternalResults& record) {
    return IsRemainder(candidate, record);
  };
  // A remainder is sought only from records at or below the candidate, down to 30.5 isotopes,
  // which is 15.25 in m/z at charge 2. The satellite test runs only where the preset asks for it.
  return !isRefutedBy(sameMZ, sameMZ, isSame) &&
         !(m_InternalParameters.m_bSuppressSatellites &&
           isRefutedBy(satelliteReach, satelliteReach, isMain)) &&
         !isRefutedBy(kMostIsotopes / z, 0.0, isSubtracted);
}

}  // namespace ZELM::QTX
