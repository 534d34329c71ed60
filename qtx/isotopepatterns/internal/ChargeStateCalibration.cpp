/*
 * Tunes one constant of a calibration so that neutral masses agree better, with no reference
 * masses. Candidates for comparison come from two sources: the charge states within each compound,
 * or pairs of patterns whose neutral masses lie about one residue apart. A trial object copies the
 * peaks and the calibrator, and works as a function from the constant to the remaining
 * disagreement, which Apply minimises over the range the calibrator allows. Only when the gain is
 * convincing do the caller's calibrator and result change, and then together. Peaks are referred
 * to throughout by their index in the result, so its order must stay the same from the neutral
 * mass map to the end of Apply.
 */
#include "qtx/isotopepatterns/internal/ChargeStateCalibration.h"

#include <cmath>
#include <limits>
#include <set>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/isotopepatterns/internal/PeakSearch.h"
#include "qtx/numerics/fits/BrentSolver.h"
#include "qtx/numerics/fits/MedFit.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {
namespace internal {
namespace {

// Shared by DistCAL and COFICal, which therefore fit different constants to the same kind of
// pairs.
std::vector<MatchedDistance> MatchResidues(const CKirnResult& result, const NeutralMassMap& masses,
                                           GroupingTolerance tolerance) {
  std::vector<double> residues;
  DistanceTrial::GetAminoAcidDefaultDistances(residues);
  return FindMatchingDistances(result, masses, residues, tolerance);
}

// Compounds that only seem to be one, and distances that are near that of a residue by chance, also
// come closer with some constant. The right one brings most deviations, which are relative to the
// mass, down to the precision of the masses.
bool IsConvincing(const std::vector<double>& before, const std::vector<double>& after) {
  constexpr double kPrecision = 5e-6, kLeastGain = 2.0, kMost = 0.75;
  std::vector<double> scratch;
  const double remaining = Quantile(after, kMost, scratch);
  return remaining < kPrecision && kLeastGain * remaining < Quantile(before, kMost, scratch);
}

}  // namespace

NeutralMassMap CalcNeutralMassMap(const CKirnResult& result, const ChargeCarrier& carrier) {
  NeutralMassMap masses;
  for (unsigned int i = 0; i < result.Size(); ++i) {
    const tagKirnFinderResult& peak = result.GetResultRef()[i];
    const double mass = carrier.NeutralMass(peak.m_dMass, peak.Charge);
    // The division by a charge of 0 or a bad m/z can give a mass that is not finite. Such entries
    // must stay out, since a NaN would break the order that the sort relies on. The index i is
    // kept because sorting loses the place in the result.
    if (peak.m_bMass && peak.m_bCharge && peak.Charge != 0 && std::isfinite(mass))
      masses.emplace_back(mass, i);
  }
  // Pairs compare by mass first, and by index where masses are equal. The search for distances
  // needs this order to end its inner loop early.
  std::ranges::sort(masses);
  return masses;
}

// For each strong enough pattern it walks up the ascending masses, as far as the longest distance
// reaches, and keeps the partners of equal charge that fit a distance. A pattern can take part in
// several matches.
std::vector<MatchedDistance> FindMatchingDistances(const CKirnResult& result,
                                                   const NeutralMassMap& masses,
                                                   const std::vector<double>& distances,
                                                   GroupingTolerance tolerance) {
  constexpr double kMargin = 0.5, kLeastSNRatio = 4.0;
  // The minimum and maximum of an empty range are undefined, so this has to come first.
  if (distances.empty()) return {};
  const auto [shortest, longest] = std::ranges::minmax(distances);
  std::vector<MatchedDistance> matches;
  std::vector<double> deviations;
  for (auto a = masses.begin(); a != masses.end(); ++a) {
    const tagKirnFinderResult& lighter = result.GetResultRef()[a->second];
    // Written as a negation so that a ratio of NaN is skipped as well.
    if (!(lighter.m_dSNRatio > kLeastSNRatio)) continue;
    // With residue distances up to 242.021834 the walk ends at a difference of 242.521834. The
    // start at a itself does no harm there: its difference of 0 is below 57.021464 - 0.5 and is
    // passed over.
    for (auto b = a; b != masses.end() && b->first - a->first < longest + kMargin; ++b) {
      const tagKirnFinderResult& heavier = result.GetResultRef()[b->second];
      const double measured = b->first - a->first;
      if (measured <= shortest - kMargin || !(heavier.m_dSNRatio > kLeastSNRatio) ||
          heavier.Charge != lighter.Charge)
        continue;
      const auto deviationOf = [&](double distance) { return std::abs(measured - distance); };
      // The first minimum found wins, and the list is read from its end, so on a tie the later
      // distance is taken, which is the longer one in an ascending list. A measured 128.080 misses
      // 128.058578 by 0.021 and 128.094963 by 0.015, and so goes to the latter.
      const double nearest =
          *std::ranges::min_element(distances.rbegin(), distances.rend(), {}, deviationOf);
      // The tolerance is taken at the heavier mass. At 10 ppm and 2000 Da it is 0.02 Da, unless
      // the absolute tolerance is larger.
      if (!(deviationOf(nearest) <= tolerance.At(b->first))) continue;
      matches.push_back({a->second, b->second, nearest});
      deviations.push_back(deviationOf(nearest));
    }
  }

  double median = 0.0;
  CMedFit().medfit(deviations, static_cast<int>(deviations.size()), &median, 0.5);
  std::vector<MatchedDistance> better;
  for (std::size_t k = 0; k < matches.size(); ++k) {
    // The comparison is strict, so matches right at the median go too, and of seven matches at
    // most three remain. The four that one constant needs thus take at least eight matches here.
    if (deviations[k] < median) better.push_back(matches[k]);
  }
  return better;
}

// The calibrator is held as a copy of the one that the m/z values belong to. Apply relies on that:
// it overwrites the caller's calibrator and still needs the old one to convert from.
CalibrationTrial::CalibrationTrial(const CKirnResult& result, const CCalibrator& calibrator,
                                   ChargeCarrier carrier, Constant constant)
    : m_moves(result.Size()), m_calibrator(calibrator), m_carrier(carrier), m_constant(constant) {
  for (const tagKirnFinderResult& peak : result.GetResultRef()) {
    m_mz.push_back(peak.m_dMass);
    m_charges.push_back(peak.Charge);
    m_intensities.push_back(peak.m_dIntensity);
  }
  for (const CKirnDeconvolutionResults& compound : result.GetDeconvolutionResultsRef()) {
    // A pattern alone in its compound, or in no compound, keeps false and so its original m/z in
    // every trial.
    for (const unsigned int i : compound.Get_PeakIndicesConstRef())
      m_moves[i] = compound.Get_PeakIndicesSize() > 1;
  }
}

// Changes a copy, in which the other constants stay as they were.
CCalibrator CalibrationTrial::WithConstant(double constant) const {
  CCalibrator trial = m_calibrator;
  if (m_constant == Constant::kDeCAL) {
    trial.Set_DeCALConstant(constant);
  } else {
    trial.Set_DistCALConstant(constant);
  }
  return trial;
}

// Each trial starts again from the original m/z values and the original calibrator, so the result
// depends on the constant alone and not on the trials before it. One failed conversion makes the
// whole vector empty, which callers must check before they index it.
std::vector<double> CalibrationTrial::NeutralMasses(const CCalibrator& trial) const {
  std::vector<double> masses = m_mz;
  for (std::size_t i = 0; i < masses.size(); ++i) {
    if (m_moves[i] &&
        CCalibrationTools().RecalibrateMass(masses[i], m_calibrator, trial) != CQTXError::QTX_OK) {
      return {};
    }
    masses[i] = m_carrier.NeutralMass(masses[i], m_charges[i]);
  }
  return masses;
}

double CalibrationTrial::operator()(double constant) const {
  const std::vector<double> masses = NeutralMasses(WithConstant(constant));
  // The largest double makes a constant that cannot be applied look worst, so that the
  // minimisation turns away from it.
  return masses.empty() ? std::numeric_limits<double>::max() : Measure(masses);
}

void CalibrationTrial::operator()(const std::vector<double>& constants,
                                  std::vector<double>& values) const {
  // Only ever grows the output; values beyond the number of constants keep what they held.
  values.resize(std::max(values.size(), constants.size()));
  for (std::size_t k = 0; k < constants.size(); ++k) values[k] = (*this)(constants[k]);
}

// The score is untouched when there is no range. Otherwise it is the measure of the state that is
// kept, whether old or new, or 0 where nothing could be compared.
bool CalibrationTrial::Apply(CKirnResult& result, CCalibrator& calibrator, double& score) const {
  constexpr double kTolerance = 0.01;
  double low = 0.0, high = 0.0;
  const auto code = m_constant == Constant::kDeCAL
                        ? m_calibrator.Get_DeCALConstantRange(low, high)
                        : m_calibrator.Get_DistCALConstantRange(low, high);
  if (code != CQTXError::QTX_OK) return false;
  score = 0.0;
  if (!HasEvidence()) return true;

  double best = 0.0;
  int error = CQTXError::QTX_OK;
  CBrentSolver().Minimize(low, high, *this, kTolerance, best, error);
  const CCalibrator trial = WithConstant(best);
  const std::vector<double> before = NeutralMasses(m_calibrator), after = NeutralMasses(trial);
  if (after.empty()) return true;
  // A minimum exists for random pairs too, so finding one proves nothing; the relative deviations
  // before and after decide.
  const bool isBetter = IsConvincing(Deviations(before), Deviations(after));
  score = Measure(isBetter ? after : before);
  if (!isBetter) return true;
  calibrator = trial;
  // Converts from the old calibration to the new one, which works because m_calibrator was not
  // changed by the line above.
  CCalibrationTools().Recalibrate(result, m_calibrator, calibrator);
  return true;
}

void DistanceTrial::GetAminoAcidDefaultDistances(std::vector<double>& distances) {
  // Replaces whatever the vector held. Some entries are close: 113.047678 and 113.084064 lie 0.036
  // apart, so an error of more than 0.018 towards the other assigns a pair to the wrong one.
  distances = {57.021464,  71.037114,  87.032028,  97.052764,  99.068414,  101.047678,
               103.009184, 113.047678, 113.084064, 114.042927, 115.026943, 128.058578,
               128.094963, 129.042593, 131.040485, 137.058912, 147.068414, 156.101111,
               163.063329, 165.990534, 180.006184, 186.079313, 242.021834};
}

// The variance of a mass falls with its intensity.
double DistanceTrial::WeightOf(const MatchedDistance& match) const {
  return 1.0 / (1.0 / m_intensities[match.lighter] + 1.0 / m_intensities[match.heavier]);
}

// A pair of which neither pattern moves misses its distance by the same amount for every constant,
// and one without weight has no say, so neither counts as evidence.
bool DistanceTrial::HasEvidence() const {
  return std::ranges::count_if(m_matches, [&](const MatchedDistance& match) {
           return WeightOf(match) > 0.0 && (m_moves[match.lighter] || m_moves[match.heavier]);
         }) >= kLeastComparisons;
}

std::vector<double> DistanceTrial::Deviations(const std::vector<double>& neutralMasses) const {
  std::vector<double> deviations;
  for (const MatchedDistance& match : m_matches) {
    const double heavier = neutralMasses[match.heavier];
    deviations.push_back(
        std::abs(std::abs(heavier - neutralMasses[match.lighter]) - match.distance) / heavier);
  }
  return deviations;
}

double DistanceTrial::Measure(const std::vector<double>& neutralMasses) const {
  WeightedSpread squares;
  for (const MatchedDistance& match : m_matches) {
    const double measured = std::abs(neutralMasses[match.heavier] - neutralMasses[match.lighter]);
    // For DistCAL the weight also grows with the square of the distance: a pair 114 Da apart
    // counts four times as much as one 57 Da apart with the same intensities.
    squares.Add(std::pow(measured - match.distance, 2),
                WeightOf(match) * (m_favoursLongDistances ? measured * measured : 1.0));
  }
  return squares.Mean();
}

CDeconvolution::E_ERRORCODES DeCAL(CKirnResult& result, CCalibrator& calibrator,
                                   ChargeCarrier carrier, double& spread) {
  const bool hasRange =
      CDeCALFunctor(result, calibrator, carrier).Apply(result, calibrator, spread);
  return hasRange ? CDeconvolution::DECONV_OK : CDeconvolution::DECONV_NO_DECAL_RANGE;
}

CDeconvolution::E_ERRORCODES DistCAL(CKirnResult& result, const NeutralMassMap& masses,
                                     CCalibrator& calibrator, ChargeCarrier carrier,
                                     GroupingTolerance tolerance) {
  const std::vector<MatchedDistance> matches = MatchResidues(result, masses, tolerance);
  // Checked before a trial is built, to report the lack of pairs. Four pairs of which too few can
  // move still give DECONV_OK, with nothing changed.
  if (std::ssize(matches) < CalibrationTrial::kLeastComparisons)
    return CDeconvolution::DECONV_TOO_FEW_DISTANCES;
  double score = 0.0;
  const bool hasRange =
      CDistCALFunctor(result, calibrator, matches, carrier).Apply(result, calibrator, score);
  return hasRange ? CDeconvolution::DECONV_OK : CDeconvolution::DECONV_NO_DISTCAL_RANGE;
}

// Tunes the DeCAL constant from distances, hence the error code of that range. Too few matches are
// no error here: Apply then leaves everything in place and succeeds.
CDeconvolution::E_ERRORCODES COFICal(CKirnResult& result, const NeutralMassMap& masses,
                                     CCalibrator& calibrator, ChargeCarrier carrier,
                                     GroupingTolerance tolerance) {
  double score = 0.0;
  const bool hasRange =
      CCOFIFunctor(result, calibrator, MatchResidues(result, masses, tolerance), carrier)
          .Apply(result, calibrator, score);
  return hasRange ? CDeconvolution::DECONV_OK : CDeconvolution::DECONV_NO_DECAL_RANGE;
}

}  // namespace internal

