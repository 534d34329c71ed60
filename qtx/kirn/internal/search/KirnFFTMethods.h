#pragma once

#include <optional>
#include <vector>

#include "qtx/kirn/internal/KirnInputData.h"
#include "qtx/numerics/fft/FFT.h"

namespace ZELM::QTX {

// Checks the monoisotopic position of a series against the profile. Deconvolved with the first
// pattern of the series, the profile has a maximum where the pattern starts.
//
// Both members return the data point of the position, whether it moved or not. There is none when
// the pattern spans too few points, or when the calibrator or the deconvolution fails.
class CKirnFFTMethods {
 public:
  // For charges above 1. The position moves up freely, and down by less than a tenth of an isotope.
  std::optional<int> RefineMonoisotopicIndex(const CKirnInputData& data,
                                             const internal::IsotopeSeries& series);

  // For charge 1. The position moves down by less than toleranceFactor isotopes, and only when it
  // has little support and the new one shows in the measured intensities as well as in the residual
  // ones.
  std::optional<int> RefineMonoisotopicIndexChargeOne(const CKirnInputData& data,
                                                      const internal::IsotopeSeries& series,
                                                      double toleranceFactor);

 private:
  struct Window;

  bool Deconvolve(const tagKirnPattern& pattern, const Window& window,
                  const std::vector<double>& intensities, std::vector<double>& result);

  CFFT<double, double> m_fft;
  std::vector<double> m_signal, m_ofResidual, m_ofData;
};

}  // namespace ZELM::QTX
