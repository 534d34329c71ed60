#pragma once

#include <vector>

#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX::internal {

// A spectrum that knows its index in the sequence.
struct LoadedSpectrum : RunSpectrum {
  // Masses and intensities of different lengths give the code named.
  CQTXError::ERRORCODES Load(
      const ISpectraSeqAccess& sequence, unsigned int i,
      CQTXError::ERRORCODES ofUnequalLengths = CQTXError::CCLASSIFICATION_SPECTRA_DATA) {
    index = i;
    const CQTXError::ERRORCODES error = RunSpectrum::Load(sequence, i);
    return error == CQTXError::QTX_OK && x.size() != y.size() ? ofUnequalLengths : error;
  }

  unsigned int index = 0;
};

// The number of time values; 0 when they cannot be read.
inline unsigned int GetNumberOfSpectra(const ISpectraSeqAccess& sequence,
                                       CQTXError::ERRORCODES& error) {
  std::vector<double> times;
  error = sequence.Load_tValues(times);
  return error == CQTXError::QTX_OK ? static_cast<unsigned int>(times.size()) : 0;
}

// Hands the first `count` spectra to visit(LoadedSpectrum&), which may change them, until a load or
// a visit fails; gives that code.
template <class Visit>
CQTXError::ERRORCODES ForEachSpectrum(
    const ISpectraSeqAccess& sequence, std::size_t count, Visit visit,
    CQTXError::ERRORCODES ofUnequalLengths = CQTXError::CCLASSIFICATION_SPECTRA_DATA) {
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  LoadedSpectrum spectrum;
  for (unsigned int i = 0; i < count && error == CQTXError::QTX_OK; ++i) {
    error = spectrum.Load(sequence, i, ofUnequalLengths);
    if (error == CQTXError::QTX_OK) error = visit(spectrum);
  }
  return error;
}

// Hands every spectrum to visit(LoadedSpectrum&, const CCalibrator&), with the calibrator that it
// is to be read with.
template <class Visit>
CQTXError::ERRORCODES ForEachSpectrumOn(const std::vector<CCalibrator>& calibrators,
                                        const ISpectraSeqAccess& sequence, Visit visit) {
  CQTXError::ERRORCODES error;
  const unsigned int count = GetNumberOfSpectra(sequence, error);
  if (error != CQTXError::QTX_OK) return error;
  if (calibrators.size() < count) return CQTXError::CCLASSIFICATION_PARAMETER_CALIBRATORS_MISSING;
  return ForEachSpectrum(sequence, count, [&](LoadedSpectrum& spectrum) {
    return visit(spectrum, calibrators[spectrum.index]);
  });
}

}  // namespace ZELM::QTX::internal
