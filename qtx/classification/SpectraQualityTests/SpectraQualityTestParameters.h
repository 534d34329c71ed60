#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "qtx/classification/preparation/ClassificationPrepParameter.h"

namespace ZELM::QTX {

// Base of the settings of the tests that CSpectraQualityTester runs. Their class chooses the test.
class CSpectraQualityTestParameters {
 public:
  // The tests; the classes below explain them.
  enum QUALITY_TEST_METHOD : int {
    TIC_TEST = 0,         // signal against background
    ADDUCT_TEST = 1,      // adducts and polymers
    SIMILARITY_TEST = 2,  // the most typical spectrum
    NOT_SET = 3,
  };

  CSpectraQualityTestParameters() = default;
  CSpectraQualityTestParameters(const CSpectraQualityTestParameters&) = default;
  CSpectraQualityTestParameters& operator=(const CSpectraQualityTestParameters&) = default;
  virtual ~CSpectraQualityTestParameters() = default;

  QUALITY_TEST_METHOD GetParameterType() const { return m_type; }

 protected:
  void SetParameterType(QUALITY_TEST_METHOD type) { m_type = type; }

 private:
  QUALITY_TEST_METHOD m_type = NOT_SET;
};

// Signal against background. The run consists of pairs on one axis: a spectrum of the sample, then
// one of the background. Over the points where the signal is the higher, the ratio of their means
// has to reach the threshold. Four fifths of it are enough when the standard deviation of the
// signal, in counts, is at most 1.15 times the ratio: spectra scaled to 1 always have that leeway.
//
// The ratio is that of all ions, not of the peaks. Where the matrix is strong in both spectra, as
// in linear ones, good samples stay below 2: choose a threshold that spectra known to be good
// reach. With the baseline taken off, pairs without any peaks may pass as well.
class CSpectraQualityTestTICParameters : public CSpectraQualityTestParameters {
 public:
  static constexpr double kDefaultLowerBound = 1.0;
  static constexpr double kDefaultUpperBound = 4000.0;
  static constexpr double kDefaultNoiseThreshold = 2.0;

  CSpectraQualityTestTICParameters() { SetParameterType(TIC_TEST); }

  // The masses that are compared, by default from 1 to 4000, the upper one left out. Bounds without
  // a point between them stand for the whole spectrum.
  double GetLowerBound() const { return m_lowerBound; }
  void SetLowerBound(const double& mass) { m_lowerBound = mass; }
  double GetUpperBound() const { return m_upperBound; }
  void SetUpperBound(const double& mass) { m_upperBound = mass; }

  // 2 by default, and at most 10; a negative threshold becomes 0.1.
  double GetNoiseThreshold() const { return m_noiseThreshold; }
  void SetNoiseThreshold(const double& ratio) {
    m_noiseThreshold = ratio < 0.0 ? 0.1 : std::min(ratio, 10.0);
  }

 private:
  double m_lowerBound = kDefaultLowerBound;
  double m_upperBound = kDefaultUpperBound;
  double m_noiseThreshold = kDefaultNoiseThreshold;
};

// Adducts and polymers repeat the peaks of a spectrum at fixed distances, which show as maxima of
// its autocorrelation. The test looks for those distances in profile spectra with a calibrator.
//
// Take the baseline off first, since it hides them. White noise alone lets most spectra show
// artefacts of the weak level, so go by the level where spectra are noisy.
class CSpectraQualityTestAdductParameters : public CSpectraQualityTestParameters {
 public:
  struct tAdductParameters {
    double massShift = 0.0;  // in Da
    double window = -1.0;    // to either side; a negative one stands for the mass tolerance
    std::string name;
  };

  static constexpr double kDefaultMassTolerance = 2.0;
  static constexpr double kDefaultUpperMassBound = 50.0;
  static constexpr double kDefaultBaseSigma = 1.0;

  CSpectraQualityTestAdductParameters() { SetParameterType(ADDUCT_TEST); }

  // The distances to look for; at first there are none.
  void GetAdductParameters(std::vector<tAdductParameters>& adducts) const { adducts = m_adducts; }
  void SetAdductParameters(const std::vector<tAdductParameters>& adducts) { m_adducts = adducts; }
  void SetDefaultAdductParameters() {
    m_adducts = {{21.98, 1.0, "Na"}, {23.3, 1.0, "Ma"}, {38.09, 1.0, "K"}, {44.0, 1.0, "Polymer"}};
  }
  unsigned int GetSize() const { return static_cast<unsigned int>(m_adducts.size()); }

  // In Da, 2 by default; a negative tolerance counts as 0.
  double GetMassTolerance() const { return m_massTolerance; }
  void SetMassTolerance(double tolerance) { m_massTolerance = tolerance; }
  // Only distances below this one are searched, in Da; 50 by default.
  double GetUpperMassBound() const { return m_upperMassBound; }
  void SetUpperMassBound(const double& distance) { m_upperMassBound = distance; }
  // Scales the heights at which an artefact gets its level; 1 by default.
  double GetBaseSigma() const { return m_baseSigma; }
  void SetBaseSigma(const double& sigma) { m_baseSigma = sigma; }

 private:
  std::vector<tAdductParameters> m_adducts;
  double m_massTolerance = kDefaultMassTolerance;
  double m_upperMassBound = kDefaultUpperMassBound;
  double m_baseSigma = kDefaultBaseSigma;
};

// Finds the most typical of three or more line spectra. They are compared at the masses that at
// least three lines share, with their intensities relative to their highest line.
class CSpectraQualityTestSimilarityParameters : public CSpectraQualityTestParameters {
 public:
  enum SIMILARITY_MEASURE : int { SQUARED_DISTANCE = 0 };

  static constexpr double kDefaultMassTolerance = 1.0;

  CSpectraQualityTestSimilarityParameters() { SetParameterType(SIMILARITY_TEST); }

  // In Da: lines that lie nearer have the same mass. 1 by default.
  double GetMassTolerance() const { return m_massTolerance; }
  void SetMassTolerance(const double& tolerance) { m_massTolerance = tolerance; }

  // With a recalibration, which is off by default, only the spectra for which it succeeds are
  // compared.
  const CClassificationRecalibrationParameter& GetRecalibrationParameter() const {
    return m_recalibration;
  }
  void SetRecalibrationParameter(const CClassificationRecalibrationParameter& recalibration) {
    m_recalibration = recalibration;
  }

  // Kept for the host; the test reads neither.
  SIMILARITY_MEASURE GetSimilarityMeasure() const { return m_measure; }
  void SetSimilarityMeasure(SIMILARITY_MEASURE measure) { m_measure = measure; }
  std::vector<double> GetMassAxisForTest() const { return m_massAxis; }
  void SetMassAxisForTest(const std::vector<double>& masses) { m_massAxis = masses; }

 private:
  SIMILARITY_MEASURE m_measure = SQUARED_DISTANCE;
  std::vector<double> m_massAxis;
  double m_massTolerance = kDefaultMassTolerance;
  CClassificationRecalibrationParameter m_recalibration;
};

}  // namespace ZELM::QTX
