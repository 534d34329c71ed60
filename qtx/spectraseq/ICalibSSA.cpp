#include "qtx/spectraseq/ICalibSSA.h"

#include "qtx/calibration/CalibrationTools.h"

namespace ZELM::QTX {

ICalibSSA::ICalibSSA(const ISpectraSeqAccess* source) : m_source(source) {
  std::vector<double> times;
  if (ICalibSSA::Load_tValues(times) == CQTXError::QTX_OK) m_calibrators.resize(times.size());
}

bool ICalibSSA::Set_Calibrator(unsigned int i, const CCalibrator* calibrator) {
  if (i >= m_calibrators.size()) return false;
  m_calibrators[i].reset();
  if (calibrator != nullptr) m_calibrators[i] = *calibrator;
  return calibrator != nullptr;
}

CQTXError::ERRORCODES ICalibSSA::Load_tValues(std::vector<double>& times) const {
  if (m_source == nullptr) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  return m_source->Load_tValues(times);
}

CQTXError::ERRORCODES ICalibSSA::Load_Spectrum(unsigned int i, std::vector<double>& y) const {
  if (m_source == nullptr) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  return m_source->Load_Spectrum(i, y);
}

CQTXError::ERRORCODES ICalibSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                               std::vector<double>& y, CCalibrator& calibrator,
                                               E_TypeOfSpectrum& type) const {
  if (m_source == nullptr) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  ERRORCODES error = m_source->Load_Spectrum(i, x, y, calibrator, type);
  if (error != CQTXError::QTX_OK || i >= m_calibrators.size() || !m_calibrators[i]) return error;

  // Conversions write a calibrator's error state, so each load works on a copy.
  const CCalibrator replacement = *m_calibrators[i];
  error = CCalibrationTools().RecalibrateMass(x, calibrator, replacement);
  if (error == CQTXError::QTX_OK) {
    calibrator = replacement;
  } else {
    m_source->Load_Spectrum(i, x, y, calibrator, type);
  }
  return error;
}

CQTXError::ERRORCODES ICalibSSA::Load_MSMSIndex(unsigned int i, int& index) const {
  index = -1;
  const auto* info = dynamic_cast<const IMSMSInfoSeqAccess*>(m_source);
  return info != nullptr ? info->Load_MSMSIndex(i, index) : CQTXError::QTX_OK;
}

CQTXError::ERRORCODES ICalibSSA::Load_MZPrecursor(unsigned int i, double& mz) const {
  mz = 0.0;
  const auto* info = dynamic_cast<const IMSMSInfoSeqAccess*>(m_source);
  return info != nullptr ? info->Load_MZPrecursor(i, mz) : CQTXError::LOCKMASS_IREADACCESS_WRONG;
}

}  // namespace ZELM::QTX
