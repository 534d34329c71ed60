#pragma once

#include <optional>
#include <vector>

#include "qtx/numerics/internal/PeakCentroid.h"
#include "qtx/peakfinding/StandardFinderParameter.h"
#include "qtx/peakfinding/internal/BaseLineNoiseHandling.h"

namespace ZELM::QTX {

// A peak of the standard finder. Position and width are in the units of x.
struct CMSPeakEntry {
  int m_StartIdx = 0;
  int m_EndIdx = 0;
  int apex = 0;  // the higher of the two points between which the slope turns
  double position = 0.0;
  double intensity = 0.0;
  double width = 0.0;
  double points = 0.0;  // twice the narrower half of the peak, which no slope under it widens
  double rise = 0.0;    // over the higher of the two valleys
  double area = 0.0;    // NaN when it cannot be integrated
  double snRatio = 0.0;
};
using CMSPeakList = std::vector<CMSPeakEntry>;

// The engine of the standard finder: a spectrum without its baseline, its smoothed slope and
// curvature, and its noise. Once prepared, it can be searched any number of times.
class CPeakFinder {
 public:
  using Settings = CStandardFinderParameter;

  // Takes ascending positions and as many intensities. Returns QTX_OK or the error of the baseline.
  // After that error, and for a spectrum too short to be smoothed, there is nothing to find.
  int PrepareFind(std::vector<double> x, const std::vector<double>& y, const Settings& settings);

  // The peaks between two masses, in ascending order. An end of 0 is that of the spectrum.
  CMSPeakList FindPeaks(const Settings& settings, double startMass, double endMass) const;

  const std::vector<double>& Positions() const { return m_x; }
  const std::vector<double>& Intensities() const { return m_y; }
  // The nearest point; 0 in an empty spectrum.
  int FindIndex(double position) const;
  // The point of the spectrum as it was given, before its gaps were filled.
  int GivenPoint(int index) const { return m_givenPoints.empty() ? index : m_givenPoints[index]; }

 private:
  static constexpr double kSmoothedPart = 0.7;  // of a peak width

  // PeakFinder.cpp
  int Size() const { return static_cast<int>(m_x.size()); }
  double PointsPerUnit() const { return (Size() - 1) / (m_x.back() - m_x.front()); }
  void EstimateNoise(const Settings& settings, double oneCount);
  int GivenSmoothing(const Settings& settings) const;
  void FindSmoothing(const Settings& settings);
  double FirstPeakWidth(const Settings& settings);
  void Differentiate(int width);
  struct ClearPeaks {
    double points;  // their mean width, weighted by the heights; 0 without any
    // Whether they are spaced like isotopes. Of three only the middle one, with a third of the
    // height or more, lies midway between neighbours.
    bool areEven;
  };
  ClearPeaks MeasureClearPeaks(const Settings& settings) const;
  double NoiseAt(double position) const;
  bool SlopeTurnsAt(int i) const { return m_slope[i - 1] > 0.0 && m_slope[i] <= 0.0; }
  int EndOfFlank(int from, int last, int direction) const;

  // PeakFinder_Scan.cpp
  std::optional<CMSPeakEntry> AnalyzeMaximum(int i, double noiseThreshold, double threshold,
                                             double maximumIntensity) const;
  struct Crossing {
    double index, position;  // between two data points, or on the line through them
  };
  Crossing HalfHeightCrossing(int valley, int i, int direction, double height) const;
  void Complete(const Settings& settings, CMSPeakEntry& peak, bool withArea) const;

  // PeakFinder_Centroids.cpp
  void MoveTo(const internal::PeakCentroid& centroid, bool withWidth, CMSPeakEntry& peak) const;
  void CentroidAlone(const Settings& settings, CMSPeakEntry& peak) const;
  CMSPeakList MergeMultiplePeaks(const Settings& settings, const CMSPeakList& peaks) const;
  CMSPeakList MergeMultiplePeaksWithValleys(const Settings& settings,
                                            const CMSPeakList& peaks) const;

  std::vector<double> m_x, m_y;
  std::vector<int> m_givenPoints;
  std::vector<double> m_slope, m_curvature;  // by the index; empty when there is nothing to find
  double m_highest = 0.0;                    // of the intensities
  int m_smoothingWidth = 1;
  std::optional<CCalibrator> m_calibratorOfNoise;  // without it the noise is estimated
  CBaseLineNoiseHandling m_noise;
  double m_estimatedNoise = 1.0;
};

}  // namespace ZELM::QTX
