/*
 * Copies owners through a small abstract family, to show that the copy keeps the derived class and
 * is independent of its source.
 */
#include "qtx/foundation/internal/ClonePtr.h"

#include <gtest/gtest.h>

namespace ZELM::QTX {

using namespace internal;

namespace {

struct Shape {
  virtual ~Shape() = default;
  virtual Shape* Clone() const = 0;
  double width = 0.0;
};

struct Gaussian : Shape {
  // Shape is abstract, so ClonePtr can copy it only through this override.
  Shape* Clone() const override { return new Gaussian(*this); }
};

TEST(ClonePtr, CopiesTheWholeObject) {
  const ClonePtr<Shape> owner{Gaussian()};
  const ClonePtr<Shape> copy = owner;
  copy->width = 2.0;
  EXPECT_EQ(owner->width, 0.0);
  EXPECT_NE(dynamic_cast<const Gaussian*>(copy.get()), nullptr);
  EXPECT_FALSE(ClonePtr<Shape>(ClonePtr<Shape>()));
}

TEST(ClonePtr, MayBeHandedItsOwnObject) {
  ClonePtr<Shape> owner{Gaussian()};
  owner->width = 3.0;
  // The right side is a finished copy before the assignment swaps it in and releases the old
  // object, so reading *owner here is still valid.
  owner = ClonePtr<Shape>(*owner);
  EXPECT_EQ(owner->width, 3.0);
}

}  // namespace
}  // namespace ZELM::QTX
