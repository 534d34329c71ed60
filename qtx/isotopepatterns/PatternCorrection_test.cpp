/*
 * Checks the corrections on data small enough to work out by hand, first on peaks with their map,
 * then on a profile.
 */
#include "qtx/isotopepatterns/PatternCorrection.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/testing/Calibrators.h"

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using testing::Pair;
using Correction = CPatternCorrection<double, double>;

TEST(PatternCorrection, LeavesThePeaksThatLayUnderThePattern) {
  const std::vector<double> mz = {500.0, 500.5, 501.0, 501.5, 502.25};
  std::vector<double> intensity = {80.0, 130.0, 130.0, 35.0, 10.0}, area = intensity;
  std::vector<double> snRatio = {8.0, 13.0, 13.0, 3.5, 1.0};
  Correction::PeakMap peakMap;
  for (unsigned int i = 0; i < mz.size(); ++i) peakMap.emplace(intensity[i], i);
  // The shift puts the targets at 500.0 to 502.0. Peak 0 falls to 0 and peak 3 to a ratio of 3.5 *
  // 5 / 35 = 0.5, so both leave the map. Peak 4 is exactly the tolerance away from 502.0 and stays
  // untouched.
  ASSERT_EQ(
      Correction().CorrectPeaks(&peakMap, mz.data(), intensity.data(), area.data(), snRatio.data(),
                                0, 4, 2, {500.25, 500.75, 501.25, 501.75, 502.25},
                                {90.0, 100.0, 70.0, 30.0, 10.0}, 0.25, 0.25),
      Correction::CORRECTION_OK);
  EXPECT_THAT(intensity, ElementsAre(0.0, 30.0, 60.0, 5.0, 10.0));
  EXPECT_THAT(area, testing::Pointwise(testing::DoubleEq(), intensity));
  EXPECT_THAT(peakMap, ElementsAre(Pair(10.0, 4), Pair(30.0, 1), Pair(60.0, 2)));

  Correction().RemovePeakMapRange(peakMap, mz, 500.75, 0.25);
  EXPECT_THAT(peakMap, ElementsAre(Pair(10.0, 4)));
  EXPECT_EQ(Correction().CorrectPeaks(nullptr, nullptr, intensity.data(), nullptr, nullptr, 0, 4, 0,
                                      {}, {}, 0.1, 0.0),
            Correction::CORRECTION_NO_MZ);
}

TEST(PatternCorrection, ScalesAProfilePeakDownToItsValleys) {
  std::vector<double> profile = {2.0, 4.0, 8.0, 16.0, 8.0, 4.0, 12.0, 4.0, 2.0};
  // Only 103 has an effect: 100 falls on the first point and 106 has no intensity. The factor is 1
  // - 12 / 16 = 0.25, and the right flank ends before the rise to 12.
  Correction().CorrectProfil(profile.data(), 0, 8, internal::Linear(100.0, 1.0),
                             {100.0, 103.0, 106.0}, {5.0, 12.0, 0.0}, Correction::SCALE_FLANKS);
  EXPECT_THAT(profile, ElementsAre(2.0, 1.0, 2.0, 4.0, 2.0, 1.0, 12.0, 4.0, 2.0));
}

}  // namespace
}  // namespace ZELM::QTX
