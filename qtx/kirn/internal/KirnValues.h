/*
 * Lists the values of a pattern record in one compile-time table, so that code that treats them
 * alike can walk the table instead of naming fields. An entry pairs a pointer to a value with a
 * pointer to its flag, and adds the quantity, which says how the value behaves, and a mark for
 * exceptions. The entries hold member pointers and no data, so the same table serves any record. A
 * value added to the record without an entry here is passed over by whatever walks the table.
 */
#pragma once

#include <tuple>

#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/kirn/KirnRecord.h"

namespace ZELM::QTX::internal {

// Where a value departs from what its quantity implies.
enum class KirnMark {
  // The quantity alone says how the value is treated; an entry that names no mark gets this.
  kNone,
  // Given for instance to SigmaGaussian and the limited indices, so that records may differ in
  // them and still count as equal.
  kNotCompared,
  // MzShift is an example: as a difference in m/z it is listed as a width, yet it keeps its value
  // when masses are recalibrated.
  kNotRecalibrated,
  // Set for the three VarMassMIso values, which are listed as widths because they are distances
  // and not positions on the mass axis.
  kAlsoAbsoluteMass,  // a width that has to agree within the absolute tolerance of masses as well
};

// One of the values that a pattern record has beyond those of a plain peak.
template <class T>
struct KirnValue : RecordField<tagKirnFinderResult, T> {
  // T comes from the pointer to the value, so the flag of another value compiles unnoticed, and
  // where the value is itself a bool even swapped arguments do. Value and flag have to be paired
  // with care.
  constexpr KirnValue(T tagKirnFinderResult::*value, bool tagKirnFinderResult::*isSet,
                      PeakQuantity quantity, KirnMark mark = KirnMark::kNone)
      : RecordField<tagKirnFinderResult, T>(value, isSet, quantity), mark(mark) {}

  // An entry has room for one mark, so a value cannot be exempt from both comparing and
  // recalibrating.
  KirnMark mark;
};

// All of them: the table behind resetting, comparing and recalibrating a record.
struct KirnValues {
  using R = tagKirnFinderResult;
  using enum PeakQuantity;
  using enum KirnMark;

