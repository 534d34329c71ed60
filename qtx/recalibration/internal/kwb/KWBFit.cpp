#include "qtx/recalibration/internal/kwb/KWBFit.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/datainput/ColumnDumps.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/numerics/fits/PolynomFit.h"
#include "qtx/numerics/functions/internal/PolynomialElements.h"
#include "qtx/recalibration/ReCalibrationControl.h"

// The masses of a calibrated spectrum keep an error that is a property of the instrument: the same
// function of the mass on every spot. What a spot adds of its own, a flight path and a start of the
// clock, its calibration takes off; but the calibration also swallows a part of the common error,
// and how much depends on the correction that it is made under. So both are found in turn:
//
// 1. Each spot is calibrated by its most intense peaks near the reference masses.
// 2. FindC2Value(): without a quadratic term, the spots leave errors of their flight times that are
//    a parabola over the root of the mass. Its curvature is the quadratic term that all start from.
// 3. GeneratePolynomial(): each spot is recalibrated under the polynomial so far, and a new one is
//    fitted to the differences that remain in all spots together. The passes end when two
//    polynomials agree within a tenth of a ppm.
//
// The numbers of searches and passes are bounds for spots that never settle.
namespace ZELM::QTX::internal {
namespace {

using Control = CReCalibrationControl;
using Vector = std::vector<double>;

constexpr int kQuadraticBaseMode = 2;

// Always order + 1 coefficients. The powers of masses that lie close together hardly differ, and
// without their small singular values even a high order does not follow the noise. The polynomial
// of CPolynomFit, which moves such masses to zero first, does; the spots are calibrated under it in
// the next pass, and the passes would run away.
Vector PolyFit(unsigned int order, const Vector& x, const Vector& y) {
  const std::size_t terms = std::size_t{order} + 1;
  PowerFit fit(x, y, Vector(x.size(), 1.0), std::min(terms, x.size()), false);
  fit.coefficients.resize(terms);
  return fit.coefficients;
}

class RootMeanSquare {
 public:
  void Add(double value) {
    m_sum += value * value;
    ++m_count;
  }
  unsigned int Count() const { return m_count; }
  double Value() const { return m_count == 0 ? 0.0 : std::sqrt(m_sum / m_count); }

