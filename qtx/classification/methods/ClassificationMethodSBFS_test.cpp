/*
 * Exercises the floating search from training to a stored model that classifies again, along with
 * its refusals and the copying of its parameters. The fixture holds the parameter, model and
 * report that Train works on, so settings made in a test last for its later trainings. Error codes
 * are compared as plain numbers, where 1 stands for success.
 */
#include "qtx/classification/methods/ClassificationMethodSBFS.h"

#include <gmock/gmock.h>

#include <sstream>

#include "qtx/classification/methods/ClassificationMethodParameterGA.h"
#include "qtx/numerics/statistics/Random.h"
#include "qtx/testing/GarbledDocuments.h"
#include "qtx/testing/LabelledVectors.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Parameter = CClassificationMethodParameterSBFS;
using testing::ElementsAre;

class MethodSBFS : public testing::Test {
 protected:
  // The generator only satisfies the signature. The report keeps growing over several calls unless
  // a test empties it.
  CQTXError::ERRORCODES Train(const CClassificationDataContainer::Data& data) {
    CRandom random;
    return CClassificationMethodSBFS().ApplyMethod(parameter, CClassificationDataContainer(data),
                                                   &report, nullptr, nullptr, model, random);
  }
  void UseNeighbours() {
    CClusteringParameterKNN neighbours;
    neighbours.Set_NumberOfNeighbors(3);
    parameter.Set_ClusteringParameter(neighbours);
  }

  // Training writes its p-values to a file in the working directory, which the tests read back
  // from this folder.
  ScratchFolder folder;
  Parameter parameter;
  CClassificationModel model;
  std::ostringstream report;
  CClassificationModel::Results results;
  std::vector<unsigned int> counts;
  // Starts at a value that no test expects, so a count left unset is noticed.
  unsigned int unclassified = 9;
};

TEST_F(MethodSBFS, TrainsAModelThatSurvivesItsDocument) {
  for (const bool hasNeighbours : {false, true}) {
    if (hasNeighbours) UseNeighbours();
    ASSERT_EQ(Train(GaussianClouds(2, 6, 5, 12.0)), CQTXError::QTX_OK);
    // One line for each of the five features.
    EXPECT_EQ(std::ranges::count(folder.Read("pvalues_ttest.dat"), '\n'), 5);
    EXPECT_THAT(report.str(),
                testing::ContainsRegex("Set__ 1 : true = .  false = . ->  .  0   un"));
    EXPECT_LT(model.Get_MethodModel()->Get_BestColumns().front(), 2u);

    std::string xml;
    model.Set_NumberOfClasses(2);
    model.GetAsXML(xml);
    CQTXError::ERRORCODES error;
    const CClassificationModel stored(xml, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    // The classes differ in features 0 and 1: a 12 in the second belongs to class 1, a 12 in the
    // first to class 0. The last vector is too short; it counts as unclassified without failing
    // the call.
    const CClassificationModel::Rows fresh = {{0, 12, 0, 0, 0}, {12, 0, 0, 0, 0}, {0}};
    EXPECT_EQ(stored.Classify(fresh, results, counts, unclassified, nullptr, nullptr), 1);
    EXPECT_EQ(results[0]->Get_Class(), 1u);
    // The second round expects the same counts, although the vector is reused after many other
    // calls: they are not added up.
    EXPECT_THAT(counts, ElementsAre(1, 1));
    EXPECT_EQ(unclassified, 1u);

    // The default seed repeats the same damage in every run, so a failure can be reproduced.
    std::mt19937 random;
    for (int trial = 0; trial < 150; ++trial) {
      // A damaged document may still be readable or be refused, but the resulting object must
      // classify or decline with an error, and be writable again, in either case.
      const CClassificationModel damaged(Garbled(Garbled(xml, random), random), error);
      EXPECT_THAT(error, testing::AnyOf(1, 3605, 3606));
      EXPECT_THAT(damaged.Classify(fresh, results, counts, unclassified, nullptr, nullptr),
                  testing::AnyOf(1, 3604));
      std::string again;
      damaged.GetAsXML(again);
    }
  }
}

TEST_F(MethodSBFS, StartsWithTheTwoMostSignificantFeaturesOrWithoutThem) {
  UseNeighbours();
  const auto data = GaussianClouds(2, 6, 5, 12.0);
  // Of five features, the forward start holds the two that separate the classes and the backward
  // start the other three.
  for (const auto& [direction, start] :
       {std::pair{Parameter::SBFS_FORWARD, " 0 1 \n"}, {Parameter::SBFS_BACKWARD, " 2 3 4 \n"}}) {
    parameter.Set_Direction(direction);
    // Drops the text of the forward run, so that the backward check cannot match it.
    report.str("");
    ASSERT_EQ(Train(data), CQTXError::QTX_OK);
    EXPECT_THAT(report.str(), testing::HasSubstr(std::string(" Peak Indices:") + start));
  }
}

TEST_F(MethodSBFS, RefusesWhatItCannotStartWith) {
  EXPECT_EQ(Train(GaussianClouds(1, 4, 3, 9.0)), 3600);
  EXPECT_EQ(Train(GaussianClouds(2, 4, 1, 9.0)), 3600);
  EXPECT_EQ(Train({{{1.0, 2.0}}, {{1.0}}}), 3600);
  parameter.Set_Direction(Parameter::SBFS_BACKWARD);
  EXPECT_EQ(Train(GaussianClouds(2, 4, 2, 9.0)), 3600);
  // Three features pass the size check for any direction, so the unknown direction is what gets
  // refused.
  parameter.Set_Direction(Parameter::E_KORVANT_METHOD_SBFS{2});
  EXPECT_EQ(Train(GaussianClouds(2, 4, 3, 9.0)), 3642);
  // None of the refused trainings gave the model a part to classify with.
  EXPECT_EQ(model.Classify({{1.0}}, results, counts, unclassified, nullptr, nullptr), 3604);
}

TEST(MethodParameters, AssignmentTakesTheOutlierModeFromOtherMethodsOnly) {
  Parameter source, target;
  source.SetUseOutlierMode(true);
  source.Set_ClusteringParameter(CClusteringParameterKNN());
  // Hands the object its own clustering parameter, which must survive replacing itself.
  source.Set_ClusteringParameter(*source.Get_ClusteringParameter());
  EXPECT_TRUE(source != target);
  // The cast selects the assignment from the base class. The objects compare equal afterwards
  // although their outlier modes differ, so the comparison ignores that mode.
  target = static_cast<const CClassificationMethodParameter&>(source);
  EXPECT_TRUE(source == target);
  EXPECT_FALSE(target.GetUseOutlierMode());
  EXPECT_TRUE(Parameter(source).GetUseOutlierMode());

  CClassificationMethodParameterGA other;
  // From another method only the outlier mode arrives; everything else stays at the defaults of
  // the target.
  other = source;
  EXPECT_TRUE(other.GetUseOutlierMode());
  EXPECT_TRUE(other == CClassificationMethodParameterGA());
}

}  // namespace
}  // namespace ZELM::QTX
