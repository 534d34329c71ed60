#pragma once

#include <utility>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/foundation/internal/Kind.h"
#include "qtx/noise/SingleIonProperties.h"

namespace ZELM::QTX {

// Settings of CIonNoiseAnalyzer.
class CIonCharacterizationParameter : public CParameter {
 public:
  // Of the areas. It is kept for the host; the analysis does not apply it.
  enum TransformMode : int { TRANSFORM_NONE = 0, TRANSFORM_SQRT = 1, TRANSFORM_LOG = 2 };

  static constexpr double kDefaultQuantilValue = 0.9;

  CIonCharacterizationParameter() = default;
  CIonCharacterizationParameter(unsigned int left, unsigned int right)
      : m_leftSteps(left), m_rightSteps(right) {}
  explicit CIonCharacterizationParameter(unsigned int steps)
      : CIonCharacterizationParameter(steps, steps) {}

  E_PARAMETER_CLASSES GetClassID() const override { return ION_CHARACTERIZATION_PARAMETER; }

  // A peak is summed from LeftSteps points before its maximum, up to but without the point that
  // lies RightSteps behind it. A valley below the minimal counts ends it early. All three are 0 by
  // default, and then nothing is summed.
  unsigned int Get_LeftSteps() const { return m_leftSteps; }
  void Set_LeftSteps(unsigned int steps) { m_leftSteps = steps; }
  unsigned int Get_RightSteps() const { return m_rightSteps; }
  void Set_RightSteps(unsigned int steps) { m_rightSteps = steps; }
  void Set_Steps(unsigned int steps) { m_leftSteps = m_rightSteps = steps; }
  double Get_MinCounts() const { return m_minCounts; }
  void Set_MinCounts(unsigned int counts) { m_minCounts = counts; }

  // Into how many groups of equal size the peaks are cut by mass. A slope needs three; 0, the
  // default, gives no analysis.
  unsigned int Get_NumOfBuckets() const { return m_buckets; }
  void Set_NumOfBuckets(unsigned int buckets) { m_buckets = buckets; }
  // The level of the upper quantile, from 0 to 1; 0.9 by default.
  double Get_QuantilValue() const { return m_quantilValue; }
  void Set_QuantilValue(double level) { m_quantilValue = level; }

  TransformMode Get_TransformMode() const { return m_transformMode; }
  void Set_TransformMode(TransformMode mode) { m_transformMode = mode; }

 private:
  unsigned int m_leftSteps = 0;
  unsigned int m_rightSteps = 0;
  unsigned int m_minCounts = 0;
  unsigned int m_buckets = 0;
  double m_quantilValue = kDefaultQuantilValue;
  TransformMode m_transformMode = TRANSFORM_NONE;
};

// Measures the signal of a single ion, in spectra so sparse that every local maximum is one.
//
//   #include "qtx/noise/NoiseParameter.h"
//
//   CIonCharacterizationParameter settings(3);  // three points to each side of a maximum
//   settings.Set_NumOfBuckets(10);
//   CIonNoiseAnalyzer analyzer(settings, calibrator);
//   for (const std::vector<double>& spectrum : spectra) analyzer.AddSpectrum(spectrum);
//   const CIonNoiseParameter noiseSettings(analyzer.ComputeAnalysis());
class CIonNoiseAnalyzer {
 public:
  CIonNoiseAnalyzer() = default;
  CIonNoiseAnalyzer(const CIonCharacterizationParameter& parameters, const CCalibrator& calibrator)
      : m_parameters(parameters), m_calibrator(calibrator) {}
  CIonNoiseAnalyzer(const CIonNoiseAnalyzer&) = default;
  CIonNoiseAnalyzer& operator=(const CIonNoiseAnalyzer&) = default;
  virtual ~CIonNoiseAnalyzer() = default;

  const CIonCharacterizationParameter& Get_Parameters() const { return m_parameters; }
  void Set_Parameters(CIonCharacterizationParameter parameters) { m_parameters = parameters; }
  const CCalibrator& Get_Calibrator() const { return m_calibrator; }
  void Set_Calibrator(CCalibrator calibrator) { m_calibrator = calibrator; }

  void AddSpectrum(const std::vector<double>& intensities);
  // The position and the area of each peak: its index, and after an analysis its mass.
  const std::vector<std::pair<double, double>>& Get_Data() const { return m_peaks; }

  // Lines over the mass through the median areas of the buckets, the distances of all areas from
  // that line, and the upper quantiles of the buckets; a slope that is not significant becomes 0.
  // All zeros without peaks or buckets. Writes the distances to "ionSpectrumResiduals.dat" in the
  // working directory.
  CSingleIonProperties ComputeAnalysis();

 private:
  CIonCharacterizationParameter m_parameters;
  CCalibrator m_calibrator;
  std::vector<std::pair<double, double>> m_peaks;
  std::size_t m_peaksWithMass = 0;
  double m_sumOfHeights = 0.0;
  double m_sumOfAreas = 0.0;
  double m_maxArea = 0.0;
};

}  // namespace ZELM::QTX