 private:
  double m_sum = 0.0;
  unsigned int m_count = 0;
};

// The indices from begin to end of the run of ascending masses around the start mass that has no
// gap; a single mass is no run.
std::pair<std::size_t, std::size_t> RunWithoutGaps(const Vector& masses, const MassGaps& gaps) {
  std::size_t low =
      std::lower_bound(masses.begin(), masses.end() - 1, gaps.startMass) - masses.begin();
  std::size_t high = low;
  while (low > 0 && masses[low] - masses[low - 1] < gaps.At(masses[low])) --low;
  while (high + 1 < masses.size() && masses[high + 1] - masses[high] < gaps.At(masses[high]))
    ++high;
  return {low, low < high ? high + 1 : low};
}

// By the reference masses, and with a fit that is linear already for a few hundred mass units.
int RecalibrateByReferences(const Vector& references, double startErrorPPM, unsigned int iterations,
                            Vector masses, CCalibrator& calibrator) {
  Control control;
  control.Set_DeltaM(100.0, 300.0);
  control.Set_InitialMassErrorPPM(startErrorPPM);
  control.Set_NumberOfIterations(iterations, 30.0, 50.0);
  control.Set_ReferenceMasses(Control::INTERNAL_LIST, references);
  return control.Recalibrate(Control::REFERENCES, masses, calibrator);
}

// What a calibration leaves of the flight times of a spot's calibrants.
struct TimeErrors {
  double timeOffset;  // of that calibration
  Vector roots;       // of the reference masses
  Vector times;
  Vector masses;
  double residual = 0.0;
};

}  // namespace

double ErrorPolynomial::At(double mass) const {
  if (mass < low - 1e-8 || mass > high + 1e-8) return 0.0;
  double sum = 0.0;
  for (std::size_t k = coefficients.size(); k-- > 0;) sum = sum * mass + coefficients[k];
  return sum;
}

CTOFCalibrationConstants PlainTOFConstants(const CCalibrator& calibrator) {
  CTOFCalibrationConstants constants;
  UseTOFConstants(calibrator, [&](const auto&, const auto& law) { constants = law; });
  constants.m_nCalibMode = kQuadraticBaseMode;
  return constants;
}

bool RecalibrateRoughly(const KWBSettings& settings, const Vector& references,
                        CalibrantSpot& spot) {
  constexpr double kDefaultErrorPPM = 300.0;
  Vector times;
  spot.calibrator->MassToRaw(spot.masses, times);
  CCalibrator& calibrator = spot.calibrator.emplace(PlainTOFConstants(*spot.calibrator));
  calibrator.RawToMass(times, spot.masses);
  const double window = settings.initialErrorPPM.value_or(kDefaultErrorPPM);
  return RecalibrateByReferences(references, window, 1, spot.masses, calibrator) ==
             Control::kRecalibrated &&
         calibrator.RawToMass(times, spot.masses) == CQTXError::QTX_OK;
}

SpotError CalcSpotError(const KWBSettings& settings, const CalibrantSpot& spot,
                        const Vector& references, const CKWBData& correction, double tolerance,
                        double startErrorPPM, int& result) {
  constexpr unsigned int kIterations = 20;
  CCalibrator calibrator = *spot.calibrator;
  Vector times, masses;
  calibrator.MassToRaw(spot.masses, times);
  calibrator.SetKWBData(correction);
  calibrator.RawToMass(times, masses);
  result = RecalibrateByReferences(references, startErrorPPM, kIterations, masses, calibrator);
  calibrator.RawToMass(times, masses);

  SpotError error;
  for (const double reference : references) {
    for (const double mass : masses) {
      if (!(std::abs(reference - mass) < tolerance && settings.IsInRange(reference))) continue;
      error.ppm += std::abs(reference - mass) / reference * 1e6;
      ++error.count;
    }
  }
  if (error.count > 0) error.ppm /= error.count;
  return error;
}

KWBFit::KWBFit(const KWBSettings& settings, const std::vector<CalibrantSpot>& spots,
               const Vector& references, LogText& log)
    : m_settings(settings), m_references(references), m_log(log), m_spotCount(spots.size()) {
  for (std::size_t i = spots.size(); i-- > 0;) {
    if (spots[i].calibrator) m_firstConstants = PlainTOFConstants(*spots[i].calibrator);
  }
  for (std::size_t i = 0; i < spots.size(); ++i) {
    if (auto calibrated = CalibrateSpot(spots[i], i)) m_spots.push_back(*std::move(calibrated));
  }
}

std::optional<KWBFit::CalibratedSpot> KWBFit::CalibrateSpot(const CalibrantSpot& spot,
                                                            std::size_t position) const {
  if (!spot.calibrator) return std::nullopt;
  CCalibrator calibrator = *spot.calibrator;
  Vector masses, intensities, times;
  for (std::size_t i = 0; i < spot.masses.size(); ++i) {
    if (!m_settings.IsInRange(spot.masses[i])) continue;
    masses.push_back(spot.masses[i]);
    intensities.push_back(spot.intensities[i]);
  }
  if (calibrator.MassToRaw(masses, times) != CQTXError::QTX_OK) return std::nullopt;

  Vector pairedTimes, pairedMasses;
  for (const double reference : m_references) {
    double time = 0.0, highest = 0.0;
    for (std::size_t i =
             std::ranges::lower_bound(masses, reference - m_settings.massWindow) - masses.begin();
         i < masses.size() && masses[i] - reference < m_settings.massWindow; ++i) {
      if (!(reference - masses[i] < m_settings.massWindow && intensities[i] > highest)) continue;
      time = times[i];
      highest = intensities[i];
    }
    if (highest == 0.0) continue;
    pairedTimes.push_back(time);
    pairedMasses.push_back(reference);
  }
  // The new polynomial takes the place of the terms of TOF2, and of a correction in use.
  CCalibrator plain(PlainTOFConstants(calibrator));
  if (!plain.Calibrate(pairedTimes, pairedMasses)) return std::nullopt;
  plain.RawToMass(times, masses);
  if (plain.GetCalibrationError() != CQTXError::QTX_OK) return std::nullopt;
  return CalibratedSpot{position, PlainTOFConstants(plain), masses};
}

std::optional<KWBFit::Assignment> KWBFit::ReCalibMasses(const CalibratedSpot& spot,
                                                        const ErrorPolynomial& polynomial,
                                                        double c2) const {
  constexpr double kMargin = 10.0;  // of the range, for masses that are not yet corrected
  constexpr std::size_t kFewestOfSeries = 10;
  Assignment pairs = {spot.position, CCalibrator(spot.constants), {}, {}, {}};
  Vector masses = spot.masses;
  if (polynomial.coefficients.size() > 1) {
    pairs.calibrator.SetKWBData({polynomial.coefficients, spot.constants.m_dQuadraticTerm,
                                 spot.constants.m_dTimeOffset, polynomial.low - kMargin,
                                 polynomial.high + kMargin, true});
    pairs.calibrator.MassToPreciseMass(masses);
  }

  const double window = m_settings.initialErrorPPM.value_or(m_settings.searchTolerancePPM);
  Control control;
  control.Set_ProteinProjectionMode(Control::PROJECT_ON_PPG);
  control.Set_NumberOfIterations(1, 30.0, 50.0);
  control.Set_InitialMassErrorPPM(window);
  control.Define_CalibData(Control::THIRD_CONSTANT, c2);
  if (!m_settings.projectsOnSeries) {
    control.Set_ErrorMode(Control::ACCEPT_ANY_MASS_SHIFT);
    control.Define_CalibFlag(Control::KEEP_THIRD_CONSTANT, true);
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, m_references);
  }
  const auto mode =
      m_settings.projectsOnSeries ? Control::PROJECTIONS_ROBUST_PINNED : Control::REFERENCES;
  if (control.Recalibrate(mode, masses, pairs.calibrator) == Control::kFailed) {
    m_log.Line("ERROR: ReCalibMasses failed\n", control.ReCalibLog());
    return std::nullopt;
  }

