/*
 * Denoises signals by shrinking the details of their wavelet transform, and offers the transforms
 * themselves with padding put before them. A denoising call pads the vectors in place, decomposes
 * them, lets Shrinkage lower the details level by level, and composes the result back into x.
 * Nested coefficients and the flat layout both reach Shrinkage as one span per level, so the same
 * code serves both and writes straight into their storage. A failing step ends the chain, so x
 * gets its new values only in the last one.
 */
#include "qtx/filters/wavelets/WaveletTransform.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using enum CWaveLibError::ERRORCODES;
using Code = CWaveLibError::ERRORCODES;
using Transform = CWaveletTransform;
using Signal = std::vector<double>;

// The details of each level, the finest first.
using Levels = std::vector<std::span<double>>;
using NoiseLevels = std::vector<std::span<const double>>;

// Level j of n values starts at n >> j and is as long: with n = 8 and two levels, these are the
// values 4 to 7, then 2 to 3. The approximation in 0 to 1 is left out. The spans point into w,
// which must not be resized while they are in use.
template <class Spans>
Spans LevelsWithin(Signal& w, int levels) {
  Spans spans;
  for (int j = 1; j <= levels; ++j) spans.emplace_back(w.data() + (w.size() >> j), w.size() >> j);
  return spans;
}

// For each detail the mean of the values under it.
void BlockMeans(const Signal& values, int levels, CWavelet::Coefficients& means) {
  // Sized before the loop, since finer points to an element of this vector from the second round
  // on. From {1, 3, 5, 7} come {2, 6}, then {4}.
  means.m_vvdDetail.resize(levels);
  const Signal* finer = &values;
  for (Signal& level : means.m_vvdDetail) {
    level.resize(finer->size() / 2);
    for (std::size_t i = 0; i < level.size(); ++i)
      level[i] = ((*finer)[2 * i] + (*finer)[2 * i + 1]) * 0.5;
    finer = &level;
  }
}

double ThresholdOfLevel(std::span<const double> details, Transform::THRESHOLDING_CALC calc) {
  constexpr double kTimesMAD = 6.7;
  if (calc == Transform::THRESHOLD_NONE) return 0.0;
  Signal sizes(details.size()), scratch;
  const auto distancesFrom = [&](double centre) -> const Signal& {
    std::ranges::transform(details, sizes.begin(), [=](double d) { return std::abs(d - centre); });
    return sizes;
  };
  // From here on sizes holds magnitudes. THRESHOLD_MAD takes their median first, then overwrites
  // them with the distances of the signed details from it: 1, -2 and 3 have the median 2 and the
  // distances 1, 4 and 1.
  distancesFrom(0.0);
  if (calc == Transform::THRESHOLD_MAD) {
    return kTimesMAD * Quantile(distancesFrom(Quantile(sizes, 0.5, scratch)), 0.5, scratch);
  }
  if (calc != Transform::THRESHOLD_MEAN_STDDEV) {
    // Relies on consecutive enumerators: THRESHOLD_QUANTILE_60 is 4, which gives 40 + 10 * 2 = 60.
    const int percent = 40 + 10 * (calc - Transform::THRESHOLD_QUANTILE_40);
    return Quantile(sizes, percent * 0.01, scratch);
  }
  // The divisor below is the size less 1, which would be 0 for one detail.
  if (sizes.size() < 2) return -1.0;
  const double mean = Mean(sizes);
  double squares = 0.0;
  for (const double size : sizes) squares += (size - mean) * (size - mean);
  return mean + std::sqrt(squares / static_cast<double>(sizes.size() - 1));
}

struct Shrinkage {
  // The order decides which code a caller gets when several settings are wrong. An enum over int
  // can hold values without a name, and the quantile arithmetic relies on the range test of calc.
  Code Check() const {
    constexpr int kLogLevel = 7;
    if (local < Transform::LOCAL_NOISE_NONE || local > Transform::LOCAL_NOISE_BLOCK_MEAN) {
      CWaveLibError::Log(kLogLevel, "Invalid Local Noise Estimation Method");
      return WAVELIB_DENOISING_LOCALNOISEEST;
    }
    if (mode != Transform::SOFT_THRESHOLDING && mode != Transform::HARD_THRESHOLDING) {
      CWaveLibError::Log(kLogLevel, "Invalid threshold method %d", mode);
      return WAVELIB_DENOISING_TRESHOLDMODE;
    }
    if (calc < Transform::THRESHOLD_NONE || calc > Transform::THRESHOLD_MAD) {
      CWaveLibError::Log(kLogLevel, "Invalid threshold routine %d", calc);
      return WAVELIB_DENOISING_TRESHOLDCALC;
    }
    return WAVELIB_OK;
  }

