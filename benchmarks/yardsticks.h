/*
 * Makes random intensities and times plain work on them: a copy, a sort and a forward transform of
 * real values. Each timing function takes its length from the first argument of the benchmark and
 * fills its input before the loop, so only the work is measured. Nothing is registered here; a
 * source that includes the header registers the yardsticks it needs.
 */
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

#include "qtx/numerics/fft/FFT.h"

namespace ZELM::QTX {

// What the benchmarks measure against: plain work on as many values as the argument of the
// benchmark says.

inline std::vector<double> RandomValues(std::size_t count) {
  // The default seed gives the same values at every call, so runs stay comparable. Their mean is 1
  // / 0.01 = 100.
  std::mt19937 random;
  std::exponential_distribution<double> intensity(0.01);
  std::vector<double> values(count);
  for (double& value : values) value = intensity(random);
  return values;
}

inline void Copy(benchmark::State& state) {
  const std::vector<double> values = RandomValues(state.range(0));
  std::vector<double> copy;
  for (auto _ : state) {
    copy = values;
    benchmark::DoNotOptimize(copy.data());
  }
}

inline void Sort(benchmark::State& state) {
  const std::vector<double> values = RandomValues(state.range(0));
  std::vector<double> sorted;
  for (auto _ : state) {
    // Brings back the unsorted order, since sorting sorted values would be another task. The copy
    // counts in the time.
    sorted = values;
    std::ranges::sort(sorted);
    benchmark::DoNotOptimize(sorted.data());
  }
}

inline void ForwardTransform(benchmark::State& state) {
  const std::vector<double> signal = RandomValues(state.range(0));
  std::vector<double> re, im;
  CFFT<double, double> fft;
  int error;
  const auto transform = [&] {
    fft.RealForward(static_cast<int>(signal.size()), &signal, &re, &im, error);
  };
  transform();  // makes the plan
  for (auto _ : state) transform();
}

}  // namespace ZELM::QTX
