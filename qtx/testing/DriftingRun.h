#pragma once

#include <cmath>
#include <random>

#include "qtx/testing/Runs.h"

namespace ZELM::QTX::internal {

// A run of time-of-flight line spectra, a second apart, of which every third is a fragment
// spectrum. All have the same ions, with 0.3 ppm of noise, and are delivered with one calibrator
// while the instrument drifts.
struct DriftingRun : HostRun, IMSMSInfoSeqAccess {
  static constexpr double kIons[] = {322.0481, 622.0290, 800.0, 922.0098};

  // flightTime(mass, drift) says when an ion arrives; the drift swings once between -1 and 1.
  template <class FlightTime>
  DriftingRun(unsigned int count, const CCalibrator& calibrator, FlightTime flightTime)
      : HostRun(LINE_SPECTRUM) {
    std::mt19937 random;
    std::normal_distribution<double> noise(1.0, 0.3e-6);
    for (unsigned int i = 0; i < count; ++i) {
      Spectrum& spectrum = spectra.emplace_back(Spectrum{double(i), {}, {}, calibrator});
      for (const double mass : kIons) {
        spectrum.x.push_back(
            calibrator.RawToMass(flightTime(mass * noise(random), std::sin(6.283 * i / count))));
        spectrum.y.push_back(1000.0);
      }
    }
  }

  ERRORCODES Load_MSMSIndex(unsigned int i, int& index) const override {
    index = i % 3 == 2 ? 0 : -1;
    return CQTXError::QTX_OK;
  }
  ERRORCODES Load_MZPrecursor(unsigned int, double& mz) const override {
    mz = 0.0;
    return CQTXError::QTX_OK;
  }
};

}  // namespace ZELM::QTX::internal
