/*
 * Turns the chromatograms around once, in the constructor, into one row of intensities for each
 * time. A spectrum is then a plain copy of a row, while a chromatogram is gathered by taking one
 * value from every row. The loads hand out copies and change no member.
 */
#include "qtx/spectraseq/TraceArraySSA.h"

#include <algorithm>

namespace ZELM::QTX {

CTraceArraySSA::CTraceArraySSA(const std::vector<double>& times, const std::vector<double>& x,
                               const std::vector<std::vector<double>>& traces)
    : m_times(times), m_x(x), m_spectra(times.size(), std::vector<double>(x.size())) {
  // The matrix starts as zeros and both loops stop at the shorter side. Three times, two masses
  // and the single trace {1, 2} give the rows {1, 0}, {2, 0} and {0, 0}.
  for (std::size_t k = 0; k < std::min(x.size(), traces.size()); ++k) {
    const std::size_t count = std::min(times.size(), traces[k].size());
    for (std::size_t i = 0; i < count; ++i) m_spectra[i][k] = traces[k][i];
  }
}

CQTXError::ERRORCODES CTraceArraySSA::Load_tValues(std::vector<double>& times) const {
  times = m_times;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CTraceArraySSA::Load_Spectrum(unsigned int i, std::vector<double>& y) const {
  if (i >= m_spectra.size()) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  y = m_spectra[i];
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CTraceArraySSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                    std::vector<double>& y, CCalibrator& calibrator,
                                                    E_TypeOfSpectrum& type) const {
  // These three are set before the index is checked, so a refused load changes them too and leaves
  // only y as it was.
  x = m_x;
  calibrator = CCalibrator();
  type = CONST_PROFILE_SPECTRUM;
  return Load_Spectrum(i, y);
}

CQTXError::ERRORCODES CTraceArraySSA::Load_Flags(bool& constMassVector, bool& constCalibrator,
                                                 bool& constTypeOfSpectrum) const {
  constMassVector = constCalibrator = constTypeOfSpectrum = true;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CTraceArraySSA::Load_xValues(std::vector<double>& x) const {
  x = m_x;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CTraceArraySSA::Load_Trace(unsigned int k, std::vector<double>& times,
                                                 std::vector<double>& trace) const {
  // Each row is as long as m_x, so this one check makes spectrum[k] valid in all rows.
  if (k >= m_x.size()) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  times = m_times;
  trace.clear();
  for (const std::vector<double>& spectrum : m_spectra) trace.push_back(spectrum[k]);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