CDeCALFunctor::CDeCALFunctor(const CKirnResult& result, const CCalibrator& calibrator,
                             internal::ChargeCarrier carrier)
    : CalibrationTrial(result, calibrator, carrier, Constant::kDeCAL) {
  for (const CKirnDeconvolutionResults& compound : result.GetDeconvolutionResultsRef()) {
    std::set<double> charges;
    for (const unsigned int i : compound.Get_PeakIndicesConstRef()) {
      // Charges count once by magnitude, and only with a positive intensity, since a pattern
      // without weight cannot contribute to the spread.
      if (m_intensities[i] > 0.0) charges.insert(std::abs(m_charges[i]));
    }
    if (charges.size() < 2) continue;
    m_compounds.push_back(compound.Get_PeakIndicesConstRef());
    // The first charge is the reference for the others: charges 2, 3, 3 and 4 give two
    // comparisons.
    m_comparisons += std::ssize(charges) - 1;
  }
}

bool CDeCALFunctor::HasEvidence() const {
  constexpr std::ptrdiff_t kLeastChargeStates = 2;  // beyond the first of each compound
  // One compound with three charges is enough, or two compounds with two each. A single pair of
  // charges could be brought together by a wrong constant with nothing to contradict it.
  return m_comparisons >= kLeastChargeStates;
}

