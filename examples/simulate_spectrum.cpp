// Writes the spectrum that the example reads: singly charged peptides in a time-of-flight
// instrument, with their isotopes, on a falling baseline with noise.
//
//   simulate_spectrum > spectrum.txt
//
// It needs headers that are not installed, and so the source tree of the library.
#include <cmath>
#include <cstdio>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/internal/GaussianWidth.h"

using namespace ZELM::QTX;
using namespace ZELM::QTX::internal;

namespace {

constexpr int kPoints = 21000;
constexpr double kResolvingPower = 4000.0;
constexpr double kIsotopeDistance = 1.00235;

struct Peptide {
  double mass;
  double ions;
};
constexpr Peptide kPeptides[] = {{757.3992, 900.0},  {904.4681, 350.0},   {1046.5418, 2400.0},
                                 {1060.5687, 500.0}, {1296.6848, 1800.0}, {1347.7354, 1200.0},
                                 {1348.6600, 300.0}, {1533.8576, 150.0},  {1570.6768, 700.0}};

// The share of the molecules with k heavy isotopes; about one in 1800 mass units is heavy.
double IsotopeShare(double mass, int k) {
  const double heavy = mass / 1800.0;
  return std::exp(k * std::log(heavy) - heavy - std::lgamma(k + 1.0));
}

}  // namespace

int main() {
  CTOFCalibrationConstants constants;
  constants.m_dDelay = 42000.0;
  constants.m_dSampleInterval = 1.0;
  constants.m_dMassFactor = 4e5;
  CCalibrator calibrator(constants);
  std::vector<double> masses;
  calibrator.IndexToMass(0, kPoints - 1, masses);

  std::vector<double> intensities(kPoints);
  for (int i = 0; i < kPoints; ++i) intensities[i] = 40.0 + 160.0 * std::exp(-i / 5000.0);
  CSpectrumFunction shapes;
  for (const Peptide& peptide : kPeptides) {
    for (int k = 0; k < 6; ++k) {
      const double mass = peptide.mass + k * kIsotopeDistance;
      const double sigma = kSigmaOfWidth * mass / kResolvingPower;
      shapes.Gaussian(masses.begin(), intensities.begin(), kPoints, mass, sigma,
                      peptide.ions * IsotopeShare(mass, k), true, 1);
    }
  }
  shapes.SeedRandom(1);
  shapes.NoiseToData(intensities, 5.0, 0.0, 1.0);

  for (int i = 0; i < kPoints; ++i) std::printf("%.4f %.0f\n", masses[i], intensities[i]);
}
