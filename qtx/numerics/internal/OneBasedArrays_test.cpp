/*
 * Checks the layout that callers rely on: zeroed memory, the spare element, negative first indices
 * and rows that follow one another without padding.
 */
#include "qtx/numerics/internal/OneBasedArrays.h"

#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

TEST(OneBasedArrays, AreZeroWithASpareElementBeforeTheFirst) {
  double* vector = dvector(1, 4);
  for (int i = 0; i <= 4; ++i) EXPECT_EQ(vector[i], 0.0);
  free_dvector(vector, 1);

  int* shifted = ivector(-3, 2);
  for (int i = -4; i <= 2; ++i) EXPECT_EQ(shifted[i], 0);
  free_ivector(shifted, -3);
}

TEST(OneBasedArrays, HoldAMatrixInOneBlock) {
  double** matrix = dmatrix(2, 4, 1, 3);
  int next = 0;
  for (int i = 2; i <= 4; ++i) {
    for (int j = 1; j <= 3; ++j) {
      EXPECT_EQ(matrix[i][j], 0.0);
      // Walking row by row, each element must be exactly one further from the first.
      EXPECT_EQ(&matrix[i][j], &matrix[2][1] + next++);
    }
  }
  free_dmatrix(matrix, 2, 4, 1, 3);
  // An empty matrix still has its blocks and must be released like any other.
  free_imatrix(imatrix(1, 0, 1, 0), 1, 0, 1, 0);
}

}  // namespace
}  // namespace ZELM::QTX
