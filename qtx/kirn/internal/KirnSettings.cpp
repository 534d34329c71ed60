/*
 * Turns the optional values of a parameter object into a complete set of settings, and tests that
 * set for NaN. The constructor settles the kind of spectrum first, because several later defaults
 * come from it; other defaults depend on settings read just before, so the order of the
 * assignments counts. Limits that make no sense are clamped or dropped, but a NaN in a mass limit
 * is kept for HasNaN to find.
 */
#include "qtx/kirn/internal/KirnSettings.h"

#include <algorithm>
#include <cmath>

namespace ZELM::QTX::internal {
namespace {

using P = CKirnParameter;

// No instrument resolves isotopes at higher charges, and each charge tried costs time.
constexpr int kHighestCharge = 1000;

// Owner is deduced apart from P because a getter inherited from a base class has a pointer type of
// that base.
template <class Owner, class T>
std::optional<T> IfSet(const P& parameter, bool (Owner::*get)(T&) const) {
  T value{};
  return (parameter.*get)(value) ? std::optional(value) : std::nullopt;
}

std::optional<LabelSettings> LabelsOf(const P& parameter) {
  LabelSettings labels;
  if (!parameter.Get_ICATMassDifferences(labels.distances)) return std::nullopt;
  // Three distances give 2, one or none gives 0; the lower bound of 1 keeps the unsigned
  // subtraction from wrapping.
  labels.strongCount =
      static_cast<unsigned int>(std::max<std::size_t>(labels.distances.size(), 1) - 1);
  parameter.Get_ICATMultiplexNStrongPeaks(labels.strongCount);
  parameter.Get_ICATMultiplex(labels.isMultiplex);
  parameter.Get_ICATPartnerThreshSN(labels.partnerThreshSN);
  return labels;
}

}  // namespace

std::optional<P::ENUM_SPECTRUMTYPE> KirnSettings::KindOf(const P& parameter,
                                                         const CCalibrator& calibrator) {
  if (const auto chosen = IfSet(parameter, &P::Get_KindOfSpectrum)) return chosen;
  // The limit goes in as set, or as 0, since its default depends on the kind that is being sought.
  return KirnKind::OfCalibration(calibrator.GetStrategyID(),
                                 SettingOr(parameter, &P::Get_ChargeLimit, 0));
}

KirnSettings::KirnSettings(const P& p, const CCalibrator& calibrator)
    : kind(KirnKind::Of(KindOf(p, calibrator).value_or(P::ENUM_SPECTRUMTYPE()))) {
  if (kind.fitModel == KirnKind::FitModel::kTailedGaussian &&
      !SettingOr(p, &P::Get_UseEMGForTOF, true)) {
    kind.fitModel = KirnKind::FitModel::kGaussian;
  }
  // The setting is the first argument, so std::max returns it when it is NaN; the other way round
  // the NaN would be lost to HasNaN. The same holds for endMass and threshSN.
  startMass = std::max(SettingOr(p, &P::Get_StartMass, CCalibrator(calibrator).IndexToMass(0)),
                       kLowestMass);
  endMass = std::min(SettingOr(p, &P::Get_EndMass, kHighestMass), kHighestMass);

  removesChemicalNoise = kind.hasChemicalNoise && SettingOr(p, &P::Get_DoChemicalDenoising, true);
  usesMeanBaseline = p.Get_UseMeanBaseline();
  usesTopHatBaseline = SettingOr(p, &P::Get_UseTopHatBaseline, false);
  flatness = SettingOr(p, &P::Get_FlatnessBaseline, P::kDefaultFlatnessBaseline);
  analyticalNoise = IfSet(p, &P::Get_HalvornAnalyticalNoise);
  electronicNoise = IfSet(p, &P::Get_HalvornElectronicNoise);

  const std::vector<std::string> formulas = SettingOr(p, &P::Get_BuildingBlockStrings, {});
  blockFormula = formulas.empty() ? P::kAveragine : formulas[0];
  additionalFormula = formulas.size() > 1 ? formulas[1] : "";
  isoDistLevel = SettingOr(p, &P::Get_IsoDistLevel, P::kDefaultIsoDistLevel);
  maxIsotopeDistance = SettingOr(p, &P::Get_MaxIsotopeDistancePSDVAUL, kind.maxIsotopeDistance);
  // Clamping comes before abs, so even the lowest int has a valid magnitude: -5 gives 5 and -2000
  // gives 1000.
  chargeLimit = std::abs(std::clamp(SettingOr(p, &P::Get_ChargeLimit, kind.chargeLimit),
                                    -kHighestCharge, kHighestCharge));
  chargeThreshold =
      SettingOr(p, &P::Get_ChargeThreshold, kind.reportsChargeOneOnly ? 1 : chargeLimit);
  chargeCarrierMass = SettingOr(p, &P::Get_ChargeCarrierMass, P::kDefaultChargeCarrierMass);

  threshSN = std::max(SettingOr(p, &P::Get_ThreshSN, P::kDefaultThreshSN), P::kLeastThreshSN);
  minimumIntensity = SettingOr(p, &P::Get_MinimumIntensity, 0.0);
  maximumIntensity = SettingOr(p, &P::Get_MaximumIntensity, kNoIntensityLimit);
  // A minimum of 500 with a maximum of 100 would let nothing pass, so the maximum is dropped.
  if (maximumIntensity <= minimumIntensity) maximumIntensity = kNoIntensityLimit;
  const double percent = SettingOr(p, &P::Get_RelativeThresholdBasePeak, 0.0);
  // 5 percent becomes 0.05; values outside 0 to 100, and NaN, become 0, which is why HasNaN can
  // leave this one out.
  relativeThreshold = 0.0 <= percent && percent <= 100.0 ? 0.01 * percent : 0.0;
  goodnessThreshold = SettingOr(p, &P::Get_GoodnessThreshold, P::kDefaultGoodnessThreshold);
  p.Get_ExclusionMassRanges(exclusionMassRanges);
  widthFragments = SettingOr(p, &P::Get_WidthFragments, P::kDefaultWidthFragments);
  removesFragments = SettingOr(p, &P::Get_RemoveFragments, true);
  maxNumberOfPeaks = SettingOr(p, &P::Get_MaxNumberOfPeaks, P::kDefaultMaxNumberOfPeaks);
  p.Get_MaxNumberOfPeaksCriteria(order);
  labels = LabelsOf(p);

  // Only whether the three are set counts here; if one is missing, the vectors are delivered by
  // default.
  const bool hostHasVectors = IfSet(p, &P::Get_AbInitioBaseline) &&
                              IfSet(p, &P::Get_AverageDeviations) && IfSet(p, &P::Get_SimPeaks);
  deliversVectors = SettingOr(p, &P::Get_AdditionalVectorsIntoResults, !hostHasVectors);
}

bool KirnSettings::HasNaN() const {
  const auto isNaN = [](double value) { return std::isnan(value); };
  const double numbers[] = {startMass,
                            endMass,
                            flatness,
                            analyticalNoise.value_or(0.0),
                            electronicNoise.value_or(0.0),
                            isoDistLevel,
                            maxIsotopeDistance,
                            chargeCarrierMass,
                            threshSN,
                            minimumIntensity,
                            maximumIntensity,
                            goodnessThreshold,
                            widthFragments};
  return std::ranges::any_of(numbers, isNaN) || std::ranges::any_of(exclusionMassRanges, isNaN) ||
         (labels &&
          (isNaN(labels->partnerThreshSN) || std::ranges::any_of(labels->distances, isNaN)));
}

}  // namespace ZELM::QTX::internal
