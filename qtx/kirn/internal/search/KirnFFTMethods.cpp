#include "qtx/kirn/internal/search/KirnFFTMethods.h"

#include <algorithm>
#include <bit>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/fit/MrqKirn.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kLeastWidth = 2.0;   // in m/z; it makes room around the pattern
constexpr int kLeastSpan = 16;        // in points
constexpr int kUnreliableStart = 20;  // the first points of a deconvolution wrap around

// A place in the window. The place 0 says that there is none.
struct Maximum {
  int at = 0;
  double value = -0x1p1023;
};

Maximum Highest(const std::vector<double>& values, int first, int last) {
  Maximum highest;
  for (int i = first; i <= last; ++i) {
    if (values[i] > highest.value) highest = {i, values[i]};
  }
  return highest;
}

// A later maximum replaces an earlier one when it follows closely, or else is twice as high. Points
// that other patterns have used up do not count.
Maximum FirstSignificant(const std::vector<double>& values, const double* residual, int first,
                         int last) {
  constexpr int kClose = 10;
  Maximum best;
  int distance = 0;
  for (int i = first; i <= last; ++i) {
    if (residual[i] != 0.0 && values[i] > (distance < kClose ? best.value : 2.0 * best.value)) {
      best = {i, values[i]};
      distance = 0;
    } else {
      ++distance;
    }
  }
  return best;
}

}  // namespace

// The data points around the first pattern of a series, with room for peaks of this width.
struct CKirnFFTMethods::Window {
  Window(const CKirnInputData& data, const IsotopeSeries& series, double width,
         double isotopeDistance)
      : charge(series.patterns.front().charge) {
    const tagKirnPattern& pattern = series.patterns.front();
    int end = 0;
    CMrqKirn::CalcSegmentIndices(data, pattern, width, start, end);
    start = std::min(start, series.point);
    last = std::max(end, series.point) - start;
    click = series.point - start;
    isUsable = last >= kLeastSpan &&
               data.m_pCalibrator->MassWidthToIndex(pattern.massesTheory.front(), isotopeDistance,
                                                    spacing) == CQTXError::QTX_OK;
  }

  int PointsOf(double isotopes) const { return RoundedIndex(isotopes * spacing / charge); }

  int charge;
  int start = 0;            // in the spectrum
  int last = 0, click = 0;  // in the window; the click is the position in question
  double spacing = 0.0;     // of isotopes at charge 1, in points
  bool isUsable = false;
};

bool CKirnFFTMethods::Deconvolve(const tagKirnPattern& pattern, const Window& window,
                                 const std::vector<double>& intensities,
                                 std::vector<double>& result) {
  constexpr double kSigma = 2.0, kThreshold = 0.5;
  constexpr int kSmoothingCycles = 2, kLobePasses = 4;
  if (!window.isUsable) return false;

  m_signal.assign(std::bit_ceil(window.last + 1u), intensities.back());
  std::copy_n(intensities.begin() + window.start,
              std::min(m_signal.size(), intensities.size() - window.start), m_signal.begin());
  int error = CQTXError::QTX_OK;
  m_fft.PatternDeconvolution(&m_signal, &pattern.intensitiesTheory, &result, window.spacing,
                             window.charge, error, kSigma, kSmoothingCycles, kLobePasses,
                             kThreshold);
  return error == CQTXError::QTX_OK;
}

std::optional<int> CKirnFFTMethods::RefineMonoisotopicIndex(const CKirnInputData& data,
                                                            const IsotopeSeries& series) {
  const Window window(data, series, std::max(data.peaks[series.firstPeak].width, kLeastWidth), 1.0);
  if (!Deconvolve(series.patterns.front(), window, data.m_intensitiesResidual, m_ofResidual))
    return std::nullopt;

  const Maximum found = FirstSignificant(m_ofResidual, &data.m_intensitiesResidual[window.start],
                                         kUnreliableStart, window.last);
  const bool isNear = found.at != 0 && window.click - found.at < window.PointsOf(0.1);
  return isNear ? window.start + found.at : series.point;
}

std::optional<int> CKirnFFTMethods::RefineMonoisotopicIndexChargeOne(const CKirnInputData& data,
                                                                     const IsotopeSeries& series,
                                                                     double toleranceFactor) {
  const tagKirnPattern& pattern = series.patterns.front();
  const tagKirnPeak& peak = data.peaks[series.firstPeak];
  const Window window(data, series,
                      std::max(peak.width, kLeastWidth) + (peak.mass - 2000.0) / 1500.0,
                      series.isotopeDistance.value_or(1.0));
  if (!Deconvolve(pattern, window, data.m_intensitiesResidual, m_ofResidual)) return std::nullopt;

  const int play = RoundedIndex(window.spacing * toleranceFactor);
  const int first = std::max(window.click - play, kUnreliableStart);
  const Maximum found =
      FirstSignificant(m_ofResidual, &data.m_intensitiesResidual[window.start], first, window.last);
  const bool isAtHighest = Highest(m_ofResidual, first, window.last).at == window.click;
  if (found.at == 0 || window.click - found.at >= play || found.at == window.click || isAtHighest) {
    return series.point;
  }

  if (!Deconvolve(pattern, window, data.m_intensitiesData, m_ofData)) return std::nullopt;
  // The farther the new position is from the highest pattern of the data, the weaker it may be.
  const Maximum highest = Highest(m_ofData, first, window.last);
  const int below = highest.at - found.at;
  const bool isApart = below > window.PointsOf(0.1) || -below > window.PointsOf(3.0);
  const bool isConfirmed = m_ofData[found.at] > 0.1 * highest.value ||
                           (m_ofData[found.at] > 0.03 * highest.value && isApart) ||
                           below > window.PointsOf(2.0);
  const bool isSupported =
      m_ofResidual[window.click] > 0.5 * found.value && m_ofData[window.click] > 0.0;
  return isConfirmed && !isSupported ? window.start + found.at : series.point;
}

}  // namespace ZELM::QTX
