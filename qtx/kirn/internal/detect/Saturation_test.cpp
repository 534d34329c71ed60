/*
 * Cuts a Gaussian at a limit and expects its top back, then checks that short, empty or flankless
 * plateaus change nothing.
 */
#include "qtx/kirn/internal/detect/Saturation.h"

#include <gtest/gtest.h>

#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX::internal {
namespace {

TEST(Saturation, CutPeaksGetTheirTopsBack) {
  std::vector<double> whole(200);
  Gaussian{60.3, 4.0, 9000.0}.AddTo(whole, 0.0);
  Gaussian{140.0, 4.0, 800.0}.AddTo(whole, 0.0);
  std::vector<double> cut = whole;
  for (double& value : cut) value = std::min(value, 1000.0);

  // The peak of 800 stays below the limit of 1000, so only the other one has a plateau.
  const std::vector<Plateau> found = FindSaturatedPeaks(cut);
  ASSERT_EQ(found.size(), 1u);
  CompletePeak(found[0], cut);
  for (int i = 0; i < 200; ++i) EXPECT_NEAR(cut[i], whole[i], 1e-6 * 9000.0) << i;
}

TEST(Saturation, WhatHasNoFlanksStays) {
  EXPECT_TRUE(FindSaturatedPeaks(std::vector(9, 0.0)).empty());
  EXPECT_TRUE(FindSaturatedPeaks(std::vector{1.0, 5.0, 5.0, 1.0, 5.0, 2.0}).empty());
  const std::vector<double> flat(9, 5.0);
  std::vector<double> intensities = flat;
  CompletePeak(FindSaturatedPeaks(flat).at(0), intensities);
  // Unlike the plateau over all points, this one has room for both flanks, but their slopes are
  // zero.
  CompletePeak({3, 5}, intensities);
  EXPECT_EQ(intensities, flat);
}

}  // namespace
}  // namespace ZELM::QTX::internal
