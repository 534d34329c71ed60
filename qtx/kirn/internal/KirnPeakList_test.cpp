/*
 * Compares the peak list with a plain scan over the same peaks, for sizes from 0 to 23, while
 * intensities change and peaks drop out. The generator keeps its default seed, so a failure can be
 * repeated.
 */
#include "qtx/kirn/internal/KirnPeakList.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace ZELM::QTX::internal {
namespace {

TEST(KirnPeakList, AnswersAsAScanDoesWhilePeaksChange) {
  std::mt19937 random;
  for (int size = 0; size < 24; ++size) {
    std::vector<tagKirnPeak> peaks(size);
    // So few distinct masses and intensities make ties frequent, which checks that the first peak
    // wins.
    for (tagKirnPeak& peak : peaks)
      peak = {.mass = 1.0 * (random() % 20), .intensity = 1.0 * (random() % 6)};
    KirnPeakList list(peaks);
    for (int round = 0; round < 60; ++round) {
      // Half steps put low midway between whole masses, where two peaks can be equally near; low
      // may also exceed high, where the range must be empty.
      const double low = 0.5 * (random() % 44) - 1.0, high = 0.5 * (random() % 44);
      int nearest = -1, strongest = size > 0 ? 0 : -1, strongestInside = -1;
      std::vector<int> inside;
      for (int i = 0; i < size; ++i) {
        const auto beats = [&](int k) {
          return list[i].active && (k < 0 || list[i].intensity > list[k].intensity);
        };
        if (i == 0 || std::abs(list[i].mass - low) < std::abs(list[nearest].mass - low))
          nearest = i;
        if (beats(strongest)) strongest = i;
        if (list[i].mass < low || list[i].mass > high) continue;
        inside.push_back(i);
        if (beats(strongestInside)) strongestInside = i;
      }
      ASSERT_EQ(list.FindNearestPeak(low), nearest);
      ASSERT_TRUE(std::ranges::equal(list.IndicesOfPeaksInMassRange(low, high), inside));
      ASSERT_EQ(list.IndexOfMostIntensivePeakInRange(low, high), strongestInside);
      ASSERT_EQ(list.IndexOfMostIntensivePeak(), strongest);
      if (size == 0) continue;
      list.SetIntensity(random() % size, random() % 8 - 2.0);
      if (round % 8 == 0) list.Deactivate(random() % size);
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
