/*
 * Checks the grading curves and the combinations of grades against values worked out by hand, in
 * one table of results and expectations. The curves are tried at their defining points, beyond
 * them, in both directions and with coinciding limits.
 */
#include "qtx/kirn/FuzzyLogic.h"

#include <gtest/gtest.h>

#include <cmath>
#include <utility>

namespace ZELM::QTX {
namespace {

TEST(FuzzyLogic, GradesPassThroughTheirDefiningPoints) {
  using F = CFuzzyLogic;
  // Coinciding limits differ by curve: the ramp and the Gaussian flanks give 0.5, but the
  // trapezoid gives 0 at a == b, because its outer limits are tested first. The flank only 1e-6
  // wide is so steep that x = 0.5 takes the ramp.
  const std::pair<double, double> cases[] = {
      {F::LinearMembership(1, 3, 1.5), 0.25},
      {F::LinearMembership(3, 1, 1.5), 0.75},
      {F::LinearMembership(3, 1, 4), 0.0},
      {F::LinearMembership(2, 2, 9), 0.5},
      {F::TrapezoidMembership(1, 2, 4, 5, 1.25), 0.25},
      {F::TrapezoidMembership(1, 2, 4, 5, 4.25), 0.75},
      {F::TrapezoidMembership(2, 2, 4, 5, 2), 0.0},
      {F::HalfGaussMembership(1, 3, 1), 0.5},
      {F::HalfGaussMembership(1, 3, 7), 1.0},
      {F::HalfGaussMembership(3, 1, 4), std::exp2(-2.25)},
      {F::HalfGaussMembership(1 - 1e-6, 1, 0.5), 0.0},
      {F::GaussTrapezoidMembership(1, 2, 4, 5, 1.5), std::exp2(-0.25)},
      {F::GaussTrapezoidMembership(1, 2, 4, 5, 3), 1.0},
      {F::GaussTrapezoidMembership(1, 2, 4, 5, 5), 0.5},
      {F::GaussTrapezoidMembership(2, 2, 4, 4, 7), 0.5},
      {F::SigmoidMembership(2, 1, 1), 0.05},
      {F::SigmoidMembership(2, 1, 3), 0.95},
      {F::CompensatoryAnd2(0.2, 0.6, 0.5), 0.3},
      {F::CompensatoryAnd3(0.6, 0.2, 0.7, 0.5), 0.35},
      {F::CompensatoryAnd4(0.2, 0.6, 0.4, 0.8, 0.5), 0.35},
      {F::CompensatoryOr2(0.2, 0.6, 0.5), 0.5},
      {F::CompensatoryOr3(0.6, 0.2, 0.7, 0.5), 0.6},
      {F::CompensatoryOr4(0.2, 0.6, 0.4, 0.8, 0.5), 0.65},
      {F::WeightedCompensatoryOr2(0.2, 1, 0.6, 3, 0.5), 0.55},
      {F::CompensatoryDifference2(0.2, 0.7, 1.0), 0.5},
  };
  // So tight a bound also holds the rounded constants behind the Gaussian and logistic curves to
  // about twelve digits.
  for (int i = 0; const auto& [grade, expected] : cases) EXPECT_NEAR(grade, expected, 1e-12) << i++;
}

}  // namespace
}  // namespace ZELM::QTX
