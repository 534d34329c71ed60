/*
 * Checks that a new range is empty, with its lower corner at the largest double and its upper
 * corner at the lowest.
 */
#include "qtx/chromatography/Range.h"

#include <gmock/gmock.h>

namespace ZELM::QTX {
namespace {

TEST(Range, IsEmptyAtFirst) {
  EXPECT_THAT(kEmptyRange.first.coordinates, testing::Each(1.7976931348623157e308));
  EXPECT_THAT((CRange<double, 4>().second.coordinates), testing::Each(-1.7976931348623157e308));
}

}  // namespace
}  // namespace ZELM::QTX
