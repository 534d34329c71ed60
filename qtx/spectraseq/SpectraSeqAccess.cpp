/*
 * Gives access to a run through m_reader while holding one spectrum in buffers that the getters
 * share. Initialize has to succeed first; until then they answer with m_error. A getter for a
 * single spectrum calls UpdateData, which refills the buffers for the wanted index, reloading only
 * what can differ between spectra, and then copies from them or returns a reference into them.
 * Traces are read past the buffers, and writing a spectrum drops the cached one.
 */
#include "qtx/spectraseq/SpectraSeqAccess.h"

#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

CSpectraSeqAccess* CSpectraSeqAccess::CopySpectraSeqAccess(
    const ISpectraSeqAccess* reader, const IChromSeqAccess* chromReader) const {
  // A null reader is not refused here but when something is loaded; a null chromReader makes
  // Get_Trace go through the spectra.
  CSpectraSeqAccess* copy = CopySpectraSeqAccess();
  copy->m_reader = reader;
  copy->m_chromReader = chromReader;
  return copy;
}

template <class... Outputs>
CQTXError::ERRORCODES CSpectraSeqAccess::Load_Spectrum(unsigned int i, Outputs&... outputs) const {
  if (m_reader == nullptr) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  return m_reader->Load_Spectrum(i, outputs...);
}