  std::vector<unsigned int> positions;
  Vector deviations;
  double meanDeviation = 0.0;
  control.Get_AssignedMasses(Control::ACTIVE_LIST, window, pairs.measured, pairs.recalibrated,
                             pairs.references, positions, deviations, meanDeviation);
  // Fewer members of the series than the control fits leave the spot with the new quadratic term
  // alone, and its masses far off.
  if (m_settings.projectsOnSeries && pairs.references.size() < kFewestOfSeries) {
    return Assignment{spot.position, pairs.calibrator, {}, {}, {}};
  }
  if (m_settings.gaps && pairs.references.size() > 2) {
    const auto [begin, end] = RunWithoutGaps(pairs.references, *m_settings.gaps);
    for (Vector* list : {&pairs.measured, &pairs.recalibrated, &pairs.references}) {
      *list = Vector(list->begin() + begin, list->begin() + end);
    }
  }
  pairs.calibrator.PreciseMassToMass(pairs.measured);
  pairs.calibrator.PreciseMassToMass(pairs.recalibrated);
  return pairs;
}

std::optional<std::vector<KWBFit::Assignment>> KWBFit::RecalibrateSpots(
    const ErrorPolynomial& polynomial, double c2, const char* step) const {
  std::vector<Assignment> assignments;
  for (const CalibratedSpot& spot : m_spots) {
    auto assignment = ReCalibMasses(spot, polynomial, c2);
    if (!assignment) {
      m_log.Line("ERROR: ReCalibMasses failed in ", step);
      return std::nullopt;
    }
    assignments.push_back(*std::move(assignment));
  }
  return assignments;
}

