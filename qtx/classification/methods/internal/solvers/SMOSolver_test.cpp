/*
 * Trains small machines and checks the results by the optimality conditions of the dual problem,
 * by reference values and by error codes. A machine trains in its constructor and keeps the
 * outputs together with the kernel, so that its sums and objective can be worked out afterwards
 * from the support vectors alone. The automatic bound and the rows of the kernel matrix, on which
 * training relies, have tests of their own.
 */
#include "qtx/classification/methods/internal/solvers/SMOSolver.h"

#include <gmock/gmock.h>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/internal/solvers/AutomaticCost.h"
#include "qtx/classification/methods/internal/solvers/KernelRows.h"
#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Kernel = CClassificationKernelParameter;

CSMOSolver SolverWithBound(double bound) {
  CSMOSolver solver;
  solver.SetC(bound);
  return solver;
}

struct Machine {
  Machine(const CSMOSolver& solver, const LabelledVectors& data, const Kernel& ofTraining = {},
          TrainingHost* host = nullptr)
      : kernel(ofTraining) {
    // Train() stores the self products of the samples in the kernel, which is why each machine has
    // its own copy.
    solver.Train(data.vectors, data.labels, kernel, bias, vectors, coefficients, error, host, host);
  }

  double Sum(const std::vector<double>& x) const {
    double sum = 0.0;
    for (std::size_t k = 0; k < vectors.size(); ++k) {
      sum += coefficients[k] * kernel.Kernel(vectors[k], x, -1, -1, 0.0);
    }
    return sum;
  }

  double Objective() const {
    double sum = 0.0;
    for (std::size_t k = 0; k < vectors.size(); ++k) {
      // Labels are ±1, so the absolute value of a coefficient is its α. The addend of scaled
      // bounds is left out here.
      sum += std::abs(coefficients[k]) - 0.5 * coefficients[k] * Sum(vectors[k]);
    }
    return sum;
  }

  // For classes of equal size, whose bias is the threshold.
  void ExpectOptimal(const LabelledVectors& data, double ofPositives, double ofNegatives,
                     double diagonalPerBound = 0.0) const {
    ASSERT_EQ(error, CQTXError::QTX_OK);
    EXPECT_NEAR(std::accumulate(coefficients.begin(), coefficients.end(), 0.0), 0.0,
                1e-7 * ofPositives);
    for (std::size_t i = 0; i < data.labels.size(); ++i) {
      const double y = data.labels[i], bound = y > 0.0 ? ofPositives : ofNegatives;
      // The search goes by value, so the samples must differ from each other. One that is not
      // found has α = 0.
      const std::size_t k = std::ranges::find(vectors, data.vectors[i]) - vectors.begin();
      const double alpha = k < vectors.size() ? y * coefficients[k] : 0.0;
      // Sum() leaves out what scaled bounds add to the diagonal, so it is added here: with a bound
      // of 0.6 and α = 0.1 that is 4 · 0.6 · 0.1 = 0.24. The side must then be at least 1 for α =
      // 0, at most 1 at the bound, and 1 in between.
      const double side = y * (Sum(data.vectors[i]) - bias) + diagonalPerBound * bound * alpha;
      EXPECT_LE(alpha, bound * (1.0 + 1e-9));
      EXPECT_TRUE(alpha == 0.0 || side < 1.001) << i;
      EXPECT_TRUE(alpha > 0.999 * bound || side > 0.999) << i;
    }
  }

  Kernel kernel;
  double bias = 0.0;
  CSMOSolver::Rows vectors;
  std::vector<double> coefficients;
  CQTXError::ERRORCODES error;
};

// Objective and threshold from svm(cost = 2, scale = FALSE, tolerance = 1e-9) of R's e1071.
TEST(SMOSolver, AgreesWithAnIndependentPackage) {
  const LabelledVectors data(OverlappingWaves());
  Kernel polynomial, radial;
  polynomial.SetPolynomialKernel(0.5, 1.0, 3.0);
  radial.SetRadialBasisFunctionKernel(0.7);
  for (const auto& [kernel, objective, bias] : {std::tuple{Kernel(), 35.81871269, 0.51712754},
                                                {polynomial, 22.17666978, 0.71310537},
                                                {radial, 29.05701617, 0.00441574}}) {
    const Machine machine(SolverWithBound(2.0), data, kernel);
    machine.ExpectOptimal(data, 2.0, 2.0);
    EXPECT_NEAR(machine.Objective(), objective, 1e-4);
    EXPECT_NEAR(machine.bias, bias, 1e-3);
  }
}

TEST(SMOSolver, ReachesTheOptimumWithABoundForEachClass) {
  const LabelledVectors data(OverlappingWaves());
  CSMOSolver solver;
  // The first bound is that of the negative labels and is raised from 0.05 to 0.1, whereas
  // ExpectOptimal() takes the positive one first.
  solver.SetScaledC(0.05, 2.0);
  Machine(solver, data).ExpectOptimal(data, 2.0, 0.1, 4.0);
  solver.SetScaledC(0.6, 0.2);
  Machine(solver, data).ExpectOptimal(data, 0.2, 0.6, 4.0);
}

