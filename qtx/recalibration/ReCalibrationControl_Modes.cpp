/*
 * Recalibrates a list of masses in the way a mode asks for: by putting masses on projected
 * positions, by comparing methods, or by one iterative calibration. The overloads for peaks reduce
 * their input to plain masses and call the overload for those, which dispatches on the mode and
 * writes the outcome back. The overloads with a calibrator install it first and hand back the one
 * that results. Calibrator, lists, result and failure live in members of the control object, so
 * one object serves one run at a time.
 */
#include <algorithm>
#include <iterator>
#include <utility>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/recalibration/ProtSelfCalibration.h"
#include "qtx/recalibration/ReCalibrationControl.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Control = CReCalibrationControl;
using Vector = std::vector<double>;

// The modes that are one iterative calibration. What a row leaves open, the settings decide.
struct IterativeMode {
  Control::ENUM_RECAL_MODE mode;
  Control::ENUM_REFMASS_ID list;
  std::optional<CCalibrator::ENUM_CALIB_MODE> calibMode = {};
  std::optional<Control::ENUM_ERROR_MODE> errorMode = {};
};

// An empty third or fourth field falls back to m_calibMode or m_errorMode in Iterate. The rows of
// PROJECTIONS_ROBUST and PROJECTIONS_ROBUST_PINNED are equal; Iterate itself tells them apart. A
// mode without a row ends there with NO_ITERATION.
constexpr IterativeMode kIterativeModes[] = {
    {Control::REFERENCES, Control::INTERNAL_LIST},
    {Control::REFERENCES_CHECKED, Control::INTERNAL_LIST, {}, Control::CHECK_MASS_SHIFT},
    {Control::PROJECTIONS, Control::PROJECTION_LIST},
    {Control::PROJECTIONS_ROBUST, Control::PROJECTION_LIST, CCalibrator::CALIB_ROBUST,
     Control::ACCEPT_ANY_MASS_SHIFT},
    {Control::PROJECTIONS_ROBUST_CHECKED, Control::PROJECTION_LIST, CCalibrator::CALIB_ROBUST,
     Control::CHECK_MASS_SHIFT},
    {Control::PROJECTIONS_ROBUST_PINNED, Control::PROJECTION_LIST, CCalibrator::CALIB_ROBUST,
     Control::ACCEPT_ANY_MASS_SHIFT},
};

struct Projection {
  Control::ENUM_PROJECTION_MODE mode;
  CProtSelfCalibration::ENUM_SELF_CALIB_MODE selfCalibration;
  bool isForPeptides;
};

// The flag is false for the polymer series, which are therefore projected beyond the mass limit
// for peptides. A mode that has no row yields no projections at all.
constexpr Projection kProjections[] = {
    {Control::PROJECT_ON_NOMINAL_GRID, CProtSelfCalibration::NOMINAL_GRID, true},
    {Control::PROJECT_ON_STATISTICS, CProtSelfCalibration::STATISTICS_GRID, true},
    {Control::PROJECT_ON_PEG, CProtSelfCalibration::PEG_SERIES, false},
    {Control::PROJECT_ON_PPG, CProtSelfCalibration::PPG_SERIES, false},
    {Control::PROJECT_BY_WALK, CProtSelfCalibration::STATISTICS_WALK, true},
};

// Heavier peptides scatter too widely around their centres.
constexpr double kHeaviestPeptide = 4000.0;

constexpr const char* kLogOfNoCalibration = "\n m_Calibrator==NULL\n\n RecalibResult     = 0";

}  // namespace

// Clears the failure of the previous run. Nested overloads call it more than once, which does no
// harm, as it depends on m_isCalibratorUsable alone.
bool CReCalibrationControl::Begin() {
  m_failure = m_isCalibratorUsable ? NO_FAILURE : NO_USABLE_CALIBRATOR;
  return m_isCalibratorUsable;
}

