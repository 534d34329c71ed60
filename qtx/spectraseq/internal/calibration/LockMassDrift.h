#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "qtx/spectraseq/SpectraSeqFilterParameter.h"

// How far the calibration of a run has drifted, by its lock masses. All series here have a value
// for each MS1 spectrum, which is NaN where it is not known.

namespace ZELM::QTX::internal {

using LockMassMode = CSpectraSeqLockMassParameter::E_LOCKMASS_MODE;

inline constexpr double kUnknown = std::numeric_limits<double>::quiet_NaN();

// A lock mass and the peaks that were found for it.
struct LockTrace {
  double mz, tolerance;
  bool isSpecified;
  std::vector<double> masses{}, intensities{};
  std::vector<double> flightTimes{};  // of these masses, by the calibrators that were delivered

  bool Has(std::size_t j) const { return !std::isnan(masses[j]); }
  bool WasFound() const {
    return !std::ranges::all_of(masses, [](double mass) { return std::isnan(mass); });
  }
};

// In spectra that have no peak of a specified lock mass, every lock mass that was found before and
// after gets an interpolated one.
void InterpolateLockPeakGaps(std::vector<LockTrace>& locks);

// The shift of the flight times, their ratio or the shift of the masses, as the mode needs it. It
// is measured against the specified lock masses if any was found, else against the run's mean of
// each. Before the first and after the last of their peaks there is none.
CQTXError::ERRORCODES EstimateDrift(const std::vector<LockTrace>& locks,
                                    const std::vector<const CCalibrator*>& calibrators,
                                    LockMassMode mode, bool weighsByIntensity,
                                    std::vector<double>& drift);

// The running median over a width of at most the length.
void SmoothDrift(const std::vector<double>& drift, unsigned int width,
                 std::vector<double>& smoothed);

// The widths worth trying: a few from the least one on, then ever larger steps up to the whole run.
std::vector<unsigned int> MakeAveragingWidths(unsigned int spectra, unsigned int leastWidth);

// Makes a copy of a delivered calibrator take out the drift, whatever it was corrected by before.
// The drift is that of the MS1 spectra on both sides, or twice the spectrum's own.
CQTXError::ERRORCODES CorrectCalibrator(const CCalibrator& delivered, LockMassMode mode,
                                        double driftBefore, double driftAfter,
                                        CCalibrator& corrected);

}  // namespace ZELM::QTX::internal