// Calibrated without a quadratic term, the spots leave errors of their flight times that are a
// parabola over the root of the mass. Spots that fit it badly are dropped until it settles.
bool KWBFit::FindC2Value(Result& result) const {
  constexpr int kMostFits = 10;
  constexpr double kWorstResidual = 1.2;  // relative to the mean
  result.c2 = 0.0;
  const auto assignments = RecalibrateSpots(result.polynomial, 0.0, "FindC2Values ");
  if (!assignments) return false;
  std::vector<TimeErrors> spots;
  for (const Assignment& pairs : *assignments) {
    if (pairs.references.empty()) continue;
    TimeErrors& errors = spots.emplace_back();
    errors.timeOffset = PlainTOFConstants(pairs.calibrator).m_dTimeOffset;
    for (std::size_t i = 0; i < pairs.references.size(); ++i) {
      const double reference = pairs.references[i];
      errors.roots.push_back(std::sqrt(reference));
      errors.times.push_back(pairs.calibrator.MassToRaw(pairs.recalibrated[i]) -
                             pairs.calibrator.MassToRaw(reference));
      errors.masses.push_back(reference - pairs.recalibrated[i]);
    }
  }

  const std::size_t fewestSpots = spots.size() / 3;
  for (int fit = 0; fit < kMostFits && spots.size() > fewestSpots; ++fit) {
    Vector roots, times, masses;
    for (const TimeErrors& spot : spots) {
      roots.insert(roots.end(), spot.roots.begin(), spot.roots.end());
      times.insert(times.end(), spot.times.begin(), spot.times.end());
      masses.insert(masses.end(), spot.masses.begin(), spot.masses.end());
    }
    if (m_settings.writeLevel >= KWBSettings::kWritesTimeErrors) {
      dump_xyzdata(m_settings.FileName("fitT").c_str(), roots, times, masses);
    }
    const Vector coefficients = PolyFit(2, roots, times);
    const Polynomial parabola(coefficients);
    double meanResidual = 0.0;
    result.c0 = coefficients[0];
    for (TimeErrors& spot : spots) {
      RootMeanSquare residual;
      for (std::size_t i = 0; i < spot.roots.size(); ++i)
        residual.Add(parabola.Value(spot.roots[i]) - spot.times[i]);
      spot.residual = residual.Value();
      meanResidual += spot.residual / spots.size();
      result.c0 += spot.timeOffset / spots.size();
    }
    std::erase_if(spots, [&](const TimeErrors& spot) {
      return spot.residual > kWorstResidual * meanResidual;
    });
    if (std::abs(std::exchange(result.c2, coefficients[2]) - coefficients[2]) < 1e-6) break;
  }
  return true;
}

// One pass, which replaces the polynomial and the errors of the spots.
bool KWBFit::GeneratePolynomial(Result& result) const {
  const auto spots = RecalibrateSpots(result.polynomial, result.c2, "GeneratePolynomial");
  if (!spots) return false;
  result.spots = MeasureErrors(*spots, result.polynomial);
  result.polynomial = FitPolynomial(*spots);
  return true;
}

// Under the polynomial with which the spots were recalibrated. The log and the files get the errors
// of all calibrants: as they were measured, corrected, and what the polynomial does not explain.
std::vector<SpotError> KWBFit::MeasureErrors(const std::vector<Assignment>& spots,
                                             const ErrorPolynomial& polynomial) const {
  std::vector<SpotError> spotErrors(m_spotCount);
  RootMeanSquare measured, corrected, unexplained;
  std::vector<RootMeanSquare> correctedAt(m_references.size()), unexplainedAt(m_references.size());
  for (const Assignment& pairs : spots) {
    RootMeanSquare ofSpot;
    for (std::size_t i = 0; i < pairs.references.size(); ++i) {
      const double reference = pairs.references[i], recalibrated = pairs.recalibrated[i];
      if (reference <= 1.0) continue;
      const double ppm = 1e6 / reference;
      const double error = (pairs.calibrator.MassToPreciseMass(recalibrated) - reference) * ppm;
      const double rest = (recalibrated - reference - polynomial.At(reference)) * ppm;
      const std::int64_t k = NearestIndex(m_references, reference);
      measured.Add((pairs.measured[i] - reference) * ppm);
      for (RootMeanSquare* sum : {&ofSpot, &corrected, &correctedAt[k]}) sum->Add(error);
      for (RootMeanSquare* sum : {&unexplained, &unexplainedAt[k]}) sum->Add(rest);
    }
    spotErrors[pairs.position] = {ofSpot.Value(), ofSpot.Count(),
                                  PlainTOFConstants(pairs.calibrator)};
  }
  m_log.Write(" Sumerror1=", measured.Value(), "  Sumerror2=", corrected.Value(),
              "   Sumerror3=", unexplained.Value(), " ");
  if (m_settings.writeLevel >= KWBSettings::kWritesPairs) {
    Vector errors, rests;
    for (const RootMeanSquare& sum : correctedAt) errors.push_back(sum.Value());
    for (const RootMeanSquare& sum : unexplainedAt) rests.push_back(sum.Value());
    dump_xyzdata(m_settings.FileName("indexDiff").c_str(), m_references, errors, rests);
  }
  return spotErrors;
}

