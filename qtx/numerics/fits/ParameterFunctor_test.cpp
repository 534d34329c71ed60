/*
 * Tests the model curves through their public interface, mostly sums of Gaussian peaks in the
 * modes 1 to 5. Peaks() makes data from known triples, Gaussians() builds a model from start
 * triples, and the tests compare what the model gives back after a fit, a solution for the heights
 * or a change of parameters. Derivatives are checked against difference quotients. The remaining
 * tests cover excluded peaks and the independence of copies.
 */
#include "qtx/numerics/fits/ParameterFunctor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/fits/LevMarFit.h"
#include "qtx/testing/Axis.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;
using Values = std::vector<double>;

// Triples of centre, width and height.
Values Peaks(const Values& x, const Values& peaks) {
  Values y(x.size(), 0.0);
  // The list must hold whole triples, since the loop reads two values beyond each k.
  for (std::size_t k = 0; k < peaks.size(); k += 3) {
    CSpectrumFunction::Gaussian(x.begin(), y.begin(), static_cast<int>(x.size()), peaks[k],
                                peaks[k + 1], peaks[k + 2], true, 0);
  }
  return y;
}

CParameterFunctor Gaussians(int mode, const Values& start) {
  CParameterFunctor model(CParameterFunctor::MULTIPLE_GAUSS, static_cast<int>(start.size() / 3),
                          mode);
  // A count below start.size() would mean that the model refused the start values, and every later
  // check would be pointless.
  EXPECT_EQ(model.SetFreeParameters(start), static_cast<int>(start.size()));
  return model;
}

Values FreeParameters(const CParameterFunctor& model) {
  Values parameters;
  model.GetFreeParameters(parameters);
  return parameters;
}

Values NonlinearParameters(const CParameterFunctor& model) {
  Values parameters;
  model.GetNonlinFreeParameters(parameters);
  return parameters;
}

TEST(TestModel, HasKnownValuesAndDerivatives) {
  const Values x = {0.5, 1.0, 2.0};
  // 7 is no enumerator and selects the test model by default. The cast is well defined because the
  // enum has int as its fixed underlying type.
  for (const int mode : {1, 7}) {
    CParameterFunctor square(static_cast<CParameterFunctor::E_ParameterFunctorMode>(mode), 1, 0);
    EXPECT_EQ(square.SetFreeParameters({}), 0);
    EXPECT_EQ(square(3.0), 0.0);
    EXPECT_EQ(square.SetFreeParameters({2.0}), 1);
    EXPECT_EQ(square(3.0), 36.0);
    Values jacobian(3), y = {1.0, 1.0, 1.0};
    EXPECT_EQ(square.CalcDerivMat(x, y, jacobian.data()), 3);
    // The curve is (p * x) squared, with the derivative 2 * p * x * x by p. At p = 2 both are 4 *
    // x * x, which is why the same three numbers return as values below.
    EXPECT_THAT(jacobian, ElementsAre(1.0, 4.0, 16.0));
    EXPECT_EQ(square.LinOptResiduum(x, y, -1), 0);
    EXPECT_THAT(y, ElementsAre(0.0, 3.0, 15.0));
    square(x, y);
    EXPECT_THAT(y, ElementsAre(1.0, 4.0, 16.0));
  }
  CParameterFunctor decay(CParameterFunctor::TEST_MODEL, 2, 0);
  // This curve needs three parameters, so two are refused as a whole.
  EXPECT_EQ(decay.SetFreeParameters({3.0, -1.0}), 0);
  EXPECT_EQ(decay.SetFreeParameters({3.0, -1.0, -2.0}), 3);
  EXPECT_DOUBLE_EQ(decay(1.0), 3.0 * (std::exp(-1.0) - std::exp(-2.0)));
}

