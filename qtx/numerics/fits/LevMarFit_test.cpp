/*
 * Runs fits from outside and judges them by the code they report, the parameters they leave in the
 * model and the text they print. In most tests a CurveModel wraps a plain function: the fit reads
 * the start from it, sets trial parameters and has it turn the data into residuals, so the model's
 * state after the fit is the result. The other tests use the built-in TEST_MODEL. The reference
 * problems check accuracy, while small made-up curves drive the fit into one particular ending
 * each.
 */
#include "qtx/numerics/fits/LevMarFit.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <functional>
#include <limits>
#include <string>
#include <vector>

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;
using Curve = std::function<double(const Values& parameters, double x)>;

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// A model of the test's own, without derivatives.
class CurveModel : public CParameterFunctor {
 public:
  CurveModel(Curve curve, Values start)
      : CParameterFunctor(TEST_MODEL, 0, 0), parameters(std::move(start)), m_curve(curve) {}

  void GetNonlinFreeParameters(Values& values) const override { values = parameters; }
  int SetNonlinFreeParameters(const Values& values) override {
    parameters = values;
    return static_cast<int>(values.size());
  }
  // On entry y holds the data, on return the residuals, model minus data. The loop runs over x, so
  // y must be at least as long.
  int LinOptResiduum(const Values& x, Values& y, int) override {
    ++evaluations;
    for (std::size_t i = 0; i < x.size(); ++i) y[i] = m_curve(parameters, x[i]) - y[i];
    return 0;
  }

  Values parameters;
  int evaluations = 0;

 private:
  Curve m_curve;
};

// Evaluates at the parameters the model holds now. Takes y by value because LinOptResiduum
// overwrites it, and the caller still needs the data.
double SumOfSquares(CParameterFunctor& model, const Values& x, Values y) {
  model.LinOptResiduum(x, y, -1);
  double sum = 0.0;
  for (const double residual : y) sum += residual * residual;
  return sum;
}

// Problems of the NIST Statistical Reference Datasets with their certified results.
struct Reference {
  const char* name;
  Curve curve;
  Values x, y;
  // In each problem the first start lies further from the certified values than the second.
  Values starts[2];
  Values certified;
  double sumOfSquares;
};

// Rises from 0 towards b[0] at the rate b[1]. With the certified values of Misra1a, x = 77.6 gives
// about 9.99, against a measured 10.07.
double Saturation(const Values& b, double x) { return b[0] * (1.0 - std::exp(-b[1] * x)); }

