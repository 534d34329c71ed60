/*
 * Stands in for the host's side of a calculation: HostRun holds the spectra in memory for loading
 * and saving, and WatchingHost receives progress and answers whether to go on. Tests set up
 * failures through the public members and afterwards read the counts and the stored spectra from
 * them.
 */
#pragma once

#include <set>
#include <stdexcept>
#include <vector>

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"

namespace ZELM::QTX::internal {

// A host's run for tests. It takes any spectra, counts its loads and can be made to fail.
struct HostRun : ISpectraSeqAccess, ISpectraSeqWrite {
  struct Spectrum {
    double time;
    std::vector<double> x, y;
    CCalibrator calibrator{};
  };

  explicit HostRun(E_TypeOfSpectrum type, std::vector<Spectrum> spectra = {})
      : type(type), spectra(std::move(spectra)) {}

  ERRORCODES Load_tValues(std::vector<double>& times) const override {
    times.clear();
    for (const Spectrum& spectrum : spectra) times.push_back(spectrum.time);
    return CQTXError::QTX_OK;
  }
  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator,
                           E_TypeOfSpectrum& typeOfSpectrum) const override {
    // Counted before the checks, so failed loads count too.
    ++loads;
    if (i >= spectra.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
    // An index in both sets returns the failure code and does not throw. On either path the output
    // arguments stay untouched.
    if (failing.contains(i)) return failure;
    if (throwing.contains(i)) throw std::runtime_error("the disk is gone");
    x = spectra[i].x;
    y = spectra[i].y;
    calibrator = spectra[i].calibrator;
    typeOfSpectrum = type;
    return CQTXError::QTX_OK;
  }

  ERRORCODES Save_Spectrum(unsigned int i, const std::vector<double>& x,
                           const std::vector<double>& y, const CCalibrator& calibrator) override {
    // Saving past the end fills the gap: index 5 in a run of 3 gives 6 spectra, of which 3 and 4
    // are empty at time 0. An existing spectrum keeps its time.
    if (i >= spectra.size()) spectra.resize(i + 1);
    spectra[i] = {spectra[i].time, x, y, calibrator};
    return CQTXError::QTX_OK;
  }
  // Replaces the intensities only and never extends the run; an index past the end throws
  // std::out_of_range.
  ERRORCODES Save_Spectrum(unsigned int i, const std::vector<double>& y) override {
    spectra.at(i).y = y;
    return CQTXError::QTX_OK;
  }

  E_TypeOfSpectrum type;
  std::vector<Spectrum> spectra;
  // Indices of the spectra whose loading returns the failure code or throws.
  std::set<unsigned int> failing, throwing;
  ERRORCODES failure = CQTXError::SPECTRASEQACCESS_LOADFAILED;
  mutable int loads = 0;
};

// A host that notes the progress, and asks for a stop when it has been asked `patience` times.
struct WatchingHost : IRequest, IProgressEvent {
  // With a patience of 2 the answers are yes, yes, no, and then yes again, since the count moves
  // on. The count starts at 0, so -1 does not stop the calculation.
  bool ContinueCalculation() override { return asked++ != patience; }
  void Set_ProgressValue(double fraction) override { progress.push_back(fraction); }

  int patience = -1;
  int asked = 0;
  std::vector<double> progress;
};

}  // namespace ZELM::QTX::internal
