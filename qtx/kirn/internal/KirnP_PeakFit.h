#pragma once

#include "qtx/kirn/internal/KirnImpParameter.h"
#include "qtx/kirn/internal/fit/MrqKirn.h"

namespace ZELM::QTX {

// Step 4: fits the pattern of each charge in question, chooses one, and writes the record of the
// candidate from it.
class CKirnP_PeakFit : public CKirnImpParameter {
 public:
  CKirnP_PeakFit() : CKirnImpParameter(4) {}
  E_PARAMETER_CLASSES GetClassID() const override { return KIRN_PEAK_FIT_STEP; }

  // The code is that of the first fit that fails, when no other succeeds.
  int Do_PeakFit(CKirnFinderImp* finder) override;

 private:
  CMrqKirn m_MrqKirn;
};

}  // namespace ZELM::QTX
