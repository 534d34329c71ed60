/*
 * Fits the coefficients of an ICR law by regression over reciprocals. The linear law and the
 * parabola in mass fit frequencies over 1 / mass, the others masses over 1 / frequency.
 */
#include "qtx/calibration/internal/icr/CyclotronType.h"

#include "qtx/calibration/internal/DistinctCount.h"
#include "qtx/numerics/Distributions.h"
#include "qtx/numerics/fits/PolynomFit.h"

namespace ZELM::QTX::internal {

std::optional<ICRCoefficients> FitICRLaw(ICRLaw law, const std::vector<double>& frequencies,
                                         const std::vector<double>& masses,
                                         ICRCoefficients before) {
  const bool fitsFrequencies = law == ICRLaw::kLinear || law == ICRLaw::kParabolaInMass;
  std::vector<double> x, y;
  for (std::size_t i = 0; i < std::min(frequencies.size(), masses.size()); ++i) {
    if (frequencies[i] <= 0.0) continue;
    if (IsImpossibleFrequency(frequencies[i])) return std::nullopt;
    x.push_back(1.0 / (fitsFrequencies ? masses[i] : frequencies[i]));
    y.push_back(fitsFrequencies ? frequencies[i] : masses[i]);
  }
  const bool isLine = law == ICRLaw::kLinear || law == ICRLaw::kDirect;
  // Either choice counts distinct masses, so four pairs of only two masses give no parabola.
  if (law == ICRLaw::kNone || x.size() < (isLine ? 3u : 4u) ||
      DistinctCount(fitsFrequencies ? x : y) < (isLine ? 2u : 3u)) {
    return std::nullopt;
  }

  // The regression wants positions of the order of 1.
  const double scale = ScaleForPowers(x);
  for (double& position : x) position *= scale;
  ICRCoefficients fit = {};
  double correlation = 0.0;
  const int status =
      isLine ? CDistributions().DoLinearRegression(x, y, &fit.ml2, &fit.ml1, &correlation)
             : CDistributions().DoQuadraticRegression(x, y, &fit.ml2, &fit.ml1, &fit.ml3);
  if (status != CQTXError::QTX_OK || !std::isfinite(fit.ml1 + fit.ml2 + fit.ml3))
    return std::nullopt;
  // For the direct law the regression only tests whether the pairs can be fitted, and its result
  // is dropped.
  if (law == ICRLaw::kDirect) return before;
  // Positions were multiplied by the scale, so the linear term takes it back once and the
  // quadratic term twice. The linear law subtracts ML2, hence the sign.
  return ICRCoefficients{fit.ml1 * scale, isLine ? -fit.ml2 : fit.ml2, fit.ml3 * scale * scale};
}

}  // namespace ZELM::QTX::internal
