/*
 * Checks how the settings treat penalties, equality, copies and printing, and then the search for
 * the cluster size. The search is compared with a slower scan that runs a whole cross-validation
 * at each size. It also has to cope with features in very small and very large units, with a class
 * that is hard to recognise and with a feature that does not exist.
 */
#include "qtx/classification/clustering/ClusteringParameter.h"

#include <gmock/gmock.h>

#include <limits>
#include <sstream>

#include "qtx/classification/ClassificationDataContainer.h"
#include "qtx/classification/CrossvalidationParameter.h"
#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Matrix = CClusteringParameter::Matrix;

TEST(ClusteringParameter, ScalesOrRefusesPenalties) {
  CClusteringParameterKNN parameter;
  for (const Matrix& wrong : {Matrix{}, {{0, 1, 1}, {1, 0, 1}}, {{0, -1}, {1, 0}}}) {
    // Valid penalties are set before each wrong matrix, so the empty matrix afterwards shows that
    // a refusal removes them.
    EXPECT_EQ(parameter.Set_PenaltyMatrix({{0, 2}, {4, 0}}), CQTXError::QTX_OK);
    EXPECT_EQ(parameter.Get_PenaltyMatrix(), (Matrix{{0, 0.5}, {1, 0}}));
    EXPECT_EQ(parameter.Set_PenaltyMatrix(wrong), 3642);
    EXPECT_TRUE(parameter.Get_PenaltyMatrix().empty());
  }
}

TEST(ClusteringParameter, ComparesTheSettingsOfItsKind) {
  CClusteringParameterCentroid a, b;
  b.Set_Weighting(true);
  // The default size is 0 and the tolerance 1e-7, so 5e-8 still counts as equal and 2e-7 below
  // does not. The weighting differs as well, but is not compared.
  b.Set_MaximalClusterSize(5e-8);
  EXPECT_TRUE(a == b);
  b.Set_MaximalClusterSize(2e-7);
  EXPECT_FALSE(a == b);
  EXPECT_FALSE(a == CClusteringParameterKNN());
  EXPECT_TRUE(*std::unique_ptr<CClusteringParameter>(b.Copy()) == b);
}

TEST(ClusteringParameter, Prints) {
  std::ostringstream text;
  CClusteringParameterCentroid centroid;
  centroid.Set_MaximalClusterSize(0.5);
  centroid.PrintParameters(&text);
  CClusteringParameterKNN().PrintParameters(&text);
  EXPECT_EQ(text.str(),
            "\nClustering Method: Centroid\n\tCluster Size: 0.50 \n"
            "\tFitness Type: Large Clean Clusters\n"
            "\nClustering Method: KNN\n\tMajority vote: no\n\tNumber of Neighbors: 0\n"
            "\tFitness Type: Correct classified with distance\n"
            "Use dimension wise distance matrix: 0\n"
            "\nDefault parameters for Clustering \nWith class weighting: false \n");
}

TEST(ClusterSizeSearch, AgreesWithWholeCrossvalidationsAtEverySize) {
  for (const unsigned int perClass : {4, 17}) {
    const CClassificationDataContainer data(GaussianClouds(3, perClass, 4, 4.0));
    CCrossvalidationParameter scheme;
    // The scheme has to be the one that the search picks: 12 vectors are left out one by one, 51
    // just exceed the limit of 50.
    if (3 * perClass > 50) scheme.Set_Leave_N_Out_Crossvalidation(10.0, 10);
    CClusteringParameterCentroid parameter;
    double best = 0.0, first = 0.0, last = 0.0;
    // The sizes are summed up in the same steps as in the search, because the results are compared
    // exactly.
    for (double size = 0.05; size <= 4.0; size += 0.05) {
      parameter.Set_MaximalClusterSize(size);
      std::vector<double> rates;
      ASSERT_EQ(parameter.ReducedCrossvalidation(data, {2, 0, 1}, scheme, rates, nullptr), 1);
      const double product = rates[0] * rates[1] * rates[2];
      if (product > best) first = size;
      if (product >= best) last = size;
      best = std::max(best, product);
    }
    // The search raises rates to at least 0.01 and this loop does not. With a product above 0.5 no
    // rate is that low, so both agree on the best sizes.
    EXPECT_GT(best, 0.5);
    EXPECT_EQ(parameter.CalculateOptimalClusterSize(data, {2, 0, 1}, nullptr,
                                                    std::numeric_limits<double>::max()),
              0.5 * (first + last));
  }
}

TEST(ClusterSizeSearch, FollowsTheUnitOfTheFeaturesAndForgivesAMissedClass) {
  for (const double unit : {1e-6, 1.0, 1e5}) {
    auto data = GaussianClouds(3, 10, 3, 12.0);
    // The two vectors of this class lie about 71 units apart, so when one is left out, the other
    // is no close neighbour.
    data[2] = {{-50.0, 0.0, 0.0}, {0.0, -50.0, 0.0}};
    for (auto& vectors : data) {
      for (auto& vector : vectors) {
        for (double& value : vector) value *= unit;
      }
    }
    const double size = CClusteringParameterCentroid().CalculateOptimalClusterSize(
        CClassificationDataContainer(data), {0, 1, 2}, nullptr,
        CClusteringParameterCentroid::kWholeScan);
    EXPECT_GT(size, 1.5 * unit);
    EXPECT_LT(size, 9.0 * unit);
  }
}

TEST(ClusterSizeSearch, GivesNoneWhenNothingIsRecognised) {
  const CClassificationDataContainer data(GaussianClouds(2, 3, 2, 4.0));
  std::ostringstream text;
  // The vectors have two features, so column 7 does not exist and both rates stay 0.
  EXPECT_EQ(CClusteringParameterCentroid().CalculateOptimalClusterSize(data, {7}, &text, 0.0), 0.0);
  EXPECT_THAT(text.str(),
              testing::EndsWith("*\nNew cluster size= 0  Prod(1,0.000000,0.000000) = 0\n"));
}

}  // namespace
}  // namespace ZELM::QTX