  // A tuple and not an array, because an entry has the type of its value, from flags to vectors; a
  // walk needs generic code, such as std::apply with a generic lambda. The quantity follows
  // behaviour rather than name: NumPeaksPattern and VarBP are both kQuality.
  static constexpr std::tuple kAll{
      KirnValue(&R::Charge, &R::m_bCharge, kQuality),
      KirnValue(&R::TrustCharge, &R::m_bTrustCharge, kQuality),
      KirnValue(&R::ChargeFuzzy, &R::m_bChargeFuzzy, kQuality),
      KirnValue(&R::TrustChargeFuzzy, &R::m_bTrustChargeFuzzy, kQuality),
      KirnValue(&R::VarWidth, &R::m_bVarWidth, kWidth),
      KirnValue(&R::IntensityMIso, &R::m_bIntensityMIso, kIntensity),
      KirnValue(&R::VarIntensityMIso, &R::m_bVarIntensityMIso, kIntensity),
      KirnValue(&R::IntensityMIsoEMG, &R::m_bIntensityMIsoEMG, kIntensity),
      KirnValue(&R::VarIntensityMIsoEMG, &R::m_bVarIntensityMIsoEMG, kIntensity),
      KirnValue(&R::IndexIso, &R::m_bIndexIso, kIndex),
      KirnValue(&R::IndexIsoEMG, &R::m_bIndexIsoEMG, kIndex),
      KirnValue(&R::MassMIso, &R::m_bMassMIso, kMass),
      KirnValue(&R::VarMassMIso, &R::m_bVarMassMIso, kWidth, kAlsoAbsoluteMass),
      KirnValue(&R::MassMIsoGaussian, &R::m_bMassMIsoGaussian, kMass),
      KirnValue(&R::VarMassMIsoGaussian, &R::m_bVarMassMIsoGaussian, kWidth, kAlsoAbsoluteMass),
      KirnValue(&R::MassMIsoEMG, &R::m_bMassMIsoEMG, kMass),
      KirnValue(&R::VarMassMIsoEMG, &R::m_bVarMassMIsoEMG, kWidth, kAlsoAbsoluteMass),
      KirnValue(&R::MassCentroid, &R::m_bMassCentroid, kMass),
      KirnValue(&R::MzShift, &R::m_bMzShift, kWidth, kNotRecalibrated),
      KirnValue(&R::AreaData, &R::m_bAreaData, kArea),
      KirnValue(&R::AreaPattern, &R::m_bAreaPattern, kArea),
      KirnValue(&R::VarAP, &R::m_bVarAP, kArea, kNotCompared),
      KirnValue(&R::AreaPatternEMG, &R::m_bAreaPatternEMG, kArea),
      KirnValue(&R::VarAPEMG, &R::m_bVarAPEMG, kArea, kNotCompared),
      KirnValue(&R::Sigma, &R::m_bSigma, kWidth),
      KirnValue(&R::VarSigma, &R::m_bVarSigma, kWidth),
      KirnValue(&R::SigmaGaussian, &R::m_bSigmaGaussian, kWidth, kNotCompared),
      KirnValue(&R::VarSigmaGaussian, &R::m_bVarSigmaGaussian, kWidth),
      KirnValue(&R::SigmaEMG, &R::m_bSigmaEMG, kWidth),
      KirnValue(&R::VarSigmaEMG, &R::m_bVarSigmaEMG, kWidth),
      KirnValue(&R::TauEMG, &R::m_bTauEMG, kWidth),
      KirnValue(&R::VarTauEMG, &R::m_bVarTauEMG, kWidth),
      KirnValue(&R::ACSNRatio, &R::m_bACSNRatio, kQuality),
      KirnValue(&R::BaselinePattern, &R::m_bBaselinePattern, kIntensity, kNotCompared),
      KirnValue(&R::VarBP, &R::m_bVarBP, kQuality),
      KirnValue(&R::Chi2, &R::m_bChi2, kQuality),
      KirnValue(&R::Chi2EMG, &R::m_bChi2EMG, kQuality),
      KirnValue(&R::Chi2r, &R::m_bChi2r, kQuality),
      KirnValue(&R::AveAbsDev, &R::m_bAveAbsDev, kQuality),
      KirnValue(&R::Resolution, &R::m_bResolution, kWidth, kNotRecalibrated),
      KirnValue(&R::IsPSD, &R::m_bIsPSD, kQuality),
      KirnValue(&R::StartIndexPattern, &R::m_bStartIndexPattern, kIndex),
      KirnValue(&R::EndIndexPattern, &R::m_bEndIndexPattern, kIndex),
      KirnValue(&R::StartMassPattern, &R::m_bStartMassPattern, kMass),
      KirnValue(&R::EndMassPattern, &R::m_bEndMassPattern, kMass),
      KirnValue(&R::LimitedStartIndexPattern, &R::m_bLimitedStartIndexPattern, kIndex,
                kNotCompared),
      KirnValue(&R::LimitedEndIndexPattern, &R::m_bLimitedEndIndexPattern, kIndex, kNotCompared),
      KirnValue(&R::NumPeaksPattern, &R::m_bNumPeaksPattern, kQuality),
      KirnValue(&R::Massrange, &R::m_bMassrange, kWidth, kNotCompared),
      KirnValue(&R::MassesPattern, &R::m_bMassesPattern, kMass),
      KirnValue(&R::IntensitiesPattern, &R::m_bIntensitiesPattern, kIntensity),
      KirnValue(&R::PatternProfile, &R::m_bPatternProfile, kIntensity),
      KirnValue(&R::PatternMasses, &R::m_bPatternMasses, kMass),
      KirnValue(&R::HasLargerICATPartner, &R::m_bHasLargerICATPartner, kQuality),
      KirnValue(&R::IntensitiesICATPatterns, &R::m_bIntensitiesICATPatterns, kIntensity),
      KirnValue(&R::AreasICATPatterns, &R::m_bAreasICATPatterns, kArea, kNotRecalibrated),
      KirnValue(&R::GoodnessAlt, &R::m_bGoodnessAlt, kQuality),
      KirnValue(&R::ShiftMonoIsoMass, &R::m_bShiftMonoIsoMass, kWidth, kNotRecalibrated),
      KirnValue(&R::DeconvolutionIndex, &R::m_bDeconvolutionIndex, kIndex, kNotCompared),
      KirnValue(&R::MassesAnalyzedPeaks, &R::m_bMassesAnalyzedPeaks, kMass, kNotRecalibrated),
      KirnValue(&R::IntensitiesAnalyzedPeaks, &R::m_bIntensitiesAnalyzedPeaks, kIntensity),
  };
};

}  // namespace ZELM::QTX::internal
