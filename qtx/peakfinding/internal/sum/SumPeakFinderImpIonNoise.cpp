/*
 * Supplies the summation search with a noise that may differ from point to point, and decides
 * where that noise comes from. Each search works on its own ResultNoise, which either borrows the
 * caller's result or builds one in Estimate and owns it. Least, Mean and At read through one
 * pointer to whichever was chosen, so without a caller's noise Estimate must have succeeded before
 * they are called. The Detect overloads differ in whether the result can go back to the caller.
 */
#include "qtx/peakfinding/internal/sum/SumPeakFinderImpIonNoise.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "qtx/noise/IonNoiseEstimator.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The statistics of ions see little of a noise that was cut off.
void RaiseToNoiseOverFloor(const std::vector<double>& intensities, CNoiseResultByVector& noise) {
  // The levels are copied, raised and set again together with their statistics. With a least of 2,
  // levels of 1, 3 and 5 become 2, 3 and 5, with 2 as the lowest. There must be at least one
  // level, as the minimum of an empty range is undefined.
  const double least = MeanNoiseOverFloor(intensities);
  std::vector<double> levels = noise.Get_NoiseVector();
  for (double& level : levels) level = std::max(level, least);
  const double average = Mean(levels), lowest = std::ranges::min(levels);
  // Average and lowest are worked out beforehand because this call moves the levels away.
  noise.Set_NoiseResults(std::move(levels), average, lowest);
}

class ResultNoise : public PeakNoise {
 public:
  // The caller's noise may be null.
  ResultNoise(const CSumPeakFinderParameter& settings, const INoiseEstimationResult* callers)
      : m_settings(settings), m_used(callers) {}

  // A caller's noise is accepted without a calibrator. Making a noise, even from one in the
  // settings, needs one.
  int Estimate(const std::vector<double>& intensities, const CCalibrator* calibrator,
               SpectrumBackground& background) override {
    const bool isSet = m_settings.Has_NoiseFunctionObject();
    // Set before the early return, since At asks for it with a caller's noise too.
    m_isCalibrated = calibrator != nullptr;
    if (m_used != nullptr && !isSet) return CQTXError::QTX_OK;
    if (!m_isCalibrated) return CQTXError::SUMPEAKFINDER_NOCALIB;

    const INoiseParameter& estimation = m_settings.Get_NoiseEstimationParameters();
    if (isSet ||
        estimation.Get_NoiseEstimationAlgorithmID() == estimation.NOISE_ESTIMATION_DEFAULT) {
      // The function is moved out of the background, so its content there must not be relied on
      // afterwards. If there is none, a default CFunction takes its place.
      TakeFunction(std::move(background.noiseFunction).value_or(CFunction()), *calibrator,
                   static_cast<int>(intensities.size()) - 1);
    } else if (const auto* ions = dynamic_cast<const CIonNoiseParameter*>(&estimation)) {
      auto noise = std::make_unique<CNoiseResultByVector>();
      CIonNoiseEstimator().CalculateNoise(intensities, *calibrator, *ions, *noise);
      // An estimation that fails has no average.
      if (std::isfinite(noise->Get_AverageNoise())) {
        RaiseToNoiseOverFloor(intensities, *noise);
        m_own = std::move(noise);
      }
    }
    // If the ion estimation failed, or the parameters are of neither kind, m_own is still null
    // here and the search ends with SUMPEAKFINDER_NOISE.
    m_used = m_own.get();
    return m_used != nullptr ? CQTXError::QTX_OK : CQTXError::SUMPEAKFINDER_NOISE;
  }

  double Least() const override { return m_used->Get_MinimalNoise(); }
  double Mean() const override { return m_used->Get_AverageNoise(); }
  // An answer of 0 stands for an unknown noise: for an index past the end of the levels, or for a
  // noise that goes by mass when no calibrator can supply that mass.
  std::optional<double> At(int index, double mass) const override {
    if (const auto* levels = AsExactly<CNoiseResultByVector>(*m_used)) {
      return index < std::ssize(levels->Get_NoiseVector()) ? levels->Get_NoiseByIndex(index) : 0.0;
    }
    return m_isCalibrated ? m_used->Get_NoiseByMz(mass) : 0.0;
  }

  // Gives null if the caller's noise was used or none could be made. m_used still points to the
  // released result, so this object must not be read once the new owner has deleted it.
  INoiseEstimationResult* ReleaseOwn() { return m_own.release(); }

 private:
  void TakeFunction(const CFunction& function, const CCalibrator& calibrator, int lastIndex) {
    SampledNoise samples(function, calibrator, lastIndex);
    if (m_settings.Has_NoiseFunctionObject()) {
      // For a constant noise Get_Noise replaces the sampled mean, and the least starts at the
      // smallest positive normal double, leaving CheckedLeastNoise to settle it. A constant of 5
      // ends with a least of 2.5.
      if (m_settings.Get_Noise(samples.mean)) samples.least = std::numeric_limits<double>::min();
      samples.least = CheckedLeastNoise(m_settings, samples.least, samples.mean);
    }
    auto noise = std::make_unique<CNoiseResultByCFunction>();
    noise->Set_NoiseResults(function, samples.mean, samples.least);
    m_own = std::move(noise);
  }

  const CSumPeakFinderParameter& m_settings;
  // Points either to the caller's result, which is not owned, or to the one in m_own.
  const INoiseEstimationResult* m_used;
  std::unique_ptr<INoiseEstimationResult> m_own;
  bool m_isCalibrated = false;
};

}  // namespace

// Without a caller's noise, Estimate has to make one.
std::unique_ptr<PeakNoise> CSumPeakFinderImpIonNoise::MakeNoise() const {
  return std::make_unique<ResultNoise>(GetParameters(), nullptr);
}

void CSumPeakFinderImpIonNoise::Detect(std::vector<double>* /*x*/, std::vector<double>* y,
                                       int& error, const INoiseEstimationResult& noiseResult) {
  ResultNoise noise(GetParameters(), &noiseResult);
  Detect(y, noise, error);
}

void CSumPeakFinderImpIonNoise::Detect(std::vector<double>* /*x*/, std::vector<double>* y,
                                       int& error, INoiseEstimationResult*& noiseResult) {
  ResultNoise noise(GetParameters(), noiseResult);
  Detect(y, noise, error);
  // A caller's own pointer is left alone even if the settings overruled its noise. After a failed
  // estimation ReleaseOwn gives null, so the pointer stays null.
  if (noiseResult == nullptr) noiseResult = noise.ReleaseOwn();
}

}  // namespace ZELM::QTX
