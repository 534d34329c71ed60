/*
 * Checks the binomial table, the sort order and the merging of lines against small cases that can
 * be worked out by hand.
 */
#include "qtx/isotopes/internal/MergeLines.h"

#include <gmock/gmock.h>

#include "qtx/isotopes/internal/PascalTriangle.h"

namespace ZELM::QTX {
namespace {

using testing::DoubleEq;
using testing::ElementsAre;

TEST(PascalTriangle, GivesBinomialAndMultinomialCoefficients) {
  const auto triangle = CPascalTriangle::GetSharedInstance();
  EXPECT_EQ(triangle->Binomial(49, 6), 13983816.0);
  EXPECT_EQ(triangle->Binomial(3, 5), 0.0);
  // 1100 lies beyond the 1028 rows, so this goes through a logarithm and needs a tolerance; the
  // exact value is 1100 * 1099 / 2.
  EXPECT_NEAR(triangle->Binomial(1100, 2), 604450.0, 1e-3);
  EXPECT_EQ(triangle->Multinomial(4, {2, 1, 1}), 12.0);
  EXPECT_EQ(triangle->Multinomial(4, {2, 1}), 0.0);
  EXPECT_EQ(triangle->Multinomial(0, {}), 1.0);
}

TEST(SortOrder, SortsParallelVectorsAlike) {
  CSortOrder order;
  order.SortByValueDescending({1, 3, 2});
  std::vector<double> values = {10, 30, 20};
  order.SortSameOrder(values);
  EXPECT_THAT(values, ElementsAre(30, 20, 10));
  values.push_back(0);
  EXPECT_THROW(order.SortSameOrder(values), std::out_of_range);
}

TEST(MergeLines, JoinsNeighboursAndDropsWhatIsNoLine) {
  std::vector<double> masses = {100.1, 50.0, 100.0, INFINITY, 70.0};
  std::vector<double> intensities = {0.001, 1.0, 0.003, 1.0, 0.0};
  MergeLines(0.25, masses, intensities);
  // (100.0 * 0.003 + 100.1 * 0.001) / 0.004 = 100.025; the infinite mass and the line of intensity
  // 0 are gone.
  EXPECT_THAT(masses, ElementsAre(50.0, DoubleEq(100.025)));
  EXPECT_THAT(intensities, ElementsAre(1.0, 0.004));
}

TEST(MergeLines, LongListsAreMergedWithinNominalMasses) {
  for (const std::size_t count : {199u, 200u}) {
    std::vector<double> masses = {10.49, 10.51, 1e15, NAN}, intensities(count, 1.0);
    masses.resize(count, 0.0);
    MergeLinesInMassWindows(0.1, masses, intensities);
    // At 199 lines the zeros, the pair near 10.5 and 1e15 remain. One more line turns the windows
    // on, and their edge at 10.5 splits the pair.
    EXPECT_EQ(masses.size(), count == 199 ? 3u : 4u);
  }
}

}  // namespace
}  // namespace ZELM::QTX
