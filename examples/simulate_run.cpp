// Writes the ANDI-MS file that the example lcms_run reads, as simulated.cdf into the current
// folder: three compounds that elute over a rising background of solvent ions.
//
// It needs headers that are not installed, and so the source tree of the library.

#include <iostream>
#include <random>

#include "qtx/testing/AndiFile.h"
#include "qtx/testing/Gaussian.h"

using namespace ZELM::QTX;

int main() try {
  struct Ion {
    double mass;
    double background;  // at the start; it doubles during the run
    internal::Gaussian elution;
  };
  constexpr internal::Gaussian kNever{0.0, 1.0, 0.0};
  constexpr Ion kIons[] = {
      {102.128, 900.0, kNever},
      {149.023, 2500.0, kNever},
      {152.071, 120.0, {70.0, 3.0, 9000.0}},    // paracetamol
      {195.088, 200.0, {150.0, 3.0, 14000.0}},  // caffeine
      {237.102, 80.0, {230.0, 3.0, 6000.0}},    // carbamazepine
      {279.159, 1400.0, kNever},
      {391.284, 3000.0, kNever},
  };
  constexpr double kSeconds = 300.0;

  std::mt19937 random;
  std::normal_distribution<double> noise;
  internal::HostRun run(ISpectraSeqAccess::LINE_SPECTRUM);
  for (double time = 0.0; time <= kSeconds; time += 1.0) {
    internal::HostRun::Spectrum spectrum{time, {}, {}};
    for (const Ion& ion : kIons) {
      const double counts = ion.background * (1.0 + time / kSeconds) + ion.elution.At(time);
      spectrum.x.push_back(ion.mass * (1.0 + 3e-6 * noise(random)));
      spectrum.y.push_back(std::round(counts + std::sqrt(counts) * noise(random)));
    }
    run.spectra.push_back(spectrum);
  }
  internal::WriteAndiFile("simulated.cdf", run);
  std::cout << "simulated.cdf holds " << run.spectra.size() << " scans\n";
} catch (const std::exception& failure) {
  std::cerr << failure.what() << '\n';
  return 1;
}
