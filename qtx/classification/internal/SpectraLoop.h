#pragma once

#include <vector>

#include "qtx/numerics/internal/AxisGaps.h"
#include "qtx/spectraseq/internal/CompletePoints.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX::internal {

// Other than RunSpectrum, it always refuses masses and intensities of different lengths, with the
// code named.
struct LoadedSpectrum : RunSpectrum {
  CQTXError::ERRORCODES Load(
      const ISpectraSeqAccess& sequence, unsigned int i,
      CQTXError::ERRORCODES ofUnequalLengths = CQTXError::CCLASSIFICATION_SPECTRA_DATA) {
    return LoadChecked(sequence, i, ofUnequalLengths);
  }
  // Makes a profile ready for peak finders and integrals, which need all its points, and the
  // calibrator that it is to be read with. Refuses one whose missing points its own calibrator
  // cannot tell.
  CQTXError::ERRORCODES CompleteFor(CCalibrator& reading) {
    if (type != ISpectraSeqAccess::PROFILE_SPECTRUM) return CQTXError::QTX_OK;
    const int first = CompletePoints(calibrator, x, y);
    reading.SetIndexOffset(reading.GetIndexOffset() + first);
    return FindGaps(x).empty() ? CQTXError::QTX_OK : CQTXError::CCLASSIFICATION_SPECTRA_DATA;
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

// Hands every spectrum to visit(LoadedSpectrum&, const CCalibrator&), complete and with the
// calibrator that it is to be read with.
template <class Visit>
CQTXError::ERRORCODES ForEachSpectrumOn(const std::vector<CCalibrator>& calibrators,
                                        const ISpectraSeqAccess& sequence, Visit visit) {
  CQTXError::ERRORCODES error;
  const unsigned int count = GetNumberOfSpectra(sequence, error);
  if (error != CQTXError::QTX_OK) return error;
  if (calibrators.size() < count) return CQTXError::CCLASSIFICATION_PARAMETER_CALIBRATORS_MISSING;
  return ForEachSpectrum(sequence, count, [&](LoadedSpectrum& spectrum) {
    CCalibrator calibrator = calibrators[spectrum.index];
    const CQTXError::ERRORCODES error = spectrum.CompleteFor(calibrator);
    return error == CQTXError::QTX_OK ? visit(spectrum, calibrator) : error;
  });
}

}  // namespace ZELM::QTX::internal
