#include "qtx/kirn/internal/detect/Goodness.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/SpectrumFunction.h"

// The goodness of a pattern starts from its area, in units of the noise under one peak width, and
// is divided twice by how far the data are from the sum of all patterns: by the root mean square of
// the residuals, in units of the noise, and by their mean, as a share of the pattern. So it grows
// with the number of ions, and a strong pattern has to fit the better for it.
//
// Residuals are lenient with a peak that has no isotopes: a fit halves it, and is off by as much as
// it explains. What a pattern claims and the data lack tells more. True patterns of peptides lack
// less than a hundredth above the noise, the peaks of unresolved proteins a third and more; from a
// tenth on the charge is a guess. In fragment spectra the width is bound to that of the instrument,
// and what is missing tells of the width instead.
//
// All peaks of a spectrum have much the same shape. Sigma and tail of each pattern are held against
// their means over all, weighted by goodness so that the good ones set the measure, and so are the
// deviations of mass and width. The other numbers here were found by trial on measured spectra.

namespace ZELM::QTX::internal {
namespace {

using Record = tagKirnFinderResult;

bool HasTail(const Record& record) { return record.m_bTauEMG && record.TauEMG != 0.0; }

double FiniteOrZero(double value) { return std::isfinite(value) ? value : 0.0; }

// How a pattern does over the points where it has a hundredth of its height.
struct Grade {
  double ofArea = 0.0;  // the area against noise and width
  double ofFit = 0.0;   // that, weighed by the residuals
  // The share of the pattern that the data lack by more than the noise.
  double missing = 0.0;
};

// Notes the chi-square of the residuals as well.
Grade GradeFit(Record& record, std::span<const double> measured,
               std::span<const double> simulated) {
  const std::vector<double>& profile = record.PatternProfile;
  double height = 0.0;
  for (const double value : profile) height = std::max(height, value);

  double count = 0.0, squares = 0.0, deviations = 0.0, signal = 0.0, missing = 0.0;
  const std::size_t start = RoundedIndex(record.StartIndexPattern);
  for (std::size_t k = 0; k < profile.size() && start + k < measured.size(); ++k) {
    if (!(profile[k] > 0.01 * height)) continue;
    const double residual = measured[start + k] - simulated[start + k];
    ++count;
    squares += residual * residual;
    deviations += std::abs(residual);
    signal += profile[k];
    missing += std::max(-residual - record.AveAbsDev, 0.0);
  }
  record.Set_Chi2(count > 0.0 ? squares / count : 0.0);
  record.Set_Chi2r(record.Chi2);
  if (count == 0.0 && !HasTail(record)) return {};

  const double ofArea = FiniteOrZero(record.AreaPattern / (record.AveAbsDev * record.m_dWidth));
  return {ofArea,
          FiniteOrZero(std::sqrt(count / record.Chi2) * record.AveAbsDev * ofArea /
                       (deviations / signal)),
          FiniteOrZero(missing / signal)};
}

// A broad peak is a fragment, and so is a weaker pattern just above it.
void MarkFragments(KirnRecords& records, const KirnSettings& settings) {
  const auto isBroad = [&](const Record& record) {
    return settings.widthFragments <= record.m_dWidth;
  };
  for (Record& record : records) {
    if (isBroad(record) || settings.kind.fragments == KirnKind::Fragments::kEveryPeakJudged)
      record.Set_IsPSD(isBroad(record));
  }
  const RecordsByMass byMass(records);
  for (const Record& broad : records) {
    if (!isBroad(broad)) continue;
    byMass.ForEachNear(broad.m_dMass, 5.0, [&](const RecordsByMass::Entry& entry) {
      Record& other = records[entry.position];
      const double distance = other.m_dMass - broad.m_dMass;
      if (distance > 0.0 && other.AreaPattern < (distance < 2.0 ? 1.0 : 0.5) * broad.AreaPattern)
        other.Set_IsPSD(true);
    });
  }
}

// One value of all records, weighted by their goodness.
class Population {
 public:
  Population(const KirnRecords& records, double Record::*value) : m_value(value) {
    double weight = 0.0, squares = 0.0;
    for (const Record& record : records) {
      if (record.m_dGoodness == 0.0 || !std::isfinite(record.*value)) continue;
      const double deviation = record.*value - m_mean;
      weight += record.m_dGoodness;
      m_mean += deviation * (record.m_dGoodness / weight);
      squares += record.m_dGoodness * deviation * (record.*value - m_mean);
    }
    m_deviation = squares > 0.0 ? std::sqrt(squares / weight) : 0.0;
  }

