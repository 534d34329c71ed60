#pragma once

#include "qtx/noise/NoiseResult.h"
#include "qtx/peakfinding/internal/sum/SumPeakFinder.h"

namespace ZELM::QTX {

// The summation finder with a noise that may differ from point to point. A noise in the settings
// comes first, then that of the caller, then the one that the settings of the noise estimation ask
// for: from ion statistics, or from the baseline. All but the caller's need a calibrator. Where the
// noise is 0 or unknown, the intensity of a peak stands for its signal-to-noise ratio. When the
// statistics of the ions give no noise at all, the answer is SUMPEAKFINDER_NOISE.
class CSumPeakFinderImpIonNoise : public internal::SumPeakFinder {
 public:
  CSumPeakFinderImpIonNoise() = default;
  explicit CSumPeakFinderImpIonNoise(const CSumPeakFinderParameter& parameter)
      : internal::SumPeakFinder(parameter) {}
  CSumPeakFinderImpIonNoise* Clone() const override { return new CSumPeakFinderImpIonNoise(*this); }

  using SumPeakFinder::Detect;
  // With a noise of the caller's, which is only read.
  void Detect(std::vector<double>* x, std::vector<double>* y, int& error,
              const INoiseEstimationResult& noiseResult);
  // The same, but a null pointer receives the noise that was used, which the caller then owns.
  void Detect(std::vector<double>* x, std::vector<double>* y, int& error,
              INoiseEstimationResult*& noiseResult);

 protected:
  std::unique_ptr<internal::PeakNoise> MakeNoise() const override;
};

}  // namespace ZELM::QTX
