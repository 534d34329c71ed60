/*
 * Simulates mass spectra and whole runs from known ions, so that a test can compare an answer with
 * what was put in. Isotope patterns or line lists get noise, are spread over a mass axis where
 * profiles are wanted, and are then returned in memory or written to a scratch folder. Peaks are
 * first placed at their true masses; errors of calibration come afterwards, through the written
 * constants or a shift of the finished lines. The random engines made here start from their
 * default seed, so repeated calls draw the same numbers.
 */
#include "tests/Measurements.h"

#include <cmath>
#include <cstdint>
#include <random>
#include <sstream>

#include "qtx/calibration/HalvornCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/testing/AndiFile.h"
#include "qtx/testing/IsotopePatterns.h"
#include "qtx/testing/SampleSpectra.h"
#include "qtx/testing/SimulatedRun.h"

namespace ZELM::QTX::internal {
namespace {

// An ion of m/z 400 flies for 20000 ns.
constexpr double kMassFactor = 1e6;
constexpr double kSampleInterval = 0.25;

// Mass grows with the square of the flight time, and the delay is the time of the first point: a
// delay of 21200 ns starts the axis at m/z 400 * (21200 / 20000)^2 = 449.44.
CCalibrator TimeOfFlight(double delay) {
  return CCalibrator(CTOFCalibrationConstants(delay, kSampleInterval, 0.0, kMassFactor, 0.0));
}

Profile NoisyBaseline(double delay, int points, double resolution) {
  Profile profile{{}, std::vector<double>(points), TimeOfFlight(delay), resolution};
  // The last index is inclusive, hence points - 1: masses and intensities must have the same
  // length.
  profile.calibrator.IndexToMass(0, points - 1, profile.masses);
  std::mt19937 random;
  std::normal_distribution<double> background(100.0, 10.0);
  for (double& intensity : profile.intensities) intensity = background(random);
  return profile;
}

// Rounds each value and puts its lowest byte first, whatever the byte order of the host: 300 is
// 0x012C and becomes 2C 01 00 00.
std::string AsLittleEndianIntegers(const std::vector<double>& values) {
  std::string bytes;
  for (const double value : values) {
    const auto count = static_cast<std::uint32_t>(std::lround(value));
    for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(count >> shift);
  }
  return bytes;
}

}  // namespace

std::string WriteDigest(const ScratchFolder& folder) {
  // 18400 points of 0.25 ns end near 25800 ns, so the axis runs from about m/z 449 to 666 and
  // covers all of kDigest.
  constexpr int kDelay = 21200, kPoints = 18400;
  Profile digest = NoisyBaseline(kDelay, kPoints, 10000.0);
  for (const auto& [mz, charge, height] : kDigest) {
    AddProfile(PeptidePattern((mz - kSimulatedProtonMass) * charge, charge), height,
               digest.resolution, digest.masses, digest.intensities);
  }
  std::ostringstream parameters;
  parameters.precision(12);
  // Mass is proportional to ML1. The peaks were placed with the factor 1000000, but 1000080 is
  // written, so a reader finds each mass 80 ppm too high.
  parameters << "##$TD= " << kPoints << "\n##$DELAY= " << kDelay << "\n##$DW= " << kSampleInterval
             << "\n##$ML1= " << kMassFactor * (1.0 + 1e-6 * kDigestErrorPPM)
             << "\n##$ML2= 0\n##$ML3= 0\n";
  folder.Write("digest/acqus", parameters.str());
  folder.Write("digest/pdata/1/procs", "##$NC_proc= 0\n");
  folder.Write("digest/pdata/1/1r", AsLittleEndianIntegers(digest.intensities));
  return folder.Path("digest");
}

Profile ProfileOfIon(const std::string& formula) {
  const LineList lines = PatternOf(formula, 1);
  // The flight time of a mass 12 below the first line serves as the delay, which leaves bare
  // baseline before the pattern. For a first line at m/z 254 the 4000 points reach from about 242
  // to 274.
  Profile profile =
      NoisyBaseline(TimeOfFlight(0.0).MassToRaw(lines.masses[0] - 12.0), 4000, 8000.0);
  AddProfile(lines, 50000.0, profile.resolution, profile.masses, profile.intensities);
  return profile;
}

RunFiles WriteDriftingRun(const ScratchFolder& folder) {
  SimulatedRun simulation{.peptides = {}, .spectra = 80, .noiseLines = 5};
  for (const auto& [mass, time, charges] : kElutions) {
    simulation.peptides.push_back({mass, time, 2e5, charges});
  }
  HostRun run(ISpectraSeqAccess::LINE_SPECTRUM);
  std::ostringstream calibrators;
  simulation.ForEachSpectrum([&](double time, LineList lines) {
    for (const double lockMass : kLockMasses) {
      // The position is found once, before either insertion, so that masses and intensities stay
      // parallel and ascending.
      const auto at = std::ranges::lower_bound(lines.masses, lockMass) - lines.masses.begin();
      lines.masses.insert(lines.masses.begin() + at, lockMass);
      lines.intensities.insert(lines.intensities.begin() + at, 5000.0);
    }
    // The lock masses are already among the lines and so drift with them: 20 ppm at time 0, 30 ppm
    // at time 40.
    for (double& mass : lines.masses) mass *= 1.0 + 20e-6 * (1.0 + time / simulation.spectra);
    run.spectra.push_back({time, lines.masses, lines.intensities});
    calibrators << TimeOfFlight(15000.0) << '\n';
  });
  const RunFiles files{folder.Path("run.cdf"), folder.Write("calibrators.txt", calibrators.str())};
  WriteAndiFile(files.andi.c_str(), run, {.typeOfMasses = ncDouble});
  return files;
}

boost::shared_ptr<ISpectraSeqAccess> MeasureInIonTrap(bool keepsZeros, double unitsPerIon) {
  CHalvornCalibrationConstants constants;
  constants.m_dMassAtZero = 400.0;
  constants.m_dMassPerRaw = 1.0;
  // 20 points per mass unit, so index 6000 lies at m/z 700.
  constants.m_dPointsPerRaw = 1.0 / kTrapStep;
  const CCalibrator calibrator(constants);
  std::vector<double> axis;
  calibrator.IndexToMass(0, 6000, axis);

  SimulatedRun simulation{.peptides = {},
                          .spectra = 60,
                          .lowestMass = axis.front(),
                          .highestMass = axis.back(),
                          .noise = 1.0};
  // Converts the ions wanted in the sum of the run into the height at the top of the elution peak,
  // which is what a simulated peptide takes.
  const double height = ElutionProfile{0.0, simulation.peakSigma, kTrappedIons}.At(0.0);
  for (const auto& [mz, charge, time] : kTrapped) {
    const double mass = (mz - kSimulatedProtonMass) * charge;
    simulation.peptides.push_back({mass, time, height, {charge}});
  }
  std::mt19937 random;
  const auto run = boost::make_shared<CVectorSSA>(ISpectraSeqAccess::PROFILE_SPECTRUM);
  simulation.ForEachSpectrum([&](double time, const LineList& lines) {
    std::vector<double> expected(axis.size()), masses, intensities;
    AddProfile(lines, 1.0, kTrapResolution, axis, expected);
    for (std::size_t i = 0; i < axis.size(); ++i) {
      // A Poisson distribution needs a mean above zero, so empty points count as 0 without a draw.
      // Neither keepsZeros nor unitsPerIon influences the draws.
      const int ions = expected[i] > 0.0 ? std::poisson_distribution(expected[i])(random) : 0;
      if (ions == 0 && !keepsZeros) continue;
      masses.push_back(axis[i]);
      intensities.push_back(ions * unitsPerIon);
    }
    run->Add_Spectrum(time, masses, intensities, calibrator);
  });
  return run;
}

LabelledSpectra MeasureThreeClasses() {
  const std::vector<double> heights[] = {
      {900, 400, 1500, 300, 150}, {900, 1200, 1500, 700, 150}, {900, 800, 1500, 1100, 150}};
  SampleSpectra samples{.points = 800, .scatter = 0.03, .drift = 0.2};
  LabelledSpectra spectra;
  for (const std::vector<double>& ofClass : heights) {
    spectra.training.push_back(samples.Measure(ofClass, 6));
    // The loop edits the spots inside spectra.unknown, because emplace_back returns a reference to
    // the stored run.
    for (auto& spot : spectra.unknown.emplace_back(samples.Measure(ofClass, 3)).spectra) {
      constexpr double kFirstMass = SampleSpectra::kFirstMass + 0.5;
      // Axis and calibrator have to move together; the intensities stay, so each peak appears 0.5
      // higher.
      spot.x = Axis(kFirstMass, SampleSpectra::kStep, spot.x.size());
      spot.calibrator = Linear(kFirstMass, SampleSpectra::kStep);
    }
  }
  spectra.failed = samples.Measure({100, 0, 0, 150, 0}, 1).spectra[0];
  return spectra;
}

}  // namespace ZELM::QTX::internal
