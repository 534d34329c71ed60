#include "qtx/calibration/internal/tof/TOF2CalibImp.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "qtx/calibration/internal/DistinctCount.h"
#include "qtx/numerics/fits/BrentSolver.h"
#include "qtx/numerics/fits/RobustPolynomFit.h"

// The flight time is a polynomial in the root of the mass plus an offset. Only the offset enters in
// a way that is not linear: for each trial value the polynomial follows from a least-squares fit,
// and the search for the value that leaves the smallest residuals has a single dimension. It starts
// around an estimate that is right to first order.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

Vector RootsOf(const Vector& masses, double massOffset) {
  Vector roots;
  ConvertEach(masses, roots, [massOffset](double mass) { return std::sqrt(mass + massOffset); });
  return roots;
}

// How well a mass offset suits reference pairs: the weighted root mean square of what a polynomial
// in the root of the shifted masses leaves of the flight times. NaN, with an error code, where
// there is no such polynomial.
class CDMFitFunctor : public CDoubleFunctor {
 public:
  CDMFitFunctor(int degree, const Vector& raw, const Vector& mass, const Vector& weights)
      : m_degree(degree), m_raw(raw), m_mass(mass), m_weights(weights) {}

  double operator()(double massOffset) const override {
    const Vector roots = RootsOf(m_mass, massOffset);
    CRobustPolynomFit fit;
    int status = fit.Init(roots, m_raw, m_degree);
    fit.SetWeights(m_weights);
    if (status == CQTXError::QTX_OK) status = fit.FitAndGetCoefficients(m_coefficients);
    if (status != CQTXError::QTX_OK) {
      SetErrorCode(status);
      return std::numeric_limits<double>::quiet_NaN();
    }
    double sum = 0.0;
    for (std::size_t i = 0; i < roots.size(); ++i) {
      const double residual = fit.Eval(roots[i]) - m_raw[i];
      sum += m_weights[i] * residual * residual;
    }
    return std::sqrt(sum / std::accumulate(m_weights.begin(), m_weights.end(), 0.0));
  }
  void operator()(const Vector& massOffsets, Vector& values) const override {
    ConvertEach(massOffsets, values, [this](double massOffset) { return (*this)(massOffset); });
  }

  // Of the last polynomial.
  const Vector& Coefficients() const { return m_coefficients; }

 private:
  int m_degree;
  const Vector& m_raw;
  const Vector& m_mass;
  const Vector& m_weights;
  mutable Vector m_coefficients;
};

// The mass offset with the smallest residual. Beside a cubic term the estimate can be far too
// small. As long as the minimum lies at an end of the bracket, this end moves out. What is found
// there has to lower the residual clearly: noise alone would carry the offset away.
double BestMassOffset(const CDMFitFunctor& residual, double estimate, double lightest,
                      double tolerance, bool widens) {
  constexpr double kReach = 5.0;  // in units of the estimate
  constexpr double kLeastReach = 0.1;
  constexpr double kEnd = 0.01;  // of the bracket
  constexpr double kClearlyLower = 0.1;
  double low = std::min(-kLeastReach, estimate - kReach * std::abs(estimate));
  double high = std::max(kLeastReach, estimate + kReach * std::abs(estimate));
  const auto minimum = [&] {
    int status = CQTXError::QTX_OK;
    double massOffset = 0.0;
    CBrentSolver().Minimize(low, high, residual, tolerance, massOffset, status);
    return massOffset;
  };
  const double nearest = minimum();
  double best = nearest;
  while (widens) {
    const double width = high - low;
    if (best - low < kEnd * width && low - width > -lightest) {
      low -= width;
    } else if (high - best < kEnd * width && high + width < lightest) {
      high += width;
    } else {
      break;
    }
    best = minimum();
  }
  return residual(best) < kClearlyLower * residual(nearest) ? best : nearest;
}

// The mode that does the work of another when there are too few reference masses for that.
CCalibrator::ENUM_CALIB_MODE ModeForMasses(CCalibrator::ENUM_CALIB_MODE mode, std::size_t count) {
  const bool needsFour = mode == CCalibrator::CALIB_QUADRATIC_AND_MASS_OFFSET ||
                         mode == CCalibrator::CALIB_CUBIC_AND_MASS_OFFSET ||
                         mode == CCalibrator::CALIB_CUBIC;
  if (needsFour && count < 4) return CCalibrator::CALIB_QUADRATIC_ELSE_SCALE;
  if (mode == CCalibrator::CALIB_CUBIC_AND_MASS_OFFSET && count < 5) {
    return CCalibrator::CALIB_QUADRATIC_AND_MASS_OFFSET;
  }
  return mode;
}

}  // namespace

