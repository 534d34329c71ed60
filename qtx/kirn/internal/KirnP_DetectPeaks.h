#pragma once

#include <vector>

#include "qtx/kirn/internal/KirnImpParameter.h"

namespace ZELM::QTX {

// Step 2: the loop over the candidates, strongest first, and the refit, grading and thinning of the
// patterns that it has accepted. Its workers lie in detect/.
class CKirnP_DetectPeaks : public CKirnImpParameter {
 public:
  CKirnP_DetectPeaks() : CKirnImpParameter(2) {}
  E_PARAMETER_CLASSES GetClassID() const override { return KIRN_DETECT_PEAKS_STEP; }

  // Fills the finder's result. A candidate that fails is passed over; the code is QTX_OK unless the
  // calibrator has failed.
  int Do_DetectPeaks(CKirnFinderImp* finder) override;

  // The sum of the patterns of the result, for each data point.
  const std::vector<double>& SimPeaks() const { return m_simPeaks; }

 private:
  void AnnotateCandidates(CKirnFinderImp& finder);
  void RefitAndGrade(CKirnFinderImp& finder);
  void ThinOut(CKirnFinderImp& finder);

  std::vector<double> m_simPeaks;
  double m_maxPeakIntensity = 0.0;  // of the patterns accepted in this run
};

}  // namespace ZELM::QTX
