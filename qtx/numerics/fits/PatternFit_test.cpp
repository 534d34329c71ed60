/*
 * Checks the damped least squares fit and the fits without negative coefficients on mixtures whose
 * weights are known beforehand. Two small structs run a fit while they are constructed and keep
 * its answers as fields, so that a test only states input and expectation. The first tests cover
 * the damping and what ends it. The later ones cover the unexplained part, the thresholds, the
 * linear solution, input without content and a long spectrum.
 */
#include "qtx/numerics/fits/PatternFit.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Values = std::vector<double>;

// Isotope patterns on a common axis, three positions apart, that overlap.
const std::vector<Values> kPatterns = {
    {100.0, 60.0, 20.0, 5.0, 0.0, 0.0, 0.0, 0.0},
    {0.0, 0.0, 0.0, 50.0, 35.0, 15.0, 5.0, 1.0},
};

// Adds the two patterns with the given weights, position by position. Mixture(3.0, 0.5) has 3 * 5
// + 0.5 * 50 = 40 at index 3, the only position where both patterns contribute.
Values Mixture(double first, double second) {
  Values data;
  for (std::size_t j = 0; j < kPatterns[0].size(); ++j) {
    data.push_back(first * kPatterns[0][j] + second * kPatterns[1][j]);
  }
  return data;
}

struct RidgeFit {
  RidgeFit(double tolerance, const std::vector<Values>& patterns, const Values& data)
      : status(CPatternFit().PatternFit(tolerance, patterns, data, coefficients, positive,
                                        deviation, positiveDeviation)) {}

  Values coefficients, positive;
  // A largest distance cannot be below 0, so -1 would show an output that the fit did not write.
  double deviation = -1.0, positiveDeviation = -1.0;
  // Has to stay the last field. Its initializer runs the fit, which writes to the fields above,
  // and fields are initialized in the order of their declaration. If it came first, the fit would
  // write to vectors that do not exist yet, and -1 would then replace its deviations.
  int status;
};

struct NonNegativeFit {
  NonNegativeFit(double relativeFloor, double floor, const std::vector<Values>& patterns,
                 const Values& data, bool linearOnly = false, bool acceptLinear = false)
      : status(CPatternFit().PatternFit_V2_1(relativeFloor, floor, patterns, data, linearOnly,
                                             acceptLinear, coefficients, unexplained,
                                             unexplainedScale, iterated, converged, allNonNegative,
                                             residual, largestResidual)) {}

  Values coefficients, unexplained, residual;
  double unexplainedScale = -1.0, largestResidual = -1.0;
  bool iterated = false, converged = false, allNonNegative = false;
  // Last for the same reason as in RidgeFit: the fit writes to all fields above while this one is
  // initialized.
  int status;
};

TEST(PatternFit, FindsThePartsOfAMixture) {
  const RidgeFit fit(0.0, kPatterns, Mixture(3.0, 0.5));
  EXPECT_EQ(fit.status, 1);
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(1e-12), Values{3.0, 0.5}));
  EXPECT_EQ(fit.positive, fit.coefficients);
  EXPECT_NEAR(fit.deviation, 0.0, 1e-10);
}

// The solution with the damping s is that of the normal equations
// (1 + s) a + b = 1 and a + (1.25 + s) b = 0.9, whose b is negative up to s = 1/9.
TEST(PatternFit, DampsUntilNoCoefficientIsNegative) {
  const std::vector<Values> patterns = {{1.0, 0.0}, {1.0, 0.5}};
  // With s = 0 the equations give b = (0.9 - 1) / 0.25 = -0.4 and a = 1.4. The tolerance of 0.5
  // lets -0.4 pass, so the solution stays undamped. The whole model meets the data, while 1.4
  // alone misses the first value by 0.4 and the second by 0.2.
  const RidgeFit undamped(0.5, patterns, {1.0, -0.2});
  EXPECT_EQ(undamped.status, 1);
  EXPECT_THAT(undamped.coefficients, Pointwise(DoubleNear(1e-12), Values{1.4, -0.4}));
  EXPECT_THAT(undamped.positive, Pointwise(DoubleNear(1e-12), Values{1.4, 0.0}));
  EXPECT_NEAR(undamped.deviation, 0.0, 1e-12);
  EXPECT_NEAR(undamped.positiveDeviation, 0.4, 1e-12);

  const RidgeFit damped(0.0, patterns, {1.0, -0.2});
  EXPECT_EQ(damped.status, 1);
  // The search is expected to end just beyond 1/9 = 0.111. At 0.12 the determinant is 1.12 * 1.37
  // - 1 = 0.5344, which gives a = 0.47 / 0.5344 = 0.88 and b = 0.008 / 0.5344 = 0.015, the first
  // coefficient pair without a negative value.
  const double s = 0.12;
  const double determinant = (1.0 + s) * (1.25 + s) - 1.0;
  EXPECT_THAT(damped.coefficients,
              Pointwise(DoubleNear(1e-12),
                        Values{(0.35 + s) / determinant, (0.9 * s - 0.1) / determinant}));
}

