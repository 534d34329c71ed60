#pragma once

// What the examples share.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <numeric>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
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

// Throws unless there is such a file or folder.
inline void CheckExists(const std::string& name) {
  if (!std::filesystem::exists(name)) throw std::runtime_error(name + ": there is no such file");
}

// As Check, where a file or a folder is read; `kind` tells what it should be.
inline void CheckRead(int status, const std::string& name, const std::string& kind) {
  if (status == ZELM::QTX::CQTXError::QTX_OK) return;
  CheckExists(name);
  throw std::runtime_error(name + ": cannot be read as " + kind);
}

// Throws unless a file for results ends in .xml. A measurement that is named in its place is kept.
inline void CheckResultFile(const std::string& fileName) {
  if (fileName.ends_with(".xml")) return;
  throw std::runtime_error(fileName +
                           ": results are written to this file, so its name has to end in .xml");
}

inline double NumberIn(const std::string& text) {
  char* end = nullptr;
  const double number = std::strtod(text.c_str(), &end);
  if (text.empty() || *end != '\0') throw std::runtime_error("\"" + text + "\" is no number");
  return number;
}

// A spectrum or a chromatogram.
struct Points {
  std::vector<double> x, y;
};

// Reads a text file with two numbers on every line. Empty lines are passed over.
inline Points ReadPoints(const std::string& fileName) {
  CheckExists(fileName);
  std::ifstream file(fileName);
  Points points;
  std::string line;
  for (int number = 1; std::getline(file, line); ++number) {
    std::istringstream words(line);
    double x, y;
    if ((words >> std::ws).eof()) continue;
    if (!(words >> x >> y) || !(words >> std::ws).eof()) {
      throw std::runtime_error(fileName + ", line " + std::to_string(number) +
                               ": two numbers are expected, between blanks");
    }
    points.x.push_back(x);
    points.y.push_back(y);
  }
  if (points.x.empty()) throw std::runtime_error(fileName + ": no points can be read");
  return points;
}

// A calibrator tells the mass of every data point, and with that how many points a peak covers.
// That of an acquisition comes with its constants. That of a text file is fitted to its masses, as
// one of a time-of-flight instrument or, where that fails, as an even one. Where the segments of a
// Fourier-transform spectrum meet, a mass may come twice or step back by less than a point.
inline ZELM::QTX::CCalibrator AxisLike(const std::vector<double>& masses) {
  if (masses.size() < 2) throw std::runtime_error("a spectrum has two points at least");
  if (masses[0] <= 0.0 || masses[1] < masses[0] ||
      !std::equal(masses.begin() + 2, masses.end(), masses.begin(), std::greater())) {
    throw std::runtime_error("masses have to be positive and to ascend");
  }
  std::vector<double> indices(masses.size());
  std::iota(indices.begin(), indices.end(), 0.0);
  ZELM::QTX::CTOFCalibrationConstants flightTimes;
  flightTimes.m_dSampleInterval = 0.01;
  ZELM::QTX::CCalibrator calibrator(flightTimes);
  if (calibrator.CalibrateDIndex(indices, masses)) return calibrator;
  calibrator = ZELM::QTX::CCalibrator(ZELM::QTX::CLinearCalibrationConstants(0.0, 1.0));
  if (calibrator.CalibrateDIndex(indices, masses)) return calibrator;
  throw std::runtime_error("no axis can be fitted to the masses");
}

// The same for programs that take their masses from the calibrator. It throws where these would be
// off by more than one data point, as they are when points are missing.
inline ZELM::QTX::CCalibrator ExactAxisOf(const std::vector<double>& masses) {
  const ZELM::QTX::CCalibrator calibrator = AxisLike(masses);
  for (std::size_t i = 1; i < masses.size(); ++i) {
    const double error = calibrator.IndexToMass(static_cast<int>(i)) - masses[i];
    if (std::abs(error) <= masses[i] - masses[i - 1]) continue;
    throw std::runtime_error("near mass " + std::to_string(masses[i]) +
                             " the data points leave the axis of a time-of-flight instrument: some "
                             "are missing, or it is "
                             "of another kind");
  }
  return calibrator;
}
