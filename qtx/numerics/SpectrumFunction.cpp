/*
 * Evaluates Gaussian peaks and peaks with an exponential tail, singly or along an axis, finds the
 * top and the half-height points of a tailed peak, and generates noise. The shapes depend on their
 * arguments alone; state is confined to the error code of the searches and the random generator.
 * The width search starts with the maximum search, because half height is known only once the top
 * is. Test spectra join the two sides: a peak is written first, then noise is laid over it.
 */
#include "qtx/numerics/SpectrumFunction.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "qtx/numerics/fits/BrentSolver.h"
#include "qtx/numerics/internal/TailedGaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using std::numbers::inv_sqrtpi;
using std::numbers::sqrt2;

constexpr double kGaussianEnd = 7.0;      // in sigma
constexpr double kNegligibleTail = 1e-6;  // tau in sigma
// Multiplied by sigma + tau before use, so the accuracy follows the unit of the axis: sigma 1 and
// tau 1 give 2e-7.
constexpr double kTolerance = 1e-7;       // of a position, in sigma + tau

double NormGaussianHeight(double sigma, double area) { return area / sigma * (inv_sqrtpi / sqrt2); }

// Real is the precision in which the distance from the centre is taken.
template <class XIterator, class YIterator, class Real, class Height>
void PutGaussian(XIterator x, YIterator y, int n, Real centre, Real sigma, Height height, bool add,
                 int cutMode) {
  const auto distance = [=](Real position) -> double { return (position - centre) / sigma; };
  const auto value = [=](double z) { return height * std::exp(-0.5 * z * z); };
  const XIterator end = x + std::max(n, 0);
  if (cutMode != 1) {
    for (; x != end; ++x, ++y) *y = (add ? *y : 0.0) + value(distance(*x));
  } else if (add) {
    // The binary search relies on ascending positions. It finds the first one less than 7 sigma
    // left of the centre; y then skips as many elements, so that it stays paired with x.
    const auto first =
        std::partition_point(x, end, [&](Real at) { return distance(at) <= -kGaussianEnd; });
    y += first - x;
    for (x = first; x != end && distance(*x) < kGaussianEnd; ++x, ++y) *y += value(distance(*x));
  } else {
    // Writing has to visit every position, since those beyond the cut become 0; x may be in any
    // order here.
    for (; x != end; ++x, ++y) {
      const double z = distance(*x);
      *y = std::abs(z) <= kGaussianEnd ? value(z) : 0.0;
    }
  }
}

}  // namespace

double CSpectrumFunction::Gaussian(double x, double centre, double sigma, double height,
                                   int cutMode) {
  const double z = (x - centre) / sigma;
  if (cutMode == 1 && std::abs(z) > kGaussianEnd) return 0.0;
  return height * std::exp(-0.5 * z * z);
}

double CSpectrumFunction::NormGaussian(double x, double centre, double sigma, double area, int) {
  return Gaussian(x, centre, sigma, NormGaussianHeight(sigma, area), 0);
}

double CSpectrumFunction::GaussianCDF(double x, double centre, double sigma) {
  // At the centre erfc(0) = 1 gives 0.5. Taking erfc instead of 1 - erf keeps tiny shares far to
  // the left from rounding away.
  return 0.5 * std::erfc((centre - x) / (sigma * sqrt2));
}

double CSpectrumFunction::GaussianCDF(double from, double to, double centre, double sigma) {
  return GaussianCDF(to, centre, sigma) - GaussianCDF(from, centre, sigma);
}

double CSpectrumFunction::EMGaussian(double x, double centre, double sigma, double tau, double area,
                                     int) {
  if (tau < kNegligibleTail * sigma) return NormGaussian(x, centre, sigma, area);
  // With sigma 0 the test above is false for a positive tau, so the case arrives here. Area 1 and
  // tau 2 give 0.5 * exp(-0.5) = 0.3033 one unit right of the centre.
  if (sigma == 0.0 && tau > 0.0) {  // the tail alone
    return x < centre ? 0.0 : area / tau * std::exp((centre - x) / tau);
  }
  const double value = area * internal::TailedGaussian{sigma, tau}.At(x - centre);
  return std::isfinite(value) ? value : 0.0;
}

double CSpectrumFunction::EMG_hfunc1(double x, double centre, double sigma, double tau) {
  const double w = internal::TailedGaussian{sigma, tau}.TailArgument(x - centre);
  // This is the slope of the EMG without a positive factor: its sign and its zero are those of the
  // slope, its size is not. Callers can rely on the first two only.
  return sqrt2 * tau - sigma / inv_sqrtpi * internal::ScaledErfc(w);
}

void CSpectrumFunction::Gaussian(ConstIterator x, Iterator y, int n, double centre, double sigma,
                                 double height, bool add, int cutMode) {
  PutGaussian(x, y, n, centre, sigma, height, add, cutMode);
}

void CSpectrumFunction::Gaussian(ConstIterator x, FloatIterator y, int n, double centre,
                                 float sigma, float height, bool add, int cutMode) {
  // The cast gives centre and sigma one type, without which Real could not be deduced.
  PutGaussian(x, y, n, centre, static_cast<double>(sigma), height, add, cutMode);
}

void CSpectrumFunction::Gaussian(ConstFloatIterator x, FloatIterator y, int n, float centre,
                                 float sigma, float height, bool add, int cutMode) {
  PutGaussian(x, y, n, centre, sigma, height, add, cutMode);
}

void CSpectrumFunction::NormGaussian(ConstIterator x, Iterator y, int n, double centre,
                                     double sigma, double area, bool add, int cutMode) {
  PutGaussian(x, y, n, centre, sigma, NormGaussianHeight(sigma, area), add, cutMode);
}

