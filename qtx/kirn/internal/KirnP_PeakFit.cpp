/*
 * Fits the candidate pattern of each charge around one peak, chooses among the fits that succeeded
 * and fills the finder's current record from the chosen one. Do_PeakFit works out the starting
 * width and the noise once and collects the fits; ChooseFit compares them and notes the trust;
 * RecordWriter turns positions and widths counted in points into masses. The record is also
 * working storage: later writing steps read back what earlier ones set, so their order is fixed.
 * The fits refer to patterns of the finder's series, which must not change before the record is
 * written.
 */
#include "qtx/kirn/internal/KirnP_PeakFit.h"

#include <algorithm>
#include <utility>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/KirnFinderImp.h"
#include "qtx/kirn/internal/fit/ChargeChoice.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/numerics/internal/RoundedGaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// A pattern whose fit has succeeded.
struct FittedPattern {
  const tagKirnPattern& pattern;
  tagKirnPatternFit fit;
};

// With how wide a peak the fit starts, in m/z.
double FirstSigma(const KirnKind& kind, const tagKirnPeak& peak) {
  // A peak this broad is several unresolved ones, and no guide to their width.
  constexpr double kLeastResolution = 5000.0, kUsualMassOverSigma = 10000.0;
  // A mass of 1000 with width 0.25 gives 4000, below 5000, so the fit starts at 1000 / 10000 =
  // 0.1; with width 0.1 the ratio is 10000 and the measured width is used.
  const bool isUnresolved =
      kind.choice == KirnKind::Choice::kByMass && peak.mass / peak.width < kLeastResolution;
  return isUnresolved ? peak.mass / kUsualMassOverSigma : kSigmaOfWidth * peak.width;
}

// Fills the record of the finder from the fitted pattern that was chosen.
class RecordWriter {
 public:
  RecordWriter(CKirnFinderImp& finder, const FittedPattern& chosen)
      : m_finder(finder),
        m_data(*finder.InputData),
        m_calibrator(*m_data.m_pCalibrator),
        m_pattern(chosen.pattern),
        m_fit(chosen.fit),
        m_record(finder.m_actualPeak) {}

  // The Gaussian comes first, as the tailed fit replaces only part of its values. WritePattern
  // comes last because it reads the mass, width and intensity that WritePeak has put into the
  // record.
  void Write() {
    const MonoisotopicPeak gaussian = WriteGaussian();
    WritePeak(m_fit.tauEMG != 0.0 ? WriteTail(gaussian) : gaussian);
    WriteWindow();
    WritePattern();
  }

 private:
  // What a fit says of the first peak, in m/z except for the position.
  struct MonoisotopicPeak {
    double position, mass, massMIso, sdMass, sigma, sdSigma, width, resolution, chi2;
  };

  double InMass(double mass, double points) const {
    double width = 0.0;
    m_calibrator.IndexWidthToMass(mass, points, width);
    return width;
  }

  // Writes the values that belong to the Gaussian fit alone.
  MonoisotopicPeak WriteGaussian() {
    // Where a weak pattern's first peak lies far above its group, the group is not to be believed.
    constexpr double kWeak = 1e6, kFarAbove = 0.15;  // in counts and in m/z
    double position = m_fit.position;
    if (m_finder.m_runSettings.kind.choice == KirnKind::Choice::kByShift) {
      m_record.Set_MzShift(m_fit.mzShift);
      if (m_fit.amplitude < kWeak && m_fit.mzShift > kFarAbove)
        position = m_calibrator.MassToDIndex(m_fit.massM1);
    }

    // The Gaussian values keep the fitted position even where the test above has replaced it: with
    // amplitude 5e5, a shift of 0.2 and no tail, Mass comes from massM1 but MassMIso still from
    // the fit.
    const double mass = m_calibrator.DIndexToMass(m_fit.position);
    m_record.Set_MassMIsoGaussian(mass);
    m_record.Set_VarMassMIsoGaussian(InMass(mass, m_fit.sdPosition));
    m_record.Set_SigmaGaussian(InMass(mass, m_fit.sigma));
    m_record.Set_VarSigmaGaussian(InMass(mass, m_fit.sdSigma));
    // Some of these are read back from the record, so the setters above must have run. The values
    // named Var are the fit's sd values in m/z, not squares.
    return {.position = position,
            .mass = m_calibrator.DIndexToMass(position),
            .massMIso = mass,
            .sdMass = m_record.VarMassMIsoGaussian,
            .sigma = m_record.SigmaGaussian,
            .sdSigma = m_record.VarSigmaGaussian,
            .width = m_fit.width,
            .resolution = m_fit.resolution,
            .chi2 = m_fit.chi2};
  }

