// Charge maps against a bare loop over the same pairs, a pattern look-up against its distribution,
// and placements and chains in short and long lists of one density.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

#include "qtx/isotopepatterns/PatternScoring.h"
#include "qtx/isotopepatterns/PattersonFFTChargeDetection.h"
#include "qtx/isotopepatterns/RepresentativeIsotopePattern.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

// With a highest charge of 20 there are 61 trials. In BarePairs their lags fall from 3.0069 for k
// = 0 to 3.0069 / 61, about 0.049, for k = 60.
constexpr unsigned int kMaxCharge = 20, kTrials = 3 * kMaxCharge + 1;

// Five peaks for each unit of m/z.
std::vector<double> RandomPeaks(std::size_t count) {
  std::vector<double> mz(count);
  // The fixed seed gives the same peaks in every run, so that times can be compared between runs.
  std::mt19937 random(1);
  for (double& value : mz)
    value = std::uniform_real_distribution(500.0, 500.0 + count / 5.0)(random);
  // BestPlacement takes the ten indices on either side of its anchor as the neighbourhood. They
  // are the nearest in m/z because the list is sorted.
  std::ranges::sort(mz);
  return mz;
}

// Every trial visits all ordered pairs, a peak with itself included: 50 peaks make 61 * 50 * 50 =
// 152,500 terms in a pass.
void BarePairs(benchmark::State& state) {
  const std::vector<double> mz = RandomPeaks(state.range(0)), y(mz.size(), 10.0);
  for (auto _ : state) {
    for (unsigned int k = 0; k < kTrials; ++k) {
      const double lag = 3.0069 / (k + 1.0);
      double sum = 0.0;
      for (std::size_t i = 0; i < mz.size(); ++i) {
        for (std::size_t j = 0; j < mz.size(); ++j) {
          // The 1e-4 keeps the divisor above zero when a difference hits the lag exactly. Such a
          // pair adds 10 * 10 / 1e-4 = 1e6, and one that misses by 0.01 adds half of that.
          sum += y[i] * y[j] / ((mz[i] - mz[j] - lag) * (mz[i] - mz[j] - lag) + 1e-4);
        }
      }
      benchmark::DoNotOptimize(sum);
    }
  }
}

void ProductMap(benchmark::State& state) {
  const std::vector<double> mz = RandomPeaks(state.range(0)), y(mz.size(), 10.0);
  const CPattersonFFTChargeDetection<double, double> detection;
  std::vector<double> charges(kTrials), map(kTrials);
  unsigned int count;
  for (auto _ : state) {
    detection.ProductChargeMapPeaks(mz.data(), y.data(), 0, mz.size() - 1, 0.02, kMaxCharge,
                                    charges.data(), map.data(), kTrials, count);
  }
}

void Distribution(benchmark::State& state) {
  const AC molecule = internal::CompositionOf("C219H360N60O70S2");
  // A new CIsoDist in each pass means that no result of an earlier pass can be reused.
  for (auto _ : state) CIsoDist(&molecule, 0).Calculate(0.01);
}

// The steps build on each other: the table of elements, the formulas, their distributions, and
// then the look-up tables. LookUp and BestPlacement do all this before their timed loops.
CRepresentativeIsotopePattern Peptides() {
  CRepresentativeIsotopePattern source;
  source.Set_PerioTab(internal::SharedTable());
  source.Add_FormulasAccordingToBuildingBlock("C 4.96 N 1.36 O 1.59 S 0.04 H 8.17", 0.0, 1e4, 100.0,
                                              0.0);
  source.Calculate_Distributions();
  source.Calculate_LookupTables(1.0);
  return source;
}

void LookUp(benchmark::State& state) {
  CRepresentativeIsotopePattern source = Peptides();
  CIsotopePatternAttributes pattern;
  for (auto _ : state) source.Get_Pattern(1000.0, IIsotopePattern::LARGEST_PEAK, 5, pattern);
}

void BestPlacement(benchmark::State& state) {
  const std::vector<double> mz = RandomPeaks(state.range(0)), y(mz.size(), 100.0);
  const unsigned int size = mz.size(), anchor = size / 2;
  CIsotopePatternAttributes pattern, matched;
  Peptides().Get_Pattern(1000.0, IIsotopePattern::LARGEST_PEAK, 2, pattern);
  // Moves the pattern from 1000 to the anchor. With 100 peaks the list spans 500 to 520 and the
  // anchor lies near 510, so the shift is about -490.
  pattern.ShiftPattern(mz[anchor] - 1000.0);
  pattern.ZeroFill_Pattern();
  CPatternScoring<double, double> scoring;
  double out[10];
  for (auto _ : state) {
    // The window of anchor - 10 to anchor + 10 is the same for short and long lists, so any growth
    // in time comes from the length of the list. The indices are unsigned, and a list needs more
    // than 20 peaks for both ends to lie inside it.
    scoring.FOMMatch(mz.data(), y.data(), y.data(), nullptr, nullptr, size, 0.0, 1e9, anchor - 10,
                     anchor + 10, anchor, pattern.Get_Masses(), pattern.Get_Intensities(), 1.0, 0.1,
                     2.0, 2.0, out[0], out[1], out[2], out[3], out[4], out[5], out[6], out[7],
                     out[8], out[9], matched);
  }
}

// Each call gets another stretch of a long list: the processor would learn the branches of a short
// one by heart.
void ChainAnalysis(benchmark::State& state) {
  const std::vector<double> mz = RandomPeaks(1'000'000);
  const std::size_t count = state.range(0);
  std::size_t first = 0;
  for (auto _ : state) {
    CPeakChains<double> chains;
    CChargeChains<double, double>().ChainAnalysis(&mz[first], 0, count, 0.02, false, 1, 3, 3, false,
                                                  chains);
    // The counts in use divide the million, so first returns to 0 after whole stretches: with
    // 100,000 it takes ten values, the last being 900,000. Another count must divide it as well,
    // or a stretch would start too near the end of the list.
    first = (first + count) % mz.size();
  }
}

BENCHMARK(BarePairs)->Arg(5)->Arg(15)->Arg(50);
BENCHMARK(ProductMap)->Arg(5)->Arg(15)->Arg(50);
BENCHMARK(Distribution);
BENCHMARK(LookUp);
BENCHMARK(BestPlacement)->Arg(100)->Arg(1'000'000);
BENCHMARK(ChainAnalysis)->Arg(1000)->Arg(10'000)->Arg(100'000);

}  // namespace
}  // namespace ZELM::QTX
