/*
 * Checks what the service adds to its engines: the state it keeps between calls, the copies that
 * take this state over, and the conversions between its own arguments and theirs. The tests run
 * calls in a chosen order, since the effect of one call on the next is often the point. Expected
 * values come from lines, parabolas and short rows that can be worked out by hand. The last test
 * calls operations of several base classes to show that they can be reached in spite of private
 * inheritance.
 */
#include "qtx/numerics/CentralService.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;
using Values = std::vector<double>;

TEST(CentralService, ErrorCodeIsThatOfTheLastAkimaCall) {
  CCentralService service;
  EXPECT_EQ(service.GetErrorCode(), CQTXError::QTX_OK);
  Values slopes, y, dy;
  EXPECT_EQ(service.CalcAkimaDerivatives({1.0, 2.0, 3.0}, {1.0, 2.0}, slopes),
            CQTXError::CAKIMA_NODES_ARRAYSIZE_MISMATCH);

  double a, b, c;
  // This success must not replace the status of the Akima call that failed before it.
  EXPECT_EQ(service.DoLinearRegression({1.0, 2.0, 3.0}, {1.0, 3.0, 5.0}, &a, &b, &c),
            CQTXError::QTX_OK);
  const CCentralService copy = service;
  // The copy was made before the next Akima call, so it keeps the failure while the service itself
  // goes on to QTX_OK.
  EXPECT_EQ(copy.GetErrorCode(), CQTXError::CAKIMA_NODES_ARRAYSIZE_MISMATCH);

  const Values xn = {0.0, 1.0, 2.0};
  const Values yn = {1.0, 3.0, 5.0};
  EXPECT_EQ(service.CalcAkimaDerivatives(xn, yn, slopes), CQTXError::QTX_OK);
  EXPECT_EQ(service.GetErrorCode(), CQTXError::QTX_OK);
  EXPECT_EQ(service.CalcAkimaInterpolation(1.5, a, b, xn, yn, slopes), CQTXError::QTX_OK);
  // The nodes lie on y = 1 + 2x, so 1.5 gives 4 with the slope 2.
  EXPECT_EQ(a, 4.0);
  EXPECT_EQ(b, 2.0);
  EXPECT_EQ(service.CalcAkimaInterpolation({0.5, 1.0}, y, dy, xn, yn, slopes), CQTXError::QTX_OK);
  EXPECT_THAT(y, ElementsAre(2.0, 3.0));
}

TEST(CentralService, FitsALineThroughPoints) {
  std::vector<rPoint> points(3);
  for (int i = 0; i < 3; ++i) {
    points[i].x = i;
    points[i].y = 4.0 - 2.0 * i;
  }
  double a, b, rab;
  EXPECT_EQ(CCentralService().DoLinearRegression(points, &a, &b, &rab), CQTXError::QTX_OK);
  // The first result is the intercept and the second the slope of y = 4 - 2x.
  EXPECT_NEAR(a, 4.0, 1e-14);
  EXPECT_NEAR(b, -2.0, 1e-14);
}

