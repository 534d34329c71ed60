/*
 * Checks that a range refers to its caller's array: a write through the range, though it is const,
 * changes that array.
 */
#include "qtx/foundation/MemoryRange.h"

#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

TEST(MemoryRange, RefersToTheArrayOfItsCaller) {
  float values[] = {1.0f, 2.0f, 3.0f};
  const CMemoryRange<float> range(values, 3);
  range.at(1) = 5.0f;
  EXPECT_EQ(values[1], 5.0f);
  EXPECT_EQ(&range[2], range.Get_DataPointer() + 2);
  EXPECT_EQ(range.size(), 3u);
}

}  // namespace
}  // namespace ZELM::QTX
