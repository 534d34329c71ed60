// Ranking against a plain sort of the same values.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "qtx/numerics/statistics/Ranking.h"

namespace {

std::vector<double> RandomValues(std::int64_t n) {
  std::mt19937 random(1);
  std::vector<double> values(n);
  for (double& value : values) value = std::normal_distribution()(random);
  return values;
}

void Sort(benchmark::State& state) {
  const std::vector<double> values = RandomValues(state.range(0));
  for (auto _ : state) {
    std::vector<double> sorted = values;
    std::ranges::sort(sorted);
    benchmark::DoNotOptimize(sorted.data());
  }
}
BENCHMARK(Sort)->Arg(100000)->Arg(1000000);

void RankWithTies(benchmark::State& state) {
  const std::vector<double> values = RandomValues(state.range(0));
  std::vector<double> ranks;
  double sumT = 0.0, sumT3 = 0.0;
  for (auto _ : state) {
    ZELM::QTX::CRanking<unsigned int, double>::RankByValueWithTies(ranks, sumT, sumT3, values);
  }
}
BENCHMARK(RankWithTies)->Arg(100000)->Arg(1000000);

}  // namespace