const Reference kReferences[] = {
    {"Misra1a",
     Saturation,
     {77.6, 114.9, 141.1, 190.8, 239.9, 289.0, 332.8, 378.4, 434.8, 477.3, 536.8, 593.1, 689.1,
      760.0},
     {10.07, 14.73, 17.94, 23.93, 29.61, 35.18, 40.02, 44.82, 50.76, 55.05, 61.01, 66.40, 75.47,
      81.78},
     {{500.0, 0.0001}, {250.0, 0.0005}},
     {2.3894212918e2, 5.5015643181e-4},
     1.2455138894e-1},
    {"BoxBOD",
     Saturation,
     {1, 2, 3, 5, 7, 10},
     {109, 149, 149, 191, 213, 224},
     {{1.0, 1.0}, {100.0, 0.75}},
     {2.1380940889e2, 5.4723748542e-1},
     1.1680088766e3},
    {"DanWood",
     [](const Values& b, double x) { return b[0] * std::pow(x, b[1]); },
     {1.309, 1.471, 1.490, 1.565, 1.611, 1.680},
     {2.138, 3.421, 3.597, 4.340, 4.882, 5.660},
     {{1.0, 5.0}, {0.7, 4.0}},
     {7.6886226176e-1, 3.8604055871},
     4.3173084083e-3},
    {"Rat42",
     [](const Values& b, double x) { return b[0] / (1.0 + std::exp(b[1] - b[2] * x)); },
     {9, 14, 21, 28, 42, 57, 63, 70, 79},
     {8.930, 10.800, 18.590, 22.330, 39.350, 56.110, 61.730, 64.620, 67.080},
     {{100.0, 1.0, 0.1}, {75.0, 2.5, 0.07}},
     {7.2462237576e1, 2.6180768402, 6.7359200066e-2},
     8.0565229338},
    {"Eckerle4",
     [](const Values& b, double x) {
       // Changing the signs of b[0] and b[1] together gives the same curve, so the certified
       // values are met only if the fit keeps the positive signs of its starts.
       return b[0] / b[1] * std::exp(-0.5 * std::pow((x - b[2]) / b[1], 2));
     },
     {400.0, 405.0, 410.0, 415.0, 420.0, 425.0, 430.0, 435.0, 436.5, 438.0, 439.5, 441.0,
      442.5, 444.0, 445.5, 447.0, 448.5, 450.0, 451.5, 453.0, 454.5, 456.0, 457.5, 459.0,
      460.5, 462.0, 463.5, 465.0, 470.0, 475.0, 480.0, 485.0, 490.0, 495.0, 500.0},
     {0.0001575, 0.0001699, 0.0002350, 0.0003102, 0.0004917, 0.0008710, 0.0017418,
      0.0046400, 0.0065895, 0.0097302, 0.0149002, 0.0237310, 0.0401683, 0.0712559,
      0.1264458, 0.2073413, 0.2902366, 0.3445623, 0.3698049, 0.3668534, 0.3106727,
      0.2078154, 0.1164354, 0.0616764, 0.0337200, 0.0194023, 0.0117831, 0.0074357,
      0.0022732, 0.0008800, 0.0004579, 0.0002345, 0.0001586, 0.0001143, 0.0000710},
     {{1.0, 10.0, 500.0}, {1.5, 5.0, 450.0}},
     {1.5543827178, 4.0888321754, 4.5154121844e2},
     1.4635887487e-3},
    {"MGH09",
     [](const Values& b, double x) {
       return b[0] * (x * x + x * b[1]) / (x * x + x * b[2] + b[3]);
     },
     {4.0, 2.0, 1.0, 0.5, 0.25, 0.167, 0.125, 0.1, 0.0833, 0.0714, 0.0625},
     {0.1957, 0.1947, 0.1735, 0.16, 0.0844, 0.0627, 0.0456, 0.0342, 0.0323, 0.0235, 0.0246},
     {{25.0, 39.0, 41.5, 39.0}, {0.25, 0.39, 0.415, 0.39}},
     {1.9280693458e-1, 1.9128232873e-1, 1.2305650693e-1, 1.3606233068e-1},
     3.0750560385e-4},
};

TEST(LevMarFit, ReachesTheCertifiedValuesOfReferenceProblems) {
  for (const Reference& reference : kReferences) {
    for (const Values& start : reference.starts) {
      SCOPED_TRACE(reference.name);
      CurveModel model(reference.curve, start);
      CLevMarFit fit;
      fit.settings.maxIterations = 2000;
      EXPECT_EQ(fit.Fit(reference.x, reference.y, model), 1);
      // Codes 1 to 4 mean that a tolerance was met. The codes above them, for the limits of
      // precision or of iterations, fail here even if the parameters are good.
      EXPECT_GE(fit.GetInfo(), CLevMarFit::SUM_OF_SQUARES_CONVERGED);
      EXPECT_LE(fit.GetInfo(), CLevMarFit::GRADIENT_VANISHED);
      for (std::size_t j = 0; j < reference.certified.size(); ++j) {
        // The ratio makes the bound relative, so that it suits 5.5e-4 as well as 239. It needs
        // certified values other than 0.
        EXPECT_NEAR(model.parameters[j] / reference.certified[j], 1.0, 1e-6) << "from " << start[0];
      }
      EXPECT_NEAR(SumOfSquares(model, reference.x, reference.y) / reference.sumOfSquares, 1.0,
                  1e-9);
    }
  }
}

double Line(const Values& b, double x) { return b[0] * x; }

// Any step away from the start makes this worse.
double Pit(const Values& b, double x) { return b[0] == 1.0 ? x : 100.0 + b[0] * x; }

