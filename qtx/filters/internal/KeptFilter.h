#pragma once

#include <memory>
#include <vector>

#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"

namespace ZELM::QTX::internal {

// A baseline filter that its owner keeps from spectrum to spectrum for the sake of its memory. It
// remembers nothing else, so that a copy may start without a filter.
class KeptFilter {
 public:
  KeptFilter() = default;
  KeptFilter(const KeptFilter&) {}
  KeptFilter& operator=(const KeptFilter&) { return *this; }

  // Takes the baseline of a mode off the intensities. Gives the filter's own result, out of which
  // the caller may take the functions until the next call; null with the error of the filter.
  CBaseLineResult* SubtractBaseLine(CFilterBase::E_FilterMode mode, const CParameter& settings,
                                    std::vector<double>& intensities, int& error);

 private:
  std::unique_ptr<CFilterBase> m_filter;
};

}  // namespace ZELM::QTX::internal
