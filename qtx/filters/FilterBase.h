#pragma once

#include <memory>
#include <vector>

#include "qtx/foundation/Parameter.h"
#include "qtx/foundation/Result.h"

namespace ZELM::QTX {

class CFilterBaseImp;
namespace internal {
class KeptFilter;
}

// Runs the filters of signals: smoothing, derivatives, baselines with their noise and more.
//
//   #include "qtx/filters/BaseLineParameter.h"
//   #include "qtx/filters/BaseLineResult.h"
//
//   CMedianBaseLineParameter settings;
//   settings.Set_Flatness(0.2);
//   int error;
//   CFilterBase filter(CFilterBase::MEDIAN_BASELINE, settings, error);
//   filter.Filter(&masses, &intensities, error);  // the baseline is gone from the intensities
//   CBaseLineResult baseLine;
//   filter.GetResult(baseLine, error);
//
// Every filter has a class of settings of its own, named after it (SmoothingParameter.h,
// BaseLineParameter.h), and refuses any other; without settings it uses its defaults. Settings and
// results stay from call to call. The error is 1 (QTX_OK) on success and FILTER_EXCEPTION when the
// filter threw. A filter belongs to one thread at a time.
//
// Let one filter serve all spectra of a run: the mean and top-hat baselines need many times the
// memory of a spectrum, which they keep, and getting it takes longer than filtering.
//
// RUNNING_MEDIAN (CRunningMedianParameter) and HISTOGRAM_NOISE (any CBaseFilterParameter, without
// which it does nothing) keep no copy of their settings: these must live as long as the filter is
// used. On success both leave the error as it is; let it start at 1.
class CFilterBase {
 public:
  // What the filter does. Any other number means SAVITSKY_GOLAY_SMOOTHING.
  //
  // Which baseline suits which spectrum: MEDIAN_BASELINE and HIERARCH_BASELINE follow level and
  // gently sloping ones best. Steep ones, such as a matrix below mass 1000, need a convex hull or a
  // top hat; MEAN_BASELINE and LOCAL_HISTOGRAM_BASELINE fail there. Where peaks cover most of a
  // spectrum, the median, the mean and the first convex hull lie too high. SLIDING_BASELINE is for
  // level traces. CONVEX_HULL_BASELINE measures its arches in data points, so that it becomes
  // stiffer when the same spectrum has fewer of them. CONVEX_HULL_V2_BASELINE and
  // CONVEX_HULL_V3_BASELINE stay at zero or above, and so leave a negative offset. The top hats
  // take most of a protein peak away unless their settings are for INSTRUMENT_LINEAR_TOF.
  // HALVORN_HIST_BASELINE gives the noise alone and wants counts.
  enum E_FilterMode : int {
    SAVITSKY_GOLAY_SMOOTHING = 1,  // keeps the height of peaks best
    GAUSS_SMOOTHING = 2,           // sinks towards the ends, as if the signal were 0 beyond
    SQUARE_SMOOTHING = 3,
    SLIDING_BASELINE = 4,
    MEDIAN_BASELINE = 5,
    CONVEX_HULL_BASELINE = 6,
    TANGENTIAL_BASELINE = 7,
    HALVORN_HIST_BASELINE = 8,
    FOURIER_SMOOTHING = 9,
    CHEMICAL_NOISE_SMOOTHING = 10,  // removes what repeats at every nominal mass
    LAPLACE_SMOOTHING = 11,
    HAAR_SMOOTHING = 12,
    LAPLACE_ROUGH_SMOOTHING = 13,  // roughens
    AUTO_CORRELATION = 14,         // sharpens peaks against the noise
    AUTO_CORRELATION_REV2 = 15,
    SLIDING_SUM_DERIVATIVE = 16,
    SAVITSKY_GOLAY_DERIVATIVE = 17,
    HIERARCH_BASELINE = 18,
    SPECTRA_SEQ_OP = 19,        // sums or averages spectra (SpectraSeqFilterParameter.h)
    SPECTRA_SEQ_OP_CALIB = 20,  // the same, each recalibrated before
    CONVEX_HULL_V2_BASELINE = 21,
    CONVEX_HULL_V3_BASELINE = 22,
    CHEMICAL_NOISE_V2_SMOOTHING = 23,
    CHEMICAL_NOISE_V3_SMOOTHING = 24,
    PEAKLIST_CONDENSATION = 25,  // joins peak lists (PeaklistCondensation.h)
    WAVELET_DENOISING = 26,
    WAVELET_FEATURE_EXTRACTION = 27,
    LOCAL_HISTOGRAM_BASELINE = 28,
    TOP_HAT_BASELINE = 29,
    REDUCE_DATA = 30,      // thins a trace
    HISTOGRAM_NOISE = 31,  // replaces the intensities by the noise; take a baseline off first
    RUNNING_MEDIAN = 32,   // replaces them by their running quantile
    MEAN_BASELINE = 33,
    TOP_HAT2_BASELINE = 35,
  };

  explicit CFilterBase(E_FilterMode mode);
  CFilterBase(E_FilterMode mode, const CParameter& parameter, int& error);
  ~CFilterBase();
  CFilterBase(const CFilterBase&) = delete;
  // Takes over mode and last error, and starts afresh with default settings.
  CFilterBase& operator=(const CFilterBase& other);

  void SetParameter(const CParameter& parameter, int& error);

  // As a rule `in` holds the positions and `out` the intensities, which are replaced by the
  // filtered ones. Data of the spectrum (CSpectrumDataParameter) bring the calibrator with them.
  void Filter(std::vector<double>* in, std::vector<double>* out, int& error);
  void Filter(std::vector<double>* in, std::vector<double>* out, CParameter& spectrumData,
              int& error);

  // Copies what the filter found besides the filtered signal.
  void GetResult(CResult& result, int& error) const;

  // The error of the last settings or run; FILTER_NOTINIT before the first.
  int Get_Error() const { return m_lastError; }
  E_FilterMode GetStrategyID() const { return m_mode; }

 private:
  friend class internal::KeptFilter;  // takes results without copying them

  // The table of modes names classes of many folders; it stands in wiring/FilterModes.cpp.
  static std::unique_ptr<CFilterBaseImp> NewStrategy(E_FilterMode mode);

  void CreateStrategy();
  // Runs a call of the strategy; an exception becomes FILTER_EXCEPTION.
  template <class Call>
  void Forward(int& error, Call call) const;

  std::unique_ptr<CFilterBaseImp> m_strategy;  // null when its creation failed
  E_FilterMode m_mode;
  int m_lastError;
};

}  // namespace ZELM::QTX
