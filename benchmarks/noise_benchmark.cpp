// Noise estimators on whole spectra, against a forward transform of the same length.

#include "benchmarks/yardsticks.h"
#include "qtx/noise/internal/EstimateHistogramNoise.h"
#include "qtx/testing/NoisySpectrum.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

void Estimate(benchmark::State& state, const CHistogramNoiseParameter& settings) {
  const NoisySpectrum spectrum(state.range(0), 10, 1000);
  for (auto _ : state) {
    double average;
    CFunction noise;
    EstimateHistogramNoise(spectrum.x, spectrum.y, 100, 3000, settings, average, noise);
    benchmark::DoNotOptimize(average);
  }
}

void FirstGeneration(benchmark::State& state) {
  CHistogramNoiseParameter settings;
  settings.Set_UseOldHistogramNoise(true);
  Estimate(state, settings);
}

void PeaklessNoise(benchmark::State& state) {
  CHistogramNoiseParameter settings;
  settings.Set_PeaklessNoise(true);
  Estimate(state, settings);
}

void SecondGeneration(benchmark::State& state) { Estimate(state, CHistogramNoiseParameter()); }

// With everything that takes time.
void SecondGenerationInFull(benchmark::State& state) {
  CHistogramNoiseParameter settings;
  settings.Set_UseDiff(false);
  settings.Set_LimitDynamic(true);
  settings.Set_LogScalingForNoise(true);
  Estimate(state, settings);
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(ForwardTransform)->Apply(Sizes);
BENCHMARK(FirstGeneration)->Apply(Sizes);
BENCHMARK(SecondGeneration)->Apply(Sizes);
BENCHMARK(SecondGenerationInFull)->Apply(Sizes);
BENCHMARK(PeaklessNoise)->Apply(Sizes);

}  // namespace
}  // namespace ZELM::QTX
