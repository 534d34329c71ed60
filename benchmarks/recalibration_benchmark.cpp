// Recalibrating a long peak list, next to one conversion of its masses.

#include <benchmark/benchmark.h>

#include <vector>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/recalibration/ProtSelfCalibration.h"
#include "qtx/recalibration/ReCalibrationControl.h"

namespace ZELM::QTX {
namespace {

using Vector = std::vector<double>;

const CTOFCalibrationConstants kConstants(10000.0, 0.5, 150.0, 402400.0, 0.003);

Vector Masses(std::size_t count) {
  Vector masses;
  // The first quotient is one of integers, so neighbours can share a whole number: with 10,000
  // masses, i = 0 to 2 give 500 and i = 3 gives 501. The second term, below 1e-5, keeps such
  // masses apart and in ascending order.
  for (std::size_t i = 0; i < count; ++i)
    masses.push_back(1.00048 * (500 + 3500 * i / count) + 1e-5 * i / count);
  return masses;
}

void Conversion(benchmark::State& state) {
  const CCalibrator calibrator(kConstants);
  Vector times, masses;
  // The way to raw values is done once beforehand; only the way back to masses is timed.
  calibrator.MassToRaw(Masses(10000), times);
  for (auto _ : state) {
    calibrator.RawToMass(times, masses);
    benchmark::DoNotOptimize(masses.data());
  }
}

// With 100 reference masses. The argument is the number of iterations.
void Iterations(benchmark::State& state) {
  // Masses and calibrator are set up once, so a pass starts from whatever the one before has left
  // in them.
  Vector masses = Masses(10000);
  CCalibrator calibrator(kConstants);
  CReCalibrationControl control;
  control.Set_ReferenceMasses(control.INTERNAL_LIST, Masses(100));
  control.Set_NumberOfIterations(state.range(0), 30.0, 50.0);
  for (auto _ : state) control.Recalibrate(control.REFERENCES, masses, calibrator);
}

// The argument is the number of masses.
void Walk(benchmark::State& state) {
  const Vector masses = Masses(state.range(0));
  CProtSelfCalibration selfCalibration(CProtSelfCalibration::STATISTICS_WALK);
  for (auto _ : state) {
    // A new calibrator for each pass, so that a recalibrated one is not the start of the next.
    // Making it is timed too.
    CCalibrator calibrator(kConstants);
    selfCalibration.Recalibrate(masses, calibrator);
  }
}

BENCHMARK(Conversion)->Unit(benchmark::kMicrosecond);
BENCHMARK(Iterations)->Arg(1)->Arg(5)->Unit(benchmark::kMicrosecond);
BENCHMARK(Walk)->Arg(10000)->Arg(100000)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace ZELM::QTX