TEST(MultipleGauss, FitsOverlappingPeaksInEveryMode) {
  const Values x = Axis(99.0, 0.02, 150);
  struct Case {
    int mode;
    Values truth, start;
  };
  // The modes differ in what they vary. Modes 2 to 4 solve for the heights, so these may start at
  // 1. Modes 3 and 4 have one width for all peaks, so the true widths are equal. Modes 4 and 5
  // keep the centres, which therefore start at their true values.
  for (const Case& c :
       {Case{1, {100, 0.2, 50, 100.5, 0.3, 20}, {100.05, 0.25, 40, 100.4, 0.25, 30}},
        Case{2, {100, 0.2, 50, 100.5, 0.3, 20}, {100.05, 0.25, 1, 100.4, 0.25, 1}},
        Case{3, {100, 0.2, 50, 100.5, 0.2, 20}, {100.05, 0.25, 1, 100.4, 0.3, 1}},
        Case{4, {100, 0.2, 50, 100.5, 0.2, 20}, {100, 0.25, 1, 100.5, 0.3, 1}},
        Case{5, {100, 0.2, 50, 100.5, 0.3, 20}, {100, 0.25, 40, 100.5, 0.25, 30}}}) {
    SCOPED_TRACE(c.mode);
    for (const double unit : {1.0, 1e-15}) {  // ion currents can be as small
      const auto scaled = [](Values peaks, double factor) {
        for (std::size_t k = 2; k < peaks.size(); k += 3) peaks[k] *= factor;
        return peaks;
      };
      CParameterFunctor model = Gaussians(c.mode, scaled(c.start, unit));
      CLevMarFit fit;
      fit.Fit(x, Peaks(x, scaled(c.truth, unit)), model);
      // Heights are scaled back before the comparison. Near 1e-15, an absolute tolerance of 1e-5
      // would accept anything.
      EXPECT_THAT(scaled(FreeParameters(model), 1.0 / unit), Pointwise(DoubleNear(1e-5), c.truth));
    }
  }
}

TEST(MultipleGauss, HasTheSameDerivativesFarFromZero) {
  const auto derivatives = [](double origin) {
    Values x, y(40);
    for (int i = 0; i < 40; ++i) x.push_back(origin + i);
    CParameterFunctor model = Gaussians(2, {origin + 15.0, 3.0, 100.0, origin + 24.0, 4.0, 50.0});
    // The data depend on i and not on x, so they are the same for each origin. Whole numbers near
    // 1e9 are exact in a double, so differences come from the model's arithmetic alone.
    for (int i = 0; i < 40; ++i) y[i] = 90.0 * std::exp(-0.5 * (i - 16.0) * (i - 16.0) / 12.0);
    Values jacobian(4 * x.size());
    EXPECT_EQ(model.CalcDerivMat(x, y, jacobian.data()), 160);
    return jacobian;
  };
  const Values near = derivatives(0.0);
  for (const double origin : {1e6, 1e9}) {
    EXPECT_THAT(derivatives(origin), Pointwise(DoubleNear(1e-3), near));
  }
}

TEST(MultipleGauss, VariesParametersRelativeToTheirStart) {
  const Values start = {10, 2, 8, 20, 4, 6};
  // A centre is varied as a shift from 0, a width as a factor from 1. A height is a share of the
  // given one and starts at 0.5, so 8 begins as 4.
  EXPECT_THAT(NonlinearParameters(Gaussians(1, start)), ElementsAre(0, 1, 0.5, 0, 1, 0.5));
  EXPECT_THAT(NonlinearParameters(Gaussians(2, start)), ElementsAre(0, 1, 0, 1));
  EXPECT_THAT(NonlinearParameters(Gaussians(3, start)), ElementsAre(1, 0, 0));
  EXPECT_THAT(NonlinearParameters(Gaussians(5, start)), ElementsAre(1, 0.5, 1, 0.5));

  CParameterFunctor common = Gaussians(4, start);
  // Both peaks take the width 2, and the given heights 8 and 6 are halved. A factor of 1.5 then
  // widens both to 3.
  EXPECT_THAT(FreeParameters(common), ElementsAre(10, 2, 4, 20, 2, 3));
  EXPECT_EQ(common.SetNonlinFreeParameters({}), 0);
  EXPECT_EQ(common.SetNonlinFreeParameters({1.5}), 1);
  EXPECT_THAT(FreeParameters(common), ElementsAre(10, 3, 4, 20, 3, 3));

  CParameterFunctor all = Gaussians(1, start);
  // The shares of 1 bring back the full heights 8 and 6, the factor 0.5 turns the width 4 into 2,
  // and the shift of 5 moves the first centre by 0.5.
  EXPECT_EQ(all.SetNonlinFreeParameters({5, 1, 1, 0, 0.5, 1}), 6);
  EXPECT_THAT(FreeParameters(all), ElementsAre(10.5, 2, 8, 20, 2, 6));
  // Five values are too few for two peaks: none is taken, and the state from before remains.
  EXPECT_EQ(all.SetFreeParameters({1, 2, 3, 4, 5}), 0);
  EXPECT_THAT(FreeParameters(all), ElementsAre(10.5, 2, 8, 20, 2, 6));
}

