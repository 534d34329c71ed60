/*
 * Tests the centroid and the nearest neighbour clustering, first by what they have in common and
 * then one by one. The common cases run once for each kind and cover cross-validation, storing as
 * XML and values that cannot be measured. The decision rules are checked against slow replays that
 * are written independently here, and the fitness against formulas for a few points on a line.
 * Helpers turn a result into the number of its class, or -1 for none, so that decisions can be
 * compared directly.
 */
#include "qtx/classification/clustering/Clustering.h"

#include <gmock/gmock.h>

#include <boost/make_shared.hpp>
#include <numbers>
#include <sstream>

#include "qtx/classification/clustering/ClusteringCentroid.h"
#include "qtx/classification/clustering/ClusteringCrossvalidation.h"
#include "qtx/classification/clustering/ClusteringKNN.h"
#include "qtx/classification/clustering/internal/SharedClustering.h"
#include "qtx/classification/clustering/internal/Verdicts.h"
#include "qtx/foundation/xml/MarkupSTL.h"
#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Data = CClassificationDataContainer::Data;
using Columns = CClustering::Columns;
using testing::ElementsAre;

CClustering::SharedData Share(const Data& data) {
  return boost::make_shared<CClassificationDataContainer>(data);
}

CClusteringParameterCentroid Centroids(double size) {
  CClusteringParameterCentroid parameter;
  parameter.Set_MaximalClusterSize(size);
  return parameter;
}

CClusteringParameterKNN Neighbours(unsigned int k, bool isStrict) {
  CClusteringParameterKNN parameter;
  parameter.Set_NumberOfNeighbors(k);
  parameter.Set_StrictClassification(isStrict);
  return parameter;
}

int Outcome(const CClustering::Result& result) {
  return result->Get_IsClassified() ? static_cast<int>(result->Get_Class()) : -1;
}

// A vector that cannot be classified is no error: the code has to be QTX_OK even where the
// decision is -1.
int Decision(const CClustering& clustering, const std::vector<double>& x, const Columns& columns) {
  CClustering::Result result;
  EXPECT_EQ(clustering.ClassifySingleVector(x, columns, result), CQTXError::QTX_OK);
  return Outcome(result);
}

CQTXError::ERRORCODES ClassifyAll(CClustering& clustering, const CClassificationDataContainer& data,
                                  const Columns& columns, Verdicts& v) {
  return clustering.Classify(data, columns, v.wrongRows, v.unclassifiedRows, v.correct, v.wrong,
                             v.unclassified, v.results);
}