void CSpectrumFunction::EMGaussian(ConstIterator x, Iterator y, int n, double centre, double sigma,
                                   double tau, double area, bool add, int) {
  for (int i = 0; i < n; ++i) {
    y[i] = (add ? y[i] : 0.0) + EMGaussian(x[i], centre, sigma, tau, area);
  }
}

void CSpectrumFunction::EMGMaximum(double& xMax, double& yMax, double centre, double sigma,
                                   double tau, double area) {
  m_errorCode = CQTXError::QTX_OK;
  if (tau < kNegligibleTail * sigma) {
    xMax = centre;
    yMax = NormGaussianHeight(sigma, area);
    return;
  }
  const FunctorOf slope([=](double x) { return EMG_hfunc1(x, centre, sigma, tau); });
  double factor = 2.0;
  // The maximum lies right of the centre, so the far end of the bracket moves out from 2 tau by
  // doubling. 64 tau is the last one tried, as 128 exceeds the limit. Because the comparison is
  // negated, a NaN slope also keeps the loop going and ends in the error code.
  while (!(slope(centre + factor * tau) <= 0.0)) {
    factor *= 2.0;
    if (factor > 100.0) {
      m_errorCode = CQTXError::CFUNCTIONS_EMGMAXIMUM_NOINCLUSION;
      return;
    }
  }
  CBrentSolver().FindRoot(centre, centre + factor * tau, slope, kTolerance * (sigma + tau), xMax,
                          m_errorCode);
  yMax = EMGaussian(xMax, centre, sigma, tau, area);
}

void CSpectrumFunction::EMGCharacteristics(double& xMax, double& yMax, double& fwhm, double& left,
                                           double& right, double centre, double sigma, double tau,
                                           double area) {
  EMGMaximum(xMax, yMax, centre, sigma, tau, area);
  if (m_errorCode != CQTXError::QTX_OK) return;
  const CBrentSolver solver;
  const double tolerance = kTolerance * (sigma + tau);
  const CEMGFwhmFunctor belowHalf(centre, sigma, tau, area, yMax);
  // belowHalf is negative at xMax and positive far out on either side, so each interval encloses a
  // sign change. The right interval also grows with tau, because the tail falls more slowly than
  // the left flank.
  solver.FindRoot(centre - 5.0 * sigma, xMax, belowHalf, tolerance, left, m_errorCode);
  solver.FindRoot(xMax, xMax + 10.0 * (sigma + tau), belowHalf, tolerance, right, m_errorCode);
  fwhm = right - left;
}

void CSpectrumFunction::EMGCharacteristics(double& xMax, double& yMax, double& fwhm, double centre,
                                           double sigma, double tau, double area) {
  // Both stay unset when there is no maximum; nothing here reads them.
  double left, right;
  EMGCharacteristics(xMax, yMax, fwhm, left, right, centre, sigma, tau, area);
}

// The polar method.
double CSpectrumFunction::NormalRandom(double mean, double sigma) {
  double p, r;
  // Draws points in a square until one falls inside the unit circle, which about 79 of 100 do. r =
  // 0 is refused because log(r) / r has no value there. Only p is turned into a result, so nothing
  // but the generator carries over to the next call.
  do {
    p = UniformRandomPM1();
    const double q = UniformRandomPM1();
    r = p * p + q * q;
  } while (r >= 1.0 || r == 0.0);
  return mean + sigma * p * std::sqrt(-2.0 * std::log(r) / r);
}

void CSpectrumFunction::NoiseToData(std::vector<double>& y, double sigmaAbs, double sigmaRel,
                                    double countFactor) {
  // A value y stands for N = y * countFactor ions with a spread of sqrt(N), which is sqrt(y /
  // countFactor) in units of y: 50 with factor 2 gives 5. Negative values stay unchanged but still
  // use up random numbers.
  if (countFactor > 0.0) {
    for (double& value : y) {
      value += std::sqrt(std::max(value, 0.0) / countFactor) * NormalRandom(0.0, 1.0);
    }
  }
  if (sigmaAbs > 0.0) {
    for (double& value : y) value += sigmaAbs * NormalRandom(0.0, 1.0);
  }
  if (sigmaRel > 0.0) {
    for (double& value : y) value *= 1.0 + sigmaRel * NormalRandom(0.0, 1.0);
  }
}

void CSpectrumFunction::GenTestData(std::vector<double>& x, std::vector<double>& y, int n,
                                    int type) {
  x.resize(std::max(n, 0));
  double position = 500.0;
  for (double& value : x) {
    value = position;
    position += 0.02;
  }
  y.assign(x.size(), 0.0);
  if (type == 2) return;
  // The top lies (1250 - 500) / 0.02 = 37500 steps from the start, so a shorter spectrum does not
  // reach it.
  if (type == 1) Gaussian(x.begin(), y.begin(), n, 1250.0, 0.05, 1000.0, false, 0);
  NoiseToData(y, 10.0, 0.1, 0.0);
}

void CSpectrumFunction::GenTestData(std::vector<double>& x, std::vector<double>& y, int type) {
  GenTestData(x, y, 100000, type);
}

double CEMGFwhmFunctor::operator()(double x) const {
  return 0.5 * m_hmax - CSpectrumFunction::EMGaussian(x, m_centre, m_sigma, m_tau, m_amplitude);
}

void CEMGFwhmFunctor::operator()(const std::vector<double>& x, std::vector<double>& y) const {
  if (!x.empty() && !y.empty()) y[0] = (*this)(x[0]);
}

}  // namespace ZELM::QTX
