/*
 * Checks the XML helpers on small documents in memory: one test writes with XmlWriter and reads
 * the text back with XmlReader, one compares the text that StoredDouble gives, and one reads a
 * literal document out of order to show how searching, number parsing and error keeping interact.
 */
#include "qtx/foundation/xml/internal/XmlElements.h"

#include <gmock/gmock.h>

#include <limits>

namespace ZELM::QTX::internal {
namespace {

using testing::ElementsAre;
using testing::IsNan;
constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(XmlElements, ValuesAndListsComeBack) {
  CMarkupSTL document;
  document.AddElem("ROOT");
  const XmlWriter out(document, 25);
  out.Value("INDEX", 4294967295u);
  out.Element("INNER", [&] { out.Value("FLAG", true); });
  // The last entry is NaN. The vector that receives the list starts with 5.0, which has to be gone
  // afterwards.
  out.List("LIST", "DATA", std::vector{0.1, -1.7e308, -kInfinity, kInfinity - kInfinity});
  EXPECT_THAT(document.GetDoc(), testing::HasSubstr("<INDEX>-1</INDEX>"));

  CMarkupSTL stored(document.GetDoc().c_str());
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  const XmlReader in(stored, error);
  unsigned int index = 0;
  bool flag = false;
  std::vector<double> values = {5.0};
  in.Required("INDEX", index);
  in.RequiredElement("INNER", [&] { in.Required("FLAG", flag); });
  in.RequiredList("LIST", "DATA", values);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(index, 4294967295u);
  EXPECT_TRUE(flag);
  EXPECT_THAT(values, ElementsAre(0.1, -1.7e308, -kInfinity, IsNan()));
}

TEST(XmlElements, DecimalsWipeOutNoValue) {
  EXPECT_EQ(StoredDouble(1.0 / 3.0, 6), "0.333333");
  // Six decimals would round this value to zero, so more digits are expected.
  EXPECT_EQ(StoredDouble(-1.5e-7, 6), "-0.00000015");
  EXPECT_EQ(StoredDouble(0.0, 6), "0.000000");
}

TEST(XmlElements, SearchesGoForwardAndTheFirstFailureStays) {
  CMarkupSTL document("<R><A>1</A><B> +12 Da</B><C>99999999999</C><D>nan</D><D>info</D></R>");
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  const XmlReader in(document, error);
  int a = -1, b = 0, c = 0;
  EXPECT_TRUE(in.Required("B", b));
  // The search for B has gone past A, so A is not found and keeps -1. Only the required search
  // records an error, which Note with QTX_OK must not clear.
  EXPECT_FALSE(in.Optional("A", a));
  EXPECT_TRUE(in.IsSound());
  EXPECT_FALSE(in.Required("A", a));
  EXPECT_TRUE(in.Required("C", c));
  in.Note(CQTXError::QTX_OK);
  EXPECT_THAT((std::vector{a, b, c}), ElementsAre(-1, 12, 2147483647));
  EXPECT_THAT(in.Values<double>("D"), ElementsAre(0.0, 0.0));
  EXPECT_EQ(error, CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING);
}

}  // namespace
}  // namespace ZELM::QTX::internal
