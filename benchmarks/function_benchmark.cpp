// Evaluating a function at the ascending masses of a spectrum costs a small constant for each,
// whatever the number of nodes. The yardstick copies as many values.

#include <cmath>
#include <vector>

#include "benchmarks/yardsticks.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {
namespace {

constexpr std::size_t kPoints = 1'000'000;

std::vector<double> Axis(std::size_t size) {
  std::vector<double> masses(size);
  for (std::size_t i = 0; i < size; ++i) masses[i] = 100.0 + 3000.0 * i / (size - 1);
  return masses;
}

// A function of the mode given as first argument with as many nodes as the second says. Second
// derivatives and slopes are those of the sine that the nodes follow.
CFunction MakeFunction(const benchmark::State& state) {
  const std::vector<double> x = Axis(state.range(1));
  const auto mode = static_cast<CFunction::E_FunctionMode>(state.range(0));
  std::vector<double> y;
  for (double mass : x) y.push_back(std::sin(mass));
  for (double mass : x) {
    y.push_back(mode == CFunction::FM_CUBICSPLINE ? -std::sin(mass) : std::cos(mass));
  }
  if (mode == CFunction::FM_POLYNOM) y.resize(5);
  int error = 0;
  return CFunction(mode, x, y, error);
}

void AllAtOnce(benchmark::State& state) {
  const CFunction function = MakeFunction(state);
  const std::vector<double> masses = Axis(kPoints);
  std::vector<double> values(kPoints);
  for (auto _ : state) {
    function(masses, values);
    benchmark::DoNotOptimize(values.data());
  }
  state.SetItemsProcessed(state.iterations() * kPoints);
}

void OneByOne(benchmark::State& state) {
  const CFunction function = MakeFunction(state);
  const std::vector<double> masses = Axis(kPoints);
  for (auto _ : state) {
    double sum = 0.0;
    for (double mass : masses) sum += function(mass);
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * kPoints);
}

void ModesAndNodes(benchmark::internal::Benchmark* benchmark) {
  benchmark->ArgNames({"mode", "nodes"})->Unit(benchmark::kMillisecond);
  for (const int mode :
       {CFunction::FM_CONSTANT, CFunction::FM_LINEAR, CFunction::FM_CUBICSPLINE,
        CFunction::FM_POLYNOM, CFunction::FM_FIXED_HAAR, CFunction::FM_AKIMA_POSCONSTRAINED}) {
    for (const int nodes : {100, 1'000'000}) benchmark->Args({mode, nodes});
  }
}

BENCHMARK(Copy)->Arg(kPoints)->Unit(benchmark::kMillisecond);
BENCHMARK(AllAtOnce)->Apply(ModesAndNodes);
BENCHMARK(OneByOne)->Apply(ModesAndNodes);

}  // namespace
}  // namespace ZELM::QTX
