// From the intensities of a spectrum to its peak list, against a forward transform of the same
// length. The road with baseline, noise, areas and widths should take less than ten of them.

#include <cmath>
#include <random>

#include "benchmarks/yardsticks.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"

namespace ZELM::QTX {
namespace {

// Peaks of 6 points at half height, one in every hundred points, over a falling baseline with
// normal noise.
std::vector<double> Spectrum(std::int64_t size) {
  std::mt19937 random(1);
  std::normal_distribution<double> noise(0.0, 3.0);
  std::vector<double> intensities(size);
  for (std::int64_t i = 0; i < size; ++i) {
    const double place = static_cast<double>(i) / static_cast<double>(size);
    const double offset = (static_cast<double>(i % 100) - 50.0) / 2.5;
    intensities[i] =
        200.0 * std::exp(-place) + noise(random) +
        (100.0 + static_cast<double>(i / 100 % 900)) * std::exp(-0.5 * offset * offset);
  }
  return intensities;
}

// The copy of the intensities, which lose their baseline, counts for the finder.
void FindPeaks(benchmark::State& state) {
  const std::vector<double> spectrum = Spectrum(state.range(0));
  // A time-of-flight axis up to mass 4900, however many data points it has.
  CTOFCalibrationConstants constants;
  constants.m_dDelay = 10000.0;
  constants.m_dSampleInterval = 1e5 / static_cast<double>(spectrum.size());
  constants.m_dTimeOffset = 150.0;
  constants.m_dMassFactor = 402400.0;

  CSumPeakFinderParameter settings;
  const CMedianBaseLineParameter baseLine;
  settings.Set_Calibrator(CCalibrator(constants));
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_ThreshSN(3.0);
  settings.Set_SummationWidth(5);

  int error;
  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  finder.SetParameter(settings, error);
  CPeakFinderResult peaks;
  std::vector<double> intensities;
  const auto findPeaks = [&] {
    intensities = spectrum;
    finder.Detect(nullptr, &intensities, error);
    finder.GetResult(peaks, error);
  };
  findPeaks();  // the first spectrum of a run pays for the memory of all
  for (auto _ : state) findPeaks();
  state.counters["peaks"] = peaks.Size();
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(100'000)->Arg(1'000'000)->Arg(4'000'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(ForwardTransform)->Apply(Sizes);
BENCHMARK(FindPeaks)->Apply(Sizes);

}  // namespace
}  // namespace ZELM::QTX
