/*
 * Keeps lists of calibrants together with the calibrators, pairs the calibrants with measured
 * masses and reports how large their errors are before and after recalibration. The setters fill
 * the lists and drop unusable masses. A search then stores in each matched calibrant the index of
 * its mass, its error and a status. The reports follow that index into the measured and the
 * recalibrated masses, which therefore have to stay parallel. ACTIVE_LIST stands for whichever
 * list is currently selected, and can be read but not set.
 */
#include "qtx/recalibration/ReCalibrationControl.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

// Reference masses of this size or less count as absent.
constexpr double kSmallestMass = 1e-6;

// std::ssize() is signed, so an index of -1 fails here instead of being compared as a huge
// unsigned number.
bool IsIndexOf(const Vector& masses, int index) { return 0 <= index && index < std::ssize(masses); }

// The masses in ascending order and without NaN: they themselves, or a copy in the buffer.
std::span<const double> Ascending(const Vector& masses, Vector& buffer) {
  // The negated comparison is also true next to a NaN, where a > b would be false. The returned
  // span refers to masses or to buffer, so both have to outlive it.
  const auto isOutOfOrder = [](double a, double b) { return !(a <= b); };
  if (std::ranges::adjacent_find(masses, isOutOfOrder) == masses.end()) return masses;
  buffer = masses;
  // NaN has to go before the sort, whose ordering it would break.
  std::erase_if(buffer, [](double mass) { return std::isnan(mass); });
  std::ranges::sort(buffer);
  return buffer;
}

// Of equally near masses the first; -1 when there are none.
int NearestOf(std::span<const double> ascending, double mass) {
  // In {500, 500, 501} a search for 500.1 may end on the second 500; the loop then steps back to
  // index 0.
  auto index = static_cast<int>(NearestIndex(ascending, mass));
  while (index > 0 && ascending[index - 1] == ascending[index]) --index;
  return index;
}

}  // namespace

// ACTIVE_LIST is resolved once through m_activeList. An id that names no list gives nullptr, which
// callers have to check.
const CReCalibrationControl::Calibrants* CReCalibrationControl::ListOf(ENUM_REFMASS_ID list) const {
  switch (list == ACTIVE_LIST ? m_activeList : list) {
    case INTERNAL_LIST:
      return &m_internal;
    case PROJECTION_LIST:
      return &m_projections;
    case CONTROL_LIST:
      return &m_control;
    default:
      return nullptr;
  }
}

// Writing through ACTIVE_LIST is refused, so a caller has to name the list it changes. The cast is
// legitimate because this method is not const and the lists are members of this object.
CReCalibrationControl::Calibrants* CReCalibrationControl::ListToSet(ENUM_REFMASS_ID list) {
  return list == ACTIVE_LIST ? nullptr : const_cast<Calibrants*>(ListOf(list));
}

// Has to run after the list has been filled, as it copies the current projections.
void CReCalibrationControl::KeepGivenProjections(ENUM_REFMASS_ID list) {
  if (list == PROJECTION_LIST) m_givenProjections = m_projections;
}

bool CReCalibrationControl::Set_ReferenceMasses(ENUM_REFMASS_ID list, const Vector& masses) {
  Calibrants* calibrants = ListToSet(list);
  if (calibrants == nullptr) return false;
  Vector kept = masses;
  // The negated test removes NaN as well as masses near zero. Negative masses of sufficient size
  // stay.
  std::erase_if(kept, [](double mass) { return !(std::abs(mass) > kSmallestMass); });
  calibrants->resize(kept.size());
  for (std::size_t i = 0; i < kept.size(); ++i) (*calibrants)[i].m_mass = kept[i];
  KeepGivenProjections(list);
  return true;
}

