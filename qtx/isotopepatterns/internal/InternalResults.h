#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/isotopepatterns/IsotopePatternAttributes.h"
#include "qtx/kirn/KirnRecord.h"

namespace ZELM::QTX {

// The fit of one charge, for reports.
class CFOMFitResults {
 public:
  void Print(std::ostream& os, unsigned int nIndent) const;

  double m_dMZ = 0.0;
  unsigned int m_nCharge = 0;
  double m_dFOM = 0.0;
  double m_dRL = 0.0;
  double m_dRelativeN = 0.0;
};

// What the deisotoping found around one seed peak. FOM is the figure of merit of CPatternScoring,
// RL a reliability from 0 to 1. The engine works on peaks; the fields for a profile stay 0.
class CInternalResults {
 public:
  // How the charge or the m/z was found.
  enum Algorithm : int { UNDECIDED = 0, BY_CHARGE_MAP = 1, BY_FOM_SCAN = 3 };

  // From the figures of merit, the signal-to-noise ratio, the scatter of the m/z values and the
  // share of smaller peaks nearby.
  void SetRL();

  void FillKirnFinderResult(const CCalibrator& calibrator, tagKirnFinderResult& peak) const;

  // A labelled line for each value, or all values on one line; then the stream keeps the
  // precision 8.
  void Print(std::ostream& os, unsigned int nIndent, bool bCompact) const;

  bool m_bUseful = false;  // it enters the result
  int m_nChargeAlgorithm = UNDECIDED;
  int m_nMZAlgorithm = UNDECIDED;
  unsigned int m_nIndexSegment0 = 0, m_nIndexSegment1 = 0;  // data points
  double m_dMZSegment0 = 0.0, m_dMZSegment1 = 0.0;
  double m_dSeedMZ = 0.0;
  unsigned int m_nIndexIsotopePattern = 0;
  double m_dMZ = 0.0;  // monoisotopic
  double m_dWidth = 0.0;
  unsigned int m_nCharge = 0;
  CIsotopePatternAttributes m_PatternAttributes;  // the theory, scaled and shifted onto the data
  CIsotopePatternAttributes m_MatchedAttributes;  // the measured peaks
  std::vector<unsigned int> m_vChargesPeaks, m_vChargesProfile;  // the best and the second
  double m_dQChargePeaks = 0.0, m_dQChargeProfile = 0.0;
  double m_dFOM = 0.0, m_dFOMPeaks = 0.0, m_dFOMProfile = 0.0;
  double m_dFOMVar = 0.0, m_dFOMPeaksVar = 0.0, m_dFOMProfileVar = 0.0;
  double m_dRL = 0.0, m_dRLPeaks = 0.0, m_dRLProfile = 0.0;
  double m_dRelativeNPeaks = 0.0, m_dRelativeNProfile = 0.0;
  std::vector<CFOMFitResults> m_vFOMFitResultsPeaks, m_vFOMFitResultsProfile;
  unsigned int m_nFOMFitPeaksBestCharge = 0;
  double m_dFOMFitPeaksBestMZ = 0.0;
  unsigned int m_nFOMFitProfileBestCharge = 0;
  double m_dFOMFitProfileBestMZ = 0.0;
  bool m_bChargeValidated = false, m_bMZValidated = false;
  double m_dSNRatio = 0.0;
  double m_dRMSChargeChain = 0.0;
  double m_dMZCorrection = 0.0, m_dMZStdDev = 0.0;
  double m_dShiftPattern = 0.0;
  double m_dFractionSmallerPeaks = 0.0;
};

}  // namespace ZELM::QTX
