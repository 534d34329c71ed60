/*
 * Checks the texts that what() returns, for rows across the table of messages and for codes just
 * outside it.
 */
#include "qtx/foundation/HvkException.h"

#include <gtest/gtest.h>

#include <string>

namespace ZELM::HVK::GENERIC {
namespace {

TEST(HvkException, PutsTheArgumentIntoTheMessage) {
  struct Case {
    int code;
    const char* text;
  };
  // Codes 36 and 37 differ in the blank before '%'; 53 and -1 lie just beyond the two ends of the
  // table.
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
  // With line and function both known, both follow the message.
  EXPECT_STREQ(CHvkException("CParser", "no digits", "Parse", "a.cpp", 3).what(),
               "CParser::no digits in line 3 of file a.cpp in function Parse");
}

}  // namespace
}  // namespace ZELM::HVK::GENERIC
