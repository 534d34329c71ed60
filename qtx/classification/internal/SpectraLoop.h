#pragma once

#include <vector>

#include "qtx/spectraseq/internal/LeftOutZeros.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX::internal {

// Other than RunSpectrum, it always refuses masses and intensities of different lengths, with the
// code named, and profiles get the points back that an export has left out.
struct LoadedSpectrum : RunSpectrum {
  CQTXError::ERRORCODES Load(
      const ISpectraSeqAccess& sequence, unsigned int i,
      CQTXError::ERRORCODES ofUnequalLengths = CQTXError::CCLASSIFICATION_SPECTRA_DATA) {
    const CQTXError::ERRORCODES error = LoadChecked(sequence, i, ofUnequalLengths);
    if (error != CQTXError::QTX_OK || type != ISpectraSeqAccess::PROFILE_SPECTRUM) return error;
    if (WholeSpectrum whole = FillAxis(calibrator, x, y); !whole.masses.empty()) {
      x = std::move(whole.masses);
      y = std::move(whole.intensities);
    }
    return error;
  }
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
  LoadedSpectrum spectrum;
  return ForEachIndex(count, LongOperation(nullptr, nullptr), [&](unsigned int i) {
    const CQTXError::ERRORCODES error = spectrum.Load(sequence, i, ofUnequalLengths);
    return error == CQTXError::QTX_OK ? visit(spectrum) : error;
  });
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
