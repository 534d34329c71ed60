/*
 * Gives CDeconvolution patterns of known neutral mass and checks the compounds, error codes and
 * calibration that come back. The fixture holds a result and a calibrator that have to match: Add
 * writes patterns at their exact m/z, and Miscalibrate then moves both to a wrong calibration, so
 * it comes after Add. Tests of the recalibration ask whether Run finds the way back to the exact
 * masses. The others cover grouping, the majority vote and input that allows no correction.
 */
#include "qtx/isotopepatterns/Deconvolution.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/isotopepatterns/internal/ChargeStateCalibration.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ElectrosprayPeaks.h"
#include "qtx/testing/TrypticPeptides.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Compound = CKirnDeconvolutionResults;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pair;

constexpr double kProton = kProtonMass;

class Deconvolution : public testing::Test {
 protected:
  // Adds one pattern per charge, with two isotopes in the ratio 2 to 1. A mass of 3000 at charge 2
  // lies near 1501.007, at charge -2 near 1498.993. Charge 0 is placed like charge 1 but has no
  // neutral mass.
  void Add(double mass, std::vector<int> charges, double intensity = 100.0) {
    for (const int charge : charges) {
      tagKirnFinderResult peak;
      const int count = std::max(std::abs(charge), 1);
      peak.Set_Mass(mass / count + (charge < 0 ? -kProton : kProton));
      peak.Set_Charge(charge);
      peak.Set_Intensity(intensity);
      peak.Set_SNRatio(20.0);
      peak.Set_Area(3.0);
      peak.Set_MassesAnalyzedPeaks({peak.m_dMass, peak.m_dMass + 1.0 / count});
      peak.Set_IntensitiesAnalyzedPeaks({100.0, 50.0});
      result.push_back_PeakItem(peak);
    }
  }

  // With 200 ppm, masses above 2500 reach the widest gap of 0.5 Da. The absolute tolerance of 0
  // keeps the majority vote switched on.
  CDeconvolution::E_ERRORCODES Run(CDeconvolution::E_RECALIBRATION mode, bool isPositive = true) {
    return CDeconvolution().Deconvolute(result, calibrator, mode, kProton, isPositive, 0.0, 200.0);
  }

  // One value per compound, in the order of the compounds, with -1 where it is not set.
  std::vector<double> Of(bool (Compound::*get)(double&) const) const {
    std::vector<Compound> compounds;
    EXPECT_TRUE(result.GetDeconvolutionResults(compounds));
    std::vector<double> values;
    for (const Compound& compound : compounds) values.push_back(SettingOr(compound, get, -1.0));
    return values;
  }

  // The masses become those that a calibration with another ML2 would have given.
  void Miscalibrate(double ml2) {
    const CCalibrator wrong = SevenTesla(ml2);
    // Needs the old calibrator to convert the masses, so the member is replaced afterwards.
    CCalibrationTools().Recalibrate(result, calibrator, wrong);
    calibrator = wrong;
  }

  CKirnResult result;
  CCalibrator calibrator = SevenTesla();
};

// The step from 3000.03 to 3000.6 is within 200 ppm, which is 0.6 Da, but above the widest gap of
// 0.5 Da. The failed recalibration leaves these compounds as they are.
TEST_F(Deconvolution, ChargeStatesBecomeOneCompoundAlsoWhereNothingCanBeRecalibrated) {
  Add(3000.0, {2, 0});
  Add(3000.03, {3});
  Add(3000.6, {4});
  calibrator = Linear(0.0, 0.1);
  EXPECT_EQ(Run(CDeconvolution::RECAL_DECAL), CDeconvolution::DECONV_NO_DECAL_RANGE);
  EXPECT_THAT(Of(&Compound::Get_MassM),
              ElementsAre(DoubleNear(3000.015, 1e-9), DoubleNear(3000.6, 1e-9)));
  // Two masses 10 ppm apart lie 5 ppm from their mean, which makes a standard deviation of 5 times
  // the root of 2.
  EXPECT_THAT(Of(&Compound::Get_StdDevMassPPM),
              ElementsAre(DoubleNear(10.0 / std::sqrt(2.0), 1e-3), 0.0));
  EXPECT_THAT(Of(&Compound::Get_SumArea), ElementsAre(6.0, 3.0));
  // The pattern with charge 0 belongs to no compound and adds no area.
  EXPECT_FALSE(result.GetResultRef()[1].m_bDeconvolutionIndex);
  EXPECT_EQ(result.GetResultRef()[3].DeconvolutionIndex, 1u);
  EXPECT_THAT(SettingOr(result.GetDeconvolutionResultsRef()[0],
                        &Compound::Get_MeanIsotopeDistributionM, {}),
              ElementsAre(Pair(DoubleNear(3000.015, 1e-9), 200.0),
                          Pair(DoubleNear(3001.015, 1e-9), 100.0)));
}

