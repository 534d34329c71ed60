/*
 * Compares hpsel with a full sort for every m from 1 to n, at several sizes. The heap must have
 * the right root, keep each parent no larger than its children and, once sorted, equal the upper
 * end of the sorted values.
 */
#include "qtx/numerics/internal/HeapSelection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace ZELM::QTX {
namespace {

TEST(HeapSelection, KeepsTheLargestValuesAboveTheirSmallest) {
  std::mt19937 generator(1);
  for (unsigned int n : {1u, 2u, 7u, 100u}) {
    std::vector<double> values(n + 1);
    // With 50 possible values, n = 100 is certain to contain duplicates.
    for (double& value : values) value = generator() % 50;
    std::vector<double> sorted = values;
    hpsort(n, sorted.data());
    ASSERT_TRUE(std::is_sorted(sorted.begin() + 1, sorted.end()));

    for (unsigned int m = 1; m <= n; ++m) {
      std::vector<double> heap(m + 1);
      hpsel(m, n, values.data(), heap.data());
      EXPECT_EQ(heap[1], sorted[n + 1 - m]);
      for (unsigned int i = 2; i <= m; ++i) EXPECT_LE(heap[i / 2], heap[i]);
      hpsort(m, heap.data());
      EXPECT_TRUE(std::equal(heap.begin() + 1, heap.end(), sorted.end() - m));
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
