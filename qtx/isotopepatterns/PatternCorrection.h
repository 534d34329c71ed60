#pragma once

#include <map>
#include <vector>

namespace ZELM::QTX {

class CCalibrator;

template <class TMass, class TIntensity>
class CPatternCorrection;

// Takes an isotope pattern that has been found out of the data, so that a weaker one under it can
// be found next. The pattern comes by ascending m/z, with intensities in the units of the data.
template <>
class CPatternCorrection<double, double> {
 public:
  // The peaks that are still to be looked at, from their intensity to their index.
  using PeakMap = std::multimap<double, unsigned int>;

  enum E_CORRECTION_MODE : int { SCALE_FLANKS = 0 };  // any other leaves a profile as it is

  enum E_ERRORCODES : int {
    CORRECTION_OK = 0,
    CORRECTION_NO_MZ = 2,
    CORRECTION_NO_INTENSITIES = 3,
  };

  CPatternCorrection() = default;
  CPatternCorrection(const CPatternCorrection&) = default;
  CPatternCorrection& operator=(const CPatternCorrection&) = default;
  virtual ~CPatternCorrection() = default;

  // Each peak of the profile loses, down to the valleys on both sides, the share of its height that
  // the pattern explains. Only points between first and last change, without these two.
  E_ERRORCODES CorrectProfil(double* profile, unsigned int first, unsigned int last,
                             const CCalibrator& calibrator, const std::vector<double>& patternMZ,
                             const std::vector<double>& patternIntensity,
                             E_CORRECTION_MODE mode) const;

  // Subtracts each intensity of the pattern from the nearest of the peaks first to last, if that is
  // nearer than the tolerance to its m/z less the shift. The search goes down from the peak
  // `start`. Intensities stop at 0; area and signal-to-noise ratio fall with them. A corrected peak
  // stays in the map, under its new intensity, while its ratio is above 1. Map, areas and ratios
  // may be null.
  E_ERRORCODES CorrectPeaks(PeakMap* peakMap, const double* mz, double* intensity, double* area,
                            double* snRatio, unsigned int first, unsigned int last,
                            unsigned int start, const std::vector<double>& patternMZ,
                            const std::vector<double>& patternIntensity, double tolerance,
                            double shift) const;

  // Drops the peaks whose m/z is at most halfWidth from the centre.
  void RemovePeakMapRange(PeakMap& peakMap, const std::vector<double>& mz, double centre,
                          double halfWidth) const;
};

}  // namespace ZELM::QTX
