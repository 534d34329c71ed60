/*
 * Turns a run into mass traces in one pass over its spectra and estimates the noise from the
 * traces that stay too short. Every spectrum is loaded, its points join the open traces, and
 * traces without recent points are then closed into a map. After each batch of spectra that map
 * goes through peak detection and pruning, with the noise known so far lowered a little. At the
 * end the remaining traces are closed and evaluated, and the signal-to-noise ratios are
 * recalculated with the final noise.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "qtx/chromatography/internal/RunPreparation.h"
#include "qtx/compounds/internal/CompoundDetector.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/peakfinding/PeakFinderResult.h"

namespace ZELM::QTX::internal {
namespace {

// Takes a run into mass traces spectrum by spectrum, and learns its noise on the way.
class TraceBuilder {
 public:
  // The cast gives null when the run offers no peak lists, and its lines are then taken as they
  // are.
  TraceBuilder(const CCompoundDetectionParameter& parameter, const ISpectraSeqAccess& run,
               const CSpectraSeqData* background)
      : m_parameter(parameter),
        m_run(run),
        m_peakLists(dynamic_cast<const IPeakListSeqAccess*>(&run)),
        m_background(background) {}

  int AddSpectrum(unsigned int i, double time) {
    const int error = Load(i, time);
    if (error == CQTXError::QTX_OK) AddPoints(i);
    return error;
  }

  // Closes the traces that have had no point for too long, or all.
  void CloseTraces(unsigned int i, bool isLast, TraceMap& closed) {
    // The difference is signed, as the gaps can exceed i in the first spectra and must not wrap.
    // With 2 gaps and i = 10 the end is 8, so a trace last seen in spectrum 7 closes and one seen
    // in 8 stays. For the last spectrum the end lies behind all points.
    const std::int64_t end =
        isLast ? std::int64_t{i} + 1 : std::int64_t{i} - m_parameter.Get_TimePointGaps();
    m_isolated.clear();
    // The half is rounded down: with a minimum of 5 points only traces that span a single spectrum
    // count as noise.
    m_open.Close(end, m_parameter.Get_MinTimePoints() / 2, closed, m_isolated);
    if (m_isolated.empty()) return;
    // Each call contributes one median, however many isolated points it met, and the noise is the
    // mean of these medians.
    m_noiseSum += Quantile(m_isolated, 0.5, m_scratch);
    ++m_noiseCount;
  }

  // The typical intensity of points without neighbours; while there are none, the lowest of all.
  double Noise() const {
    constexpr double kLeastNoise = 1e-18;
    // Without a single accepted point this is the largest double, never zero.
    const double noise = std::abs(m_noiseCount > 0 ? m_noiseSum / m_noiseCount : m_lowestIntensity);
    return noise == 0.0 ? kLeastNoise : noise;
  }

  // The signal-to-noise ratios of the finder refer to twice the noise. A greater one comes from
  // peaks that fill their traces.
  double MostNoise() const {
    return m_noiseCount > 0 ? 2.0 * Noise() : std::numeric_limits<double>::infinity();
  }

  const OpenTraces& Open() const { return m_open; }

 private:
  int Load(unsigned int i, double time) {
    m_masses.clear();
    m_intensities.clear();
    m_peaks.Clear();
    int error = m_run.Load_Spectrum(i, m_masses, m_intensities);
    // An empty spectrum is no error. Its cleared buffers make the point count in AddPoints zero.
    if (error != CQTXError::QTX_OK || m_masses.empty() || m_intensities.empty()) return error;
    if (m_peakLists != nullptr) error = m_peakLists->Load_Spectrum(i, m_peaks);
    if (error != CQTXError::QTX_OK || m_background == nullptr) return error;
    // The subtraction works on a copy, because the raw intensities still go into the traces and
    // into the search for the weakest point.
    m_aboveBackground = m_intensities;
    return SubtractBackground(*m_background, time, m_masses, m_aboveBackground);
  }

  void AddPoints(unsigned int i) {
    // The weakest point of a spectrum stands for its noise. Those near it are less accurate.
    constexpr double kWeak = 10.0;
    double weakest = std::numeric_limits<double>::infinity();
    for (const double y : m_intensities) {
      // A NaN fails the comparison and an infinite value the second test, so neither can become
      // the weakest.
      if (y < weakest && std::isfinite(y)) weakest = y;
    }
    // With a weakest point of 5, an intensity of 50 gets the ratio 10. A weakest point of zero
    // cannot divide, and the intensity itself then serves as the ratio.
    const double snFactor = weakest != 0.0 ? 1.0 / std::abs(weakest) : 1.0;

    std::size_t count = std::min(m_masses.size(), m_intensities.size());
    if (m_peakLists != nullptr) count = std::min<std::size_t>(count, m_peaks.Size());
    for (std::size_t j = 0; j < count; ++j) {
      TracePoint point{m_masses[j], m_intensities[j],
                       m_parameter.Get_MassAccuracyAtMass(m_masses[j]), 0.0, 0.0};
      // This compares the intensity of the line, before that of the peak replaces it. With a
      // weakest point of 5, a line of 49 gets twice the tolerance and one of 50 does not.
      if (point.intensity < kWeak * weakest) point.tolerance *= 2.0;
      const tagPeakFinderResult* peak =
          m_peakLists != nullptr ? &m_peaks.GetResultRef()[j] : nullptr;
      if (peak != nullptr) {
        if (!peak->m_bMass || !peak->m_bIntensity) continue;
        point.mass = peak->m_dMass;
        point.intensity = peak->m_dIntensity;
      }
      const double height = m_background != nullptr ? m_aboveBackground[j] : m_intensities[j];
      // The negated comparison also drops a NaN, which a plain test for less than zero would let
      // through. The product is finite only if both factors are.
      if (!(height >= 0.0) || !std::isfinite(point.mass * point.intensity)) continue;
      m_lowestIntensity = std::min(m_lowestIntensity, height);
      point.snRatioAsFirst = snFactor * point.intensity;
      point.snRatio = peak != nullptr && peak->m_bSNRatio ? peak->m_dSNRatio : point.snRatioAsFirst;
      m_open.Add(point, i);
    }
  }

  // None of these is owned, so they must outlive the builder.
  const CCompoundDetectionParameter& m_parameter;
  const ISpectraSeqAccess& m_run;
  const IPeakListSeqAccess* m_peakLists;
  const CSpectraSeqData* m_background;

  std::vector<double> m_masses, m_intensities, m_aboveBackground;
  CPeakFinderResult m_peaks;
  OpenTraces m_open;

  std::vector<double> m_isolated, m_scratch;
  double m_noiseSum = 0.0;
  unsigned int m_noiseCount = 0;
  double m_lowestIntensity = std::numeric_limits<double>::max();
};

}  // namespace

int CompoundDetector::BuildMassTraces(const Run& lines, const Background& background,
                                      const Times& times, TraceMap& traces, double& noise,
                                      const LongOperation& operation) const {
  // Evaluating on the way keeps the memory to the traces that matter. The noise is not final then.
  constexpr unsigned int kSpectraPerEvaluation = 200;
  constexpr double kPartOfEarlyNoise = 0.9;

  // One half of the progress goes to the spectra, the other to the evaluations.
  const auto count = static_cast<unsigned int>(times.size());
  const double perSpectrum = count > 0 ? 0.5 / count : 0.0;
  // A run of 450 spectra is evaluated at i = 199, at i = 399 and once after the loop, which makes
  // 450 / 200 + 1 = 3 parts.
  const double perEvaluation = 0.5 / (count / kSpectraPerEvaluation + 1);
  double evaluated = 0.0;

  TraceBuilder builder(m_parameter, *lines, background.get());
  TraceMap closed;
  KeptTraces kept;
  const auto evaluate = [&](unsigned int spectrum, double minimalNoise) {
    const double start = spectrum * perSpectrum + evaluated;
    CProgressEvent part = operation.Part(start, start + perEvaluation);
    evaluated += perEvaluation;
    const int error =
        DetectChromPeaksInTraces(closed, minimalNoise, times, {&part, operation.Request()});
    if (error != CQTXError::QTX_OK) return error;
    return PruneClosedTraces(times, closed, kept, builder.Open().All(), operation);
  };

  for (unsigned int i = 0; i < count; ++i) {
    operation.Report(i * perSpectrum + evaluated);
    int error = operation.Continues() ? CQTXError::QTX_OK : CQTXError::QTX_USER_ABORT;
    // This has to come before AddSpectrum: the open traces can be listed only between the closing
    // after the previous spectrum and the next added point.
    if (error == CQTXError::QTX_OK && (i + 1) % kSpectraPerEvaluation == 0) {
      error = evaluate(i, kPartOfEarlyNoise * builder.Noise());
    }
    if (error == CQTXError::QTX_OK) error = builder.AddSpectrum(i, times[i]);
    if (error != CQTXError::QTX_OK) return error;
    builder.CloseTraces(i, i + 1 == count, closed);
  }
  noise = builder.Noise();
  // In an empty run count - 1 wraps around, but perSpectrum is zero then, so the progress still
  // starts at zero.
  const int error = evaluate(count - 1, noise);
  traces = std::move(kept.traces);
  if (error == CQTXError::QTX_OK) RecalcSignalToNoise(traces, builder.MostNoise(), noise);
  return error;
}

}  // namespace ZELM::QTX::internal
