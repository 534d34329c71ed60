/*
 * Keeps the settings of a compound search, among them copies of the settings of nested algorithms.
 * What a caller passes in is copied, and the getters give a pointer to the copy held here, so that
 * writing through it changes this object. Changes of the mass accuracy pass through
 * Set_WidthDefinition, which alone marks it as set.
 */
#include "qtx/compounds/CompoundDetectionParameter.h"

#include <algorithm>

namespace ZELM::QTX {

using namespace internal;
using Parameter = CCompoundDetectionParameter;

void Parameter::Set_PeakFinderParameter(CFinderBase::STRATEGY_ID strategy,
                                        const CBaseFinderParameter& parameter) {
  // The clone is complete before it replaces the old one, so the argument may be this object's own
  // finder settings. Pointers handed out earlier do not follow to the new clone.
  m_peakFinder = ClonePtr<CBaseFinderParameter>(parameter);
  m_peakFinderStrategy = strategy;
}

CBaseFinderParameter* Parameter::Get_PeakFinderParameter(CFinderBase::STRATEGY_ID& strategy) const {
  if (m_peakFinder) strategy = m_peakFinderStrategy;
  return m_peakFinder.get();
}

void Parameter::Set_ChromPeakFinderParameter(CChromPeakFinder::STRATEGY_ID strategy,
                                             const CChromPeakFinderParameter& parameter) {
  m_chromFinder = parameter;
  m_chromFinderStrategy = strategy;
}

CChromPeakFinderParameter* Parameter::Get_ChromPeakFinderParameter(
    CChromPeakFinder::STRATEGY_ID& strategy) const {
  if (!m_chromFinder) return nullptr;
  strategy = m_chromFinderStrategy;
  // The optional is mutable, so that a const object too hands out settings that can be written.
  return &*m_chromFinder;
}

void Parameter::Set_SmoothData(bool use) {
  if (!use) return m_smoothing.reset();
  CSavitskyGolayParameter parabolas;
  parabolas.Set_Cycles(1);
  // Three points on either side and the one in the middle: 2 * 3 + 1 = 7.
  parabolas.Set_SmoothingWidth(3);
  Set_SmoothingParameter(CFilterBase::SAVITSKY_GOLAY_SMOOTHING, parabolas);
}

void Parameter::Set_SmoothingParameter(CFilterBase::E_FilterMode mode,
                                       const CSmoothingParameter& parameter) {
  m_smoothing = ClonePtr<CBaseFilterParameter>(parameter);
  m_smoothingMode = mode;
}

CBaseFilterParameter* Parameter::Get_SmoothingParameter(CFilterBase::E_FilterMode& mode) const {
  if (m_smoothing) mode = m_smoothingMode;
  return m_smoothing.get();
}

void Parameter::Set_MassAccuracy(double accuracy, bool isInPPM) {
  Set_WidthDefinition({isInPPM ? Width::WIDTH_PPM : Width::WIDTH_ABSOLUTE, accuracy});
}

bool Parameter::Get_MassAccuracy(double& accuracy, bool& isInPPM) const {
  accuracy = m_accuracy.m_value;
  // Neither unit fits this mode. accuracy already holds the bare number by now, but isInPPM stays
  // unwritten.
  if (m_accuracy.m_mode == Width::WIDTH_INVERSE) return false;
  isInPPM = Has_MassAccuracyInPPM();
  return m_isAccuracySet;
}

bool Parameter::Set_WidthDefinition(const Width& accuracy) {
  if (!accuracy.IsDefined()) return false;
  m_accuracy = accuracy;
  m_isAccuracySet = true;
  return true;
}

bool Parameter::Get_WidthDefinition(Width& accuracy) const {
  accuracy = m_accuracy;
  return m_isAccuracySet;
}

void Parameter::Get_MassAccuracyAtMass(const std::vector<double>& masses,
                                       std::vector<double>& accuracies) const {
  accuracies.resize(masses.size());
  std::ranges::transform(masses, accuracies.begin(),
                         [this](double mass) { return m_accuracy.AtMass(mass); });
}

}  // namespace ZELM::QTX
