#pragma once

#include "qtx/filters/internal/baselines/ConvexHullBaseLineImp.h"
#include "qtx/filters/internal/smoothing/AutoCorrImp.h"
#include "qtx/peakfinding/CorrEnhPeakFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderImp.h"
#include "qtx/peakfinding/internal/RecordListFinder.h"

namespace ZELM::QTX {

// The correlation-enhanced finder; its settings explain it. Unless there is a position x for every
// intensity, the masses come from the calibrator.
class CCorrEnhPeakFinderImp final : public internal::RecordListFinder<CCorrEnhPeakFinderParameter> {
 public:
  CCorrEnhPeakFinderImp();
  CCorrEnhPeakFinderImp* Clone() const override { return new CCorrEnhPeakFinderImp(*this); }

 private:
  // Kept from spectrum to spectrum, because fresh memory costs as much as the work in it. Nothing
  // else is remembered, so that a copy may start anew.
  struct Stages {
    Stages() = default;
    Stages(const Stages&) {}
    Stages& operator=(const Stages&) { return *this; }

    std::vector<double> masses, unfiltered;
    CConvexHullBaseLineV2Imp hull;
    CAutoCorrImpRev2 correlation;
    CSumPeakFinderImp finder;
  };

  int FindPeaks(const std::vector<double>* x, std::vector<double>& y, Purpose purpose,
                CPeakFinderResult& peaks) override;
  // Returns the noise of the sharpened signal.
  CFunction Sharpen(std::vector<double>& y);
  int Search(std::vector<double>& y, const CFunction& noise, CPeakFinderResult& peaks);

  Stages m_stages;
};

}  // namespace ZELM::QTX