CQTXError::ERRORCODES CSpectraSeqAccess::Initialize(unsigned int loadFlags) {
  // Loading is tried once: later calls return the first outcome, even a failure.
  if (m_error != CQTXError::SPECTRASEQACCESS_NOTINITIALIZED) return m_error;
  m_error = CQTXError::SPECTRASEQACCESS_LOADEXCEPTION;  // stays if the reader throws
  m_error = AsLoadError(LoadRun(loadFlags));
  if (m_error != CQTXError::QTX_OK) m_constMassVector = m_constCalibrator = m_constType = false;
  return m_error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::LoadRun(unsigned int loadFlags) {
  if (m_reader == nullptr) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  if (const auto error = m_reader->Load_tValues(m_times); error != CQTXError::QTX_OK) return error;
  if (m_times.empty()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  if (loadFlags != 0) {
    if (const auto error = m_reader->Load_Flags(m_constMassVector, m_constCalibrator, m_constType);
        error != CQTXError::QTX_OK)
      return error;
    // With a constant mass vector only y is reloaded, so a type that varies would go stale; the
    // flag then has to fall.
    m_constMassVector = m_constMassVector && m_constType;
  }
  ERRORCODES error = CQTXError::QTX_OK;
  // The first spectrum that loads ends the search, so a run whose spectrum 0 fails can still start
  // with spectrum 1. LoadAll is needed because LoadWhatDiffers may skip x, calibrator and type,
  // which are not filled yet. If none loads, the last error is returned.
  for (unsigned int i = 0; i < m_times.size(); ++i) {
    error = m_cached.Fetch(i, [&] { return LoadAll(i); });
    if (error == CQTXError::QTX_OK) break;
  }
  return error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::UpdateData(unsigned int i) const {
  if (m_error != CQTXError::QTX_OK) return m_error;
  if (i >= m_times.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  // Refills the buffers although the method is const: a reference handed out earlier shows the new
  // spectrum afterwards.
  const ERRORCODES error = m_cached.Fetch(i, [&] { return LoadWhatDiffers(i); });
  if (error != CQTXError::QTX_OK) {
    // No reference may show the values of another spectrum.
    m_y.clear();
    // A constant x is kept, since later loads would not bring it back.
    if (!m_constMassVector) m_x.clear();
  }
  return AsLoadError(error);
}

CQTXError::ERRORCODES CSpectraSeqAccess::LoadWhatDiffers(unsigned int i) const {
  if (m_constMassVector) return Load_Spectrum(i, m_y);
  return m_constCalibrator && m_constType ? Load_Spectrum(i, m_x, m_y) : LoadAll(i);
}

CQTXError::ERRORCODES CSpectraSeqAccess::LoadAll(unsigned int i) const {
  // Starts fresh, so nothing from the spectrum before survives if the reader leaves the calibrator
  // untouched.
  m_calibrator = CCalibrator();
  return Load_Spectrum(i, m_x, m_y, m_calibrator, m_type);
}

CQTXError::ERRORCODES CSpectraSeqAccess::IsConstMassVector(bool& isConst) const {
  isConst = m_constMassVector;
  return m_error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::IsConstCalibrator(bool& isConst) const {
  isConst = m_constCalibrator;
  return m_error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::IsConstTypeOfSpectrum(bool& isConst) const {
  isConst = m_constType;
  return m_error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_NumOfSpectra(unsigned int& count) const {
  count = m_error == CQTXError::QTX_OK ? m_times.size() : 0;
  return m_error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_tValues(std::vector<double>& times) const {
  times.clear();
  if (m_error == CQTXError::QTX_OK) times = m_times;
  return m_error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_SizeOfSpectrum(unsigned int i,
                                                            unsigned int& size) const {
  const ERRORCODES error = UpdateData(i);
  // The caller's value stays on failure, as in the getters below that copy from the buffers.
  if (error == CQTXError::QTX_OK) size = m_x.size();
  return error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_Spectrum(unsigned int i,
                                                      std::vector<double>& y) const {
  const ERRORCODES error = UpdateData(i);
  if (error == CQTXError::QTX_OK) y = m_y;
  return error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_Spectrum(unsigned int i, std::vector<double>& x,
                                                      std::vector<double>& y) const {
  const ERRORCODES error = Get_Spectrum(i, y);
  // The call above has already buffered spectrum i, so m_x belongs to the same index as y.
  if (error == CQTXError::QTX_OK) x = m_x;
  return error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_Spectrum(unsigned int i, std::vector<double>& x,
                                                      std::vector<double>& y,
                                                      CCalibrator& calibrator,
                                                      E_TypeOfSpectrum& type) const {
  if (const auto error = Get_Spectrum(i, x, y); error != CQTXError::QTX_OK) return error;
  calibrator = m_calibrator;
  type = m_type;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_xValues(unsigned int i, std::vector<double>& x) const {
  const ERRORCODES error = UpdateData(i);
  if (error == CQTXError::QTX_OK) x = m_x;
  return error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_Calibrator(unsigned int i,
                                                        CCalibrator& calibrator) const {
  const ERRORCODES error = UpdateData(i);
  if (error == CQTXError::QTX_OK) calibrator = m_calibrator;
  return error;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_TypeOfSpectrum(unsigned int i,
                                                            E_TypeOfSpectrum& type) const {
  const ERRORCODES error = UpdateData(i);
  if (error == CQTXError::QTX_OK) type = m_type;
  return error;
}

const std::vector<double>& CSpectraSeqAccess::Get_xValues(unsigned int i, ERRORCODES& error) const {
  // The reference is returned on failure as well, so look at error before using it.
  error = UpdateData(i);
  return m_x;
}

const std::vector<double>& CSpectraSeqAccess::Get_yValues(unsigned int i, ERRORCODES& error) const {
  error = UpdateData(i);
  return m_y;
}

const CCalibrator& CSpectraSeqAccess::Get_Calibrator(unsigned int i, ERRORCODES& error) const {
  error = UpdateData(i);
  return m_calibrator;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Get_Trace(unsigned int k,
                                                   std::vector<double>& trace) const {
  if (m_error != CQTXError::QTX_OK) return m_error;
  // Position k means the same x value in each spectrum only if they share one x vector.
  if (!m_constMassVector) return CQTXError::SPECTRASEQACCESS_TRACEUNDEFINED;
  if (k >= m_x.size()) return CQTXError::SPECTRASEQACCESS_XINDEXOUTOFRANGE;
  if (m_chromReader != nullptr) {
    std::vector<double> times;
    return m_chromReader->Load_Trace(k, times, trace);
  }

  trace.assign(m_times.size(), 0.0);
  ERRORCODES firstError = CQTXError::QTX_OK;
  std::vector<double> y;
  // Reads into a local y, leaving the cached spectrum alone. A failure does not stop the loop: its
  // entry stays 0.0 and the first error is returned at the end.
  for (unsigned int i = 0; i < trace.size(); ++i) {
    ERRORCODES error = Load_Spectrum(i, y);
    // y[k] may be read only if it exists: with k = 7 and 6 values the entry stays 0.0 and
    // SPECTRASEQACCESS_ARRAYSIZE is noted.
    if (k >= y.size()) KeepFirstError(error, CQTXError::SPECTRASEQACCESS_ARRAYSIZE);
    if (error == CQTXError::QTX_OK) trace[i] = y[k];
    KeepFirstError(firstError, error);
  }
  return firstError;
}

CQTXError::ERRORCODES CSpectraSeqAccess::Set_Spectrum(unsigned int i,
                                                      const std::vector<double>& y) const {
  // The cast yields null for a null reader and for one that cannot write.
  auto* writer = dynamic_cast<ISpectraSeqWrite*>(const_cast<ISpectraSeqAccess*>(m_reader));
  if (writer == nullptr) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  // Dropped before the save, so that the next read loads again even if writing fails halfway.
  m_cached.Drop();
  return writer->Save_Spectrum(i, y);
}

}  // namespace ZELM::QTX
