/*
 * Compares the tangential baseline with results worked out by hand and with a slow search that
 * finds each side of the polygon by trying the points of its window. The comparisons are exact, so
 * the search adds up its line in the same steps as the filter. An empty x is enough for the
 * filter, which refuses only a missing one.
 */
#include "qtx/filters/internal/baselines/TangentialBaseLineImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <random>

namespace ZELM::QTX {
namespace {

using ::testing::ElementsAre;

std::vector<double> Corrected(std::vector<double> y, double flatness = 0.0) {
  CTangentialBaseLineParameter settings;
  settings.Set_Flatness(flatness);
  CTangentialBaseLineImp filter;
  int error = 0;
  filter.SetParameter(settings, error);
  std::vector<double> x;
  filter.Filter(&x, &y, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return y;
}

// The least steep line to one of the points within the window, the farthest of equals.
std::vector<double> CorrectedBySearch(std::vector<double> y, int window) {
  const int last = static_cast<int>(y.size()) - 1;
  for (int start = 0; start < last;) {
    int end = start + 1;
    const auto slopeTo = [&](int p) { return (y[p] - y[start]) / (p - start); };
    for (int p = start + 1; p <= std::min(start + window, last); ++p) {
      // Ties go to the farther point, just as the hull drops corners that lie on the line.
      if (slopeTo(p) <= slopeTo(end)) end = p;
    }
    const double slope = slopeTo(end);
    for (double line = y[start]; start < end; ++start, line += slope) y[start] -= line;
  }
  return y;
}

TEST(TangentialBaseLine, TakesThePolygonUnderTheSignal) {
  EXPECT_THAT(Corrected({}), ElementsAre());
  EXPECT_THAT(Corrected({3}), ElementsAre(3));
  EXPECT_THAT(Corrected({3, 5}), ElementsAre(0, 5));
  EXPECT_THAT(Corrected({2, 2, 9, 2, 2}), ElementsAre(0, 0, 7, 0, 2));
  // From the 2 at index 2 both index 3 and index 5 have slope 1, so the side runs to index 5. The
  // line is at 4 under the 9, which leaves 5, and the last point keeps its own 5.
  EXPECT_THAT(Corrected({4, 3, 2, 3, 9, 5}), ElementsAre(0, 0, 0, 0, 5, 5));
}

TEST(TangentialBaseLine, AgreesWithASearchOfEachWindow) {
  std::mt19937 random;
  for (int run = 0; run < 200; ++run) {
    std::vector<double> y(1 + random() % 500);
    // Few different values make many ties.
    const unsigned range = run % 2 == 0 ? 4 : 1000;
    for (double& value : y) value = random() % range;
    for (const double flatness : {0.0, 0.5, 0.9, 1.0}) {
      // 500 points at flatness 0.9 give about 54.5, cut to 54 in the filter and in the search; at
      // flatness 1 they give 5, which is raised to 10.
      const double window = (1.0 - 0.99 * flatness) * static_cast<double>(y.size());
      EXPECT_EQ(Corrected(y, flatness), CorrectedBySearch(y, std::max(window, 10.0)));
    }
  }
}

TEST(TangentialBaseLine, TakesLinearTimeOnConvexSignalsAndPassesOverNaN) {
  std::vector<double> bowl(1000000);
  for (std::size_t i = 0; i < bowl.size(); ++i) {
    bowl[i] = 1e-3 * static_cast<double>(i) * static_cast<double>(i);
  }
  const std::vector<double> corrected = Corrected(bowl);
  // Every point of the bowl is a corner, so each side is one step long and all points but the last
  // become 0.
  EXPECT_EQ(std::ranges::count(corrected, 0.0), std::ssize(bowl) - 1);

  const double nan = std::numeric_limits<double>::quiet_NaN();
  const std::vector<double> gaps = Corrected({1, nan, 5, 1, nan, nan});
  EXPECT_EQ(gaps[0], 0.0);
  EXPECT_EQ(gaps[2], 4.0);
  EXPECT_EQ(gaps[3], 0.0);
  // The NaN in front spoils only the side to index 1. From there a level side runs to index 3 and
  // leaves 7 - 2 = 5.
  EXPECT_EQ(Corrected({nan, 2, 7, 2})[2], 5.0);
}

TEST(TangentialBaseLine, RefusesMissingVectors) {
  CTangentialBaseLineImp filter;
  std::vector<double> y{1, 2};
  int error = 0;
  filter.Filter(nullptr, &y, error);
  EXPECT_EQ(error, CQTXError::BASELINE_ARRAYSIZE);
  filter.Filter(&y, nullptr, error);
  EXPECT_EQ(error, CQTXError::BASELINE_ARRAYSIZE);
}

}  // namespace
}  // namespace ZELM::QTX
