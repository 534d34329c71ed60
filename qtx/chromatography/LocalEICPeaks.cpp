/*
 * Runs chromatograms through a peak finder and turns the outcome into a description of the
 * chromatogram or into new parts cut from it. The call for one chromatogram and the call for a
 * collection share Evaluate, which lets the picker find the peaks and then builds the parts. For a
 * collection the parts are gathered first and put in after the loop, so a stop leaves its entries
 * in place.
 */
#include "qtx/chromatography/LocalEICPeaks.h"

#include <algorithm>
#include <boost/make_shared.hpp>
#include <memory>

#include "qtx/chromatography/LocalEICTraces.h"
#include "qtx/chromatography/internal/TracePeakPicker.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Parameter = CChromPeakFinderParameter;
using Parts = std::vector<boost::shared_ptr<CLocalEIC>>;

constexpr unsigned int kSmoothingWidth = 1;

double MinimalNoise(const Parameter& parameter) {
  return SettingOr(parameter, &Parameter::Get_MinimalNoise, 0.0);
}

// Appends the parts.
bool Evaluate(CLocalEIC& chromatogram, TracePeakPicker& picker, const Parameter& parameter,
              const std::vector<double>& times, unsigned int minPoints, Parts& parts) {
  const auto makeTrace = [&](std::vector<double>& x, std::vector<double>& y) {
    // The width is limited to the number of times before the cast, so a large setting cannot turn
    // into another value in the narrower type.
    const std::size_t width = SettingOr(parameter, &Parameter::Get_SmoothingWidth, kSmoothingWidth);
    BuildPaddedTrace(chromatogram.Get_Intensities(), chromatogram.Get_SpectrumIndices(), y, times,
                     x, static_cast<unsigned int>(std::min(width, times.size())));
  };
  if (!picker.Pick(chromatogram, times, minPoints, makeTrace)) return false;

  // Must come before the loop: each part unsets the evaluated mark of the whole, so the
  // description stands only when there are no parts.
  const bool isDescribed =
      chromatogram.Define_ChromPeakFinderResult(MinimalNoise(parameter), times);
  for (const auto& [first, last, peak] : picker.Parts()) {
    const auto& part = parts.emplace_back(boost::make_shared<CLocalEIC>());
    part->Assign_Range(chromatogram, first, last);
    part->Set_FoundPeak(peak);
    chromatogram.Unset_Evaluated();
  }
  return isDescribed;
}

}  // namespace

int SetupLocalEICFinder(double minimalNoise, Parameter& parameter, CChromPeakFinder& finder) {
  // The width is written after FitToMassTraces, so it is 1 whatever that call has set, and before
  // SetParameter, so the finder gets it.
  FitToMassTraces(parameter, minimalNoise);
  parameter.Set_SmoothingWidth(kSmoothingWidth);
  CQTXError::ERRORCODES error;
  finder.SetParameter(parameter, error);
  return error;
}

CFilterBase* CreateFilter(const CParameter* parameter, CFilterBase::E_FilterMode mode) {
  if (parameter == nullptr) return nullptr;
  int error = CQTXError::QTX_OK;
  // A refusal comes back through error; the unique_ptr then destroys the filter, otherwise release
  // passes it to the caller.
  auto filter = std::make_unique<CFilterBase>(mode, *parameter, error);
  return error == CQTXError::QTX_OK ? filter.release() : nullptr;
}

// The old parts stay alive in a local until the return, as emptying the vector could destroy the
// chromatogram that the reference names.
bool EvaluateChromPeaks(CLocalEIC& chromatogram, CChromPeakFinder& finder,
                        const Parameter& parameter, CFilterBase* filter,
                        const std::vector<double>& times, Parts& parts, unsigned int minPoints) {
  // The chromatogram may be one of the parts of the call before.
  const Parts before = std::exchange(parts, {});
  TracePeakPicker picker(finder, filter);
  return Evaluate(chromatogram, picker, parameter, times, minPoints, parts);
}

int EvaluateLocalEICs(std::multimap<double, boost::shared_ptr<CLocalEIC>>& chromatograms,
                      const std::vector<double>& times, CFilterBase* filter,
                      CChromPeakFinder& finder, const Parameter& parameter, unsigned int minPoints,
                      double progressStart, double progressSpan, IProgressEvent* progress,
                      IRequest* request) {
  const LongOperation operation(progress, request);
  TracePeakPicker picker(finder, filter);
  Parts parts;
  const double step = progressSpan / static_cast<double>(chromatograms.size());
  double done = 0.0;
  for (const auto& [mass, chromatogram] : chromatograms) {
    // Counting first makes the last entry report progressStart + progressSpan; entries that are
    // skipped below count too.
    operation.Report(progressStart + ++done * step);
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
    if (!chromatogram || chromatogram->Is_Evaluated()) continue;
    if (!Evaluate(*chromatogram, picker, parameter, times, minPoints, parts)) {
      chromatogram->Define_ChromPeakFinderResult(MinimalNoise(parameter), times);
    }
  }
  // Chromatograms that were cut are unevaluated by now, so one test drops them together with the
  // empty ones.
  std::erase_if(chromatograms,
                [](const auto& entry) { return !entry.second || !entry.second->Is_Evaluated(); });
  // The key is the part's own mean mass, which can differ from that of the whole.
  for (const auto& part : parts) chromatograms.emplace(part->Get_Mass(), part);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