TEST(LevMarFit, EveryOutcomeHasItsCode) {
  const auto outcome = [](const CLevMarFit::Settings& settings, Curve curve, Values start,
                          const Values& x, const Values& y) {
    CurveModel model(curve, start);
    CLevMarFit fit;
    fit.settings = settings;
    fit.Fit(x, y, model);
    return fit.GetInfo();
  };
  const auto tolerances = [](double sumOfSquares, double parameters, double gradient) {
    CLevMarFit::Settings settings;
    settings.sumOfSquaresTolerance = sumOfSquares;
    settings.parameterTolerance = parameters;
    settings.gradientTolerance = gradient;
    return settings;
  };
  // Taken by position: a problem inserted before Rat42 in the table would change the cases below.
  const Reference& rat42 = kReferences[3];
  const auto fitRat42 = [&](const CLevMarFit::Settings& settings) {
    return outcome(settings, rat42.curve, rat42.starts[0], rat42.x, rat42.y);
  };
  EXPECT_EQ(fitRat42(tolerances(1e-6, 0.0, 0.0)), CLevMarFit::SUM_OF_SQUARES_CONVERGED);
  EXPECT_EQ(fitRat42(tolerances(0.0, 1e-6, 0.0)), CLevMarFit::PARAMETERS_CONVERGED);
  // Tolerances this wide are both met at the same step, which gives the combined code.
  EXPECT_EQ(fitRat42(tolerances(1.0, 1.0, 0.0)), CLevMarFit::BOTH_CONVERGED);
  EXPECT_EQ(fitRat42(tolerances(0.0, 0.0, 1e-6)), CLevMarFit::GRADIENT_VANISHED);
  // The start fits the data exactly, so all residuals are 0 and there is nothing left to reduce.
  EXPECT_EQ(outcome({}, Line, {2.0}, {1, 2, 3}, {2, 4, 6}), CLevMarFit::GRADIENT_VANISHED);
  // The norm after the first step is already below 1.5 times itself, so the fit ends there.
  EXPECT_EQ(fitRat42({.relativeTolerance = 1.5}), CLevMarFit::RELATIVE_TOLERANCE_REACHED);
  EXPECT_EQ(fitRat42({.maxIterations = 1}), CLevMarFit::TOO_MANY_ITERATIONS);

  // Without tolerances, precision sets the end. The model p^2 starts at p = 1, so close to its best
  // value that the sum of squares cannot tell, or not even the derivative.
  const auto none = tolerances(0.0, 0.0, 0.0);
  const auto fitSquare = [&](double y1, double y2) {
    CParameterFunctor square(CParameterFunctor::TEST_MODEL, 1, 0);
    square.SetFreeParameters({1.0});
    CLevMarFit fit;
    fit.settings = none;
    fit.Fit({1, 1}, {y1, y2}, square);
    return fit.GetInfo();
  };
  // The values differ from 1 by almost exactly -1 and +1, and the best p^2 is 1 - 2^-30. Reaching
  // it lowers the sum of squares from about 2 by 2^-59, too little for a double to show, while the
  // cosine of about 2^-30 is still well above precision.
  EXPECT_EQ(fitSquare(2.0 - 0x1p-30, -0x1p-30), CLevMarFit::SUM_OF_SQUARES_AT_PRECISION);
  EXPECT_EQ(outcome(none, Pit, {1.0}, {1, 2}, {0, 0}), CLevMarFit::PARAMETERS_AT_PRECISION);
  // The differences are 1 - 2^-53 and -1. They cancel to a cosine of about 2^-54, which is not 0
  // but is below the precision of a double.
  EXPECT_EQ(fitSquare(0x1p-53, 2.0), CLevMarFit::GRADIENT_AT_PRECISION);
}

TEST(LevMarFit, RefusesImproperInput) {
  struct Case {
    Values start, x, y;
  };
  // In order: no parameters, more parameters than points, no points, x and y of different length,
  // NaN in y, infinity in x, and a NaN start.
  for (const auto& [start, x, y] :
       {Case{{}, {1, 2}, {1, 2}}, Case{{1, 2, 3}, {1, 2}, {1, 2}}, Case{{1}, {}, {}},
        Case{{1}, {1, 2, 3}, {1, 2}}, Case{{1}, {1, 2, 3}, {1, kNaN, 3}},
        Case{{1}, {1, 2, kInfinity}, {1, 2, 3}}, Case{{kNaN}, {1, 2, 3}, {1, 2, 3}}}) {
    CLevMarFit fit;
    // A proper fit comes first, so that there is an earlier iteration count to keep and an earlier
    // code to replace.
    CurveModel good(Line, {1.0});
    fit.Fit({1, 2, 3}, {1, 3, 5}, good);
    const int iterations = fit.GetIterations();
    CurveModel model([](const Values& b, double x) { return b.empty() ? 0.0 : b[0] * x; }, start);
    EXPECT_EQ(fit.Fit(x, y, model), 1);
    EXPECT_EQ(fit.GetInfo(), CLevMarFit::IMPROPER_INPUT);
    EXPECT_EQ(fit.GetIterations(), iterations);
    // Refusal has to come before any search: two evaluations at most.
    EXPECT_LE(model.evaluations, 2);
  }
}

