#include "qtx/recalibration/ProtSelfCalibration.h"
#include "qtx/recalibration/internal/Agreement.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <limits>
#include <memory>

#include "qtx/recalibration/internal/PolymerSeries.h"

// The masses of peptides cluster around centres one unit apart. A mass that is off by less than
// half a unit belongs to the nearest centre; one that is off by more would be taken for its
// neighbour. But the error of a calibration changes smoothly with the mass, so that it can be
// followed from a mass where it is small, or known, to where it is large: each mass is first
// corrected by the error that those before it had, and then goes to its nearest centre.
//
// The simple projections take the error of the mass before. The walk fits a line through all errors
// so far, which a foreign mass hardly moves.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

// What is left of a mass difference after whole units were taken off until it is at most 1.
double WithinOneUnit(double difference) {
  const double units = std::max(std::ceil(std::abs(difference)) - 1.0, 0.0);
  return difference - std::copysign(units, difference);
}

Vector ProjectOnReferences(const Vector& masses, const Vector& references) {
  constexpr double kTolerance = 0.2;
  Vector projected;
  for (const double mass : masses) {
    std::ranges::copy_if(references, std::back_inserter(projected), [mass](double reference) {
      return std::abs(reference - mass) < kTolerance;
    });
  }
  return projected;
}

// From the first mass that fits the series, up and then down the list. Each member that is met
// tells what error to expect of the next.
Vector ProjectOnSeries(const Vector& masses, const PolymerSeries& series) {
  constexpr double kTolerance = 0.35;
  const auto errorAt = [&](std::int64_t i) { return series.NearestMember(masses[i]) - masses[i]; };
  const std::int64_t count = std::ssize(masses);
  std::int64_t start = count > 1 ? 1 : 0;
  while (start < count - 1 && !(std::abs(errorAt(start)) < kTolerance)) ++start;

  Vector projected(count);
  for (const int direction : {1, -1}) {
    double offset = 0.0;
    for (std::int64_t i = start; 0 <= i && i < count; i += direction) {
      if (std::abs(errorAt(i) - offset) < kTolerance) {
        offset = errorAt(i);
        projected[i] = series.NearestMember(masses[i]);
      } else {
        projected[i] = std::isfinite(masses[i]) ? CProtSelfCalibration::kNoPartner : masses[i];
      }
    }
  }
  return projected;
}

// The error of a time-of-flight calibration: a straight line over the root of the mass.
struct ErrorModel {
  double offset;
  double slope = 0.0;

  double At(double mass) const { return offset + slope * std::sqrt(mass); }
};

// The least-squares model of the errors met so far, from running means and sums around them.
class ErrorFit {
 public:
  void Add(double centre, double error) {
    const double root = std::sqrt(centre);
    const double distance = root - m_meanRoot;
    ++m_count;
    m_meanRoot += distance / m_count;
    m_meanError += (error - m_meanError) / m_count;
    m_sumOfSquares += distance * (root - m_meanRoot);
    m_sumOfProducts += distance * (error - m_meanError);
    m_lowest = std::min(m_lowest, centre);
    m_highest = std::max(m_highest, centre);
  }

  bool IsDetermined() const {
    constexpr int kFewestMasses = 4;
    constexpr double kSmallestSpan = 100.0;
    return m_count >= kFewestMasses && m_highest - m_lowest > kSmallestSpan;
  }
  ErrorModel Model() const {
    const double slope = m_sumOfProducts / m_sumOfSquares;
    return {m_meanError - slope * m_meanRoot, slope};
  }

 private:
  int m_count = 0;
  double m_meanRoot = 0.0;
  double m_meanError = 0.0;
  double m_sumOfSquares = 0.0;
  double m_sumOfProducts = 0.0;
  double m_lowest = std::numeric_limits<double>::infinity();
  double m_highest = 0.0;
};

