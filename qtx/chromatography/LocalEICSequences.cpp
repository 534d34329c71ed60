/*
 * Turns the spectra of a run into peak lists, a background or copied line spectra. The functions
 * that append to a target walk the run through ForEachTime, which loads the retention times and
 * calls a visitor for each spectrum until one returns an error. A visitor loads its spectrum,
 * takes off the background if there is one, and appends the result, so the target grows in the
 * order of the times.
 */
#include "qtx/chromatography/LocalEICSequences.h"

#include <iostream>
#include <string>

#include "qtx/chromatography/internal/RunPreparation.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Calls visit(i, count, time) for every spectrum, until one fails.
template <class Visit>
int ForEachTime(const ISpectraSeqAccess* sequence, Visit visit) {
  // The visitors dereference the sequence without a test of their own; they rely on this return,
  // which comes before any of them is called.
  if (sequence == nullptr) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  std::vector<double> times;
  int error = sequence->Load_tValues(times);
  // The error is tested before each visit, so a failure to load the times visits nothing, and a
  // run without times gives the code of Load_tValues.
  for (unsigned int i = 0; i < times.size() && error == CQTXError::QTX_OK; ++i) {
    error = visit(i, times.size(), times[i]);
  }
  return error;
}

// Appends only when the peak search succeeds, so a spectrum that fails there leaves no empty list
// in the target. The code of Add_Spectrum is passed on and can end the run as well.
int AppendPeaks(CFinderBase& finder, CBaseFinderParameter& parameter, double time,
                RunSpectrum& spectrum, CLineSSA<CSumPeakFinderResult>& target) {
  CSumPeakFinderResult peaks;
  const int error =
      FindPeaksOfSpectrum(finder, spectrum.calibrator, parameter, &spectrum.x, &spectrum.y, peaks);
  return error == CQTXError::QTX_OK ? target.Add_Spectrum(time, peaks) : error;
}

}  // namespace

int FindSpectrumPeaks(const CCalibrator& calibrator, CBaseFinderParameter& parameter,
                      std::vector<double>* x, std::vector<double>* y, CResult& result) {
  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  return FindPeaksOfSpectrum(finder, calibrator, parameter, x, y, result);
}

int ComputeSequenceBackground(ISpectraSeqAccess* sequence, int accuracyMode, double accuracy,
                              IProgressEvent* progress, IRequest* request,
                              CSpectraSeqData& background) {
  if (sequence == nullptr) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  return ComputeRunBackground(*sequence, {accuracyMode, accuracy}, progress, request, background);
}

int BuildPeakListSequence(ISpectraSeqAccess* sequence, CBaseFinderParameter& parameter,
                          CSpectraSeqData background, CLineSSA<CSumPeakFinderResult>& target) {
  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  // Declared outside the visitor, so one object is loaded anew for each spectrum.
  RunSpectrum spectrum;
  return ForEachTime(sequence, [&](unsigned int i, std::size_t, double time) {
    int error = spectrum.Load(*sequence, i);
    // The background has to come off before the peak search, which then sees only what rises above
    // it.
    if (error == CQTXError::QTX_OK)
      error = SubtractBackground(background, time, spectrum.x, spectrum.y);
    return error == CQTXError::QTX_OK ? AppendPeaks(finder, parameter, time, spectrum, target)
                                      : error;
  });
}

int BuildPeakListSequence(ISpectraSeqAccess* sequence, IProgressEvent* progress, IRequest* request,
                          CBaseFinderParameter& parameter, CLineSSA<CSumPeakFinderResult>& target) {
  const LongOperation operation(progress, request);
  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  RunSpectrum spectrum;
  return ForEachTime(sequence, [&](unsigned int i, std::size_t count, double time) -> int {
    // Printed before the question whether to go on, so the spectrum at which a run is stopped
    // still has its line.
    std::cout << " iSpectrum " << std::to_string(i) << std::endl;
    if (!operation.Proceed(i, count)) return CQTXError::QTX_USER_ABORT;
    if (const int error = spectrum.Load(*sequence, i); error != CQTXError::QTX_OK) return error;
    // The type is known only after Load. Lists appended from earlier spectra stay when a later one
    // has the wrong type.
    if (spectrum.type != ISpectraSeqAccess::PROFILE_SPECTRUM) {
      return CQTXError::SPECTRASEQ_WRONG_RESULTCLASS;
    }
    return AppendPeaks(finder, parameter, time, spectrum, target);
  });
}

int CopyLineSequence(ILineSpectraSeqAccess* sequence, CSpectraSeqData background,
                     CVectorLineSSA& target) {
  std::vector<double> x, y, areas, widths, snRatios, extra;
  return ForEachTime(sequence, [&](unsigned int i, std::size_t, double time) -> int {
    // A new calibrator for each spectrum, so nothing carries over from the one before, while the
    // vectors outside are reused.
    CCalibrator calibrator;
    ISpectraSeqAccess::E_TypeOfSpectrum type;
    int error = sequence->Load_Spectrum(i, x, y, areas, widths, snRatios, extra, calibrator, type);
    if (error == CQTXError::QTX_OK) error = SubtractBackground(background, time, x, y);
    if (error != CQTXError::QTX_OK) return error;
    // Load_Spectrum gives the widths before the signal-to-noise ratios, Add_Spectrum takes them
    // after; since both are vectors of double, the compiler would not notice a swap.
    return target.Add_Spectrum(time, x, y, areas, snRatios, widths, calibrator);
  });
}

}  // namespace ZELM::QTX
