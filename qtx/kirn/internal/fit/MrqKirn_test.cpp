/*
 * Fits artificial isotope patterns, whose position, width, tail and area are known, and compares
 * what the engine reports with these truths. Each test builds a PatternToFit, changes its kind,
 * pattern or data where needed, and hands its Task() to KirnPattern. Positions and sigmas are
 * compared in data points, the width at half height and the masses in m/z. Where noise is drawn,
 * Scatter gathers the errors of many rounds, so that bias and spread are judged and not a single
 * fit.
 */
#include "qtx/kirn/internal/fit/MrqKirn.h"

#include <gtest/gtest.h>

#include <numbers>
#include <numeric>

#include "qtx/testing/PatternToFit.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using FitModel = KirnKind::FitModel;

// Turned from m/z into data points, counted from kFirstMass, because the fit reports position and
// sigma in points.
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
  // Taken about zero and not about the mean of the errors, so a bias enlarges it too.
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
      ASSERT_EQ(engine.KirnPattern(problem.Task(), fit), CQTXError::QTX_OK);
      position.Add(fit.position - kPosition, fit.sdPosition);
      sigma.Add(fit.sigma - kSigma, fit.sdSigma);
    }
    for (const Scatter& scatter : {position, sigma}) {
      // The mean of 150 rounds scatters by 1 / sqrt(150), about 0.08 of one deviation, so a limit
      // of 0.3 leaves room for chance and still shows a real bias.
      EXPECT_LT(std::abs(scatter.Bias()), 0.3 * scatter.Deviation());
      EXPECT_NEAR(scatter.Deviation() / scatter.Claimed(), 1.0, 0.2);
    }
    if (heights.size() > 1) continue;
    // The least deviation that an unbiased position of a single Gaussian can have with a noise of
    // 10 at each point: its squared slopes sum to the squared amplitude times sqrt(pi) / (2
    // sigma). Several peaks have another limit, so they were left out above.
    const double limit = 10.0 / fit.amplitude * std::sqrt(2.0 * kSigma * std::numbers::inv_sqrtpi);
    EXPECT_NEAR(position.Deviation() / limit, 1.0, 0.2);
  }
}

TEST(MrqKirn, TailedFitsFindTheCentreOfMassWithoutBias) {
  CMrqKirn engine;
  for (const double tau : {0.0, 0.5, 1.0, 2.0}) {
    PatternToFit problem(kThree, 100.0, tau * PatternToFit::kSigma);
    problem.kind.fitModel = FitModel::kTailedGaussian;
    Scatter mean, area;
    for (int round = 0; round < 25; ++round) {
      problem.DrawNoise(5.0);
      tagKirnPatternFit fit;
      ASSERT_EQ(engine.KirnPattern(problem.Task(), fit), CQTXError::QTX_OK);
      // A tail moves the centre of mass by tau from the centre of the Gaussian. Errors of
      // positionEMG and tauEMG can offset each other, so only their sum is judged.
      mean.Add(fit.positionEMG + fit.tauEMG - kPosition - tau * kSigma, 0.0);
      area.Add(fit.area / 200.0 - 1.0, 0.0);
    }
    EXPECT_LT(std::abs(mean.Bias()), 0.015) << tau;
    EXPECT_LT(mean.Deviation(), 0.06) << tau;
    EXPECT_LT(area.Deviation(), 0.01) << tau;
  }
}

TEST(MrqKirn, HeightAreaAndCurveAreThoseOfTheDataAtAnyScale) {
  for (const auto model : {FitModel::kGaussian, FitModel::kTailedGaussian, FitModel::kIonTrap}) {
    for (const double area : {1e-3, 1e6}) {
      for (const auto& heights : {std::vector{1.0}, kThree}) {
        PatternToFit problem(heights, area, model == FitModel::kTailedGaussian ? 0.06 : 0.0, 1300,
                             0.08);
        problem.kind.fitModel = model;
        tagKirnPatternFit fit;
        ASSERT_EQ(CMrqKirn().KirnPattern(problem.Task(), fit), CQTXError::QTX_OK) << int(model);
        const double height = *std::max_element(&problem.clean[480], &problem.clean[520]);
        const double tolerance = model == FitModel::kIonTrap ? 0.03 : 1e-4;
        EXPECT_NEAR(fit.amplitude / height, 1.0, 0.01) << int(model);
        EXPECT_NEAR(fit.area / (kStep * Sum(problem.clean)), 1.0, tolerance) << int(model);
        for (int j = 0; j < fit.numPoints; ++j) {
          ASSERT_NEAR(fit.fitCurve[j], problem.clean[fit.startIndex + j], tolerance * height)
              << int(model);
        }
        if (model == FitModel::kGaussian) {
          EXPECT_NEAR(fit.width, 2.35482 * 0.08, 1e-5);
        }
      }
    }
  }
}

