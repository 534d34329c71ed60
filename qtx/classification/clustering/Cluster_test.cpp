/*
 * Checks a single cluster from its first member to its stored form. The first test takes one
 * object through both ways of gaining members, so its steps depend on the state that earlier ones
 * leave. The second builds clusters from bare class sizes and compares fitness and decision. The
 * third reads clusters from text through Read.
 */
#include "qtx/classification/clustering/Cluster.h"

#include <gmock/gmock.h>

#include <boost/make_shared.hpp>
#include <sstream>

#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;

CCluster Read(const char* text, CQTXError::ERRORCODES& error) {
  CMarkupSTL document(text);
  document.FindElem();
  // Braced arguments are evaluated from left to right before the constructor runs, so the error is
  // reset first. The constructor writes it only for a gap, and an old value would otherwise
  // survive.
  return {document, error = CQTXError::QTX_OK};
}

TEST(Cluster, FollowsItsMembers) {
  CCluster cluster({0.0, 0.0}, 1, 7, 3, 2);
  cluster.AddVector({2.0, 4.0}, 1, 2, 4);
  cluster.AddVector({2.0}, 1, 2, 5);
  // The mean of (0, 0) and (2, 4). The vector with one coordinate left no trace, not even its
  // spectrum index 5.
  EXPECT_THAT(cluster.Get_Centroid(), ElementsAre(1.0, 2.0));
  EXPECT_THAT(cluster.Get_IndexOfSpectraPerClass(1), ElementsAre(3, 4));
  std::ostringstream text;
  cluster.PrintContent(text, {{7, "liver"}});
  EXPECT_EQ(text.str(), "* Class0 (0): \n         \n* Class1 (2): 2 7 \n         liver, \n");

  // AddVector moved the centroid without keeping a vector for each member, so there is nothing to
  // rebuild the mean from.
  EXPECT_EQ(cluster.RecalculateCentroid(), CQTXError::CCLASSIFICATION_INTERNAL);
  cluster.ClearMembers();
  cluster.AddMember({1.0, 1.0}, 0, 0, 0);
  cluster.AddMember({3.0, 5.0}, 1, 0, 0);
  EXPECT_EQ(cluster.RecalculateCentroid(), CQTXError::QTX_OK);
  EXPECT_THAT(cluster.Get_Centroid(), ElementsAre(2.0, 3.0));
  // The cluster was made for two classes, so 1 is the last valid index.
  EXPECT_EQ(cluster.AddMember({0.0, 0.0}, 2, 0, 0), CQTXError::CCLASSIFICATION_INTERNAL);
}

TEST(Cluster, RatesAndDecidesByItsClassSizes) {
  struct Case {
    CCluster::Indices sizes;
    double fitness;
    int decided;
  };
  // With {1, 1, 4} two classes share the smallest size, which gives 1/3 and not 1/6. A single size
  // is ignored, so {4} acts like an empty cluster. A decision of -1 means unclassified.
  for (const Case& c : std::vector<Case>{{{3, 1}, 0.25, 0},
                                         {{2, 2}, 0.5, -1},
                                         {{0, 5}, 0.0, 1},
                                         {{1, 1, 4}, 1.0 / 3.0, 2},
                                         {{1, 3, 2}, 1.0 / 6.0, 1},
                                         {{4}, 0.0, -1}}) {
    CQTXError::ERRORCODES error;
    CCluster cluster({0.0}, 9.0, c.sizes, {}, {}, error, 0);
    cluster.CalculateFitness();
    EXPECT_DOUBLE_EQ(cluster.Get_Fitness(), c.fitness);
    auto result = boost::make_shared<CClassificationResult>(0, true);
    cluster.Get_ClassOfCluster(result);
    EXPECT_EQ(result->Get_IsClassified() ? static_cast<int>(result->Get_Class()) : -1, c.decided);
  }
}

TEST(Cluster, ReadsTheLayoutOfTwoClassesAndSurvivesGaps) {
  CQTXError::ERRORCODES error;
  const CCluster old = Read(
      "<CLUSTER><FITNESS>0.25</FITNESS><CLASS_1>1</CLASS_1><CLASS_2>3</CLASS_2>"
      "<CENTROID><COORD>2</COORD></CENTROID><SUB_CLASSES_1/><SUB_CLASSES_2/>"
      "<INDICES_CLASS_1><ITEM>8</ITEM></INDICES_CLASS_1><INDICES_CLASS_2/></CLUSTER>",
      error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  // A fitness of 0.25 times 1 + 3 members.
  EXPECT_EQ(old.Get_AbsoluteFitness(), 1.0);
  EXPECT_THAT(old.Get_IndexOfSpectraPerClass(0), ElementsAre(8));

  const CCluster damaged = Read("<CLUSTER><FITNESS/><CLASS>2</CLASS></CLUSTER>", error);
  EXPECT_EQ(error, CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING);
  EXPECT_EQ(damaged.Get_MembersPerClass(1), 0u);
  EXPECT_TRUE(damaged.Get_SubClassesPerClass(0).empty());
}

}  // namespace
}  // namespace ZELM::QTX
