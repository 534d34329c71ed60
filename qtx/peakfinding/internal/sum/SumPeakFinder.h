#pragma once

#include <memory>
#include <vector>

#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/peakfinding/internal/FinderBaseImp.h"
#include "qtx/peakfinding/internal/PeakNoise.h"
#include "qtx/peakfinding/internal/sum/SumPeakDetection.h"

namespace ZELM::QTX::internal {

// The summation finder, whatever the source of its noise. It compares the sums of the intensities
// to the left and to the right of every data point. Masses come from the calibrator of the
// settings; the positions x of data points are only compared with it. CFinderBase explains the
// operations.
class SumPeakFinder : public CFinderBaseImp {
 public:
  void SetParameter(const CParameter& parameter, int& error) override;
  void SetParameters(const CSumPeakFinderParameter& parameter) { m_parameter = parameter; }
  void GetParameters(CSumPeakFinderParameter& parameter) const { parameter = m_parameter; }
  CSumPeakFinderParameter& GetParameters() { return m_parameter; }
  const CSumPeakFinderParameter& GetParameters() const { return m_parameter; }

  // The intensities lose their baseline. A detection that fails leaves no peaks.
  void Detect(std::vector<double>* x, std::vector<double>* y, int& error) override;
  // The same for the counts data[first] to data[last], from which the calibrator counts its data
  // points. They also take the place of the spectrum that PreparePointDetect() kept. The
  // arguments replace the settings CalculateArea and CalculateWidth.
  void DetectOTOF(const unsigned int* data, unsigned int first, unsigned int last, int& error,
                  bool calcArea, bool calcWidth, bool, bool);
  void GetResult(CResult& result, int& error) override;

  void PreparePointDetect(std::vector<double>* x, std::vector<double>* y, int& error) override;
  // The nearest peak, at most 0.15 and 1% of the mass away, or 5% where overlapping peaks share a
  // centroid. Searches the whole spectrum each time.
  bool PointDetect(double mass, CResult& result, int& error) override;

  void EnhanceResult(const std::vector<double>* x, const std::vector<double>* y,
                     int& error) override;

  // The masses of fractional indices, and those of all peaks of a list. SUMPEAKFINDER_NOCALIB
  // without a calibrator that can tell.
  int DIndexToMass(double dIndex, double& mass) const;
  int DIndexToMass(CSumPeakFinderResult& result) const;

 protected:
  SumPeakFinder() = default;
  explicit SumPeakFinder(const CSumPeakFinderParameter& parameter) : m_parameter(parameter) {}

  // The noise for a detection that was given none.
  virtual std::unique_ptr<PeakNoise> MakeNoise() const = 0;

  void Detect(std::vector<double>* intensities, PeakNoise& noise, int& error) {
    error = FindPeaks(intensities, noise, WantedBySettings());
  }
  bool SearchesForManyWidths() const;

 private:
  using Wanted = SumPeakDetection::Wanted;

  bool HasAreaStrategy() const;
  Wanted WantedBySettings() const;
  int FindPeaks(std::vector<double>* intensities, PeakNoise& noise, Wanted wanted);
  int FindPeaksOnce(std::vector<double>* intensities, PeakNoise& noise, Wanted wanted);
  int FindPeaksOfManyWidths(std::vector<double>* intensities, PeakNoise& noise, Wanted wanted);

  CSumPeakFinderParameter m_parameter;
  CSumPeakFinderResult m_result;
  std::vector<double> m_preparedIntensities;
  CAreaWidth m_areaWidth;
  KeptFilter m_baseLineFilter;
  SpectrumBackground m_background;  // of the last spectrum
};

}  // namespace ZELM::QTX::internal
