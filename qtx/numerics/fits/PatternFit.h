#pragma once

#include <vector>

namespace ZELM::QTX {

// Explains data as a weighted sum of patterns, for instance a piece of a spectrum as a sum of
// isotope patterns on the same axis. Element j of every pattern belongs to element j of the data;
// a pattern that is shorter than the data is 0 beyond its end. The coefficients are the weights of
// the patterns as given. The residual is data minus model.
class CPatternFit {
 public:
  // Least squares with a damping that grows until no coefficient lies clearly below 0: by more than
  // the tolerance, which is in units of the data and about that of a pattern's maximum. A step that
  // makes the fit worse is taken back and ends the search as well.
  //
  // Returns 1, or 0 with coefficients of 0 when there is no solution. The deviations are the
  // largest distances from the data, of the whole model and of the part with positive coefficients.
  int PatternFit(double tolerance, const std::vector<std::vector<double>>& patterns,
                 const std::vector<double>& data, std::vector<double>& coefficients,
                 std::vector<double>& positiveCoefficients, double& deviation,
                 double& positiveDeviation) const;

  // Coefficients that are not negative. What the patterns cannot explain goes to the unexplained
  // part, a value for every position, which counts as part of the model. It is empty when there is
  // none. Negative data count as 0 in the fit.
  //
  //   relativeFloor  a pattern whose height is below this share of the data at its maximum is left
  //                  out, as is an unexplained value below this share of its data value
  //   floor          the same in units of the data; the fit ends when all deviations are below it
  //   acceptLinear   takes the solution of plain least squares where it has no negative coefficient
  //
  // Returns 1; CENTRALSERVICES_PATTERNFIT_NODATA without data;
  // CENTRALSERVICES_PATTERNFIT_NOCONVERGENCE with complete outputs when 1000 steps are not enough,
  // as with a floor of 0. Throws std::runtime_error when a pattern is 0 at all positions of the
  // data or not finite.
  int PatternFit_V2(double relativeFloor, double floor,
                    const std::vector<std::vector<double>>& patterns,
                    const std::vector<double>& data, bool acceptLinear,
                    std::vector<double>& coefficients, std::vector<double>& unexplained,
                    std::vector<double>& residual, double& largestResidual) const;

  // The same with more say and more answers.
  //
  //   linearOnly        takes the solution of plain least squares in any case
  //   unexplained       divided by its largest value, which is the unexplainedScale
  //   iterated          false for the solution of plain least squares
  //   allNonNegative    no coefficient is negative
  //
  // unexplainedScale, iterated and converged stay untouched without data above 0.
  int PatternFit_V2_1(double relativeFloor, double floor,
                      const std::vector<std::vector<double>>& patterns,
                      const std::vector<double>& data, bool linearOnly, bool acceptLinear,
                      std::vector<double>& coefficients, std::vector<double>& unexplained,
                      double& unexplainedScale, bool& iterated, bool& converged,
                      bool& allNonNegative, std::vector<double>& residual,
                      double& largestResidual) const;
};

}  // namespace ZELM::QTX
