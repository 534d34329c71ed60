/*
 * Checks CRanking against small orders worked out by hand, against a direct count and against
 * arguments it has to refuse. The tests share no variables, but within a test the calls often
 * build on each other: indices goes on from the order that the call before left, so moving a call
 * can change what the next one gives.
 */
#include "qtx/numerics/statistics/Ranking.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <limits>
#include <random>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using testing::Pair;

using Ranking = CRanking<unsigned int, double>;
using Indices = std::vector<unsigned int>;

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(Ranking, EqualValuesKeepTheirOrderOrShareTheMeanRank) {
  Indices ranks;
  ASSERT_EQ(Ranking::RankByValue(ranks, {3.0, 1.0, 3.0, 2.0}), CQTXError::QTX_OK);
  EXPECT_THAT(ranks, ElementsAre(3, 1, 4, 2));

  std::vector<double> midRanks;
  double sumT = 0.0, sumT3 = 0.0;
  // The two threes hold places 3 and 4 and share 3.5. The groups have the sizes 1, 1 and 2, so
  // sumT is 4 and sumT3 is 1 + 1 + 8 = 10.
  Ranking::RankByValueWithTies(midRanks, sumT, sumT3, {3.0, 1.0, 3.0, 2.0});
  EXPECT_THAT(midRanks, ElementsAre(3.5, 1.0, 3.5, 2.0));
  EXPECT_EQ(sumT, 4.0);
  EXPECT_EQ(sumT3, 10.0);

  // The sums still hold 4 and 10 from the call before, so the zeros show that empty input writes
  // them too.
  Ranking::RankByValueWithTies(midRanks, sumT, sumT3, {});
  EXPECT_TRUE(midRanks.empty());
  EXPECT_EQ(sumT, 0.0);
  EXPECT_EQ(sumT3, 0.0);
}

TEST(Ranking, IntegerMidRanksAreTruncatedAndTheirSumsSaturate) {
  std::vector<int> ranks;
  int sumT = 0, sumT3 = 0;
  // The mean of the ranks 1 and 2 is 1.5, cut to 1 in an int; one group of two gives 2^3 = 8.
  CRanking<unsigned int, int>::RankByValueWithTies(ranks, sumT, sumT3, {5, 5});
  EXPECT_THAT(ranks, ElementsAre(1, 1));
  EXPECT_EQ(sumT, 2);
  EXPECT_EQ(sumT3, 8);
  CRanking<unsigned int, int>::RankByValueWithTies(ranks, sumT, sumT3, std::vector<int>(2000, 7));
  EXPECT_EQ(sumT3, std::numeric_limits<int>::max());
}

// With the definition: a value's mid-rank is the mean of its places among all values.
TEST(Ranking, MidRanksAgreeWithCounting) {
  std::mt19937 random(1);
  std::vector<double> values(500);
  for (double& value : values) value = static_cast<double>(random() % 60) - 30.0;

  std::vector<double> ranks;
  double sumT = 0.0, sumT3 = 0.0;
  Ranking::RankByValueWithTies(ranks, sumT, sumT3, values);
  double sumOfCubes = 0.0;  // each of t equal values adds t^2
  for (std::size_t i = 0; i < values.size(); ++i) {
    const auto below = std::ranges::count_if(values, [&](double v) { return v < values[i]; });
    const auto equal = std::ranges::count(values, values[i]);
    // Equal values take the places below + 1 to below + equal, whose mean is this. It is a
    // multiple of one half and so exact in a double.
    EXPECT_EQ(ranks[i], below + (equal + 1) / 2.0);
    sumOfCubes += static_cast<double>(equal * equal);
  }
  EXPECT_EQ(sumT, 500.0);
  EXPECT_EQ(sumT3, sumOfCubes);
}

