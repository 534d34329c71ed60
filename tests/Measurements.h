#pragma once

#include <boost/shared_ptr.hpp>
#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"
#include "qtx/testing/Runs.h"
#include "qtx/testing/ScratchFolder.h"

// Simulated measurements, and what was put into them. They share one table of the elements, and so
// are made by one thread at a time.
namespace ZELM::QTX::internal {

struct Profile {
  std::vector<double> masses, intensities;
  CCalibrator calibrator;
  double resolution;
};

struct PeptideIon {
  double mz;  // monoisotopic
  int charge;
  double height;
};
constexpr PeptideIon kDigest[] = {{464.2504, 2, 6000.0},  {480.6088, 3, 9000.0},
                                  {501.2951, 1, 4000.0},  {547.3174, 3, 4000.0},
                                  {582.3190, 2, 12000.0}, {653.3617, 2, 2500.0}};
inline const std::vector<double> kDigestCalibrants = {kDigest[0].mz, kDigest[4].mz};

// Writes the time-of-flight acquisition of kDigest and returns its folder. By the constants in
// there all masses are too high by kDigestErrorPPM.
constexpr double kDigestErrorPPM = 80.0;
std::string WriteDigest(const ScratchFolder& folder);

// The isotope pattern of a singly charged ion, given by its formula, on a noisy baseline.
Profile ProfileOfIon(const std::string& formula);

struct Elution {
  double mass;  // neutral and monoisotopic
  double time;
  std::vector<int> charges;
};
inline const std::vector<Elution> kElutions = {
    {927.4861, 18.0, {1, 2}}, {1295.6775, 40.0, {2, 3}}, {2092.0789, 61.0, {3, 4}}};
inline const std::vector<double> kLockMasses = {322.0481, 1221.9906};

// Writes an LC-MS run of kElutions and the lock masses. The instrument drifts from 20 to 40 ppm.
struct RunFiles {
  std::string andi;
  std::string calibrators;
};
RunFiles WriteDriftingRun(const ScratchFolder& folder);

// An LC-MS run of kTrapped, as an ion trap counts it, in profile spectra. In the sum of the run the
// highest point of each isotope pattern has kTrappedIons. An export may leave out the points that
// are zero, and give each ion any number of units.
struct TrappedIon {
  double mz;  // monoisotopic
  int charge;
  double time;
};
constexpr TrappedIon kTrapped[] = {
    {433.2298, 1, 15.0}, {523.7745, 2, 31.0}, {580.3000, 1, 30.0}, {648.8460, 2, 45.0}};
constexpr double kTrappedIons = 15000.0;
constexpr double kTrapResolution = 2200.0;
constexpr double kTrapStep = 0.05;  // between its data points
boost::shared_ptr<ISpectraSeqAccess> MeasureInIonTrap(bool keepsZeros, double unitsPerIon);

// The spots of three strains, which differ in the heights of two of their peaks. The unknown ones
// were measured on another day, half a dalton off.
struct LabelledSpectra {
  std::vector<HostRun> training, unknown;  // by class
  HostRun::Spectrum failed;                // a spot that gave few ions
};
LabelledSpectra MeasureThreeClasses();

}  // namespace ZELM::QTX::internal
