/*
 * Checks the genetic training from the outside and its parts one by one. The fixture trains
 * through ApplyMethod on synthetic classes and reads the winner, the report and the stored
 * document out of the model. The other tests build individuals, populations and weights directly,
 * so that a rule can be tested without a whole search. Randomness comes from generators that the
 * tests construct themselves, and a fixture run is fixed by its seed. Refusals are compared with
 * the numeric error codes.
 */
#include "qtx/classification/methods/ClassificationMethodGA.h"

#include <gmock/gmock.h>

#include <boost/make_shared.hpp>
#include <ranges>
#include <set>
#include <sstream>

#include "qtx/classification/clustering/ClusteringKNN.h"
#include "qtx/classification/methods/internal/genetic/ClassificationGAPopulationCollection.h"
#include "qtx/numerics/statistics/Random.h"
#include "qtx/testing/GarbledDocuments.h"
#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Method = CClassificationMethodGA;
using Parameter = CClassificationMethodParameterGA;
using Individual = CClassificationGAModel;
using Data = CClassificationDataContainer::Data;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

CClustering::SharedData Share(const Data& data) {
  return boost::make_shared<CClassificationDataContainer>(data);
}

CClusteringParameterKNN OneNeighbour() {
  CClusteringParameterKNN parameter;
  parameter.Set_NumberOfNeighbors(1);
  return parameter;
}

// Starts every test with models of exactly two features, drawn by the centroid weights. A test
// changes `parameter` first and then calls Train, which reads it anew each time.
class MethodGA : public testing::Test {
 protected:
  MethodGA() {
    parameter.Set_MinimalModelSize(2);
    parameter.Set_MaximalModelSize(2);
    parameter.Set_NumberOfModels(30);
    parameter.Set_NumberOfGenerations(12);
    parameter.Set_MutationRate(0.5);
    parameter.Set_CrossOverRate(0.5);
    parameter.Set_MutationWeightMethod(Parameter::WEIGHT_CENTROID);
  }

  // Each call makes a new generator and an empty model, so equal seeds can be compared and nothing
  // is left over from an earlier run. The standard output is captured because ApplyMethod also
  // writes there. One host serves as both progress and request.
  CQTXError::ERRORCODES Train(const Data& data, int seed = 1, std::ostream* report = nullptr,
                              TrainingHost* host = nullptr) {
    CRandom random(CRandom::SUBTRACTIVE, seed);
    model = CClassificationModel();
    testing::internal::CaptureStdout();
    const auto code =
        Method().ApplyMethod(&parameter, Share(data), report, host, host, model, random);
    testing::internal::GetCapturedStdout();
    return code;
  }
  // Needs a training that has stored its method model. The reference points into `model`, so the
  // next Train ends its life.
  const Individual& Winner() const {
    return dynamic_cast<const CClassificationModelMethodGA&>(*model.Get_MethodModel()).Get_Model();
  }
  std::string Document() const {
    std::string xml;
    model.GetAsXML(xml);
    return xml;
  }

  Parameter parameter;
  CClassificationModel model;
  CClassificationModel::Results results;
  std::vector<unsigned int> counts;
  // Starts at a number that no test expects, so a Classify that leaves it untouched is noticed.
  unsigned int unclassified = 9;
};

// Neither feature is enough alone: 17 sets only class 1 apart and 140 only class 2. The search has
// to find this one pair among 202 * 201 / 2 = 20301, with 30 models in 12 generations.
TEST_F(MethodGA, FindsTwoTellingFeaturesAmongNoise) {
  Data data = GaussianClouds(3, 4, 202, 0.0);
  for (auto& vector : data[1]) vector[17] += 20.0;
  for (auto& vector : data[2]) vector[140] += 20.0;
  parameter.Set_ClusteringParameter(OneNeighbour());
  // The fitness of the right pair, clustered directly, is the reference for the winner of every
  // seed.
  const double fitness = CClusteringKNN(Share(data), {17, 140}, OneNeighbour()).Get_Fitness();
  for (int seed = 1; seed <= 20; ++seed) {
    ASSERT_EQ(Train(data, seed), CQTXError::QTX_OK);
    EXPECT_THAT(Winner().Get_ModelIndices(), UnorderedElementsAre(17, 140)) << seed;
    EXPECT_EQ(Winner().Get_Fitness(), fitness);
    // The shift of 20 enters two of the three pairs of class means, so their distances add up to
    // about 40 before the division by the spread.
    EXPECT_THAT(Winner().Get_ModelIndicesWeights(), testing::Each(testing::Gt(10.0)));
  }
}

