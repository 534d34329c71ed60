/*
 * Checks the parts that a classification model inherits: the outlier statistic, its storage in
 * XML, and the sorting of columns together with their weights. BareModel adds only plain
 * overrides, so the results come from the base class. A statistic is set in one model, written,
 * and read by another, whose answers show what has survived.
 */
#include "qtx/classification/methods/ClassificationModelMethod.h"

#include <gmock/gmock.h>

#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;

// The using-declaration lets the tests call SortColsAndWeights directly.
struct BareModel : CClassificationModelMethod {
  using CClassificationModelMethod::SortColsAndWeights;
  E_KORVANT_METHOD_MODEL GetClassID() const override { return MODEL_GA; }
  const std::vector<unsigned int>& Get_BestColumns() const override { return columns; }
  const std::vector<double>& Get_BestColumnsWeights() const override { return weights; }

  std::vector<unsigned int> columns;
  std::vector<double> weights;
};

TEST(ClassificationModelMethod, OutliersLieAsFarAsTheLargestDistanceAlsoAfterStoring) {
  BareModel trained, stored;
  EXPECT_FALSE(stored.IsOutlier({1e9}));
  trained.SetOutlierStatistic({1, 2}, 3, 5, 1);
  CMarkupSTL document("<M/>");
  document.FindElem();
  trained.GetAsXML(document);
  // The document holds the last argument before the second: 3, 1, 5.
  EXPECT_THAT(document.GetDoc(), testing::ContainsRegex("3.000000[^0-9]*1.000000[^0-9]*5.000000"));
  document.ResetChildPos();
  ASSERT_EQ(stored.SetFromXML(document), CQTXError::QTX_OK);
  // From the centroid (1, 2) the differences are 3 and 4, which gives exactly the largest
  // distance, 5. With 5.99 the distance is about 4.99.
  EXPECT_TRUE(stored.IsOutlier({4, 6}));
  EXPECT_FALSE(stored.IsOutlier({4, 5.99}));
  // A vector of another length counts as an outlier, and so does one with NaN in it.
  EXPECT_TRUE(stored.IsOutlier({1, 2, 0}));
  EXPECT_TRUE(stored.IsOutlier({1, std::nan("")}));
}

TEST(ClassificationModelMethod, ACentroidNeedsItsThreeDistances) {
  const std::string start = "<M><GENERIC_MODEL><CENTROID_VECTOR><DATA>1</DATA></CENTROID_VECTOR>";
  BareModel model;
  CMarkupSTL document((start + "<STATISTICS_VECTOR/></GENERIC_MODEL></M>").c_str());
  EXPECT_EQ(model.SetFromXML(document), CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING);
  // A centroid without the statistics element is no error, but it gives no statistic either.
  document.SetDoc((start + "</GENERIC_MODEL></M>").c_str());
  EXPECT_EQ(model.SetFromXML(document), CQTXError::QTX_OK);
  EXPECT_FALSE(model.GetHasOutlierStatistic());
}

TEST(ClassificationModelMethod, WeightsFollowTheirColumns) {
  std::vector<unsigned int> columns = {7, 2, 5};
  std::vector<double> weights = {0.1, 0.2, 0.5}, none, tooFew = {1.0};
  // With weights, false means descending columns, 7, 5, 2, and each weight moves with its column.
  BareModel::SortColsAndWeights(columns, weights, false);
  EXPECT_THAT(weights, ElementsAre(0.1, 0.5, 0.2));
  // A refused call has to leave the columns in the order they had.
  EXPECT_EQ(BareModel::SortColsAndWeights(columns, tooFew, true), CQTXError::RANKING_ARRAY);
  EXPECT_THAT(columns, ElementsAre(7, 5, 2));
  // Without weights the same flag gives ascending columns.
  BareModel::SortColsAndWeights(columns, none, false);
  EXPECT_THAT(columns, ElementsAre(2, 5, 7));
}

}  // namespace
}  // namespace ZELM::QTX
