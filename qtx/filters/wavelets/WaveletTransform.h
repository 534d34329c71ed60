#pragma once

#include <vector>

#include "qtx/filters/wavelets/Wavelet.h"

namespace ZELM::QTX {

// Denoising by wavelet shrinkage: details below a threshold are noise. The operations whose names
// begin with Wavelib work within one vector, as CWavelet::WaveletTransform lays it out.
class CWaveletTransform : public CWavelet {
 public:
  // Details below the threshold become 0.
  enum THRESHOLDING_MODE : int {
    SOFT_THRESHOLDING = 0,  // the others move toward 0 by the threshold
    HARD_THRESHOLDING = 1,  // the others stay
  };

  // The threshold of a level, from the magnitudes of its details, before the caller's factor.
  enum THRESHOLDING_CALC : int {
    THRESHOLD_NONE = 0,
    THRESHOLD_MEAN_STDDEV = 1,  // their mean plus their standard deviation; -1 for a single one
    THRESHOLD_QUANTILE_40 = 2,
    THRESHOLD_QUANTILE_50 = 3,
    THRESHOLD_QUANTILE_60 = 4,
    THRESHOLD_QUANTILE_70 = 5,
    THRESHOLD_QUANTILE_80 = 6,
    THRESHOLD_MAD = 7,  // 6.7 times the median distance of the details from the median magnitude
  };

  // What becomes of a noise level that is given for every point of the signal.
  enum LOCAL_NOISE_ESTIMATION : int {
    LOCAL_NOISE_NONE = -1,
    // Its own details, or its means under each detail, move the threshold of a level by up to a
    // fifth: down where they are lowest, up where they are highest.
    LOCAL_NOISE_TRANSFORMED = 0,
    LOCAL_NOISE_BLOCK_SCALED = 1,
    LOCAL_NOISE_BLOCK_MEAN = 2,  // its mean is the threshold
  };

  using CWavelet::CWavelet;

  // The decimated transform of x, which is padded first, and its inverse.
  ERRORCODES Decompose(std::vector<double>& x, Coefficients& c, int levels,
                       DATA_EXTENSION_MODE extension) const;
  ERRORCODES Compose(const Coefficients& c, std::vector<double>& out) const;
  ERRORCODES WavelibDecompose(std::vector<double>& x, std::vector<double>& w, int levels,
                              DATA_EXTENSION_MODE extension) const;
  ERRORCODES WavelibRecompose(const std::vector<double>& w, std::vector<double>& out,
                              int levels) const;

  // Denoises x. Both it and the noise, if that is used, are padded and stay so; after a failure x
  // is otherwise unchanged. The mean noise of the second form counts one value of 0 more in each
  // level.
  ERRORCODES Denoise(std::vector<double>& x, std::vector<double>& noise, int levels,
                     THRESHOLDING_MODE mode, THRESHOLDING_CALC calc, LOCAL_NOISE_ESTIMATION local,
                     DATA_EXTENSION_MODE extension, double factor) const;
  ERRORCODES WavelibDenoise(std::vector<double>& x, std::vector<double>& noise, int levels,
                            THRESHOLDING_MODE mode, THRESHOLDING_CALC calc,
                            LOCAL_NOISE_ESTIMATION local, DATA_EXTENSION_MODE extension,
                            double factor) const;

  // The shrinkage alone. The noise, if it is used, has a value for each detail.
  ERRORCODES DenoiseCore(Coefficients& signal, const Coefficients& noise, THRESHOLDING_MODE mode,
                         THRESHOLDING_CALC calc, LOCAL_NOISE_ESTIMATION local, double factor) const;
  ERRORCODES WavelibDenoiseCore(std::vector<double>& w, std::vector<double>& noise, int levels,
                                THRESHOLDING_MODE mode, THRESHOLDING_CALC calc,
                                LOCAL_NOISE_ESTIMATION local, double factor) const;

 private:
  ERRORCODES DenoiseLevels(std::vector<double>& x, std::vector<double>& noise, int levels,
                           THRESHOLDING_MODE mode, THRESHOLDING_CALC calc,
                           LOCAL_NOISE_ESTIMATION local, DATA_EXTENSION_MODE extension,
                           double factor, int extraValues) const;
};

}  // namespace ZELM::QTX