bool CTOF2CalibImp::Calibrate(const CCalibrator&, const Vector& raw, const Vector& mass,
                              bool findDM) {
  if (!HasReferenceMasses(raw, mass)) return false;
  Vector buffer;
  const Vector& masses = WithoutCorrection(mass, buffer);
  const std::size_t count = DistinctCount(mass);
  bool isFitted = false;
  if (findDM && count >= 4) {
    const Vector weights(raw.size(), 1.0);
    m_current.m_nCalibMode = count == 4 ? 2 : 3;
    isFitted = count == 4 ? CalibrateQuadraticDM(raw, masses, weights, true)
                          : CalibrateCubicDM(raw, masses, weights, true);
  } else {
    FlightTimeFit fit = FlightTimeFit::OfMode(CCalibrator::CALIB_DEFAULT, mass);
    if (IsLinear()) fit.fitted &= ~FlightTimeFit::kSquare;
    isFitted = FitPolynomial(fit, false, raw, masses);
  }
  return isFitted && FinishFit(true);
}

bool CTOF2CalibImp::Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                              const Vector& raw, const Vector& mass, const Vector& weights) {
  switch (mode) {
    case CCalibrator::CALIB_DEFAULT:
    case CCalibrator::CALIB_ALL_THAT_FITS:
      return Calibrate(calibrator, raw, mass, true);
    case CCalibrator::CALIB_DEFAULT_WITHOUT_MASS_OFFSET:
      m_current.m_dCubicTerm = m_current.m_dMassOffset = 0.0;
      return Calibrate(calibrator, raw, mass, false);
    default:
      break;
  }
  const bool usesWeights = CCalibrator::CALIB_QUADRATIC_AND_MASS_OFFSET <= mode &&
                           mode <= CCalibrator::CALIB_MASS_OFFSET;
  if (!HasReferenceMasses(raw, mass) || (usesWeights && !HasReferencePairs(raw, weights))) {
    return false;
  }
  return FinishFit(Fit(ModeForMasses(mode, DistinctCount(mass)), raw, mass, weights));
}

bool CTOF2CalibImp::Refit(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                          const Vector& raw, const Vector& mass) {
  const FlightTimeFit fit = FlightTimeFit::OfMode(ModeForMasses(mode, DistinctCount(mass)), mass);
  if (fit.fitted == FlightTimeFit::kNone || fit.Fits(FlightTimeFit::kSquare) ||
      mode == CCalibrator::CALIB_STRICTLY_LINEAR) {
    return Calibrate(calibrator, mode, raw, mass);
  }
  Vector buffer;
  return HasReferenceMasses(raw, mass) &&
         FinishFit(FitPolynomial(fit, true, raw, WithoutCorrection(mass, buffer)));
}

bool CTOF2CalibImp::Fit(CCalibrator::ENUM_CALIB_MODE mode, const Vector& raw, const Vector& mass,
                        const Vector& weights) {
  Vector buffer;
  const Vector& masses = WithoutCorrection(mass, buffer);
  switch (mode) {
    case CCalibrator::CALIB_SHIFT_RAW:
    case CCalibrator::CALIB_SCALE_RAW:
      return ShiftOrScale(mode, raw, mass);
    case CCalibrator::CALIB_QUADRATIC_AND_MASS_OFFSET:
      return CalibrateQuadraticDM(raw, masses, weights, true);
    case CCalibrator::CALIB_CUBIC_AND_MASS_OFFSET:
      return CalibrateCubicDM(raw, masses, weights, true);
    case CCalibrator::CALIB_CUBIC:
      return CalibrateCubicDM(raw, masses, weights, false);
    case CCalibrator::CALIB_MASS_OFFSET:
      return FitMassOffsetAlone(raw, masses, weights);
    case CCalibrator::CALIB_LINEAR_WITHOUT_MASS_OFFSET:
      m_current.m_dMassOffset = 0.0;
      return Fit(CCalibrator::CALIB_LINEAR, raw, mass, weights);
    case CCalibrator::CALIB_QUADRATIC_WITHOUT_MASS_OFFSET:
      m_current.m_dMassOffset = 0.0;
      return Fit(CCalibrator::CALIB_QUADRATIC_ELSE_SCALE, raw, mass, weights);
    default:
      const FlightTimeFit fit = FlightTimeFit::OfMode(mode, mass);
      const bool keepsHigherTerms =
          fit.fitted == FlightTimeFit::kConstant || mode == CCalibrator::CALIB_SCALE;
      return FitPolynomial(fit, keepsHigherTerms, raw, masses);
  }
}

