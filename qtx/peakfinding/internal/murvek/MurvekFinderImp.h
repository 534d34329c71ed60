#pragma once

#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/internal/BaseLineNoiseHandling.h"
#include "qtx/peakfinding/internal/RecordListFinder.h"

namespace ZELM::QTX {

// The Murvek-compatible finder; its settings explain it. A point detection knows all peaks, however
// their number is limited.
class CMurvekFinderImp final : public internal::RecordListFinder<CMurvekPeakFinderParameter> {
 public:
  CMurvekFinderImp();
  CMurvekFinderImp* Clone() const override { return new CMurvekFinderImp(*this); }

 private:
  int FindPeaks(const std::vector<double>* x, std::vector<double>& y, Purpose purpose,
                CPeakFinderResult& peaks) override;
  int CalcAreaAndWidth(const std::vector<double>& y, CPeakFinderResult& peaks);

  CBaseLineNoiseHandling m_noise;
  CAreaWidth m_areaWidth;
  std::vector<double> m_uncorrected;  // the intensities with their baseline
};

}  // namespace ZELM::QTX