  // Both are 1 at best: for a value like the others, and for an uncertainty far below theirs.
  double Likeness(const Record& record) const {
    return m_deviation > 0.0
               ? CSpectrumFunction::Gaussian(record.*m_value, m_mean, m_deviation, 1.0, 0)
               : 1.0;
  }
  double Certainty(const Record& record) const {
    return record.*m_value == 0.0 ? 1.0 : std::exp(-(record.*m_value) / m_mean);
  }

 private:
  double Record::*m_value;
  double m_mean = 0.0;
  double m_deviation = 0.0;
};

void WeighByConsistency(KirnRecords& records, bool isFragmentSpectrum) {
  constexpr double kLeastFactor = 0.1;
  const bool hasTails = HasTail(records.front());
  const Population sigma(records, hasTails ? &Record::SigmaEMG : &Record::SigmaGaussian);
  const Population sdMass(records,
                          hasTails ? &Record::VarMassMIsoEMG : &Record::VarMassMIsoGaussian);
  const Population sdSigma(records, hasTails ? &Record::VarSigmaEMG : &Record::VarSigmaGaussian);
  const Population tau(records, &Record::TauEMG);
  const Population sdTau(records, &Record::VarTauEMG);

  for (Record& record : records) {
    const double ofPeak = sigma.Likeness(record) * sdMass.Certainty(record);
    const double ofWidth = sdSigma.Certainty(record);
    const double factor =
        hasTails ? ofPeak * tau.Likeness(record) * std::pow(ofWidth * sdTau.Certainty(record), 0.25)
        : isFragmentSpectrum ? ofWidth
                             : ofPeak * std::sqrt(ofWidth);
    record.m_dGoodness *= factor > kLeastFactor ? factor : kLeastFactor;
  }
}

}  // namespace

void CalcGoodness(KirnRecords& records, std::span<const double> measured,
                  std::span<const double> simulated, const KirnSettings& settings) {
  constexpr double kClearFirstPeak = 10.0;  // a signal-to-noise ratio
  constexpr double kScale = 10.0;
  constexpr double kMayBeMissing = 0.1;
  for (Record& record : records) {
    Grade grade = GradeFit(record, measured, simulated);
    if ((HasTail(record) || settings.kind.IsFragmentSpectrum()) &&
        record.ACSNRatio < kClearFirstPeak) {
      grade.ofFit *= record.ACSNRatio / kClearFirstPeak;
    }
    if (grade.missing > kMayBeMissing && !settings.kind.IsFragmentSpectrum())
      record.Set_TrustCharge(false);
    record.Set_Goodness(FiniteOrZero(kScale * grade.ofFit));
    record.Set_GoodnessAlt({grade.ofArea, grade.ofFit});
  }
  if (settings.kind.fragments != KirnKind::Fragments::kNone) MarkFragments(records, settings);
  if (settings.removesFragments)
    std::erase_if(records, [](const Record& record) { return record.IsPSD; });
  if (!records.empty()) WeighByConsistency(records, settings.kind.IsFragmentSpectrum());
}

void CalcGoodnessHalvorn(KirnRecords& records, std::span<const double> measured,
                         std::span<const double> simulated) {
  constexpr double kTrustedGoodness = 25.0;
  for (Record& record : records) {
    Grade grade = GradeFit(record, measured, simulated);
    // In ion traps peaks are from 0.25 to 0.5 m/z wide.
    if (record.m_dWidth > 0.5) grade.ofFit *= 0.1;
    if (record.m_dWidth > 0.65) grade.ofFit *= 0.1;
    if (record.m_dWidth < 0.25) grade.ofFit *= 0.2;
    if (record.m_dWidth < 0.2) grade.ofFit *= 0.2;
    record.Set_Goodness(grade.ofFit);
    record.Set_GoodnessAlt({grade.ofArea, grade.ofFit});
    if (grade.ofFit < kTrustedGoodness) record.Set_TrustCharge(false);
  }
}

}  // namespace ZELM::QTX::internal
