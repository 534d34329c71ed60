/*
 * Checks the two p-value corrections and the permutation procedure max_T against hand-worked
 * numbers and brute-force counts. Most max_T tests start from a Study, whose constructor fills
 * four features and their t statistics and whose Run hands its members to max_T. A test changes
 * data, labels or observed between construction and Run, keeping one observed result for each row
 * unless a refusal is wanted. Expected values come from visiting every arrangement of the labels
 * or from replaying the shuffles with the C library's rand.
 */
#include "qtx/numerics/statistics/StatisticsMultipleTesting.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

using Labels = std::vector<unsigned int>;
using Vector = std::vector<double>;

constexpr auto kOK = CQTXError::QTX_OK;
const CStatisticsMultipleTesting kMultipleTesting;

TEST(StatisticsMultipleTesting, AdjustsPValues) {
  Vector adjusted;
  // Each value is multiplied by 3 and capped, so 0.5 gives 1.0 and not 1.5.
  EXPECT_EQ(kMultipleTesting.pBonferroni_corr({0.01, 0.2, 0.5}, adjusted), kOK);
  EXPECT_THAT(adjusted, Pointwise(DoubleNear(1e-15), {0.03, 0.6, 1.0}));
  // In ascending order the largest, 0.04, stays; 0.03 * 3/2 = 0.045 is cut to the 0.04 above it;
  // 0.01 * 3/1 = 0.03. The results return to the places of their inputs.
  EXPECT_EQ(kMultipleTesting.pBenjaminiHochberg_corr({0.01, 0.04, 0.03}, adjusted), kOK);
  EXPECT_THAT(adjusted, Pointwise(DoubleNear(1e-15), {0.03, 0.04, 0.04}));
  // The loop has no step for a single value, which comes back as an exact copy.
  EXPECT_EQ(kMultipleTesting.pBenjaminiHochberg_corr({0.7}, adjusted), kOK);
  EXPECT_THAT(adjusted, ElementsAre(0.7));
  // An undefined p-value leaves the others alone.
  EXPECT_EQ(kMultipleTesting.pBenjaminiHochberg_corr({0.02, std::nan(""), 0.5}, adjusted), kOK);
  // The NaN still counts as a hypothesis, hence the factor 3 in 0.02 * 3.
  EXPECT_DOUBLE_EQ(adjusted[0], 0.06);
  EXPECT_EQ(kMultipleTesting.pBonferroni_corr({}, adjusted),
            CQTXError::CSTATISTICAL_TESTS_INVALID_PARAMETER);
  EXPECT_EQ(kMultipleTesting.pBenjaminiHochberg_corr({}, adjusted),
            CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
}

// Samples of two classes; the first feature differs between them, the others are noise.
struct Study {
  // The fixed seed and the order of the draws determine the data, so every Study holds the same
  // numbers.
  Study() {
    CRandom random(11);
    for (double& value : data[0]) value = random.Rand();
    for (int i = 4; i < 8; ++i) data[0][i] += 5.0;
    for (int row = 1; row < 4; ++row) {
      for (double& value : data[row]) value = random.Rand();
    }
    for (const Vector& row : data) {
      CQTXError::ERRORCODES status;
      CTTestResult result;
      // These arguments must describe the same test as the parameters given to Run, because max_T
      // puts these statistics in place of those it computes for the true labels.
      CStatisticalTests::t_test(status, result, Vector(row.begin(), row.begin() + 4),
                                Vector(row.begin() + 4, row.end()), CStatisticalTests::TWO_SIDED,
                                0.95, 0.0, false, false);
      observed.push_back(result);
    }
  }

  // max_T writes the number it used back to permutations, so a 0 becomes 10000 and stays so for
  // the next Run on the same Study.
  CQTXError::ERRORCODES Run(const CStatisticalTestParameters& params) {
    return kMultipleTesting.max_T(data, labels, observed, params, adjusted, raw, permutations,
                                  nullptr, nullptr);
  }

  // Initialized before the constructor's body runs, which relies on finding four rows of eight
  // values.
  std::vector<Vector> data = std::vector<Vector>(4, Vector(8));
  // Has to agree with the split after the fourth sample in the constructor.
  Labels labels = {0, 0, 0, 0, 1, 1, 1, 1};
  std::vector<CTestResult> observed;
  Vector adjusted, raw;
  unsigned int permutations = 0;
};

TEST(StatisticsMultipleTesting, ShufflingApproachesAllArrangements) {
  Study study;
  ASSERT_EQ(study.Run(CStatisticalTestParametersTTest()), kOK);
  EXPECT_EQ(study.permutations, 10000u);

  // All 70 ways to choose 4 of the 8 samples.
  Vector raw(4, 0.0);
  // Sorted at the start, so next_permutation visits each of the 70 distinct arrangements once
  // before it wraps round.
  Labels labels = study.labels;
  do {
    for (int row = 0; row < 4; ++row) {
      Vector groups[2];
      for (int i = 0; i < 8; ++i) groups[labels[i]].push_back(study.data[row][i]);
      CQTXError::ERRORCODES status;
      CTTestResult result;
      CStatisticalTests::t_test(status, result, groups[0], groups[1], CStatisticalTests::TWO_SIDED,
                                0.95, 0.0, false, false);
      // The margin keeps rounding from losing the true arrangement or its mirror image, where the
      // groups change places and only the sign differs.
      raw[row] += std::abs(result.Get_TestStatistic()) >=
                  std::abs(study.observed[row].Get_TestStatistic()) - 1e-12;
    }
  } while (std::ranges::next_permutation(labels).found);
  for (double& p : raw) p /= 70.0;
  // At p = 0.5 a share of 10000 draws has a standard deviation of 0.005, the largest possible.
  EXPECT_THAT(study.raw, Pointwise(DoubleNear(0.02), raw));  // four standard deviations

  for (int row = 0; row < 4; ++row) {
    // The best of a set that includes the feature itself is reached at least as often as the
    // feature alone.
    EXPECT_GE(study.adjusted[row], study.raw[row]);
    // GetPValues carries a running maximum from the best feature, the shifted one, to the others.
    EXPECT_GE(study.adjusted[row], study.adjusted[0]);
  }
  const Vector first = study.adjusted;
  // The seed is fixed within max_T, so a second call must give identical values, not just close
  // ones.
  study.Run(CStatisticalTestParametersTTest());
  EXPECT_EQ(study.adjusted, first);
}

TEST(StatisticsMultipleTesting, AFeatureThatPartsTheClassesPerfectlyIsTheRarest) {
  // The same in each class, so that no test answers. 2 of 70 arrangements do as well.
  Study study;
  study.data = {{0, 0, 0, 0, 5, 5, 5, 5}};
  // max_T demands as many results as rows, so the four from the constructor have to go.
  study.observed = std::vector<CTestResult>(1);
  const CStatisticalTestParametersTTest means;
  const CStatisticalTestParametersAnova variances;
  for (const CStatisticalTestParameters* params :
       std::initializer_list<const CStatisticalTestParameters*>{&means, &variances}) {
    ASSERT_EQ(study.Run(*params), kOK);
    // Only the true split and its mirror image leave both groups constant. The standard deviation
    // of the share is about 0.0017, well within the margin.
    EXPECT_NEAR(study.raw[0], 2.0 / 70.0, 0.01);
  }
}

TEST(StatisticsMultipleTesting, PassesOverFeaturesThatDoNotVary) {
  Study study;
  // Both runs need the same count. The shuffles depend only on the labels, so an added row leaves
  // them unchanged and the p-values can be compared exactly.
  study.permutations = 500;
  ASSERT_EQ(study.Run(CStatisticalTestParametersTTest()), kOK);
  const Vector raw = study.raw, adjusted = study.adjusted;
  study.data.push_back(Vector(8, 3.0));
  study.observed.emplace_back();
  ASSERT_EQ(study.Run(CStatisticalTestParametersTTest()), kOK);
  for (int row = 0; row < 4; ++row) {
    EXPECT_EQ(study.raw[row], raw[row]);
    EXPECT_EQ(study.adjusted[row], adjusted[row]);
  }
  // Its statistic is 0 under all labels, which always reaches an observed 0 and never raises the
  // maximum for the other features.
  EXPECT_EQ(study.raw[4], 1.0);
}

TEST(StatisticsMultipleTesting, ShufflesLikeRandAndLeavesTheHostsSequenceAlone) {
  Study study;
  study.permutations = 30;
  // NaN differs from 0, so max_T takes it over as the observed value, and no comparison with it
  // can then come out as smaller.
  study.observed[3].Set_Values(1.0, std::nan(""));
  std::srand(7);
  const int next = std::rand();
  // Seeding again puts next back at the front; a single call of rand within Run would shift the
  // sequence.
  std::srand(7);
  ASSERT_EQ(study.Run(CStatisticalTestParametersTTest()), kOK);
  EXPECT_EQ(std::rand(), next);
  EXPECT_EQ(study.raw[3], 1.0);  // never significant without a statistic

  // Must equal the seed in max_T, as the loop below repeats its shuffles swap by swap.
  std::srand(3455660);
  Labels labels = study.labels;
  double reached = 1.0;  // by the true labels
  for (int permutation = 0; permutation < 30; ++permutation) {
    for (int i = 1; i < 8; ++i) std::swap(labels[i], labels[std::rand() % (i + 1)]);
    // The first shuffle is made but not tested, since the true labels take its place. Its draws
    // and swaps still shape all later arrangements.
    if (permutation == 0) continue;
    Vector groups[2];
    for (int i = 0; i < 8; ++i) groups[labels[i]].push_back(study.data[1][i]);
    CQTXError::ERRORCODES status;
    CTTestResult result;
    CStatisticalTests::t_test(status, result, groups[0], groups[1], CStatisticalTests::TWO_SIDED,
                              0.95, 0.0, false, false);
    // The margin is that of MaxTCounter, so both sides count the same arrangements.
    reached += std::abs(result.Get_TestStatistic()) >=
               std::abs(study.observed[1].Get_TestStatistic()) - 1e-14;
  }
  EXPECT_DOUBLE_EQ(study.raw[1], reached / 30.0);
}

TEST(StatisticsMultipleTesting, RepeatsTheTestThatTheParametersName) {
  Study study;
  study.permutations = 50;
  // The observed values remain t statistics in all three runs, so only the status and the bounds
  // of the p-values are meaningful here.
  EXPECT_EQ(study.Run(CStatisticalTestParametersAnova()), kOK);
  EXPECT_EQ(study.Run(CStatisticalTestParametersWilcoxon()), kOK);
  study.labels = {0, 0, 0, 1, 1, 1, 2, 2};
  EXPECT_EQ(study.Run(CStatisticalTestParametersKruskal()), kOK);
  EXPECT_EQ(study.permutations, 50u);
  // The first permutation uses the observed values themselves, so at least one of the 50 reaches
  // them.
  for (const double p : study.adjusted) EXPECT_GE(p, 1.0 / 50.0);

  CStatisticalTestParametersTTest oneSample;
  oneSample.SetOneSampleTest(true);
  EXPECT_EQ(study.Run(oneSample), CQTXError::QTX_NO_IMPLEMENTATION);
  EXPECT_EQ(study.Run(CStatisticalTestParametersPearson()), CQTXError::QTX_NO_IMPLEMENTATION);
  CStatisticalTestParametersTTest noLevel;
  noLevel.SetConfidenceLevel(1.5);
  // The level is checked even though max_T never asks for an interval.
  EXPECT_EQ(study.Run(noLevel), CQTXError::CSTATISTICAL_TESTS_CONFIDENCE_LEVEL);
  EXPECT_EQ(study.Run(CStatisticalTestParameters()),
            CQTXError::CSTATISTICAL_TESTS_INVALID_PARAMETER);
}

TEST(StatisticsMultipleTesting, RefusesLabelsThatDoNotFit) {
  // In turn: class 1 is missing, one label is short, a label exceeds the number of samples, there
  // is only one class, and there are no labels.
  for (const Labels& labels : {Labels{0, 0, 0, 0, 2, 2, 2, 2}, Labels{0, 0, 0, 0, 1, 1, 1},
                               Labels{0, 0, 0, 0, 1, 1, 1, 4000000000u}, Labels(8, 0), Labels{}}) {
    Study study;
    study.labels = labels;
    EXPECT_EQ(study.Run(CStatisticalTestParametersTTest()),
              CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
    // The p-values are written only after the last permutation, so a refusal leaves them
    // untouched.
    EXPECT_TRUE(study.adjusted.empty());
  }
  Study study;
  study.observed.pop_back();
  EXPECT_EQ(study.Run(CStatisticalTestParametersTTest()), CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
}

TEST(StatisticsMultipleTesting, StopsOnRequest) {
  struct : IRequest {
    // Agrees three times, then refuses.
    bool ContinueCalculation() override { return --remaining >= 0; }
    int remaining = 3;
  } request;
  struct : IProgressEvent {
    void Set_ProgressValue(double fraction) override { last = fraction; }
    double last = -1.0;
  } progress;
  Study study;
  const auto run = [&] {
    return kMultipleTesting.max_T(study.data, study.labels, study.observed,
                                  CStatisticalTestParametersTTest(), study.adjusted, study.raw,
                                  study.permutations, &progress, &request);
  };
  EXPECT_EQ(run(), CQTXError::QTX_USER_ABORT);
  EXPECT_TRUE(study.adjusted.empty());
  // More than the 10001 times that max_T calls Proceed: once at the start and once for each
  // permutation.
  request.remaining = 20000;
  EXPECT_EQ(run(), kOK);
  EXPECT_EQ(progress.last, 1.0);
}

TEST(StatisticsMultipleTesting, RankSumsCountInBothDirections) {
  const std::vector<std::vector<double>> data = {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10},
                                                 {10, 9, 8, 7, 6, 5, 4, 3, 2, 1}};
  std::vector<CTestResult> observed(2);
  // With five samples in each class the rank sum runs from 0 to 25 with a mean of 12.5, so 0 and
  // 25 are equally extreme. An observed 0 is replaced by the statistic that max_T computes itself,
  // which is already centred.
  observed[0].Set_Values(0.0, 0.0);
  observed[1].Set_Values(0.0, 25.0);
  std::vector<double> adjusted, raw;
  unsigned int permutations = 5000;
  ASSERT_EQ(CStatisticsMultipleTesting().max_T(data, {0, 0, 0, 0, 0, 1, 1, 1, 1, 1}, observed,
                                               CStatisticalTestParametersWilcoxon(), adjusted, raw,
                                               permutations, nullptr, nullptr),
            CQTXError::QTX_OK);
  // The rows mirror each other, so each shuffle gives them statistics of equal size and opposite
  // sign.
  EXPECT_EQ(raw[0], raw[1]);
  EXPECT_NEAR(raw[0], 2.0 / 252.0, 0.004);  // two of all splits part the classes completely
}

}  // namespace
}  // namespace ZELM::QTX