TEST_F(MethodGA, OneSeedGivesOneModelAndOneReport) {
  const Data data = GaussianClouds(2, 5, 30, 5.0);
  parameter.Set_MaximalModelSize(4);
  parameter.Set_NumberOfModels(10);
  parameter.Set_NumberOfGenerations(6);
  parameter.Set_NumberOfPopulations(5);
  std::ostringstream first, second;
  TrainingHost host;
  ASSERT_EQ(Train(data, 3, &first, &host), CQTXError::QTX_OK);
  const std::string document = Document();
  // The second run has no host, so the equal documents and reports also show that watching a
  // training does not change it.
  Train(data, 3, &second);
  EXPECT_EQ(Document(), document);
  EXPECT_EQ(first.str(), second.str());
  EXPECT_THAT(first.str(), testing::HasSubstr("Generation = 6 of 6  ClusterSize = "));
  EXPECT_THAT(first.str(),
              testing::HasSubstr("Set__ 0 : true = 5  false = 0 || False classification"
                                 " in detail:  0  0  ||  unclassified = 0\n"));
  // The comparison calls a value smaller only when it falls by more than 1e-12, so rounding does
  // not count as a step backwards.
  EXPECT_TRUE(
      std::ranges::is_sorted(host.progress, [](double a, double b) { return a < b - 1e-12; }));
  // Equality of individuals compares the fitness. Clustering the winner's indices again must
  // therefore give the fitness that was stored with it.
  EXPECT_EQ(Individual(Winner().Get_ModelIndices(), Share(data),
                       *Winner().Get_Clustering()->Get_ClusteringParameter(), nullptr),
            Winner());
}

TEST_F(MethodGA, EndsAtTheLimitOrWhenThePopulationsAreUniform) {
  // Gives the number of the last generation in the report. The 13 skips the length of "Generation
  // = ", and stoi stops at the blank before "of".
  const auto generationsRun = [&] {
    std::ostringstream report;
    EXPECT_EQ(Train(GaussianClouds(2, 3, 40, 20.0), 1, &report), CQTXError::QTX_OK);
    const std::string text = report.str();
    return std::stoi(text.substr(text.rfind("Generation = ") + 13));
  };
  CClusteringParameterKNN neighbours = OneNeighbour();
  neighbours.Set_FitnessType(CClusteringParameterKNN::CORRECT_CLASSIFIED);
  parameter.Set_ClusteringParameter(neighbours);
  parameter.Set_NumberOfGenerations(100);
  parameter.Set_NumberOfModels(1);
  parameter.Set_FixedIndices({0});
  // The classes are far apart, so the best fitness stands at the limit of 0 from the start, and
  // the search gives up after 20 of the 100 generations.
  EXPECT_EQ(generationsRun(), 20);
  // Now the fitness lies below the limit and not just at it, which ends the search in the first
  // generation.
  parameter.Set_FitnessLimit(0.1);
  EXPECT_EQ(generationsRun(), 1);
  parameter.Set_FitnessLimit(0.0);
  // Without mutation no new feature comes in, so the two models can become alike and end the
  // search before the 20 generations at the limit are over.
  parameter.Set_NumberOfModels(2);
  parameter.Set_MutationRate(0.0);
  EXPECT_THAT(generationsRun(), testing::AllOf(testing::Ge(9), testing::Lt(20)));
}

TEST_F(MethodGA, AStopBetweenGenerationsStillStoresTheModel) {
  parameter.Set_ClusteringParameter(OneNeighbour());
  parameter.Set_NumberOfModels(2);
  // Collects both outcomes. An early stop leaves no trained part, a later one stores the best
  // individual, and the runs must show each at least once while all of them report the abort.
  std::set<bool> wasStored;
  for (int consents = 0; consents < 15; ++consents) {
    TrainingHost host(consents);
    EXPECT_EQ(Train(GaussianClouds(2, 3, 4, 9.0), 1, nullptr, &host), CQTXError::QTX_USER_ABORT);
    wasStored.insert(model.Get_MethodModel() != nullptr);
  }
  EXPECT_EQ(wasStored.size(), 2u);
}

