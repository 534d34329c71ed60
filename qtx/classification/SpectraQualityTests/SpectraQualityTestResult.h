#pragma once

#include <string>
#include <vector>

#include "qtx/classification/SpectraQualityTests/SpectraQualityTestParameters.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Base of what a quality test says about one spectrum or pair. The type tells the class.
class CSpectraQualityTestResult {
 public:
  using QUALITY_TEST_METHOD = CSpectraQualityTestParameters::QUALITY_TEST_METHOD;

  CSpectraQualityTestResult() = default;
  CSpectraQualityTestResult(const CSpectraQualityTestResult&) = default;
  CSpectraQualityTestResult& operator=(const CSpectraQualityTestResult&) = default;
  virtual ~CSpectraQualityTestResult() = default;

  // CSPECTRAQUALITY for a spectrum with artefacts, UNKNOWN for one that the similarity test left
  // out, else QTX_OK, also for a noisy pair.
  CQTXError::ERRORCODES GetTestState() const { return m_state; }
  void SetTestState(CQTXError::ERRORCODES state) { m_state = state; }
  QUALITY_TEST_METHOD GetResultType() const { return m_type; }

 protected:
  void SetResultType(QUALITY_TEST_METHOD type) { m_type = type; }

 private:
  CQTXError::ERRORCODES m_state = CQTXError::QTX_OK;
  QUALITY_TEST_METHOD m_type = CSpectraQualityTestParameters::NOT_SET;
};

// A pair of signal and background.
class CSpectraQualityTestTICResult : public CSpectraQualityTestResult {
 public:
  CSpectraQualityTestTICResult() { SetResultType(CSpectraQualityTestParameters::TIC_TEST); }

  double GetRatioValue() const { return m_ratio; }
  void SetRatioValue(double ratio) { m_ratio = ratio; }
  // Whether the pair has passed.
  bool GetTestResult() const { return m_hasPassed; }
  void SetTestResult(bool hasPassed) { m_hasPassed = hasPassed; }
  bool IsNoisy() const { return !m_hasPassed; }

 private:
  double m_ratio = -1.0;
  bool m_hasPassed = false;
};

// The distances that a spectrum shows among those looked for.
class CSpectraQualityTestAdductResult : public CSpectraQualityTestResult {
 public:
  static constexpr int kStrong = 1, kModerate = 3, kWeak = 4;  // the levels

  struct tAdductResult {
    double massShift = 0.0;   // as looked for
    double foundShift = 0.0;  // of the first maximum in its window
    std::string name;
    double height = 0.0;  // of the maximum, relative to the autocorrelation at distance 0
    int level = 0;
  };

  CSpectraQualityTestAdductResult() { SetResultType(CSpectraQualityTestParameters::ADDUCT_TEST); }

  void GetArtefacts(std::vector<tAdductResult>& artefacts) const { artefacts = m_artefacts; }
  // Any artefact makes the state CSPECTRAQUALITY.
  void SetArtefacts(const std::vector<tAdductResult>& artefacts) {
    m_artefacts = artefacts;
    if (!m_artefacts.empty()) SetTestState(CQTXError::CSPECTRAQUALITY);
  }
  // Against its name, true when the spectrum has no artefacts.
  bool GetHasArtecfacts() const { return m_artefacts.empty(); }

 private:
  std::vector<tAdductResult> m_artefacts;
};

// A spectrum among the others of its run.
class CSpectraQualityTestSimilarityResult : public CSpectraQualityTestResult {
 public:
  static constexpr double kWeightWhenLeftOut = -10000.0;

  CSpectraQualityTestSimilarityResult() {
    SetResultType(CSpectraQualityTestParameters::SIMILARITY_TEST);
  }

  // True for the first spectrum with the highest weight.
  bool Get_IsMostSimilar() const { return m_isMostSimilar; }
  void Set_IsMostSimilar(bool isMostSimilar) { m_isMostSimilar = isMostSimilar; }
  // Minus the sum of its squared distances from the others: the higher, the more similar.
  double GetWeight() const { return m_weight; }
  void SetWeight(const double& weight) { m_weight = weight; }

 private:
  bool m_isMostSimilar = false;
  double m_weight = 0.0;
};

}  // namespace ZELM::QTX