void CReCalibrationControl::Set_Calibrants(ENUM_REFMASS_ID list, const Calibrants& calibrants) {
  Calibrants* own = ListToSet(list);
  if (own == nullptr) return;
  *own = calibrants;
  // Assignments that come with the given calibrants refer to the masses of their source, not to
  // those held here.
  for (CCalibrant& calibrant : *own) calibrant.Unassign();
  KeepGivenProjections(list);
}

// When the id names no list, the result is false and the caller's calibrants stay unchanged.
bool CReCalibrationControl::Get_Calibrants(ENUM_REFMASS_ID list, Calibrants& calibrants) const {
  const Calibrants* own = ListOf(list);
  if (own != nullptr) calibrants = *own;
  return own != nullptr;
}

void CReCalibrationControl::Set_Calibrator(const CCalibrator& calibrator) {
  m_calibrator = calibrator;
  m_inputCalibrator = calibrator;
  // A trial conversion, whose result is dropped, makes the calibrator report whether its constants
  // work. It runs on m_inputCalibrator after m_calibrator has been copied, so an error code from
  // it does not reach the latter.
  m_inputCalibrator.IndexToMass(0);
  if (m_inputCalibrator.GetCalibrationError() != CQTXError::QTX_OK) m_isCalibratorUsable = false;
}

void CReCalibrationControl::Set_VirtualCalibrator(ENUM_CALIBRATOR_ID kind) {
  constexpr double kMassFactor = 1e6;  // usable constants have no larger time offset
  Set_Calibrator(kind == LINEAR_CALIBRATOR
                     ? CCalibrator(CLinearCalibrationConstants(0.0, 1.0))
                     : CCalibrator(CTOFCalibrationConstants(0.0, 1.0, 0.0, kMassFactor, 0.0)));
}

void CReCalibrationControl::Set_NumberOfIterations(unsigned int iterations,
                                                   double finalWindowOfReferences,
                                                   double finalWindowOfProjections) {
  m_iterations = iterations;
  m_ofReferences.finalWindow = finalWindowOfReferences;
  m_ofProjections.finalWindow = finalWindowOfProjections;
}

void CReCalibrationControl::Set_MinNumberOfCalibPoints(unsigned int references,
                                                       unsigned int projections) {
  // At least one point is demanded, so that an empty set of pairs can never satisfy the minimum.
  m_ofReferences.minPoints = std::max(references, 1u);
  m_ofProjections.minPoints = std::max(projections, 1u);
}

void CReCalibrationControl::Set_DeltaM(double rangeOfScaling, double rangeOfLine) {
  m_rangeOfScaling = rangeOfScaling;
  m_rangeOfLine = rangeOfLine;
}

void CReCalibrationControl::Define_CalibData(ENUM_CALIB_DATA id, double value) {
  if (id == THIRD_CONSTANT) m_thirdConstant = value;
}

void CReCalibrationControl::Define_CalibFlag(ENUM_CALIB_FLAG id, bool value) {
  if (id == KEEP_THIRD_CONSTANT) m_keepsThirdConstant = value;
}

