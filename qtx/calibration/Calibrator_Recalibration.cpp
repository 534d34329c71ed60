/*
 * Brings masses, widths and areas up to date after a change of calibration. Each of these methods
 * hands FromSavedConstants a callable, which receives a change object and lets it convert the
 * values in place. If m_error is already set, the output is zeroed first, so that an old value
 * cannot pass for a recalibrated one. Recalibrate stands apart: it gives masses and intensities to
 * the strategy.
 */
#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/CalibratorChange.h"
#include "qtx/calibration/internal/CalibratorGuard.h"
#include "qtx/calibration/internal/CalibratorImp.h"

namespace ZELM::QTX {

using namespace internal;

// The mass is input and output at once, so it has to be zeroed before the call. With an error
// pending, 1000 becomes 0.0, and FromSavedConstants still runs and supplies the code.
CQTXError::ERRORCODES CCalibrator::RecalibrateMass(double& mass) {
  if (m_error != CQTXError::QTX_OK) mass = 0.0;
  return FromSavedConstants([&](const auto& change) { return change.RecalibrateMass(mass); });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateMasses(std::vector<double>& masses) {
  if (m_error != CQTXError::QTX_OK) masses.assign(masses.size(), 0.0);
  return FromSavedConstants([&](const auto& change) { return change.RecalibrateMasses(masses); });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateMassWidth(double mass, double& width) {
  if (m_error != CQTXError::QTX_OK) width = 0.0;
  return FromSavedConstants(
      [&](const auto& change) { return change.RecalibrateMassWidth(mass, width); });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateMassWidths(const std::vector<double>& masses,
                                                         std::vector<double>& widths) {
  // Sized by the masses, so that there is one width for each mass even if widths came in with
  // another length.
  if (m_error != CQTXError::QTX_OK) widths.assign(masses.size(), 0.0);
  return FromSavedConstants(
      [&](const auto& change) { return change.RecalibrateMassWidths(masses, widths); });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateArea(double startDIndex, double endDIndex,
                                                   double& area) {
  if (m_error != CQTXError::QTX_OK) area = 0.0;
  return FromSavedConstants(
      [&](const auto& change) { return change.RecalibrateArea(startDIndex, endDIndex, area); });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateAreas(const std::vector<double>& startDIndex,
                                                    const std::vector<double>& endDIndex,
                                                    std::vector<double>& areas) {
  if (m_error != CQTXError::QTX_OK) areas.assign(areas.size(), 0.0);
  return FromSavedConstants(
      [&](const auto& change) { return change.RecalibrateAreas(startDIndex, endDIndex, areas); });
}

CQTXError::ERRORCODES CCalibrator::Recalibrate(const std::vector<double>& mass,
                                               const std::vector<double>& intensity, int mode) {
  // The strategy receives the calibrator itself along with the data, and the guard passes its code
  // on.
  return Guarded(kNeedsSuccess | kRecordsException,
                 [&] { return m_strategy->Recalibrate(*this, mass, intensity, mode); });
}

}  // namespace ZELM::QTX
