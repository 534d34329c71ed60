/*
 * Writes values to a stream in memory and reads them back, checking the exact bytes, the round
 * trip and the refusals. Reading has to follow the order of writing, because the bytes carry no
 * types. Several steps depend on where the previous read left the stream.
 */
#include "qtx/foundation/BinaryBase.h"

#include <gmock/gmock.h>

#include <limits>

#include "qtx/foundation/HvkException.h"
#include "qtx/testing/MemoryStream.h"

namespace ZELM::HVK::GENERIC {
namespace {

using testing::ElementsAre;
using testing::ThrowsMessage;

TEST(BinaryStream, BeginsAnObjectWithItsClassAndVersion) {
  const CMagicNumber magic("CSingleIonProperties");
  MemoryStream stream;
  stream << magic << CVersionNumber(1, 0) << std::int16_t{-2} << true;
  // Lowest byte first: 0xBFA06EE4 gives E4 6E A0 BF, version 1.0 gives 1 0 and 0 0, and -2, which
  // is 0xFFFE, gives FE FF.
  EXPECT_THAT(stream.Bytes(), ElementsAre(0xE4, 0x6E, 0xA0, 0xBF, 1, 0, 0, 0, 0xFE, 0xFF, 1));

  CVersionNumber version;
  std::int16_t number = 0;
  bool flag = false;
  stream >> magic >> version >> number >> flag;
  EXPECT_EQ(version, CVersionNumber(1, 0));
  EXPECT_EQ(number, -2);
  EXPECT_TRUE(flag);
}

TEST(BinaryStream, BringsEveryValueBack) {
  MemoryStream stream;
  stream << std::numeric_limits<std::int32_t>::min() << 0.1 << 'x' << std::uint32_t{7} << 8u;
  std::int32_t lowest = 0;
  double tenth = 0.0;
  char letter = 0;
  // Takes the two 32-bit values in one read of eight bytes. The 7 was written first and so fills
  // the lower half.
  std::uint64_t sevenAndEight = 0;
  stream >> lowest >> tenth >> letter >> sevenAndEight;
  EXPECT_EQ(lowest, std::numeric_limits<std::int32_t>::min());
  EXPECT_EQ(tenth, 0.1);
  EXPECT_EQ(letter, 'x');
  EXPECT_EQ(sevenAndEight, 0x0000000800000007u);
  EXPECT_TRUE(stream.eof());

  // A bool byte other than 0 and 1 still reads as true.
  MemoryStream anyTrue({0x02});
  bool flag = false;
  anyTrue >> flag;
  EXPECT_TRUE(flag);
}

TEST(BinaryStream, RefusesOtherClassesAndVersions) {
  const CMagicNumber abc("abc"), expected("CSingleIonProperties");
  MemoryStream stream;
  stream << abc << CVersionNumber(1, 1);
  EXPECT_THAT([&] { stream >> expected; },
              ThrowsMessage<CHvkSuppException>(
                  "CHvkSuppException::Reading wrong CMagicNumber from CBinaryReader (Found "
                  "0xbfa02463 (abc) but expected 0xbfa06ee4 (CSingleIonProperties)) in line 239 of "
                  "file .\\Magic"));
  // The failed check has consumed the magic number, so the stream now stands at version 1.1.
  CVersionNumber version(1, 0);
  EXPECT_THAT([&] { stream >> version; },
              ThrowsMessage<CHvkSuppException>(
                  "CHvkSuppException::Reading wrong CVersionNumber from CBinaryReader (Found V1.1 "
                  "but expecting V1.0)"));

  CMagicNumber any;
  stream.seek(0);
  any.Deserialize(stream);
  EXPECT_EQ(any.Value(), abc.Value());
  // The second call meets the version bytes instead of a magic number.
  EXPECT_THROW(any.Deserialize(stream), CHvkSuppException);

  MemoryStream empty;
  EXPECT_THROW(empty << CVersionNumber(), CHvkSuppException);
  EXPECT_TRUE(empty.Bytes().empty());
}

}  // namespace
}  // namespace ZELM::HVK::GENERIC
