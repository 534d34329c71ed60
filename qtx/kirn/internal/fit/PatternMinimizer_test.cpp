/*
 * Runs the three drivers through the same cases with a model so plain that its steps can be
 * foretold: each parameter is the value of one data point, so the targets are the answer. Identity
 * records the parameters of each evaluation, which lets the tests check the path of a fit and not
 * only its end. The slope function can falsify the derivatives at chosen evaluations, counted from
 * 1, to bring about singular equations or steps that are far too short.
 */
#include "qtx/kirn/internal/fit/PatternMinimizer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX::internal {
namespace {

// Point j of this model is parameter j, and its last point is always 1. It notes every trial.
class Identity : public CGaussPattern {
 public:
  explicit Identity(const std::vector<double>& targets) : CGaussPattern({0, targets, {}, {}}) {}

  int Evaluate(tagPatternEval* e) override {
    trials.push_back({e->pParams[0], e->pParams[1]});
    for (int i = 0; i < 4; ++i) {
      e->pModel[i] = i < e->nParams ? e->pParams[i] : 1.0;
      for (int j = 0; j < e->nParams; ++j)
        e->pDeriv[e->nParams * i + j] = i == j ? slope(std::ssize(trials)) : 0.0;
    }
    return 4;
  }

  std::function<double(int evaluation)> slope = [](int) { return 1.0; };
  std::vector<std::array<double, 2>> trials;
};

using Driver = decltype(&PatternMinimizer::NLFit2);
constexpr Driver kGaussian = &PatternMinimizer::NLFit2,
                 kIonTrap = &PatternMinimizer::NLFit3HalvornGaussian,
                 kTail = &PatternMinimizer::NLFit3ExpModGaussian;

class Minimizer : public testing::TestWithParam<Driver> {
 protected:
  int Fit() { return (PatternMinimizer().*GetParam())(model, std::vector(4, 1.0), fit); }

  // Has to be declared before the model, which is built from it.
  std::vector<double> targets = {5.0, 3.0, 1.0, 1.0};
  Identity model{targets};
  BoundedFit fit{.parameters = {2.0, 2.0, 2.0},
                 .low = {0.0, 0.0, 0.0},
                 .high = {9.0, 9.0, 9.0},
                 .tolerance = 1.0};
};

TEST_P(Minimizer, EndsAtTheMinimum) {
  ASSERT_EQ(Fit(), CQTXError::QTX_OK);
  EXPECT_NEAR(fit.parameters[0], 5.0, 1e-6);
  EXPECT_NEAR(fit.parameters[1], 3.0, 1e-6);
  // The 13 of the ion trap rules are two evaluations at the start, ten iterations and one for the
  // covariances.
  EXPECT_LE(model.trials.size(), GetParam() == kIonTrap ? 13u : 22u);
}

TEST_P(Minimizer, StopsAtOrBeforeABound) {
  // The targets are this far away because a damping of 1000 leaves a thousandth of the first step,
  // here about 100, which still crosses the bounds.
  targets = {-1e5, 1e5, 1.0, 1.0};
  ASSERT_EQ(Fit(), CQTXError::QTX_OK);
  EXPECT_NEAR(model.trials[1][0], GetParam() == kTail ? 0.0 : 0.2, 1e-12);
  EXPECT_NEAR(model.trials[1][1], GetParam() == kTail ? 9.0 : 8.3, 1e-12);

  fit.low = fit.high = {};
  Fit();
  EXPECT_NEAR(fit.parameters[0], GetParam() == kGaussian ? -1e5 : 0.0, 1e-3);
}

TEST_P(Minimizer, StartsOnceMoreWithANarrowerPeak) {
  model.slope = [](int) { return 0.0; };
  EXPECT_EQ(Fit(), CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);
  EXPECT_EQ(fit.chi2, BoundedFit::kNoFit);
  EXPECT_EQ(model.trials, (decltype(model.trials){{2.0, 2.0}, {2.0, 1.6}}));
}

TEST_P(Minimizer, GoesOnWithAWiderPeakWhereItIsStuck) {
  // The second evaluation is the first trial, which gains and is taken along with its slopes of 0.
  // The next step then finds singular equations and doubles the width.
  model.slope = [](int evaluation) { return evaluation == 2 ? 0.0 : 1.0; };
  ASSERT_EQ(Fit(), CQTXError::QTX_OK);
  EXPECT_EQ(model.trials[2][1], 2.0 * model.trials[1][1]);
  EXPECT_NEAR(fit.parameters[1], 3.0, 1e-6);
}

TEST_P(Minimizer, GivesUpOnNaNAndOnEndlessGains) {
  // Slopes a thousand times too steep make each step far too short, so it gains without arriving.
  model.slope = [](int) { return 1e3; };
  EXPECT_EQ(Fit(), CQTXError::QTX_OK);  // the damping has vanished
  model.slope = [](int evaluation) { return evaluation % 2 == 0 ? 0.0 : 1.0; };
  targets[0] = 1e3;
  fit.high[0] = 1e4;
  Fit();
  EXPECT_LT(model.trials.size(), 3u * PatternMinimizer::kMaxIterations);

  model.slope = [](int) { return 1.0; };
  targets[3] = std::nan("");
  EXPECT_EQ(Fit(), CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);
}

INSTANTIATE_TEST_SUITE_P(Drivers, Minimizer, testing::Values(kGaussian, kIonTrap, kTail),
                         [](const auto& info) { return std::to_string(info.index); });

}  // namespace
}  // namespace ZELM::QTX::internal
