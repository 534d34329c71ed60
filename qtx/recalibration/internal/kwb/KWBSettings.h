#pragma once

#include <optional>
#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX::internal {

// The peaks of one calibrant spot, by ascending mass. A spot without calibrator takes no part.
struct CalibrantSpot {
  std::size_t index = 0;  // in the grid
  std::vector<double> masses;
  std::vector<double> intensities;
  std::optional<CCalibrator> calibrator;
};

// Measured minus true mass, as a polynomial in the mass; 0 outside its range.
struct ErrorPolynomial {
  double low = 0.0;
  double high = 0.0;
  std::vector<double> coefficients;

  double At(double mass) const;
  double PPMAt(double mass) const { return At(mass) / mass * 1e6; }
};

// The largest gaps between the calibrants of a spot, in three ranges of the mass.
struct MassGaps {
  double startMass;
  double lowMass;
  double highMass;
  double gapBelow;
  double gapBetween;
  double gapAbove;

  double At(double mass) const {
    return mass < lowMass ? gapBelow : mass <= highMass ? gapBetween : gapAbove;
  }
};

// What CKWBPolynomial has been told, and what it has chosen for the instrument.
struct KWBSettings {
  // From these write levels on, files are written.
  static constexpr int kWritesPeaks = 6;
  static constexpr int kWritesPairs = 8;
  static constexpr int kWritesTimeErrors = 9;
  static constexpr int kWritesEverything = 10;

  std::string FileName(const char* stem, const char* suffix = ".dat") const {
    return stem + fileExtension + suffix;
  }
  bool IsInRange(double mass) const { return minMass <= mass && mass <= maxMass; }

  unsigned int order = 10;
  double searchTolerancePPM = 300.0;
  std::optional<double> initialErrorPPM;
  double massWindow = 1.0;
  double minMass = 0.0;
  double maxMass = 4000.0;
  unsigned int minSpots = 15;
  unsigned int minSignalsPerSpot = 40;
  unsigned int minSignalsInFit = 5;
  double rmsLimit = 20.0;
  bool searchesC2 = true;
  bool projectsOnSeries = false;  // the spots are recalibrated without the reference masses
  std::optional<MassGaps> gaps;
  int writeLevel = 0;
  std::string fileExtension;
};

}  // namespace ZELM::QTX::internal
