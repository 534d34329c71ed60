/*
 * Tests the solver against the value of its dual program, against a plane computed elsewhere and
 * against small cases that can be worked out by hand, then with awkward and invalid data. Plane
 * trains once and keeps the outputs, so that a test can make one inside an expression. Objective
 * and DualMaximum repeat the solver's small quadratic terms: a change of kCurvatureOfSlackAndBias
 * must also change 0.0005, 1000 and 500 here.
 */
#include "qtx/classification/methods/internal/solvers/SVMLinearSolver.h"

#include <gmock/gmock.h>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

// Without weighting, sigma only has to differ from 0 for the cost to count; its size plays no
// part.
struct Plane {
  Plane(const LabelledVectors& data, double cost, double sigma = 2.5, bool isWeighted = false) {
    CSVMLinearSolver(cost, sigma)
        .Train(data.vectors, data.labels, bias, w, normal, margin, error, isWeighted, nullptr,
               nullptr);
  }

  double bias = 0.0, margin = 0.0;
  std::vector<double> w, normal;
  CQTXError::ERRORCODES error;
};

double Objective(const LabelledVectors& data, double cost, const Plane& plane) {
  double sum = 0.5 * FeatureProduct(plane.w, plane.w) + 0.0005 * plane.bias * plane.bias;
  for (std::size_t i = 0; i < data.labels.size(); ++i) {
    // For a given plane the best slack is the least one allowed, so the objective can be found
    // from w and the bias alone.
    const double slack = std::max(
        0.0, 1.0 - data.labels[i] * (FeatureProduct(plane.w, data.vectors[i]) + plane.bias));
    sum += cost * slack + 0.0005 * slack * slack;
  }
  return sum;
}

// The multipliers λ ≥ 0 at which the gradient is a combination of the active constraints solve the
// dual program; this finds them one at a time, and gives its value.
double DualMaximum(const LabelledVectors& data, double cost) {
  const std::size_t n = data.labels.size();
  std::vector products(n, std::vector<double>(n));
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t j = 0; j < n; ++j) {
      // The 1000 stands for the bias. Its curvature of 0.001 makes the bias 1000 Σ λ_j y_j, which
      // adds 1000 y_i y_j to each product.
      products[i][j] = data.labels[i] * data.labels[j] *
                       (FeatureProduct(data.vectors[i], data.vectors[j]) + 1000.0);
    }
  }
  std::vector<double> lambda(n), sides(n);
  for (int sweep = 0; sweep < 20000; ++sweep) {
    for (std::size_t i = 0; i < n; ++i) {
      // `sides` holds the products times λ. Adding q λ_i back removes the sample's own share, so
      // that `rest` depends on the other multipliers only.
      const double q = products[i][i], rest = 1.0 - sides[i] + q * lambda[i];
      double best = std::max(rest / q, 0.0);
      // Above the cost the slack is 1000 (λ - cost), and the value loses 500 (λ - cost)². With q =
      // 1000, rest = 3000 and a cost of 1, the first guess is 3 and the maximum moves to 4000 /
      // 2000 = 2.
      if (best > cost) best = (rest + 1000.0 * cost) / (q + 1000.0);
      // Must come before λ_i is overwritten, as it needs the change. A row serves as a column
      // because the products are symmetric.
      AddMultiple(sides, best - lambda[i], products[i]);
      lambda[i] = best;
    }
  }
  double value = -0.5 * FeatureProduct(lambda, sides);
  for (const double l : lambda) value += l - 500.0 * std::pow(std::max(l - cost, 0.0), 2);
  return value;
}

TEST(SVMLinearSolver, ClosesTheGapToTheDualProgram) {
  // The dual value cannot exceed the objective of a plane, and they meet only at the optimum, so a
  // small gap confirms both. The cases cover fewer and more features than samples; the repeated
  // vectors make constraints depend on each other.
  for (const auto& [features, cost] : {std::pair{2, 0.1}, {5, 0.05}, {150, 0.005}, {150, 5.0}}) {
    LabelledVectors data(GaussianClouds(2, 6, features, 1.5));
    data.vectors[1] = data.vectors[2] = data.vectors[0];
    data.vectors[11] = data.vectors[5];  // in both classes
    const Plane plane(data, cost);
    ASSERT_EQ(plane.error, CQTXError::QTX_OK);
    const double minimum = Objective(data, cost, plane);
    EXPECT_NEAR(minimum, DualMaximum(data, cost), 1e-3 * minimum) << features;
  }
}

// svm(kernel = "linear", cost = 2) of R's e1071, which has no small quadratic terms.
TEST(SVMLinearSolver, AgreesWithAnIndependentPackage) {
  const Plane plane(LabelledVectors(OverlappingWaves()), 2.0);
  EXPECT_THAT(plane.w, testing::Pointwise(testing::DoubleNear(5e-3), {1.29940, 1.29359, 0.75660}));
  EXPECT_NEAR(plane.bias, -0.51713, 5e-3);
  EXPECT_DOUBLE_EQ(plane.margin, 2.0 / FeatureNorm(plane.w));
  EXPECT_NEAR(FeatureNorm(plane.normal), 1.0, 1e-12);
}

