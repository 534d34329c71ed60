/*
 * Checks a spectrum and its parameter object before passing them to Add. The overload without
 * parameters takes the same path with a default object.
 */
#include "qtx/spectraseq/internal/SpectraSeqFilterImp.h"

namespace ZELM::QTX {

using namespace internal;

void CSpectraSeqFilterImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  CSpectrumDataParameter nothing;
  FilterSpectrum(x, y, nothing, error);
}

void CSpectraSeqFilterImp::FilterSpectrum(std::vector<double>* x, std::vector<double>* y,
                                          CParameter& spectrumData, int& error) {
  auto* own = AsExactly<CSpectrumDataParameter>(spectrumData);
  error = own != nullptr ? CQTXError::QTX_OK : kCodeOfWrongClass;
  if (own == nullptr) return;
  CheckedSpectrum spectrum(x, y, *own);
  // An empty spectrum is skipped and leaves the error at QTX_OK.
  if (!spectrum.x.empty()) Add(spectrum, *own, error);
}

}  // namespace ZELM::QTX
