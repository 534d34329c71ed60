#pragma once

#include <list>
#include <optional>
#include <string>
#include <vector>

#include "qtx/chromatography/ChromPeakRecord.h"
#include "qtx/compounds/CompoundDetectionParameter.h"
#include "qtx/peakfinding/PeakRecord.h"

// What CCompoundDetection finds is a tree: compounds, the charge states of each, and the isotopes
// of each charge state. Masses are m/z unless they are called neutral. Queries keep what they
// derive, so even a const tree serves one thread at a time.

namespace ZELM::QTX {

namespace internal {

struct CompoundEditor;

// The chromatographic peaks of several members as one, in each way of merging.
struct MergedPeaks {
  const tagChromPeakFinderResult& operator[](int mode) const;

  tagChromPeakFinderResult mostIntense, average, weightedAverage;
  bool exist = false;
};

}  // namespace internal

// One isotope of an ion, which is one mass trace. The getters with an argument tell whether there
// is such a record.
class CCompoundIsotope {
 public:
  CCompoundIsotope() = default;
  CCompoundIsotope(double averageMass, double stdDevMass, unsigned int clusterID)
      : m_averageMass(averageMass), m_stdDevMass(stdDevMass), m_clusterID(clusterID) {}

  // Its mass and its height in the pattern, as a peak of a spectrum.
  void Set_PeakFinderResult(const tagPeakFinderResult& peak);
  bool Get_PeakFinderResult(tagPeakFinderResult& peak) const;
  bool Has_PeakFinderResult() const { return m_hasPeak; }
  const tagPeakFinderResult& Get_PeakFinderResult() const { return m_peak; }

  // Its chromatographic peak. Only a more intense one replaces the one that is set.
  void Set_ChromPeakFinderResult(const tagChromPeakFinderResult& peak);
  bool Get_ChromPeakFinderResult(tagChromPeakFinderResult& peak) const;
  bool Has_ChromPeakFinderResult() const { return m_hasChromPeak; }
  const tagChromPeakFinderResult& Get_ChromPeakFinderResult() const { return m_chromPeak; }

  // The number of its trace within the run.
  unsigned int Get_ClusterID() const { return m_clusterID; }

 private:
  friend class CCompoundChargeState;

  CCompoundIsotope(CMarkupSTL& xml, CQTXError::ERRORCODES& error);
  void GetAsXML(CMarkupSTL& xml) const;

  double Get_AverageMass() const { return m_averageMass; }
  double Get_StdDevMass() const { return m_stdDevMass; }

  double m_averageMass = 0.0;
  double m_stdDevMass = 0.0;
  tagPeakFinderResult m_peak;
  tagChromPeakFinderResult m_chromPeak;
  bool m_hasPeak = false;
  bool m_hasChromPeak = false;
  unsigned int m_clusterID = 0;
};

// The isotope pattern of a compound at one charge. What it cannot tell is 0.
class CCompoundChargeState {
 public:
  using ENUM_CHROMPEAK_MERGE = CCompoundDetectionParameter::ENUM_CHROMPEAK_MERGE;

  CCompoundChargeState() = default;
  explicit CCompoundChargeState(const CCompoundIsotope& isotope) { Add_CompoundIsotope(isotope); }

  // In ascending mass.
  const std::vector<CCompoundIsotope>& Get_CompoundIsotopes() const { return m_isotopes; }
  unsigned int Get_NumberOfIsotopes() const { return static_cast<unsigned int>(m_isotopes.size()); }
  // A single trace has the charge 0.
  unsigned int Get_Charge() const { return m_charge; }
  int Get_Polarity() const { return m_polarity; }

  // The detection takes the lightest isotope that it sees for the monoisotopic one.
  double Get_MonoIsotopicMass() const;
  double Get_MonoIsotopicIntensity() const;
  // The neutral monoisotopic mass, with protons as the carriers of the charge. False without a
  // charge.
  bool Get_MassM(double& mass) const;

  // The isotope with the highest chromatographic peak; the monoisotopic one when none has a peak.
  const CCompoundIsotope& Get_MaxCompoundIsotopes() const;
  double Get_HighestPeakMass() const { return Get_MaxCompoundIsotopes().Get_AverageMass(); }
  double Get_HighestPeakIntensity() const;

  // The sum of the areas of the isotopes, and the mean of their times weighted by their heights.
  double Get_Area() const;
  double Get_Time() const;

  // The chromatographic peaks of the isotopes as one, if any isotope has a peak.
  bool Has_ChromPeakFinderResult() const { return Merged().exist; }
  bool Get_ChromPeakFinderResult(tagChromPeakFinderResult& peak, ENUM_CHROMPEAK_MERGE mode) const;
  const tagChromPeakFinderResult& Get_ChromPeakFinderResult(ENUM_CHROMPEAK_MERGE mode) const {
    return Merged()[mode];
  }