// Four charge states outvote one or two but not three. A shared charge 5 means a second compound,
// and two isotopes count above 6000 Da alone. The majority sums to 400, so a pattern up to 4000
// may be moved: 3900 is, 4100 is not.
TEST_F(Deconvolution, TheMajorityDecidesOnTheMonoisotopicPeak) {
  const struct {
    double mass, offset;
    std::vector<int> minority;
    double intensity;  // of each of them; those of the majority have 100
    std::size_t compounds;
  } cases[] = {{5000.0, 1.0, {9}, 100.0, 1},         {5000.0, -1.0, {9, 10}, 100.0, 1},
               {5000.0, 1.0, {9, 10, 11}, 100.0, 2}, {5000.0, 1.0, {5}, 100.0, 2},
               {5000.0, 2.0, {9}, 100.0, 2},         {7000.0, -2.0, {9}, 100.0, 1},
               {5000.0, 1.0, {9}, 3900.0, 1},        {5000.0, 1.0, {9}, 4100.0, 2}};
  for (const int sign : {1, -1}) {
    // A copy of each case, because the signs of its charges are changed.
    for (auto [mass, offset, minority, intensity, compounds] : cases) {
      result = CKirnResult();
      for (int& charge : minority) charge *= sign;
      Add(mass, {5 * sign, 6 * sign, 7 * sign, 8 * sign});
      Add(mass + offset * 1.00235, minority, intensity);
      for (tagKirnFinderResult& peak : result.GetResultRef()) peak.Set_MassesAnalyzedPeaks({});
      ASSERT_EQ(Run(CDeconvolution::RECAL_NONE, sign > 0), CDeconvolution::DECONV_OK);
      EXPECT_EQ(Of(&Compound::Get_MassM).size(), compounds) << mass << ' ' << offset;
      // The lightest compound is the majority, or the merged one. To 1e-9 this holds because the
      // offset is exactly the step of the vote.
      EXPECT_NEAR(Of(&Compound::Get_MassM).front(), mass, 1e-9);
    }
  }
}

// The pair at 3000 is the minority against four charge states. Its strong pattern exceeds ten
// times their sum of 40, and this keeps the weak one in place too.
TEST_F(Deconvolution, AWeakChargeStateStaysWithAStrongOne) {
  Add(3000.0, {2}, 1e5);
  Add(3000.0, {1}, 50.0);
  Add(3001.002, {3, 4, 5, 6}, 10.0);
  Run(CDeconvolution::RECAL_NONE);
  EXPECT_THAT(Of(&Compound::Get_SumIntensity), ElementsAre(1e5 + 50.0, 40.0));
}

TEST_F(Deconvolution, ChargeStatesFindTheSpaceChargeConstant) {
  Add(8565.0, {5, 6, 7, 8, 9, 10, 11, 12});
  Miscalibrate(9.0);
  ASSERT_EQ(Run(CDeconvolution::RECAL_DECAL), CDeconvolution::DECONV_OK);
  // Compares the masses at one index and not the constants themselves.
  EXPECT_NEAR(calibrator.IndexToMass(900000), SevenTesla().IndexToMass(900000), 2e-4);
  EXPECT_THAT(Of(&Compound::Get_MassM), ElementsAre(DoubleNear(8565.0, 1e-3)));
  EXPECT_THAT(Of(&Compound::Get_StdDevMassPPM), testing::Each(testing::Lt(0.05)));
}

