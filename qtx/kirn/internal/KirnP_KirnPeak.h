#pragma once

#include <string>

#include "qtx/kirn/internal/KirnImpParameter.h"
#include "qtx/kirn/internal/search/KirnFFTMethods.h"
#include "qtx/kirn/internal/search/TheoreticalPatterns.h"

namespace ZELM::QTX {

// Step 3: finds the monoisotopic peak of the candidate, and leaves the patterns of the charges that
// are still in question there. Its workers lie in search/.
class CKirnP_KirnPeak : public CKirnImpParameter {
 public:
  CKirnP_KirnPeak() : CKirnImpParameter(3) {}
  E_PARAMETER_CLASSES GetClassID() const override { return KIRN_PEAK_STEP; }

  // Comes first. STOECHIOMETRY_PARSE for a formula that cannot be read or a block without mass.
  int SetBuildingBlock(const boost::shared_ptr<CPerioTab>& table, const std::string& blockFormula,
                       const std::string& additionalFormula, double isoDistLevel) {
    return m_theory.SetBuildingBlock(table, blockFormula, additionalFormula, isoDistLevel);
  }

  // KIRN_KIRNPEAK_MASSTOSMALL up to m/z 10, KIRN_KIRNPEAK_NUMMASS without a theoretical pattern,
  // and KIRN_KIRNPEAK_NOTSIGNPATTERN when no new pattern is found.
  int Do_KirnPeak(CKirnFinderImp* finder) override;

 private:
  internal::TheoreticalPatterns m_theory;
  CKirnFFTMethods m_PatternCorrelation;
};

}  // namespace ZELM::QTX
