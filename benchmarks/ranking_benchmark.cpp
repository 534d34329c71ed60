// Ranking against a plain sort of as many values.

#include "benchmarks/yardsticks.h"
#include "qtx/numerics/statistics/Ranking.h"

namespace ZELM::QTX {
namespace {

void RankWithTies(benchmark::State& state) {
  const std::vector<double> values = RandomValues(state.range(0));
  std::vector<double> ranks;
  double sumT = 0.0, sumT3 = 0.0;
  for (auto _ : state) {
    // The values are const, so each pass ranks the same unsorted input without the fresh copy that
    // Sort needs.
    CRanking<unsigned int, double>::RankByValueWithTies(ranks, sumT, sumT3, values);
  }
}

// Shared by both benchmarks, so their times can be compared size by size.
void Sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(Sort)->Apply(Sizes);
BENCHMARK(RankWithTies)->Apply(Sizes);

}  // namespace
}  // namespace ZELM::QTX
