/*
 * Stores the ICR constants in two forms, a versioned text and a little-endian binary record. In
 * both, reading must follow the field order of writing, and the two orders differ: the record
 * starts with the calibration mode.
 */
#include "qtx/calibration/ICRCalibrationConstants.h"

#include <cstdint>

#include "qtx/calibration/internal/ConstantsText.h"

namespace ZELM::QTX {

using namespace internal;

void CICRCalibrationConstants::Write(std::ostream& out) const {
  WriteText(out, "V3.0CICRCalibrationConstants", m_dML3, m_dML2, m_dML1, m_bTilt, m_nTD,
            m_nCalibMode, m_nDM, m_dFRLow, m_dSWh);
}

void CICRCalibrationConstants::Read(std::istream& in) {
  const int version = ReadVersion(in, {"CICRCalibrationConstants"});
  ReadText(in, m_dML3, m_dML2, m_dML1, m_bTilt, m_nTD, m_nCalibMode, m_nDM, m_dFRLow, m_dSWh);
  SkipObsoleteValues(in, version);
  if (version > 10) RequireComplete(in);
}

void CICRCalibrationConstants::AppendRecord(std::vector<unsigned char>& blob) const {
  AppendLittleEndian(blob, m_nCalibMode, m_dML3, m_dML2, m_dML1, std::int32_t{m_bTilt}, m_nTD,
                     m_nDM, m_dFRLow, m_dSWh);
}

void CICRCalibrationConstants::ReadRecord(LittleEndianReader& record) {
  // The record holds the flag as a 32-bit integer, and any nonzero value reads as true.
  std::int32_t tilt;
  record.Read(m_nCalibMode, m_dML3, m_dML2, m_dML1, tilt, m_nTD, m_nDM, m_dFRLow, m_dSWh);
  m_bTilt = tilt != 0;
}

}  // namespace ZELM::QTX
