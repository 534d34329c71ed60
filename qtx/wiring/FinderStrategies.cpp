// Which strategy serves which identifier of CFinderBase.

#include "qtx/foundation/internal/Strategy.h"
#include "qtx/isotopepatterns/KIRN2Imp.h"
#include "qtx/kirn/internal/KirnFinderImp.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/SumPeakFinderImp.h"
#include "qtx/peakfinding/internal/CorrEnhPeakFinderImp.h"
#include "qtx/peakfinding/internal/FinderBaseImp.h"
#include "qtx/peakfinding/internal/enhanced/EnhSumPeakFinderImp.h"
#include "qtx/peakfinding/internal/murvek/MurvekFinderImp.h"
#include "qtx/peakfinding/internal/standard/StandardFinderImp.h"
#include "qtx/peakfinding/internal/sum/SumPeakFinderImpIonNoise.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Each row ties one identifier to the class that serves it. An identifier without a row here
// yields no strategy, so a new finder needs its class included above and a row in this table. The
// table is built at compile time, so it is complete before any static object asks for a finder.
constexpr StrategyRow<CFinderBaseImp> kStrategies[] = {
    MakeRow<CFinderBaseImp, CSumPeakFinderImp>(CFinderBase::SUM_PEAK_FINDER),
    MakeRow<CFinderBaseImp, CSumPeakFinderImpIonNoise>(CFinderBase::SUM_PEAK_FINDER_ION_NOISE),
    MakeRow<CFinderBaseImp, CKirnFinderImp>(CFinderBase::KIRN_FINDER),
    MakeRow<CFinderBaseImp, CKIRN2Imp>(CFinderBase::KIRN2_FINDER),
    MakeRow<CFinderBaseImp, CStandardFinderImp>(CFinderBase::STANDARD_FINDER),
    MakeRow<CFinderBaseImp, CEnhSumPeakFinderImp>(CFinderBase::ENH_SUM_PEAK_FINDER),
    MakeRow<CFinderBaseImp, CMurvekFinderImp>(CFinderBase::MURVEK_FINDER),
    MakeRow<CFinderBaseImp, CCorrEnhPeakFinderImp>(CFinderBase::CORR_ENH_PEAK_FINDER),
};

}  // namespace

// Creates a new strategy and hands its ownership to the caller. An identifier that is in no row
// gives an empty pointer, as there is no fallback like that of CFilterBase::NewStrategy; the
// caller has to test for it.
std::unique_ptr<CFinderBaseImp> CFinderBase::NewStrategy(STRATEGY_ID id) {
  return MakeStrategy<CFinderBaseImp>(kStrategies, id);
}

}  // namespace ZELM::QTX
