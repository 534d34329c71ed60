/*
 * Writes the two constants of the line and the mode as text, and reads them back from several
 * versions of it.
 */
#include "qtx/calibration/LinearCalibrationConstants.h"

#include "qtx/calibration/internal/ConstantsText.h"

namespace ZELM::QTX {

using namespace internal;

void CLinearCalibrationConstants::Write(std::ostream& out) const {
  WriteText(out, "V3.0CLinearCalibrationConstants", m_dMassAtZero, m_dMassPerRaw, m_nCalibMode);
}

void CLinearCalibrationConstants::Read(std::istream& in) {
  const int version = ReadVersion(in, {"CLinearCalibrationConstants"});
  ReadText(in, m_dMassAtZero, m_dMassPerRaw);
  ReadModeAmongObsoleteValues(in, version, m_nCalibMode);
  // Texts up to version 10 are accepted without this test.
  if (version > 10) RequireComplete(in);
}

}  // namespace ZELM::QTX
