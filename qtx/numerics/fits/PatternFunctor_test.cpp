/*
 * Checks patterns of Gaussian and exponentially modified Gaussian peaks, first alone and then as
 * parts of a model with a position and an amplitude for each pattern. The fixture builds data from
 * known amplitudes, and the tests recover them by the nonlinear fit or by the linear solution
 * alone. Model and fixture share the pattern objects, so a fit moves the patterns of the fixture
 * too.
 */
#include "qtx/numerics/fits/PatternFunctor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/fits/LevMarFit.h"
#include "qtx/testing/Axis.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Values = std::vector<double>;

TEST(PatternFunctor, IsTheSumOfItsPeaksAndMovesAsAWhole) {
  CGaussPatternFunctor gauss({100, 101, 102}, 0.1, {1.0, 0.5});
  EXPECT_DOUBLE_EQ(gauss(100.0), 1.0);
  // One sigma from the second peak. The other two are 11 and 9 sigma away, beyond the end of a
  // peak at 7 sigma.
  EXPECT_NEAR(gauss(101.1), 0.5 * std::exp(-0.5), 1e-12);
  // Exactly 0, since the third peak has no intensity given and the second one ends long before.
  EXPECT_EQ(gauss(102.0), 0.0);
  gauss.SetPosition(200.0);
  EXPECT_DOUBLE_EQ(gauss(201.0), 0.5);
  EXPECT_EQ(gauss(100.0), 0.0);

  const CEMGPatternFunctor emg({50, 51}, 0.1, 0.2, {3.0, 1.0});
  double xMax, yMax;
  CSpectrumFunction().EMGMaximum(xMax, yMax, 50.0, 0.1, 0.2, 1.0);
  EXPECT_NEAR(emg(xMax), 3.0, 1e-6);

  const Values x = Axis(49.0, 0.05, 60);
  gauss.SetPosition(50.0);
  for (const CPatternFunctor* pattern :
       {static_cast<const CPatternFunctor*>(&gauss), static_cast<const CPatternFunctor*>(&emg)}) {
    // The old content has to vanish: evaluation replaces both the size and the values of y.
    Values y = {7.0};
    (*pattern)(x, y);
    ASSERT_EQ(y.size(), x.size());
    for (std::size_t i = 0; i < x.size(); ++i) EXPECT_NEAR(y[i], (*pattern)(x[i]), 1e-10);
  }
}

TEST(PatternFunctor, ReportsWhatMakesNoPattern) {
  EXPECT_EQ(CGaussPatternFunctor({}, 0.1, {1.0}).GetErrorCode(),
            CQTXError::PARAMETERFUNCTOR_EXCEPTION);
  const CEMGPatternFunctor noShape({1.0}, -1.0, 1.0, {1.0});
  EXPECT_EQ(noShape.GetErrorCode(), CQTXError::CFUNCTIONS_EMGMAXIMUM_NOINCLUSION);
  // Without a maximum the factor from height to area stays 0, and with it every value of the
  // pattern.
  EXPECT_EQ(noShape(1.0), 0.0);
  EXPECT_EQ(CEMGPatternFunctor()(1.0), 0.0);
}

// Two interleaved isotope patterns, one of them with tails.
class PatternModel : public testing::Test {
 protected:
  PatternModel() {
    for (CPatternFunctor* pattern :
         {static_cast<CPatternFunctor*>(&gauss), static_cast<CPatternFunctor*>(&emg)}) {
      // The range counts data points, not x: 0 to size - 1 lets the pattern cover the whole axis.
      pattern->SetXMin(0.0);
      pattern->SetXMax(static_cast<double>(x.size()) - 1.0);
    }
    // The second pattern needs a vector of its own, as evaluating it into y would overwrite the
    // first.
    Values part;
    gauss(x, y);
    emg(x, part);
    for (std::size_t i = 0; i < x.size(); ++i) y[i] = 40.0 * y[i] + 5.0 * part[i];
  }

  // The free parameters are a position and an amplitude for each pattern in turn. The mode decides
  // which of them the nonlinear fit varies.
  CParameterFunctor Model(int mode) {
    return CParameterFunctor(CParameterFunctor::PATTERNS, {&gauss, &emg}, mode);
  }

  CGaussPatternFunctor gauss{{500.0, 501.0, 502.0}, 0.08, {1.0, 0.6, 0.2}};
  CEMGPatternFunctor emg{{500.1, 500.6, 501.1}, 0.05, 0.05, {1.0, 0.7, 0.3}};
  const Values x = Axis(499.0, 0.02, 220);
  Values y;
};

