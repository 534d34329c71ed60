/*
 * Checks the peak models on noise-free data made of three Gaussians. Slopes are compared with
 * central differences of the models' own curves, and the tailed model is checked at a vanishing
 * tail and far outside the data. Each evaluation runs in a constructor and keeps its own arrays,
 * so several can be compared.
 */
#include "qtx/kirn/internal/fit/GaussPattern.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <vector>

#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Parameters = std::array<double, 5>;

struct Evaluation {
  // The parameters are a copy, because the model writes offset and amplitude behind the fitted
  // ones.
  Evaluation(CGaussPattern& model, Parameters at) : parameters(at) {
    tagPatternEval evaluation{parameters.data(), values.data(), slopes.data()};
    model.Evaluate(&evaluation);
  }
  Parameters parameters;
  // Room for 80 points with up to three slopes each.
  std::vector<double> values = std::vector<double>(80), slopes = std::vector<double>(240);
};

class GaussPattern : public testing::Test {
 protected:
  GaussPattern() {
    for (int k = 0; k < 3; ++k)
      Gaussian{120.0 + offsets[k], 2.0, 10.0 * heights[k]}.AddTo(data, 100.0);
  }

  // Central differences of the curve, at a fixed amplitude or with the amplitude solved again.
  void ExpectSlopes(CGaussPattern&& model, int count, Parameters at, bool solvesAgain,
                    double tolerance) {
    const Evaluation here(model, at);
    for (int j = 0; j < count; ++j) {
      constexpr double kStep = 1e-4;
      Parameters below = at, above = at;
      below[j] -= kStep;
      above[j] += kStep;
      const Evaluation low(model, below), high(model, above);
      // Each evaluation solves its own amplitude. Rescaling to the one found here removes that
      // change, for models whose slopes leave it out.
      const auto value = [&](const Evaluation& e, int i) {
        return e.values[i] *
               (solvesAgain ? 1.0 : here.parameters[count + 1] / e.parameters[count + 1]);
      };
      for (int i = 0; i < 80; ++i) {
        ASSERT_NEAR(here.slopes[count * i + j], (value(high, i) - value(low, i)) / (2 * kStep),
                    tolerance)
            << j << ' ' << i;
      }
    }
  }

  // The segment only views these vectors, so they come before it and must not be resized.
  std::vector<double> data = std::vector<double>(80), offsets = {0.0, 9.5, 19.1},
                      heights = {0.6, 1.0, 0.3};
  PatternSegment segment{100, data, offsets, heights};
};

TEST_F(GaussPattern, DerivativesEqualDifferences) {
  // The parameters lie off the true 120 and 2, so the curve does not simply match the data.
  ExpectSlopes(CGaussPatternV3(segment), 2, {120.4, 2.3}, false, 1e-6);
  // This model takes one-sided differences itself, hence the wider tolerance.
  ExpectSlopes(CHalvornGaussPatternV2(segment), 3, {120.4, 2.3, 119.7}, true, 0.02);
  // The least tau stays above the floor of 0.01 * 2.3 = 0.023, below which the curve no longer
  // follows it.
  for (const double tau : {0.03, 0.23, 1.1, 4.6}) {
    ExpectSlopes(CExpModGaussPatternV3(segment), 3, {120.4, 2.3, tau}, false, 1e-5);
  }
}

TEST_F(GaussPattern, AVanishingTailLeavesTheGaussian) {
  CExpModGaussPatternV3 model(segment);
  // Tau 0 counts as 0.01 * 2 = 0.02 and moves the mean up by as much, so the centre starts at
  // 119.98 to meet 120.
  const Evaluation tailed(model, {119.98, 2.0, 0.0});
  for (int i = 0; i < 80; ++i) EXPECT_NEAR(tailed.values[i], data[i], 1e-3);
  EXPECT_EQ(tailed.parameters[2], 0.0);
  // No point lies near this centre, so the amplitude is 0.
  EXPECT_EQ(Evaluation(model, {1e12, 2.0, 1.0}).parameters[4], 0.0);
}

}  // namespace
}  // namespace ZELM::QTX