  double Shrunk(double detail, double threshold) const {
    // A detail equal to the threshold passes: the hard mode keeps it, the soft one brings it to 0.
    // With a threshold of 2 the soft mode turns -5 into -3.
    if (std::abs(detail) < threshold) return 0.0;
    if (mode == Transform::HARD_THRESHOLDING) return detail;
    return detail <= -threshold ? detail + threshold : detail - threshold;
  }

  void ApplyToLevel(std::span<double> details, std::span<const double> noise) const {
    constexpr double kLocalShare = 0.2;
    // Rounded up, so that a short level keeps a value to measure: 5 points padded to 8 give a
    // share of 0.625, hence 3 of the 4 finest details and the single one of the third level.
    const auto ofSignal = [this](auto values) {
      return values.first(
          static_cast<std::size_t>(std::ceil(shareOfSignal * static_cast<double>(values.size()))));
    };
    const std::span<const double> noiseOfSignal = ofSignal(noise);
    // The mean noise replaces both the rule and the factor. Only the front part sets the
    // threshold, but the loop below applies it to the whole level.
    const double threshold =
        local == Transform::LOCAL_NOISE_BLOCK_MEAN
            ? std::accumulate(noiseOfSignal.begin(), noiseOfSignal.end(), 0.0) /
                  (std::ssize(noiseOfSignal) + extraValues)
            : ThresholdOfLevel(ofSignal(details), calc) * factor;
    double middle = 0.0, reach = 0.0;
    // Noise from 1 to 3 gives middle 2 and reach 1, so a 3 raises the threshold by 0.2 of itself
    // and a 1 lowers it as much. Constant noise leaves reach at 0, which the loop must not divide
    // by.
    if (local != Transform::LOCAL_NOISE_BLOCK_MEAN && !noise.empty()) {
      const auto [lowest, highest] = std::ranges::minmax(noiseOfSignal);
      middle = (lowest + highest) * 0.5;
      reach = highest - middle;
    }
    for (std::size_t i = 0; i < details.size(); ++i) {
      const double share = reach > 0.0 ? (noise[i] - middle) * kLocalShare / reach : 0.0;
      details[i] = Shrunk(details[i], share * threshold + threshold);
    }
  }

  Code Apply(const Levels& signal, NoiseLevels noise) const {
    if (const Code status = Check(); status != WAVELIB_OK) return status;
    const auto size = [](const auto& level) { return level.size(); };
    // Cleared and then resized, the noise has an empty span per level, which ApplyToLevel takes as
    // no noise. Noise that is used but has too few levels gets empty spans too; these fail the
    // comparison with levels that hold details, before a detail is changed.
    if (local == Transform::LOCAL_NOISE_NONE) noise.clear();
    noise.resize(signal.size());
    if (local != Transform::LOCAL_NOISE_NONE &&
        !std::ranges::equal(signal, noise, {}, size, size)) {
      return WAVELIB_VECTORSIZES_MISMATCH;
    }
    for (std::size_t j = 0; j < signal.size(); ++j) ApplyToLevel(signal[j], noise[j]);
    return WAVELIB_OK;
  }
  Code Apply(CWavelet::Coefficients& signal, const CWavelet::Coefficients& noise) const {
    return Apply(Levels(signal.m_vvdDetail.begin(), signal.m_vvdDetail.end()),
                 NoiseLevels(noise.m_vvdDetail.begin(), noise.m_vvdDetail.end()));
  }

  Transform::THRESHOLDING_MODE mode;
  Transform::THRESHOLDING_CALC calc;
  Transform::LOCAL_NOISE_ESTIMATION local;
  double factor;
  int extraValues;             // in the divisor of the mean noise
  double shareOfSignal = 1.0;  // at the front of every level; the rest comes from its extension
};

}  // namespace

