#include "qtx/kirn/internal/fit/MrqKirn.h"

#include <gtest/gtest.h>

#include <numbers>
#include <numeric>

#include "qtx/testing/PatternToFit.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

constexpr double kStep = PatternToFit::kStep, kSigma = PatternToFit::kSigma / kStep;
constexpr double kPosition = (PatternToFit::kMass - PatternToFit::kFirstMass) / kStep;
const std::vector<double> kThree = {0.6, 1.0, 0.4};
const std::vector<double> kTen = {0.2, 0.6, 0.9, 1.0, 0.8, 0.6, 0.4, 0.2, 0.1, 0.05};

double Sum(const std::vector<double>& values) {
  return std::accumulate(values.begin(), values.end(), 0.0);
}

struct Scatter {
  void Add(double error, double reported) {
    errors.push_back(error);
    claimed += reported;
  }
  double Bias() const { return Sum(errors) / errors.size(); }
  double Deviation() const {
    return std::sqrt(std::inner_product(errors.begin(), errors.end(), errors.begin(), 0.0) /
                     errors.size());
  }
  double Claimed() const { return claimed / errors.size(); }

  std::vector<double> errors;
  double claimed = 0.0;
};

TEST(MrqKirn, GaussianFitsScatterAsTheyClaimAndWithoutBias) {
  CMrqKirn engine;
  for (const auto& heights : {std::vector{1.0}, kTen}) {
    PatternToFit problem(heights, 100.0);
    Scatter position, sigma;
    tagKirnPatternFit fit;
    for (int round = 0; round < 150; ++round) {
      problem.DrawNoise(10.0);
      ASSERT_EQ(engine.KirnPattern(&problem.data, &fit), CQTXError::QTX_OK);
      position.Add(fit.position - kPosition, fit.sdPosition);
      sigma.Add(fit.sigma - kSigma, fit.sdSigma);
    }
    for (const Scatter& scatter : {position, sigma}) {
      EXPECT_LT(std::abs(scatter.Bias()), 0.3 * scatter.Deviation());
      EXPECT_NEAR(scatter.Deviation() / scatter.Claimed(), 1.0, 0.2);
    }
    if (heights.size() > 1) continue;
    const double limit = 10.0 / fit.amplitude * std::sqrt(2.0 * kSigma * std::numbers::inv_sqrtpi);
    EXPECT_NEAR(position.Deviation() / limit, 1.0, 0.2);
  }
}

TEST(MrqKirn, TailedFitsFindTheCentreOfMassWithoutBias) {
  CMrqKirn engine;
  for (const double tau : {0.0, 0.5, 1.0, 2.0}) {
    PatternToFit problem(kThree, 100.0, tau * PatternToFit::kSigma);
    problem.data.m_nFitModel = CKirnInputData::FIT_TAILED_GAUSSIAN;
    Scatter mean, area;
    for (int round = 0; round < 25; ++round) {
      problem.DrawNoise(5.0);
      tagKirnPatternFit fit;
      ASSERT_EQ(engine.KirnPattern(&problem.data, &fit), CQTXError::QTX_OK);
      mean.Add(fit.positionEMG + fit.tauEMG - kPosition - tau * kSigma, 0.0);
      area.Add(fit.areaEMG / 200.0 - 1.0, 0.0);
    }
    EXPECT_LT(std::abs(mean.Bias()), 0.015) << tau;
    EXPECT_LT(mean.Deviation(), 0.06) << tau;
    EXPECT_LT(area.Deviation(), 0.01) << tau;
  }
}

TEST(MrqKirn, HeightAreaAndCurveAreThoseOfTheDataAtAnyScale) {
  using enum CKirnInputData::FitModel;
  for (const auto model : {FIT_GAUSSIAN, FIT_TAILED_GAUSSIAN, FIT_ION_TRAP}) {
    for (const double area : {1e-3, 1e6}) {
      for (const auto& heights : {std::vector{1.0}, kThree}) {
        PatternToFit problem(heights, area, model == FIT_TAILED_GAUSSIAN ? 0.06 : 0.0, 1300, 0.08);
        problem.data.m_nFitModel = model;
        tagKirnPatternFit fit;
        ASSERT_EQ(CMrqKirn().KirnPattern(&problem.data, &fit), CQTXError::QTX_OK) << model;
        const double height = *std::max_element(&problem.clean[480], &problem.clean[520]);
        const double tolerance = model == FIT_ION_TRAP ? 0.03 : 1e-4;
        EXPECT_NEAR(fit.amplitude / height, 1.0, 0.01) << model;
        EXPECT_NEAR(fit.area / (kStep * Sum(problem.clean)), 1.0, tolerance) << model;
        for (int j = 0; j < fit.numPoints; ++j) {
          ASSERT_NEAR(fit.fitCurve[j], problem.clean[fit.startIndex + j], tolerance * height)
              << model;
        }
        if (model == FIT_GAUSSIAN) {
          EXPECT_NEAR(fit.width, 2.35482 * 0.08, 1e-5);
        }
      }
    }
  }
}

