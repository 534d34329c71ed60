#include <benchmark/benchmark.h>

#include <climits>
#include <cmath>
#include <map>

#include "qtx/kirn/KirnParameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/kirn/internal/KirnFinderImp.h"
#include "qtx/kirn/internal/detect/CandidateQueue.h"
#include "qtx/kirn/internal/detect/Candidates.h"
#include "qtx/kirn/internal/fit/MrqKirn.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/testing/PatternToFit.h"
#include "qtx/testing/PeptideSpectrum.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

const std::vector<double> kHeights = {1.0, 0.8, 0.4, 0.15, 0.04};
const std::vector<double> kOffsets = {0.0, 50.0, 100.0, 150.0, 200.0};

// Five peaks with sigma and tau of 2.5 points, in a segment of 500.
template <class Model>
void EvaluateModel(benchmark::State& state) {
  std::vector<double> data(500, 1.0), values(500), slopes(1500);
  Model model({0, data, kOffsets, kHeights});
  for (auto _ : state) {
    double parameters[5] = {150.2, 2.5, 2.5};
    tagPatternEval evaluation{parameters, values.data(), slopes.data()};
    benchmark::DoNotOptimize(model.Evaluate(&evaluation));
  }
}
BENCHMARK(EvaluateModel<CGaussPatternV3>);
BENCHMARK(EvaluateModel<CExpModGaussPatternV3>);

// The yardsticks: only the function, at the 30 or 54 points that each peak reaches.
void Bare(benchmark::State& state, int points, double (*function)(double)) {
  for (auto _ : state) {
    for (int i = 0; i < 5 * points; ++i)
      benchmark::DoNotOptimize(function((i % points - 15.2) / 2.5));
  }
}
BENCHMARK_CAPTURE(Bare, Exponentials, 30, [](double t) { return std::exp(-0.5 * t * t); });
BENCHMARK_CAPTURE(Bare, ErrorFunctions, 54,
                  [](double t) { return std::erfc((1.0 - t) * M_SQRT1_2); });

// The argument is the model.
void FitPattern(benchmark::State& state) {
  PatternToFit problem(kHeights, 100.0, 0.02);
  problem.DrawNoise(10.0);
  problem.kind.fitModel = KirnKind::FitModel(state.range(0));
  CMrqKirn engine;
  tagKirnPatternFit fit;
  for (auto _ : state) benchmark::DoNotOptimize(engine.KirnPattern(problem.Task(), fit));
}
BENCHMARK(FitPattern)->DenseRange(0, 2);

// 500 points for each m/z, and a pattern every `distance` m/z. Heavy patterns have more peaks and
// cost more, so spectra of all lengths have the same mass in their middle.
PeptideSpectrum Spectrum(int points, double distance) {
  constexpr double kStep = 0.002, kMiddle = 1800.0;
  PeptideSpectrum spectrum(kMiddle - 0.5 * points * kStep, kMiddle + 0.5 * points * kStep, kStep);
  for (double mz = spectrum.x.front() + 2.3; mz < spectrum.x.back() - 7.0; mz += distance)
    spectrum.Add({mz, 1, 2000.0}, 0.02);
  return spectrum;
}

void Detect(benchmark::State& state, CFinderBase::STRATEGY_ID id, CBaseFinderParameter& settings,
            const PeptideSpectrum& spectrum) {
  settings.Set_Calibrator(spectrum.calibrator);
  CFinderBase finder(id);
  int error;
  finder.SetParameter(settings, error);
  std::vector<double> x, y;
  const auto detect = [&] {
    x = spectrum.x;
    y = spectrum.y;
    finder.Detect(&x, &y, error);
  };
  detect();  // the first spectrum of a run pays for the memory of all
  for (auto _ : state) detect();
  CPeakFinderResult peaks;
  finder.GetResult(peaks, error);
  state.counters["peaks"] = peaks.Size();
}

CKirnParameter AnnotationSettings(int kindOfSpectrum, double threshSN) {
  CKirnParameter settings;
  settings.Set_KindOfSpectrum(CKirnParameter::ENUM_SPECTRUMTYPE(kindOfSpectrum));
  settings.Set_MaxNumberOfPeaks(UINT_MAX);
  settings.Set_ThreshSN(threshSN);
  return settings;
}