// While both samples lie inside the margin, w is the sum of their vectors times their costs.
TEST(SVMLinearSolver, DerivesTheCosts) {
  // With a cost of 5, w = 5 · 0.1 + 5 · 0.1 = 1, and w·x = 0.1 is inside the margin. A sigma of 0
  // sets the costs to 1, which gives 0.2.
  const LabelledVectors pair({{{0.1}}, {{-0.1}}});
  EXPECT_NEAR(Plane(pair, 5.0).w[0], 1.0, 1e-3);
  EXPECT_NEAR(Plane(pair, 5.0, 0.0).w[0], 0.2, 1e-3);
  // The class means are (±0.1, 0), so each sample has a squared distance of 4 from the axis.
  // Sigma² is 4 as well, and the four samples give 4 · 5 · 0.1 = 2 times exp(-1).
  const LabelledVectors offAxis({{{0.1, 2.0}, {0.1, -2.0}}, {{-0.1, 2.0}, {-0.1, -2.0}}});
  EXPECT_NEAR(Plane(offAxis, 5.0, 2.0, true).w[0], 2.0 / std::exp(1.0), 1e-3);
  // The expected value implies an automatic cost of 1/4.01, where 4.01 is the squared length of
  // each vector. The classes are of equal size, so balancing changes nothing.
  EXPECT_NEAR(Plane(offAxis, 0.0).w[0], 0.4 / 4.01, 1e-3);
}

TEST(SVMLinearSolver, CopesWithRawIntensitiesAndLargeCosts) {
  // A cost of 0 selects the automatic one.
  for (const auto& [scale, cost] : {std::pair{1e5, 0.0}, {1e4, 1.0}, {1.0, 1e5}, {1e-4, 0.0}}) {
    for (const int features : {3, 60}) {
      LabelledVectors data(GaussianClouds(2, 20, features, 2.0));
      for (auto& vector : data.vectors) {
        for (double& value : vector) value = scale * (value + 5.0);
      }
      EXPECT_EQ(Plane(data, cost).error, CQTXError::QTX_OK) << scale << " " << features;
    }
  }
}

// Among overlapping classes only the slacks count then, so that the plane scales with the data.
TEST(SVMLinearSolver, FindsThePlaneOfIntensitiesWhoseSquaresUseUpADouble) {
  // If the features grow by a factor, w shrinks by it and the bias stays. At 1e8 the values are
  // around 5e8 and their squares around 2.5e17, beyond the 9e15 up to which a double holds every
  // integer.
  const auto planeAt = [](double scale) {
    LabelledVectors data(GaussianClouds(2, 8, 2, 0.5));
    for (auto& vector : data.vectors) {
      for (double& value : vector) value = scale * (value + 5.0);
    }
    return Plane(data, 1000.0);
  };
  const Plane small = planeAt(10.0), large = planeAt(1e8);
  ASSERT_EQ(large.error, CQTXError::QTX_OK);
  EXPECT_THAT(large.normal, testing::Pointwise(testing::DoubleNear(1e-4), small.normal));
  EXPECT_NEAR(large.bias, small.bias, 1e-3);
}

TEST(SVMLinearSolver, PassesCornersWhereMoreConstraintsMeetThanThereAreVariables) {
  for (unsigned int seed = 0; seed < 40; ++seed) {
    LabelledVectors data(GaussianClouds(2, 15, 2, 1.0, seed));
    // Rounding puts the samples on a coarse grid, where many of them coincide or share a line.
    for (auto& vector : data.vectors) {
      for (double& value : vector) value = 100.0 * std::round(value + 3.0);
    }
    EXPECT_EQ(Plane(data, 1000.0).error, CQTXError::QTX_OK) << seed;
  }
}

TEST(SVMLinearSolver, RefusesDataWithoutAPlane) {
  EXPECT_EQ(Plane({}, 1.0).error, 3501);
  EXPECT_EQ(Plane(LabelledVectors({{{1.0}}, {{1.0, 2.0}}}), 1.0).error, 3501);
  EXPECT_EQ(Plane(LabelledVectors({{{1.0}}, {{NAN}}}), 1.0).error, 3501);
  // The means are (1 + 3) / 2 and 2, hence equal. In the next line they differ by 1e-12, far above
  // the limit of 3e-22.
  EXPECT_EQ(Plane(LabelledVectors({{{1.0}, {3.0}}, {{2.0}}}), 1.0).error, 3502);
  EXPECT_EQ(Plane(LabelledVectors({{{3e-12}}, {{2e-12}}}), 0.0).error, 1);  // small is not the same
}

}  // namespace
}  // namespace ZELM::QTX
