#pragma once

#include <vector>

#include "qtx/spectraseq/ISpectraSeqAccess.h"
#include "qtx/spectraseq/internal/CachedIndex.h"

namespace ZELM::QTX {

// A handle on a run that remembers the last spectrum, so that many questions about it cost one
// load. Of the next spectrum it loads only what can differ.
//
// The readers belong to the caller and must outlive the handle. A load that fails is reported as
// SPECTRASEQACCESS_LOADFAILED if the reader said so, else as SPECTRASEQACCESS_UNKNOWNLOADERROR, and
// is tried again on the next request. Even a const handle serves one thread at a time.
class CSpectraSeqAccess {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using E_TypeOfSpectrum = ISpectraSeqAccess::E_TypeOfSpectrum;

  CSpectraSeqAccess() = default;
  // The reader of chromatograms may be null.
  CSpectraSeqAccess(const ISpectraSeqAccess* reader, const IChromSeqAccess* chromReader)
      : m_reader(reader), m_chromReader(chromReader) {}
  CSpectraSeqAccess(const CSpectraSeqAccess&) = default;
  CSpectraSeqAccess& operator=(const CSpectraSeqAccess&) = default;
  virtual ~CSpectraSeqAccess() = default;

  // A new handle, owned by the caller. Other readers, here and below, must offer the same run.
  CSpectraSeqAccess* CopySpectraSeqAccess() const { return new CSpectraSeqAccess(*this); }
  CSpectraSeqAccess* CopySpectraSeqAccess(const ISpectraSeqAccess* reader,
                                          const IChromSeqAccess* chromReader) const;
  void Set_ISpectraSeqAccess(const ISpectraSeqAccess* reader) { m_reader = reader; }
  void Set_IChromSeqAccess(const IChromSeqAccess* chromReader) { m_chromReader = chromReader; }

  // Loads the times and the first spectrum that can be loaded; a run without any fails. Unless
  // loadFlags is 0, it also asks what all spectra have in common, which may load the whole run.
  // Only the first call does anything. Until it has succeeded, all getters answer with the error
  // code.
  ERRORCODES Initialize(unsigned int loadFlags);
  ERRORCODES Get_ErrorCode() const { return m_error; }

  ERRORCODES IsConstMassVector(bool& isConst) const;
  ERRORCODES IsConstCalibrator(bool& isConst) const;
  ERRORCODES IsConstTypeOfSpectrum(bool& isConst) const;
  ERRORCODES Get_NumOfSpectra(unsigned int& count) const;
  ERRORCODES Get_tValues(std::vector<double>& times) const;

  // A failure leaves the outputs as they are.
  ERRORCODES Get_SizeOfSpectrum(unsigned int i, unsigned int& size) const;
  ERRORCODES Get_Spectrum(unsigned int i, std::vector<double>& y) const;
  ERRORCODES Get_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y) const;
  ERRORCODES Get_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                          CCalibrator& calibrator, E_TypeOfSpectrum& type) const;
  ERRORCODES Get_xValues(unsigned int i, std::vector<double>& x) const;
  ERRORCODES Get_Calibrator(unsigned int i, CCalibrator& calibrator) const;
  ERRORCODES Get_TypeOfSpectrum(unsigned int i, E_TypeOfSpectrum& type) const;

  // The same without a copy. What these refer to changes with the request for another spectrum.
  const std::vector<double>& Get_xValues(unsigned int i, ERRORCODES& error) const;
  const std::vector<double>& Get_yValues(unsigned int i, ERRORCODES& error) const;
  const CCalibrator& Get_Calibrator(unsigned int i, ERRORCODES& error) const;

  // The intensity at the k-th mass in every spectrum, for a run on one mass axis. Without a reader
  // of chromatograms this loads every spectrum; one that fails or is too short contributes 0, and
  // the first such failure is returned.
  ERRORCODES Get_Trace(unsigned int k, std::vector<double>& trace) const;

  // Replaces the intensities in a reader that is an ISpectraSeqWrite as well.
  ERRORCODES Set_Spectrum(unsigned int i, const std::vector<double>& y) const;

 private:
  ERRORCODES LoadRun(unsigned int loadFlags);
  ERRORCODES UpdateData(unsigned int i) const;
  ERRORCODES LoadWhatDiffers(unsigned int i) const;
  ERRORCODES LoadAll(unsigned int i) const;
  template <class... Outputs>
  ERRORCODES Load_Spectrum(unsigned int i, Outputs&... outputs) const;

  const ISpectraSeqAccess* m_reader = nullptr;
  const IChromSeqAccess* m_chromReader = nullptr;
  std::vector<double> m_times;
  bool m_constMassVector = false;
  bool m_constCalibrator = false;
  bool m_constType = false;

  mutable internal::CachedIndex m_cached;
  mutable std::vector<double> m_x, m_y;
  mutable CCalibrator m_calibrator;
  mutable E_TypeOfSpectrum m_type = ISpectraSeqAccess::UNKNOWN_SPECTRUM;

  ERRORCODES m_error = CQTXError::SPECTRASEQACCESS_NOTINITIALIZED;
};

}  // namespace ZELM::QTX