int CReCalibrationControl::Recalibrate(ENUM_RECAL_MODE mode, Vector& masses) {
  if (!Begin()) return kFailed;
  m_activeMethod = mode;
  m_log.Clear();
  m_measured = m_recalibrated = masses;

  // Both projection modes are tested before the state of the calibrator, because ProjectOnly sets
  // up a virtual one when there is none to use.
  if (mode == NEAREST_PROJECTIONS_ONLY) {
    ProjectOnly(CProtSelfCalibration::kNearestPoint);
  } else if (mode == FOLLOWING_PROJECTIONS_ONLY) {
    ProjectOnly(CProtSelfCalibration::kFollowError);
  } else if (m_calibrator.GetCalibrationError() != CQTXError::QTX_OK) {
    m_log.Line(kLogOfNoCalibration);
    m_failure = NO_USABLE_CALIBRATOR;
    return kFailed;
  } else if (mode == NO_RECALIBRATION) {
    // No m_failure is set here, so kFailed together with NO_FAILURE means that nothing was tried.
    m_result = kFailed;
  } else if (mode == BEST_METHOD) {
    CompareMethods();
  } else {
    Iterate(mode);
  }
  // The early returns above leave the caller's masses as they were; from here on even a failed run
  // writes back m_recalibrated.
  masses = m_recalibrated;
  m_log.Line("\n RecalibResult     = ", m_result);
  return m_result;
}

void CReCalibrationControl::ProjectOnly(int projectionType) {
  if (m_calibrator.GetCalibrationError() != CQTXError::QTX_OK) {
    Set_VirtualCalibrator(LINEAR_CALIBRATOR);
  }
  m_projections = GenerateProjectionMasses(projectionType, m_initialWindow, m_measured, m_internal);
  for (const CCalibrant& projection : m_projections) {
    const int index = projection.m_index;
    // An index outside the list is skipped, and masses to which no projection points keep their
    // measured value.
    if (0 <= index && index < std::ssize(m_recalibrated)) m_recalibrated[index] = projection.m_mass;
  }
  // Matched with the measured masses, as the recalibrated ones already sit on their projections.
  // Iterate matches the control list with the recalibrated masses instead.
  FindCalibrants(Search::kNearest, m_initialWindow, m_internal, m_measured);
  FindCalibrants(Search::kNearest, m_initialWindow, m_control, m_measured);
  m_log.Line("\nReCalibration:");
  m_activeList = PROJECTION_LIST;
  m_result = kRecalibrated;
}

void CReCalibrationControl::Iterate(ENUM_RECAL_MODE mode) {
  const auto* row = std::ranges::find(kIterativeModes, mode, &IterativeMode::mode);
  m_result = kFailed;
  if (row == std::end(kIterativeModes)) {
    m_failure = NO_ITERATION;
    m_log.Line(kLogOfNoCalibration);
    return;
  }
  if (mode == PROJECTIONS_ROBUST_PINNED) m_pinsThirdConstant = true;
  m_activeList = row->list;
  const bool projects = row->list == PROJECTION_LIST;
  if (projects) {
    m_projections = GenerateProjectionMasses(CProtSelfCalibration::kFollowError, m_initialWindow,
                                             m_measured, m_internal);
  }
  Calibrants& calibrants = projects ? m_projections : m_internal;
  const Limits& limits = projects ? m_ofProjections : m_ofReferences;
  m_log.Line(" No cycle\n\nReCalibration:");

  Calibration calibration = {m_calibrator, calibrants, m_measured};
  // Projections already point to their masses and are merely confirmed; references still have to
  // look for the nearest mass.
  if (Calibrate({.search = projects ? Search::kConfirm : Search::kNearest,
                 .window = m_initialWindow,
                 .minPoints = limits.minPoints,
                 .errorMode = row->errorMode.value_or(m_errorMode),
                 .maxIterations = m_iterations,
                 .minWindow = limits.finalWindow,
                 .calibMode = row->calibMode.value_or(m_calibMode)},
                calibration)) {
    m_result = kRecalibrated;
  }
  calibrants = std::move(calibration.calibrants);
  m_recalibrated = std::move(calibration.masses);
  // After a failure the calibrator from before the run comes back, so WithCalibrator returns the
  // caller's own constants.
  m_calibrator = m_result == kFailed ? m_inputCalibrator : calibration.calibrator;
  FindCalibrants(Search::kNearest, m_initialWindow, m_control, m_recalibrated);
}