TEST(Ranking, SortsAStretchByTheValuesAtItsPlaces) {
  Indices indices{0, 1, 2};
  Ranking::SortIndexByValue(indices, {2.0, 5.0, 5.0}, 3, 0, false);
  EXPECT_THAT(indices, ElementsAre(1, 2, 0));

  indices = {10, 11, 12, 13};
  const std::vector<double> falling{4.0, 3.0, 2.0, 1.0};
  // Places 1 and 2 hold the values 3 and 2, so 11 and 12 change places; the ends stay put.
  EXPECT_EQ(Ranking::SortIndexByValue(indices, falling, 2, 1, true), CQTXError::QTX_OK);
  EXPECT_THAT(indices, ElementsAre(10, 12, 11, 13));
  // A stretch is cut at the end, also where start + count leaves 32 bits.
  EXPECT_EQ(Ranking::SortIndexByValue(indices, falling, 0xffffffffu, 2, true), CQTXError::QTX_OK);
  EXPECT_THAT(indices, ElementsAre(10, 12, 13, 11));
  EXPECT_EQ(Ranking::SortIndexByValue(indices, falling, 4, 4, true), CQTXError::QTX_OK);
  EXPECT_EQ(Ranking::SortIndexByValue(indices, falling, 4, 5, true), CQTXError::QTX_OK);
  EXPECT_THAT(indices, ElementsAre(10, 12, 13, 11));
}

TEST(Ranking, SortsIndicesByTheValuesTheyPointTo) {
  const std::vector<double> values{4.0, 1.0, 3.0, 1.0};
  Indices indices{3, 0, 1, 2};
  // 1 and 3 point to equal values and stand in reverse order at first, so a sort that merely kept
  // their order would give 3, 1.
  Ranking::SortIndexByIndexedValue(indices, values, 4, 0, true);
  EXPECT_THAT(indices, ElementsAre(1, 3, 2, 0));
  Ranking::SortIndexByIndexedValue(indices, values, 4, 0, false);
  EXPECT_THAT(indices, ElementsAre(0, 2, 1, 3));
  Ranking::SortIndexByIndexedValue(indices, values.data(), 2, 1);
  EXPECT_THAT(indices, ElementsAre(0, 1, 2, 3));
  Ranking::SortIndexByIndexedValue(indices.data(), values.data(), 4, true);
  EXPECT_THAT(indices, ElementsAre(1, 3, 2, 0));
  // A null pointer succeeds in this overload; the one with a vector and a start refuses it.
  EXPECT_EQ(Ranking::SortIndexByIndexedValue(indices.data(), nullptr, 4, true), CQTXError::QTX_OK);
  EXPECT_THAT(indices, ElementsAre(1, 3, 2, 0));
}

TEST(Ranking, GivesTheFirstPairsInSortedOrder) {
  std::vector<std::pair<double, unsigned int>> pairs;
  Ranking::SortIndexByValueWithPairs({0, 1, 2}, {2.0, 5.0, 5.0}, pairs, 3, 0, false);
  EXPECT_THAT(pairs, ElementsAre(Pair(5.0, 2), Pair(5.0, 1), Pair(2.0, 0)));
  Ranking::SortIndexByValueWithPairs({0, 1, 2, 3}, {4.0, 1.0, 3.0, 2.0}, pairs, 2, 0, true);
  EXPECT_THAT(pairs, ElementsAre(Pair(1.0, 1), Pair(2.0, 3)));
  // Here start skips nothing at the front: it limits the result to 4 - 1 = 3 pairs, the smallest
  // ones.
  Ranking::SortIndexByValueWithPairs({0, 1, 2, 3}, {4.0, 1.0, 3.0, 2.0}, pairs, 9, 1, true);
  EXPECT_THAT(pairs, ElementsAre(Pair(1.0, 1), Pair(2.0, 3), Pair(3.0, 2)));
}

