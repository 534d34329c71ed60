/*
 * Runs the background, adduct and similarity tests through the public entry, on small runs built
 * in memory. Each case fills run.spectra, calls Apply or the tester itself, and then reads typed
 * entries of the first list with ResultOf. The run and the results belong to the fixture, so steps
 * within a case build on what earlier ones left, while each case starts afresh.
 */
#include "qtx/classification/SpectraQualityTests/SpectraQualityTester.h"

#include <gmock/gmock.h>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/testing/SampleSpectra.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Similarity = CSpectraQualityTestSimilarityResult;
constexpr auto kInvalid = CQTXError::CSPECTRAQUALITY_INVALID_PARAMETER;

class SpectraQualityTester : public testing::Test {
 protected:
  CQTXError::ERRORCODES Apply(const CSpectraQualityTestParameters& parameters) {
    return CSpectraQualityTester().ApplyTestsOnSpectra({&parameters}, &run, results);
  }
  // The cast to a reference throws for a result of another class, and at() for a missing one, so a
  // wrong list fails the test instead of giving meaningless values.
  template <class Result>
  const Result& ResultOf(std::size_t i) const {
    return dynamic_cast<const Result&>(*results.at(0).at(i));
  }

  HostRun run{ISpectraSeqAccess::LINE_SPECTRUM};
  std::vector<CSpectraQualityTester::Results> results;
};

TEST_F(SpectraQualityTester, StopsAtTheFirstTestThatCannotRun) {
  // It names the type of the adduct test without being of the class that holds the adduct
  // settings, so the type alone must not be enough.
  struct Foreign : CSpectraQualityTestParameters {
    Foreign() { SetParameterType(ADDUCT_TEST); }
  } foreign;
  const CSpectraQualityTestTICParameters tic;
  run.spectra = {{0, {1}, {2}}, {1, {1}, {1}}};
  EXPECT_EQ(CSpectraQualityTester().ApplyTestsOnSpectra({&tic, &foreign, &tic}, &run, results),
            kInvalid);
  EXPECT_EQ(Apply(CSpectraQualityTestParameters()), kInvalid);  // and leaves the results alone
  EXPECT_THAT(results,
              testing::ElementsAre(testing::SizeIs(1), testing::IsEmpty(), testing::IsEmpty()));

  EXPECT_EQ(Apply(CSpectraQualityTestSimilarityParameters()), CQTXError::CSPECTRAQUALITY);
  // Two masses now face one intensity, which makes the spectrum unfit.
  run.spectra[1].x = {1, 2};
  EXPECT_EQ(Apply(tic), kInvalid);
  // The code of the sequence comes back for spectrum 0, although spectrum 1 still has unequal
  // lengths.
  run.failing = {0};
  EXPECT_EQ(Apply(tic), run.failure);
}

// The 99s at both ends lie outside the compared window and would spoil the ratios if they counted.
// In the first case 15 and 15 exceed the background of 10 and 5 does not, which gives 15 / 10 =
// 1.5. In the second, 10 is not above 10, so 11 and 29 give 2.0. The third and fourth share the
// ratio 1.8 and differ in scatter: about 1.41 against 2.83, where 1.15 * 1.8 = 2.07 is allowed.
TEST_F(SpectraQualityTester, ASignalHasToStandOutFromItsBackground) {
  const struct {
    std::vector<double> signal;
    double ratio;
    bool passes;
  } kCases[] = {{{99, 15, 15, 5, 99}, 1.5, false},
                {{99, 11, 29, 10, 99}, 2.0, true},
                {{99, 17, 19, 0, 99}, 1.8, true},
                {{99, 16, 20, 0, 99}, 1.8, false},  // it scatters too much
                {{99, 1, 1, 1, 99}, 0.0, false}};
  const std::vector<double> x = {0.5, 1, 2000, 3000, 4000};
  for (const auto& pair : kCases) {
    run.spectra.push_back({0, x, pair.signal});
    run.spectra.push_back({0, x, std::vector(5, 10.0)});
  }
  ASSERT_EQ(Apply(CSpectraQualityTestTICParameters()), CQTXError::QTX_OK);
  for (std::size_t i = 0; i < std::size(kCases); ++i) {
    EXPECT_DOUBLE_EQ(ResultOf<CSpectraQualityTestTICResult>(i).GetRatioValue(), kCases[i].ratio);
    EXPECT_EQ(ResultOf<CSpectraQualityTestTICResult>(i).GetTestResult(), kCases[i].passes) << i;
  }
  // Nine spectra are left, so the last signal has no background.
  run.spectra.pop_back();
  EXPECT_EQ(Apply(CSpectraQualityTestTICParameters()), kInvalid);
}

