// The member of CFFT that needs the filters.

#include <algorithm>
#include <bit>
#include <cmath>

#include "qtx/filters/AutoCorrParameter.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/fft/FFT.h"
#include "qtx/numerics/fft/internal/FFTImp.h"

// A signal with isotope patterns is that of their first peaks, folded with one pattern. Folding
// multiplies the Fourier transforms, so a division gives the first peaks back. Frequencies that the
// pattern hardly has are left out of it, and their absence makes the result ring around every peak.
// Peaks are never negative: negative lobes tell where it rings, and how much.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Signal = std::vector<double>;

// The point of the kernel's first peak: its left flank has room there.
constexpr std::size_t kLead = 20;

// The signal goes on along a line that leads back to its first value.
Signal Extended(const Signal& signal, std::size_t size) {
  Signal extended = signal;
  const double slope = (signal.front() - signal.back()) / static_cast<double>(signal.size());
  for (double step = 1.0; extended.size() < size; ++step) {
    extended.push_back(signal.back() + step * slope);
  }
  return extended;
}

// With as many of the peaks as fit into the points of the signal.
Signal Kernel(const Signal& heights, double spacing, double sigma, std::size_t points,
              std::size_t size) {
  constexpr double kReach = 39.0;  // in sigma; beyond it a Gaussian is below all doubles
  Signal kernel(size);
  std::size_t peaks = heights.size();
  while (peaks > 0 && !(static_cast<double>(peaks) * spacing + kLead <= points)) --peaks;
  for (std::size_t k = 0; k < peaks; ++k) {
    const double centre = kLead + static_cast<double>(k) * spacing,
                 reach = kReach * std::abs(sigma);
    const std::size_t end = std::min(SaturatingCast<std::size_t>(centre + reach + 1.0), size);
    for (auto i = SaturatingCast<std::size_t>(centre - reach); i < end; ++i) {
      kernel[i] +=
          CSpectrumFunction::Gaussian(static_cast<double>(i), centre, sigma, heights[k], 0);
    }
  }
  return kernel;
}

// The lowest negative value in a window that moves up a signal; 0 when there is none.
class LowestNegative {
 public:
  void Add(std::int64_t index, double value) {
    if (!(value < 0.0)) return;
    while (m_rising.size() > m_front && m_rising.back().second >= value) m_rising.pop_back();
    m_rising.emplace_back(index, value);
  }
  double From(std::int64_t index) {
    while (m_front < m_rising.size() && m_rising[m_front].first < index) ++m_front;
    return m_front < m_rising.size() ? m_rising[m_front].second : 0.0;
  }

 private:
  std::vector<std::pair<std::int64_t, double>> m_rising;
  std::size_t m_front = 0;
};

// A negative lobe marks ringing: every point within reach of one is lowered by most of its depth,
// and what falls below 0 is damped. Points behind count with their new values.
void SuppressLobes(Signal& signal, std::int64_t reach) {
  constexpr double kShare = 0.8, kDamping = 0.2;
  const std::int64_t size = std::ssize(signal);
  LowestNegative behind, ahead;
  for (std::int64_t i = 0, next = 0; i < size; ++i) {
    for (; next < std::min(i + std::max<std::int64_t>(reach, 1), size); ++next) {
      ahead.Add(next, signal[next]);
    }
    signal[i] += kShare * std::min(behind.From(i - reach), ahead.From(i));
    if (signal[i] < 0.0) signal[i] *= kDamping;
    behind.Add(i, signal[i]);
  }
}

}  // namespace

void CFFT<double, double>::PatternDeconvolution(const Signal* signal,
                                                const Signal* patternIntensities, Signal* out,
                                                double spacing, int divisor, int& error,
                                                double sigma, int cycles, int passes,
                                                double threshold) {
  if (signal == nullptr || patternIntensities == nullptr || signal->empty()) {
    error = m_errorCode =
        signal && patternIntensities ? CQTXError::FFT_ARRAYSIZE : CQTXError::FFT_POINTER;
    return;
  }
  const std::size_t points = signal->size(), size = std::bit_ceil(2 * points + 1);
  const Signal extended = Extended(*signal, size);
  const Signal kernel = Kernel(*patternIntensities, spacing / divisor, sigma, points, size);
  Signal result(size);
  m_strategy->Deconvolution(&extended, &kernel, &result, threshold, m_errorCode);

  const int reach = RoundedIndex(spacing);
  CAutoCorrParameter smoothing;
  smoothing.Set_PointWidth(std::max(3, reach / 8));
  smoothing.Set_Cycles(cycles);
  CFilterBase filter(CFilterBase::AUTO_CORRELATION, smoothing, error);
  filter.Filter(nullptr, &result, error);
  for (int pass = 0; pass < passes; ++pass) SuppressLobes(result, reach);
  filter.Filter(nullptr, &result, error);

  if (out == nullptr) return;
  out->resize(points);
  for (std::size_t i = 0; i < points; ++i) (*out)[i] = result[(i + size - kLead % size) % size];
}

}  // namespace ZELM::QTX
