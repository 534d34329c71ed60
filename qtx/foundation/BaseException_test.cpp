/*
 * Pins down what a handler gets to see: names, descriptions and identifiers from a table, then
 * what ThrowMe() keeps and what it drops.
 */
#include "qtx/foundation/BaseException.h"

#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

TEST(BaseException, FactoriesNameAndDescribeTheFault) {
  using namespace Exception;
  struct Case {
    // Derived exceptions are sliced to the base when stored here. That does no harm, as the name,
    // description and identifier compared below all live in CBaseException.
    CBaseException exception;
    const char *name, *description;
    int id;
  };
  // The range entry shows the rounding to six significant digits: 1.23456789 becomes 1.23457 and
  // 1e9 becomes 1e+09.
  const Case cases[] = {
      {CBaseException(), "BaseException", "unspecified error", 0},
      {CNullPointer("a.cpp", 1), "Null Pointer", "", 20},
      {COutOfMemory("a.cpp", 1, 800), "Out Of Memory",
       "unable to allocate enough memory (size = 800 bytes) ", 0},
      {MakeIndexUnderflow("a.cpp", 1, 0, 5), "Index Underflow",
       "The index was to small : 0 (size = 5)", 8},
      {MakeIndexOverflow("a.cpp", 1, 7, 5), "Index Overlow",
       "The index was to large : 7 (size = 5)", 9},
      {MakeOutOfSpecifiedRange("a.cpp", 1, 1.23456789, 0, 1e9), "Out of Specified Range",
       "'1.23457' should be between '0' and '1e+09'!", 17},
      {MakeInvalidValue("a.cpp", 1, "x", "Use y."), "Invalid Value",
       "The value `x' was used but is not valid! Use y.", 17},
      {MakeBufferOverflow("a.cpp", 1), "Buffer Overflow",
       "may result in a memory access exception and program termination", 25},
      {MakeFileEmpty("a.cpp", 1, "f"), "File Not Readable", "The file `f' is empty.", 37},
      {MakeIllegalPosition("a.cpp", 1, 1.5, 2, -3), "Illegal Position", "(1.5,2,-3)", 39},
      {MakeParseError("a.cpp", 1, "line 3", "Missing tag"), "Parse Error", "Missing tag in line 3.",
       40},
  };
  for (const Case& expected : cases) {
    EXPECT_EQ(expected.exception.GetExceptionName(), expected.name);
    EXPECT_STREQ(expected.exception.what(), expected.description);
    // The name is printed on failure to show which entry of the table broke.
    EXPECT_EQ(expected.exception.GetID(), expected.id) << expected.name;
  }
}

TEST(BaseException, ThrowMeKeepsThePlaceButNotTheDerivedClass) {
  const Exception::CFileException missing = Exception::MakeFileNotFound("io.cpp", 12, "run.d");
  EXPECT_EQ(missing.getFilename(), "run.d");
  try {
    // Handlers are tried in order, so the derived class has to come first. Behind the base handler
    // it could never be reached, and a preserved type would go unnoticed.
    missing.ThrowMe();
  } catch (const Exception::CFileException&) {
    FAIL();
  } catch (const Exception::CBaseException& caught) {
    EXPECT_EQ(caught.GetExceptionSourceFileName(), "io.cpp");
    EXPECT_EQ(caught.GetExceptionSourceLine(), 12u);
    EXPECT_EQ(caught.GetID(), 35);
  }
}

}  // namespace
}  // namespace ZELM::QTX
