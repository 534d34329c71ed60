#pragma once

#include <vector>

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/peakfinding/BaseFinderParameter.h"
#include "qtx/spectraseq/LineSSA.h"
#include "qtx/spectraseq/SpectraSeqData.h"
#include "qtx/spectraseq/VectorSSA.h"

// Preparing a run for local chromatograms. Each function gives QTX_OK or the code of the first step
// that fails; what it has appended to its target until then stays. A missing run gives
// SPECTRASEQACCESS_LOADFAILED. Progress and request may be null.

namespace ZELM::QTX {

// The peaks of one spectrum by the sum peak finder, with a CSumPeakFinderParameter. That keeps a
// copy of the calibrator, with the index of the first point. Where an export has left out zeros, x
// and y get them back; a calibrator that was fitted without them gives QTX_ARRAYSIZE.
int FindSpectrumPeaks(const CCalibrator& calibrator, CBaseFinderParameter& parameter,
                      std::vector<double>* x, std::vector<double>* y, CResult& result);

// The chemical background of a run. Mode and value of the mass accuracy are those of a
// WidthDefinition. SPECTRASEQACCESS_LOADFAILED when no spectrum has points.
int ComputeSequenceBackground(ISpectraSeqAccess* sequence, int accuracyMode, double accuracy,
                              IProgressEvent* progress, IRequest* request,
                              CSpectraSeqData& background);

// Appends a peak list for every spectrum, found above the background.
int BuildPeakListSequence(ISpectraSeqAccess* sequence, CBaseFinderParameter& parameter,
                          CSpectraSeqData background, CLineSSA<CSumPeakFinderResult>& target);
// The same without a background, and with a line for each spectrum on the standard output. Spectra
// that are no PROFILE_SPECTRUM give SPECTRASEQ_WRONG_RESULTCLASS.
int BuildPeakListSequence(ISpectraSeqAccess* sequence, IProgressEvent* progress, IRequest* request,
                          CBaseFinderParameter& parameter, CLineSSA<CSumPeakFinderResult>& target);

// Appends the line spectra, with the background taken off their intensities.
int CopyLineSequence(ILineSpectraSeqAccess* sequence, CSpectraSeqData background,
                     CVectorLineSSA& target);

}  // namespace ZELM::QTX
