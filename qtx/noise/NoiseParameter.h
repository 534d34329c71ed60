#pragma once

#include <cmath>
#include <numbers>

#include "qtx/foundation/Parameter.h"
#include "qtx/noise/SingleIonProperties.h"

namespace ZELM::QTX {

// Tells a peak finder which noise estimation to run, and carries the settings of that estimation.
class INoiseParameter : public CParameter {
 public:
  enum E_NOISE_ESTIMATION_ALGORITHM_ID : int {
    NOISE_ESTIMATION_DEFAULT = 0,         // none: the noise that comes with the baseline
    NOISE_ESTIMATION_ION_STATISTICS = 1,  // CIonNoiseParameter
  };

  // A new object, owned by the caller.
  virtual INoiseParameter* Copy() const = 0;
  virtual E_NOISE_ESTIMATION_ALGORITHM_ID Get_NoiseEstimationAlgorithmID() const = 0;

  // A threshold that is kept for the host, 3 by default. Peak finders read the one of
  // CBaseFinderParameter::Set_ThreshSN().
  virtual double Get_NoiseThreshold() const = 0;
  virtual void Set_NoiseThreshold(double threshold) = 0;
};

// What all noise parameters share. They have one class identifier; the identifier of the algorithm
// tells them apart.
class INoiseParameterAdapter : public INoiseParameter {
 public:
  INoiseParameterAdapter() = default;
  INoiseParameterAdapter(const INoiseParameterAdapter&) = default;

  E_PARAMETER_CLASSES GetClassID() const override { return NOISE_PARAMETER_ADAPTER; }
  double Get_NoiseThreshold() const override { return m_noiseThreshold; }
  void Set_NoiseThreshold(double threshold) override { m_noiseThreshold = threshold; }

 protected:
  INoiseParameterAdapter& operator=(const INoiseParameterAdapter&) = default;

 private:
  double m_noiseThreshold = 3.0;
};

// No estimation of its own: the noise is the one that comes with the baseline.
class CNoiseParameterDefault : public INoiseParameterAdapter {
 public:
  INoiseParameter* Copy() const override { return new CNoiseParameterDefault(*this); }
  E_NOISE_ESTIMATION_ALGORITHM_ID Get_NoiseEstimationAlgorithmID() const override {
    return NOISE_ESTIMATION_DEFAULT;
  }
};

// Settings of the noise estimation from the statistics of ions in a window that slides over the
// spectrum.
class CIonNoiseParameter : public INoiseParameterAdapter {
 public:
  enum CALC_METHOD : int {
    CALC_MEDIAN_ION_NOISE_POISSON = 0,  // from the number of ions, which scatters by its root
    CALC_MEDIAN_NOISE_AAD = 1,          // from the average absolute deviation
    CALC_MEDIAN_NOISE_ROBUST_AAD = 2,   // the same, without the outliers
  };

  CIonNoiseParameter() = default;
  explicit CIonNoiseParameter(const CSingleIonProperties& noiseCharacteristica)
      : m_noiseCharacteristica(noiseCharacteristica) {}

  CIonNoiseParameter* Copy() const override { return new CIonNoiseParameter(*this); }
  E_NOISE_ESTIMATION_ALGORITHM_ID Get_NoiseEstimationAlgorithmID() const override {
    return NOISE_ESTIMATION_ION_STATISTICS;
  }

  // The area of a single ion is the floor of the noise.
  const CSingleIonProperties& Get_NoiseCharacteristica() const { return m_noiseCharacteristica; }
  void Set_NoiseCharacteristica(const CSingleIonProperties& properties) {
    m_noiseCharacteristica = properties;
  }

  // CALC_MEDIAN_NOISE_AAD by default.
  CALC_METHOD Get_CalculationMethod() const { return m_calculationMethod; }
  void Set_CalculationMethod(CALC_METHOD method) { m_calculationMethod = method; }

  // The noise is this many deviations: average absolute ones, or standard deviations of counted
  // ions. The defaults, 3.76 and 3, both stand for three standard deviations.
  double Get_AADFactor() const { return m_aadFactor; }
  void Set_AADFactor(double factor) { m_aadFactor = factor; }
  double Get_PoissonFactor() const { return m_poissonFactor; }
  void Set_PoissonFactor(double factor) { m_poissonFactor = factor; }
  // The robust method leaves out values that lie further from the quartiles than this many times
  // the distance between the quartiles; 1.5 by default.
  double Get_ODFactor() const { return m_odFactor; }
  void Set_ODFactor(double factor) { m_odFactor = factor; }

  // The bins of the histogram, in units of intensity; 1 by default.
  double Get_DigitizerMultiplier() const { return m_digitizerMultiplier; }
  void Set_DigitizerMultiplier(unsigned int multiplier) { m_digitizerMultiplier = multiplier; }
  // The step of the sliding window, in points; 1 by default.
  unsigned int Get_Skip() const { return m_skip; }
  void Set_Skip(unsigned int points) { m_skip = points; }

 private:
  CSingleIonProperties m_noiseCharacteristica;
  CALC_METHOD m_calculationMethod = CALC_MEDIAN_NOISE_AAD;
  // Three standard deviations of Gaussian noise.
  double m_aadFactor = 3.0 / std::sqrt(2.0 / std::numbers::pi);
  double m_poissonFactor = 3.0;
  double m_odFactor = 1.5;
  double m_digitizerMultiplier = 1.0;
  unsigned int m_skip = 1;
};

}  // namespace ZELM::QTX
