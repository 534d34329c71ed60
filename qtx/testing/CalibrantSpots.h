#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/recalibration/internal/PolymerSeries.h"

namespace ZELM::QTX::internal {

// An instrument whose masses wave by 30 ppm around its law, and spots that differ a little in
// their flight path and time offset.
inline const CTOFCalibrationConstants kSpotConstants(38000.0, 0.5, 150.0, 402400.0, 0.003);

inline double SpotFlightTime(double mass, int spot) {
  CTOFCalibrationConstants constants = kSpotConstants;
  constants.m_dMassFactor *= 1.0 + 60e-6 * std::sin(spot);
  constants.m_dTimeOffset += 0.3 * std::cos(3 * spot);
  return CCalibrator(constants).MassToRaw(mass * (1.0 + 30e-6 * std::sin(mass / 600.0)));
}

inline std::vector<double> SpotMasses() { return kPolypropyleneGlycol.Members(700.0, 3760.0); }

// The largest error in ppm of the calibrants of a further spot, after a calibration by three of
// them under the correction.
inline double LargestErrorUnder(const CKWBData& correction) {
  const std::vector<double> masses = SpotMasses();
  std::vector<double> times, errors;
  for (const double mass : masses) times.push_back(SpotFlightTime(mass, 99));
  CCalibrator calibrator(kSpotConstants);
  calibrator.SetKWBData(correction);
  calibrator.Calibrate(std::vector{times[2], times[25], times[50]},
                       {masses[2], masses[25], masses[50]});
  calibrator.CalcErrorInPPM(times, masses, errors);
  return std::max(-std::ranges::min(errors), std::ranges::max(errors));
}

}  // namespace ZELM::QTX::internal