TEST(Ranking, PutsNaNLastInBothDirections) {
  const std::vector<double> values{kNaN, 1.0, kInfinity, kNaN, -kInfinity, 0.0};
  Indices indices{0, 1, 2, 3, 4, 5};
  Ranking::SortIndexByIndexedValue(indices, values, 6, 0, true);
  EXPECT_THAT(indices, ElementsAre(4, 5, 1, 2, 0, 3));
  Ranking::SortIndexByIndexedValue(indices, values, 6, 0, false);
  EXPECT_THAT(indices, ElementsAre(2, 1, 5, 4, 0, 3));

  std::vector<double> ranks;
  double sumT = 0.0, sumT3 = 0.0;
  // NaNs tie for sorting but not for ranks: the two get 5 and 6 instead of sharing 5.5.
  Ranking::RankByValueWithTies(ranks, sumT, sumT3, values);
  EXPECT_THAT(ranks, ElementsAre(5.0, 3.0, 4.0, 6.0, 1.0, 2.0));
}

TEST(Ranking, SortsTheLimitsOfEveryIntegerType) {
  using Ints = std::numeric_limits<int>;
  std::vector<int> signedIndices{0, 1, 2};
  // The braces make a vector, which selects the overload that checks the indices. Comparing by
  // difference would overflow between the two limits.
  CRanking<int, int>::SortIndexByIndexedValue(signedIndices, {Ints::min(), 0, Ints::max()}, 3, 0,
                                              false);
  EXPECT_THAT(signedIndices, ElementsAre(2, 1, 0));
  Indices indices{0, 1, 2};
  // The two large values differ by one and would be equal as floats; read as int they would be
  // negative.
  CRanking<unsigned int, unsigned int>::SortIndexByValue(indices, {0u, 0xffffffffu, 0xfffffffeu}, 3,
                                                         0, false);
  EXPECT_THAT(indices, ElementsAre(1, 2, 0));
}

TEST(Ranking, RefusesArgumentsThatDoNotFitAndChangesNothing) {
  const std::vector<double> values{2.0, 1.0, 0.0};
  Indices indices{0, 1, 2};
  std::vector<std::pair<double, unsigned int>> pairs{{7.0, 7}};
  EXPECT_EQ(Ranking::SortIndexByValue(indices, {1.0, 0.0}, 3, 0, true), CQTXError::RANKING_ARRAY);
  EXPECT_EQ(Ranking::SortIndexByValueWithPairs(indices, {1.0}, pairs, 1, 0, true),
            CQTXError::RANKING_ARRAY);
  EXPECT_EQ(Ranking::SortIndexByIndexedValue(indices, values, 3, 1, true),
            CQTXError::RANKING_ARRAY);
  // 0xffffffff + 2 wraps to 1 in 32 bits, so a check that added them would let this pass.
  EXPECT_EQ(Ranking::SortIndexByIndexedValue(indices, values, 0xffffffffu, 2, true),
            CQTXError::RANKING_ARRAY);
  EXPECT_EQ(Ranking::SortIndexByIndexedValue(indices, values.data(), 0xffffffffu, 2),
            CQTXError::RANKING_ARRAY);
  EXPECT_EQ(Ranking::SortIndexByIndexedValue(indices, nullptr, 3, 0), CQTXError::RANKING_ARRAY);
  // Two values cannot serve index 2; the whole stretch is checked before a single index moves.
  EXPECT_EQ(Ranking::SortIndexByIndexedValue(indices, {2.0, 1.0}, 3, 0, true),
            CQTXError::RANKING_ARRAY);
  EXPECT_THAT(indices, ElementsAre(0, 1, 2));
  EXPECT_THAT(pairs, ElementsAre(Pair(7.0, 7)));

  std::vector<int> negative{-1, 0};
  EXPECT_EQ((CRanking<int, int>::SortIndexByIndexedValue(negative, {1, 2}, 2, 0, true)),
            CQTXError::RANKING_ARRAY);
}

}  // namespace
}  // namespace ZELM::QTX
