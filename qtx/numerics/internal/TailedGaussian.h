#pragma once

#include <cmath>
#include <numbers>

namespace ZELM::QTX::internal {

// exp(x^2) erfc(x), also where its factors leave the range of doubles.
inline double ScaledErfc(double x) {
  if (x < 25.0) return std::exp(x * x) * std::erfc(x);
  double fraction = x;
  for (int k = 6; k > 0; --k) fraction = x + 0.5 * k / fraction;
  return std::numbers::inv_sqrtpi / fraction;
}

// The exponentially modified Gaussian of area 1: a Gaussian with the standard deviation sigma,
// convolved with a decay of length tau. Positions u count from the centre of the Gaussian.
struct TailedGaussian {
  double sigma, tau;

  struct ValueAndSlopes {
    double value, byCentre, bySigma, byTau;
  };

  // The argument of the complementary error function.
  double TailArgument(double u) const { return (sigma / tau - u / sigma) / std::numbers::sqrt2; }

  double At(double u) const {
    const double z = u / sigma;
    const double w = TailArgument(u);
    // Two forms of the same product: in each range the one whose exponential cannot overflow.
    const double shape = w < 25.0 ? std::exp(sigma / tau * (0.5 * sigma / tau - z)) * std::erfc(w)
                                  : std::exp(-0.5 * z * z) * ScaledErfc(w);
    return shape / (2.0 * tau);
  }

  // The curve g follows the Gaussian f with a lag, tau g' = f - g, and spreads as heat does,
  // dg/dsigma = sigma g''. All derivatives follow from that.
  ValueAndSlopes WithSlopesAt(double u) const {
    const double z = u / sigma;
    const double gaussian =
        std::exp(-0.5 * z * z) * (std::numbers::inv_sqrtpi / std::numbers::sqrt2 / sigma);
    const double value = At(u);
    const double byCentre = (value - gaussian) / tau;
    return {value, byCentre, (sigma * byCentre - z * gaussian) / tau,
            ((u - tau) * value - sigma * sigma * byCentre) / (tau * tau)};
  }
};

}  // namespace ZELM::QTX::internal
