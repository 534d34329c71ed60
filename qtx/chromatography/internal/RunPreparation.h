#pragma once

#include <vector>

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/WidthDefinition.h"
#include "qtx/peakfinding/BaseFinderParameter.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/spectraseq/SpectraSeqData.h"

// What happens to a run before mass traces are taken from it. All functions give a code.

namespace ZELM::QTX::internal {

// The hierarchical baseline of a run, on an axis with the accuracy in the middle of the first
// spectrum that has points. SPECTRASEQACCESS_LOADFAILED when none has. A failure leaves the
// background as it is.
int ComputeRunBackground(const ISpectraSeqAccess& run, const WidthDefinition<double>& accuracy,
                         IProgressEvent* progress, IRequest* request, CSpectraSeqData& background);

inline int SubtractBackground(const CSpectraSeqData& background, double time,
                              const std::vector<double>& masses, std::vector<double>& intensities) {
  return background.Add_yValues(time, masses, intensities, CSpectraSeqData::ADD, -1.0, 1.0);
}

// The calibrator stays in the parameter, with the index of the first point. Masses and intensities
// whose export has left out zeros get them back.
int FindPeaksOfSpectrum(CFinderBase& finder, const CCalibrator& calibrator,
                        CBaseFinderParameter& parameter, std::vector<double>* masses,
                        std::vector<double>* intensities, CResult& peaks);

}  // namespace ZELM::QTX::internal
