#pragma once

#include <utility>
#include <vector>

#include "qtx/filters/BaseFilterParameter.h"
#include "qtx/filters/BaseFilterResult.h"

namespace ZELM::QTX {

// CFilterBase::PEAKLIST_CONDENSATION makes one peak list of many from the same kind of sample: the
// peaks that recur in a given share of them. Hand the lists to Filter() one by one, with ascending
// masses; each comes back scaled and thinned. A setter that returns false has kept the value
// before.
class CPeaklistCondensationParameter
    : public internal::ParameterKind<CPeaklistCondensationParameter, CBaseFilterParameter,
                                     CParameter::PEAKLIST_CONDENSATION_PARAMETER> {
 public:
  // What happens to each list, and to the recurring peaks of all.
  enum E_LOCAL_CONDENSATION_MODE : int {
    NO_LOCAL_CONDENSATION = 0,
    // Each list is thinned to about one peak in ten mass units: the first, unless a much stronger
    // one follows.
    DOMINANT_PEAKS = 1,
  };
  enum E_GLOBAL_CONDENSATION_MODE : int {
    NO_GLOBAL_CONDENSATION = 0,
    STRONGEST_OF_NEIGHBOURS = 1,  // of recurring peaks within three widths
  };
  static constexpr E_LOCAL_CONDENSATION_MODE kDefaultLocalCondensationMode = DOMINANT_PEAKS;
  static constexpr E_GLOBAL_CONDENSATION_MODE kDefaultGlobalCondensationMode =
      STRONGEST_OF_NEIGHBOURS;
  static constexpr double kDefaultProbability = 0.3;
  static constexpr double kDefaultMassWidth = 0.2;
  using ParameterKind::operator=;

  // Both thin out by default.
  bool Set_LocalCondensationMode(E_LOCAL_CONDENSATION_MODE localMode) {
    return m_own.localMode.Set(localMode);
  }
  bool Get_LocalCondensationMode(E_LOCAL_CONDENSATION_MODE& localMode) const {
    return m_own.localMode.Get(localMode);
  }
  bool Set_GlobalCondensationMode(E_GLOBAL_CONDENSATION_MODE globalMode) {
    return m_own.globalMode.Set(globalMode);
  }
  bool Get_GlobalCondensationMode(E_GLOBAL_CONDENSATION_MODE& globalMode) const {
    return m_own.globalMode.Get(globalMode);
  }
  // The least share of the lists that has a peak, from 0 to 1; 0.3 by default.
  bool Set_Probability(double share) {
    return m_own.share.SetIf(share >= 0.0 && share <= 1.0, share);
  }
  bool Get_Probability(double& share) const { return m_own.share.Get(share); }
  // Peaks that are nearer than this are the same one; above 0. The width in ppm comes first. By
  // default it is 0.2 mass units.
  bool Set_MassWidth(double width) { return m_own.width.SetIf(width > 0.0, width); }
  bool Get_MassWidth(double& width) const { return m_own.width.Get(width); }
  bool Set_MassWidthPPM(double ppm) { return m_own.ppm.SetIf(ppm > 0.0, ppm); }
  bool Get_MassWidthPPM(double& ppm) const { return m_own.ppm.Get(ppm); }

 private:
  struct {
    internal::Setting<E_LOCAL_CONDENSATION_MODE> localMode;
    internal::Setting<E_GLOBAL_CONDENSATION_MODE> globalMode;
    internal::Setting<double> share;
    internal::Setting<double> width;
    internal::Setting<double> ppm;
  } m_own;
};

// The recurring peaks in ascending order, with their mean masses and intensities.
class CPeaklistCondensationResult
    : public internal::FilterResultKind<CPeaklistCondensationResult,
                                        CResult::PEAKLIST_CONDENSATION_RESULT,
                                        CQTXError::SPECTRASEQ_WRONG_RESULTCLASS> {
 public:
  using FilterResultKind::operator=;

  void Set_XValues(std::vector<double> values) { m_x = std::move(values); }
  void Get_XValues(std::vector<double>& values) const { values = m_x; }
  void Set_YValues(std::vector<double> values) { m_y = std::move(values); }
  void Get_YValues(std::vector<double>& values) const { values = m_y; }
  // How often a peak was found, per list. This exceeds 1 where lists have several peaks within the
  // width.
  void Set_ProbabilityValues(std::vector<double> values) { m_probabilities = std::move(values); }
  void Get_ProbabilityValues(std::vector<double>& values) const { values = m_probabilities; }

 private:
  std::vector<double> m_x, m_y, m_probabilities;
};

}  // namespace ZELM::QTX