TEST_F(PatternModel, FitsPositionsAndAmplitudes) {
  for (const int mode : {1, 2}) {
    CParameterFunctor model = Model(mode);
    EXPECT_EQ(model.SetFreeParameters({500.01, 30.0, 500.08, 6.0}), 4);
    Values parameters;
    model.GetNonlinFreeParameters(parameters);
    // Positions start at 0, so they count from their starting values. The amplitudes 30 and 6 both
    // appear as 1.2, hence not in units of the data. Mode 2 leaves the amplitudes out, yet the fit
    // finds them as well.
    EXPECT_EQ(parameters, mode == 1 ? (Values{0, 1.2, 0, 1.2}) : (Values{0, 0}));
    CLevMarFit().Fit(x, y, model);
    model.GetFreeParameters(parameters);
    EXPECT_THAT(parameters, Pointwise(DoubleNear(1e-6), Values{500.0, 40.0, 500.1, 5.0}));
    // Left at its start of 500.01, the pattern would give exp(-0.5 * (0.01 / 0.08)^2) = 0.992
    // here.
    EXPECT_NEAR(gauss(500.0), 1.0, 1e-6);  // the patterns have moved along
    EXPECT_NEAR(model(500.0), 40.0 * gauss(500.0) + 5.0 * emg(500.0), 1e-4);
  }
}

TEST_F(PatternModel, SolvesAmplitudesAtFixedPositions) {
  CParameterFunctor model = Model(3);
  model.SetFreeParameters({500.0, 1.0, 500.1, 1.0});
  // The model has to put the pattern back to 500 before it solves. At 400 all its peaks end far
  // below the axis, and no amplitude could be found.
  gauss.SetPosition(400.0);  // as another model of the same pattern would
  CLevMarFit fit;
  fit.Fit(x, y, model);
  EXPECT_EQ(fit.GetInfo(), CLevMarFit::GRADIENT_VANISHED);
  Values parameters;
  model.GetFreeParameters(parameters);
  EXPECT_THAT(parameters, Pointwise(DoubleNear(1e-10), Values{500.0, 40.0, 500.1, 5.0}));
}

TEST_F(PatternModel, CountsAPatternInsideItsWindowAlone) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  struct Case {
    double xMin, xMax;
    int first, end;  // the points of the window
  };
  for (const Case& c :
       {Case{40.4, 60.4, 40, 61}, Case{-9.0, 60.0, 0, 61}, Case{50.0, 20.0, 50, 51},
        Case{45.0, kInfinity, 45, 220}, Case{300.0, 400.0, 0, 0}, Case{-20.0, -10.0, 0, 0}}) {
    CParameterFunctor model(CParameterFunctor::PATTERNS, {&gauss}, 3);
    model.SetFreeParameters({500.0, 2.0});
    // Set after the model is built, so the model has to read the window when it solves.
    gauss.SetXMin(c.xMin);
    gauss.SetXMax(c.xMax);
    Values data;
    gauss(x, data);
    // LinOptResiduum overwrites the data with model minus data. Inside the window the amplitude 1
    // leaves 0; outside the model is 0, which leaves the negative profile.
    const Values profile = data;
    EXPECT_EQ(model.LinOptResiduum(x, data, -1), 1);
    Values parameters;
    model.GetFreeParameters(parameters);
    EXPECT_NEAR(parameters[1], c.end > c.first ? 1.0 : 0.0, 1e-12);
    for (int i = 0; i < 220; ++i) {
      const bool isInside = c.first <= i && i < c.end;
      ASSERT_NEAR(data[i], isInside ? 0.0 : -profile[i], 1e-11) << c.xMin << " at " << i;
    }
  }
}

TEST_F(PatternModel, RefusesWhatItCannotMove) {
  // Two patterns need four parameters; with three, none is taken.
  EXPECT_EQ(Model(3).SetFreeParameters({500.0, 1.0, 500.1}), 0);
  CParameterFunctor square(CParameterFunctor::TEST_MODEL, 1, 0);
  // Neither a functor that is no pattern nor a null pointer has a position to set. The model then
  // refuses parameters, evaluates to 0 and solves nothing, although its first pattern is valid.
  for (CDoubleFunctor* functor :
       {static_cast<CDoubleFunctor*>(&square), static_cast<CDoubleFunctor*>(nullptr)}) {
    CParameterFunctor model(CParameterFunctor::PATTERNS, {&gauss, functor}, 1);
    EXPECT_EQ(model.SetFreeParameters({500.0, 1.0, 500.0, 1.0}), 0);
    EXPECT_EQ(model(500.0), 0.0);
    EXPECT_EQ(model.LinOptResiduum(x, y, -1), 0);
  }
  CParameterFunctor empty(CParameterFunctor::PATTERNS, 2, 1);
  EXPECT_EQ(empty.LinOptResiduum(x, y, -1), 0);
}

}  // namespace
}  // namespace ZELM::QTX
