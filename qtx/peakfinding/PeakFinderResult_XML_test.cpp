/*
 * Tests the XML form of a peak list: the exact text, its independence of the stream's locale, the
 * way back into a list, text with another layout, and the error codes. Write and Read put string
 * streams around GetAsXML and GetPeaksFromXML, so that the tests can work with plain strings.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/testing/GermanLocale.h"

namespace ZELM::QTX {
namespace {

// The resolution of this peak is 1500.25 / 0.05 = 30005.
CPeakFinderResult OnePeak() {
  tagPeakFinderResult peak;
  peak.Set_Mass(1500.25);
  peak.Set_Width(0.05);
  peak.Set_Intensity(2000.0);
  peak.Set_SNRatio(12.5);
  CPeakFinderResult list;
  list.push_back_PeakItem(peak);
  return list;
}

std::string Write(const CPeakFinderResult& list, bool withWidthAndSNRatio, std::string creator) {
  std::ostringstream out;
  list.GetAsXML(out, withWidthAndSNRatio, 1, creator);
  return out.str();
}

CQTXError::ERRORCODES Read(CPeakFinderResult& list, const std::string& text) {
  std::istringstream in(text);
  return list.GetPeaksFromXML(in);
}

TEST(PeakListXML, HasAnElementForEveryKnownValue) {
  const std::string start =
      "<?xml version=\"1.0\"?>\n<pklist creator=\"X\">\n<pk>\n<meth>1</meth>\n<type>0</type>\n"
      "<mass>1500.25</mass>\n<absi>2000</absi>\n<reso>30005</reso>\n";
  EXPECT_EQ(Write(OnePeak(), false, "X"), start + "</pk>\n</pklist>\n");
  EXPECT_EQ(Write(OnePeak(), true, "X"),
            start + "<fwhm>0.05</fwhm>\n<sn>12.5</sn>\n</pk>\n</pklist>\n");
}

// The method stays 17 instead of the hexadecimal 11, because it is turned into text before it
// reaches the stream. The mass obeys the scientific flag, with 12 digits behind the point.
TEST(PeakListXML, FollowsTheFormatOfTheStreamButNotItsLocale) {
  std::ostringstream out;
  const std::locale german = internal::GermanLocale();
  out.imbue(german);
  out << std::scientific << std::hex;
  OnePeak().GetAsXML(out, false, 17, "X");
  EXPECT_NE(out.str().find("<meth>17</meth>"), std::string::npos);
  EXPECT_NE(out.str().find("<mass>1.500250000000e+03</mass>"), std::string::npos);
  EXPECT_EQ(out.precision(), 12);
  EXPECT_EQ(out.getloc(), german);
}

TEST(PeakListXML, IsReadBackBehindThePeaksOfTheList) {
  CPeakFinderResult list = OnePeak();
  EXPECT_EQ(Read(list, Write(OnePeak(), false, "\"A\" & <B>")), CQTXError::QTX_OK);
  ASSERT_EQ(list.Size(), 2u);
  EXPECT_EQ(list.Get_XValue(1), 1500.25);
  EXPECT_EQ(list.Get_Intensity(1), 2000.0);
  // The text was written without a width element, so the width comes from 1500.25 / 30005 and may
  // differ in the last digits. The signal-to-noise ratio isn't read at all.
  EXPECT_DOUBLE_EQ(list.Get_Width(1), 0.05);
  EXPECT_TRUE(std::isnan(list.Get_SNRatio(1)));
}

// The first peak has its mass broken over two lines, and its width 2 wins over the resolution 9.
// In the second, the intensity stands before the mass, where the search no longer looks, and the
// resolution 0 makes the width 200 / 0, which is infinity.
TEST(PeakListXML, ReadsFilesOfOtherPrograms) {
  CPeakFinderResult list;
  EXPECT_EQ(
      Read(list,
           "<?xml version=\"1.0\"?>\r\n<pklist\r\ncreator=\"X\">\r\n<note/>"
           "<pk><mass> 10\r\n0.5 Da</mass><absi>1.#INF</absi><fwhm>2</fwhm><reso>9</reso></pk>"
           "<pk><absi>7</absi><mass>200</mass><reso>0</reso></pk></pklist>"),
      CQTXError::QTX_OK);
  ASSERT_EQ(list.Size(), 2u);
  EXPECT_EQ(list.Get_XValue(0), 100.5);
  EXPECT_EQ(list.Get_Intensity(0), HUGE_VAL);
  EXPECT_EQ(list.Get_Width(0), 2.0);
  EXPECT_TRUE(std::isnan(list.Get_Intensity(1)));
  EXPECT_EQ(list.Get_Width(1), HUGE_VAL);
}

// In the last case the second peak lacks a mass: the first one stays in the list, and the third is
// never reached.
TEST(PeakListXML, TellsWhatIsMissing) {
  const struct {
    const char* text;
    CQTXError::ERRORCODES error;
    unsigned int size;
  } cases[] = {
      {"", CQTXError::XML_CONVERSION_FAILED, 0},
      {"no markup", CQTXError::XML_CONVERSION_FAILED, 0},
      {"<other/>", CQTXError::XML_ELEMENT_MISSING, 0},
      {"<pklist></pklist>", CQTXError::QTX_OK, 0},
      {"<pklist><pk><mass>1</mass></pk><pk><absi>2</absi></pk><pk><mass>3</mass></pk></pklist>",
       CQTXError::XML_ELEMENT_MISSING, 1},
  };
  for (const auto& c : cases) {
    CPeakFinderResult list;
    EXPECT_EQ(Read(list, c.text), c.error) << c.text;
    EXPECT_EQ(list.Size(), c.size) << c.text;
  }
}

}  // namespace
}  // namespace ZELM::QTX
