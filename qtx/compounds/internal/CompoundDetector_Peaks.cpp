#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <memory>

#include "qtx/chromatography/LocalEICPeaks.h"
#include "qtx/chromatography/LocalEICTraces.h"
#include "qtx/compounds/internal/CompoundDetector.h"
#include "qtx/compounds/internal/TimeWindow.h"
#include "qtx/numerics/internal/Averages.h"

// A mass trace is an ion that elutes, or background. Which one, its chromatographic peaks tell;
// where it has several, it is cut into as many ions. A trace without a peak can still be the weak
// isotope of an ion: it stays when one lies beside it in mass and time, and waits while one may yet
// come.
//
// A peak that fills its trace is its own noise, and does not stand out. So where none does, peaks
// of any height are taken if one of them outweighs the background; its ripples are low or short.
// All are rated at the end against the noise of the run.

namespace ZELM::QTX::internal {
namespace {

using ChromParameter = CChromPeakFinderParameter;

// Traces nearer in mass than this may be isotopes of each other.
constexpr double kIsotopeReach = 3.5;

SpectrumRange SpectraOf(const MassTrace& trace) {
  return {trace.Get_FirstSpectrumIndex(), trace.Get_LastSpectrumIndex()};
}

// A peak reaches a spectrum beyond its borders.
PeakPlace PlaceOf(double mass, const MassTrace& trace, const std::vector<double>& times) {
  const auto [first, last] =
      TimeWindow::OfPeak(trace.Get_ChromPeakFinderResult()).Spectra(times, SpectraOf(trace));
  return {mass, {std::max(first, 1u) - 1, last + 1}};
}

bool LiesBesidePeak(double mass, SpectrumRange spectra, const std::vector<PeakPlace>& peaks) {
  auto peak = std::ranges::partition_point(
      peaks, [mass](const PeakPlace& other) { return mass - other.mass >= kIsotopeReach; });
  for (; peak != peaks.end() && peak->mass - mass < kIsotopeReach; ++peak) {
    if (peak->spectra.Overlaps(spectra)) return true;
  }
  return false;
}

// Whether an open trace nearby had begun when a closed one ended. The search goes both ways from
// the first open trace at or above the mass and needs that one to be near; the lightest always
// counts.
bool LiesBesideOpenTrace(double mass, unsigned int lastSpectrum,
                         std::span<const OpenTraces::Entry> open) {
  if (open.empty()) return false;
  const auto isNear = [&](std::int64_t k) { return std::abs(open[k].mass - mass) < kIsotopeReach; };
  const auto hadBegun = [&](std::int64_t k) { return open[k].firstSpectrum <= lastSpectrum; };
  const std::int64_t start =
      std::min(std::ranges::lower_bound(open, mass, {}, &OpenTraces::Entry::mass) - open.begin(),
               std::ssize(open) - 1);
  for (const int step : {-1, 1}) {
    for (std::int64_t k = start; 0 <= k && k < std::ssize(open) && isNear(k); k += step) {
      if (hadBegun(k)) return true;
    }
  }
  return isNear(0) && hadBegun(0);
}

}  // namespace

int CompoundDetector::ExtendTrace(const std::vector<double>& intensities,
                                  const std::vector<unsigned int>& spectrumIndices,
                                  std::vector<double>& y, const Times& times,
                                  std::vector<double>& x, unsigned int extension) const {
  if (spectrumIndices.empty() || times.empty()) return 0;
  if (spectrumIndices.back() - spectrumIndices.front() < 2) extension = 0;
  extension = static_cast<unsigned int>(std::min<std::size_t>(extension, times.size()));
  AppendPaddedTrace(intensities, spectrumIndices, times,
                    {extension, extension, times.front(), times.back()}, x, y);
  return 0;
}

int CompoundDetector::DetectChromPeaksInTraces(TraceMap& traces, double minimalNoise,
                                               const Times& times,
                                               const LongOperation& operation) const {
  CFilterBase::E_FilterMode mode{};
  const CParameter* smoothing = m_parameter.Get_SmoothingParameter(mode);
  const std::unique_ptr<CFilterBase> filter(CreateFilter(smoothing, mode));

  CChromPeakFinder::STRATEGY_ID strategy = CChromPeakFinder::CHROM_FINDER_V2;
  const ChromParameter* ofHost = m_parameter.Get_ChromPeakFinderParameter(strategy);
  CChromPeakFinder finder(strategy), lenientFinder(strategy);  // without settings they find nothing
  unsigned int extension = 1;
  if (ofHost != nullptr) {
    CQTXError::ERRORCODES error;
    ChromParameter settings = *ofHost;
    FitToMassTraces(settings, minimalNoise);
    settings.Get_SmoothingWidth(extension);
    // Point by point, strategy 1 would estimate the histogram noise of the whole trace every time.
    // The lenient search does without that noise.
    if (strategy == CChromPeakFinder::CHROM_FINDER_V1) settings.Set_Iterative(false);
    finder.SetParameter(settings, error);
    settings.Set_Iterative(ofHost->Get_Iterative());
    settings.Set_UseHalvornHistNoise(false);
    settings.Set_ThreshSN(0.0);
    lenientFinder.SetParameter(settings, error);
  }

  TracePeakPicker picker(finder, filter.get()), lenientPicker(lenientFinder, filter.get());
  std::vector<boost::shared_ptr<CCompoundCluster>> parts;
  double done = 0.0;
  for (const auto& [mass, trace] : traces) {
    if (!operation.Proceed(++done, traces.size())) return CQTXError::QTX_USER_ABORT;
    if (trace->Is_Evaluated()) continue;
    for (TracePeakPicker* search : {&picker, &lenientPicker}) {
      trace->EvaluateChromPeaks(*search, search == &lenientPicker, extension, minimalNoise, times,
                                m_parameter.Get_MinTimePoints(), *this, parts);
      if (trace->Has_Peak() || !trace->Is_Evaluated()) break;
    }
  }
  std::erase_if(traces, [](const auto& entry) { return !entry.second->Is_Evaluated(); });
  for (auto& part : parts) traces.emplace(part->Get_Mass(), part);
  return CQTXError::QTX_OK;
}

int CompoundDetector::PruneClosedTraces(const Times& times, TraceMap& traces, KeptTraces& kept,
                                        std::span<const OpenTraces::Entry> open,
                                        const LongOperation& operation) {
  std::vector<PeakPlace> newPeaks, peaks;
  unsigned int earliest = std::numeric_limits<unsigned int>::max();
  for (const auto& [mass, trace] : traces) {
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
    if (trace->Has_Peak()) newPeaks.push_back(PlaceOf(mass, *trace, times));
    earliest = std::min(earliest, trace->Get_FirstSpectrumIndex());
  }
  const auto firstNew = kept.peaks.insert(kept.peaks.end(), newPeaks.begin(), newPeaks.end());
  std::ranges::inplace_merge(kept.peaks, firstNew, {}, &PeakPlace::mass);
  std::ranges::copy_if(kept.peaks, std::back_inserter(peaks),
                       [earliest](const PeakPlace& peak) { return peak.spectra.last >= earliest; });

  for (auto next = traces.begin(); next != traces.end();) {
    const auto entry = next++;
    const auto& [mass, trace] = *entry;
    if (trace->Has_Peak() || LiesBesidePeak(mass, SpectraOf(*trace), peaks)) {
      kept.traces.insert(traces.extract(entry));
    } else if (!LiesBesideOpenTrace(mass, trace->Get_LastSpectrumIndex(), open)) {
      traces.erase(entry);
    }
  }
  return CQTXError::QTX_OK;
}

void CompoundDetector::RecalcSignalToNoise(TraceMap& traces, double mostNoise,
                                           double& noise) const {
  std::vector<double> levels, scratch;
  for (const auto& [mass, trace] : traces) {
    const tagChromPeakFinderResult& peak = trace->Get_ChromPeakFinderResult();
    if (trace->Has_Peak() && peak.Get_SNRatio() > 0.0) {
      levels.push_back(peak.Get_Intensity() / peak.Get_SNRatio());
    }
  }
  if (const double median = Quantile(levels, 0.5, scratch); median > 0.0) {
    noise = std::min(median, mostNoise);
  }
  if (!(noise > 0.0)) return;

  double threshold = 0.0;
  CChromPeakFinder::STRATEGY_ID strategy;
  if (const auto* settings = m_parameter.Get_ChromPeakFinderParameter(strategy)) {
    threshold =
        SettingOr(*settings, &ChromParameter::Get_ThreshSN, ChromParameter::kDefaultThreshSN);
  }
  for (const auto& [mass, trace] : traces) trace->Rate(noise, threshold);
}

}  // namespace ZELM::QTX::internal
