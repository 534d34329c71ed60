/*
 * Converts masses, widths and areas from one calibrator to another by way of what both have in
 * common, the raw value or the data index. The conversions leave their errors in the two
 * calibrators, so the methods here read GetCalibrationError() afterwards to learn whether a result
 * may be used. The methods for lists of widths and areas apply the single-value ones element by
 * element.
 */
#include "qtx/calibration/internal/CalibratorChange.h"

#include <cmath>
#include <utility>

namespace ZELM::QTX::internal {

CQTXError::ERRORCODES CalibratorChange::GetCalibrationError() const {
  const ERRORCODES error = m_from.GetCalibrationError();
  return error != CQTXError::QTX_OK ? error : m_to.GetCalibrationError();
}

// The new mass is held back until both conversions are known to have succeeded, because a refused
// conversion returns 0 and only the error state tells it from a result.
CQTXError::ERRORCODES CalibratorChange::RecalibrateMass(double& mass) const {
  if (GetCalibrationError() != CQTXError::QTX_OK) return GetCalibrationError();
  const double newMass = m_to.RawToMass(m_from.MassToRaw(mass));
  const ERRORCODES error = GetCalibrationError();
  if (error == CQTXError::QTX_OK) mass = newMass;
  return error;
}

CQTXError::ERRORCODES CalibratorChange::RecalibrateMasses(std::vector<double>& masses) const {
  if (GetCalibrationError() != CQTXError::QTX_OK) return GetCalibrationError();
  std::vector<double> newMasses;
  m_from.MassToRaw(masses, newMasses);
  // The raw values are overwritten by the new masses, which the vector conversions allow.
  m_to.RawToMass(newMasses, newMasses);
  const ERRORCODES error = GetCalibrationError();
  if (error == CQTXError::QTX_OK) masses = std::move(newMasses);
  return error;
}

CQTXError::ERRORCODES CalibratorChange::RecalibrateMassWidth(double mass, double& width) const {
  double newMass = mass;
  ERRORCODES error = RecalibrateMass(newMass);
  double indexWidth = 0.0;
  // The width passes through the index axis: it is turned into indices at the old mass and back
  // into mass units at the new one, so both masses are needed.
  if (error == CQTXError::QTX_OK) error = m_from.MassWidthToIndex(mass, width, indexWidth);
  if (error == CQTXError::QTX_OK) error = m_to.IndexWidthToMass(newMass, indexWidth, width);
  return error;
}

CQTXError::ERRORCODES CalibratorChange::RecalibrateMassWidths(const std::vector<double>& masses,
                                                              std::vector<double>& widths) const {
  // Widths beyond the number of masses are allowed and stay as they are.
  if (widths.size() < masses.size()) return CQTXError::CALIBRATOR_ARRAYSIZE;
  for (std::size_t i = 0; i < masses.size(); ++i) {
    const ERRORCODES error = RecalibrateMassWidth(masses[i], widths[i]);
    if (error != CQTXError::QTX_OK) return error;
  }
  return GetCalibrationError();
}

CQTXError::ERRORCODES CalibratorChange::RecalibrateArea(double startDIndex, double endDIndex,
                                                        double& area) const {
  if (GetCalibrationError() != CQTXError::QTX_OK) return GetCalibrationError();
  const auto spanOf = [=](const CCalibrator& calibrator) {
    return calibrator.DIndexToMass(endDIndex) - calibrator.DIndexToMass(startDIndex);
  };
  const double before = spanOf(m_from), after = spanOf(m_to);
  const ERRORCODES error = GetCalibrationError();
  // Leaves out spans too small to divide by. Otherwise the area scales with the span: 100 over a
  // span of 2.0 becomes 125 when the span grows to 2.5.
  const bool hasWidth = std::abs(before) > 1e-12 && startDIndex != endDIndex;
  if (error == CQTXError::QTX_OK && hasWidth) area = area * after / before;
  return error;
}

CQTXError::ERRORCODES CalibratorChange::RecalibrateAreas(const std::vector<double>& startDIndex,
                                                         const std::vector<double>& endDIndex,
                                                         std::vector<double>& areas) const {
  if (startDIndex.size() < areas.size() || endDIndex.size() < areas.size()) {
    return CQTXError::CALIBRATOR_ARRAYSIZE;
  }
  // Works on a copy, so that an error at a later peak leaves all areas as they were.
  std::vector<double> newAreas = areas;
  for (std::size_t i = 0; i < areas.size(); ++i) {
    const ERRORCODES error = RecalibrateArea(startDIndex[i], endDIndex[i], newAreas[i]);
    if (error != CQTXError::QTX_OK) return error;
  }
  areas = std::move(newAreas);
  return GetCalibrationError();
}

}  // namespace ZELM::QTX::internal