TEST_F(Deconvolution, AnExactDigestStaysExactAndAWrongConstantIsFound) {
  const std::vector<double> peptides = TrypticPeptideMasses();
  const auto worstError = [&] {
    double worst = 0.0;
    for (std::size_t i = 0; i < peptides.size(); ++i) {
      // Each peptide adds charges 2 and 3 in turn, so its first pattern has index 2 * i. The
      // peptide masses include a proton, which is taken off first.
      const double mz = (peptides[i] - kProton) / result.GetResultRef()[2 * i].Charge + kProton;
      worst = std::max(worst, std::abs(result.Get_XValue(2 * i) / mz - 1.0));
    }
    return worst;
  };
  for (const double ml2 : {4.0, 9.0}) {
    for (const auto mode : {CDeconvolution::RECAL_DECAL, CDeconvolution::RECAL_DECAL_DISTCAL}) {
      // The loops share one fixture, so each round has to start again from exact masses and the
      // matching calibrator.
      result = CKirnResult();
      calibrator = SevenTesla();
      for (const double mass : peptides) Add(mass - kProton, {2, 3});
      Miscalibrate(ml2);
      Run(mode);
      EXPECT_LT(worstError(), 1e-6) << ml2 << ' ' << mode;
    }
  }
}

// The tolerance of 1.5 Da is cut to a gap of 0.5 Da: 50000.4 joins the others, while 50001.4 is 1
// Da further and does not.
TEST_F(Deconvolution, AverageMassesStayWhereTheyAreAndNoGapReachesAnIsotope) {
  Add(50000.0, {40, 41, 42, 43});
  Add(50000.4, {44});
  Add(50001.4, {45});
  CDeconvolution().Deconvolute(result, calibrator, CDeconvolution::RECAL_NONE, kProton, true, 1.5,
                               0.0);
  EXPECT_EQ(result.GetDeconvolutionResultsRef().size(), 2u);
}

// The two patterns at 1000 have the same charge and 3000 has just one, so there are no charge
// states to compare, and no residue fits between the masses. The calibrator must stay exactly
// equal.
TEST_F(Deconvolution, WithoutTwoChargeStatesNothingMoves) {
  Add(1000.0, {1, 1});
  Add(3000.0, {2});
  EXPECT_EQ(Run(CDeconvolution::RECAL_DECAL_DISTCAL), CDeconvolution::DECONV_TOO_FEW_DISTANCES);
  EXPECT_EQ(COFICal(result, CalcNeutralMassMap(result, {}), calibrator, {}, {0.0, 200.0}),
            CDeconvolution::DECONV_OK);
  EXPECT_EQ(calibrator, SevenTesla());
  EXPECT_THAT(Of(&Compound::Get_MassM),
              ElementsAre(DoubleNear(1000.0, 1e-9), DoubleNear(3000.0, 1e-9)));
}

TEST_F(Deconvolution, ResidueDistancesFindBothConstants) {
  double mass = 2000.0;
  for (const double residue : {0.0, 57.021464, 113.084064, 147.068414, 71.037114, 156.101111,
                               87.032028, 99.068414, 186.079313}) {
    // The mass adds up, so each compound is one residue heavier than the one before.
    Add(mass += residue, {2, 3, 4});
  }
  const CKirnResult truth = result;
  Miscalibrate(6.0);
  // Makes the compounds without touching the calibration, so that the correction comes from
  // COFICal.
  Run(CDeconvolution::RECAL_NONE);
  COFICal(result, CalcNeutralMassMap(result, {}), calibrator, {}, {0.0, 20.0});
  EXPECT_NEAR(result.Get_XValue(0), truth.Get_XValue(0), 1e-3);

  result = truth;
  calibrator = SevenTesla();
  double scale = 0.0;
  calibrator.Get_DistCALConstant(scale);
  calibrator.Set_DistCALConstant(scale * (1.0 + 5e-6));
  CCalibrationTools().Recalibrate(result, SevenTesla(), calibrator);
  // Makes sure that there is an error to correct: 5 ppm near m/z 1001 are about 0.005.
  EXPECT_GT(std::abs(result.Get_XValue(0) - truth.Get_XValue(0)), 4e-3);
  Run(CDeconvolution::RECAL_DECAL_DISTCAL);
  EXPECT_NEAR(result.Get_XValue(0), truth.Get_XValue(0), 1e-3);
}

}  // namespace
}  // namespace ZELM::QTX
