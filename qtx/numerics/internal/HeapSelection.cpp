/*
 * Finds the largest values in one pass with a heap of m values: a newcomer is compared with the
 * root alone, and SiftDown restores the order after it has replaced the root.
 */
#include "qtx/numerics/internal/HeapSelection.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Moves the root of heap[1..m] down to its place.
void SiftDown(std::size_t m, double* heap) {
  for (std::size_t parent = 1, child = 2; child <= m; parent = child, child = 2 * parent) {
    if (child < m && heap[child + 1] < heap[child]) ++child;
    if (!(heap[child] < heap[parent])) return;
    std::swap(heap[child], heap[parent]);
  }
}

}  // namespace

void hpsel(unsigned int m, unsigned int n, const double* arr, double* heap) {
  if (m < 1 || m > n) return;
  std::copy_n(arr + 1, m, heap + 1);
  // An ascending array is already a heap, as heap[i / 2] stands before heap[i].
  hpsort(m, heap);
  for (std::size_t i = std::size_t{m} + 1; i <= n; ++i) {
    // Equal values and NaN fail this test and leave the heap as it is.
    if (arr[i] > heap[1]) {
      heap[1] = arr[i];
      SiftDown(m, heap);
    }
  }
}

void hpsort(unsigned int n, double* ra) {
  if (n > 1) std::sort(ra + 1, ra + 1 + n, AscendingNaNLast());
}

}  // namespace ZELM::QTX