  // Writes the values that belong to the fit with tails. It takes over, and the mass becomes that
  // of the maximum.
  MonoisotopicPeak WriteTail(MonoisotopicPeak peak) {
    const double centre = m_calibrator.DIndexToMass(m_fit.positionEMG);
    m_record.Set_IndexIsoEMG(RoundedIndex(m_fit.positionEMG));
    m_record.Set_MassMIsoEMG(centre);
    m_record.Set_VarMassMIsoEMG(InMass(centre, m_fit.sdPositionEMG));
    m_record.Set_SigmaEMG(InMass(centre, m_fit.sigmaEMG));
    m_record.Set_VarSigmaEMG(InMass(centre, m_fit.sdSigmaEMG));
    m_record.Set_VarTauEMG(InMass(centre, m_fit.sdTauEMG));
    m_record.Set_IntensityMIsoEMG(m_fit.amplitude);
    m_record.Set_AreaPatternEMG(m_fit.area);
    m_record.Set_Chi2EMG(m_fit.chi2EMG);

    peak.position = m_fit.positionEMG;
    peak.mass = peak.massMIso = centre;
    peak.chi2 = m_fit.chi2EMG;
    const double tau = InMass(centre, m_fit.tauEMG);
    double top = 0.0, height = 0.0, width = 0.0;
    CSpectrumFunction shape;
    shape.EMGCharacteristics(top, height, width, centre, m_record.SigmaEMG, tau, m_fit.amplitude);
    // If the shape cannot be computed, the mass stays the centre, while width, sigma and
    // resolution stay those of the Gaussian fit. TauEMG is then not set, which WritePattern takes
    // as no tail when it chooses its origin.
    if (shape.GetErrorCode() != CQTXError::QTX_OK) return peak;
    m_record.Set_TauEMG(tau);
    peak.mass = peak.massMIso = top;
    peak.sdMass = InMass(top, m_fit.sdMaximumEMG);
    peak.sigma = width * kRoundedSigmaOfWidth;
    peak.sdSigma = kRoundedSigmaOfWidth * InMass(top, m_fit.sdWidthEMG);
    peak.width = width;
    peak.resolution = top / width;
    return peak;
  }

  void WritePeak(const MonoisotopicPeak& peak) {
    m_record.Set_IndexIso(RoundedIndex(peak.position));
    m_record.Set_DoubleIndex(peak.position);
    m_record.Set_Mass(peak.mass);
    m_record.Set_MassMIso(peak.massMIso);
    m_record.Set_VarMassMIso(peak.sdMass);
    m_record.Set_Sigma(peak.sigma);
    m_record.Set_VarSigma(peak.sdSigma);
    m_record.Set_Width(peak.width);
    m_record.Set_Resolution(peak.resolution);
    m_record.Set_Chi2(peak.chi2);

    const std::vector<double>& heights = m_pattern.intensitiesTheory;
    m_record.Set_IntensityMIso(m_fit.amplitude);
    // The amplitude belongs to the first peak and is scaled by the theoretical ratio: amplitude
    // 200 with a first height of 0.5 and a highest of 1.0 gives 400. The first height must not be
    // zero.
    m_record.Set_Intensity(m_fit.amplitude * heights[m_pattern.indexMostIntensiveTheoryPeak] /
                           heights[0]);
    m_record.Set_AreaPattern(m_fit.area);
  }

  void WriteWindow() {
    m_record.Set_StartIndexPattern(m_fit.startIndex);
    m_record.Set_EndIndexPattern(m_fit.startIndex + m_fit.numPoints - 1);
    m_record.Set_StartMassPattern(m_calibrator.DIndexToMass(m_record.StartIndexPattern));
    m_record.Set_EndMassPattern(m_calibrator.DIndexToMass(m_record.EndIndexPattern));
    m_record.PatternProfile.assign(m_fit.fitCurve.begin(),
                                   m_fit.fitCurve.begin() + m_fit.numPoints);
    // The profile is assigned directly and not through a setter, so its flag has to be raised by
    // hand.
    m_record.m_bPatternProfile = true;

    const int top =
        m_calibrator.MassToIndex(m_pattern.massesTheory[m_pattern.indexMostIntensiveTheoryPeak]);
    m_record.Set_BaselinePattern(m_finder.m_abInitioBaseline.Baseline()[top]);
    // A profile that lies wholly below zero gives a ratio of 0. The maximum needs at least one
    // element, so numPoints must be positive.
    m_record.Set_SNRatio(std::max(std::ranges::max(m_record.PatternProfile), 0.0) /
                         (*m_data.m_pAverageDeviations)[top]);
    m_record.Set_AveAbsDev(m_fit.noise);
    m_record.Set_ACSNRatio(m_data.peaks[m_finder.m_series.firstPeak].snRatio);
  }

