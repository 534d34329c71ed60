/*
 * Checks the numbers computed from class names, the names found again by number, and the codes
 * thrown when a version has no numbers.
 */
#include "qtx/foundation/MagicNumber.h"

#include <gtest/gtest.h>

#include "qtx/foundation/HvkException.h"

namespace ZELM::HVK::GENERIC {
namespace {

TEST(MagicNumber, ComesFromTheClassName) {
  EXPECT_EQ(CMagicNumber("abc").Value(), 0xBFA02463);
  // 0x41 rotated left by one bit is 0x82; the last digit is the length, 1.
  EXPECT_EQ(CMagicNumber("A").Value(), 0xBFA00821);
  EXPECT_EQ(CMagicNumber("").Value(), 0xBFA00000);
  EXPECT_EQ(CMagicNumber(nullptr).Value(), 0xBFA00000);
  EXPECT_EQ(CMagicNumber("CSingleIonProperties").ClassName(), "CSingleIonProperties");
  EXPECT_EQ(CMagicNumber::ClassName(0xBFA06EE4), "CSingleIonProperties");
  EXPECT_EQ(CMagicNumber::ClassName(42), "<unknown number>");
}

// Returns the code that the call throws, or -1, which no test expects, when it throws nothing.
int CodeOf(const auto& call) {
  try {
    call();
  } catch (const CHvkSuppException& exception) {
    return exception.GetCode();
  }
  return -1;
}

TEST(VersionNumber, HasItsNumbersOrThrows) {
  const CVersionNumber version(1, 2), none;
  EXPECT_EQ(version.AsLong(), 0x00010002u);
  EXPECT_EQ(version.AsString(), "1.2");
  // 0x00020000 is greater than 0x0001FFFF.
  EXPECT_TRUE(CVersionNumber(2, 0) > CVersionNumber(1, 65535));
  EXPECT_TRUE(version == CVersionNumber(1, 2));
  EXPECT_TRUE(none == none);

  EXPECT_EQ(CodeOf([&] { none.AsString(); }), 26);
  // This comparison goes through AsLong(), so it reports the code of that method and not the one
  // for comparing.
  EXPECT_EQ(CodeOf([&] { (void)(version > none); }), 27);
  EXPECT_EQ(CodeOf([&] { none.GetMajorNumber(); }), 28);
  EXPECT_EQ(CodeOf([&] { none.GetMinorNumber(); }), 29);
  EXPECT_EQ(CodeOf([&] { (void)(version == none); }), 30);
}

}  // namespace
}  // namespace ZELM::HVK::GENERIC