// At the mass offset that there is. Higher terms that are neither fitted nor kept become 0.
bool CTOF2CalibImp::FitPolynomial(const FlightTimeFit& fit, bool keepsHigherTerms,
                                  const Vector& raw, const Vector& mass) {
  const bool fitsRoot = fit.Fits(FlightTimeFit::kRoot);
  Vector coefficients = {m_current.m_dTimeOffset,
                         fitsRoot ? 0.0 : TOF2Law::RootCoefficient(m_current.m_dMassFactor),
                         keepsHigherTerms ? m_current.m_dQuadraticTerm : 0.0,
                         keepsHigherTerms ? m_current.m_dCubicTerm : 0.0};
  if (!fit.Run(RootsOf(mass, m_current.m_dMassOffset), raw, coefficients)) return false;
  TakeCoefficients(coefficients, fitsRoot);
  m_current.m_dCubicTerm = coefficients[3];
  return true;
}

// To first order, a mass offset adds a term in 1 / root to the flight time. Multiplied by the root,
// the flight time is thus a cubic whose constant term tells the offset.
bool CTOF2CalibImp::CalibrateFindDM0(const Vector& raw, const Vector& mass, const Vector& weights,
                                     double& massOffset) {
  const Vector roots = RootsOf(mass, 0.0);
  Vector products(raw.size()), coefficients;
  std::ranges::transform(raw, roots, products.begin(), std::multiplies());
  CRobustPolynomFit fit;
  if (fit.Init(roots, products, 3) != CQTXError::QTX_OK) return false;
  fit.SetWeights(weights);
  if (fit.FitAndGetCoefficients(coefficients) != CQTXError::QTX_OK) return false;
  massOffset = 2.0 * coefficients[0] / coefficients[2];
  return true;
}

bool CTOF2CalibImp::FitWithMassOffset(int degree, const Vector& raw, const Vector& mass,
                                      const Vector& weights, bool findDM) {
  const CDMFitFunctor residual(degree, raw, mass, weights);
  double massOffset = m_current.m_dMassOffset;
  if (findDM) {
    double estimate = 0.0;
    if (!CalibrateFindDM0(raw, mass, weights, estimate)) return false;
    const bool hasMoreMassesThanConstants = static_cast<int>(DistinctCount(mass)) > degree + 2;
    massOffset = BestMassOffset(residual, estimate, std::ranges::min(mass),
                                degree == 2 ? 1e-4 : 1e-12, hasMoreMassesThanConstants);
    if (residual.GetErrorCode() != CQTXError::QTX_OK) massOffset = estimate;
  }
  if (std::isnan(residual(massOffset))) return false;
  const Vector& coefficients = residual.Coefficients();
  if (!(coefficients[1] > FlightTimeFit::kSmallestSlope)) return false;

  TakeCoefficients(coefficients, true);
  m_current.m_dCubicTerm = degree == 3 ? coefficients[3] : 0.0;
  m_current.m_dMassOffset = massOffset;
  return true;
}

bool CTOF2CalibImp::FitMassOffsetAlone(const Vector& raw, const Vector& mass,
                                       const Vector& weights) {
  const TOF2Law law(m_current);
  bool haveMasses = GetCalibrationStatus();
  double sum = 0.0;
  for (std::size_t i = 0; i < raw.size(); ++i) {
    sum += weights[i] * (mass[i] - law.Mass(raw[i], haveMasses));
  }
  const double deviation = sum / std::accumulate(weights.begin(), weights.end(), 0.0);
  if (!haveMasses || !std::isfinite(deviation)) return false;
  m_current.m_dMassOffset -= deviation;
  return true;
}

bool CTOF2CalibImp::CheckMonotonicity(double lowRoot, double highRoot) const {
  // The slope of the law is a + b * root + c * root^2.
  const double a = TOF2Law::RootCoefficient(m_current.m_dMassFactor);
  const double b = 2.0 * m_current.m_dQuadraticTerm;
  const double c = 3.0 * m_current.m_dCubicTerm;
  if (c == 0.0) return a == 0.0 || b == 0.0 || !(lowRoot <= -a / b && -a / b <= highRoot);
  const double discriminant = b * b - 4.0 * a * c;
  const auto turnsInside = [&](double sign) {
    const double root = (-b + sign * std::sqrt(discriminant)) / (2.0 * c);
    return lowRoot < root && root < highRoot;
  };
  return discriminant < 0.0 || !(turnsInside(1.0) || turnsInside(-1.0));
}

void CTOF2CalibImp::SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                                            double& c2) const {
  delay = m_current.m_dDelay;
  interval = m_current.m_dSampleInterval;
  c0 = c1 = c2 = -1.0;
}

}  // namespace ZELM::QTX