 private:
  friend class CCompound;
  friend struct internal::CompoundEditor;

  static constexpr int kNotDetermined = -1;

  CCompoundChargeState(CMarkupSTL& xml, CQTXError::ERRORCODES& error);
  void GetAsXML(CMarkupSTL& xml) const;

  void Add_CompoundIsotope(const CCompoundIsotope& isotope);
  void Set_Charge(unsigned int charge, int polarity) {
    m_charge = charge;
    m_polarity = polarity;
  }
  void Set_DistanceOfIsotopes(double distance) { m_distanceOfIsotopes = distance; }
  double Get_DistanceOfIsotopes() const { return m_distanceOfIsotopes; }

  // An isotope without anything stands for one that is not there.
  const CCompoundIsotope& IsotopeAt(std::size_t index) const;
  int DetermineHighestPeak() const;
  const internal::MergedPeaks& Merged() const;
  void DefineChromPeakFinderResultFromCompoundIsotopes() const;

  std::vector<CCompoundIsotope> m_isotopes;
  unsigned int m_monoIsotopicIndex = 0;
  double m_distanceOfIsotopes = 0.0;
  unsigned int m_charge = 0;
  mutable int m_highestIndex = kNotDetermined;
  mutable internal::MergedPeaks m_merged;
  mutable bool m_isMergedCurrent = false;
  int m_polarity = 1;
};

// A molecule, seen at one charge or several.
class CCompound {
 public:
  using ENUM_CHROMPEAK_MERGE = CCompoundDetectionParameter::ENUM_CHROMPEAK_MERGE;

  CCompound() = default;
  explicit CCompound(const CCompoundChargeState& state) { Add_CompoundChargeState(state); }

  // In descending monoisotopic m/z, one for each charge.
  const std::vector<CCompoundChargeState>& Get_CompoundChargeStates() const { return m_states; }
  unsigned int Get_NumberOfChargeStates() const {
    return static_cast<unsigned int>(m_states.size());
  }
  unsigned int Get_NumberOfIsotopes() const;

  // The monoisotopic m/z of the first charge state.
  double Get_Mass() const { return m_states.empty() ? 0.0 : m_states[0].Get_MonoIsotopicMass(); }
  // The neutral monoisotopic mass, a mean weighted by the monoisotopic intensities. False when no
  // charge is known.
  bool Get_MassM(double& mass) const;

  // The sum of all areas, in intensity times the unit of time.
  double Get_Area() const;
  // The mean of the times of the charge states, weighted by their heights.
  double Get_Time() const;

  // The chromatographic peaks of the charge states as one, if any has a peak.
  bool Has_ChromPeakFinderResult() const { return Merged().exist; }
  bool Get_ChromPeakFinderResult(tagChromPeakFinderResult& peak, ENUM_CHROMPEAK_MERGE mode) const;
  const tagChromPeakFinderResult& Get_ChromPeakFinderResult(ENUM_CHROMPEAK_MERGE mode) const {
    return Merged()[mode];
  }

 private:
  friend class CCompoundDetectionResult;
  friend struct internal::CompoundEditor;

  CCompound(CMarkupSTL& xml, CQTXError::ERRORCODES& error);
  void GetAsXML(CMarkupSTL& xml) const;

  // Of two states with one charge the more intense one stays.
  void Add_CompoundChargeState(CCompoundChargeState state);
  const internal::MergedPeaks& Merged() const;
  void DefineChromPeakFinderResultFromCompoundChargeStates() const;
  // Patterns come before single traces, and then the higher before the lower.
  static bool cmp_Intensity(const CCompound& a, const CCompound& b);

  std::vector<CCompoundChargeState> m_states;
  mutable internal::MergedPeaks m_merged;
  mutable std::optional<double> m_neutralMass;
};

// The compounds that were found in a run.
class CCompoundDetectionResult {
 public:
  CCompoundDetectionResult() = default;
  // Reads what GetAsXML has written, unless the code tells of a failure; it is never changed. Text
  // that is no such document gives no compounds, and values that are missing are 0.
  CCompoundDetectionResult(const std::string& document, CQTXError::ERRORCODES& error);

  void Add_Compound(const CCompound& compound) { m_compounds.push_back(compound); }
  const std::list<CCompound>& Get_Compounds() const { return m_compounds; }

  // The document lacks the numbers of the isotopes' traces and their peaks in the spectrum, so that
  // monoisotopic masses that are read back are the mean masses of whole traces. Charge states that
  // come without a polarity are positive.
  void GetAsXML(std::string& document) const;

 private:
  friend struct internal::CompoundEditor;

  std::list<CCompound> m_compounds;
};

}  // namespace ZELM::QTX
