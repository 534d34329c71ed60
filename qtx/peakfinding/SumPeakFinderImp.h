#pragma once

#include "qtx/peakfinding/internal/sum/SumPeakFinder.h"

namespace ZELM::QTX {

// The summation finder with the noise of its settings, else with the one that comes with the
// baseline. Without either, every maximum is a peak.
class CSumPeakFinderImp : public internal::SumPeakFinder {
 public:
  CSumPeakFinderImp() = default;
  explicit CSumPeakFinderImp(const CSumPeakFinderParameter& parameter)
      : internal::SumPeakFinder(parameter) {}
  CSumPeakFinderImp* Clone() const override { return new CSumPeakFinderImp(*this); }

  using SumPeakFinder::Detect;
  // Also hands out the noise as a function of the mass, once the spectrum has been searched.
  // Without such a noise the function becomes empty; a search for many widths leaves it as it is.
  void Detect(std::vector<double>* x, std::vector<double>* y, int& error, CFunction& noiseFunction);

 protected:
  std::unique_ptr<internal::PeakNoise> MakeNoise() const override;
};

}  // namespace ZELM::QTX
