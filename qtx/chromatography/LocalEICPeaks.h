#pragma once

#include <boost/shared_ptr.hpp>
#include <map>
#include <vector>

#include "qtx/chromatography/ChromPeakFinder.h"
#include "qtx/chromatography/ChromPeakFinderParameter.h"
#include "qtx/chromatography/LocalEIC.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"

namespace ZELM::QTX {

// Finding the peaks of local chromatograms. `times` are the retention times of the whole run.
//
//   CChromPeakFinderParameter settings;
//   CChromPeakFinder finder(CChromPeakFinder::CHROM_FINDER_V2);
//   SetupLocalEICFinder(noise, settings, finder);
//   EvaluateLocalEICs(chromatograms, times, nullptr, finder, settings, 5, 0.0, 1.0,
//                     nullptr, nullptr);

// Writes the settings that suit local chromatograms, hands them to the finder and gives its code. A
// threshold of the signal-to-noise ratio that is set stays. The smoothing width becomes 1, which
// suits peaks of a few spectra and tears wider ones apart: for these set it afterwards, and hand
// the settings to the finder again.
int SetupLocalEICFinder(double minimalNoise, CChromPeakFinderParameter& parameter,
                        CChromPeakFinder& finder);

// A new filter that the caller owns; null without settings or when it refuses them.
CFilterBase* CreateFilter(const CParameter* parameter, CFilterBase::E_FilterMode mode);

// Finds the peak of a chromatogram with a finder that has been given the parameter. The filter,
// which may be null, smoothes the trace for the finder. The outcome is one of these:
//
// - One peak, which becomes that of the chromatogram.
// - Several peaks. The chromatogram is cut at deep valleys and wide gaps, and `parts` gets a new
//   one for each piece, with its peak or the merged peaks. The chromatogram itself counts as not
//   evaluated.
// - No peak, fewer than minPoints points, or no regular trace (see BuildPaddedTrace). The
//   chromatogram is described by its highest point, and its area counts spectra, not time.
//
// False, with no record at all, when the finder fails or there are no points.
bool EvaluateChromPeaks(CLocalEIC& chromatogram, CChromPeakFinder& finder,
                        const CChromPeakFinderParameter& parameter, CFilterBase* filter,
                        const std::vector<double>& times,
                        std::vector<boost::shared_ptr<CLocalEIC>>& parts, unsigned int minPoints);

// The same for all chromatograms, by their masses, that are not yet evaluated. Where the finder
// fails they are described by their highest point. Those that were cut are replaced by their parts,
// empty and missing ones are removed.
//
// The progress runs from progressStart over progressSpan. Gives QTX_OK, or QTX_USER_ABORT with the
// same entries as before. Progress and request may be null.
int EvaluateLocalEICs(std::multimap<double, boost::shared_ptr<CLocalEIC>>& chromatograms,
                      const std::vector<double>& times, CFilterBase* filter,
                      CChromPeakFinder& finder, const CChromPeakFinderParameter& parameter,
                      unsigned int minPoints, double progressStart, double progressSpan,
                      IProgressEvent* progress, IRequest* request);

}  // namespace ZELM::QTX
