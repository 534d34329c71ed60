#pragma once

#include <string>
#include <vector>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Setting.h"

namespace ZELM::QTX {

class CBasePeakFinderResult;

// Settings of the search for halogens.
class CPatternDetectionParameter {
 public:
  static constexpr unsigned int kDefaultMaxNumberOfMatchingPatterns = 2147483647;

  // The search ends after so many patterns; by default it finds all.
  void Set_MaxNumberOfMatchingPatterns(unsigned int count) { m_maxPatterns = count; }
  unsigned int Get_MaxNumberOfMatchingPatterns() const { return m_maxPatterns; }

  // What the strongest peak of a pattern has to exceed; all 0 unless set, and then a digest without
  // a halogen gives dozens of hits. The relative threshold is a multiple of the weakest peak of the
  // list. That of the signal-to-noise ratio does nothing for a list without ratios.
  void Set_IntensityThreshold(double intensity) { m_intensityThreshold = intensity; }
  double Get_IntensityThreshold() const { return m_intensityThreshold; }
  void Set_RelativeIntensityThreshold(double factor) { m_relativeThreshold = factor; }
  double Get_RelativeIntensityThreshold() const { return m_relativeThreshold; }
  void Set_SNThreshold(double ratio) { m_snThreshold = ratio; }
  double Get_SNThreshold() const { return m_snThreshold; }

  // The tolerance of m/z is 0.01 more than the smaller of those that are set, and 0.06 without any.
  // Scans of a single quadrupole need 0.2.
  void Set_MZTolerancePPM(double ppm) { m_tolerancePPM.Set(ppm); }
  bool Get_MZTolerancePPM(double& ppm) const { return m_tolerancePPM.Get(ppm); }
  void Unset_MZTolerancePPM() { m_tolerancePPM.Unset(); }
  void Set_MZToleranceDa(double daltons) { m_toleranceDa.Set(daltons); }
  bool Get_MZToleranceDa(double& daltons) const { return m_toleranceDa.Get(daltons); }
  void Unset_MZToleranceDa() { m_toleranceDa.Unset(); }

 private:
  unsigned int m_maxPatterns = kDefaultMaxNumberOfMatchingPatterns;
  double m_intensityThreshold = 0.0;
  double m_relativeThreshold = 0.0;
  double m_snThreshold = 0.0;
  internal::Setting<double> m_tolerancePPM;
  internal::Setting<double> m_toleranceDa;
};

// A pattern that shows bromine or chlorine.
class CHalogenHits {
 public:
  // The m/z values of its positions, one mass unit apart, and the 14 intensities of its model.
  void Set_Masses(const std::vector<double>& masses) { m_masses = masses; }
  void Get_Masses(std::vector<double>& masses) const { masses = m_masses; }
  void Set_Intensities(const std::vector<double>& intensities) { m_intensities = intensities; }
  void Get_Intensities(std::vector<double>& intensities) const { intensities = m_intensities; }

  // The halogen atoms, as in "BrCl2"; "X" when the pattern does not tell which, or has more than
  // five.
  void Set_Assignment(const std::string& assignment) { m_assignment = assignment; }
  void Get_Assignment(std::string& assignment) const { assignment = m_assignment; }
  void Set_MightHaveBr(bool might) { m_mightHaveBr = might; }
  bool Get_MightHaveBr() const { return m_mightHaveBr; }
  void Set_MightHaveCl(bool might) { m_mightHaveCl = might; }
  bool Get_MightHaveCl() const { return m_mightHaveCl; }

 private:
  std::vector<double> m_masses;
  std::vector<double> m_intensities;
  std::string m_assignment;
  bool m_mightHaveBr = false;
  bool m_mightHaveCl = false;
};

// Finds the patterns of up to five atoms of bromine and chlorine in singly charged ions: peaks two
// mass units apart whose heights follow the natural abundances, once carbon-13 is taken away.
// Silicones look like chlorine: their silicon adds to the peak at M+2 as well.
class CHalogenDetection {
 public:
  CHalogenDetection() = default;
  CHalogenDetection(const CHalogenDetection&) = default;
  CHalogenDetection& operator=(const CHalogenDetection&) = default;
  virtual ~CHalogenDetection() = default;

  void SetParameter(const CPatternDetectionParameter& parameter) { m_parameter = parameter; }
  void GetParameter(CPatternDetectionParameter& parameter) const { parameter = m_parameter; }

  // The 21 combinations that it knows; the first, without a halogen, is empty.
  void GetFormulas(std::vector<std::string>& formulas) const;

  // Classifies the intensities at steps of one mass unit from the monoisotopic peak on, and
  // replaces them by the 14 of the best model. `positions` is the number of those given that the
  // model explains.
  CQTXError::ERRORCODES TestPatterns(double monoisotopicMZ, std::vector<double>& intensities,
                                     unsigned int& positions, std::string& assignment,
                                     bool& mightHaveBr, bool& mightHaveCl) const;

  // The patterns of a peak list in any order, from its strongest peak down. A pattern needs three
  // peaks. A peak within 0.03 m/z of one ten times as high is taken for its side lobe and left out.
  // HALOGENDETECTION_INVALIDINDICES when a column of the list is shorter than that of the masses;
  // only signal-to-noise ratios may be missing altogether. The last argument is not used.
  CQTXError::ERRORCODES AnalyzeLineSpectrum(const CBasePeakFinderResult& peaks,
                                            std::vector<CHalogenHits>& hits, unsigned int) const;

 private:
  CPatternDetectionParameter m_parameter;
};

}  // namespace ZELM::QTX
