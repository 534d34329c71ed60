#include "qtx/kirn/internal/search/KirnFFTMethods.h"

#include <algorithm>
#include <bit>
#include <cmath>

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

// The data points around the working pattern.
struct CKirnFFTMethods::Window {
  Window(const CKirnInputData& data, double width, double isotopeDistance)
      : charge(data.WorkingPattern().charge) {
    int end = 0;
    CMrqKirn::CalcSegmentIndices(&data, width, start, end);
    start = std::min(start, data.clickIndex);
    last = std::max(end, data.clickIndex) - start;
    click = data.clickIndex - start;
    error = last < kLeastSpan
                ? CQTXError::KIRN_FFTMETHODS_RANGETOSMALL
                : data.m_pCalibrator->MassWidthToIndex(data.WorkingPattern().massesTheory.front(),
                                                       isotopeDistance, spacing);
  }

  int PointsOf(double isotopes) const { return RoundedIndex(isotopes * spacing / charge); }

  int charge;
  int start = 0;            // in the spectrum
  int last = 0, click = 0;  // in the window
  double spacing = 0.0;     // of isotopes at charge 1, in points
  int error = CQTXError::QTX_OK;
};

int CKirnFFTMethods::Deconvolve(const CKirnInputData& data, const Window& window,
                                const std::vector<double>& intensities,
                                std::vector<double>& result) {
  constexpr double kSigma = 2.0, kThreshold = 0.5;
  constexpr int kSmoothingCycles = 2, kLobePasses = 4;
  if (window.error != CQTXError::QTX_OK) return window.error;

  m_signal.assign(std::bit_ceil(window.last + 1u), intensities.back());
  std::copy_n(intensities.begin() + window.start,
              std::min(m_signal.size(), intensities.size() - window.start), m_signal.begin());
  int error = CQTXError::QTX_OK;
  m_fft.PatternDeconvolution(&m_signal, &data.WorkingPattern().intensitiesTheory, &result,
                             window.spacing, window.charge, error, kSigma, kSmoothingCycles,
                             kLobePasses, kThreshold);
  return error;
}

int CKirnFFTMethods::RefineMonoisotopicIndex(CKirnInputData* InputData) {
  CKirnInputData& data = *InputData;
  const Window window(data, std::max(data.peaks[data.peakIndexFirstOfSeries].width, kLeastWidth),
                      1.0);
  const int error = Deconvolve(data, window, data.m_intensitiesResidual, m_ofResidual);
  if (error != CQTXError::QTX_OK) return error;

  const Maximum found = FirstSignificant(m_ofResidual, &data.m_intensitiesResidual[window.start],
                                         kUnreliableStart, window.last);
  if (found.at != 0 && window.click - found.at < window.PointsOf(0.1))
    data.clickIndex = window.start + found.at;
  return CQTXError::QTX_OK;
}

int CKirnFFTMethods::RefineMonoisotopicIndexChargeOne(CKirnInputData* InputData,
                                                      double isotopeDistance,
                                                      double toleranceFactor) {
  CKirnInputData& data = *InputData;
  const tagKirnPeak& peak = data.peaks[data.peakIndexFirstOfSeries];
  const Window window(data, std::max(peak.width, kLeastWidth) + (peak.mass - 2000.0) / 1500.0,
                      isotopeDistance);
  int error = Deconvolve(data, window, data.m_intensitiesResidual, m_ofResidual);
  if (error != CQTXError::QTX_OK) return error;

  const int play = RoundedIndex(window.spacing * toleranceFactor);
  const int first = std::max(window.click - play, kUnreliableStart);
  const Maximum found =
      FirstSignificant(m_ofResidual, &data.m_intensitiesResidual[window.start], first, window.last);
  const int highestAt = Highest(m_ofResidual, first, window.last).at;
  const bool isAtHighest = std::abs((window.click - highestAt) * window.spacing) < 0.2;
  if (found.at == 0 || window.click - found.at >= play || found.at == window.click || isAtHighest) {
    return CQTXError::QTX_OK;
  }

  error = Deconvolve(data, window, data.m_intensitiesData, m_ofData);
  if (error != CQTXError::QTX_OK) return error;
  // The farther the new position is from the highest pattern of the data, the weaker it may be.
  const Maximum highest = Highest(m_ofData, first, window.last);
  const int below = highest.at - found.at;
  const bool isApart = below > window.PointsOf(0.1) || -below > window.PointsOf(3.0);
  const bool isConfirmed = m_ofData[found.at] > 0.1 * highest.value ||
                           (m_ofData[found.at] > 0.03 * highest.value && isApart) ||
                           below > window.PointsOf(2.0);
  const bool isSupported =
      m_ofResidual[window.click] > 0.5 * found.value && m_ofData[window.click] > 0.0;
  if (isConfirmed && !isSupported) data.clickIndex = window.start + found.at;
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
