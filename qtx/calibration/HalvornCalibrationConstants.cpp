/*
 * Stores ion-trap constants as versioned text and restores them; Read must take the values in the
 * order Write puts them.
 */
#include "qtx/calibration/HalvornCalibrationConstants.h"

#include "qtx/calibration/internal/ConstantsText.h"

namespace ZELM::QTX {

using namespace internal;

void CHalvornCalibrationConstants::Write(std::ostream& out) const {
  WriteText(out, "V3.0CHalvornCalibrationConstants", m_dMassAtZero, m_dMassPerRaw, m_dMassQuadratic,
            m_dDelayPoints, m_dPointsPerRaw, m_nCalibMode);
}

void CHalvornCalibrationConstants::Read(std::istream& in) {
  const int version = ReadVersion(in, {"CHalvornCalibrationConstants"});
  ReadText(in, m_dMassAtZero, m_dMassPerRaw, m_dMassQuadratic, m_dDelayPoints, m_dPointsPerRaw,
           m_nCalibMode);
  SkipObsoleteValues(in, version);
  // Texts of version 1.0 may end early; later ones must hold each value.
  if (version > 10) RequireComplete(in);
}

}  // namespace ZELM::QTX