// Assigns the calibrants, and gives the pairs in their order.
CReCalibrationControl::Pairs CReCalibrationControl::FindCalibrants(Search search, double window,
                                                                   Calibrants& calibrants,
                                                                   const Vector& measured) const {
  Vector buffer;
  const std::span<const double> masses =
      search == Search::kNearest ? Ascending(measured, buffer) : measured;
  Pairs pairs;
  for (std::size_t i = 0; i < calibrants.size(); ++i) {
    CCalibrant& calibrant = calibrants[i];
    // The comparison is strict, so a window of 0 accepts nothing, and neither does an error that
    // is NaN.
    const auto fits = [&](double mass) { return std::abs(calibrant.ErrorOf(mass)) < window; };
    // kNearest looks for the closest mass, kConfirm rechecks the one assigned earlier, and kFirst
    // takes the first in list order that fits, even if a later one is closer. Without a fit,
    // kFirst yields the size of the list, which the range check below rejects.
    const int index = search == Search::kNearest ? NearestOf(masses, calibrant.m_mass)
                      : search == Search::kConfirm
                          ? calibrant.m_index
                          : std::ranges::find_if(masses, fits) - masses.begin();
    calibrant.Unassign();
    // A confirmation that fails loses its status but keeps its index, so that it can be tried
    // again with another window or calibration.
    if (search == Search::kConfirm) calibrant.m_index = index;
    // The range is tested first, since fits() reads masses[index].
    if (index < 0 || index >= std::ssize(masses) || !fits(masses[index])) continue;
    if (search == Search::kFirst) {
      // The third calibrant is passed over when exactly one of the first two was found, even if it
      // fits. With none or both of them found it is treated like the others.
      if (i == 2 && pairs.measured.size() == 1) continue;
      m_log.Line(" add dom ", calibrant.m_mass, "  uk=", i, " m=", masses[index]);
    }
    const double error = calibrant.ErrorOf(masses[index]);
    calibrant.Set_Status(CCalibrant::ASSIGNED);
    calibrant.m_index = index;
    // kNearest stores the size of the error, the other searches keep its sign.
    calibrant.m_error = search == Search::kNearest ? std::abs(error) : error;
    pairs.measured.push_back(masses[index]);
    pairs.reference.push_back(calibrant.m_mass);
  }
  return pairs;
}

// The positions, ascending, of that fraction of the values which is smallest in size; at least one.
std::vector<unsigned int> CReCalibrationControl::SigmaFilter(const Vector& values,
                                                             double fraction) {
  // An empty list must return here, as the limits of the clamp below would be 1 and 0.
  if (values.empty()) return {};
  Vector sizes = values;
  for (double& size : sizes) size = std::abs(size);
  std::vector<unsigned int> kept = SortedRows(sizes, SortDirection::kAscending);
  // Rounds to the nearest count. For {3, -1, 2, -5, 4} and a fraction of 0.5 this is 0.5 * 5 + 0.5
  // = 3; the smallest sizes are 1, 2 and 3, so positions 0, 1 and 2 are kept.
  const auto count = SaturatingCast<std::size_t>(fraction * values.size() + 0.5);
  kept.resize(std::clamp<std::size_t>(count, 1, values.size()));
  std::ranges::sort(kept);
  return kept;
}

void CReCalibrationControl::ListAssigned(const Calibrants& calibrants, Vector& measured,
                                         Vector& recalibrated, Vector& reference,
                                         std::vector<unsigned int>& positions, Vector& deviations,
                                         double& meanAbsDeviation) const {
  measured = recalibrated = reference = deviations = {};
  positions.clear();
  for (unsigned int i = 0; i < calibrants.size(); ++i) {
    const CCalibrant& calibrant = calibrants[i];
    // The check against m_recalibrated also covers the access to m_measured, which relies on both
    // having the same length. Calibrants without a valid index are left out, and positions tells
    // which ones remain.
    if (!IsIndexOf(m_recalibrated, calibrant.m_index)) continue;
    measured.push_back(m_measured[calibrant.m_index]);
    recalibrated.push_back(m_recalibrated[calibrant.m_index]);
    reference.push_back(calibrant.m_mass);
    positions.push_back(i);
    // True minus recalibrated: a calibrant of 1000.50 found at 1000.48 gives +0.02.
    deviations.push_back(calibrant.m_mass - m_recalibrated[calibrant.m_index]);
  }
  meanAbsDeviation = MeanAbsoluteDeviation(deviations, 0.0);
}

void CReCalibrationControl::Get_AssignedMasses(ENUM_REFMASS_ID list, Vector& measured,
                                               Vector& recalibrated, Vector& reference,
                                               std::vector<unsigned int>& positions,
                                               Vector& deviations, double& meanAbsDeviation) const {
  // If the id names no list, the copy stays empty and so do the results.
  Calibrants calibrants;
  Get_Calibrants(list, calibrants);
  ListAssigned(calibrants, measured, recalibrated, reference, positions, deviations,
               meanAbsDeviation);
}

