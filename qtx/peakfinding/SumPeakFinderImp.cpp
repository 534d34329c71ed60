/*
 * Feeds the summation search with the noise that accompanies the baseline. Estimate takes this
 * noise over from the background, and the other methods answer from what it stored. MakeNoise
 * hands such an object to the search, whereas the Detect below keeps its own, so that it can still
 * ask for the noise function afterwards.
 */
#include "qtx/peakfinding/SumPeakFinderImp.h"

#include <optional>

namespace ZELM::QTX {

using namespace internal;

namespace {

// The noise that was found with the baseline, or given by the settings: a function of the mass, and
// one level where this is unknown.
class BackgroundNoise : public PeakNoise {
 public:
  explicit BackgroundNoise(const CSumPeakFinderParameter& settings) : m_settings(settings) {}

  int Estimate(const std::vector<double>& intensities, const CCalibrator* calibrator,
               SpectrumBackground& background) override {
    m_isEstimated = true;
    // This points into the background and copies nothing, so the background has to outlive later
    // calls of At and Function.
    m_function = background.noiseFunction ? &*background.noiseFunction : nullptr;
    m_level = m_mean = background.noise.value_or(0.0);
    m_isCalibrated = calibrator != nullptr;
    // Sampling needs the calibrator to get from indices to masses. Without it the single level
    // serves as mean.
    if (m_function && m_isCalibrated) {
      const SampledNoise samples(*m_function, *calibrator,
                                 static_cast<int>(intensities.size()) - 1);
      m_least = samples.least;
      m_mean = samples.mean;
    }
    if (background.noise) m_least = CheckedLeastNoise(m_settings, m_least, m_level);
    return CQTXError::QTX_OK;
  }

  double Least() const override { return m_least; }
  double Mean() const override { return m_mean; }
  std::optional<double> At(int, double mass) const override {
    // A function value of 0 counts as unknown and gives way to the level: with level 3, At returns
    // 3 there. Only when there is no function either does a level of 0 mean no answer.
    const double noise = m_function && m_isCalibrated ? (*m_function)(mass, 1) : 0.0;
    if (noise != 0.0) return noise;
    if (!m_function && m_level == 0.0) return std::nullopt;
    return m_level;
  }

  bool IsEstimated() const { return m_isEstimated; }
  const CFunction* Function() const { return m_function; }

 private:
  const CSumPeakFinderParameter& m_settings;
  bool m_isEstimated = false;
  const CFunction* m_function = nullptr;
  bool m_isCalibrated = false;
  double m_level = 0.0;
  double m_least = 0.0;
  double m_mean = 0.0;
};

}  // namespace

std::unique_ptr<PeakNoise> CSumPeakFinderImp::MakeNoise() const {
  return std::make_unique<BackgroundNoise>(GetParameters());
}

void CSumPeakFinderImp::Detect(std::vector<double>* /*x*/, std::vector<double>* y, int& error,
                               CFunction& noiseFunction) {
  BackgroundNoise noise(GetParameters());
  Detect(y, noise, error);
  // A search for many widths replaces the caller's function only if there is a new one. A single
  // search also empties it, but not after an array error or when no noise was estimated.
  if (SearchesForManyWidths()) {
    if (noise.Function()) noiseFunction = *noise.Function();
  } else if (noise.IsEstimated() && error != CQTXError::SUMPEAKFINDER_ARRAY) {
    noiseFunction = noise.Function() ? *noise.Function() : CFunction();
  }
}

}  // namespace ZELM::QTX
