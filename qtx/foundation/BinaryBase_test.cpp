#include "qtx/foundation/BinaryBase.h"

#include <gmock/gmock.h>

#include <limits>

#include "qtx/foundation/HvkException.h"
#include "qtx/foundation/MemoryStream_testing.h"

namespace ZELM::HVK::GENERIC {
namespace {

using testing::ElementsAre;

int CodeOf(const auto& call) {
  try {
    call();
  } catch (const CHvkSuppException& exception) {
    return exception.GetCode();
  }
  return -1;
}

TEST(MagicNumber, ComesFromTheClassName) {
  EXPECT_EQ(CMagicNumber("abc").Value(), 0xBFA02463);
  EXPECT_EQ(CMagicNumber("A").Value(), 0xBFA00821);
  EXPECT_EQ(CMagicNumber("").Value(), 0xBFA00000);
  EXPECT_EQ(CMagicNumber(nullptr).Value(), 0xBFA00000);
  EXPECT_EQ(CMagicNumber("CSingleIonProperties").ClassName(), "CSingleIonProperties");
  EXPECT_EQ(CMagicNumber::ClassName(0xBFA06EE4), "CSingleIonProperties");
  EXPECT_EQ(CMagicNumber::ClassName(42), "<unknown number>");
}

TEST(VersionNumber, HasItsNumbersOrThrows) {
  const CVersionNumber version(1, 2), none;
  EXPECT_EQ(version.AsLong(), 0x00010002u);
  EXPECT_EQ(version.AsString(), "1.2");
  EXPECT_TRUE(CVersionNumber(2, 0) > CVersionNumber(1, 65535));
  EXPECT_TRUE(version == CVersionNumber(1, 2));
  EXPECT_TRUE(none == none);

  MemoryStream stream;
  EXPECT_EQ(CodeOf([&] { none.AsString(); }), 26);
  EXPECT_EQ(CodeOf([&] { (void)(version > none); }), 27);
  EXPECT_EQ(CodeOf([&] { none.GetMajorNumber(); }), 28);
  EXPECT_EQ(CodeOf([&] { none.GetMinorNumber(); }), 29);
  EXPECT_EQ(CodeOf([&] { (void)(version == none); }), 30);
  EXPECT_EQ(CodeOf([&] { stream << none; }), 31);
  EXPECT_TRUE(stream.Bytes().empty());
}

TEST(BinaryStream, BeginsAnObjectWithItsClassAndVersion) {
  const CMagicNumber magic("CSingleIonProperties");
  MemoryStream stream;
  stream << magic << CVersionNumber(1, 0) << std::int16_t{-2} << true;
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
  std::uint64_t sevenAndEight = 0;
  stream >> lowest >> tenth >> letter >> sevenAndEight;
  EXPECT_EQ(lowest, std::numeric_limits<std::int32_t>::min());
  EXPECT_EQ(tenth, 0.1);
  EXPECT_EQ(letter, 'x');
  EXPECT_EQ(sevenAndEight, 0x0000000800000007u);
  EXPECT_TRUE(stream.eof());

  MemoryStream anyTrue({0x02});
  bool flag = false;
  anyTrue >> flag;
  EXPECT_TRUE(flag);
}

TEST(BinaryStream, RefusesOtherClassesAndVersions) {
  const CMagicNumber abc("abc"), expected("CSingleIonProperties");
  MemoryStream stream;
  stream << abc << CVersionNumber(1, 1);
  try {
    stream >> expected;
    FAIL();
  } catch (const HVKBaseException& exception) {
    EXPECT_STREQ(exception.what(),
                 "CHvkSuppException::Reading wrong CMagicNumber from CBinaryReader (Found "
                 "0xbfa02463 (abc) but expected 0xbfa06ee4 (CSingleIonProperties)) in line 239 of "
                 "file .\\Magic");
  }
  CVersionNumber version(1, 0);
  try {
    stream >> version;
    FAIL();
  } catch (const CHvkException& exception) {
    EXPECT_STREQ(exception.what(),
                 "CHvkSuppException::Reading wrong CVersionNumber from CBinaryReader (Found V1.1 "
                 "but expecting V1.0)");
  }

  CMagicNumber any;
  stream.seek(0);
  any.Deserialize(stream);
  EXPECT_EQ(any.Value(), abc.Value());
  EXPECT_EQ(CodeOf([&] { any.Deserialize(stream); }), 25);
}

TEST(HvkException, PutsTheArgumentIntoTheMessage) {
  struct Case {
    int code;
    const char* text;
  };
  const Case cases[] = {
      {0, "Unknown error"},
      {1, "key"},
      {8, "'key' is not a valid directory name"},
      {36, "CRegistryHelper: Cannot get value for key key"},
      {37, "CRegistryHelper: Cannot set value for keykey"},
      {52, "Cannot get disk free information for directory 'key'."},
      {53, "Error code 0x35 without known error code"},
      {-1, "Error code 0xffffffff without known error code"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(CHvkSuppException(c.code, "key").what(), std::string("CHvkSuppException::") + c.text);
  }
  EXPECT_STREQ(CHvkException("CParser", "no digits", "Parse", "a.cpp", 3).what(),
               "CParser::no digits in line 3 of file a.cpp in function Parse");
}

}  // namespace
}  // namespace ZELM::HVK::GENERIC
