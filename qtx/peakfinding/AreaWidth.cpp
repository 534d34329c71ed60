/*
 * Prepares a list of peaks for the strategy that finds their limits, areas and widths, and
 * restores the list's order afterwards. Every refusal comes before the strategy runs, so a failed
 * call leaves no peak half completed. The strategy works on the records in ascending order of mass
 * and is kept for later calls.
 */
#include "qtx/peakfinding/AreaWidth.h"

#include <algorithm>

#include "qtx/foundation/internal/Strategy.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/internal/AreaWidthImp.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr StrategyRow<CAreaWidthImp> kStrategies[] = {
    MakeRow<CAreaWidthImp, CAreaWidthV1Imp>(CAreaWidth::STEADY_FLANKS),
    MakeRow<CAreaWidthImp, CAreaWidthV2Imp>(CAreaWidth::SHOULDERED_FLANKS),
    MakeRow<CAreaWidthImp, CAreaWidthV2_StartEnd_Level5_Imp>(CAreaWidth::LEVEL5_LIMITS),
};

bool AreWithin(const std::vector<tagPeakFinderResult>& peaks, std::size_t size) {
  return std::ranges::all_of(peaks, [size](const tagPeakFinderResult& peak) {
    return peak.m_nPeakIndex >= 0 && static_cast<std::size_t>(peak.m_nPeakIndex) < size;
  });
}

}  // namespace

CAreaWidth::CAreaWidth(ENUM_STRATEGY strategy) : m_strategyID(strategy) {}
// The copy starts without a strategy object and makes its own, so working memory is never shared.
CAreaWidth::CAreaWidth(const CAreaWidth& other) : m_strategyID(other.m_strategyID) {}
CAreaWidth::~CAreaWidth() = default;

CAreaWidth& CAreaWidth::operator=(const CAreaWidth& other) {
  // FindAreaAndWidth() makes a strategy only if there is none, so one belonging to the former
  // number would stay in use. With equal numbers it can be kept, also on self-assignment.
  if (m_strategyID != other.m_strategyID) m_strategy.reset();
  m_strategyID = other.m_strategyID;
  return *this;
}

void CAreaWidth::FindAreaAndWidth(const CCalibrator& calibrator,
                                  const std::vector<double>* intensities, CPeakFinderResult* peaks,
                                  int& error, const std::vector<unsigned int>& segmentBounds,
                                  const std::vector<unsigned int>& segmentWidths, bool computeAreas,
                                  bool computeWidths, CArea::ENUM_LEVELBASELINE levelRule,
                                  CArea::ENUM_STRATEGY areaStrategy) {
  error = CQTXError::QTX_OK;
  if (!computeAreas && !computeWidths) return;
  if (peaks == nullptr || peaks->GetResultRef().empty()) return;
  std::vector<tagPeakFinderResult>& records = peaks->GetResultRef();
  if (intensities == nullptr || !AreWithin(records, intensities->size())) {
    error = CQTXError::AREAWIDTH_INIT;
    return;
  }

  constexpr auto kAscending = CPeakOrder::SORT_MASS_ASC;
  const auto order = peaks->GetSortCriteria();
  const bool wasSorted = peaks->IsSorted();
  // The flag and the criterion alone are not relied on: if the second mass is below the first, the
  // list is sorted again.
  const bool isAscending = wasSorted && order == kAscending &&
                           !(records.size() > 1 && records[1].m_dMass < records[0].m_dMass);
  if (!isAscending && !peaks->Sort(kAscending)) {
    // A refused sort must not leave the list labelled with the order that was tried.
    peaks->SetSortCriteria(order);
    error = CQTXError::AREAWIDTH_INIT;
    return;
  }

  if (!m_strategy) m_strategy = MakeStrategy<CAreaWidthImp>(kStrategies, m_strategyID);
  // Numbers without a row in kStrategies end up with the implementation of STEADY_FLANKS.
  if (!m_strategy) m_strategy = std::make_unique<CAreaWidthV1Imp>();
  const SummationWidths summation{segmentBounds, segmentWidths};
  const CAreaWidthImp::AreaRule areaRule{CArea(areaStrategy), levelRule};
  m_strategy->Complete({calibrator, *intensities, summation}, records,
                       computeAreas ? &areaRule : nullptr, computeWidths);
  if (wasSorted) peaks->Sort(order);
}

}  // namespace ZELM::QTX
