#pragma once

#include "qtx/peakfinding/AreaWidth.h"
#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"
#include "qtx/peakfinding/internal/RecordListFinder.h"
#include "qtx/peakfinding/internal/SpectrumBackground.h"

namespace ZELM::QTX {

// The enhanced summation finder; its settings explain it. Without a peak width or a calibrator it
// reports their lack, but keeps the peaks that it found, without areas and widths. A point
// detection looks 0.15 mass units far.
class CEnhSumPeakFinderImp final : public internal::RecordListFinder<CEnhSumPeakFinderParameter> {
 public:
  CEnhSumPeakFinderImp();
  CEnhSumPeakFinderImp* Clone() const override { return new CEnhSumPeakFinderImp(*this); }

 private:
  int FindPeaks(const std::vector<double>* x, std::vector<double>& y, Purpose purpose,
                CPeakFinderResult& peaks) override;
  double ToleranceAt(double) const override { return internal::kLeastPointTolerance; }
  int Deliver(const CPeakFinderResult& peaks, CResult& result) const override;

  int CalcNoiseAndBaseline(std::vector<double>& y, internal::SpectrumBackground& background);
  int CalcAreaAndWidth(const std::vector<double>& y, CPeakFinderResult& peaks);

  internal::KeptFilter m_filter;
  CAreaWidth m_areaWidth;
};

}  // namespace ZELM::QTX
