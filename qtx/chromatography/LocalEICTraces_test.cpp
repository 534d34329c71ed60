/*
 * Checks the traces on small inputs worked out by hand, with uneven times at the end of the run.
 */
#include "qtx/chromatography/LocalEICTraces.h"

#include <gmock/gmock.h>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const std::vector<double> kTimes{0, 1, 2, 3, 4, 5, 6, 7.5, 9, 11, 12};

TEST(LocalEICTraces, GapsAreBridgedByLines) {
  std::vector<double> x, y{99};
  // Spectrum 6 keeps 4, the higher of its two points, and the old 99 must vanish.
  BuildDenseTrace({2, 1, 4, 10, 0}, {5, 6, 6, 9, 13}, y);
  EXPECT_THAT(y, ElementsAre(2, 4, 6, 8, 10, 7.5, 5, 2.5, 0));

  y.clear();
  BuildPaddedTrace({4, 2, 8}, {5, 6, 9}, y, kTimes, x, 2, 1);
  EXPECT_THAT(x, ElementsAre(3, 4, 5, 6, 7.5, 9, 11, 12));
  EXPECT_THAT(y, ElementsAre(2, 2, 4, 2, 4, 6, 8, 2));
}

TEST(LocalEICTraces, TwoTracesCoverTheSameSpectra) {
  std::vector<double> a, b;
  // The lowest intensity of B is -1, so its padding is 0.
  BuildAlignedTraces({3, 5}, {-1, 7}, {1, 3}, {3, 5}, kTimes, a, b);
  EXPECT_THAT(a, ElementsAre(3, 4, 5, 3, 3));
  EXPECT_THAT(b, ElementsAre(0, 0, -1, 3, 7));
  // B has a single spectrum and thus no trace, which empties A too.
  BuildAlignedTraces({3, 5}, {1}, {1, 3}, {2}, kTimes, a, b);
  EXPECT_THAT(a, IsEmpty());
}

TEST(LocalEICTraces, SomePointsHaveNoTrace) {
  // Spectrum 11 is the first without a time.
  const std::vector<unsigned int> cases[] = {{}, {3}, {3, 3}, {4, 3}, {3, 11}};
  for (const auto& spectra : cases) {
    std::vector<double> x, y;
    BuildPaddedTrace(std::vector(spectra.size(), 1.0), spectra, y, kTimes, x, 1);
    EXPECT_TRUE(x.empty() && y.empty());
  }
}

}  // namespace
}  // namespace ZELM::QTX