TEST(MrqKirn, AnIonTrapFitTellsHowFarTheFirstPeakHasMoved) {
  PatternToFit problem(kThree, 100.0, 0.0, 1300, 0.09);
  problem.data.m_nFitModel = CKirnInputData::FIT_ION_TRAP;
  problem.data.patterns[0].massesTheory = {1000.0, 1001.08, 1002.08};
  tagKirnPatternFit fit;
  ASSERT_EQ(CMrqKirn().KirnPattern(&problem.data, &fit), CQTXError::QTX_OK);
  EXPECT_NEAR(fit.mzShift, 0.08, 1e-3);
  EXPECT_NEAR(fit.massM1, PatternToFit::kMass, 1e-3);
}

TEST(MrqKirn, TriesOtherIsotopesWhereThePositionIsInDoubt) {
  for (const int isotopes : {2, -1}) {
    PatternToFit problem(kTen, 100.0);
    for (double& mass : problem.data.patterns[0].massesTheory) mass += isotopes;
    problem.data.m_bUseFFT = problem.data.m_bShiftTryRange = isotopes < 0;
    tagKirnPatternFit fit;
    ASSERT_EQ(CMrqKirn().KirnPattern(&problem.data, &fit), CQTXError::QTX_OK);
    EXPECT_NEAR(fit.position, kPosition, 1e-3);
  }
}

TEST(MrqKirn, PeaksBeyondTheDataCountForTheAreaAlone) {
  PatternToFit problem(kTen, 100.0, 0.0, 630);
  tagKirnPatternFit fit;
  ASSERT_EQ(CMrqKirn().KirnPattern(&problem.data, &fit), CQTXError::QTX_OK);
  EXPECT_NEAR(fit.position, kPosition, 1e-4);
  EXPECT_NEAR(fit.area, 100.0 * Sum(kTen), 0.01);
}

TEST(MrqKirn, BoundsKeepTheWidthOfFragmentPeaks) {
  PatternToFit problem(kThree, 100.0);
  problem.data.m_bBoundSigma = true;
  problem.data.m_dSigmaBoundFactor = 1.0;
  tagKirnPatternFit fit;
  CMrqKirn().KirnPattern(&problem.data, &fit);
  EXPECT_NEAR(fit.width, 0.5 * 0.7 / 1.2, 1e-3);
  problem.data.m_bBoundSigmaVariant = true;
  CMrqKirn().KirnPattern(&problem.data, &fit);
  EXPECT_NEAR(fit.sigma, kSigma, 1e-3);
}

TEST(MrqKirn, AFailureDoesNotOutliveItsCall) {
  CMrqKirn engine;
  tagKirnPatternFit fit;
  PatternToFit negative(kThree, -100.0), flat(kThree, 0.0), good(kThree, 100.0);
  EXPECT_EQ(engine.KirnPattern(nullptr, &fit), CQTXError::KIRN_OUT_OF_MEMORY);
  EXPECT_EQ(engine.KirnPattern(&negative.data, &fit), CQTXError::KIRN_MRQKIRN_NEGINTENSITY);
  EXPECT_EQ(engine.KirnPattern(&flat.data, &fit), CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);
  negative.data.m_intensitiesResidual[500] = std::nan("");
  EXPECT_EQ(engine.KirnPattern(&negative.data, &fit), CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);
  flat.data.iActualWorkingPattern = 1;
  EXPECT_EQ(engine.KirnPattern(&flat.data, &fit), CQTXError::KIRN_NOPATTERN);
  EXPECT_EQ(engine.KirnPattern(&good.data, &fit), CQTXError::QTX_OK);
}

}  // namespace
}  // namespace ZELM::QTX
