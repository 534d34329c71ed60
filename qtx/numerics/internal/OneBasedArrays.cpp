/*
 * Allocates vectors and matrices with shifted first indices. Allocate moves the pointer so that
 * index first lands one element behind the start of the block, and Free moves it back, which is
 * why both need the same first index. A matrix is two such blocks, the row pointers and the
 * elements.
 */
#include "qtx/numerics/internal/OneBasedArrays.h"

#include <algorithm>
#include <cstdlib>
#include <new>

namespace ZELM::QTX {
namespace {

// The difference is taken in 64 bits, as it can exceed an int. An empty range such as 1..0 counts
// 0.
std::int64_t Count(int first, int last) {
  return std::max<std::int64_t>(0, std::int64_t{last} - first + 1);
}

// The elements follow one spare element, which index first - 1 reaches.
template <class T>
T* Allocate(int first, std::int64_t count) {
  // The spare element also keeps the request above zero bytes for an empty vector.
  void* block = std::calloc(static_cast<std::size_t>(count) + 1, sizeof(T));
  if (block == nullptr) throw std::bad_alloc();
  // With first = -3 the result is block + 4, so that index -4 reaches the spare element and -3 the
  // one after it.
  return static_cast<T*>(block) + 1 - first;
}

template <class T>
void Free(T* v, int first) {
  if (v != nullptr) std::free(v + first - 1);
}

template <class T>
T** AllocateMatrix(int nrl, int nrh, int ncl, int nch) {
  const std::int64_t columns = Count(ncl, nch);
  // The first row always exists: the elements are released through it.
  const std::int64_t rows = std::max<std::int64_t>(1, Count(nrl, nrh));
  T** m = Allocate<T*>(nrl, rows);
  try {
    m[nrl] = Allocate<T>(ncl, rows * columns);
  } catch (...) {
    // Without this the row pointers would leak when there is no memory for the elements.
    Free(m, nrl);
    throw;
  }
  // m[nrl] is already shifted by ncl, so each further row inherits that shift.
  for (std::int64_t row = 1; row < rows; ++row) m[nrl + row] = m[nrl] + row * columns;
  return m;
}

template <class T>
void FreeMatrix(T** m, int nrl, int ncl) {
  if (m == nullptr) return;
  // The elements go first, as their address is read from the row pointers.
  Free(m[nrl], ncl);
  Free(m, nrl);
}

}  // namespace

double* dvector(int nl, int nh) { return Allocate<double>(nl, Count(nl, nh)); }
int* ivector(int nl, int nh) { return Allocate<int>(nl, Count(nl, nh)); }
std::int32_t* lvector(int nl, int nh) { return Allocate<std::int32_t>(nl, Count(nl, nh)); }
unsigned char* cvector(int nl, int nh) { return Allocate<unsigned char>(nl, Count(nl, nh)); }

double** dmatrix(int nrl, int nrh, int ncl, int nch) {
  return AllocateMatrix<double>(nrl, nrh, ncl, nch);
}
int** imatrix(int nrl, int nrh, int ncl, int nch) {
  return AllocateMatrix<int>(nrl, nrh, ncl, nch);
}

void free_dvector(double* v, int nl) { Free(v, nl); }
void free_ivector(int* v, int nl) { Free(v, nl); }
void free_lvector(std::int32_t* v, int nl) { Free(v, nl); }
void free_cvector(unsigned char* v, int nl) { Free(v, nl); }
void free_dmatrix(double** m, int nrl, int, int ncl, int) { FreeMatrix(m, nrl, ncl); }
void free_imatrix(int** m, int nrl, int, int ncl, int) { FreeMatrix(m, nrl, ncl); }

}  // namespace ZELM::QTX