// Over the range of the reference masses that were found in enough spots.
ErrorPolynomial KWBFit::FitPolynomial(const std::vector<Assignment>& spots) const {
  constexpr double kSameMass = 0.2;
  constexpr double kMargin = 1.0;
  Vector references, measured, differences;
  for (const Assignment& pairs : spots) {
    for (std::size_t i = 0; i < pairs.references.size(); ++i) {
      references.push_back(pairs.references[i]);
      measured.push_back(pairs.measured[i]);
      differences.push_back(pairs.recalibrated[i] - pairs.references[i]);
    }
  }
  if (m_settings.writeLevel >= KWBSettings::kWritesPairs) {
    dump_xyzdata(m_settings.FileName("massDiffData").c_str(), measured, differences, references);
  }

  std::vector<unsigned int> counts(m_references.size());
  for (const double reference : references) {
    const auto k =
        std::ranges::lower_bound(m_references, reference + kSameMass) - m_references.begin() - 1;
    if (k >= 0 && reference - m_references[k] < kSameMass) ++counts[k];
  }
  Vector covered;
  for (std::size_t k = 0; k < counts.size(); ++k) {
    if (counts[k] >= m_settings.minSignalsInFit) covered.push_back(m_references[k]);
  }
  if (covered.empty()) covered = {m_references.front()};
  const double low = covered.front() - kMargin;
  const double high = covered.back() + kMargin;

  Vector x, y;
  for (std::size_t i = 0; i < references.size(); ++i) {
    if (references[i] <= low || references[i] >= high) continue;
    x.push_back(references[i]);
    y.push_back(differences[i]);
  }
  const auto [lightest, heaviest] =
      std::ranges::minmax(references.empty() ? Vector{0.0} : references);
  m_log.Write("old min,max=", lightest, " ", heaviest, " new min,max=", low, " ", high,
              " Len=", references.size(), "  uLen=", x.size(), " ");
  return {low, high, PolyFit(m_settings.order, x, y)};
}

// A fit on the polymer series finds a quadratic term of its own, whatever it started from.
void KWBFit::TakeMeanConstants(Result& result) const {
  double offsets = 0.0, quadraticTerms = 0.0;
  int count = 0;
  for (const SpotError& spot : result.spots) {
    if (spot.count == 0) continue;
    offsets += spot.constants.m_dTimeOffset;
    quadraticTerms += spot.constants.m_dQuadraticTerm;
    ++count;
  }
  if (count == 0) return;
  result.c0 = offsets / count;
  result.c2 = quadraticTerms / count;
}

// The root mean square of the difference in ppm, over the whole masses in the range of the second.
double KWBFit::Difference(const ErrorPolynomial& before, const ErrorPolynomial& after) const {
  constexpr double kMostMasses = 1e6;
  const double low = std::trunc(after.low + 1.0);
  const double high = after.high > 1.0 ? std::trunc(after.high - 1.0) : 0.0;
  Vector masses, oldErrors, newErrors;
  RootMeanSquare difference;
  for (int i = 0; i < std::min(high - low, kMostMasses); ++i) {
    const double mass = masses.emplace_back(low + i);
    difference.Add(oldErrors.emplace_back(before.PPMAt(mass)) -
                   newErrors.emplace_back(after.PPMAt(mass)));
  }
  if (m_settings.writeLevel >= KWBSettings::kWritesPairs) {
    dump_xyzdata(m_settings.FileName("funcDiff").c_str(), masses, oldErrors, newErrors);
  }
  return high == 0.0 ? 1e10 : difference.Value();
}

std::optional<KWBFit::Result> KWBFit::Run() const {
  constexpr int kSearches = 4;
  constexpr int kFewestPasses = 3, kMostPasses = 10;
  constexpr double kSettledPPM = 0.1;
  Result result;
  if (!m_settings.searchesC2) {
    result.c0 = m_firstConstants.m_dTimeOffset;
    result.c2 = m_firstConstants.m_dQuadraticTerm;
  }
  for (int search = 0; m_settings.searchesC2 && search < kSearches; ++search) {
    if (!FindC2Value(result)) return std::nullopt;
    m_log.Line("c2Value = ", result.c2, "   c0Value=", result.c0);
    double change = 0.0;
    for (int pass = 0; pass < kMostPasses && (pass < kFewestPasses || change > kSettledPPM);
         ++pass) {
      const ErrorPolynomial before = result.polynomial;
      if (!GeneratePolynomial(result)) return std::nullopt;
      change = Difference(before, result.polynomial);
      m_log.Line(pass, "   polyDiff=", change);
    }
  }
  if (!GeneratePolynomial(result)) return std::nullopt;
  if (m_settings.projectsOnSeries) TakeMeanConstants(result);
  return result;
}

}  // namespace ZELM::QTX::internal
