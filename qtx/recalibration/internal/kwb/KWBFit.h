#pragma once

#include <optional>
#include <vector>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/recalibration/internal/LogText.h"
#include "qtx/recalibration/internal/kwb/KWBSettings.h"

namespace ZELM::QTX::internal {

// The constants of any of the four time-of-flight types as those of the first, without the terms
// that only TOF2 has, and with the base mode that fits the quadratic term.
CTOFCalibrationConstants PlainTOFConstants(const CCalibrator& calibrator);

// How well the peaks of a spot meet the reference masses.
struct SpotError {
  double ppm = 0.0;
  unsigned int count = 0;
  CTOFCalibrationConstants constants;  // of its calibration
};

// Finds the error polynomial of spots with TOF or TOF2 calibrators. The polynomial and the
// calibrations of the spots depend on each other: each pass calibrates every spot under the
// polynomial so far, and fits a new one to what remains in all spots together.
class KWBFit {
 public:
  using Vector = std::vector<double>;

  struct Result {
    ErrorPolynomial polynomial;
    double c0 = 0.0;               // the time offset and the quadratic term that go with the
    double c2 = 0.0;               // polynomial
    std::vector<SpotError> spots;  // root mean squares
  };

  // The reference masses ascend, and there is one at least.
  KWBFit(const KWBSettings& settings, const std::vector<CalibrantSpot>& spots,
         const Vector& references, LogText& log);

  // Nothing when the recalibration of a spot fails.
  std::optional<Result> Run() const;

 private:
  // A spot after its calibration on the most intense peak near each reference mass.
  struct CalibratedSpot {
    std::size_t position;  // among all spots
    CTOFCalibrationConstants constants;
    Vector masses;
  };
  // The calibrants of a spot after its recalibration; masses are without the correction.
  struct Assignment {
    std::size_t position;
    CCalibrator calibrator;
    Vector measured;
    Vector recalibrated;
    Vector references;
  };

  std::optional<CalibratedSpot> CalibrateSpot(const CalibrantSpot& spot,
                                              std::size_t position) const;
  std::optional<Assignment> ReCalibMasses(const CalibratedSpot& spot,
                                          const ErrorPolynomial& polynomial, double c2) const;
  // Of all spots; nothing, and a line in the log, when one fails.
  std::optional<std::vector<Assignment>> RecalibrateSpots(const ErrorPolynomial& polynomial,
                                                          double c2, const char* step) const;
  bool FindC2Value(Result& result) const;
  bool GeneratePolynomial(Result& result) const;
  std::vector<SpotError> MeasureErrors(const std::vector<Assignment>& spots,
                                       const ErrorPolynomial& polynomial) const;
  ErrorPolynomial FitPolynomial(const std::vector<Assignment>& spots) const;
  void TakeMeanConstants(Result& result) const;
  double Difference(const ErrorPolynomial& before, const ErrorPolynomial& after) const;

  const KWBSettings& m_settings;
  const Vector& m_references;
  LogText& m_log;
  std::size_t m_spotCount;
  CTOFCalibrationConstants m_firstConstants;
  std::vector<CalibratedSpot> m_spots;  // those that could be calibrated
};

// The mean distance from the reference masses of the peaks within a tolerance of them, after the
// correction and a recalibration that starts with a window in ppm.
SpotError CalcSpotError(const KWBSettings& settings, const CalibrantSpot& spot,
                        const std::vector<double>& references, const CKWBData& correction,
                        double tolerance, double startErrorPPM, int& result);

// Gives a spot a plain TOF calibrator that is fitted to the reference masses within the initial
// error, and its masses. False when they are not found.
bool RecalibrateRoughly(const KWBSettings& settings, const std::vector<double>& references,
                        CalibrantSpot& spot);

}  // namespace ZELM::QTX::internal
