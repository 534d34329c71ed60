/*
 * Sends the planes of a support vector machine through the text of an XML document and checks that
 * they return intact, or are refused when their lists contradict each other. Both tests go through
 * WrittenAndRead, whose error code and returned object tell the outcome. Contradictory lists are
 * still expected to be written, and the refusal to come from the constructor that reads.
 */
#include "qtx/classification/methods/ClassificationModelMethodSVM.h"

#include <gmock/gmock.h>

#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX {
namespace {

using Planes = CClassificationModelMethodSVM;

Planes WrittenAndRead(const Planes& planes, CQTXError::ERRORCODES& error) {
  CMarkupSTL written, read;
  written.AddElem("ROOT");
  written.AddChildElem("MODEL");
  planes.GetAsXML(written);
  read.SetDoc(written.GetDoc().c_str());
  read.FindElem("ROOT");
  // Each step enters the element it has found, so that the constructor starts inside
  // CLASSIFICATION_SVM.
  for (const char* tag : {"MODEL", "CLASSIFICATION_SVM"}) {
    EXPECT_TRUE(read.FindChildElem(tag) && read.IntoElem());
  }
  return Planes(read, error);
}

TEST(PlanesOfSVM, SurviveTheirDocument) {
  CQTXError::ERRORCODES error;
  Planes planes;
  // With six fixed decimals 1e-7 would return as 0, whereas 0.12345678 may be rounded to 0.123457.
  planes.SetDataForLinearMode({{1e-7, 0.12345678}, {-2.0, 3.0}}, {0.5, -0.25});
  const Planes linear = WrittenAndRead(planes, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(linear.GetWeightVectors(), (Planes::Rows{{1e-7, 0.123457}, {-2.0, 3.0}}));
  EXPECT_EQ(linear.GetBiasTerms(), planes.GetBiasTerms());

  CClassificationKernelParameter kernel;
  kernel.SetPolynomialKernel(0.5, 2.0, 3.0);
  planes.SetDataForKernelMode({{{1, 2}, {3, 4}}, {{5, 6}}}, {{1, -1}, {2}}, {0, 1}, kernel);
  const Planes curved = WrittenAndRead(planes, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(curved.GetSupportVectors(), planes.GetSupportVectors());
  EXPECT_EQ(curved.GetSupportVectorAlphas(), planes.GetSupportVectorAlphas());
  EXPECT_EQ(curved.GetKernelParameters(), kernel);
}

TEST(PlanesOfSVM, AreRefusedWhenTheirListsDoNotFit) {
  // The first one stays empty, because a machine without planes has to be refused as well.
  std::vector<Planes> faulty(8);
  faulty[1].SetDataForLinearMode({{1.0}}, {0.0, 0.0});
  faulty[2].SetDataForLinearMode({{1.0}, {1.0}}, {0.0});
  faulty[3].SetDataForLinearMode({{1.0}, {1.0, 2.0}}, {0.0, 0.0});
  // The second group has neither support vectors nor alphas, though its bias is there.
  faulty[4].SetDataForKernelMode({{{1.0}}, {}}, {{1.0}, {}}, {0.0, 0.0}, {});
  faulty[5].SetDataForKernelMode({{{1.0}}}, {{1.0}, {1.0}}, {0.0, 0.0}, {});
  faulty[6].SetDataForKernelMode({{{1.0}, {2.0}}}, {{1.0}}, {0.0}, {});
  // Here each group fits its alphas, but the vectors of the two groups differ in length.
  faulty[7].SetDataForKernelMode({{{1.0}}, {{1.0, 2.0}}}, {{1.0}, {1.0}}, {0.0, 0.0}, {});
  for (const Planes& planes : faulty) {
    CQTXError::ERRORCODES error;
    EXPECT_FALSE(WrittenAndRead(planes, error).FeatureCount());
    EXPECT_EQ(error, CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING) << &planes - faulty.data();
  }
}

}  // namespace
}  // namespace ZELM::QTX