void CReCalibrationControl::Get_AssignedMasses(ENUM_REFMASS_ID list, double window,
                                               Vector& measured, Vector& recalibrated,
                                               Vector& reference,
                                               std::vector<unsigned int>& positions,
                                               Vector& deviations, double& meanAbsDeviation) const {
  Calibrants calibrants;
  Get_Calibrants(list, calibrants);
  // Comparing addresses also recognises the projections when they are reached through ACTIVE_LIST.
  // A projection belongs to the mass it was made from, so its index is confirmed and not searched
  // anew.
  const Search search = ListOf(list) == &m_projections ? Search::kConfirm : Search::kNearest;
  // The search assigns a local copy and leaves the stored calibrants as they are. It runs on the
  // recalibrated masses, so the window limits the error that remains. The returned pairs are not
  // needed.
  FindCalibrants(search, window, calibrants, m_recalibrated);
  ListAssigned(calibrants, measured, recalibrated, reference, positions, deviations,
               meanAbsDeviation);
}

int CReCalibrationControl::Get_StdDevActive(unsigned int& count, double& deviationBefore,
                                            double& deviationAfter, double fraction) const {
  count = 0;
  deviationBefore = deviationAfter = 0.0;
  const Calibrants* calibrants = ListOf(ACTIVE_LIST);
  // The negated test also turns away a NaN fraction. The outputs are already zero at this point,
  // and m_result is returned whatever the count.
  if (!(fraction > 0.0) || calibrants == nullptr) return m_result;

  Vector before, after;
  for (const CCalibrant& calibrant : *calibrants) {
    const int index = calibrant.m_index;
    // Being assigned is not enough here; the calibrant must have the status USED.
    if (calibrant.m_status != CCalibrant::USED || !IsIndexOf(m_measured, index)) continue;
    const bool hasMass = calibrant.m_mass > kSmallestMass;
    before.push_back(hasMass ? calibrant.ErrorOf(m_measured[index]) : 0.0);
    after.push_back(hasMass ? calibrant.ErrorOf(m_recalibrated[index]) : 0.0);
  }
  // The choice goes by the errors after recalibration, and the same positions are then used for
  // both lists. The two deviations thus describe the same calibrants and can be compared.
  const std::vector<unsigned int> kept = SigmaFilter(after, fraction);
  count = static_cast<unsigned int>(kept.size());
  // With a single value the divisor count - 1 would be zero. The caller then sees a count of 1 and
  // deviations of 0.0.
  if (count < 2) return m_result;
  const auto deviationOf = [&](const Vector& errors) {
    double sum = 0.0;
    for (const unsigned int i : kept) sum += errors[i] * errors[i];
    // No mean is subtracted, so a common offset counts in full: errors of 3 and 4 give sqrt(25 /
    // 1) = 5.
    return std::sqrt(sum / (count - 1));
  };
  deviationBefore = deviationOf(before);
  deviationAfter = deviationOf(after);
  return m_result;
}

int CReCalibrationControl::Get_ActiveMethod(ENUM_RECAL_MODE& mode,
                                            CCalibrator::ENUM_CALIB_MODE& calibMode,
                                            unsigned int& count, unsigned int& zero,
                                            unsigned int& countAgain, double& deviationAfter,
                                            double& ten, double& deviationAfterAgain,
                                            double& deviationBefore) const {
  // A fraction of 1.0 keeps every value. The call comes first because countAgain and
  // deviationAfterAgain repeat its results; zero and ten are constants.
  Get_StdDevActive(count, deviationBefore, deviationAfter, 1.0);
  mode = m_activeMethod;
  calibMode = m_calibMode;
  countAgain = count;
  deviationAfterAgain = deviationAfter;
  zero = 0;
  ten = 10.0;
  return m_result;
}

}  // namespace ZELM::QTX
