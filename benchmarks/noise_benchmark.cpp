// Noise estimators on whole spectra, against a forward transform of the same length.

#include "benchmarks/yardsticks.h"
#include "qtx/filters/wavelets/WaveletTransform.h"
#include "qtx/noise/IonNoiseEstimator.h"
#include "qtx/noise/internal/EstimateHistogramNoise.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/NoisySpectrum.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The spectrum is made before the timing. Average and noise function are declared inside the loop,
// so each pass starts with fresh ones.
void Estimate(benchmark::State& state, const CHistogramNoiseParameter& settings) {
  const NoisySpectrum spectrum(state.range(0), 10, 1000);
  for (auto _ : state) {
    double average;
    CFunction noise;
    EstimateHistogramNoise(spectrum.x, spectrum.y, 100, 3000, settings, 1.0, average, noise);
    benchmark::DoNotOptimize(average);
  }
}

// Differs from SecondGeneration in one switch, so the two times compare the generations on equal
// terms.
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
  // Three settings are changed together, so the difference from SecondGeneration is their joint
  // cost and cannot be split among them.
  CHistogramNoiseParameter settings;
  settings.Set_UseDiff(false);
  settings.Set_LimitDynamic(true);
  settings.Set_LogScalingForNoise(true);
  Estimate(state, settings);
}

void IonStatistics(benchmark::State& state) {
  const NoisySpectrum spectrum(state.range(0), 10, 1000);
  // Spreads the points over 100 to 3000, the range that Estimate passes: 100,000 points are 0.029
  // apart. The 2900.0 keeps the division from being one of integers.
  const CCalibrator calibrator = Linear(100.0, 2900.0 / state.range(0));
  std::vector<double> noise, median;
  for (auto _ : state)
    CIonNoiseEstimator().CalculateNoise(spectrum.y, calibrator, {}, noise, median);
}

void WaveletDenoising(benchmark::State& state) {
  const NoisySpectrum spectrum(state.range(0), 10, 1000);
  CWaveLibError::ERRORCODES status;
  // The transform is built once and serves all passes, so its construction stays out of the time.
  const CWaveletTransform transform(CWavelet::COIFLET_4, status);
  std::vector<double> signal, noise;
  for (auto _ : state) {
    // Signal and noise are both refilled, so that each pass starts from the same input whatever
    // the call before did to them. The noise is a flat 30 with one value for each point. Copy and
    // fill are timed, but the memory is there after the first pass.
    signal = spectrum.y;
    noise.assign(signal.size(), 30.0);
    transform.Denoise(signal, noise, 2, CWaveletTransform::HARD_THRESHOLDING,
                      CWaveletTransform::THRESHOLD_NONE, CWaveletTransform::LOCAL_NOISE_BLOCK_MEAN,
                      CWavelet::EXTEND_ZEROS, 1.0);
  }
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
}

// The yardstick runs at the same lengths as the estimators, so each time can be divided by the one
// of its own size.
BENCHMARK(ForwardTransform)->Apply(Sizes);
BENCHMARK(FirstGeneration)->Apply(Sizes);
BENCHMARK(SecondGeneration)->Apply(Sizes);
BENCHMARK(SecondGenerationInFull)->Apply(Sizes);
BENCHMARK(PeaklessNoise)->Apply(Sizes);
BENCHMARK(IonStatistics)->Apply(Sizes);
BENCHMARK(WaveletDenoising)->Apply(Sizes);

}  // namespace
}  // namespace ZELM::QTX
