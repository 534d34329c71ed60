#pragma once

#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/internal/FinderBaseImp.h"
#include "qtx/peakfinding/internal/standard/PeakFinder.h"

namespace ZELM::QTX {

// The standard finder; its settings explain it. Positions come from x or, when that is missing or
// of another length than y, from the calibrator. A point detection searches the prepared spectrum
// about 1% around its mass, or 5% where overlapping peaks share a centroid, with the present limits
// and with the noise and the smoothing of its preparation.
class CStandardFinderImp final : public CFinderBaseImp {
 public:
  CStandardFinderImp* Clone() const override { return new CStandardFinderImp(*this); }

  void SetParameter(const CParameter& parameter, int& error) override;
  void PreparePointDetect(std::vector<double>* x, std::vector<double>* y, int& error) override;
  void Detect(std::vector<double>* x, std::vector<double>* y, int& error) override;
  bool PointDetect(double mass, CResult& result, int& error) override;
  void GetResult(CResult& result, int& error) override;
  void EnhanceResult(const std::vector<double>* x, const std::vector<double>* y,
                     int& error) override;

 private:
  int Prepare(const std::vector<double>* x, const std::vector<double>* y,
              CPeakFinder& finder) const;

  CStandardFinderParameter m_parameter;
  CPeakFinder m_ofLists, m_ofPoints;
  bool m_isPrepared = false;
  CPeakFinderResult m_peaks;
};

}  // namespace ZELM::QTX
