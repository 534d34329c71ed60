#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "qtx/numerics/internal/PeakCentroid.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/peakfinding/internal/PeakNoise.h"
#include "qtx/peakfinding/internal/sum/SumPeakScan.h"

namespace ZELM::QTX::internal {

// One spectrum on its way to a peak list, in three stages:
//
//   SumPeakDetection detection(settings, noise, areaWidth, {});
//   int error = detection.Prepare(&intensities, filter, background);
//   if (error == CQTXError::QTX_OK) error = detection.FindPeaks(peaks);
//   if (error == CQTXError::QTX_OK) error = detection.CompletePeaks(peaks);
//
// Each returns QTX_OK or why it failed. The last two may be repeated with other peak widths and
// limits in the settings. Settings, noise, intensities and background must outlive the detection.
class SumPeakDetection {
 public:
  // What the list is to have.
  struct Wanted {
    bool areas = true;
    bool widths = true;
    bool limitedCount = true;  // no more peaks than the settings allow
  };

  // Areas and widths come from an object that keeps its memory from spectrum to spectrum.
  SumPeakDetection(const CSumPeakFinderParameter& settings, PeakNoise& noise, CAreaWidth& areaWidth,
                   Wanted wanted)
      : m_settings(settings), m_noise(noise), m_areaWidth(areaWidth), m_wanted(wanted) {}

  // Takes the baseline off the intensities, and finds out about the noise. SUMPEAKFINDER_ARRAY
  // without intensities. Filter and background lend their memory.
  int Prepare(std::vector<double>* intensities, KeptFilter& filter, SpectrumBackground& background);

  // Scans the spectrum for the positions of peaks.
  int FindPeaks(CSumPeakFinderResult& peaks);

  // Adds what is wanted, and centroids if the settings ask for them. SUMPEAKFINDER_NOCALIB without
  // the calibrator that this takes.
  int CompletePeaks(CSumPeakFinderResult& peaks) const;

  const CCalibrator* Calibrator() const { return m_calibrator; }

 private:
  int LastIndex() const { return static_cast<int>(m_intensities->size()) - 1; }
  double MeanMass() const;
  double ThresholdSN() const;
  void SetLimits();

  // Widths in data points.
  int PointsOf(double massWidth, int first, int last) const;
  int ConstantWidth() const;
  std::optional<SummationWidths> VaryingWidths(int first, int last, double part) const;
  SummationWidths WidthsForScan() const;
  SummationWidths WidthsForAreas() const;
  int ScannedWidthAt(int index) const;

  // Areas and widths.
  int FindAreasAndWidths(CSumPeakFinderResult& peaks, bool areas) const;
  double Integrate(double start, double end) const;
  void SubtractLevels(CSumPeakFinderResult& peaks) const;
  void LowerToAreas(CSumPeakFinderResult& peaks) const;

  // Centroids.
  double CentroidPercent() const;
  int FindTop(int index) const;
  void CentroidPeaks(CSumPeakFinderResult& peaks) const;
  void CentroidOverlappingPeaks(CSumPeakFinderResult& peaks) const;
  void CentroidBetweenValleys(CSumPeakFinderResult& peaks) const;
  void SetCentroid(CSumPeakFinderResult& peaks, std::size_t i, const PeakCentroid& centroid,
                   double start, double end, double widthOtherwise) const;

  const CSumPeakFinderParameter& m_settings;
  PeakNoise& m_noise;
  CAreaWidth& m_areaWidth;
  Wanted m_wanted;

  const std::vector<double>* m_intensities = nullptr;
  CCalibrator* m_calibrator = nullptr;
  const CFunction* m_baseLine = nullptr;
  PeakLimits m_limits;
  int m_firstIndex = 0;
  int m_lastIndex = 0;
  SummationWidths m_scanned;  // of the last scan
};

}  // namespace ZELM::QTX::internal