TEST_F(MethodGA, RefusesSettingsThatDoNotFitTheData) {
  const Data data = GaussianClouds(2, 3, 4, 9.0);
  const Parameter sound = parameter;
  // Goes back to the sound settings before each change, so a refusal is due to the one value that
  // was set.
  const auto codeWith = [&](auto setter, auto value) {
    parameter = sound;
    (parameter.*setter)(value);
    return Train(data);
  };
  // Without any class there is no first vector, which counts as a missing object. In the next line
  // the second class has a vector of one value beside vectors of four.
  EXPECT_EQ(Train({}), 3620);
  EXPECT_EQ(Train({data[0], {{1.0}}}), 3600);
  EXPECT_EQ(codeWith(&Parameter::Set_MinimalModelSize, 0), 3621);
  // The fixture keeps the default clustering, centroids of automatic size, and these cannot be set
  // up without weights.
  EXPECT_EQ(codeWith(&Parameter::Set_MutationWeightMethod, Parameter::WEIGHT_NONE), 3622);
  // The data have four features, so a size of 5 is too large, and so is the index 4 in the next
  // line, as the columns run from 0 to 3.
  EXPECT_EQ(codeWith(&Parameter::Set_MaximalModelSize, 5), 3623);
  EXPECT_EQ(codeWith(&Parameter::Set_FixedIndices, std::vector{4u}), 3624);
  EXPECT_EQ(codeWith(&Parameter::Set_FixedIndices, std::vector{0u, 1u, 2u}), 3625);
  // Two fixed indices fill a model of size 2, so training succeeds with nothing left to search.
  // The indices come back in ascending order.
  EXPECT_EQ(codeWith(&Parameter::Set_FixedIndices, std::vector{3u, 0u}), CQTXError::QTX_OK);
  EXPECT_THAT(Winner().Get_ModelIndices(), ElementsAre(0, 3));
}

TEST_F(MethodGA, StoredModelsClassifyOrRefuse) {
  const Data data = GaussianClouds(3, 4, 4, 12.0);
  parameter.SetUseOutlierMode(true);
  ASSERT_EQ(Train(data), CQTXError::QTX_OK);
  std::string xml = Document();
  // Cuts everything from the first element whose name starts with NUMBER_OF to the end of the
  // model, to show that a stored model classifies without it.
  xml.erase(xml.find("<NUMBER_OF"), xml.find("</CLASSIFICATION_MODEL") - xml.find("<NUMBER_OF"));
  CClassificationModel::Rows vectors = {data[2][0], data[0][0], data[0][0]};
  // Moves the third vector far away from its class, so that the outlier mode leaves it
  // unclassified. The other two go to classes 2 and 0, which gives the counts 1, 0, 1.
  vectors[2][3] = 100.0;
  CQTXError::ERRORCODES error;
  EXPECT_EQ(CClassificationModel(xml, error)
                .Classify(vectors, results, counts, unclassified, nullptr, nullptr),
            CQTXError::QTX_OK);
  EXPECT_THAT(counts, ElementsAre(1, 0, 1));
  EXPECT_EQ(unclassified, 1u);

  // The default seed makes the same 200 damaged documents in every run.
  std::mt19937 random;
  for (int trial = 0; trial < 200; ++trial) {
    const CClassificationModel damaged(Garbled(xml, random), error);
    const int code = damaged.Classify(vectors, results, counts, unclassified, nullptr, nullptr);
    // A damaged model may still classify, but if it refuses with 3604, reading it must already
    // have reported 3605.
    EXPECT_TRUE(code == 1 || (code == 3604 && error == 3605));
  }

  // Takes the clustering out of the document. Reading reports it, and the refused Classify still
  // replaces the counts: all three vectors are unclassified.
  xml.erase(xml.find("<CLUSTERING_"), xml.find("</MODEL>") - xml.find("<CLUSTERING_"));
  const CClassificationModel hollow(xml, error);
  EXPECT_EQ(error, 3605);
  EXPECT_EQ(hollow.Classify(vectors, results, counts, unclassified, nullptr, nullptr), 3604);
  EXPECT_EQ(unclassified, 3u);
}

