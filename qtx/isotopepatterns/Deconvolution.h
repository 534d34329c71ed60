#pragma once

#include "qtx/calibration/Calibrator.h"
#include "qtx/kirn/KirnResult.h"

namespace ZELM::QTX {

// Gathers the charge states of each compound in a list of isotope patterns.
//
// Patterns whose neutral masses agree become one CKirnDeconvolutionResults. Where a few of them lie
// one isotope (above 6000 Da also two) beside a compound with at least twice as many, they are
// moved onto it, unless one of them is ten times as intense as all of it. In ICR spectra the charge
// states can also correct the calibration.
class CDeconvolution {
 public:
  enum E_ERRORCODES : int {
    DECONV_OK = 0,
    DECONV_NO_DECAL_RANGE = 2,  // the calibrator has no such constant
    DECONV_NO_DISTCAL_RANGE = 4,
    DECONV_TOO_FEW_DISTANCES = 6,  // fewer than four pairs of patterns differ by a residue
  };

  // Any other number is RECAL_DECAL.
  enum E_RECALIBRATION : int {
    RECAL_NONE = 0,
    RECAL_DECAL = 1,          // makes the charge states of each compound agree
    RECAL_DECAL_DISTCAL = 2,  // also makes distances between compounds those of amino acid residues
  };

  CDeconvolution() = default;
  CDeconvolution(const CDeconvolution&) = default;
  CDeconvolution& operator=(const CDeconvolution&) = default;
  virtual ~CDeconvolution() = default;

  // Replaces the compounds of the result, and notes in each pattern that has a mass and a charge to
  // which it belongs. Without such a pattern nothing changes. The mass of the charge carrier is
  // positive, also for negative ions.
  //
  // Neighbouring masses belong together within the larger of both tolerances, but never 0.5 Da
  // apart; after a recalibration within a quarter of them. An absolute tolerance from 0.5 Da on
  // tells that the masses are averages: otherwise patterns that lie an isotope beside the others
  // are moved. A recalibration changes the calibrator and all masses of the result, if with it the
  // masses of the charge states agree much better, to a few ppm. When it fails, the compounds are
  // still made, and the code tells why.
  E_ERRORCODES Deconvolute(CKirnResult& result, CCalibrator& calibrator, E_RECALIBRATION mode,
                           double chargeCarrierMass, bool isPositive, double toleranceDa,
                           double tolerancePPM) const;
};

}  // namespace ZELM::QTX
