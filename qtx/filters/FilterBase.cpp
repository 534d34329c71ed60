#include "qtx/filters/FilterBase.h"

#include "qtx/filters/CalculateHistogramNoiseV2.h"
#include "qtx/filters/CalculateRunningMedian.h"
#include "qtx/filters/ConvexHullBaseLineImp.h"
#include "qtx/filters/FilterBaseImp.h"
#include "qtx/filters/HaarSmoothImp.h"
#include "qtx/filters/HalvornHistBaseLineImp.h"
#include "qtx/filters/HierarchBaseLineImp.h"
#include "qtx/filters/LocalHistogramBaseLineImp.h"
#include "qtx/filters/MeanBaseLineImp.h"
#include "qtx/filters/MedianBaseLineImp.h"
#include "qtx/filters/SavitskyGolayDerivativeImp.h"
#include "qtx/filters/SavitskyGolaySmoothImp.h"
#include "qtx/filters/SldBaseLineImp.h"
#include "qtx/filters/SlidingSumDerivativeImp.h"
#include "qtx/filters/SmoothingStrategies.h"
#include "qtx/filters/TangentialBaseLineImp.h"
#include "qtx/filters/TopHatBaseLineImp.h"
#include "qtx/foundation/Guarded.h"
#include "qtx/foundation/Strategy.h"

namespace ZELM::QTX {
namespace {

template <class Concrete>
constexpr StrategyRow<CFilterBaseImp> Row(CFilterBase::E_FilterMode mode) {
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
    Row<CLaplaceSmoothImp>(CFilterBase::LAPLACE_SMOOTHING),
    Row<CHaarSmoothImp>(CFilterBase::HAAR_SMOOTHING),
    Row<CLaplaceRoughImp>(CFilterBase::LAPLACE_ROUGH_SMOOTHING),
    Row<CSlidingSumDerivativeImp>(CFilterBase::SLIDING_SUM_DERIVATIVE),
    Row<CSavitskyGolayDerivativeImp>(CFilterBase::SAVITSKY_GOLAY_DERIVATIVE),
    Row<CHierarchBaseLineImp>(CFilterBase::HIERARCH_BASELINE),
    Row<CConvexHullBaseLineV2Imp>(CFilterBase::CONVEX_HULL_V2_BASELINE),
    Row<CConvexHullBaseLineV3Imp>(CFilterBase::CONVEX_HULL_V3_BASELINE),
    Row<CLocalHistogramBaseLineImp>(CFilterBase::LOCAL_HISTOGRAM_BASELINE),
    Row<CTopHatBaseLineImp>(CFilterBase::TOP_HAT_BASELINE),
    Row<CCalculateHistogramNoiseV2>(CFilterBase::HISTOGRAM_NOISE),
    Row<CCalculateRunningMedian>(CFilterBase::RUNNING_MEDIAN),
    Row<CMeanBaseLineImp>(CFilterBase::MEAN_BASELINE),
    Row<CTopHat2BaseLineImp>(CFilterBase::TOP_HAT2_BASELINE),
};

}  // namespace

CFilterBase::CFilterBase(E_FilterMode mode) : m_mode(mode), m_lastError(CQTXError::FILTER_NOTINIT) {
  CreateStrategy();
}

CFilterBase::CFilterBase(E_FilterMode mode, const CParameter& parameter, int& error)
    : CFilterBase(mode) {
  SetParameter(parameter, error);
}

CFilterBase::~CFilterBase() = default;

CFilterBase& CFilterBase::operator=(const CFilterBase& other) {
  if (&other == this) return *this;
  m_mode = other.m_mode;
  m_lastError = other.m_lastError;
  CreateStrategy();
  return *this;
}

void CFilterBase::SetParameter(const CParameter& parameter, int& error) {
  Forward(error, [&] { m_strategy->SetParameter(parameter, error); });
  m_lastError = error;
}

void CFilterBase::Filter(std::vector<double>* in, std::vector<double>* out, int& error) {
  Forward(error, [&] { m_strategy->Filter(in, out, error); });
  m_lastError = error;
}

void CFilterBase::Filter(std::vector<double>* in, std::vector<double>* out,
                         CParameter& spectrumData, int& error) {
  Forward(error, [&] { m_strategy->Filter(in, out, spectrumData, error); });
  m_lastError = error;
}

void CFilterBase::GetResult(CResult& result, int& error) const {
  Forward(error, [&] { m_strategy->GetResult(result, error); });
}

void CFilterBase::CreateStrategy() {
  m_strategy.reset();
  Guarded(m_lastError, CQTXError::FILTER_EXCEPTION, [this] {
    m_strategy = MakeStrategy<CFilterBaseImp>(kStrategies, m_mode);
    if (!m_strategy) m_strategy = std::make_unique<CSavitskyGolaySmoothImp>();
  });
}

template <class Call>
void CFilterBase::Forward(int& error, Call call) const {
  if (m_strategy) {
    Guarded(error, CQTXError::FILTER_EXCEPTION, call);
  } else {
    error = CQTXError::FILTER_EXCEPTION;
  }
}

}  // namespace ZELM::QTX