TEST(GAWeights, MeasureTheSeparationOfTheClassMeans) {
  // Means 1 and 3 with variances 1 and 3; constant; constant within the classes; half as good.
  CClassificationDataContainer::Data rows = {{{0, 0.1, 5, 0}, {1, 0.1, 5, 1}, {2, 0.1, 5, 2}},
                                             {{2, 0.1, 6, 1}, {2, 0.1, 6, 1}, {5, 0.1, 6, 4}}};
  std::vector<double> weights, sums;
  // The rows are scaled in place, first by 1 and then by a power of two, which doubles take
  // without rounding. The weights must not depend on the unit.
  for (const double unit : {1.0, 0x1p-40}) {
    for (std::vector<double>& row : rows | std::views::join) {
      for (double& value : row) value *= unit;
    }
    Method::CalculateMutationWeights(CClassificationDataContainer(rows), Parameter::WEIGHT_CENTROID,
                                     weights, sums);
    EXPECT_THAT(weights, ElementsAre(1.0, 0.0, 1.0, 0.5));
    EXPECT_THAT(sums, ElementsAre(1.0, 1.0, 2.0, 2.5));
  }
  const CClassificationDataContainer data(rows);
  // A method outside the enumeration must clear both vectors, which are still filled from the
  // loop.
  Method::CalculateMutationWeights(data, Parameter::WEIGHT_METHOD{2}, weights, sums);
  EXPECT_TRUE(weights.empty() && sums.empty());
  // A class with a single value has no variance, so the weight is not defined and becomes 0.
  EXPECT_EQ(Method::CalculateColumnWeight({{1.0, 2.0}, {7.0}}, Parameter::WEIGHT_CENTROID), 0.0);
  EXPECT_EQ(Method::CalculateColumnWeight({{1.0, 2.0}, {}}, Parameter::WEIGHT_CENTROID), 1.0);

  std::vector<unsigned int> columns;
  // The second heaviest weight is 7, which columns 0, 2 and 3 reach. Only the first two of them
  // are taken.
  Method::SelectBestColumns({7, 5, 7, 7}, 2, columns);
  EXPECT_THAT(columns, ElementsAre(0, 2));
}

TEST(GAModel, DrawsEndWhenTheFreeColumnsWeighLittleOrNothing) {
  const auto data = Share(GaussianClouds(2, 2, 4, 9.0));
  CRandom random;
  // Once column 3 is taken, the free columns hold almost none of the total weight. Drawing until a
  // free one turns up would hardly end.
  Individual model(2, 2, {}, data, OneNeighbour(), {0.0, 1e-12, 1e-12, 1.0}, random);
  EXPECT_THAT(model.Get_ModelIndices(), ElementsAre(3, 1));
  // The model holds 3 and 1, so the replacement must be 0 or 2, although both weigh nothing.
  model.Mutate(data, OneNeighbour(), {0.0, 0.0, 0.0, 1.0}, random);
  EXPECT_THAT(model.Get_ModelIndices(), testing::Contains(testing::AnyOf(0, 2)));
  // A size of 9 is cut to the four features that exist.
  EXPECT_EQ(Individual(9, 9, {2}, data, OneNeighbour(), {}, random).Get_NumberOfIndices(), 4u);
}

TEST(GAModel, BreedingKeepsFixedAndSharedIndicesAndTheSizes) {
  const auto data = Share(GaussianClouds(2, 2, 7, 9.0));
  CRandom random;
  for (int trial = 0; trial < 30; ++trial) {
    Individual a(4, 4, {5}, data, OneNeighbour(), {}, random);
    Individual b(3, 3, {5}, data, OneNeighbour(), {}, random);
    // Gathers the indices of both parents with repeats, after checking that the first still has
    // four different ones. Equal pools before and after a crossover mean that indices only changed
    // sides.
    const auto pool = [&] {
      std::multiset both(a.Get_ModelIndices().begin(), a.Get_ModelIndices().end());
      EXPECT_EQ(std::set(both.begin(), both.end()).size(), 4u);
      both.insert(b.Get_ModelIndices().begin(), b.Get_ModelIndices().end());
      return both;
    };
    const auto before = pool();
    a.CrossOver(data, b, OneNeighbour(), random);
    EXPECT_EQ(pool(), before);
    const Individual parent = b;
    b.Mutate(data, OneNeighbour(), {}, random);
    EXPECT_FALSE(b.Has_SameIndices(parent));
    EXPECT_EQ(b.Get_ModelIndices().front(), 5u);
    // A mutation must also renew the fitness, so the child equals an individual clustered afresh
    // from its indices.
    EXPECT_EQ(b, Individual(b.Get_ModelIndices(), data, OneNeighbour(), nullptr));
  }

  // An individual made from indices alone has no clustering. Mutating and reclustering must leave
  // it as it is.
  Individual bare({1, 2});
  bare.Mutate(data, OneNeighbour(), {}, random);
  bare.Reclustering(OneNeighbour(), data, nullptr);
  EXPECT_THAT(bare.Get_ModelIndices(), ElementsAre(1, 2));
  EXPECT_EQ(bare.Get_Clustering(), nullptr);
}