// Walks from the start up and then down the list. Each mass goes to the centre that the model
// expects, and refines the model unless that would move an end of the list implausibly far.
ErrorModel Walk(const Vector& masses, const SwissStatData& statistics, std::size_t start,
                ErrorModel model) {
  constexpr double kLargestError = 3.0;
  ErrorFit fit;
  bool hasFitted = false;
  const auto step = [&](double mass) {
    const double centre = statistics.NearestCentre(mass + model.At(mass));
    if (!(centre >= 0.0)) return;
    ErrorFit extended = fit;
    extended.Add(centre, centre - mass);
    if (extended.IsDetermined()) {
      const ErrorModel refined = extended.Model();
      if (std::abs(refined.At(masses.front())) <= kLargestError &&
          std::abs(refined.At(masses.back())) <= kLargestError) {
        model = refined;
        hasFitted = true;
      } else if (hasFitted) {
        return;
      }
    }
    fit = extended;
  };
  for (std::size_t i = start; i < masses.size(); ++i) step(masses[i]);
  for (std::size_t i = start; i-- > 0;) step(masses[i]);
  return model;
}

}  // namespace

void CProtSelfCalibration::Set_Type(ENUM_SELF_CALIB_MODE mode) {
  m_type = mode;
  if (mode == STATISTICS_GRID || mode == STATISTICS_WALK) {
    m_statistics = std::unique_ptr<SwissStatData>(new SwissStatRKData);
  }
}

void CProtSelfCalibration::Set_SwissData(double c0, double c1, int lowest, int highest,
                                         const std::vector<int>& table) {
  if (m_statistics) m_statistics->Set_Data(c0, c1, lowest, highest, table);
}

void CProtSelfCalibration::Recalibrate(const Vector& masses, Vector& projected) const {
  switch (m_type) {
    case NOMINAL_GRID:
    case STATISTICS_GRID:
    case STATISTICS_WALK:
      projected = ProjectOnGrid(masses);
      break;
    case REFERENCE_LIST:
      projected = ProjectOnReferences(masses, m_referenceMasses);
      break;
    case PPG_SERIES:
      projected = ProjectOnSeries(masses, kPolypropyleneGlycol);
      break;
    case PEG_SERIES:
      projected = ProjectOnSeries(masses, kPolyethyleneGlycol);
      break;
    default:
      projected.clear();
  }
}

Vector CProtSelfCalibration::ProjectOnGrid(const Vector& masses) const {
  constexpr int kMostStepsOnNominalGrid = 9;
  constexpr int kMostStepsOnStatisticsGrid = 10;
  Vector projected = masses;
  double offset = 0.0;  // the error of the mass before
  for (double& point : projected) {
    const double mass = point;
    if (!std::isfinite(mass)) continue;
    if (m_type == NOMINAL_GRID) {
      const double nearest = std::trunc(mass / m_c1 + 0.5) * m_c1;
      point = ContinueError(nearest, mass, offset, kMostStepsOnNominalGrid);
    } else if (m_type == STATISTICS_GRID) {
      point = ContinueError(CentreAfter(mass, offset), mass, offset, kMostStepsOnStatisticsGrid);
    } else {
      point = m_statistics->NearestCentre(mass);
    }
    offset = point - mass;
  }
  return projected;
}

// The centre of a mass, where the mass before had that error.
double CProtSelfCalibration::CentreAfter(double mass, double offset) const {
  const double nearest = m_statistics->NearestCentre(mass);
  const double error = WithinOneUnit(nearest - mass);
  const double before = WithinOneUnit(offset);
  // Of the same sign, and neither more than twice the other.
  const bool areAlike =
      1.5 * std::max(std::abs(error), std::abs(before)) < std::abs(error + before);
  if (!areAlike || m_projectionType == kNearestPoint) return nearest;
  return m_statistics->NearestCentre(mass + before);
}

