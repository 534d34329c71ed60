/*
 * Checks that a codebook survives reading and writing, that it refuses unfitting documents, and
 * that the helpers for a training give the right rows and numbers. The small functions at the top
 * nest tags into such documents, and Read feeds them to a codebook.
 */
#include "qtx/classification/methods/ClassificationMethodLVQ.h"

#include <gmock/gmock.h>

#include <sstream>

#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX {
namespace {

std::string Tagged(const std::string& tag, const std::string& contents) {
  return "<" + tag + ">" + contents + "</" + tag + ">";
}

std::string Member(const std::vector<std::string>& values) {
  std::string data;
  for (const std::string& value : values) data += Tagged("DATA", value);
  return Tagged("MEMBER", data);
}

std::string Document(const std::string& labels, const std::string& prototypes) {
  return Tagged("ROOT", Tagged("LVQ_CODEBOOK", Tagged("LVQ_CODEBOOK_LABELS", labels) +
                                                   Tagged("LVQ_PROTOTYPES", prototypes)));
}

// Moves to the root element first, where SetFromXML expects to start. The reader must come back
// there after a refusal as well as after a success.
CQTXError::ERRORCODES Read(const std::string& text, CClassificationLVQCodebook<double, int>& book) {
  CMarkupSTL document;
  document.SetDoc(text.c_str());
  document.FindElem();
  const CQTXError::ERRORCODES error = book.SetFromXML(document);
  EXPECT_EQ(document.GetTagName(), "ROOT");
  return error;
}

TEST(LVQCodebook, WritesWhatItHasRead) {
  // The prototypes already have the six decimals that the writer gives them, so the texts can be
  // compared directly.
  const std::string text = Document(
      Member({"0", "-1"}), Member({"1.500000", "2.000000"}) + Member({"-3.000000", "0.123457"}));
  CClassificationLVQCodebook<double, int> book;
  ASSERT_EQ(Read(text, book), CQTXError::QTX_OK);
  CMarkupSTL document;
  document.AddElem("ROOT");
  // Writes from a copy, which must carry the labels and prototypes too.
  CClassificationLVQCodebook<double, int>(book).GetAsXML(document);
  std::string written = document.GetDoc();
  // The writer may lay out its elements with white space, which the expected text does not have.
  std::erase_if(written, [](unsigned char c) { return std::isspace(c); });
  EXPECT_EQ(written, text);
}

TEST(LVQCodebook, RefusesPrototypesThatDoNotFitTheLabels) {
  const std::string row = Member({"1", "2"}), two = Member({"0", "1"});
  // In turn: no codebook, an empty one, no labels in two forms, one prototype too few, one too
  // many, and prototypes of unequal length.
  for (const std::string& text :
       {Tagged("ROOT", ""), Tagged("ROOT", Tagged("LVQ_CODEBOOK", "")), Document("", row),
        Document(Member({}), row), Document(two, row), Document(two, row + row + row),
        Document(two, row + Member({"1"}))}) {
    CClassificationLVQCodebook<double, int> book;
    EXPECT_EQ(Read(text, book), CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING) << text;
  }
}

TEST(MethodLVQ, TurnsClassesIntoLabelledRows) {
  // The base is abstract, so the test has to supply a class ID, whose value plays no part here.
  struct Method : CClassificationMethodLVQ {
    E_KORVANT_METHOD GetClassID() const override { return E_KORVANT_METHOD{9}; }
  };
  // Covers an empty class and a short vector: the labels skip 1, and the row of 7 is filled with
  // zeros.
  const CClassificationDataContainer data({{{1, 2, 3}}, {}, {{4, 5, 6}, {7}}});
  // Both matrices start at another size, which must not survive.
  Method::Matrix training(5, 5), test(5, 5);
  std::vector<unsigned int> labels;
  Method().PrepareLVQData(data.GetData(), training, test, labels);
  EXPECT_THAT(labels, testing::ElementsAre(0, 2, 2));
  EXPECT_EQ(test.size1(), 0u);
  EXPECT_EQ(test.size2(), 3u);
  std::ostringstream text;
  PrintLabelledMatrix(text, training, LabelsFromContainer(data), 2);
  EXPECT_EQ(text.str(), "1,2 0\n4,5 2\n7,0 2\n");
}

TEST(MethodLVQ, RandomValuesStayInTheirRange) {
  std::vector<double> values(1000);
  std::ranges::generate(values, [] { return UniformRandom(2.0, 3.0); });
  const auto [lowest, highest] = std::ranges::minmax(values);
  // Each draw has a chance of about 1 in 30 to fall within 0.1 of a given end, so 1000 draws
  // practically always reach both.
  EXPECT_TRUE(2.0 <= lowest && lowest < 2.1 && 4.9 < highest && highest < 5.0);
  LVQVector<double> weights;
  RandomWeightVector(weights, 4, 0.01);
  EXPECT_NEAR(sum(weights), 1.0, 1e-15);
  // Before the division each weight lies between 0.25 and 0.26, and their sum between 1 and 1.04,
  // so no weight moves from 0.25 by as much as 0.01.
  EXPECT_NEAR(weights[3], 0.25, 0.01);
}

}  // namespace
}  // namespace ZELM::QTX
