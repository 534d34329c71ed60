/*
 * Holds the three scales of MassTolerance to one meaning: Window, Distance and AreApart must draw
 * the same border.
 */
#include "qtx/foundation/internal/MassTolerance.h"

#include <gtest/gtest.h>

namespace ZELM::QTX::internal {
namespace {

TEST(MassTolerance, HasAWindowThatHoldsWhatIsWithin) {
  // Each is 0.01 at mass 1000.
  for (const MassTolerance tolerance :
       {MassTolerance::Absolute(0.01), MassTolerance::PPM(10.0), MassTolerance::Inverse(1e-8)}) {
    EXPECT_NEAR(tolerance.WidthAt(1000.0), 0.01, 1e-15);
    EXPECT_NEAR(tolerance.PPMAt(1000.0), 10.0, 1e-12);
    const MassWindow window = tolerance.Window(3000.0);
    // Probes both sides of each border, because on the border itself rounding would decide.
    for (const double mass :
         {window.low - 1e-9, window.low + 1e-9, window.high - 1e-9, window.high + 1e-9}) {
      EXPECT_EQ(tolerance.Distance(mass, 3000.0) <= tolerance.Value(), window.Contains(mass));
    }
    // Three times the tolerance is about 0.03 at mass 1000, between the two differences tried.
    EXPECT_FALSE((tolerance * 3.0).AreApart(1000.0, 1000.029));
    EXPECT_TRUE((tolerance * 3.0).AreApart(1000.0, 1000.031));
    EXPECT_FALSE(tolerance.AreApart(1001.0, 1000.0));
    EXPECT_FALSE(tolerance.Window(1000.0).Contains(std::nan("")));
    EXPECT_FALSE((tolerance * -1.0).Window(1000.0).Contains(1000.0));
  }
  // The share is 0.01 * 200 = 2, and from 1 upward the window has no upper end.
  EXPECT_TRUE(MassTolerance::Inverse(0.01).Window(200.0).Contains(1e300));
}

}  // namespace
}  // namespace ZELM::QTX::internal
