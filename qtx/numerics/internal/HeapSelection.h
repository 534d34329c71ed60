#pragma once

namespace ZELM::QTX {

// Writes the m largest of arr[1..n] into heap[1..m], a heap whose root heap[1] is the smallest of
// them: the m-th largest value. Nothing is written unless 1 <= m <= n.
void hpsel(unsigned int m, unsigned int n, const double* arr, double* heap);

// Sorts ra[1..n] into ascending order, NaN last.
void hpsort(unsigned int n, double* ra);

}  // namespace ZELM::QTX