TEST(CentralService, KeepsTheLastPolynomial) {
  CCentralService service;
  // The -1.0 here and below marks outputs that a refused evaluation has to leave alone.
  Values coefficients, errors, values = {-1.0};
  double value = -1.0;
  EXPECT_EQ(service.DoPolynomFit({}, {}, 1, coefficients, errors), CQTXError::CDISTRIBUTIONS_ARRAY);
  EXPECT_EQ(service.DoPolynomFitEval(2.0, value), CQTXError::CENTRALSERVICE_EXCEPTION);
  EXPECT_EQ(service.DoPolynomFitEval({2.0}, values), CQTXError::CENTRALSERVICE_EXCEPTION);
  EXPECT_EQ(value, -1.0);
  EXPECT_THAT(values, ElementsAre(-1.0));

  // The points lie on 1 + x + x * x, which gives 21 at 4 and 31 at 5.
  EXPECT_EQ(
      service.DoPolynomFit({0.0, 1.0, 2.0, 3.0}, {1.0, 3.0, 7.0, 13.0}, 2, coefficients, errors),
      CQTXError::QTX_OK);
  EXPECT_THAT(coefficients, Pointwise(DoubleNear(1e-12), Values{1.0, 1.0, 1.0}));
  const CCentralService copy = service;
  // The service moves on to the line y = 0 while the copy must still evaluate the parabola.
  service.DoPolynomFit({0.0, 1.0}, {0.0, 0.0}, 1, coefficients, errors);
  EXPECT_EQ(copy.DoPolynomFitEval(4.0, value), CQTXError::QTX_OK);
  EXPECT_NEAR(value, 21.0, 1e-12);
  EXPECT_EQ(copy.DoPolynomFitEval({4.0, 5.0}, values), CQTXError::QTX_OK);
  EXPECT_THAT(values, Pointwise(DoubleNear(1e-12), Values{21.0, 31.0}));
  service.DoPolynomFitEval(4.0, value);
  EXPECT_EQ(value, 0.0);
}

TEST(CentralService, SettingsOfAFitHoldForTheNext) {
  Values x, y;
  CCentralService service;
  for (int i = 0; i < 41; ++i) {
    x.push_back(i);
    y.push_back(service.Gaussian(i, 20.0, 3.0, 10.0, 0));
  }
  // Each fit starts from a new model with the same start values, so differences between the
  // centres come from the settings alone.
  const auto fittedCentre = [&](auto fit) {
    CParameterFunctor model(CParameterFunctor::MULTIPLE_GAUSS, 1, 1);
    model.SetFreeParameters({22.0, 4.0, 8.0});
    fit(model);
    Values parameters;
    model.GetFreeParameters(parameters);
    return parameters[0];
  };
  int iterations = 0, info = -1;
  const auto fit = [&](CParameterFunctor& model) { service.NonlinearLeastSquareFit(x, y, model); };
  const auto fitWithin = [&](int maxIterations) {
    // The returned function outlives the parameter maxIterations and therefore holds a copy. What
    // it takes by reference belongs to the test and lives long enough.
    return [&, maxIterations](CParameterFunctor& model) {
      service.NonlinearLeastSquareFit(x, y, model, 1e-8, maxIterations, 0, iterations, info);
    };
  };
  EXPECT_NEAR(fittedCentre(fit), 20.0, 1e-6);
  EXPECT_NEAR(fittedCentre(fitWithin(175)), 20.0, 1e-6);
  EXPECT_EQ(info, CLevMarFit::RELATIVE_TOLERANCE_REACHED);
  EXPECT_GT(iterations, 2);

  // One iteration stops the fit on its way from 22 to 20, which makes the limit visible in the
  // centre.
  const double early = fittedCentre(fitWithin(1));
  EXPECT_EQ(info, CLevMarFit::TOO_MANY_ITERATIONS);
  EXPECT_GT(early, 20.01);
  // This call passes no settings. It stops at the same place only because the limit of one
  // iteration is still in force; the default settings reached 20 above.
  EXPECT_EQ(fittedCentre(fit), early);
}

TEST(CentralService, ConvertsFlatnessToSegmentsAndBack) {
  const CCentralService service;
  EXPECT_EQ(service.ConvertFlatnessToNumSegs(0.0), 1);
  // 0.14 * 99 + 1 = 14.86, which rounds to 15.
  EXPECT_EQ(service.ConvertFlatnessToNumSegs(0.14), 15);
  EXPECT_EQ(service.ConvertFlatnessToNumSegs(0.5), 51);
  EXPECT_EQ(service.ConvertFlatnessToNumSegs(1.0), 100);
  // A plain conversion of a double this large to int would be undefined in C++; the result is the
  // largest int instead.
  EXPECT_EQ(service.ConvertFlatnessToNumSegs(1e300), 2147483647);
  EXPECT_EQ(service.ConvertNumSegsToFlatness(1), 0.0);
  EXPECT_EQ(service.ConvertNumSegsToFlatness(100), 1.0);
}

