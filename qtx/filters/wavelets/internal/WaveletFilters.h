/*
 * Declares the filters that denoise a signal by wavelets or describe its coefficients. Both
 * implement Filter with positions in `in` and intensities in `out`, and report through `error`.
 */
#pragma once

#include "qtx/filters/internal/smoothing/SmoothingFilterImp.h"
#include "qtx/filters/wavelets/WaveletDenoisingParameter.h"
#include "qtx/filters/wavelets/WaveletFeatureExtraction.h"

namespace ZELM::QTX {

// The two strategies of CFilterBase that work with wavelets; their parameters describe them.

class CWaveletDenoisingImp
    : public internal::FilterStrategy<CWaveletDenoisingVerbatimParameter, CSmoothingFilterImp> {
 public:
  void Filter(std::vector<double>* in, std::vector<double>* out, int& error) override;

 private:
  // Fills x from the calibrator when its size differs from that of y, and may take the baseline
  // off y, so both arguments can change.
  int FindNoise(std::vector<double>& x, std::vector<double>& y, std::vector<double>& noise) const;
};

template <class Result>
using CFeatureExtractionFilterImp =
    internal::FilterFamily<Result, CQTXError::STANDARDFINDER_WRONG_PARAMETERCLASS>;

class CWaveletFeatureExtractionImp
    : public internal::FilterStrategy<
          CWaveletFeatureExtractionParameter,
          CFeatureExtractionFilterImp<CWaveletFeatureExtractionResult>> {
 public:
  void Filter(std::vector<double>* in, std::vector<double>* out, int& error) override;
};

}  // namespace ZELM::QTX