// Without the negative coefficient the deviation is the larger one of 0.5 and s / (1 + s).
TEST(PatternFit, EndsBeforeDampingMakesItWorse) {
  // The patterns do not overlap, so the coefficients are 1 / (1 + s) and -0.5 / (1 + s), and no
  // damping makes the second one positive. Up to s = 1 the deviation stays at 0.5, beyond it s /
  // (1 + s) is larger. The fit therefore ends near s = 1, with 0.5 and -0.25.
  const RidgeFit fit(0.0, {{1.0, 0.0}, {0.0, 1.0}}, {1.0, -0.5});
  EXPECT_EQ(fit.status, 1);
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(0.003), Values{0.5, -0.25}));
}

TEST(PatternFit, AnswersZerosWithoutASolution) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  for (const Values& data : {Values{}, Values{2.0, nan, 1.0}}) {
    const RidgeFit fit(0.0, kPatterns, data);
    EXPECT_EQ(fit.status, 0);
    EXPECT_EQ(fit.coefficients, Values(2, 0.0));
    EXPECT_EQ(fit.positive, Values(2, 0.0));
    // With coefficients of 0 the deviation is the largest data value, here 2, and the NaN does not
    // spread into it. Empty data answer 1.
    EXPECT_EQ(fit.deviation, data.empty() ? 1.0 : 2.0);
    EXPECT_EQ(fit.positiveDeviation, fit.deviation);
  }
}

TEST(NonNegativePatternFit, LeavesTheRestUnexplained) {
  Values data = Mixture(3.0, 0.5);
  // No weight of the second pattern can give 42.5 here and still fit index 3, so most of the 40
  // has to go to the unexplained part.
  data[6] += 40.0;
  data[7] = -2.0;
  const NonNegativeFit fit(0.01, 0.5, kPatterns, data);
  EXPECT_EQ(fit.status, CQTXError::QTX_OK);
  EXPECT_TRUE(fit.iterated && fit.converged && fit.allNonNegative);
  EXPECT_NEAR(fit.coefficients[0], 3.0, 0.05);
  EXPECT_EQ(*std::ranges::max_element(fit.unexplained), 1.0);
  EXPECT_EQ(fit.unexplained[6], 1.0);

  // Data are model, unexplained part and residual together, in both forms.
  Values coefficients, unexplained, residual;
  double largestResidual;
  EXPECT_EQ(CPatternFit().PatternFit_V2(0.01, 0.5, kPatterns, data, false, coefficients,
                                        unexplained, residual, largestResidual),
            CQTXError::QTX_OK);
  EXPECT_EQ(coefficients, fit.coefficients);
  const Values model = Mixture(coefficients[0], coefficients[1]);
  for (std::size_t j = 0; j < data.size(); ++j) {
    // This form gives the unexplained part in units of the data, the other one divides it by its
    // largest value.
    EXPECT_NEAR(unexplained[j], fit.unexplainedScale * fit.unexplained[j], 1e-12);
    EXPECT_NEAR(model[j] + unexplained[j] + residual[j], data[j], 1e-10);
    EXPECT_LE(std::abs(residual[j]), largestResidual);
  }
  // All but the negative value, which the fit takes for 0, is met within the floor.
  EXPECT_LT(std::abs(residual[6]), 0.5);
}

TEST(NonNegativePatternFit, LeavesOutSmallPatterns) {
  // The second pattern reaches 1 of the 16 at its maximum.
  const Values data = Mixture(3.0, 0.02);
  // The share is 1 / 16 = 0.0625 and the height is 1. Both thresholds let the pattern pass here;
  // below, first 0.0625 < 0.2 and then 1 < 3 leave it out.
  EXPECT_GT(NonNegativeFit(0.0, 0.01, kPatterns, data).coefficients[1], 0.0);
  EXPECT_EQ(NonNegativeFit(0.2, 0.01, kPatterns, data).coefficients[1], 0.0);
  EXPECT_EQ(NonNegativeFit(0.0, 3.0, kPatterns, data).coefficients[1], 0.0);
}

