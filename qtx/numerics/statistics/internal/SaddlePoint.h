#pragma once

namespace ZELM::QTX::internal {

// The two terms of C. Loader's saddle-point expansion. Densities written with them keep their
// digits where powers and factorials would cancel.

// By how much Stirling's formula (n + 1/2) ln n - n + ln sqrt(2 pi) falls short of ln n! for a
// positive n. The one for ln Gamma(n), with n - 1/2, falls short by the same amount.
double StirlingRemainder(double n);

// ln(a/b), also where the quotient leaves the range of doubles.
double LogOfRatio(double a, double b);

// x ln(x/mean) + mean - x.
double Deviance(double x, double mean);

}  // namespace ZELM::QTX::internal