TEST(SMOSolver, ReachesTheOptimumWhenLongVectorsMakeAllMultipliersSmall) {
  LabelledVectors data(GaussianClouds(2, 10, 100, 2.0));
  for (auto& vector : data.vectors) {
    for (double& value : vector) value *= 20.0;
  }
  const double automatic = AutomaticCost(data.vectors);
  // A solver without a bound falls back on the automatic one, so the expected bound is computed
  // from the same vectors.
  Machine(CSMOSolver(), data).ExpectOptimal(data, automatic, automatic);
  Machine(SolverWithBound(5.0), data).ExpectOptimal(data, 5.0, 5.0);
}

// The mean squared distance is 48 / 4 = 12, which gives 1/12. Equal vectors have no spread, and
// the result is then 1.
TEST(AutomaticCost, FollowsTheSpread) {
  // Squared distances of 4, 4, 4 and 36 from the centre at 7.
  EXPECT_DOUBLE_EQ(AutomaticCost({{5.0}, {5.0}, {5.0}, {13.0}}), 1 / 12.0);
  EXPECT_EQ(AutomaticCost({{5.0}, {5.0}}), 1.0);
}

TEST(SMOSolver, BiasCarriesTheShareOfTheClasses) {
  // The plane lies midway between 1 and 3: both have α = 0.5, the weight is 0.5 · (3 - 1) = 1 and
  // the threshold 2. The mean label (3 - 1) / 4 = 0.5 is added to it.
  const Machine machine(SolverWithBound(10.0), LabelledVectors({{{3.0}, {4.0}, {5.0}}, {{1.0}}}));
  EXPECT_NEAR(machine.Sum({1.0}), 1.0, 1e-4);
  EXPECT_NEAR(machine.bias, 2.0 + 0.5, 1e-4);
}

TEST(SMOSolver, EndsWhenItsStepsAreUsedUp) {
  // The classes alternate along the line, so no threshold parts them, and the huge bound lets the
  // multipliers grow until the budget is spent.
  const LabelledVectors data({{{0.0}, {2.0}, {2.5}}, {{1.0}, {3.0}}});
  const Machine machine(SolverWithBound(1e7), data);
  EXPECT_EQ(machine.error, CQTXError::CSMOSOLVER_CONVERGENCE_FAILED);
  EXPECT_FALSE(machine.vectors.empty());
  EXPECT_LT(std::abs(machine.bias), 100.0);
  TrainingHost host(10);
  EXPECT_EQ(Machine(SolverWithBound(1e7), data, {}, &host).error, CQTXError::QTX_USER_ABORT);
}

TEST(SMOSolver, RefusesWhatIsNoProblemOfTwoClasses) {
  const auto codeOf = [](const CSMOSolver::Rows& vectors, const std::vector<double>& labels,
                         const Kernel& kernel = {}) {
    LabelledVectors data;
    data.vectors = vectors;
    data.labels = labels;
    return Machine(CSMOSolver(), data, kernel).error;
  };
  EXPECT_EQ(codeOf({}, {}), 3600);
  EXPECT_EQ(codeOf({{1.0}, {2.0}}, {1.0, 1.0}), 3600);
  EXPECT_EQ(codeOf({{1.0}, {2.0}, {3.0}}, {1.0, -1.0, 0.0}), 3600);
  EXPECT_EQ(codeOf({{1.0}, {2.0, 3.0}}, {1.0, -1.0}), 3600);
  EXPECT_EQ(codeOf({{}, {}}, {1.0, -1.0}), 3501);
  EXPECT_EQ(codeOf({{1.0}, {NAN}}, {1.0, -1.0}), 3501);
  Kernel root;
  root.SetPolynomialKernel(1.0, 0.0, 0.5);
  // The self products are both 1 and pass the first check. Only the product of the two samples,
  // -1, has no real root, so the failure shows up during training.
  EXPECT_EQ(codeOf({{1.0}, {-1.0}}, {1.0, -1.0}, root), 3642);
}

TEST(KernelRows, AreTheSameWhetherOrNotAllFitIntoMemory) {
  const auto samples = GaussianClouds(1, 7, 300, 0.0)[0];
  Kernel kernel;
  kernel.SetRadialBasisFunctionKernel(0.002);
  std::vector<double> selfProducts;
  for (const auto& x : samples) selfProducts.push_back(FeatureProduct(x, x));
  // For 7 samples, 49 values are the whole matrix, 21 are three rows, and 1 is less than a row.
  // The order below returns to rows 3 and 0 after others were asked for.
  for (const std::size_t cells : {1, 21, 49}) {
    KernelRows rows(samples, kernel, selfProducts, std::vector(7, 0.5), cells);
    for (const int i : {0, 3, 6, 3, 1, 0}) {
      for (int j = 0; j < 7; ++j) {
        EXPECT_NEAR(rows.Row(i)[j], kernel.Kernel(samples[i], samples[j], i, j, i == j ? 0.5 : 0.0),
                    1e-12);
      }
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