// Moves a point by whole mass units towards the one that has the error of the mass before.
double CProtSelfCalibration::ContinueError(double point, double mass, double offset,
                                           int mostSteps) const {
  if (m_projectionType == kNearestPoint) return point;
  for (int step = 0; step < mostSteps; ++step) {
    const double change = point - mass - offset;
    const int units = (change < -m_locMassDiff) - (change > m_locMassDiff);
    if (units == 0) break;
    point += units;
  }
  return point;
}

CProtSelfCalibration::WalkStart CProtSelfCalibration::StartOfWalk(
    const Vector& masses, const Vector& calibrantMasses) const {
  const auto firstFromStartMass = [this](const Vector& values) -> std::size_t {
    if (!m_startMass) return 0;
    const auto isReached = [this](double mass) { return mass >= *m_startMass; };
    return std::find_if(values.begin(), values.end() - 1, isReached) - values.begin();
  };
  if (calibrantMasses.empty()) {
    const std::size_t index = firstFromStartMass(masses);
    const double mass = masses[index];
    return {index, m_initialOffset.value_or(m_statistics->NearestCentre(mass) - mass)};
  }
  const double reference = calibrantMasses[firstFromStartMass(calibrantMasses)];
  const auto nearest = std::ranges::min_element(
      masses, {}, [reference](double mass) { return std::abs(mass - reference); });
  return {static_cast<std::size_t>(nearest - masses.begin()), reference - *nearest};
}

Vector CProtSelfCalibration::Project(const Vector& masses, const Vector& calibrantMasses) const {
  Vector projected = masses;
  if (m_type != STATISTICS_WALK) {
    Recalibrate(masses, projected);
    return projected;
  }
  const auto isMass = [](double value) { return std::isfinite(value) && value >= 0.0; };
  Vector walked;
  std::ranges::copy_if(masses, std::back_inserter(walked), isMass);
  if (walked.empty()) return projected;

  const WalkStart start = StartOfWalk(walked, calibrantMasses);
  const ErrorModel model = Walk(walked, *m_statistics, start.index, {start.offset});
  for (double& mass : projected) {
    if (isMass(mass)) mass = m_statistics->NearestCentre(mass + model.At(mass));
  }
  return projected;
}

bool CProtSelfCalibration::Refit(const Vector& masses, const Vector& projected,
                                 CCalibrator& calibrator) {
  constexpr double kScatterOfPeptides = 50.0;  // around their projections, in ppm
  if (projected.size() != masses.size()) return false;
  Vector measured, references, raw;
  for (std::size_t i = 0; i < masses.size(); ++i) {
    if (projected[i] == kNoPartner || !std::isfinite(projected[i])) continue;
    measured.push_back(masses[i]);
    references.push_back(projected[i]);
  }
  CCalibrator refitted = calibrator;
  refitted.SaveCalibConstants();
  if (refitted.MassToRaw(measured, raw) != CQTXError::QTX_OK) return false;
  // Heavy peptides may have been projected on the wrong unit. Only a clear majority tells which.
  const std::vector<bool> agree = FindAgreeingPairs({}, measured, references, kScatterOfPeptides);
  if (3 * std::ranges::count(agree, true) > 2 * std::ssize(agree)) {
    KeepFlagged(agree, raw);
    KeepFlagged(agree, references);
  }
  const bool isFitted =
      refitted.Calibrate(raw, references) && refitted.GetCalibrationError() == CQTXError::QTX_OK;
  if (isFitted) calibrator = refitted;
  return isFitted;
}

void CProtSelfCalibration::Recalibrate(const Vector& masses, CCalibrator& calibrator) {
  m_projectionType = kFollowError;
  const Vector projected = Project(masses, {});
  m_projectionType = kNearestPoint;
  Refit(masses, projected, calibrator);
}

void CProtSelfCalibration::Recalibrate_Ref(const Vector& masses, const Vector& references,
                                           CCalibrator& calibrator) {
  Set_ReferenceMasses(references);
  Recalibrate(masses, calibrator);
}

}  // namespace ZELM::QTX
