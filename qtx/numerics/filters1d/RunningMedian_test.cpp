/*
 * Checks the running quantile in three ways: small cases worked out by hand, random data compared
 * with Quantile, which sorts a window anew, and calls that have to be refused. RunningQuantile
 * wraps the vector overload for calls that should succeed. On long data the overload with the
 * caller's memory is compared with the vector overload; the two sort in stretches of different
 * length and must still agree.
 */
#include "qtx/numerics/filters1d/RunningMedian.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <random>
#include <vector>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::NanSensitiveDoubleEq;
using testing::Pointwise;

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr double kInfinity = std::numeric_limits<double>::infinity();

std::vector<double> RunningQuantile(const std::vector<double>& data, unsigned int blockSize,
                                    double level, bool fullLength, bool maskZeros = false) {
  std::vector<double> out;
  // EXPECT rather than ASSERT, which cannot be used in a function that returns a value.
  EXPECT_EQ(
      CRunningMedian<double>().RunningMedian(data, blockSize, level, out, fullLength, maskZeros),
      CQTXError::QTX_OK);
  return out;
}

TEST(RunningMedian, GivesAValueForEachWindowOrForEachPoint) {
  EXPECT_THAT(RunningQuantile({5, 1, 4, 2, 3}, 3, 0.5, false), ElementsAre(4, 2, 3));
  // One point at each end has no full window around it and takes the first value, 4, or the last,
  // 3.
  EXPECT_THAT(RunningQuantile({5, 1, 4, 2, 3}, 3, 0.5, true), ElementsAre(4, 4, 2, 3, 3));
  EXPECT_THAT(RunningQuantile({1, 3, 2, 4}, 2, 0.5, false), ElementsAre(2, 2.5, 3));
  // The windows give 2, 2.5 and 3, each centred between two points. An inner point averages its
  // two neighbours: (2 + 2.5) / 2 = 2.25.
  EXPECT_THAT(RunningQuantile({1, 3, 2, 4}, 2, 0.5, true), ElementsAre(2, 2.25, 2.75, 3));
  EXPECT_THAT(RunningQuantile({1, 3, 2, 4, 0, 6}, 4, 0.5, false), ElementsAre(2.5, 2.5, 3));
  EXPECT_THAT(RunningQuantile({1, 3, 2, 4, 0, 6}, 4, 0.5, true),
              ElementsAre(2.5, 2.5, 2.5, 2.75, 3, 3));
  EXPECT_THAT(RunningQuantile({3, 1, 2}, 3, 0.5, true), ElementsAre(2, 2, 2));
}

TEST(RunningMedian, LeavesOutPointsNearZero) {
  // The points 5, 7 and 9 remain, and the window shrinks to 3 * 4 / 6 = 2 points. They get 6, 7
  // and 8; a zero takes the value before it, leading zeros the first one.
  EXPECT_THAT(RunningQuantile({0, 0, 5, 7, 0, 9}, 4, 0.5, false, true),
              ElementsAre(6, 6, 6, 7, 7, 8));
  EXPECT_THAT(RunningQuantile({0, 0.2, 5.5, 7, 0.4, 9}, 4, 0.5, false, true),
              ElementsAre(6.25, 6.25, 6.25, 7.125, 7.125, 8));
  // The limits themselves count as zero, so nothing remains.
  EXPECT_THAT(RunningQuantile({0.5, -0.5, 0}, 2, 0.5, false, true), IsEmpty());
}

// The quantile of one window by its definition.
double Quantile(std::vector<double> window, double level) {
  // A plain < is no valid order for sorting when NaN occurs.
  std::sort(window.begin(), window.end(), AscendingNaNLast());
  const int size = static_cast<int>(window.size());
  if (level == 0.0) return window.front();
  if (level == 1.0) return window.back();
  // Counted from 1, among an even number of values.
  const int rank = std::max(1, static_cast<int>((size + size % 2) * level + 0.5));
  // Four values at level 0.5 give rank 2 and the mean of the second and third. Three values at
  // 0.875 give 4 * 0.875 + 0.5 = 4, which is limited to the third.
  if (size % 2 != 0 || rank == size) return window[std::min(rank, size) - 1];
  return (window[rank - 1] + window[rank]) / 2;
}

TEST(RunningMedian, EqualsTheQuantileOfEachWindow) {
  std::mt19937 random(3);
  const auto pick = [&](int count) { return std::uniform_int_distribution(0, count - 1)(random); };
  constexpr double kSpecial[] = {kNaN, kInfinity, -kInfinity, 0.0};
  for (int run = 0; run < 3000; ++run) {
    const int kinds = run % 2 == 0 ? 5 : 100000;  // many equal values, or hardly any
    std::vector<double> data(2 + pick(120));
    for (double& value : data)
      value = run % 3 == 0 && pick(4) == 0 ? kSpecial[pick(4)] : pick(kinds);
    const auto blockSize = static_cast<unsigned int>(2 + pick(static_cast<int>(data.size()) - 1));
    // Eighths are exact in binary and include the minimum and the maximum.
    const double level = pick(9) / 8.0;

    std::vector<double> expected;
    for (auto end = data.begin() + blockSize;; ++end) {
      expected.push_back(Quantile(std::vector<double>(end - blockSize, end), level));
      if (end == data.end()) break;
    }
    EXPECT_THAT(RunningQuantile(data, blockSize, level, false),
                Pointwise(NanSensitiveDoubleEq(), expected))
        << "run " << run << ", window " << blockSize << ", level " << level;
    // In place
    std::vector<double> inPlace = data;
    CRunningMedian<double>().RunningMedian(inPlace, blockSize, level, inPlace, false, false);
    EXPECT_THAT(inPlace, Pointwise(NanSensitiveDoubleEq(), expected));
  }
}