std::unique_ptr<CClustering> WrittenAndRead(const CClustering& clustering) {
  // The document already holds an element, so writing and reading have to work from the current
  // position and not just in an empty document.
  CMarkupSTL document("<A><B/></A>");
  document.FindElem();
  document.FindChildElem();
  clustering.GetAsXML(document);
  document.IntoElem();
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  const SharedClustering read = SharedClustering::Read(document, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  // Copy() hands over a new object, which stays valid after the shared one is gone.
  return std::unique_ptr<CClustering>(read->Copy());
}

// What both clusterings promise.

class BothClusterings : public testing::TestWithParam<bool> {
 protected:
  const CClusteringParameter& Parameter() const {
    // The two kinds are siblings without a common type of their own, so one branch is cast to the
    // base and the other follows.
    return GetParam() ? static_cast<const CClusteringParameter&>(m_centroids) : m_neighbours;
  }
  std::unique_ptr<CClustering> Train(const Data& data, const Columns& columns) const {
    return std::unique_ptr<CClustering>(
        SharedClustering::Train(Share(data), columns, Parameter())->Copy());
  }

  CQTXError::ERRORCODES CrossValidate(const Data& data, const CCrossvalidationParameter& scheme,
                                      TrainingHost* host = nullptr,
                                      const Columns& columns = {0, 1}) {
    CClusteringCrossvalidation run;
    run.Set_DataClasses(CClassificationDataContainer(data));
    run.Set_DataColumns(columns);
    run.Set_ClusteringParameter(Parameter());
    run.Set_CrossValidationParameter(scheme);
    CClustering::IndexLists wrongRows, unclassifiedRows;
    // The rates are overwritten by each run, while the report collects the text of all runs in a
    // test.
    return run.CrossValidate(wrongRows, unclassifiedRows, correct, wrong, unclassified, &report,
                             host, host);
  }

  std::vector<double> correct, wrong, unclassified;
  std::ostringstream report;

 private:
  // In two features the squared radius is 3.5² * 2 = 24.5, a reach of about 4.95. That is well
  // below the offset of 20 used for distant clouds.
  CClusteringParameterCentroid m_centroids = Centroids(3.5);
  CClusteringParameterKNN m_neighbours = Neighbours(1, true);
};
INSTANTIATE_TEST_SUITE_P(CentroidsOrNot, BothClusterings, testing::Bool());

TEST_P(BothClusterings, RecogniseDistantCloudsAndNotChance) {
  CCrossvalidationParameter folds;
  folds.Set_K_Fold_CrossValidation(5);
  for (const CCrossvalidationParameter& scheme : {CCrossvalidationParameter(), folds}) {
    ASSERT_EQ(CrossValidate(GaussianClouds(2, 15, 2, 20.0), scheme), CQTXError::QTX_OK);
    EXPECT_THAT(correct, ElementsAre(1.0, 1.0));
    ASSERT_EQ(CrossValidate(GaussianClouds(2, 40, 2, 0.0), scheme), CQTXError::QTX_OK);
    // Without an offset the classes cover each other, and guessing gives a sum of about 1. The
    // bound leaves room for chance.
    EXPECT_LT(correct[0] + correct[1], 1.25);
    EXPECT_DOUBLE_EQ(correct[0] + wrong[0] + unclassified[0], 1.0);
  }
  EXPECT_THAT(report.str(),
              testing::HasSubstr("cclustering crossvalidation: Class 1 : correct= 100 %  Wrong= 0 "
                                 "%  Unclassified= 0 %\n *"));
}

TEST_P(BothClusterings, CrossvalidationStopsOrRefuses) {
  const Data data = GaussianClouds(2, 5, 2, 20.0);
  TrainingHost host(2);
  EXPECT_EQ(CrossValidate(data, {}, &host), CQTXError::QTX_USER_ABORT);
  // An aborted run still delivers rates: here 1 for the first class and 0 for the second.
  EXPECT_THAT(correct, ElementsAre(1.0, 0.0));
  // The same code is given for a column beyond the two features, for no columns, and for a class
  // of one vector, which has nothing left to train on when that vector is tested.
  EXPECT_EQ(CrossValidate(data, {}, nullptr, {0, 2}), 3801);
  EXPECT_EQ(CrossValidate(data, {}, nullptr, {}), 3801);
  EXPECT_EQ(CrossValidate({data[0], {data[1][0]}}, {}), 3801);
}

TEST_P(BothClusterings, DecideTheSameAfterTheDocument) {
  const Columns columns = {2, 0, 1};
  const auto trained = Train(GaussianClouds(3, 10, 5, 9.0), columns);
  const auto read = WrittenAndRead(*trained);
  // What was read must keep its own clusters. If it were trained again on these clouds, which all
  // lie in one place, the decisions below would be lost.
  read->Reclustering(Share(GaussianClouds(3, 2, 5, 0.0)), columns);
  EXPECT_NEAR(read->Get_Fitness(), trained->Get_Fitness(), 1e-6);
  const Data fresh = GaussianClouds(3, 10, 5, 9.0, 2);
  for (int c = 0; c < 3; ++c) {
    for (const auto& x : fresh[c]) {
      EXPECT_EQ(Decision(*trained, x, columns), c);
      EXPECT_EQ(Decision(*read, x, columns), c);
    }
  }
}

TEST_P(BothClusterings, LeaveUnclassifiedWhatTheyCannotMeasure) {
  Data data = GaussianClouds(2, 5, 3, 20.0);
  data[0][0][1] = NAN;
  const auto trained = Train(data, {0, 1});
  EXPECT_TRUE(std::isfinite(trained->Get_Fitness()));
  // Only the first two features are used, so the NaN in the third does no harm.
  EXPECT_EQ(Decision(*trained, {20.0, 0.0, NAN}, {0, 1}), 0);
  for (const auto& x : {std::vector<double>{20.0, NAN}, {20.0, INFINITY}, {20.0}, {}}) {
    EXPECT_EQ(Decision(*trained, x, {0, 1}), -1);
  }

  // This is the largest 32-bit index, and adding 1 to it would wrap to 0. A check of the range has
  // to refuse it all the same.
  const Columns beyond = {0, 4294967295};
  Verdicts verdicts(0);
  EXPECT_EQ(ClassifyAll(*trained, *Share(data), beyond, verdicts), 4300);
  EXPECT_EQ(ClassifyAll(*trained, *Share(data), {0, 1}, verdicts), CQTXError::QTX_OK);
  // The vector with the NaN is not dropped from the counts: of the five vectors of class 0 four
  // are correct, and row 0 is listed as unclassified.
  EXPECT_THAT(verdicts.correct, ElementsAre(4, 5));
  EXPECT_THAT(verdicts.unclassifiedRows[0], ElementsAre(0));
  // A failed training also discards the earlier one. The vector {20, 0} belonged to class 0 before
  // and now gets no class.
  trained->Initialize(Share(data), beyond, nullptr);
  EXPECT_EQ(trained->Get_Fitness(), CClustering::kWorstFitness);
  EXPECT_EQ(Decision(*trained, {20.0, 0.0}, {0, 1}), -1);
}

// Centroids.

TEST(ClusteringCentroid, FollowsTheLeaderRule) {
  const Data data = GaussianClouds(2, 30, 2, 2.0);
  std::vector<CCluster> replay;
  for (unsigned int c = 0; c < 2; ++c) {
    for (const auto& x : data[c]) {
      const auto nearest = std::ranges::min_element(
          replay, {}, [&](const CCluster& k) { return k.Get_SquaredDistanceToCentroid(x); });
      // For a size of 1 and two features the squared radius is 1² * 2 = 2. With no clusters yet
      // min_element gives the end, which must be tested before it is used.
      if (nearest != replay.end() && nearest->Get_SquaredDistanceToCentroid(x) < 2.0) {
        nearest->AddVector(x, c, c, 0);
      } else {
        replay.emplace_back(x, c, c, 0, 2);
      }
    }
  }
  const CClusteringCentroid clustering(Share(data), {0, 1}, Centroids(1.0), nullptr);
  ASSERT_EQ(clustering.Get_NumberOfClusters(), replay.size());
  for (std::size_t k = 0; k < replay.size(); ++k) {
    // Centroids are compared exactly, which works only because the replay adds the vectors in the
    // same order, class by class.
    EXPECT_EQ(clustering.Get_Clusters()[k].Get_Centroid(), replay[k].Get_Centroid());
  }
}

TEST(ClusteringCentroid, TheRadiusFoundsAClusterButStillClassifies) {
  const CClusteringCentroid clustering(Share({{{0.0}}, {{2.0}}}), Columns{0}, Centroids(2.0),
                                       nullptr);
  // The vectors lie exactly 2 apart and the radius is 2. A vector joins a cluster only when it is
  // closer than that, so the second one founds its own.
  EXPECT_EQ(clustering.Get_NumberOfClusters(), 2u);
  EXPECT_EQ(clustering.Get_MaximalDistance(), 2.0);
  // The vector 1 is equally far from both centroids and goes to the first cluster. For a decision
  // the radius itself still counts: 4 is exactly 2 away from the second centroid, 4.01 is too far.
  EXPECT_EQ(Decision(clustering, {1.0}, {0}), 0);
  EXPECT_EQ(Decision(clustering, {4.0}, {0}), 1);
  EXPECT_EQ(Decision(clustering, {4.01}, {0}), -1);
}

TEST(ClusteringCentroid, FitnessCountsClustersPurityAndCloseness) {
  // Clusters at 0, 2 and 4 with the class sizes {2, 0}, {2, 1} and {0, 1}.
  const auto data = Share({{{0.0}, {0.0}, {2.0}, {2.0}}, {{2.0}, {4.0}}});
  const auto fitness = [&](const auto& parameter) {
    return CClusteringCentroid(data, Columns{0}, parameter, nullptr).Get_Fitness();
  };
  CClusteringParameterCentroid parameter = Centroids(1.0);
  // Three clusters are divided by the three members of the pure ones, two at 0 and one at 4.
  const double base = 3.0 / 3.0 - 2.0 / 6.0;
  EXPECT_DOUBLE_EQ(fitness(parameter),
                   base + (1.0 - base / 3.0) * (std::atan(1.0 / 256.0) / std::numbers::pi + 0.5));
  parameter.SetWithDistanceOptimization(false);
  EXPECT_DOUBLE_EQ(fitness(parameter), base);
  parameter.Set_FitnessType(CClusteringParameterCentroid::FEW_CLEAN_CLUSTERS);
  // Here the divisor is the lead of the largest class in each cluster: 2 + 1 + 1 = 4.
  EXPECT_DOUBLE_EQ(fitness(parameter), 3.0 / 4.0 - 2.0 / 6.0);

  Data farAndTouching(2);
  // The last two vectors, one of each class, share the place 38e6, and all others are far apart.
  // With a radius of 0 no vector is closer than the radius, so each of the 40 founds a cluster.
  // The fitness has to stay finite although two centroids coincide.
  for (int i = 0; i < 40; ++i) farAndTouching[i % 2].push_back({1e6 * std::min(i, 38)});
  EXPECT_EQ(
      CClusteringCentroid(Share(farAndTouching), Columns{0}, Centroids(0.0), nullptr).Get_Fitness(),
      40.0);
}

TEST(ClusteringCentroid, PrefersPartingThreeClassesToMixingTwoOfThem) {
  using Rows = CClusteringKNN::Rows;
  for (const auto& [first, second, third] : {std::array{1, 1, 1}, {4, 10, 60}}) {
    const auto data =
        Share({Rows(first, {0.0, 0.0}), Rows(second, {9.0, 0.0}), Rows(third, {18.0, 9.0})});
    // A smaller fitness is better. Column 0 puts the classes at 0, 9 and 18, while column 1 puts
    // the first two together at 0. The lower number of clusters in column 1 must not win, not even
    // with class sizes as uneven as 4, 10 and 60.
    EXPECT_LT(CClusteringCentroid(data, Columns{0}, Centroids(1.0), nullptr).Get_Fitness(),
              CClusteringCentroid(data, Columns{1}, Centroids(1.0), nullptr).Get_Fitness());
  }
}

TEST(ClusteringCentroid, PermutationsGiveTheMeanFitnessAndTheBestClusters) {
  const auto data = Share(GaussianClouds(2, 20, 2, 3.0));
  CClusteringParameterCentroid parameter = Centroids(1.0);
  // Both generators start alike. One is used up in three runs of one permutation, the other in one
  // run of three, so both see the same orders.
  CRandom stepwise, atOnce;
  parameter.Set_NumberOfPermutations(1);
  std::vector<double> runs;
  for (int run = 0; run < 3; ++run) {
    runs.push_back(CClusteringCentroid(data, {0, 1}, parameter, &stepwise).Get_Fitness());
  }
  parameter.Set_NumberOfPermutations(3);
  CClusteringCentroid clustering(data, {0, 1}, parameter, &atOnce);
  EXPECT_DOUBLE_EQ(clustering.Get_Fitness(), (runs[0] + runs[1] + runs[2]) / 3.0);
  clustering.Reclustering(data, {0, 1});
  // Training reports the mean of the three runs, but clustering again reports the best of them.
  EXPECT_EQ(clustering.Get_Fitness(), std::ranges::min(runs));
  // If all runs were equal, the mean and the minimum could not be told apart above.
  EXPECT_LT(std::ranges::min(runs), std::ranges::max(runs));
}

// Nearest neighbours.

// The rule by a sorted list of all training vectors of one feature.
int BruteForce(const Data& data, double x, int k, bool isStrict, int self) {
  std::vector<std::pair<double, int>> all;
  for (int c = 0; c < std::ssize(data); ++c) {
    // No class may have fewer vectors than there are neighbours. Here self is 1 if x is itself a
    // training vector, and 0 otherwise. With k = 6, self = 1 and classes of 3 and 5 vectors, k
    // becomes 2.
    k = std::min<int>(k, data[c].size() - self);
    for (const auto& vector : data[c]) all.emplace_back(std::pow(vector[0] - x, 2), c);
  }
  std::ranges::sort(all);
  // The k-th neighbour sets the reach. If x is in the list, it lies at distance 0 in front and
  // moves the k-th neighbour one place back.
  const double reach = all[k + self - 1].first;
  // The next vector exists, because each of the two or more classes has at least k + self vectors.
  const bool isTied = all[k + self].first == reach;
  std::vector<std::tuple<int, double, int>> ranks;  // the smallest wins
  for (int c = 0; c < std::ssize(data); ++c) {
    int votes = 0, inside = 0, own = 0;
    double sum = 0.0;
    for (int i = 0; i < std::ssize(all); ++i) {
      if (all[i].second != c) continue;
      // In a tie all vectors at the reach vote, so there can be more than k votes.
      votes += all[i].first <= reach;
      inside += all[i].first < reach;
      // The sum covers the first k + 1 places of the sorted list, whether x is among them or not.
      if (i <= k) sum += all[i].first;
      // Only in a tie is the vote of x itself taken back, from a class that has a vector at
      // distance 0. Without a tie it stays in, which is why the strict rule then asks for k + self
      // votes.
      if (isTied && all[i].first == 0.0) own = self;
    }
    // With k = 2, class 0 at 1 and -1, class 1 at 1 and 9, and x = 0, three vectors tie at the
    // squared distance 1. Class 0 has two votes, which is enough although class 1 reaches as near.
    if (isStrict && votes - own >= (isTied ? k : k + self)) return c;
    // Most votes win. Equal votes are decided in a tie by how many vectors lie closer than the
    // reach, otherwise by the smaller sum of distances, and at last by the lower class.
    ranks.emplace_back(own - votes, isTied ? -std::max(inside - own, 0) : sum, c);
  }
  return isStrict ? -1 : std::get<2>(std::ranges::min(ranks));
}

TEST(ClusteringKNN, AgreesWithBruteForceWhereTiesAbound) {
  std::mt19937 random;
  for (int trial = 0; trial < 96; ++trial) {
    // The conditions on the trial number combine six values of k with two spans, both rules, and
    // data with and without a distance matrix. That makes 48 cases, each tried twice.
    const int k = 1 + trial % 6, span = trial % 24 < 12 ? 8 : 30;
    const bool isStrict = trial % 12 < 6;
    Data data(2 + random() % 2);
    for (auto& vectors : data) {
      // Whole numbers keep squared distances exact, also for the half steps of x below, so equal
      // distances are truly equal. A span of 8 makes them frequent.
      for (int i = 3 + random() % 6; i > 0; --i) vectors.push_back({1.0 * (random() % span)});
    }
    const auto shared = Share(data);
    if (trial % 48 < 24) shared->CreateDistanceMatrix();
    CClusteringKNN bound(shared, {0}, Neighbours(k, isStrict));
    const auto stored = WrittenAndRead(bound);
    for (double x = 0.0; x < 8.0; x += 0.5) {
      ASSERT_EQ(Decision(bound, {x}, {0}), BruteForce(data, x, k, isStrict, 0));
      ASSERT_EQ(Decision(*stored, {x}, {0}), BruteForce(data, x, k, isStrict, 0));
    }
    Verdicts verdicts(0);
    ClassifyAll(bound, *shared, {0}, verdicts);
    for (std::size_t c = 0; c < data.size(); ++c) {
      for (std::size_t i = 0; i < data[c].size(); ++i) {
        // When the training data is classified, no vector may count as its own neighbour, hence
        // the 1 for self.
        ASSERT_EQ(Outcome(verdicts.results[c][i]), BruteForce(data, data[c][i][0], k, isStrict, 1));
      }
    }
  }
}

TEST(ClusteringKNN, NamesTheNeighboursAmongItsRows) {
  const auto data = Share({{{9.0}, {1.0}, {4.0}, {7.0}}, {{2.0}, {-3.0}, {8.0}}});
  data->SetSubClasses({{10, 11, 12, 13}, {20}});
  const CClusteringKNN clustering(data, {{1, 2, 3}, {0, 1, 2}}, {}, Neighbours(3, false));
  CClustering::Result result;
  clustering.ClassifySingleVector({0.0}, {}, result);
  // The chosen rows hold 1, 4 and 7 for class 0 and 2, -3 and 8 for class 1. The nearest squared
  // distances to 0 are 1, 4 and 9, so class 1 wins by two votes to one.
  EXPECT_EQ(Outcome(result), 1);
  // The indices count the chosen rows: the value 1 is row 1 of the data but neighbour 0 here.
  EXPECT_EQ(dynamic_cast<CClassificationResultKNN&>(*result).Get_NearestNeighbors(),
            (CClassificationResultKNN::Neighbors{{{0, 1.0}}, {{0, 4.0}, {1, 9.0}}}));

  CQTXError::ERRORCODES error;
  std::vector<unsigned int> subClasses;
  clustering.Get_SubClassesPerClass(0, subClasses, error);
  EXPECT_THAT(subClasses, ElementsAre(11, 12, 13));
  clustering.Get_SubClassesPerClass(1, subClasses, error);
  // Class 1 has three vectors but only one subclass, so the subclasses cannot be matched with its
  // rows.
  EXPECT_EQ(error, 3600);
  EXPECT_EQ(clustering.Get_MembersPerClass(0, error).size(), 3u);
}

TEST(ClusteringKNN, FitnessFollowsItsThreeFormulas) {
  using Parameter = CClusteringParameterKNN;
  Parameter parameter = Neighbours(1, false);
  const auto fitness = [&](const Data& data, Parameter::FITNESS_TYPE type) {
    parameter.Set_FitnessType(type);
    return CClusteringKNN(Share(data), {0}, parameter).Get_Fitness();
  };
  const Data apart = {{{0.0}, {1.0}}, {{3.0}, {4.0}}};
  EXPECT_EQ(fitness(apart, Parameter::CORRECT_CLASSIFIED), 0.0);
  // The gap is 4 times the distance within the classes, and there are four vectors.
  for (const Data& data : {apart, Data{{{0.0}, {1e-3}}, {{3e-3}, {4e-3}}}}) {
    // This is 0.525 for both sets. The second is the first in units of a thousandth, so only the
    // ratio of the distances may count.
    EXPECT_DOUBLE_EQ(fitness(data, Parameter::CORRECT_WITH_DISTANCE), 0.5 + 0.5 / (1 + 4) / 4);
  }
  // The point 0 has the squared distances 9 and 16 to the other class and adds 1 - (9 / 16)². The
  // point 1 has 4 and 9 and adds 1 - (4 / 9)². The points 4 and 3 mirror them, hence the factor 2,
  // and 12 is the number of ordered pairs of four vectors.
  EXPECT_DOUBLE_EQ(fitness(apart, Parameter::BETWEEN_CLASS_DISTANCES),
                   2.0 * (2.0 - 81.0 / 256.0 - 16.0 / 81.0) / 12.0);
  // Without any vectors there is nothing to divide by, and the fitness is 1.
  EXPECT_EQ(fitness({{}, {}}, Parameter::CORRECT_CLASSIFIED), 1.0);

  // The last vector of class 0 lies between two of class 1.
  const Data stray = {{{0.0}, {1.0}, {20.0}}, {{15.0}, {14.0}, {25.0}, {26.0}}};
  // The nearest vectors to 20 are 15 and 25, both of class 1, so one of seven vectors is wrong.
  EXPECT_DOUBLE_EQ(fitness(stray, Parameter::CORRECT_CLASSIFIED), 1.0 / 7.0);
  parameter.Set_PenaltyMatrix({{0.0, 0.5}, {1.0, 0.0}});
  parameter.Set_Weighting(true);
  // The one error takes class 0 for class 1: its penalty is 0.5, divided by the three vectors of
  // class 0 and by all seven.
  EXPECT_DOUBLE_EQ(fitness(stray, Parameter::CORRECT_CLASSIFIED), 0.5 / 3.0 / 7.0);
}

TEST(ClusteringKNN, GivesTheTermsOfItsFitnessFromADistanceMatrix) {
  CClusteringKNN clustering(Share({{{0.0, 5.0}, {7.0, 5.0}, {1.0, 6.0}}, {{3.0, 9.0}}}), {1},
                            Neighbours(1, false));
  CClusteringKNN::Rows distances;
  // Class 0 has the rows 0 to 2, so row 3 is refused.
  EXPECT_EQ(clustering.CreateReducedDistanceMatrix({0}, {{0, 3}, {0}}, distances), 4300);
  ASSERT_EQ(clustering.CreateReducedDistanceMatrix({0}, {{0, 2}, {0}}, distances), 1);
  // The matrix holds squared distances in the column asked for, not in the one used for training.
  // The chosen vectors are 0, 1 and 3 there.
  EXPECT_EQ(distances, (CClusteringKNN::Rows{{0, 1, 9}, {1, 0, 4}, {9, 4, 0}}));
  double term = 0.0;
  clustering.CalculateDiffForBetweenClassFitness(distances, term);
  // Only the last vector has two distances to the other class, 9 and 4. It adds 1 - (4 / 9)² = 65
  // / 81, which is divided by the six ordered pairs of three vectors.
  EXPECT_DOUBLE_EQ(term, 65.0 / 486.0);
  clustering.CalculateDistancesForCorrectClassifiedFitness(distances, term);
  // The closest pair of different classes has the squared distance 4, and 1 / 4² is 1 / 16.
  EXPECT_DOUBLE_EQ(term, std::atan(1.0 / 16.0) / std::numbers::pi + 0.5);

  CClusteringParameterKNN penalised = Neighbours(2, false);
  penalised.Set_PenaltyMatrix({{0.0, 0.5}, {1.0, 0.0}});
  penalised.Set_Weighting(true);
  clustering = CClusteringKNN(Share({{{0.0}, {1.0}, {2.5}, {10.4}}, {{10.0}, {11.0}, {12.5}}}), {0},
                              penalised);
  const double rowByRow = clustering.Get_Fitness();
  // Empty lists stand for the whole training data, so the matrix covers all seven vectors.
  clustering.CreateReducedDistanceMatrix({}, {}, distances);
  CClustering::Counts correct;
  CClustering::IndexLists confusion;
  clustering.CheckClassMemberships(distances, correct, confusion);
  EXPECT_THAT(correct, ElementsAre(3, 3));
  // The row is the true class and the column the decided one. The single error is 10.4, which lies
  // among the vectors of class 1.
  EXPECT_EQ(confusion, (CClustering::IndexLists{{0, 1}, {0, 0}}));
  clustering.CalculateDiffForCorrectClassifiedFitness({{0, 2}, {1, 0}}, term);
  // Two errors with a penalty of 0.5 in a class of four give 1 / 4, and one with a penalty of 1 in
  // a class of three gives 1 / 3.
  EXPECT_DOUBLE_EQ(term, 1.0 / 4.0 + 1.0 / 3.0);
  // A matrix of one vector does not fit the seven of the training and gives the fitness 1.
  clustering.CalculateFitness({{0.0}});
  EXPECT_EQ(clustering.Get_Fitness(), 1.0);
  clustering.CalculateFitness(distances);
  // The way through the matrix has to give exactly the fitness that training found.
  EXPECT_EQ(clustering.Get_Fitness(), rowByRow);
}

TEST(Clustering, LendsItsBackEndsChosenRowsAndColumns) {
  struct BackEnd : CClusteringKNN {
    using CClustering::ExtractColumns, CClustering::ExtractColumnsAndRows;
  };
  const CClusteringKNN::Rows source = {{1, 2, 3}, {4, 5, 6}};
  CClusteringKNN::Rows result = {{0, 0}, {0}};
  BackEnd::ExtractColumns(source, {2, 0}, result);
  // The shape of the result decides how much is copied: its second row has room for one value and
  // gets only the first chosen column.
  EXPECT_EQ(result, (CClusteringKNN::Rows{{3, 1}, {6}}));
  BackEnd::ExtractColumnsAndRows(source, {1, 0}, {1}, result);
  // Only one row is chosen, so the second row of the result keeps its 6 from the call before.
  EXPECT_EQ(result, (CClusteringKNN::Rows{{5, 4}, {6}}));
  EXPECT_THROW(BackEnd::ExtractColumns(source, {3}, result), std::out_of_range);
}

TEST(ClusteringKNN, TakesMembersAsValues) {
  CClusteringKNN::Rows low = {{0.0}}, high = {{5.0}}, longer = {{5.0, 1.0}};
  CQTXError::ERRORCODES error;
  // The number of classes is 2, so the third list is not used and its longer vector causes no
  // error.
  EXPECT_EQ(Decision(CClusteringKNN(0.5, Neighbours(1, true), 2, {&low, &high, &longer}, error),
                     {4.0}, {}),
            1);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  // Each case fails for a reason of its own: fewer lists than classes, a null list, and vectors of
  // different lengths. The object can still be asked, but gives no class.
  for (const auto& lists : {std::vector{&low}, {&low, nullptr}, {&low, &longer}}) {
    EXPECT_EQ(Decision(CClusteringKNN(0.5, Neighbours(1, true), 2, lists, error), {4.0}, {}), -1);
    EXPECT_EQ(error, 3600);
  }
}

}  // namespace
}  // namespace ZELM::QTX
