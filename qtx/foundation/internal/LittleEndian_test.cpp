/*
 * Pins the byte layout that AppendLittleEndian writes and the bounds that LittleEndianReader
 * keeps. Each test builds a record in a vector, then compares its bytes or reads them back. A
 * reader's position carries over from one call to the next, so the order of the expectations
 * matters.
 */
#include "qtx/foundation/internal/LittleEndian.h"

#include <gmock/gmock.h>

#include <cstdint>

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::ElementsAre;

TEST(LittleEndian, AppendsValuesWithoutGaps) {
  std::vector<unsigned char> blob;
  AppendLittleEndian(blob, std::uint16_t{0x1002}, true, std::int32_t{-2}, 1.0);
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
  // 10 of 26 bytes are read, so 16 / 8 = 2 doubles still fit. A failed ReadVector leaves the
  // position alone, which the successful read below relies on.
  EXPECT_THROW(reader.ReadVector<double>(3), CQTXBaseException);
  EXPECT_THROW(reader.ReadVector<double>(SIZE_MAX), CQTXBaseException);
  EXPECT_THAT(reader.ReadVector<double>(2), ElementsAre(0.2, 0.3));
  EXPECT_THROW(reader.Read(first), CQTXBaseException);
  EXPECT_THROW(reader.Seek(27), CQTXBaseException);
  reader.Seek(18);
  EXPECT_EQ(reader.Remaining(), 8u);
}

TEST(LittleEndian, FindsArraysFromTheStartOfTheirRecord) {
  std::vector<unsigned char> blob(3);
  const std::vector<double> values{0.5, 1.5};
  // The offset counts from the record's start at byte 3: 4 bytes of offset and 2 of count put the
  // array at 3 + 6 = 9.
  AppendLittleEndian(blob, std::uint32_t{6}, StoredCount(values.size()), values);
  LittleEndianReader reader(blob);
  EXPECT_THAT(reader.ReadArray<double>(3, 6, 2), ElementsAre(0.5, 1.5));
  EXPECT_EQ(reader.Remaining(), 0u);
  EXPECT_THAT(reader.ReadArray<double>(3, 0, 2), ElementsAre());
  EXPECT_THAT(reader.ReadArray<double>(3, 6, 0), ElementsAre());
  EXPECT_THROW(reader.ReadArray<double>(3, 0xFFFFFFFF, 2), CQTXBaseException);
  EXPECT_THROW(StoredCount(65536), CQTXBaseException);
}

}  // namespace
}  // namespace ZELM::QTX
