#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "qtx/recalibration/ProtSelfCalibration.h"
#include "qtx/recalibration/ReCalibrationControl.h"

// How BEST_METHOD recalibrates. Nobody has told how far off the masses are, or how many of the
// calibrants are really in the spectrum, so several ways are tried and judged by their results:
//
//   1. By the statistics of peptide masses, which need no calibrants, but may settle a whole mass
//      unit off. They are tried from three starting errors.
//   2. By up to three dominant calibrants: the most probable ones far apart. A single fit to them
//      does not need the others, but goes wrong with them.
//   3. By all internal calibrants within a window that narrows, which drops chance matches.
//   4. By the internal calibrants again, starting from the unchanged masses and from the results of
//      1 and 2. That works where the error was too large for 3.
//
// A result scores by how many internal calibrants and typical peptide masses it has, and how
// closely they fit. The best score wins among the results in which no mass has moved too far and
// enough calibrants are found. Unchanged masses compete as well, so that a good list stays as it
// is.
//
// How far apart "far" is, goes by the mass range of the instrument. The numbers were chosen by
// experience; none follows from the method.

namespace ZELM::QTX {
namespace {

using Vector = std::vector<double>;

// The methods in the order in which they are compared. Three more follow, which refine the first
// three by the internal calibrants.
enum MethodIndex : int { kUnchanged, kStatistical, kDominant, kInternal, kFirstRefined };
constexpr int kRefinedMethods = 3;

// Of the calibrants of a list, those that count; the rest may be false matches.
constexpr double kBestFraction = 0.9;

// Shares of the calibrated mass range of the instrument.
constexpr double kShareOfScaling = 0.2;
constexpr double kShareOfLine = 0.3;

constexpr auto kFit = CCalibrator::CALIB_QUADRATIC_ELSE_SCALE;

// 1 at 0, and one half where the value reaches its scale.
double Bell(double value, double scale) {
  return std::exp(-0.69 * (value / scale) * (value / scale));
}

}  // namespace

double CReCalibrationControl::DeviceRange() const {
  return (m_device == WIDE_RANGE_DEVICE ? 4336.098236 : 3987.847052) - 737.502668;
}

void CReCalibrationControl::CompareMethods() {
  m_shrinksBySubtraction = true;
  m_startMass = 1300.0;
  Set_DeltaM(kShareOfScaling * DeviceRange(), kShareOfLine * DeviceRange());
  m_dominant = SelectDominantCalibrants(m_internal);
  ChooseProjections();

  const std::vector<Method> methods = TryMethods();
  int best = kUnchanged;
  for (int i = 0; i < std::ssize(methods); ++i) {
    m_log.Line(i, " ", methods[i].score, " ", methods[i].isValid);
    if (methods[i].isValid && methods[i].score > methods[best].score) best = i;
  }
  if (methods[best].isValid) {
    TakeOver(best, methods[best].calibration);
  } else {
    m_result = kFailed;
    m_failure = NO_VALID_METHOD;
    m_calibrator = m_inputCalibrator;
  }
  FindCalibrants(Search::kNearest, m_initialWindow, m_control, m_recalibrated);
}

// The masses may be off by a whole unit. The projections that score best of these three cases are
// kept, without their outliers.
void CReCalibrationControl::ChooseProjections() {
  constexpr double kAnyError = 3000.0;
  constexpr unsigned int kFewestProjections = 10;
  const Iteration oneFit = {
      Search::kConfirm, m_initialWindow, kFewestProjections, CHECK_MASS_SHIFT, 1, 0.0, kFit};
  Calibrants best;
  double bestScore = -1.0;
  int bestOffset = -1;
  for (const int offset : {-1, 0, 1}) {
    Calibration trial = {m_calibrator,
                         GenerateProjectionMasses(CProtSelfCalibration::kFollowError, kAnyError,
                                                  m_measured, {}, offset),
                         m_measured};
    const double score = Calibrate(oneFit, trial) ? Scoring(m_accuracy, trial.masses) : 0.0;
    if (score <= bestScore) continue;
    best = std::move(trial.calibrants);
    bestScore = score;
    bestOffset = offset;
  }

  Vector errors;
  double error = 0.0;  // a projection that is not assigned counts with that of the one before
  for (const CCalibrant& projection : best) {
    projection.Get_ErrorInPPM(error);
    errors.push_back(error);
  }
  m_projections.clear();
  for (const unsigned int i : SigmaFilter(errors, kBestFraction)) m_projections.push_back(best[i]);
  m_log.Line(" stat shift=", static_cast<std::uint32_t>(bestOffset));
}

std::vector<CReCalibrationControl::Method> CReCalibrationControl::TryMethods() {
  constexpr unsigned int kFewestReferences = 3;
  constexpr unsigned int kMostIterations = 200;
  constexpr double kAccuraciesOfRefinement = 5.5;
  const auto once = [&](Search search) {
    return Iteration{search, m_initialWindow, 1, ACCEPT_ANY_MASS_SHIFT, 1, 0.0, kFit};
  };
  const auto narrowingFrom = [&](double window) {
    return Iteration{
        Search::kNearest, window, kFewestReferences, ACCEPT_ANY_MASS_SHIFT, kMostIterations,
        m_accuracy,       kFit};
  };
  const auto isPlausible = [&](const Method& method) {
    return Check_CalValid(m_initialWindow, m_accuracy, m_measured, method.calibration.masses);
  };
  const auto rate = [&](Method& method, const auto&... label) {
    method.score = Scoring(m_accuracy, method.calibration.masses);
    m_log.Line(label..., method.score, " vRes=", method.isValid);
  };

  std::vector<Method> methods(kFirstRefined + kRefinedMethods, {{m_calibrator, {}, m_measured}});
  Method& unchanged = methods[kUnchanged];
  unchanged.score = Scoring(m_accuracy, m_measured);
  unchanged.isValid = isPlausible(unchanged);
  m_log.Line("orig: origScore=", unchanged.score, " vRes=", unchanged.isValid);

  const struct {
    MethodIndex index;
    const char* label;
    const Calibrants& calibrants;
    Iteration iteration;
  } rows[] = {
      {kInternal, "internal: intScore=", m_internal,
       narrowingFrom(m_initialWindow + 0.5 * m_accuracy)},
      {kDominant, "dominant: domScore=", m_dominant, once(Search::kFirst)},
      {kStatistical, "statistical: statScore=", m_projections, once(Search::kConfirm)},
  };
  for (const auto& row : rows) {
    Method& method = methods[row.index];
    method.calibration.calibrants = row.calibrants;
    const bool isCalibrated = Calibrate(row.iteration, method.calibration);
    method.isValid = isPlausible(method) && isCalibrated;
    rate(method, row.label);
  }

  for (int i = 0; i < kRefinedMethods; ++i) {
    const Calibration& base = methods[i].calibration;
    Method& method = methods[kFirstRefined + i];
    method.calibration = {base.calibrator, m_internal, base.masses};
    Calibrate(narrowingFrom(kAccuraciesOfRefinement * m_accuracy), method.calibration);
    method.isValid = isPlausible(method);
    if (!method.isValid) method.calibration = base;
    rate(method, "iterativ(", kFirstRefined + i, "): iterScore=");
  }
  return methods;
}

void CReCalibrationControl::TakeOver(int index, const Calibration& calibration) {
  m_result = index < kInternal ? kRecalibrated : kRecalibratedIteratively;
  m_calibrator = calibration.calibrator;
  m_recalibrated = calibration.masses;
  if (index == kUnchanged) return;

  m_activeList = index == kStatistical ? PROJECTION_LIST : INTERNAL_LIST;
  if (index == kStatistical) {
    m_projections = calibration.calibrants;
  } else if (index == kDominant) {
    for (const CCalibrant& dominant : calibration.calibrants) {
      const auto isSame = [&](const CCalibrant& calibrant) {
        return std::abs(calibrant.m_mass - dominant.m_mass) < 1e-6;
      };
      if (dominant.m_status == CCalibrant::USED)
        std::ranges::replace_if(m_internal, isSame, dominant);
    }
  } else {
    m_internal = calibration.calibrants;
  }
}

// A result is plausible when no mass has moved by more than maxShift, and enough of the internal
// calibrants are found within the window; dominant ones count most.
bool CReCalibrationControl::Check_CalValid(double maxShift, double window, const Vector& before,
                                           const Vector& after) {
  const auto found = [&](Search search, Calibrants calibrants) {
    return std::ssize(FindCalibrants(search, window, calibrants, after).measured);
  };
  const auto dominant = found(Search::kFirst, m_dominant);
  const auto others = found(Search::kNearest, m_internal) - dominant;
  m_log.Line("check nDom=", dominant, " nNDom=", others);

  for (std::size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
    double shift = before[i] - after[i];
    if (after[i] > 1e-10) shift = shift * 1e6 / after[i];
    if (std::abs(shift) > maxShift) {
      m_failure = MASS_MOVED_TOO_FAR;
      m_log.Line(" check fail m= ", before[i], " ", after[i], " ", maxShift, " ", shift);
      return false;
    }
  }
  const bool isValid =
      (dominant >= 2 && others >= 0) || (dominant >= 1 && others >= 3) || others >= 4;
  if (!isValid) m_failure = NO_VALID_METHOD;
  m_log.Line("check return ", isValid);
  return isValid;
}

// The most probable pair that lies far apart, and the most probable calibrant well between them.
CReCalibrationControl::Calibrants CReCalibrationControl::SelectDominantCalibrants(
    const Calibrants& candidates) const {
  const double span = kShareOfLine * DeviceRange();
  Calibrants dominant;
  double best = 0.0;
  for (auto a = candidates.begin(); a != candidates.end(); ++a) {
    for (auto b = a; b != candidates.end(); ++b) {
      const double probability = a->m_probability + b->m_probability;
      if (!(std::abs(b->m_mass - a->m_mass) > span && probability > best)) continue;
      best = probability;
      dominant = a->m_mass < b->m_mass ? Calibrants{*a, *b} : Calibrants{*b, *a};
    }
  }
  best = 0.0;
  for (const CCalibrant& candidate : candidates) {
    const bool isBetween = !dominant.empty() &&
                           candidate.m_mass - dominant[0].m_mass > span / 6.0 &&
                           dominant[1].m_mass - candidate.m_mass > span / 6.0;
    if (!(isBetween && candidate.m_probability > best)) continue;
    best = candidate.m_probability;
    dominant.resize(2);
    dominant.push_back(candidate);
  }
  m_log.Write("DOM= ");
  for (std::size_t i = 0; i < dominant.size(); ++i)
    m_log.Write(i > 0 ? " " : "", dominant[i].m_mass);
  m_log.Line();
  return dominant;
}

double CReCalibrationControl::Scoring(double window, const Vector& masses) const {
  constexpr double kWindowOfProjections = 600.0;
  Calibrants internalCalibrants = m_internal;
  const Pairs found = FindCalibrants(Search::kNearest, window, internalCalibrants, masses);
  m_log.Line(" scoring numint=", found.measured.size(), " len=", m_internal.size());
  Calibrants statistical =
      GenerateProjectionMasses(CProtSelfCalibration::kNearestPoint, window, masses, {});
  FindCalibrants(Search::kConfirm, kWindowOfProjections, statistical, masses);
  return ScoringEval(internalCalibrants, statistical, kBestFraction);
}

double CReCalibrationControl::ScoringEval(const Calibrants& internalCalibrants,
                                          const Calibrants& statistical, double fraction) const {
  if (internalCalibrants.empty()) return 0.0;
  // Up to 1, and a half for that many calibrants and again for that error.
  const auto share = [&](const char* label, const Calibrants& calibrants, double halfCount,
                         double halfError) {
    Vector errors;
    for (const CCalibrant& calibrant : calibrants) {
      if (calibrant.IsAssigned()) errors.push_back(calibrant.m_error);
    }
    const std::vector<unsigned int> kept = SigmaFilter(errors, fraction);
    double sumOfSquares = 0.0;
    for (const unsigned int i : kept) sumOfSquares += errors[i] * errors[i];
    const double error = kept.empty() ? 0.0 : std::sqrt(sumOfSquares / kept.size());
    m_log.Write(label, kept.size(), "  val=", error);
    return (1.0 - Bell(errors.size(), halfCount)) * Bell(error, halfError);
  };
  const double ofInternal = share("score int size=", internalCalibrants, 10.0, 0.5 * m_accuracy);
  m_log.Line("  allsize=", internalCalibrants.size());
  const double ofStatistical = share("score stat size=", statistical, 70.0, m_accuracy);
  m_log.Line();
  return 50.0 * (ofInternal + ofStatistical);
}

}  // namespace ZELM::QTX
