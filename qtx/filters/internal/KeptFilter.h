#pragma once

#include <memory>
#include <utility>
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

  // Takes the functions back for the next spectrum. With a node for every point, fresh memory for
  // them costs more than the filter itself.
  void TakeBack(CFunction baseLine, CFunction noise) {
    m_spareBaseLine = std::move(baseLine);
    m_spareNoise = std::move(noise);
  }

 private:
  std::unique_ptr<CFilterBase> m_filter;
  CFunction m_spareBaseLine, m_spareNoise;
};

}  // namespace ZELM::QTX::internal
