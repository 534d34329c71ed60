/*
 * Computes wavelet transforms by convolving a periodic signal with a lowpass and a highpass
 * filter. Analyse() and Synthesise() do one level, and the decimated and undecimated variants
 * differ only in the step and stride they pass. The functions for several levels feed each
 * approximation into the next level, or rebuild from the coarsest level back. Outputs may share
 * storage with inputs, so results are built in local vectors before they are assigned.
 */
#include "qtx/filters/wavelets/Wavelet.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <new>
#include <numbers>

namespace ZELM::QTX {
namespace {

using enum CWaveLibError::ERRORCODES;
using Code = CWaveLibError::ERRORCODES;
using Signal = std::vector<double>;

constexpr int kDecimated = 2, kUndecimated = 1;  // steps
// Keeps the largest stride, 1 << 30, within int.
constexpr int kMostLevels = 31;
constexpr int kLogLevel = 7;

// Calls visit(index, tap) for the values of a periodic signal under a filter that stands on one.
template <class Visit>
void ForEachTap(const CWavelet::Filter& filter, std::int64_t position, std::int64_t stride,
                std::int64_t size, Visit visit) {
  const Signal& taps = filter.m_vdCoeff;
  // The first tap's place, chosen so that tap m_nOffset falls on the position. Indices have 64
  // bits because a stride of 2^30 times the number of taps exceeds int.
  std::int64_t index = position - filter.m_nOffset * stride;
  // If the first and last taps lie inside the signal, so do those between them, and the costly
  // modulo can be skipped. With 8 values, 4 taps, stride 1 and offset 0 this holds for positions 0
  // to 4; position 6 wraps to 6, 7, 0, 1.
  if (stride > 0 && index >= 0 && index + (std::ssize(taps) - 1) * stride < size) {
    for (std::int64_t k = 0; k < std::ssize(taps); ++k) visit(index + k * stride, taps[k]);
    return;
  }
  for (const double tap : taps) {
    // The remainder of a negative index is negative in C++, hence the second step: -1 becomes -1 +
    // 8 = 7 for 8 values. Filters longer than the signal wrap several times.
    visit((index % size + size) % size, tap);
    index += stride;
  }
}

// An undecimated level holds everything twice.
double ScaleOfStep(int step) { return step == kDecimated ? 1.0 : std::numbers::sqrt2 / 2.0; }

// On failure the value is left as it was.
Code Read(std::span<const double> values, int position, double& value) {
  if (position < 0 || position >= std::ssize(values)) return WAVELIB_TOOLARGE_POSITION_IN_LEVEL;
  value = values[position];
  return WAVELIB_OK;
}

}  // namespace

CWavelet::CWavelet() { SelectWaveletCoefficients(HAAR); }

CWavelet::CWavelet(FILTERTYPES type, Code& status) { status = SelectWaveletCoefficients(type); }

bool CWavelet::Divides(std::size_t size, int levels) {
  // Shifting down and up clears the low bits: 24 passes for 3 levels, but becomes 16 for 4. The
  // range is tested first because shifting by a negative count is undefined.
  return 0 <= levels && levels <= kMostLevels && (size >> levels << levels) == size;
}

Code CWavelet::ExtendData(Signal& x, DATA_EXTENSION_MODE mode) const try {
  if (mode != EXTEND_ZEROS && mode != EXTEND_LAST_VALUE)
    return WAVELIB_UNDEFINED_DATAEXTENSION_MODE;
  // An empty signal has no last value, so it becomes two zeros in either mode.
  const double filler = mode == EXTEND_LAST_VALUE && !x.empty() ? x.back() : 0.0;
  // 5 values become 8, while 8 stay 8.
  x.resize(std::bit_ceil(std::max<std::size_t>(x.size(), 2)), filler);
  return WAVELIB_OK;
} catch (const std::bad_alloc&) {
  return WAVELIB_ALLOC;
}

// The outputs may be the vector of the signal.
Code CWavelet::Analyse(std::span<const double> x, Sampling sampling, Signal& approx,
                       Signal& detail) const try {
  // A filter without taps marks a wavelet that could not be selected.
  if (m_FilterH.m_vdCoeff.empty()) return WAVELIB_UNDEFINED_WAVELET;
  const auto convolve = [&](const Filter& filter) {
    Signal out(x.size() / sampling.step);
    for (std::int64_t i = 0; i < std::ssize(out); ++i) {
      double sum = 0.0;
      ForEachTap(filter, i * sampling.step, sampling.stride, std::ssize(x),
                 [&](std::int64_t index, double tap) { sum += tap * x[index]; });
      // Haar's lowpass turns a constant 5 into 5 * sqrt(2) in a decimated level; in an undecimated
      // one the scale brings it back to 5.
      out[i] = sum * ScaleOfStep(sampling.step);
    }
    return out;
  };
  // Both convolutions must finish before approx is written, since x may view that very vector, as
  // it does in AnalyseLevels() from the second level on.
  Signal low = convolve(m_FilterH);
  detail = convolve(m_FilterG);
  approx = std::move(low);
  return WAVELIB_OK;
} catch (const std::bad_alloc&) {
  return WAVELIB_ALLOC;
}

Code CWavelet::Synthesise(std::span<const double> approx, std::span<const double> detail,
                          Sampling sampling, Signal& out) const try {
  if (m_FilterH.m_vdCoeff.empty()) return WAVELIB_UNDEFINED_WAVELET;
  if (approx.size() != detail.size()) {
    CWaveLibError::Log(kLogLevel, "Sizes differ %d - %d", static_cast<int>(approx.size()),
                       static_cast<int>(detail.size()));
    return WAVELIB_VECTORSIZES_MISMATCH;
  }
  // Starts at zero because neighbouring coefficients add to the same values, and is separate from
  // out because SynthesiseLevels() passes out as approx too.
  Signal sums(approx.size() * sampling.step);
  const auto spread = [&](std::span<const double> in, const Filter& filter) {
    for (std::int64_t i = 0; i < std::ssize(in); ++i) {
      // The undecimated scale applies here and in Analyse(), together a factor of 1/2 that undoes
      // the doubling.
      const double value = in[i] * ScaleOfStep(sampling.step);
      ForEachTap(filter, i * sampling.step, sampling.stride, std::ssize(sums),
                 [&](std::int64_t index, double tap) { sums[index] += value * tap; });
    }
  };
  spread(approx, m_FilterHTilde);
  spread(detail, m_FilterGTilde);
  out = std::move(sums);
  return WAVELIB_OK;
} catch (const std::bad_alloc&) {
  return WAVELIB_ALLOC;
}

Code CWavelet::AnalyseLevels(const Signal& x, int levels, int step, Coefficients& c) const {
  // Decimation must leave at least one value: 8 values allow 3 levels but not 4. Undecimated
  // levels keep their length, so only kMostLevels bounds them. To get back as many values as went
  // in, a decimated signal needs a length that is a multiple of 2^levels.
  if (levels < 0 || levels > kMostLevels ||
      (step == kDecimated && levels > 0 && x.size() >> levels == 0)) {
    return WAVELIB_LEVEL_TOOLARGE;
  }
  c.m_vvdDetail.resize(levels);
  if (levels == 0) c.m_vdApprox = x;
  // With 8 values and 3 decimated levels the details have 4, 2 and 1 values and the approximation
  // ends with 1. Undecimated levels keep 8 and use strides 1, 2 and 4.
  for (int j = 0; j < levels; ++j) {
    const Sampling sampling{step, step == kDecimated ? 1 : 1 << j};
    const Code status =
        Analyse(j == 0 ? x : c.m_vdApprox, sampling, c.m_vdApprox, c.m_vvdDetail[j]);
    if (status != WAVELIB_OK) return status;
  }
  return WAVELIB_OK;
}

Code CWavelet::SynthesiseLevels(const Coefficients& c, int step, Signal& out) const {
  if (c.m_vvdDetail.size() > kMostLevels) return WAVELIB_LEVEL_TOOLARGE;
  out = c.m_vdApprox;
  // Runs from the coarsest level to the finest, the reverse of the analysis, so each detail vector
  // meets an approximation of its own length.
  for (auto j = static_cast<int>(c.m_vvdDetail.size()); j-- > 0;) {
    const Code status =
        Synthesise(out, c.m_vvdDetail[j], {step, step == kDecimated ? 1 : 1 << j}, out);
    if (status != WAVELIB_OK) return status;
  }
  return WAVELIB_OK;
}

Code CWavelet::DWTAnalysisOneStep(const Signal& x, Signal& approx, Signal& detail) const {
  return Analyse(x, {kDecimated, 1}, approx, detail);
}

Code CWavelet::DWTSynthesisOneStep(const Signal& approx, const Signal& detail, Signal& out) const {
  return Synthesise(approx, detail, {kDecimated, 1}, out);
}

Code CWavelet::DWTAnalysis(const Signal& x, int levels, Coefficients& c) const {
  return AnalyseLevels(x, levels, kDecimated, c);
}

Code CWavelet::DWTSynthesis(const Coefficients& c, Signal& out) const {
  return SynthesiseLevels(c, kDecimated, out);
}

Code CWavelet::UDWTAnalysisOneStep(const Signal& x, Signal& approx, Signal& detail,
                                   int stride) const {
  return Analyse(x, {kUndecimated, stride}, approx, detail);
}

Code CWavelet::UDWTSynthesisOneStep(const Signal& approx, const Signal& detail, Signal& out,
                                    int stride) const {
  return Synthesise(approx, detail, {kUndecimated, stride}, out);
}

Code CWavelet::UDWTAnalysis(const Signal& x, int levels, Coefficients& c) const {
  return AnalyseLevels(x, levels, kUndecimated, c);
}

Code CWavelet::UDWTSynthesis(const Coefficients& c, Signal& out) const {
  return SynthesiseLevels(c, kUndecimated, out);
}

Code CWavelet::MultiScaleSmoothing(const Signal& x, int levels, std::vector<Signal>& smoothed) const
    try {
  if (levels < 0 || levels > kMostLevels) return WAVELIB_LEVEL_TOOLARGE;
  smoothed = {x};
  // Sized before the loop, so that the references to two of its elements stay valid during each
  // call.
  smoothed.resize(levels + 1);
  Signal detail;
  for (int j = 0; j < levels; ++j) {
    const Code status = UDWTAnalysisOneStep(smoothed[j], smoothed[j + 1], detail, 1 << j);
    if (status != WAVELIB_OK) return status;
  }
  return WAVELIB_OK;
} catch (const std::bad_alloc&) {
  return WAVELIB_ALLOC;
}

Code CWavelet::WaveletTransform(const Signal& in, Signal& out, Signal& work, bool forward,
                                int levels) const try {
  if (in.size() < 2) {
    CWaveLibError::Log(kLogLevel, "Number of values for wavelet transform is < %d", 2);
    return WAVELIB_NVALUES_TOO_SMALL;
  }
  if (!Divides(in.size(), levels)) return WAVELIB_LEVEL_TOOLARGE;
  out = in;
  for (int j = 0; j < levels; ++j) {
    // For 8 values and 3 levels the lengths are 8, 4, 2 forward and 2, 4, 8 backward, so each call
    // works on the front part that holds the current approximation.
    const auto length = static_cast<int>(out.size() >> (forward ? j : levels - 1 - j));
    const Code status = WaveletConvolve(forward, out, length, out, work);
    if (status != WAVELIB_OK) return status;
  }
  return WAVELIB_OK;
} catch (const std::bad_alloc&) {
  return WAVELIB_ALLOC;
}

Code CWavelet::WaveletConvolve(bool forward, const Signal& in, int length, Signal& out,
                               Signal& work) const try {
  if (length < 2) return WAVELIB_NVALUES_TOO_SMALL;
  if (length > std::ssize(in)) return WAVELIB_VECTORSIZES_MISMATCH;
  const std::span values(in.data(), length);
  const std::size_t half = values.size() / 2;
  // Stays empty in the backward direction, where work receives the whole result and the copy of
  // the details below adds nothing.
  Signal detail;
  const Code status =
      forward ? Analyse(values, {kDecimated, 1}, work, detail)
              : Synthesise(values.first(half), values.subspan(half, half), {kDecimated, 1}, work);
  if (status != WAVELIB_OK) return status;
  // Grows but never shrinks: the finer details beyond length must survive. The span may view out,
  // so this comes after its last use.
  out.resize(std::max(out.size(), values.size()));
  std::ranges::copy(detail, std::ranges::copy(work, out.begin()).out);
  return WAVELIB_OK;
} catch (const std::bad_alloc&) {
  return WAVELIB_ALLOC;
}

Code CWavelet::DetailCoefficient(const Coefficients& c, int level, int position,
                                 double& value) const {
  // Levels count from 1, the finest, whose details are at index 0.
  if (level < 1 || level > std::ssize(c.m_vvdDetail)) return WAVELIB_SCALE_TOOLARGE;
  return Read(c.m_vvdDetail[level - 1], position, value);
}

Code CWavelet::ApproximationCoefficient(const Coefficients& c, int level, int position,
                                        double& value) const {
  // Only the coarsest approximation is stored, so no other level can be read.
  if (level != std::ssize(c.m_vvdDetail)) return WAVELIB_SCALE_TOOLARGE;
  return Read(c.m_vdApprox, position, value);
}

Code CWavelet::DetailCoefficient(const Signal& w, int level, int position, double& value) const {
  // Level 0 has no details, though Divides() would accept it.
  if (level < 1 || !Divides(w.size(), level)) return WAVELIB_SCALE_TOOLARGE;
  // In 8 values the details of level 1 are at 4 to 7, those of level 2 at 2 and 3, and that of
  // level 3 at 1.
  return Read(std::span(w).subspan(w.size() >> level, w.size() >> level), position, value);
}

Code CWavelet::ApproximationCoefficient(const Signal& w, int level, int position,
                                        double& value) const {
  // The vector does not record how many levels it was transformed by, so the caller must pass that
  // number; after 3 levels, asking for level 2 would read a detail of level 3 as its second value.
  if (!Divides(w.size(), level)) return WAVELIB_SCALE_TOOLARGE;
  return Read(std::span(w).first(w.size() >> level), position, value);
}

}  // namespace ZELM::QTX
