/*
 * Checks the table of explanations as a whole, by counting, and in samples, by their exact texts;
 * a last test checks that logging keeps nothing. Both tests of the table go through Explained,
 * which calls ErrorExplanation() and holds what it wrote.
 */
#include "qtx/foundation/QTXError.h"

#include <gmock/gmock.h>

#include <map>

namespace ZELM::QTX {
namespace {

struct Explained {
  CQTXError::ERRORTYPE severity = CQTXError::ERRORTYPE_NONE;
  // Filled beforehand, so that a text that the call leaves untouched shows up as "old".
  std::string name = "old", message = "old", internalMessage = "old";

  explicit Explained(int code) {
    CQTXError::ErrorExplanation(code, severity, name, message, internalMessage);
  }
};

TEST(QTXError, ExplainsEveryCode) {
  std::map<CQTXError::ERRORTYPE, int> codes;
  // Numbers that are no code are tried too, negative ones among them; the name they get tells them
  // apart, and they must not be counted.
  for (int code = -10; code <= 10000; ++code) {
    const Explained explained(code);
    if (explained.name == "ERRORCODE_DOESNT_EXIST!") {
      EXPECT_EQ(explained.severity, CQTXError::ERRORTYPE_ERROR);
      EXPECT_EQ(explained.message, "This errorcode doesn't exist!");
      EXPECT_EQ(explained.internalMessage, "This errorcode doesn't exist!");
    } else {
      ++codes[explained.severity];
    }
  }
  // The map is ordered by severity, so the pairs must stand in that order. Together they make 363
  // codes; adding a code in this range to the list, removing one or changing its severity alters a
  // count here.
  EXPECT_THAT(codes, testing::ElementsAre(testing::Pair(CQTXError::ERRORTYPE_NONE, 2),
                                          testing::Pair(CQTXError::ERRORTYPE_NOTICE, 13),
                                          testing::Pair(CQTXError::ERRORTYPE_WARNING, 20),
                                          testing::Pair(CQTXError::ERRORTYPE_ERROR, 328)));
}

TEST(QTXError, ExplainsSelectedCodes) {
  struct Case {
    int code;
    CQTXError::ERRORTYPE severity;
    const char *name, *message, *internalMessage;
  };
  // A null message means that the texts of this code are not compared; an empty one is compared
  // and must be empty. The blank at the end of the texts for 1980 belongs to them.
  const Case cases[] = {
      {CQTXError::UNKNOWN, CQTXError::ERRORTYPE_ERROR, "UNKNOWN", "unspecified error",
       "internal error"},
      {157, CQTXError::ERRORTYPE_ERROR, "LOCKMASS_WRONGSPECTRUMTYPE",
       "lock mass calibration needs line spectra",
       "internal error, line spectra required for lock mass calibration"},
      {605, CQTXError::ERRORTYPE_NONE, "PERIOTAB_PARSE_ATOMDEF", nullptr, nullptr},
      {611, CQTXError::ERRORTYPE_ERROR, "PERIOTAB_ATOM_INVALID_USERDEFINITION5",
       "invalid isotope definition for atom (5)", "invalid isotope definition for atom"},
      {1400, CQTXError::ERRORTYPE_ERROR, "ENHSUMPEAKFINDER_NOCALIB", "", ""},
      {1820, CQTXError::ERRORTYPE_NOTICE, "COMBINATORIALTOOLS_NOTHING_FOUND",
       "no result obtained, might be expected", "no result obtained, might be possible"},
      {1980, CQTXError::ERRORTYPE_ERROR, "SEQUENCE_WRONG_PARAMETERCLASS",
       "Parameter class cannot be used ", "Parameter class cannot be used "},
      {4202, CQTXError::ERRORTYPE_WARNING, "CSTATISTICAL_TESTS_ZERO_VARIANCE", nullptr, nullptr},
      {4600, CQTXError::ERRORTYPE_ERROR, "CSUMFORMULA_PARSING",
       "the given formula can not be parsed", "syntax error within formula"},
      {9999, CQTXError::ERRORTYPE_ERROR, "DUMMY", "DUMMY", "DUMMY"},
  };
  for (const Case& expected : cases) {
    const Explained explained(expected.code);
    EXPECT_EQ(explained.severity, expected.severity) << expected.code;
    EXPECT_EQ(explained.name, expected.name);
    if (expected.message != nullptr) {
      EXPECT_EQ(explained.message, expected.message);
      EXPECT_EQ(explained.internalMessage, expected.internalMessage);
    }
  }
}

TEST(QTXError, LoggingLeavesNoTrace) {
  // Neither the level nor the logged text is kept: the getters still give 0 and an empty string.
  CQTXError::Set_CQTXErrorLogLevel(5);
  CQTXError::Log(0, "Opening <%s> failed", "spectrum");
  EXPECT_EQ(CQTXError::Get_CQTXErrorLogLevel(), 0);
  EXPECT_EQ(CQTXError::Get_CQTXErrorLogString(), "");
}

}  // namespace
}  // namespace ZELM::QTX
