#pragma once

// What the examples share.

#include <algorithm>
#include <cmath>
#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/foundation/QTXError.h"

// Every operation of the library answers with a status code. This throws the explanation of any but
// QTX_OK.
inline void Check(int status) {
  using ZELM::QTX::CQTXError;
  if (status == CQTXError::QTX_OK) return;
  CQTXError::ERRORTYPE severity;
  std::string name, message, internalMessage;
  CQTXError::ErrorExplanation(status, severity, name, message, internalMessage);
  throw std::runtime_error(name + ": " + message);
}

// A calibrator tells the mass of every data point, and with that how many points a peak covers.
// That of an acquisition comes with its constants. For a text file, take the time-of-flight axis
// that has the same ends; with this mass factor the flight time is the root of the mass.
inline ZELM::QTX::CCalibrator AxisLike(const std::vector<double>& masses) {
  if (masses.size() < 2) throw std::runtime_error("a spectrum has two points at least");
  if (masses[0] <= 0.0 ||
      std::ranges::adjacent_find(masses, std::greater_equal()) != masses.end()) {
    throw std::runtime_error("masses have to be positive and to ascend");
  }
  ZELM::QTX::CTOFCalibrationConstants constants;
  constants.m_dMassFactor = constants.kMassFactorScale;
  constants.m_dDelay = std::sqrt(masses.front());
  constants.m_dSampleInterval =
      (std::sqrt(masses.back()) - constants.m_dDelay) / static_cast<double>(masses.size() - 1);
  return ZELM::QTX::CCalibrator(constants);
}
