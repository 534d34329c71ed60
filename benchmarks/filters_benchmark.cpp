// Filters of whole spectra against a forward transform of the same length.

#include "benchmarks/yardsticks.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SpectrumDataParameter.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// One filter serves all spectra, as it does in a run of them, and has its memory from the first.
// The copy of the signal counts for the filter.
void Filter(benchmark::State& state, CFilterBase::E_FilterMode mode) {
  SpectrumWithBaseLine spectrum(state.range(0), 10.0, 1000.0);
  CSpectrumDataParameter settings;
  // Offset and slope come from the first two masses, x[0] and x[1] - x[0]. The spectrum therefore
  // needs at least two points, and the line fits the others only as far as the axis is evenly
  // spaced.
  settings.Set_Calibrator(
      CCalibrator(CLinearCalibrationConstants(spectrum.x[0], spectrum.x[1] - spectrum.x[0])));
  CFilterBase filter(mode);
  std::vector<double> signal;
  int error = CQTXError::QTX_OK;
  const auto run = [&] {
    // The filter gets a pointer to signal, so each pass restores the input first. Without this, a
    // pass could start from the result of the one before.
    signal = spectrum.y;
    filter.Filter(&spectrum.x, &signal, settings, error);
  };
  run();
  for (auto _ : state) run();
  // All runs share error, and it is looked at after the timed loop, so it tells what the last call
  // left there.
  if (error != CQTXError::QTX_OK) state.SkipWithError("The filter refused the signal.");
}

// The lengths arrive as state.range(0). From the first to the second, linear cost grows 10 times
// and n log n cost 12 times.
void Sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
}

// The one token serves as case name and as enumerator: GAUSS_SMOOTHING registers
// Filter/GAUSS_SMOOTHING and passes CFilterBase::GAUSS_SMOOTHING.
#define FILTER_BENCHMARK(mode) BENCHMARK_CAPTURE(Filter, mode, CFilterBase::mode)->Apply(Sizes)

BENCHMARK(ForwardTransform)->Apply(Sizes);
BENCHMARK(Copy)->Apply(Sizes);
FILTER_BENCHMARK(SAVITSKY_GOLAY_SMOOTHING);
FILTER_BENCHMARK(GAUSS_SMOOTHING);
FILTER_BENCHMARK(SQUARE_SMOOTHING);
FILTER_BENCHMARK(FOURIER_SMOOTHING);
FILTER_BENCHMARK(LAPLACE_SMOOTHING);
FILTER_BENCHMARK(HAAR_SMOOTHING);
FILTER_BENCHMARK(LAPLACE_ROUGH_SMOOTHING);
FILTER_BENCHMARK(SLIDING_SUM_DERIVATIVE);
FILTER_BENCHMARK(SAVITSKY_GOLAY_DERIVATIVE);
FILTER_BENCHMARK(AUTO_CORRELATION);
FILTER_BENCHMARK(AUTO_CORRELATION_REV2);
FILTER_BENCHMARK(CHEMICAL_NOISE_SMOOTHING);
FILTER_BENCHMARK(CHEMICAL_NOISE_V2_SMOOTHING);
FILTER_BENCHMARK(CHEMICAL_NOISE_V3_SMOOTHING);
FILTER_BENCHMARK(WAVELET_DENOISING);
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
}  // namespace ZELM::QTX