TEST(MrqKirn, AnIonTrapFitTellsHowFarTheFirstPeakHasMoved) {
  PatternToFit problem(kThree, 100.0, 0.0, 1300, 0.09);
  problem.kind.fitModel = FitModel::kIonTrap;
  // The theory sets the first two peaks 1.08 apart and the next two 1.0. The fit has to report the
  // surplus of 0.08 as the shift, and the first mass where the peak really is.
  problem.pattern.massesTheory = {1000.0, 1001.08, 1002.08};
  tagKirnPatternFit fit;
  ASSERT_EQ(CMrqKirn().KirnPattern(problem.Task(), fit), CQTXError::QTX_OK);
  EXPECT_NEAR(fit.mzShift, 0.08, 1e-3);
  EXPECT_NEAR(fit.massM1, PatternToFit::kMass, 1e-3);
}

TEST(MrqKirn, TriesOtherIsotopesWhereThePositionIsInDoubt) {
  PatternToFit problem(kTen, 100.0);
  problem.kind.search = KirnKind::Search::kScoring;
  // The theory now lies two isotopes too high, so the fit has to come back by two to reach
  // kPosition.
  for (double& mass : problem.pattern.massesTheory) mass += 2.0;
  tagKirnPatternFit fit;
  ASSERT_EQ(CMrqKirn().KirnPattern(problem.Task(), fit), CQTXError::QTX_OK);
  EXPECT_NEAR(fit.position, kPosition, 1e-3);
}

TEST(MrqKirn, PeaksBeyondTheDataCountForTheAreaAlone) {
  PatternToFit problem(kTen, 100.0, 0.0, 630);
  tagKirnPatternFit fit;
  ASSERT_EQ(CMrqKirn().KirnPattern(problem.Task(), fit), CQTXError::QTX_OK);
  EXPECT_NEAR(fit.position, kPosition, 1e-4);
  // This is the area of all ten peaks, 100 times 4.85, although the data end before the last of
  // them.
  EXPECT_NEAR(fit.area, 100.0 * Sum(kTen), 0.01);
}

TEST(MrqKirn, BoundsKeepTheWidthOfFragmentPeaks) {
  PatternToFit problem(kThree, 100.0);
  problem.kind.leastWidth = 0.5;
  problem.kind.greatestWidth = 1.0;
  tagKirnPatternFit fit;
  CMrqKirn().KirnPattern(problem.Task(), fit);
  // The lower bound holds the width at about 0.292. Without it the same data give the true sigma
  // below, which shows that the bound and not the data decided here.
  EXPECT_NEAR(fit.width, 0.5 * 0.7 / 1.2, 1e-3);
  problem.kind.leastWidth = 0.0;
  CMrqKirn().KirnPattern(problem.Task(), fit);
  EXPECT_NEAR(fit.sigma, kSigma, 1e-3);
}

TEST(MrqKirn, AFailureDoesNotOutliveItsCall) {
  CMrqKirn engine;
  tagKirnPatternFit fit;
  PatternToFit negative(kThree, -100.0), flat(kThree, 0.0), good(kThree, 100.0);
  EXPECT_EQ(engine.KirnPattern(negative.Task(), fit), CQTXError::KIRN_MRQKIRN_NEGINTENSITY);
  EXPECT_EQ(engine.KirnPattern(flat.Task(), fit), CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);
  negative.data.m_intensitiesResidual[500] = std::nan("");
  EXPECT_EQ(engine.KirnPattern(negative.Task(), fit), CQTXError::KIRN_MRQKIRN_NOCONVERGENCE);
  flat.pattern.massesTheory.clear();
  EXPECT_EQ(engine.KirnPattern(flat.Task(), fit), CQTXError::KIRN_NOPATTERN);
  // The same engine has failed four times by now, and nothing left in its buffers may change this
  // result.
  EXPECT_EQ(engine.KirnPattern(good.Task(), fit), CQTXError::QTX_OK);
}

}  // namespace
}  // namespace ZELM::QTX
