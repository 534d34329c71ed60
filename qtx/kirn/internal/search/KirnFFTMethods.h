#pragma once

#include <vector>

#include "qtx/kirn/internal/KirnInputData.h"
#include "qtx/numerics/fft/FFT.h"

namespace ZELM::QTX {

// Checks the monoisotopic position of a candidate against the profile. Deconvolved with the working
// pattern, the profile has a maximum where the pattern starts, and clickIndex may move there.
//
// The codes are QTX_OK, whether it moved or not; KIRN_FFTMETHODS_RANGETOSMALL when the pattern
// spans too few points; and those of the calibrator and the deconvolution.
class CKirnFFTMethods {
 public:
  // For charges above 1. The position moves up freely, and down by less than a tenth of an isotope.
  int RefineMonoisotopicIndex(CKirnInputData* InputData);

  // For charge 1, with isotopes so far apart in m/z. The position moves down by less than
  // toleranceFactor isotopes, and only when it has little support and the new one shows in the
  // measured intensities as well as in the residual ones.
  int RefineMonoisotopicIndexChargeOne(CKirnInputData* InputData, double isotopeDistance,
                                       double toleranceFactor);

 private:
  struct Window;

  int Deconvolve(const CKirnInputData& data, const Window& window,
                 const std::vector<double>& intensities, std::vector<double>& result);

  CFFT<double, double> m_fft;
  std::vector<double> m_signal, m_ofResidual, m_ofData;
};

}  // namespace ZELM::QTX
