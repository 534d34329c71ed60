#pragma once

#include <vector>

#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/kirn/internal/KirnImpParameter.h"
#include "qtx/kirn/internal/KirnSettings.h"

namespace ZELM::QTX {

// Step 1: the baseline and the noise of every data point. The baseline is subtracted from the
// finder's intensities, and all later steps rely on that: their models have no offset.
class CKirnP_AbInitioBaseline : public CKirnImpParameter {
 public:
  CKirnP_AbInitioBaseline() : CKirnImpParameter(1) {}
  E_PARAMETER_CLASSES GetClassID() const override { return KIRN_BASELINE_STEP; }

  // For the data points from 0 to `to`.
  void InitFromParameter(const internal::KirnSettings& settings, int to);
  // The code is that of the filter, or KIRN_ABINITIOBASELINE_ARRAYSIZE for a range beyond the data.
  int Do_AbInitioBaseline(CKirnFinderImp* finder) override;
  // The same for other data points, to which it limits the calibrator.
  int Do_AbInitioBaselineRange(CKirnFinderImp* finder, int from, int to);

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
  int m_from = 0;
  int m_to = 0;
  int m_numSegments = 0;  // of the median baseline
};

}  // namespace ZELM::QTX
