#pragma once

#include <optional>

#include "qtx/filters/internal/FilterBaseImp.h"
#include "qtx/spectraseq/PeaklistCondensation.h"
#include "qtx/spectraseq/internal/RecurringPeaks.h"

namespace ZELM::QTX {

// Condenses peak lists. The widths within which peaks are counted as one are fixed by the first
// list.
class CPeaklistCondensationImp
    : public internal::FilterStrategy<
          CPeaklistCondensationParameter,
          internal::FilterFamily<CPeaklistCondensationResult,
                                 CQTXError::PEAKLISTCONDENSATION_WRONG_PARAMETERCLASS>> {
 public:
  using CFilterBaseImp::Filter;
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
  void GetResult(CResult& result, int& error) const override;

 private:
  void FilterSpectrum(std::vector<double>* x, std::vector<double>* y, CParameter& spectrumData,
                      int& error) override;

  std::optional<internal::PeakCensus> m_census;
  unsigned int m_lists = 0;
};

}  // namespace ZELM::QTX