// The arguments are the points, the kind of spectrum and the distance of the patterns.
void Annotate(benchmark::State& state) {
  CKirnParameter settings = AnnotationSettings(state.range(1), 6.0);
  Detect(state, CFinderBase::KIRN_FINDER, settings, Spectrum(state.range(0), state.range(2)));
}
BENCHMARK(Annotate)
    ->ArgsProduct({{100000, 1000000}, {3, 8}, {10, 10000}})
    ->Unit(benchmark::kMillisecond);

// The yardstick for a spectrum that has hardly a pattern: baseline and candidates alone.
void FindCandidates(benchmark::State& state) {
  const CMedianBaseLineParameter baseline;
  CSumPeakFinderParameter settings;
  settings.Set_BaseLineParameter(&baseline);
  settings.Set_SummationWidth(4);
  settings.Set_ThreshSN(1.2);
  Detect(state, CFinderBase::SUM_PEAK_FINDER, settings, Spectrum(state.range(0), 10000.0));
}
BENCHMARK(FindCandidates)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

// A finder that has annotated a spectrum with a pattern every 10 m/z, and still holds the
// intensities above the baseline, the noise and the patterns. Its threshold is so low that most
// candidates are noise. The arguments are the points and the kind of spectrum.
struct AnnotatedSpectrum {
  explicit AnnotatedSpectrum(const benchmark::State& state)
      : spectrum(Spectrum(state.range(0), 10.0)) {
    CKirnParameter settings = AnnotationSettings(state.range(1), 1.0);
    settings.Set_Calibrator(spectrum.calibrator);
    int error;
    finder.SetParameter(settings, error);
    finder.Detect(&spectrum.x, &spectrum.y, error);
  }

  std::vector<tagKirnPeak> Candidates() const {
    return BuildPeakList(*finder.InputData, finder.m_runSettings, finder.m_parameter).peaks;
  }

  PeptideSpectrum spectrum;
  CKirnFinderImp finder;
};

// The yardstick: the run of the summation finder that makes the candidates.
void MakeCandidates(benchmark::State& state) {
  const AnnotatedSpectrum annotated(state);
  for (auto _ : state) state.counters["candidates"] = annotated.Candidates().size();
}
BENCHMARK(MakeCandidates)->ArgsProduct({{1000000}, {3, 8}})->Unit(benchmark::kMillisecond);

// The loop over the candidates without search and fit. In their place, a candidate gets the pattern
// that the annotation has found there, if there is one and it is still to be had.
void KeepTheBooks(benchmark::State& state) {
  AnnotatedSpectrum annotated(state);
  const std::vector<tagKirnPeak> candidates = annotated.Candidates();
  CKirnInputData& data = *annotated.finder.InputData;
  for (auto _ : state) {
    std::map<double, const tagKirnFinderResult*> patternsByEnd;
    for (const tagKirnFinderResult& record : annotated.finder.m_result.GetResultRef())
      patternsByEnd[record.StartIndexPattern + record.PatternProfile.size()] = &record;

    data.m_intensitiesResidual = data.m_intensitiesData;
    data.peaksUnassigned = data.workingPeaks = data.peaks = KirnPeakList(candidates);
    CandidateQueue queue(data, annotated.finder.m_runSettings);
    RecordsByMass accepted;
    int chosen = 0;
    for (; const std::optional<int> peak = queue.FindMostIntensivePeak(); ++chosen) {
      const double index = data.peaks[*peak].doubleIndex;
      const auto pattern = patternsByEnd.upper_bound(index);
      if (pattern != patternsByEnd.end() && pattern->second->StartIndexPattern <= index) {
        queue.CorrectPeakIntensities(*pattern->second);
        accepted.Add(*pattern->second);
        patternsByEnd.erase(pattern);
      } else {
        queue.ClearPeakRange(*peak);
      }
    }
    state.counters["chosen"] = chosen;
  }
}
BENCHMARK(KeepTheBooks)->ArgsProduct({{100000, 1000000}, {3, 8}})->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZELM::QTX
