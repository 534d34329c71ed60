#pragma once

namespace ZELM::QTX {

// The two terms of C. Loader's saddle-point expansion. Densities written with them keep their
// digits where powers and factorials would cancel.

// ln Gamma(n + 1) - ((n + 1/2) ln n - n + ln sqrt(2 pi)) for n > 0, which is also what Stirling's
// formula for ln Gamma(n) lacks.
double StirlingRemainder(double n);

// x ln(x/mean) + mean - x.
double Deviance(double x, double mean);

}  // namespace ZELM::QTX