TEST(LevMarFit, LeavesTheModelAtTheBestParameters) {
  CurveModel pit(Pit, {1.0});
  CLevMarFit fit;
  fit.Fit({1, 2}, {0, 0}, pit);
  EXPECT_EQ(fit.GetIterations(), 1);
  EXPECT_EQ(pit.parameters, (Values{1.0}));

  // Parameters of 0 give no measure for a small step.
  CurveModel pitAtZero([](const Values& b, double x) { return b[0] == 0.0 ? x : 100.0 + x; },
                       {0.0});
  fit.Fit({1, 2}, {0, 0}, pitAtZero);
  EXPECT_EQ(fit.GetInfo(), CLevMarFit::BOTH_CONVERGED);
  EXPECT_EQ(pitAtZero.parameters, (Values{0.0}));

  // Steps into a region without values are taken back.
  CurveModel root([](const Values& b, double x) { return x * std::sqrt(b[0] - 1.0); }, {9.0});
  fit.Fit({1, 2, 3}, {0.01, 0.02, 0.03}, root);
  EXPECT_NEAR(root.parameters[0], 1.0001, 1e-9);
}

TEST(LevMarFit, TracesItsStepsOnRequest) {
  const auto trace = [](int level) {
    CurveModel model(Line, {1.0});
    CLevMarFit fit;
    fit.settings.traceLevel = level;
    fit.settings.maxIterations = 1;
    testing::internal::CaptureStdout();
    fit.Fit({1, 2}, {2, 4}, model);
    // Text still in the stdio buffer belongs to the capture, so it is written out first.
    std::fflush(stdout);
    return testing::internal::GetCapturedStdout();
  };
  EXPECT_EQ(trace(1), "");
  // The residuals start at -1 and -2, with norm sqrt(5). A step of 0.1 leaves 0.9 of that,
  // 2.01246, and 0.1 times sqrt(5) is the 0.2236 of pnorm. The x shown is the parameter before the
  // step. The last digits stay open to rounding.
  EXPECT_THAT(trace(2), testing::MatchesRegex(
                            "pnorm 2\\.236067[0-9]{4}e-01  fnorm1 2\\.012461[0-9]{4}e\\+00  "
                            "x  1\\.0{10}e\\+00  0\\.0{10}e\\+00  0\\.0{10}e\\+00\n"));
  EXPECT_TRUE(trace(9).starts_with("lmdif\nfdjac2\nqrfac\nlmpar\nnsing 1 parl "));
  // The derivatives of b x by b are the x values themselves, 1 and 2.
  EXPECT_NE(trace(10).find("fdjac2\n1.00000e+00 \n2.00000e+00 \nqrfac\n"), std::string::npos);
}

TEST(LevMarFit, CopesWithParametersThatTheModelDoesNotRead) {
  CParameterFunctor model(CParameterFunctor::TEST_MODEL, 1, 0);  // p^2 x^2
  const std::vector<double> x = {1.0, 2.0, 3.0}, y = {4.0, 16.0, 36.0};
  CLevMarFit fit;
  model.SetFreeParameters({1.0, 7.0});
  fit.Fit(x, y, model);
  std::vector<double> parameters;
  model.GetFreeParameters(parameters);
  EXPECT_NEAR(parameters[0], 2.0, 1e-9);
  // The second parameter has no effect on the residuals, so its derivatives are all 0. It must
  // come back exactly as it was, not merely close.
  EXPECT_EQ(parameters[1], 7.0);

  // The curve never sees this NaN and its residuals stay finite, so only a check of the parameters
  // themselves can refuse it.
  model.SetFreeParameters({1.0, std::nan("")});
  fit.Fit(x, y, model);
  EXPECT_EQ(fit.GetInfo(), CLevMarFit::IMPROPER_INPUT);
}

}  // namespace
}  // namespace ZELM::QTX
