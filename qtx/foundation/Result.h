#pragma once

namespace ZELM::QTX {

// Base of every result object. An algorithm delivers into a CResult that the caller owns, and only
// into one of the classes it knows.
class CResult {
 public:
  // Which class an object is of; each has a number of its own.
  enum E_RESULT_CLASSES : int {
    PEAK_FINDER_RESULT = 1,
    KIRN_RESULT = 2,
    SUM_PEAK_FINDER_RESULT = 4,
    CHROM_PEAK_FINDER_RESULT = 5,
    BASELINE_RESULT = 6,
    SMOOTHING_RESULT = 7,
    SPECTRA_SEQ_FILTER_RESULT = 8,
    SEQUENCE_OP_CALIB_RESULT = 9,
    SEQUENCE_LOCK_MASS_RESULT = 10,
    PEAKLIST_CONDENSATION_RESULT = 11,
    REDUCE_DATA_RESULT = 12,
    FEATURE_EXTRACTION_RESULT = 13,
    WAVELET_FEATURE_EXTRACTION_RESULT = 14,
    SINGLE_ION_PROPERTIES = 15,
    NOISE_RESULT_BY_VECTOR = 16,
    NOISE_RESULT_BY_FUNCTION = 17,
  };

  virtual ~CResult() = default;
  CResult& operator=(const CResult&) = default;
  virtual E_RESULT_CLASSES GetClassID() const = 0;

 protected:
  CResult() = default;
  CResult(const CResult&) = default;
};

}  // namespace ZELM::QTX
