/*
 * Checks the running noise against values worked out independently: the incremental median against
 * one taken anew, the guess from the intensities while points are few, and the slope threshold for
 * several filter widths.
 */
#include "qtx/chromatography/internal/finder/TraceNoise.h"

#include <gtest/gtest.h>

#include "qtx/numerics/internal/Averages.h"
#include "qtx/testing/ElutionProfile.h"

namespace ZELM::QTX::internal {
namespace {

TEST(ThirdDifferenceNoise, EqualsTheMedianTakenAnew) {
  std::vector<double> residuals = SimulatedTrace(300, {}, {}, 2.0).intensities;
  // Zeros among the residuals make both sides prove that they leave them out.
  for (std::size_t i = 0; i < residuals.size(); i += 7) residuals[i] = 0.0;
  ThirdDifferenceNoise noise;
  std::vector<double> scratch;
  // Moving the start to 100 forces Follow to drop its heaps; within one start it only continues.
  for (const int first : {0, 100}) {
    for (int last = first; last < 300; ++last) {
      std::vector<double> c(&residuals[first], &residuals[last]), differences;
      std::erase(c, 0.0);
      // Seven values would already give one difference, but Follow gives 0 until there are eight.
      for (std::size_t k = 0; k + 6 < c.size() && c.size() > 7; ++k) {
        differences.push_back(std::abs(-c[k] + 3 * c[k + 2] - 3 * c[k + 4] + c[k + 6]));
      }
      EXPECT_DOUBLE_EQ(noise.Follow(residuals, {first, last}),
                       Quantile(differences, 0.5, scratch) * 4.447806 / std::sqrt(20.0));
    }
  }
  EXPECT_NEAR(noise.Follow(residuals, {100, 299}), 3 * 2.0, 1.0);
}

TEST(RunningNoise, IsGuessedWhileThePointsAreFew) {
  const FinderSettings settings(kRulesV2, {});
  Chromatogram trace;
  RunningNoise noise;
  noise.Configure(settings, trace);
  const auto append = [&](double intensity) {
    trace.Append(trace.Size(), intensity);
    trace.Filter(trace.Size() - 1, true);
    noise.Update(settings, trace, trace.Size() - 1);
  };
  for (int i = 0; i < 5; ++i) append(0.0);
  EXPECT_EQ(noise.OfSegments()[0], RunningNoise::kUnknown);
  // The lowest intensity is below zero, so the smallest positive one is the guess. It is 4 and not
  // 2, as the newest point is not final yet.
  for (const double intensity : {7, -1, 4, 9, 2}) append(intensity);
  EXPECT_EQ(noise.OfSegments()[0], 4.0);
  EXPECT_EQ(noise.SlopeThreshold(0), 2.0);
}

TEST(RunningNoise, LeavesLessInTheSlopesOfAWideFilter) {
  for (const auto& [width, threshold] :
       {std::pair(1, 0.5), {2, 0.5}, {3, 0.377964}, {8, 0.099015}}) {
    CChromPeakFinderParameter parameter;
    parameter.Set_SmoothingWidth(width);
    // With one point the minimal noise of 1 is taken, so the threshold equals the bare factor:
    // width 3 spans n = 7 points and gives 2 * sqrt(12 / 336) = 0.378.
    parameter.Set_MinimalNoise(1.0);
    const FinderSettings settings(kRulesV2, parameter);
    Chromatogram trace;
    RunningNoise noise;
    noise.Configure(settings, trace);
    trace.Append(0.0, 0.0);
    noise.Update(settings, trace, 0);
    EXPECT_NEAR(noise.SlopeThreshold(0), threshold, 1e-6) << width;
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
