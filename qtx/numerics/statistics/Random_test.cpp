/*
 * Pins CRandom to known sequences and checks its copies, its modulus and its ranges. Draw turns a
 * generator into a vector, so that two generators count as equal when their next numbers agree.
 * The range test makes 20000 rounds from a fixed seed, so its statistical bounds give the same
 * verdict on each run.
 */
#include "qtx/numerics/statistics/Random.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <vector>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;

// Takes the generator by forwarding reference: a temporary can be passed, and a named one is
// advanced rather than copied.
template <class Generator>
std::vector<std::uint64_t> Draw(Generator&& generator, int count = 3) {
  std::vector<std::uint64_t> drawn(count);
  for (auto& value : drawn) value = generator.RandInt();
  return drawn;
}

constexpr auto kUnknownStrategy = static_cast<CRandom::ENUM_STRATEGY>(7);

TEST(Random, SeedsGiveTheirPublishedSequences) {
  EXPECT_THAT(Draw(CRandom()), ElementsAre(12345, 1406932606, 654583775));
  EXPECT_THAT(Draw(CRandom(std::uint64_t{1})), ElementsAre(1103527590, 377401575, 662824084));
  EXPECT_THAT(Draw(CRandom(CRandom::SUBTRACTIVE)), ElementsAre(298227348, 715119168, 33021107));
  EXPECT_EQ(Draw(CRandom(CRandom::SUBTRACTIVE, 1)), Draw(CRandom(CRandom::SUBTRACTIVE)));
  EXPECT_EQ(Draw(CRandom(kUnknownStrategy, 5)), Draw(CRandom(std::uint64_t{5})));
}

TEST(Random, SubtractiveNumbersStayBelowTheModulusForAllSeeds) {
  for (const std::uint64_t seed :
       {161803397ull, 161803399ull, 5000000000ull, 1ull << 63, (1ull << 63) + 161803398, ~0ull}) {
    CRandom random(CRandom::SUBTRACTIVE, seed);
    for (const auto value : Draw(random, 1000)) ASSERT_LT(value, random.RandMax()) << seed;
  }
}

TEST(Random, CopiesStartAnewButGeneratorsContinue) {
  CRandom source(CRandom::SUBTRACTIVE, 42);
  // Moves the source off its start, so that a copy that went on from here would differ from one
  // that starts anew with the default seed.
  source.Rand();
  CRandom assigned(std::uint64_t{9});
  assigned = source;
  EXPECT_EQ(assigned.GetStrategyID(), CRandom::SUBTRACTIVE);
  EXPECT_EQ(Draw(assigned), Draw(CRandom(CRandom::SUBTRACTIVE)));
  EXPECT_EQ(Draw(CRandom(source)), Draw(CRandom(CRandom::SUBTRACTIVE)));

  CRandom0Imp generator;
  generator.RandInt();
  CRandom0Imp copy = generator;
  EXPECT_EQ(Draw(copy), Draw(generator));
}

TEST(Random, RangesAreCoveredToTheirEnds) {
  for (const auto strategy : {CRandom::LINEAR_CONGRUENTIAL, CRandom::SUBTRACTIVE}) {
    CRandom random(strategy, 3);
    std::set<std::uint64_t> small;
    unsigned int lowest = ~0u, highest = 0;
    std::uint64_t widest = 0;
    double sum = 0.0;
    for (int i = 0; i < 20000; ++i) {
      small.insert(random.GetRandom(std::uint64_t{5}, std::uint64_t{15}));
      const unsigned int wide = random.GetRandom(0u, ~0u);
      lowest = std::min(lowest, wide);
      highest = std::max(highest, wide);
      widest = std::max(widest, random.GetRandom(std::uint64_t{0}, ~std::uint64_t{0}));
      const double real = random.GetRandom(-1.0, 3.0);
      ASSERT_TRUE(real >= -1.0 && real < 3.0);
      sum += real;
    }
    EXPECT_EQ(small.size(), 11u);
    EXPECT_EQ(*small.begin(), 5u);
    EXPECT_EQ(*small.rbegin(), 15u);
    // The 20000 draws should hit the lowest 2^21 of 2^32 values 20000 / 2048, about 9.8 times, so
    // a miss is very unlikely.
    EXPECT_LT(lowest, 1u << 21);
    EXPECT_GT(highest, ~0u - (1u << 21));
    EXPECT_NEAR(sum / 20000, 1.0, 0.04);  // five standard errors
    // 2^53 of 2^64 is again one part in 2048; a generator that filled only the lower 53 bits would
    // fail.
    EXPECT_GT(widest, ~std::uint64_t{0} - (std::uint64_t{1} << 53));
  }
}

}  // namespace
}  // namespace ZELM::QTX
