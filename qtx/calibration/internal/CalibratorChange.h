#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX::internal {

// Brings what was computed with one calibrator of a spectrum up to another one. The members are
// those with which a calibrator recalibrates from its saved to its current constants.
class CalibratorChange {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  CalibratorChange(const CCalibrator& from, const CCalibrator& to) : m_from(from), m_to(to) {}

  // The first error of the two calibrators. While there is one, nothing is changed.
  ERRORCODES GetCalibrationError() const;

  ERRORCODES RecalibrateMass(double& mass) const;
  ERRORCODES RecalibrateMasses(std::vector<double>& masses) const;
  // A width belongs to the old mass.
  ERRORCODES RecalibrateMassWidth(double mass, double& width) const;
  ERRORCODES RecalibrateMassWidths(const std::vector<double>& masses,
                                   std::vector<double>& widths) const;
  // An area grows with the mass span of its peak. A peak without width keeps its area.
  ERRORCODES RecalibrateArea(double startDIndex, double endDIndex, double& area) const;
  ERRORCODES RecalibrateAreas(const std::vector<double>& startDIndex,
                              const std::vector<double>& endDIndex,
                              std::vector<double>& areas) const;

  // The records of a CKirnResult; other results stay as they are. The body is in kirn/.
  ERRORCODES RecalibratePatterns(CResult& result) const;

 private:
  const CCalibrator& m_from;
  const CCalibrator& m_to;
};

}  // namespace ZELM::QTX::internal