TEST(MultipleGauss, HeightsAreTheLeastSquaresSolution) {
  const Values x = Axis(0.0, 0.25, 120);
  const Values truth = {10, 1, 5, 11, 2, 3, 20, 1, 1e-4};
  Values y = Peaks(x, truth);
  // A fourth peak lies beyond all data; a fifth is equal to the third and shares its height.
  CParameterFunctor model = Gaussians(2, {10, 1, 1e6, 11, 2, 1, 20, 1, 1, 60, 1, 1, 20, 1, 1});
  EXPECT_EQ(model.LinOptResiduum(x, y, -1), 1);
  EXPECT_THAT(y, Pointwise(DoubleNear(1e-9), Values(x.size(), 0.0)));
  // With two equal peaks only the sum of their heights is determined. The 1e-4 is split evenly
  // into 5e-5 each, and the peak without data gets 0 rather than an arbitrary height.
  EXPECT_THAT(
      FreeParameters(model),
      Pointwise(DoubleNear(1e-9), Values{10, 1, 5, 11, 2, 3, 20, 1, 5e-5, 60, 1, 0, 20, 1, 5e-5}));

  // Residuals hold the whole model, however small the start value.
  CParameterFunctor faint = Gaussians(2, {20, 1, 1e-11});
  y = Peaks(x, {20, 1, 5});
  EXPECT_EQ(faint.LinOptResiduum(x, y, -1), 1);
  EXPECT_THAT(y, Pointwise(DoubleNear(1e-9), Values(x.size(), 0.0)));

  Values shortY = {1.0};
  EXPECT_EQ(model.LinOptResiduum(x, shortY, -1), 0);
  // NaN data have no solution. The heights must stay at those of the last good call, which the
  // check of the first height confirms.
  Values withNaN(x.size(), std::nan(""));
  EXPECT_EQ(model.LinOptResiduum(x, withNaN, -1), 0);
  EXPECT_NEAR(FreeParameters(model)[2], 5.0, 1e-9);
}

// The model reuses what a step in one parameter leaves as it is.
TEST(MultipleGauss, DerivativesEqualFullRecomputation) {
  const Values x = Axis(0.0, 0.25, 120);
  const Values y = Peaks(x, {10, 1, 5, 11.5, 1.2, 3, 14, 0.9, 2});
  for (const int mode : {1, 2, 3, 4, 5}) {
    CParameterFunctor model = Gaussians(mode, {10.2, 1.1, 4, 11.3, 1, 4, 14.1, 1, 3});
    const Values parameters = NonlinearParameters(model);
    Values jacobian(parameters.size() * x.size());
    ASSERT_EQ(model.CalcDerivMat(x, y, jacobian.data()), static_cast<int>(jacobian.size()));

    // Each call starts from the unmoved parameters, so steps don't add up. In modes 2 to 4 the
    // heights are solved anew, so the quotient includes how they follow the step.
    const auto residuals = [&](std::size_t j, double difference) {
      Values moved = parameters;
      moved[j] += difference;
      model.SetNonlinFreeParameters(moved);
      Values result = y;
      model.LinOptResiduum(x, result, -1);
      return result;
    };
    const bool isAnalytic = mode == 1 || mode == 5;
    for (std::size_t j = 0; j < parameters.size(); ++j) {
      // A central difference has an error that shrinks with the square of the step, so 1e-5 is
      // small enough. The one-sided difference of the other modes has an error in proportion to
      // the step and needs a smaller one.
      const double difference = isAnalytic ? 1e-5 : 1e-8;
      const Values after = residuals(j, difference);
      const Values before = residuals(j, isAnalytic ? -difference : 0.0);
      for (std::size_t i = 0; i < x.size(); ++i) {
        const double slope = (after[i] - before[i]) / (isAnalytic ? 2.0 * difference : difference);
        const double value = jacobian[j * x.size() + i];
        ASSERT_NEAR(value, slope, isAnalytic ? 1e-5 : 1e-6) << "mode " << mode << ", column " << j;
      }
    }
  }
}

