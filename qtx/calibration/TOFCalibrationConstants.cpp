/*
 * Writes the first generation of time-of-flight constants as text and reads them back, including
 * texts of other versions than the one written.
 */
#include "qtx/calibration/TOFCalibrationConstants.h"

#include "qtx/calibration/internal/ConstantsText.h"

namespace ZELM::QTX {

using namespace internal;

void CTOFCalibrationConstants::Write(std::ostream& out) const {
  WriteText(out, "V3.0CTOFCalibrationConstants", m_dDelay, m_dSampleInterval, m_dTimeOffset,
            m_dMassFactor, m_dQuadraticTerm, m_nCalibMode);
}

void CTOFCalibrationConstants::Read(std::istream& in) {
  const int version = ReadVersion(in, {"CTOFCalibrationConstants"});
  ReadText(in, m_dDelay, m_dSampleInterval, m_dTimeOffset, m_dMassFactor, m_dQuadraticTerm,
           m_nCalibMode);
  SkipObsoleteValues(in, version);
  // Texts up to version 1.0 are accepted without this check.
  if (version > 10) RequireComplete(in);
}

}  // namespace ZELM::QTX
