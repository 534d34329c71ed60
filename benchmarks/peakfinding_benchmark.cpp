// From the intensities of a spectrum to its peak list, against a forward transform of the same
// length. The road with baseline, noise, areas and widths should take less than ten of them.

#include <cmath>
#include <random>

#include "benchmarks/yardsticks.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/noise/NoiseParameter.h"
#include "qtx/peakfinding/CorrEnhPeakFinderParameter.h"
#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/testing/Calibrators.h"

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
void Measure(benchmark::State& state, CFinderBase::STRATEGY_ID id, const CParameter& settings,
             const std::vector<double>& spectrum) {
  int error;
  CFinderBase finder(id);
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

void Measure(benchmark::State& state, CFinderBase::STRATEGY_ID id, const CParameter& settings) {
  Measure(state, id, settings, Spectrum(state.range(0)));
}

template <class Parameter, class BaseLine = CMedianBaseLineParameter>
Parameter Settings(std::int64_t size) {
  Parameter settings;
  const BaseLine baseLine;
  settings.Set_Calibrator(Calibrator(size));
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_ThreshSN(3.0);
  settings.Set_SummationWidth(5);
  return settings;
}

template <class BaseLine>
void FindPeaks(benchmark::State& state) {
  Measure(state, CFinderBase::SUM_PEAK_FINDER,
          Settings<CSumPeakFinderParameter, BaseLine>(state.range(0)));
}

void IonNoiseFinder(benchmark::State& state) {
  auto settings = Settings<CSumPeakFinderParameter>(state.range(0));
  settings.Set_NoiseEstimationParameters(CIonNoiseParameter());
  Measure(state, CFinderBase::SUM_PEAK_FINDER_ION_NOISE, settings);
}

void StandardFinder(benchmark::State& state) {
  Measure(state, CFinderBase::STANDARD_FINDER, Settings<CStandardFinderParameter>(state.range(0)));
}

void EnhancedFinder(benchmark::State& state) {
  auto settings = Settings<CEnhSumPeakFinderParameter>(state.range(0));
  settings.Set_PeakWidth(6.0 * 4900.0 / static_cast<double>(state.range(0)));
  Measure(state, CFinderBase::ENH_SUM_PEAK_FINDER, settings);
}

void MurvekFinder(benchmark::State& state) {
  Measure(state, CFinderBase::MURVEK_FINDER, Settings<CMurvekPeakFinderParameter>(state.range(0)));
}

// Ever more points, with the peak width of 0.25 for which this finder is made.
void CorrelationFinder(benchmark::State& state) {
  auto settings = Settings<CCorrEnhPeakFinderParameter>(state.range(0));
  settings.Set_Calibrator(internal::Linear(100.0, 0.25 / 6.0));
  Measure(state, CFinderBase::CORR_ENH_PEAK_FINDER, settings);
}

// Ever denser points: its neighbourhood of 0.3 mass units grows with them.
void CorrelationFinderOnDenserPoints(benchmark::State& state) {
  Measure(state, CFinderBase::CORR_ENH_PEAK_FINDER,
          Settings<CCorrEnhPeakFinderParameter>(state.range(0)));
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

// The finder on a spectrum that has lost its baseline beforehand.
void FinderAlone(benchmark::State& state) {
  CMedianBaseLineParameter median;
  median.Set_Calibrator(Calibrator(state.range(0)));
  int error;
  std::vector<double> spectrum = Spectrum(state.range(0));
  CFilterBase(CFilterBase::MEDIAN_BASELINE, median, error).Filter(nullptr, &spectrum, error);
  auto settings = Settings<CSumPeakFinderParameter>(state.range(0));
  settings.Set_BaseLineParameter(nullptr);
  settings.Set_Noise(9.0);  // three standard deviations, as a baseline would have told
  Measure(state, CFinderBase::SUM_PEAK_FINDER, settings, spectrum);
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(100'000)->Arg(1'000'000)->Arg(4'000'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(ForwardTransform)->Apply(Sizes);
BENCHMARK(FindPeaks<CMedianBaseLineParameter>)->Apply(Sizes);
BENCHMARK(FindPeaks<CTopHatBaseLineParameter>)->Apply(Sizes);
BENCHMARK(TopHatAlone)->Apply(Sizes);
BENCHMARK(FinderAlone)->Apply(Sizes);
BENCHMARK(IonNoiseFinder)->Apply(Sizes);
BENCHMARK(StandardFinder)->Apply(Sizes);
BENCHMARK(EnhancedFinder)->Apply(Sizes);
BENCHMARK(MurvekFinder)->Apply(Sizes);
BENCHMARK(CorrelationFinder)->Apply(Sizes);
BENCHMARK(CorrelationFinderOnDenserPoints)->Apply(Sizes);

}  // namespace
}  // namespace ZELM::QTX
