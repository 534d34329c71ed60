#pragma once

#include <vector>

#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"

namespace ZELM::QTX::internal {

// What a reader's code becomes where the library answers for the load.
constexpr CQTXError::ERRORCODES AsLoadError(CQTXError::ERRORCODES error) {
  const bool stays = error == CQTXError::QTX_OK || error == CQTXError::SPECTRASEQACCESS_LOADFAILED;
  return stays ? error : CQTXError::SPECTRASEQACCESS_UNKNOWNLOADERROR;
}

// Takes a step's code unless an earlier step has failed.
constexpr void KeepFirstError(CQTXError::ERRORCODES& error, CQTXError::ERRORCODES next) {
  if (error == CQTXError::QTX_OK) error = next;
}

// One spectrum of a run. Loading the next one into the same object reuses its memory.
struct RunSpectrum {
  std::vector<double> x, y;
  CCalibrator calibrator;
  ISpectraSeqAccess::E_TypeOfSpectrum type = ISpectraSeqAccess::UNKNOWN_SPECTRUM;
  unsigned int index = 0;  // in the run
  double time = 0.0;       // known inside ForEachSpectrum

  // Returns the reader's code. The calibrator never stays from the spectrum before.
  CQTXError::ERRORCODES Load(const ISpectraSeqAccess& run, unsigned int i) {
    calibrator = CCalibrator();
    index = i;
    return run.Load_Spectrum(i, x, y, calibrator, type);
  }
  // Also refuses masses and intensities of different lengths.
  CQTXError::ERRORCODES LoadChecked(
      const ISpectraSeqAccess& run, unsigned int i,
      CQTXError::ERRORCODES ofUnequalLengths = CQTXError::SPECTRASEQACCESS_ARRAYSIZE) {
    CQTXError::ERRORCODES error = Load(run, i);
    if (x.size() != y.size()) KeepFirstError(error, ofUnequalLengths);
    return error;
  }
};

// Calls visit(i) for every index below count, and before each tells the progress i / count and asks
// for a stop. It ends with QTX_USER_ABORT, or with the first code of a visit that is not QTX_OK.
template <class Visit>
CQTXError::ERRORCODES ForEachIndex(unsigned int count, const LongOperation& operation,
                                   Visit visit) {
  for (unsigned int i = 0; i < count; ++i) {
    if (!operation.Proceed(i, count)) return CQTXError::QTX_USER_ABORT;
    const auto error = static_cast<CQTXError::ERRORCODES>(visit(i));
    if (error != CQTXError::QTX_OK) return error;
  }
  return CQTXError::QTX_OK;
}

// The same over the spectra of a run; a load that fails ends it with the reader's code.
//
//   ForEachSpectrum(run, LongOperation(progress, request),
//                   [&](RunSpectrum& spectrum) {
//                     return target.Add_Spectrum(spectrum.time, spectrum.x, spectrum.y);
//                   });
template <class Visit>
CQTXError::ERRORCODES ForEachSpectrum(const ISpectraSeqAccess& run, const LongOperation& operation,
                                      Visit visit) {
  std::vector<double> times;
  if (const auto error = run.Load_tValues(times); error != CQTXError::QTX_OK) return error;
  RunSpectrum spectrum;
  return ForEachIndex(times.size(), operation, [&](unsigned int i) {
    const CQTXError::ERRORCODES error = spectrum.LoadChecked(run, i);
    if (error != CQTXError::QTX_OK) return error;
    spectrum.time = times[i];
    return static_cast<CQTXError::ERRORCODES>(visit(spectrum));
  });
}

}  // namespace ZELM::QTX::internal
