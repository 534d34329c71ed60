/*
 * Checks that a copy keeps the values set before it was made and that Foo works on its arguments
 * alone.
 */
#include "qtx/foundation/DemoClass.h"

#include <gtest/gtest.h>

#include <limits>

namespace ZELM::QTX {
namespace {

TEST(DemoClass, KeepsItsMembersAndComputesWithoutThem) {
  CDemoClass demo(2.5, 7);
  demo.Set_DExampleMember(1.5);
  const CDemoClass copy = demo;
  EXPECT_EQ(copy.Get_DExampleMember(), 1.5);
  EXPECT_EQ(copy.Get_IExampleMember(), 7);
  EXPECT_EQ(copy.Foo(1.5, 2.0, 3, 5), -6.0);
  // The smallest int minus 1 wraps to 2147483647.
  EXPECT_EQ(copy.Foo(1.0, 1.0, std::numeric_limits<int>::min(), 1), 2147483647.0);
}

}  // namespace
}  // namespace ZELM::QTX
