/*
 * Checks the container and its distance matrix on tables small enough to work out by hand. The
 * first test covers counts and lists, the second the values of the matrix, and the last what
 * becomes of a matrix when its container is swapped, copied or given new data.
 */
#include "qtx/classification/ClassificationDataContainer.h"

#include <gmock/gmock.h>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using Table = CClassificationDistanceMatrix::Table;
using Data = CClassificationDataContainer::Data;

// The flat indices 0 to 2 are (1, 2), (4, 6) and (1, 0), so the squared distance of 0 and 1 is 9 +
// 16 = 25.
const Data kThreePoints = {{{1, 2}}, {{4, 6}, {1, 0}}};

TEST(ClassificationDataContainer, CountsTheVectorsThroughAllClasses) {
  CClassificationDataContainer data({Table(2), Table(), Table(5)});
  data.resize(4);
  // The empty class shares its start with the next one, and the class added by resize() is not
  // counted.
  EXPECT_THAT(data.GetElementCounterPerClass(), ElementsAre(2, 0, 5));
  EXPECT_THAT(data.GetClassStartsPerClass(), ElementsAre(0, 2, 2));

  data.SetSubClasses({{7, 8}});
  std::vector<unsigned int> list;
  CQTXError::ERRORCODES error;
  data.GetSubClassesPerClass(0, list, error);
  EXPECT_THAT(list, ElementsAre(7, 8));
  data.GetIndexOfSpectraPerClass(0, list, error);
  EXPECT_EQ(error, CQTXError::CCLASSIFICATION_SPECTRA_DATA);
  EXPECT_TRUE(list.empty());
}

TEST(ClassificationDistanceMatrix, HoldsTheSquaresOfAllPairs) {
  const CClassificationDataContainer data(kThreePoints);
  const CClassificationDistanceMatrix matrix(data);
  EXPECT_EQ(matrix.GetDistanceMatrixSummed(), (Table{{0, 25, 4}, {25, 0, 45}, {4, 45, 0}}));
  CQTXError::ERRORCODES error;
  EXPECT_EQ(matrix.GetDistanceMatrix(3, error), (Table{{0, 0}, {9, 16}, {0, 4}}));
  EXPECT_EQ(error, CQTXError::INTERNAL_OUT_OF_BOUND_EXCEPTION);
  EXPECT_THAT(matrix.GetDistanceMatrices()[2][1], ElementsAre(9, 36));

  Table cells = {{-1, -1}, {-1, -1, -1, -1}};
  matrix.CreateReducedDistanceMatrix({1}, {}, cells);
  EXPECT_EQ(cells, (Table{{0, 16}, {16, 0, 36, -1}}));
  // Two spectra fill at most two columns, so the 36 is left over from the call before.
  matrix.CreateReducedDistanceMatrix({0, 1}, {2, 1}, cells);
  EXPECT_EQ(cells, (Table{{0, 45}, {45, 0, 36, -1}}));
  matrix.CreateReducedDistanceMatrix({2}, {}, cells);
  EXPECT_TRUE(std::isnan(cells[0][1]));
}

TEST(ClassificationDistanceMatrix, GoesAlongWithItsContainer) {
  CClassificationDataContainer a(kThreePoints), b;
  ASSERT_TRUE(a.CreateDistanceMatrix());
  std::swap(a, b);
  EXPECT_EQ(a.GetDistanceMatrix(), nullptr);
  a = b;
  b.SetData({{{0}}, {{3}}});
  for (const auto* data : {&a, &b}) EXPECT_EQ(&data->GetDistanceMatrix()->GetDataContainer(), data);
  EXPECT_EQ(a.GetDistanceMatrix()->GetDistanceMatrixSummed()[0][1], 25);
  EXPECT_EQ(b.GetDistanceMatrix()->GetDistanceMatrixSummed()[0][1], 9);

  // In turn: a single class, an empty first class, vectors without features, and vectors of
  // unequal length.
  for (const Data& unfit : {Data{Table(2, {1.0})}, Data{Table(), Table(1, {1.0})},
                            Data{Table(1), Table(1)}, Data{{{1, 2}}, {{1}}}}) {
    a.SetData(unfit);
    EXPECT_EQ(a.GetDistanceMatrix(), nullptr);
    EXPECT_FALSE(a.CreateDistanceMatrix());
  }
}

}  // namespace
}  // namespace ZELM::QTX