// Long data are sorted stretch by stretch, by the leading bits of their values first.
TEST(RunningMedian, EqualsTheQuantileOfWindowsInLongData) {
  std::mt19937 random(5);
  std::vector<double> alike(20000), spread(20000);
  for (double& value : alike) value = 1.0 + 1e-15 * static_cast<double>(random() % 1000);
  for (double& value : spread) value = std::normal_distribution<>(0.0, 1e3)(random);
  // One huge value stretches the range so far that 32 order bits no longer tell the others apart.
  // They then need the second sort, by full value.
  alike[9000] = 1e300;
  spread[7000] = kNaN;
  for (const std::vector<double>& data : {alike, spread}) {
    for (const unsigned int blockSize : {2u, 301u, 6000u}) {
      const std::vector<double> quantiles = RunningQuantile(data, blockSize, 0.25, false);
      // Quantile sorts a whole window for each call, so only a sample is compared.
      for (std::size_t i = 0; i < quantiles.size(); i += 499) {
        const auto window = data.begin() + static_cast<std::ptrdiff_t>(i);
        EXPECT_EQ(quantiles[i], Quantile({window, window + blockSize}, 0.25)) << blockSize;
      }

      std::vector<double> inOwnMemory(quantiles.size());
      std::vector<CRMNode<double>> nodes(blockSize);
      std::vector<CRMSortnode<double>> sortNodes(blockSize);
      std::vector<unsigned int> checks(blockSize);
      CRunningMedian<double>().RunningMedian(data.data(), static_cast<unsigned int>(data.size()),
                                             blockSize, 0.25, inOwnMemory.data(), nodes.data(),
                                             sortNodes.data(), checks.data(), false, nullptr);
      // Here every window is compared, also those of two points with the NaN, whose mean is NaN.
      EXPECT_THAT(inOwnMemory, Pointwise(NanSensitiveDoubleEq(), quantiles));
    }
  }
}

TEST(RunningMedian, RefusesBadInput) {
  const CRunningMedian<double> median;
  const std::vector<double> data{1, 2, 3};
  std::vector<double> out;
  EXPECT_EQ(median.RunningMedian(data, 4, 0.5, out, true, false),
            CQTXError::RUNNINGMEDIAN_BLOCKSIZE);
  EXPECT_EQ(median.RunningMedian(data, 1, 0.5, out, true, false),
            CQTXError::RUNNINGMEDIAN_BLOCKSIZE);
  EXPECT_EQ(median.RunningMedian({}, 2, 0.5, out, true, false), CQTXError::RUNNINGMEDIAN_BLOCKSIZE);
  // Masking leaves no point, which counts as success before the window length is looked at.
  EXPECT_EQ(median.RunningMedian({}, 2, 0.5, out, true, true), CQTXError::QTX_OK);
  EXPECT_EQ(median.RunningMedian({0, 0, 0, 5}, 4, 0.5, out, true, true),
            CQTXError::RUNNINGMEDIAN_BLOCKSIZE)
      << "the window shrinks to one point";
  // NaN fails every comparison, so the check has to ask whether the level lies inside the range.
  for (const double level : {-0.1, 1.1, kNaN}) {
    EXPECT_EQ(median.RunningMedian(data, 2, level, out, true, false),
              CQTXError::CENTRALSERVICES_MEDIANLEVEL);
  }

  // Sized for 3 points and a window of 2: the working arrays need one entry for each point of the
  // window.
  double values[3];
  CRMNode<double> nodes[2];
  CRMSortnode<double> sortNodes[2];
  unsigned int checks[2];
  const auto run = [&](bool fullLength, double* windowValues) {
    return median.RunningMedian(data.data(), 3, 2, 0.5, values, nodes, sortNodes, checks,
                                fullLength, windowValues);
  };
  EXPECT_EQ(run(false, nullptr), CQTXError::QTX_OK);
  EXPECT_EQ(run(true, nullptr), CQTXError::RUNNINGMEDIAN_POINTERS);
  EXPECT_EQ(
      median.RunningMedian(nullptr, 3, 2, 0.5, values, nodes, sortNodes, checks, false, values),
      CQTXError::RUNNINGMEDIAN_POINTERS);
}

}  // namespace
}  // namespace ZELM::QTX
