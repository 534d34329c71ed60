/*
 * Checks the byte order of stored values and the bounds that the reader keeps.
 */
#include "qtx/foundation/LittleEndian.h"

#include <gmock/gmock.h>

#include <cstdint>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;

TEST(LittleEndian, AppendsValuesWithoutGaps) {
  std::vector<unsigned char> blob;
  AppendLittleEndian(blob, std::uint16_t{0x1002}, true, std::int32_t{-2}, 1.0);
  // Values follow each other without padding, lowest byte first: 0x1002 becomes 02 10.
  EXPECT_THAT(blob,
              ElementsAre(0x02, 0x10, 1, 0xFE, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0, 0, 0, 0xF0, 0x3F));
}

TEST(LittleEndian, ReadsBackAndStopsAtTheEndOfTheRecord) {
  std::vector<unsigned char> blob;
  AppendLittleEndian(blob, std::int16_t{-3}, 0.1, 0.2, 0.3);
  LittleEndianReader reader(blob);
  std::int16_t count = 0;
  double first = 0.0;
  reader.Read(count, first);
  EXPECT_EQ(count, -3);
  EXPECT_EQ(first, 0.1);
  EXPECT_EQ(reader.Position(), 10u);
  // Of 26 bytes 16 remain, enough for two doubles but not for three. A refused read leaves the
  // position alone, as the next successful one shows.
  EXPECT_THROW(reader.ReadVector<double>(3), CQTXBaseException);
  EXPECT_THROW(reader.ReadVector<double>(SIZE_MAX), CQTXBaseException);
  EXPECT_THAT(reader.ReadVector<double>(2), ElementsAre(0.2, 0.3));
  EXPECT_THROW(reader.Read(first), CQTXBaseException);
  // The record ends at 26, so 27 is refused, while 18 leaves the last double.
  EXPECT_THROW(reader.Seek(27), CQTXBaseException);
  reader.Seek(18);
  EXPECT_EQ(reader.Remaining(), 8u);
}

}  // namespace
}  // namespace ZELM::QTX
