/*
 * Checks the quick noise level on small signals whose means and deviations can be worked out by
 * hand, and that layouts which do not fit are refused without touching the outputs.
 */
#include "qtx/noise/RoughNoiseEst.h"

#include <gtest/gtest.h>

#include <cmath>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;

TEST(RoughNoiseEst, TakesTheQuietestStretch) {
  const Values rising = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
  const Values highBaseline = {1e9, 0, 5, 7, 1e9 + 3, 1e9, 7, 7};
  struct Case {
    Values signal;
    int segments, width;
    Values means;
    double noise;
  };
  // In the first case 1 to 5 and 6 to 10 both have the variance 2. With three segments the pairs
  // start at 0, 3 and 6, which gives 1.5, 4.5 and 7.5. In the high baseline the first pair, 1e9
  // and 0, is loud, and the second deviates by 1.5 from its mean.
  const Case cases[] = {{rising, 2, 5, {3, 8}, std::sqrt(2.0)},
                        {rising, 1, 3, {2}, std::sqrt(2.0 / 3.0)},
                        {rising, 3, 2, {1.5, 4.5, 7.5}, 0.5},
                        {highBaseline, 2, 2, {5e8, 1e9 + 1.5}, 1.5},
                        {{0.1, 0.1, 0.1}, 1, 3, {0.1}, 0.0}};
  for (const Case& c : cases) {
    // The old entry must be gone afterwards, as the means replace the content and are not
    // appended.
    Values means = {99.0};
    double noise = -1.0;
    EXPECT_EQ(CRoughNoiseEst().EstimateNoise(c.signal, c.segments, c.width, means, noise), 1);
    EXPECT_EQ(means, c.means);
    EXPECT_DOUBLE_EQ(noise, c.noise);
  }
}

TEST(RoughNoiseEst, RefusesStretchesThatDoNotFit) {
  struct Case {
    int segments, width;
  };
  // In turn: no segment, a negative number of them, a stretch longer than its segment of two
  // values, more segments than values, a negative width, and a huge number of segments.
  for (const Case& c :
       {Case{0, 1}, Case{-1, 1}, Case{2, 3}, Case{6, 1}, Case{1, -1}, Case{2000000000, 0}}) {
    Values means = {99.0};
    double noise = -1.0;
    EXPECT_EQ(CRoughNoiseEst().EstimateNoise({1, 2, 3, 4, 5}, c.segments, c.width, means, noise),
              CQTXError::CROUGHNOISEEST_ARRAYSIZE);
    EXPECT_EQ(means, Values{99.0});
    EXPECT_EQ(noise, -1.0);
  }
}

}  // namespace
}  // namespace ZELM::QTX