Code Transform::Decompose(Signal& x, Coefficients& c, int levels,
                          DATA_EXTENSION_MODE extension) const {
  const Code status = ExtendData(x, extension);
  return status == WAVELIB_OK ? DWTAnalysis(x, levels, c) : status;
}

Code Transform::Compose(const Coefficients& c, Signal& out) const { return DWTSynthesis(c, out); }

Code Transform::WavelibDecompose(Signal& x, Signal& w, int levels,
                                 DATA_EXTENSION_MODE extension) const {
  Signal work;
  const Code status = ExtendData(x, extension);
  return status == WAVELIB_OK ? WaveletTransform(x, w, work, true, levels) : status;
}

Code Transform::WavelibRecompose(const Signal& w, Signal& out, int levels) const {
  Signal work;
  return WaveletTransform(w, out, work, false, levels);
}

Code Transform::DenoiseLevels(Signal& x, Signal& noise, int levels, THRESHOLDING_MODE mode,
                              THRESHOLDING_CALC calc, LOCAL_NOISE_ESTIMATION local,
                              DATA_EXTENSION_MODE extension, double factor, int extraValues) const {
  const bool usesNoise = local != LOCAL_NOISE_NONE;
  // Compared before the padding, which could bring 3 and 4 values to the same length.
  if (usesNoise && x.size() != noise.size()) return WAVELIB_EXTNOISE_ARRAYSIZE;
  // Taken before Decompose lengthens x; the share below is this size over the padded one, such as
  // 4097 / 8192.
  const auto size = static_cast<double>(x.size());
  Coefficients ofSignal, ofNoise;
  Code status = usesNoise ? ExtendData(noise, extension) : WAVELIB_OK;
  if (status == WAVELIB_OK) status = Decompose(x, ofSignal, levels, extension);
  if (status != WAVELIB_OK) return status;
  if (local == LOCAL_NOISE_TRANSFORMED) {
    status = DWTAnalysis(noise, levels, ofNoise);
  } else if (usesNoise) {
    // An invalid local comes this way as well and is refused later by Shrinkage::Check.
    BlockMeans(noise, levels, ofNoise);
  }
  if (status == WAVELIB_OK) {
    const double shareOfSignal = size / static_cast<double>(x.size());
    status =
        Shrinkage{mode, calc, local, factor, extraValues, shareOfSignal}.Apply(ofSignal, ofNoise);
  }
  return status == WAVELIB_OK ? DWTSynthesis(ofSignal, x) : status;
}

Code Transform::Denoise(Signal& x, Signal& noise, int levels, THRESHOLDING_MODE mode,
                        THRESHOLDING_CALC calc, LOCAL_NOISE_ESTIMATION local,
                        DATA_EXTENSION_MODE extension, double factor) const {
  return DenoiseLevels(x, noise, levels, mode, calc, local, extension, factor, 0);
}

Code Transform::WavelibDenoise(Signal& x, Signal& noise, int levels, THRESHOLDING_MODE mode,
                               THRESHOLDING_CALC calc, LOCAL_NOISE_ESTIMATION local,
                               DATA_EXTENSION_MODE extension, double factor) const {
  return DenoiseLevels(x, noise, levels, mode, calc, local, extension, factor, 1);
}

Code Transform::DenoiseCore(Coefficients& signal, const Coefficients& noise, THRESHOLDING_MODE mode,
                            THRESHOLDING_CALC calc, LOCAL_NOISE_ESTIMATION local,
                            double factor) const {
  return Shrinkage{mode, calc, local, factor, 0}.Apply(signal, noise);
}

Code Transform::WavelibDenoiseCore(Signal& w, Signal& noise, int levels, THRESHOLDING_MODE mode,
                                   THRESHOLDING_CALC calc, LOCAL_NOISE_ESTIMATION local,
                                   double factor) const {
  // Keeps the halving in LevelsWithin exact. Noise levels of another size are left for Apply to
  // refuse.
  if (!Divides(w.size(), levels)) return WAVELIB_LEVEL_TOOLARGE;
  return Shrinkage{mode, calc, local, factor, 1}.Apply(LevelsWithin<Levels>(w, levels),
                                                       LevelsWithin<NoiseLevels>(noise, levels));
}

}  // namespace ZELM::QTX