  void WritePattern() {
    constexpr double kReachInWidths = 2.5;
    m_record.Set_ShiftMonoIsoMass(m_pattern.monoisotopicMassShift);
    m_record.Set_Charge(m_pattern.charge);
    m_record.Set_IsPSD(false);
    const bool isIonTrap = m_finder.m_runSettings.kind.fitModel == KirnKind::FitModel::kIonTrap;
    // With a tail the origin is the centre MassMIsoEMG, not the maximum that MassMIso holds by
    // then, because tau is added to the centroid further down.
    const double origin = m_record.m_bTauEMG ? m_record.MassMIsoEMG
                          : isIonTrap        ? m_fit.massGroup
                                             : m_record.MassMIso;
    std::vector<double> masses = m_pattern.massesTheory, heights = m_pattern.intensitiesTheory;
    // Subtracts the first mass of the pattern itself and not of the copy, whose first element the
    // loop changes at once. With theory 500.0 and 500.5 and origin 500.02 the masses become 500.02
    // and 500.52.
    for (double& mass : masses) mass = origin + (mass - m_pattern.massesTheory[0]);
    if (isIonTrap) masses[0] = m_fit.massM1;

    double sum = 0.0, moment = 0.0;
    for (std::size_t k = 0; k < masses.size(); ++k) {
      sum += heights[k];
      moment += heights[k] * masses[k];
      heights[k] *= m_record.m_dIntensity;
    }
    m_record.Set_NumPeaksPattern(static_cast<int>(masses.size()));
    m_record.Set_MassesPattern(masses);
    m_record.Set_IntensitiesPattern(heights);
    // The mean of a Gaussian with an exponential tail lies tau above its centre. TauEMG is read
    // without a look at its flag, so it has to be 0 on entry when no tail is written.
    m_record.Set_MassCentroid(moment / sum + m_record.TauEMG);
    m_record.Set_LimitedStartIndexPattern(
        m_calibrator.MassToIndex(masses.front() - kReachInWidths * m_record.m_dWidth));
    m_record.Set_LimitedEndIndexPattern(
        m_calibrator.MassToIndex(masses.back() + kReachInWidths * m_record.m_dWidth));
  }

  // m_data must stay declared before m_calibrator, which is initialised through it.
  const CKirnFinderImp& m_finder;
  const CKirnInputData& m_data;
  const CCalibrator& m_calibrator;
  const tagKirnPattern& m_pattern;
  const tagKirnPatternFit& m_fit;
  tagKirnFinderResult& m_record;
};

// Notes the trust in the charge as well.
const FittedPattern& ChooseFit(const std::vector<FittedPattern>& fitted, CKirnFinderImp& finder) {
  const CCalibrator& calibrator = *finder.InputData->m_pCalibrator;
  tagKirnFinderResult& record = finder.m_actualPeak;
  // The evidence is in the order of the fits, so an index chosen from it is valid for fitted.
  std::vector<ChargeEvidence> charges;
  for (const auto& [pattern, fit] : fitted) {
    charges.push_back({fit.misfit, pattern.localScore, pattern.globalScore, fit.mzShift,
                       calibrator.DIndexToMass(fit.position) * pattern.charge});
  }

  ChargeChoice choice;
  if (finder.m_runSettings.kind.choice == KirnKind::Choice::kByMass) {
    choice = SelectPatternByMass(charges);
  } else if (finder.m_runSettings.kind.choice == KirnKind::Choice::kByShift) {
    // The fuzzy choice is only noted in the record; the choice by shift decides.
    const ChargeChoice fuzzy = SelectPatternFuzzy(charges);
    record.Set_ChargeFuzzy(fitted[fuzzy.index].pattern.charge);
    record.Set_TrustChargeFuzzy(fuzzy.isTrusted);
    choice = SelectPatternByShift(charges);
  }
  record.Set_TrustCharge(choice.isTrusted);
  return fitted[choice.index];
}

}  // namespace

// A charge whose pattern cannot be fitted is out of the question, and says nothing of the others.
int CKirnP_PeakFit::Do_PeakFit(CKirnFinderImp* finder) {
  const CKirnInputData& data = *finder->InputData;
  const KirnKind& kind = finder->m_runSettings.kind;
  const IsotopeSeries& series = finder->m_series;
  const tagKirnPeak& peak = data.peaks[series.firstPeak];
  const double sigma = FirstSigma(kind, peak);
  const double noise = (*data.m_pAverageDeviations)[series.point];

  int firstError = CQTXError::QTX_OK;
  std::vector<FittedPattern> fitted;
  for (const tagKirnPattern& pattern : series.patterns) {
    tagKirnPatternFit fit;
    const int error = m_MrqKirn.KirnPattern({data, kind, pattern, peak, sigma, noise}, fit);
    if (error == CQTXError::QTX_OK) {
      fitted.push_back({pattern, std::move(fit)});
    } else if (firstError == CQTXError::QTX_OK) {
      firstError = error;
    }
  }
  // With no patterns at all, this returns QTX_OK and leaves the record as it was.
  if (fitted.empty()) return firstError;
  RecordWriter(*finder, ChooseFit(fitted, *finder)).Write();
  // The conversions to mass are not checked one by one; an error of the calibrator is reported
  // here, after the record has been written.
  return data.m_pCalibrator->GetCalibrationError();
}

}  // namespace ZELM::QTX