internal::WeightedSpread CDeCALFunctor::SpreadOf(const std::vector<unsigned int>& patterns,
                                                 const std::vector<double>& neutralMasses) const {
  internal::WeightedSpread masses;
  // Subtracting the first mass leaves the spread as it is, and keeps the numbers small, so that
  // squares of large masses do not swamp differences of millidaltons. The list must not be empty,
  // which the constructor ensures.
  for (const unsigned int i : patterns)
    masses.Add(neutralMasses[i] - neutralMasses[patterns.front()], m_intensities[i]);
  return masses;
}

double CDeCALFunctor::Measure(const std::vector<double>& neutralMasses) const {
  internal::WeightedSpread variances;
  for (const std::vector<unsigned int>& patterns : m_compounds) {
    const internal::WeightedSpread masses = SpreadOf(patterns, neutralMasses);
    const double count = static_cast<double>(patterns.size());
    // The factor corrects for the mean being taken from the same patterns: it is 2 for two
    // patterns and 1.5 for three. The count is at least 2, as each compound kept has two charges,
    // so the divisor is never 0. The total intensity of a compound is its weight.
    variances.Add(std::pow(masses.StdDev(), 2) * count / (count - 1.0), masses.Weights());
  }
  return variances.Weights() != 0.0 ? std::sqrt(variances.Mean()) : 0.0;
}

std::vector<double> CDeCALFunctor::Deviations(const std::vector<double>& neutralMasses) const {
  std::vector<double> deviations;
  for (const std::vector<unsigned int>& patterns : m_compounds) {
    // Relative to the first mass of the compound, since the precision that IsConvincing asks for
    // is relative; Measure stays in daltons.
    deviations.push_back(SpreadOf(patterns, neutralMasses).StdDev() /
                         neutralMasses[patterns.front()]);
  }
  return deviations;
}

}  // namespace ZELM::QTX