// Each of the three peaks gets a copy 21.98 higher, with the given share of its height. The peaks
// themselves are 210, 275 and 485 apart, and the first spectrum, without copies, shows that these
// distances count as no adduct. Rising shares must raise the grade from weak (4) over moderate (3)
// to strong (1).
TEST_F(SpectraQualityTester, SodiumAdductsAreFoundAndGraded) {
  for (const double share : {0.0, 0.06, 0.17, 0.5}) {
    std::vector<double> y(8000);
    for (const double mass : {1100.0, 1310.0, 1585.0}) {
      Gaussian{mass, 0.2, 1000}.AddTo(y, 1000, 0.1);
      Gaussian{mass + 21.98, 0.2, 1000 * share}.AddTo(y, 1000, 0.1);
    }
    run.spectra.push_back({0, Axis(1000, 0.1, y.size()), y, Linear(1000, 0.1)});
  }
  CSpectraQualityTestAdductParameters parameters;
  parameters.SetDefaultAdductParameters();
  ASSERT_EQ(Apply(parameters), CQTXError::QTX_OK);
  EXPECT_EQ(results[0][0]->GetTestState(), CQTXError::QTX_OK);
  for (const auto& [i, level] : {std::pair{1, 4}, {2, 3}, {3, 1}}) {
    std::vector<CSpectraQualityTestAdductResult::tAdductResult> artefacts;
    ResultOf<CSpectraQualityTestAdductResult>(i).GetArtefacts(artefacts);
    ASSERT_EQ(artefacts.size(), 1u);
    EXPECT_EQ(artefacts[0].name, "Na");
    EXPECT_NEAR(artefacts[0].foundShift, 21.98, 0.1);
    EXPECT_EQ(artefacts[0].level, level);
    EXPECT_EQ(results[0][i]->GetTestState(), CQTXError::CSPECTRAQUALITY);
  }
  // With a sum of zero nothing is scaled; the failure comes from the correlation and is passed on.
  std::ranges::fill(run.spectra[0].y, 0.0);
  EXPECT_EQ(Apply(parameters), CQTXError::FFT_CORRZERO);
}

TEST_F(SpectraQualityTester, SpectraAreComparedAtTheMassesThatThreeShare) {
  // The profiles are (1, 0), (0.5, 1) and (0, 0), with squared distances of 1.25, 1 and 1.25.
  run.spectra = {
      {0, {100, 500, 600}, {3, 8, 0}}, {0, {200, 500, 600}, {1, 1, 2}}, {0, {500, 600}, {0, 0}}};
  ASSERT_EQ(Apply(CSpectraQualityTestSimilarityParameters()), CQTXError::QTX_OK);
  // Spectra 0 and 2 tie at -2.25, and the first of them wins.
  for (const auto& [i, weight] : {std::pair{0, -2.25}, {1, -2.5}, {2, -2.25}}) {
    EXPECT_DOUBLE_EQ(ResultOf<Similarity>(i).GetWeight(), weight);
    EXPECT_EQ(ResultOf<Similarity>(i).Get_IsMostSimilar(), i == 0);
  }
}

TEST_F(SpectraQualityTester, AFailedSpectrumHelpsNoScatteredOne) {
  const std::vector<double> x = {1000, 2000, 3000, 4000};
  run.spectra = {{0, x, {10, 7, 2, 5}},  // scattered
                 {0, x, {10, 5, 3, 4}},
                 {0, x, {10, 5, 3.1, 4}},
                 {0, x, {10, 5.1, 3, 4}},
                 {0, x, {0, 0.1, 0, 10}}};  // failed
  // The failed spectrum lowers the score of each other one by about 1.7, so the small distances
  // still decide: spectrum 1 ends near -1.75, the scattered one near -1.94 and the failed one near
  // -6.85.
  ASSERT_EQ(Apply(CSpectraQualityTestSimilarityParameters()), CQTXError::QTX_OK);
  EXPECT_TRUE(ResultOf<Similarity>(1).Get_IsMostSimilar());
  EXPECT_LT(ResultOf<Similarity>(4).GetWeight(), ResultOf<Similarity>(0).GetWeight());
}

TEST_F(SpectraQualityTester, TheOddOneOutIsNeverTheMostSimilar) {
  CTOFCalibrationConstants constants;
  constants.m_dDelay = 42000.0;
  constants.m_dSampleInterval = 1.0;
  constants.m_dMassFactor = 4e5;
  CClassificationRecalibrationParameter recalibration;
  CSpectraQualityTestSimilarityParameters parameters;
  std::mt19937 random;
  std::normal_distribution<double> normal;
  // Every spectrum is the odd one twice, once without recalibration and once with it. Its
  // intensities run in reverse order over the same masses.
  for (unsigned int round = 0; round < 10; ++round) {
    const unsigned int odd = round % 5;
    run.spectra.clear();
    for (unsigned int s = 0; s < 5; ++s) {
      auto& spectrum = run.spectra.emplace_back(s);
      spectrum.calibrator = CCalibrator(constants);
      const double stretch = 1.0 + 5e-5 * normal(random);
      for (int line = 0; line < 12; ++line) {
        spectrum.x.push_back((900.0 + 113.0 * line) * stretch + 0.005 * normal(random));
        spectrum.y.push_back(20.0 + 10.0 * (s == odd ? 11 - line : line) + 2.0 * normal(random));
      }
    }
    const bool recalibrates = round >= 5;
    // Its only line at 777 lies far from the others, which begin near 900, so it cannot be
    // aligned. It must come back in sixth place, marked as left out.
    if (recalibrates)
      run.spectra.insert(run.spectra.begin() + 5, {5, {777}, {1}, CCalibrator(constants)});
    recalibration.SetUseRecalibration(recalibrates);
    parameters.SetRecalibrationParameter(recalibration);
    ASSERT_EQ(Apply(parameters), CQTXError::QTX_OK) << round;
    for (unsigned int s = 0; s < 5; ++s) {
      EXPECT_EQ(results[0][s]->GetTestState(), CQTXError::QTX_OK);
      EXPECT_GE(ResultOf<Similarity>(s).GetWeight(), ResultOf<Similarity>(odd).GetWeight());
    }
    EXPECT_FALSE(ResultOf<Similarity>(odd).Get_IsMostSimilar());
    if (recalibrates) {
      EXPECT_EQ(ResultOf<Similarity>(5).GetWeight(), Similarity::kWeightWhenLeftOut);
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