TEST(CentralService, EstimatesTheNoiseOfSignalsAndIonTraps) {
  const CCentralService service;
  Values means;
  double first = -1.0, second = -1.0;
  EXPECT_EQ(service.EstimateNoise({1.0, 3.0, 9.0, 5.0, 5.0, 5.0}, 0, 2, means, first),
            CQTXError::CROUGHNOISEEST_ARRAYSIZE);
  EXPECT_EQ(service.EstimateNoise({1.0, 3.0, 9.0, 5.0, 15.0, 5.0}, 2, 2, means, first),
            CQTXError::QTX_OK);
  // The means are (1 + 3) / 2 = 2 and (15 + 5) / 2 = 10; the 9 belongs to neither segment. The
  // noise below equals the distance of 1 and 3 from their mean.
  EXPECT_THAT(means, ElementsAre(2.0, 10.0));
  EXPECT_EQ(first, 1.0);

  for (const int version : {0, 1, 7}) {
    // The enumeration has int as its fixed type, so 0 and 7 are valid values without a name. They
    // must give the same results as version 1.
    const auto anyVersion = static_cast<CCentralService::E_VERSION>(version);
    EXPECT_EQ(service.CalcHalvornNoises(anyVersion, {3.0, 0.0, 0.0, 0.0, 5.0, 2.0}, first, second),
              CQTXError::QTX_OK);
    EXPECT_EQ(first, 4.0);
    EXPECT_EQ(second, 3.0);
    EXPECT_EQ(service.CombineHalvornAcqParameter(anyVersion, {{1.0}}, {1.0}, means),
              CQTXError::CHALVORNNOISEV1_ARRAY);
  }
}

TEST(CentralService, OffersTheOperationsOfItsEngines) {
  CCentralService service;
  Values x = {0.0, 1.0, 2.0, 3.0, 4.0};
  Values y = {0.0, 1.0, 4.0, 1.0, 0.0};
  Values result(5);
  double a, b, c, d, e, f;
  int peak = 2;

  EXPECT_EQ(service.medfit(y, 5, &a, 0.5), CQTXError::QTX_OK);
  // In order the values are 0, 0, 1, 1, 4, and the one in the middle is 1.
  EXPECT_EQ(a, 1.0);
  service.xy_spline(x, x, 1e100, 1e100, result);
  // Needs the result that xy_spline() has just filled in. Through points on y = x the spline is
  // that line.
  EXPECT_EQ(service.xy_splint(x, x, result, 2.5, &a), CQTXError::QTX_OK);
  EXPECT_EQ(a, 2.5);
  EXPECT_EQ(service.Moment(y, 5, &a, &b, &c, &d), CQTXError::QTX_OK);
  // The mean is (0 + 1 + 4 + 1 + 0) / 5 = 1.2.
  EXPECT_EQ(a, 1.2);
  EXPECT_EQ(service.StdCentroid(y, 0, 4, peak, 50.0, a, b, c, d, e, f, 0.0, true, false, 0.0,
                                nullptr, false, false),
            CQTXError::QTX_OK);
  // The peak is symmetric about index 2, so its centroid lies there.
  EXPECT_NEAR(a, 2.0, 1e-12);
  EXPECT_EQ(service.DiscrIntegr(x, x, 5, a, b), CQTXError::QTX_OK);
  // The integral of x from 0 to 4 is 4 * 4 / 2 = 8.
  EXPECT_NEAR(a, 8.0, 1e-12);
  EXPECT_EQ(service.MedianNoiseEst(y, 5, a, b), CQTXError::QTX_OK);
  service.EMGaussian(x.begin(), result.begin(), 5, 0.0, 1.0, 0.5, 2.0, false, 0);
  // Element 1 belongs to x = 1.0, so the overload for ranges must agree with the one for a single
  // position.
  EXPECT_EQ(result[1], service.EMGaussian(1.0, 0.0, 1.0, 0.5, 2.0, 0));
}

}  // namespace
}  // namespace ZELM::QTX