TEST(MultipleGauss, FlagsExcludePeaks) {
  const Values x = {10.0, 20.0};
  CParameterFunctor model = Gaussians(1, {10, 1, 8, 20, 1, 6});
  EXPECT_EQ(model(10.0), 4.0);
  EXPECT_EQ(model(20.0), 3.0);

  // One flag for two peaks: the second peak has no flag and still takes part.
  model.SetValidFlags({0});
  std::vector<int> flags;
  model.GetValidFlags(flags);
  EXPECT_THAT(flags, ElementsAre(0));
  Values y = {1.0, 1.0};
  // The fill of -1 tells zeros that were written from values left alone. At its centre a peak
  // changes only with its height, hence the single 6 at the end.
  Values jacobian(12, -1.0);
  EXPECT_EQ(model.CalcDerivMat(x, y, jacobian.data()), 6);
  EXPECT_THAT(jacobian, ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 6));
  EXPECT_EQ(model.LinOptResiduum(x, y, -1), 0);
  EXPECT_THAT(y, ElementsAre(-1, 2));

  // The flags follow the mode of the call.
  CParameterFunctor linear = Gaussians(2, {10, 1, 8, 20, 1, 6});
  linear.SetValidFlags({0, 1});
  y = {1.0, 1.0};
  // Mode 1 overrides the model's mode 2, so no heights are solved. The second peak keeps half of
  // 6, and at 20 the residual is 3 - 1 = 2.
  EXPECT_EQ(linear.LinOptResiduum(x, y, 1), 0);
  EXPECT_THAT(y, ElementsAre(-1, 2));

  // An excluded peak must not draw the fit: its derivatives are 0, but count.
  CParameterFunctor fixedCentres = Gaussians(5, {10, 1, 8, 20, 1, 6});
  fixedCentres.SetValidFlags({0, 1});
  EXPECT_EQ(fixedCentres.CalcDerivMat(x, y, jacobian.data()), 8);
  EXPECT_THAT(Values(jacobian.begin(), jacobian.begin() + 8), ElementsAre(0, 0, 0, 0, 0, 0, 0, 6));
}

TEST(ParameterFunctor, CopiesAreIndependent) {
  auto original = std::make_unique<CParameterFunctor>(Gaussians(1, {10, 1, 8}));
  CParameterFunctor copy = *original;
  copy.SetFreeParameters({20, 1, 4});
  EXPECT_EQ((*original)(10.0), 4.0);
  CParameterFunctor assigned(CParameterFunctor::TEST_MODEL, 1, 0);
  assigned = *original;
  // The assigned model is read after the original is gone, so it must own what it uses.
  original.reset();
  EXPECT_EQ(assigned.GetStrategyID(), CParameterFunctor::MULTIPLE_GAUSS);
  EXPECT_EQ(assigned(10.0), 4.0);
  EXPECT_EQ(copy(20.0), 2.0);
  EXPECT_EQ(copy.Get_Error(), 1);
}

}  // namespace
}  // namespace ZELM::QTX