TEST(NonNegativePatternFit, TakesTheLinearSolutionOnRequest) {
  // Plain least squares needs a negative second coefficient here.
  const Values negative = {100.0, 60.0, 20.0, 1.0, 0.0, 0.0, 0.0, 0.0};
  const NonNegativeFit linear(0.0, 0.1, kPatterns, negative, true);
  EXPECT_EQ(linear.status, CQTXError::QTX_OK);
  EXPECT_FALSE(linear.iterated);
  EXPECT_TRUE(linear.converged);
  EXPECT_FALSE(linear.allNonNegative);
  EXPECT_LT(linear.coefficients[1], 0.0);
  EXPECT_TRUE(linear.unexplained.empty());
  EXPECT_EQ(linear.unexplainedScale, 0.0);
  EXPECT_TRUE(NonNegativeFit(0.0, 0.1, kPatterns, negative, false, true).iterated);

  const NonNegativeFit accepted(0.0, 0.1, kPatterns, Mixture(3.0, 0.5), false, true);
  EXPECT_FALSE(accepted.iterated);
  EXPECT_THAT(accepted.coefficients, Pointwise(DoubleNear(1e-4), Values{3.0, 0.5}));

  // A floor of 0 cannot be reached: then the linear solution counts, unless it is negative.
  EXPECT_EQ(NonNegativeFit(0.0, 0.0, kPatterns, Mixture(3.0, 0.5)).status, CQTXError::QTX_OK);
  // No distance is below -1, so the steps run out, and the linear solution cannot step in because
  // of its negative coefficient. The outputs are complete all the same.
  const NonNegativeFit endless(0.0, -1.0, kPatterns, negative);
  EXPECT_EQ(endless.status, CQTXError::CENTRALSERVICES_PATTERNFIT_NOCONVERGENCE);
  EXPECT_TRUE(endless.iterated);
  EXPECT_FALSE(endless.converged);
  EXPECT_EQ(endless.residual.size(), negative.size());
}

TEST(NonNegativePatternFit, AnswersDataAndPatternsWithoutContent) {
  const NonNegativeFit empty(0.0, 1.0, kPatterns, {});
  EXPECT_EQ(empty.status, CQTXError::CENTRALSERVICES_PATTERNFIT_NODATA);
  EXPECT_TRUE(empty.coefficients.empty());

  const NonNegativeFit negative(0.0, 1.0, kPatterns, {-1.0, 0.0, -3.0});
  EXPECT_EQ(negative.status, CQTXError::QTX_OK);
  EXPECT_EQ(negative.coefficients, Values(2, 0.0));
  // The residual is 0 here and not the negative data themselves.
  EXPECT_EQ(negative.residual, Values(3, 0.0));

  const NonNegativeFit noPatterns(0.0, 0.01, {}, {1.0, 4.0});
  EXPECT_EQ(noPatterns.status, CQTXError::QTX_OK);
  // Without patterns all data are unexplained: 1 and 4 divided by the largest value, 4.
  EXPECT_THAT(noPatterns.unexplained, Pointwise(DoubleNear(0.01), Values{0.25, 1.0}));

  for (double value : {0.0, std::numeric_limits<double>::infinity()}) {
    try {
      NonNegativeFit(0.0, 1.0, {kPatterns[0], Values(8, value)}, Mixture(1.0, 0.0));
      ADD_FAILURE() << "no exception for " << value;
    } catch (const std::exception& exception) {
      EXPECT_STREQ(exception.what(), "Inverse matrix: Matrix singular");
    }
  }
}

// The positions count as patterns of their own, but take no memory of their product.
TEST(NonNegativePatternFit, TakesWholeSpectra) {
  // A full matrix of positions by positions would hold 1e10 doubles, or 80 GB.
  constexpr std::size_t kPoints = 100000;
  std::vector<Values> patterns(2, Values(kPoints));
  for (std::size_t j = 0; j < kPoints; ++j) {
    patterns[0][j] = std::exp(-1e-4 * static_cast<double>(j));
    patterns[1][j] = j % 100 == 0 ? 1.0 : 0.0;
  }
  Values data(kPoints);
  for (std::size_t j = 0; j < kPoints; ++j) data[j] = 5.0 * patterns[0][j] + 2.0 * patterns[1][j];
  const NonNegativeFit fit(0.0, 0.01, patterns, data);
  EXPECT_EQ(fit.status, CQTXError::QTX_OK);
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(0.02), Values{5.0, 2.0}));
}

}  // namespace
}  // namespace ZELM::QTX
