// From the intensities of a spectrum to its peak list, against a forward transform of the same
// length. The road with baseline, noise, areas and widths should take less than ten of them.

#include <cmath>
#include <random>

#include "benchmarks/yardsticks.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/peakfinding/CorrEnhPeakFinderParameter.h"
#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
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

// A time-of-flight axis up to mass 4900, however many data points it has.
CCalibrator Calibrator(std::int64_t size) {
  CTOFCalibrationConstants constants;
  constants.m_dDelay = 10000.0;
  constants.m_dSampleInterval = 1e5 / static_cast<double>(size);
  constants.m_dTimeOffset = 150.0;
  constants.m_dMassFactor = 402400.0;
  return CCalibrator(constants);
}

// The copy of the intensities, which lose their baseline, counts for the finder.
template <class BaseLine, class Parameter = CSumPeakFinderParameter,
          CFinderBase::STRATEGY_ID Finder = CFinderBase::SUM_PEAK_FINDER>
void FindPeaks(benchmark::State& state) {
  const std::vector<double> spectrum = Spectrum(state.range(0));
  Parameter settings;
  const BaseLine baseLine;
  settings.Set_Calibrator(Calibrator(state.range(0)));
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_ThreshSN(3.0);
  settings.Set_SummationWidth(5);
  if (Finder == CFinderBase::ENH_SUM_PEAK_FINDER) {
    settings.Set_PeakWidth(6.0 * 4900.0 / static_cast<double>(spectrum.size()));
  }

  int error;
  CFinderBase finder(Finder);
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

// What the top hat takes of the time of the finder.
void TopHatAlone(benchmark::State& state) {
  const std::vector<double> spectrum = Spectrum(state.range(0));
  CTopHatBaseLineParameter settings;
  settings.Set_Calibrator(Calibrator(state.range(0)));
  int error;
  CFilterBase filter(CFilterBase::TOP_HAT_BASELINE, settings, error);
  std::vector<double> intensities = spectrum;
  filter.Filter(nullptr, &intensities, error);
  for (auto _ : state) {
    intensities = spectrum;
    filter.Filter(nullptr, &intensities, error);
  }
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(100'000)->Arg(1'000'000)->Arg(4'000'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(ForwardTransform)->Apply(Sizes);
BENCHMARK(FindPeaks<CMedianBaseLineParameter>)->Apply(Sizes);
BENCHMARK(FindPeaks<CTopHatBaseLineParameter>)->Apply(Sizes);
BENCHMARK(TopHatAlone)->Apply(Sizes);
BENCHMARK(
    FindPeaks<CMedianBaseLineParameter, CStandardFinderParameter, CFinderBase::STANDARD_FINDER>)
    ->Name("StandardFinder")
    ->Apply(Sizes);
BENCHMARK(FindPeaks<CMedianBaseLineParameter, CEnhSumPeakFinderParameter,
                    CFinderBase::ENH_SUM_PEAK_FINDER>)
    ->Name("EnhancedFinder")
    ->Apply(Sizes);
BENCHMARK(
    FindPeaks<CMedianBaseLineParameter, CMurvekPeakFinderParameter, CFinderBase::MURVEK_FINDER>)
    ->Name("MurvekFinder")
    ->Apply(Sizes);
BENCHMARK(FindPeaks<CMedianBaseLineParameter, CCorrEnhPeakFinderParameter,
                    CFinderBase::CORR_ENH_PEAK_FINDER>)
    ->Name("CorrelationFinder")
    ->Apply(Sizes);

}  // namespace
}  // namespace ZELM::QTX