TEST(GAModel, FewerIndicesBreakATieAndNaNIsTheWorst) {
  const auto rated = [](const Individual::Indices& indices, double fitness) {
    CQTXError::ERRORCODES error;
    return Individual(indices, CClusteringKNN(fitness, OneNeighbour(), 0, {}, error));
  };
  // A smaller fitness is better. The order looks at the number of indices when the fitness ties,
  // while equality does not, so both of these hold for the same pair.
  EXPECT_TRUE(rated({1}, 0.5) < rated({1, 2}, 0.5));
  EXPECT_TRUE(rated({1}, 0.5) == rated({1, 2}, 0.5));
  EXPECT_TRUE(rated({1}, NAN) > rated({1, 2}, 0.5));
}

TEST(GAPopulations, MigrationNeitherLosesNorDoublesAModel) {
  const auto data = Share(GaussianClouds(2, 2, 6, 9.0));
  CRandom random;
  CClassificationGAPopulationCollection islands(data, 5, 2.5, 8, 1, 2, {}, OneNeighbour(), {},
                                                random);
  // Five populations are rounded down to a grid of 2 by 2. Populations 1 and 2 lie on its
  // diagonal, one step apart in each direction, hence the distance of 2.
  ASSERT_EQ(islands.size(), 4u);
  EXPECT_EQ(islands.Get_Distance(1, 2), 2.0);
  EXPECT_NEAR(islands.Get_MigrationProbability(0, 1, 1), 0.864, 1e-3);

  // Lists each model by its home and number, the visitors on their way home included. Each island
  // is copied, because taking the returning models would empty the real one. A multiset keeps
  // doubles visible.
  const auto census = [&] {
    std::multiset<std::pair<unsigned int, unsigned int>> all;
    for (CClassificationGAPopulation island : islands) {
      std::vector<Individual> models = island.TakeReturningModels();
      for (unsigned int i = 0; i < island.Get_NumberOfModels(); ++i) {
        models.push_back(island.Get_Model(i));
      }
      for (const Individual& m : models) all.emplace(m.Get_HomePopulationID(), m.Get_ModelID());
    }
    return all;
  };
  for (int generation = 0; generation < 40; ++generation) {
    const auto before = census();
    // Four islands with 8 models each.
    ASSERT_EQ(before.size(), 32u);
    ASSERT_EQ(islands.Migrate(nullptr, nullptr), CQTXError::QTX_OK);
    ASSERT_EQ(census(), before);
    // Breeding lies between two counts, so only Migrate is held to an unchanged census. It also
    // lets the visitors age until they return.
    for (auto& island : islands) {
      ASSERT_EQ(island.Iterate(data, 0.2, 0.5, OneNeighbour(), {}, nullptr, nullptr), 1);
    }
  }
}

TEST(GAPopulations, VisitorsLeaveAfterFiveGenerationsButNeverTheLastModel) {
  const auto data = Share(GaussianClouds(2, 2, 6, 9.0));
  CRandom random;
  CClassificationGAPopulation island;
  // A population that has not been initialized refuses to iterate.
  EXPECT_EQ(island.Iterate(data, 0.0, 0.0, OneNeighbour(), {}, nullptr, nullptr), 3608);
  island.Initialize(data, 1, 1, 1, {5}, OneNeighbour(), {}, random, 1);
  CQTXError::ERRORCODES error;
  // The only model may not leave, so the island cannot become empty.
  island.RemoveModel2Migrate(0, error);
  EXPECT_EQ(error, 3643);
  for (int i = 0; i < 20; ++i) island.AddVisitor(Individual({0}, data, OneNeighbour(), nullptr));
  island.RemoveModel2Migrate(0, error);
  EXPECT_EQ(error, 3608);
  EXPECT_EQ(island.Get_NumberOfDominantCombinations(), 1u);
  // The visitors arrived together, so none may return in the first four generations, and the first
  // ones do in the fifth.
  for (int generation = 1; generation <= 5; ++generation) {
    island.Iterate(data, 0.0, 0.0, OneNeighbour(), {}, nullptr, nullptr);
    EXPECT_EQ(island.TakeReturningModels().empty(), generation < 5);
  }
  // Twenty visitors stood against one resident, so almost the whole island may be due to leave,
  // yet a model must stay.
  EXPECT_GE(island.Get_NumberOfModels(), 1u);
}

}  // namespace
}  // namespace ZELM::QTX
