#pragma once

#include <boost/make_shared.hpp>
#include <random>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX::internal {

// A 7-tesla instrument that records from m/z 400 to 2150; ML2 is what space charge changes.
inline CCalibrator SevenTesla(double ml2 = 4.0, int points = 1 << 20) {
  CICRCalibrationConstants constants;
  constants.m_nCalibMode = 1;
  constants.m_dML1 = 1.075e8;
  constants.m_dML2 = ml2;
  constants.m_dML3 = -3e5;
  constants.m_bTilt = true;
  constants.m_nTD = points;
  constants.m_dFRLow = 50000.0;
  constants.m_dSWh = 218750.0;
  return CCalibrator(constants);
}

// The peak list of an electrospray spectrum, in the order in which its peaks were added. The noise
// is 1, and the m/z values scatter by half a ppm.
struct ElectrosprayPeaks {
  static constexpr double kResolution = 100000.0;

  void AddPeak(double mz, double height) {
    tagPeakFinderResult peak;
    peak.Set_Mass(mz * (1.0 + 0.5e-6 * normal(random)));
    peak.Set_Intensity(height + 0.3 * normal(random));
    peak.Set_SNRatio(peak.m_dIntensity);
    peak.Set_Width(mz / kResolution);
    peak.Set_Area(1.064 * peak.m_dIntensity * peak.m_dWidth);
    if (peak.m_dSNRatio > 1.5) list->push_back_PeakItem(peak);
  }

  // One charge state of a neutral pattern.
  void AddIon(const LineList& neutral, int charge, double height) {
    for (std::size_t k = 0; k < neutral.size(); ++k) {
      AddPeak(neutral.masses[k] / charge + kSimulatedProtonMass, height * neutral.intensities[k]);
    }
  }

  void AddNoise(int count, double lowMZ, double highMZ) {
    std::uniform_real_distribution<double> mz(lowMZ, highMZ);
    for (int i = 0; i < count; ++i) AddPeak(mz(random), 1.8);
  }

  boost::shared_ptr<CPeakFinderResult> list = boost::make_shared<CPeakFinderResult>();
  std::mt19937 random;
  std::normal_distribution<double> normal;
};

}  // namespace ZELM::QTX::internal
