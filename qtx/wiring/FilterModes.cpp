// Which strategy serves which mode of CFilterBase.

#include "qtx/filters/FilterBase.h"
#include "qtx/filters/internal/CalculateHistogramNoiseV2.h"
#include "qtx/filters/internal/CalculateRunningMedian.h"
#include "qtx/filters/internal/FilterBaseImp.h"
#include "qtx/filters/internal/ReduceDataImp.h"
#include "qtx/filters/internal/baselines/ConvexHullBaseLineImp.h"
#include "qtx/filters/internal/baselines/HalvornHistBaseLineImp.h"
#include "qtx/filters/internal/baselines/HierarchBaseLineImp.h"
#include "qtx/filters/internal/baselines/LocalHistogramBaseLineImp.h"
#include "qtx/filters/internal/baselines/MeanBaseLineImp.h"
#include "qtx/filters/internal/baselines/MedianBaseLineImp.h"
#include "qtx/filters/internal/baselines/SldBaseLineImp.h"
#include "qtx/filters/internal/baselines/TangentialBaseLineImp.h"
#include "qtx/filters/internal/baselines/TopHatBaseLineImp.h"
#include "qtx/filters/internal/smoothing/AutoCorrImp.h"
#include "qtx/filters/internal/smoothing/ChemicalNoiseSmoothImp.h"
#include "qtx/filters/internal/smoothing/HaarSmoothImp.h"
#include "qtx/filters/internal/smoothing/SavitskyGolayDerivativeImp.h"
#include "qtx/filters/internal/smoothing/SavitskyGolaySmoothImp.h"
#include "qtx/filters/internal/smoothing/SlidingSumDerivativeImp.h"
#include "qtx/filters/internal/smoothing/SmoothingStrategies.h"
#include "qtx/filters/wavelets/internal/WaveletFilters.h"
#include "qtx/foundation/internal/Strategy.h"
#include "qtx/spectraseq/internal/PeaklistCondensationImp.h"
#include "qtx/spectraseq/internal/calibration/SpectraSeqOpCalibImp.h"
#include "qtx/spectraseq/internal/operator/SpectraSeqOpImp.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Names the common base CFilterBaseImp once, so that a row of the table below needs just the
// concrete class and its mode. Being constexpr, it lets the whole table be built at compile time;
// no other static object can see it half initialised, even when filters are created before main.
template <class Concrete>
constexpr StrategyRow<CFilterBaseImp> Row(CFilterBase::E_FilterMode mode) {
  // The concrete class travels as a type and the mode as a value, so a row ties the two together
  // without creating a filter; that is left to NewStrategy.
  return MakeRow<CFilterBaseImp, Concrete>(mode);
}

// The strategy of each mode, in the order of their numbers.
constexpr StrategyRow<CFilterBaseImp> kStrategies[] = {
    Row<CSavitskyGolaySmoothImp>(CFilterBase::SAVITSKY_GOLAY_SMOOTHING),
    Row<CGaussSmoothImp>(CFilterBase::GAUSS_SMOOTHING),
    Row<CSquareSmoothImp>(CFilterBase::SQUARE_SMOOTHING),
    Row<CSldBaseLineImp>(CFilterBase::SLIDING_BASELINE),
    Row<CMedianBaseLineImp>(CFilterBase::MEDIAN_BASELINE),
    Row<CConvexHullBaseLineImp>(CFilterBase::CONVEX_HULL_BASELINE),
    Row<CTangentialBaseLineImp>(CFilterBase::TANGENTIAL_BASELINE),
    Row<CHalvornHistBaseLineImp>(CFilterBase::HALVORN_HIST_BASELINE),
    Row<CFourierSmoothImp>(CFilterBase::FOURIER_SMOOTHING),
    Row<CChemicalNoiseSmoothImp>(CFilterBase::CHEMICAL_NOISE_SMOOTHING),
    Row<CLaplaceSmoothImp>(CFilterBase::LAPLACE_SMOOTHING),
    Row<CHaarSmoothImp>(CFilterBase::HAAR_SMOOTHING),
    Row<CLaplaceRoughImp>(CFilterBase::LAPLACE_ROUGH_SMOOTHING),
    Row<CAutoCorrImp>(CFilterBase::AUTO_CORRELATION),
    Row<CAutoCorrImpRev2>(CFilterBase::AUTO_CORRELATION_REV2),
    Row<CSlidingSumDerivativeImp>(CFilterBase::SLIDING_SUM_DERIVATIVE),
    Row<CSavitskyGolayDerivativeImp>(CFilterBase::SAVITSKY_GOLAY_DERIVATIVE),
    Row<CHierarchBaseLineImp>(CFilterBase::HIERARCH_BASELINE),
    Row<CSpectraSeqOpImp>(CFilterBase::SPECTRA_SEQ_OP),
    Row<CSpectraSeqOpCalibImp>(CFilterBase::SPECTRA_SEQ_OP_CALIB),
    Row<CConvexHullBaseLineV2Imp>(CFilterBase::CONVEX_HULL_V2_BASELINE),
    Row<CConvexHullBaseLineV3Imp>(CFilterBase::CONVEX_HULL_V3_BASELINE),
    Row<CChemicalNoiseSmoothV2Imp>(CFilterBase::CHEMICAL_NOISE_V2_SMOOTHING),
    Row<CChemicalNoiseSmoothV3Imp>(CFilterBase::CHEMICAL_NOISE_V3_SMOOTHING),
    Row<CPeaklistCondensationImp>(CFilterBase::PEAKLIST_CONDENSATION),
    Row<CWaveletDenoisingImp>(CFilterBase::WAVELET_DENOISING),
    Row<CWaveletFeatureExtractionImp>(CFilterBase::WAVELET_FEATURE_EXTRACTION),
    Row<CLocalHistogramBaseLineImp>(CFilterBase::LOCAL_HISTOGRAM_BASELINE),
    Row<CTopHatBaseLineImp>(CFilterBase::TOP_HAT_BASELINE),
    Row<CReduceDataImp>(CFilterBase::REDUCE_DATA),
    Row<CCalculateHistogramNoiseV2>(CFilterBase::HISTOGRAM_NOISE),
    Row<CCalculateRunningMedian>(CFilterBase::RUNNING_MEDIAN),
    Row<CMeanBaseLineImp>(CFilterBase::MEAN_BASELINE),
    Row<CTopHat2BaseLineImp>(CFilterBase::TOP_HAT2_BASELINE),
};

}  // namespace

// Creates the strategy for a mode by looking it up in kStrategies and passes its ownership to the
// caller. TOP_HAT_BASELINE, for example, gives a new CTopHatBaseLineImp. A mode added to
// E_FilterMode needs a row in the table; without one nothing fails here, and the filter smooths by
// the fallback below instead. The returned pointer is never null.
std::unique_ptr<CFilterBaseImp> CFilterBase::NewStrategy(E_FilterMode mode) {
  // An empty pointer here means that no row carries the mode, such as a number outside the
  // enumeration that was cast to it.
  auto strategy = MakeStrategy<CFilterBaseImp>(kStrategies, mode);
  // Callers get a working filter for an unknown mode too: Savitzky-Golay smoothing, the same class
  // that SAVITSKY_GOLAY_SMOOTHING selects. CFinderBase::NewStrategy has no such fallback, so the
  // two must not be treated alike.
  if (!strategy) strategy = std::make_unique<CSavitskyGolaySmoothImp>();
  return strategy;
}

}  // namespace ZELM::QTX
