#pragma once

#include "qtx/peakfinding/CorrEnhPeakFinderParameter.h"
#include "qtx/peakfinding/internal/RecordListFinder.h"

namespace ZELM::QTX {

// The correlation-enhanced finder; its settings explain it. Unless there is a position x for every
// intensity, the masses come from the calibrator.
class CCorrEnhPeakFinderImp final : public internal::RecordListFinder<CCorrEnhPeakFinderParameter> {
 public:
  CCorrEnhPeakFinderImp();
  CCorrEnhPeakFinderImp* Clone() const override { return new CCorrEnhPeakFinderImp(*this); }

 private:
  int FindPeaks(const std::vector<double>* x, std::vector<double>& y, Purpose purpose,
                CPeakFinderResult& peaks) override;
  // Returns the noise of the sharpened signal.
  CFunction Sharpen(std::vector<double>& masses, std::vector<double>& y) const;
  int Smooth(std::vector<double>& masses, std::vector<double>& y, int width) const;
  int Search(std::vector<double>& y, const CFunction& noise, CPeakFinderResult& peaks) const;
};

}  // namespace ZELM::QTX
