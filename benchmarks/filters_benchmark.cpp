// Filters of whole signals against a forward transform of the same length.
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SpectrumDataParameter.h"
#include "qtx/numerics/fft/FFT.h"

namespace {

using namespace ZELM::QTX;

// A profile spectrum: peaks that become rarer and lower towards high masses, over noise.
std::vector<double> Profile(std::int64_t size) {
  std::mt19937 random(1);
  std::vector<double> profile(size);
  for (std::int64_t i = 0; i < size; ++i) {
    const double place = static_cast<double>(i) / static_cast<double>(size);
    const double offset = static_cast<double>(i % 200 - 100) / 4.0;
    profile[i] = 1e4 * std::exp(-4.0 * place - 0.5 * offset * offset) + 50.0 * (1.0 - place) +
                 static_cast<double>(random() % 20);
  }
  return profile;
}

void Transform(benchmark::State& state) {
  const std::vector<double> profile = Profile(state.range(0));
  std::vector<double> re, im;
  CFFT<double, double> fft;
  int error = 0;
  for (auto _ : state) {
    fft.RealForward(static_cast<int>(profile.size()), &profile, &re, &im, error);
  }
}
BENCHMARK(Transform)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

// One filter serves all spectra, as it does in a run of them, and has its memory from the first.
// The copy of the signal counts for the filter.
void Filter(benchmark::State& state, CFilterBase::E_FilterMode mode) {
  const std::vector<double> profile = Profile(state.range(0));
  std::vector<double> masses(profile.size()), signal;
  for (std::size_t i = 0; i < masses.size(); ++i) masses[i] = 100.0 + 1e-3 * static_cast<double>(i);
  CSpectrumDataParameter spectrum;
  spectrum.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(100.0, 1e-3)));
  int error = 1;
  CFilterBase filter(mode);
  const auto run = [&] {
    signal = profile;
    filter.Filter(&masses, &signal, spectrum, error);
  };
  run();
  for (auto _ : state) run();
  if (error != 1) state.SkipWithError("The filter refused the signal.");
}
#define FILTER_BENCHMARK(mode)                       \
  BENCHMARK_CAPTURE(Filter, mode, CFilterBase::mode) \
      ->Arg(100000)                                  \
      ->Arg(1000000)                                 \
      ->Unit(benchmark::kMillisecond)

FILTER_BENCHMARK(SAVITSKY_GOLAY_SMOOTHING);
FILTER_BENCHMARK(GAUSS_SMOOTHING);
FILTER_BENCHMARK(SQUARE_SMOOTHING);
FILTER_BENCHMARK(FOURIER_SMOOTHING);
FILTER_BENCHMARK(LAPLACE_SMOOTHING);
FILTER_BENCHMARK(HAAR_SMOOTHING);
FILTER_BENCHMARK(LAPLACE_ROUGH_SMOOTHING);
FILTER_BENCHMARK(SLIDING_SUM_DERIVATIVE);
FILTER_BENCHMARK(SAVITSKY_GOLAY_DERIVATIVE);
FILTER_BENCHMARK(RUNNING_MEDIAN);
FILTER_BENCHMARK(SLIDING_BASELINE);
FILTER_BENCHMARK(MEDIAN_BASELINE);
FILTER_BENCHMARK(TANGENTIAL_BASELINE);
FILTER_BENCHMARK(MEAN_BASELINE);
FILTER_BENCHMARK(TOP_HAT_BASELINE);
FILTER_BENCHMARK(TOP_HAT2_BASELINE);
FILTER_BENCHMARK(CONVEX_HULL_BASELINE);
FILTER_BENCHMARK(CONVEX_HULL_V2_BASELINE);
FILTER_BENCHMARK(CONVEX_HULL_V3_BASELINE);
FILTER_BENCHMARK(HIERARCH_BASELINE);
FILTER_BENCHMARK(HALVORN_HIST_BASELINE);
FILTER_BENCHMARK(LOCAL_HISTOGRAM_BASELINE);

}  // namespace
