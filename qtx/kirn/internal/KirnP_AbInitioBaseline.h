#pragma once

#include <vector>

#include "qtx/filters/FilterBase.h"
#include "qtx/kirn/internal/KirnImpParameter.h"

namespace ZELM::QTX {

// Step 1: the baseline and the noise of every data point. The baseline is subtracted from the
// finder's intensities, and all later steps rely on that: their models have no offset.
class CKirnP_AbInitioBaseline : public CKirnImpParameter {
 public:
  CKirnP_AbInitioBaseline() : CKirnImpParameter(1) {}
  E_PARAMETER_CLASSES GetClassID() const override { return KIRN_BASELINE_STEP; }

  // The code is that of the filter.
  int Do_AbInitioBaseline(CKirnFinderImp* finder) override;

  const std::vector<double>& Baseline() const { return m_abInitioBaseline; }
  const std::vector<double>& AverageDeviations() const { return m_averageDeviations; }

 private:
  int ByMean(CKirnFinderImp& finder);
  int ByTopHat(CKirnFinderImp& finder);
  int ByMedian(CKirnFinderImp& finder);
  int OfIonTrap(CKirnFinderImp& finder);
  int Evaluate(CKirnFinderImp& finder, CFilterBase::E_FilterMode mode, const CParameter& parameter);

  std::vector<double> m_abInitioBaseline;
  std::vector<double> m_averageDeviations;
};

}  // namespace ZELM::QTX