// A calibrant for each mass that has a projection, pointing to that mass. A walk starts at one of
// the internal calibrants that are found within the window, or with the offset. Projections that
// were given point to the nearest masses within the window.
CReCalibrationControl::Calibrants CReCalibrationControl::GenerateProjectionMasses(
    int projectionType, double window, const Vector& masses, Calibrants internalCalibrants,
    std::optional<double> offset) const {
  if (m_givenProjections) {
    Calibrants given = *m_givenProjections;
    FindCalibrants(Search::kNearest, window, given, masses);
    return given;
  }
  // A walk has no projection on the nearest point, so that pair of settings is served by the
  // statistics grid.
  const bool lacksWalk =
      m_projectionMode == PROJECT_BY_WALK && projectionType == CProtSelfCalibration::kNearestPoint;
  const auto* row = std::ranges::find(
      kProjections, lacksWalk ? PROJECT_ON_STATISTICS : m_projectionMode, &Projection::mode);
  if (row == std::end(kProjections)) return {};

  CProtSelfCalibration selfCalibration(row->selfCalibration);
  selfCalibration.Set_ProjectionType(projectionType);
  if (m_startMass) selfCalibration.Set_StartMass(*m_startMass);
  if (offset) selfCalibration.Set_InitialOffset(*offset);

  const auto isTooHeavy = [row](double mass) {
    return row->isForPeptides && mass >= kHeaviestPeptide;
  };
  // Cuts at the first mass of 4000 or more, so a heavy mass hides whatever follows it: of 1000.4,
  // 4100.0, 1000.4 just the first is projected. With ascending input nothing lighter is lost. As a
  // prefix, the list shares its indices with masses, which the m_index set below relies on.
  const Vector light(masses.begin(), std::ranges::find_if(masses, isTooHeavy));
  const Pairs found = FindCalibrants(Search::kNearest, window, internalCalibrants, light);
  const Vector projected = selfCalibration.Project(light, found.reference);

  Calibrants projections;
  for (int i = 0; i < std::ssize(projected); ++i) {
    if (projected[i] == CProtSelfCalibration::kNoPartner) continue;
    projections.emplace_back(projected[i], 1.0).m_index = i;
  }
  return projections;
}

int CReCalibrationControl::Recalibrate(ENUM_RECAL_MODE mode, std::vector<CCalibPeak>& peaks) {
  Vector masses(peaks.size());
  for (std::size_t i = 0; i < peaks.size(); ++i) peaks[i].Get_Mass(masses[i]);
  const int result = Recalibrate(mode, masses);
  for (std::size_t i = 0; i < peaks.size(); ++i) {
    double intensity = 0.0;
    peaks[i].Get_Intensity(intensity);
    peaks[i].Set_Data(masses[i], intensity);
  }
  return result;
}

int CReCalibrationControl::Recalibrate(ENUM_RECAL_MODE mode, Calibrants& calibrants,
                                       CPeakFinderResult& peaks) {
  if (!Begin()) return kFailed;
  Set_Calibrants(INTERNAL_LIST, calibrants);
  std::vector<tagPeakFinderResult*> records;
  for (tagPeakFinderResult& peak : peaks.GetResultRef()) {
    if (peak.m_bMass && peak.m_bIntensity) records.push_back(&peak);
  }
  // The pointers are sorted and not the peaks, so the peak list keeps its order while the masses
  // ascend, as the cut in GenerateProjectionMasses needs. NaN goes last. The pointers stay valid
  // as long as nothing is added to the list.
  std::ranges::stable_sort(records, AscendingNaNLast(), &tagPeakFinderResult::m_dMass);

  Vector masses;
  for (const tagPeakFinderResult* peak : records) masses.push_back(peak->m_dMass);
  const int result = Recalibrate(mode, masses);
  for (std::size_t i = 0; i < records.size(); ++i) records[i]->Set_Mass(masses[i]);
  return result;
}

template <class Call>
int CReCalibrationControl::WithCalibrator(CCalibrator& calibrator, Call recalibrate) {
  // Must come before Begin, which judges the calibrator just installed. If that fails, recalibrate
  // is not called and the caller's calibrator stays untouched.
  Set_Calibrator(calibrator);
  if (!Begin()) return kFailed;
  const int result = recalibrate();
  calibrator = m_calibrator;
  return result;
}

int CReCalibrationControl::Recalibrate(ENUM_RECAL_MODE mode, Vector& masses,
                                       CCalibrator& calibrator) {
  return WithCalibrator(calibrator, [&] { return Recalibrate(mode, masses); });
}

int CReCalibrationControl::Recalibrate(ENUM_RECAL_MODE mode, std::vector<CCalibPeak>& peaks,
                                       CCalibrator& calibrator) {
  return WithCalibrator(calibrator, [&] { return Recalibrate(mode, peaks); });
}

int CReCalibrationControl::Recalibrate(ENUM_RECAL_MODE mode, Calibrants& calibrants,
                                       CPeakFinderResult& peaks, CCalibrator& calibrator) {
  return WithCalibrator(calibrator, [&] {
    const int result = Recalibrate(mode, calibrants, peaks);
    calibrants = m_internal;
    return result;
  });
}

}  // namespace ZELM::QTX
