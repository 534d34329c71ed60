/*
 * Hands out the curves together with the peak records that an ideal finder would report. The
 * records are calculated from the peak parameters, not measured on the sampled curves, and keep
 * the order of the peak list.
 */
#include <cmath>

#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/chromatography/internal/SimuSpectrum.h"
#include "qtx/numerics/internal/RoundedGaussian.h"

namespace ZELM::QTX {

void CSimuSpectrum::GetTruePeakList(std::vector<double>& x, std::vector<double>& pure,
                                    std::vector<double>& noisy, CChromPeakFinderResult& result) {
  x = m_x;
  pure = m_pure;
  noisy = m_noisy;
  std::vector<tagChromPeakFinderResult> records;
  for (const Peak& peak : m_peaks) {
    const auto [centre, area, sigma, tau] = peak;
    double apex = centre, height = peak.Height(), width = internal::kRoundedWidthOfSigma * sigma;
    std::vector<double> flanks = {centre - width / 2.0, centre + width / 2.0}, signals(2);
    // A tail shifts the apex and makes the flanks uneven, so the symmetric values above are
    // replaced.
    if (tau > 0.0)
      m_functions.EMGCharacteristics(apex, height, width, flanks[0], flanks[1], centre, sigma, tau,
                                     area);
    // The flanks serve as an axis of two points, so overlapping neighbours count in the signals.
    AddPeaks(flanks.begin(), signals.begin(), 2);

    tagChromPeakFinderResult& record = records.emplace_back();
    record.Set_RetTime(apex);
    record.Set_Intensity(height);
    record.Set_Width(width);
    record.Set_Area(area);
    record.Set_Skewness(2.0 * std::pow(tau / std::hypot(sigma, tau), 3));
    record.Set_WidthStart(flanks[0]);
    record.Set_WidthEnd(flanks[1]);
    record.Set_WidthSignalStart(signals[0]);
    record.Set_WidthSignalEnd(signals[1]);
  }
  result.SetResult(records);
}

}  // namespace ZELM::QTX
