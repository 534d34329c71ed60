/*
 * Checks the kernel values against hand-worked numbers, the round trip through XML, the error
 * codes for damaged documents and the printed text. Each test builds its own kernels, so none
 * depends on another.
 */
#include "qtx/classification/methods/ClassificationKernelParameter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX {
namespace {

using Kernel = CClassificationKernelParameter;

TEST(KernelParameter, FollowsTheFormulas) {
  const std::vector<double> x = {1.0, 2.0}, y = {3.0, -1.0};
  Kernel kernel;
  EXPECT_EQ(kernel.Kernel(x, y, -1, -1, 0.5), 1.5);
  // The gamma of -2 turns into the default 1, and x·y = 3 - 2 = 1, so the base is 1 · 1 + 0.5 =
  // 1.5.
  kernel.SetPolynomialKernel(-2.0, 0.5, 3.0);
  EXPECT_DOUBLE_EQ(kernel.Kernel(x, y, -1, -1, 0.0), 1.5 * 1.5 * 1.5);
  kernel.SetRadialBasisFunctionKernel(0.1);
  EXPECT_DOUBLE_EQ(kernel.Kernel(x, y, 0, 1, 0.0), std::exp(-1.3));
  kernel.SetTanimotoKernel(true);
  EXPECT_DOUBLE_EQ(kernel.Kernel(x, y, -1, -1, 0.0), 1.0 / 14.0);
  // Scaling both vectors scales the three products alike, so the ratio stays 1 / 14 though the
  // denominator is only 14e-8.
  EXPECT_DOUBLE_EQ(kernel.Kernel({1e-4, 2e-4}, {3e-4, -1e-4}, -1, -1, 0.0), 1.0 / 14.0);
  EXPECT_EQ(kernel.Kernel({0.0}, {0.0}, -1, -1, 0.0), 0.0);

  kernel.SetLinearKernel(true);
  // The planted 7 differs from the true x·x = 5 and so reveals the source: number 0 is in the
  // list, number 1 is past its end.
  kernel.SetPrecomputedSelfInnerProducts({7.0});
  EXPECT_EQ(kernel.Kernel(x, x, 0, 0, 0.0), 7.0);
  EXPECT_EQ(kernel.Kernel(x, x, 1, 1, 0.0), 5.0);
}

TEST(KernelParameter, GammaSurvivesTheDocument) {
  // With six decimals 1e-9 and 1.234567e-300 would read back as zero.
  for (const double gamma : {0.5, 0.333333, 1e-9, 1.234567e-300}) {
    Kernel kernel;
    kernel.SetRadialBasisFunctionKernel(gamma);
    CMarkupSTL document("<A><B/></A>");
    document.FindElem();
    document.FindChildElem();
    kernel.GetAsXML(document);
    EXPECT_EQ(document.GetDoc().find(">0.500000<") != std::string::npos, gamma == 0.5);
    // Two steps inward make the written kernel the current element, where SetFromXML() reads.
    document.IntoElem();
    document.IntoElem();
    CQTXError::ERRORCODES error;
    EXPECT_EQ(Kernel(document, error), kernel);
    EXPECT_EQ(error, CQTXError::QTX_OK);
  }
}

TEST(KernelParameter, RefusesDamagedDocuments) {
  // In the last text gamma is bad and r and dimension are absent; the gap wins.
  for (const auto& [text, code] : std::vector<std::pair<const char*, int>>{
           {"<K/>", 3605},
           {"<K><KERNELTYPE>4</KERNELTYPE></K>", 3605},
           {"<K><KERNELTYPE>2</KERNELTYPE><GAMMA>-1</GAMMA></K>", 3642},
           {"<K><KERNELTYPE>1</KERNELTYPE><GAMMA>-1</GAMMA></K>", 3605}}) {
    CMarkupSTL document(text);
    document.FindElem();
    EXPECT_EQ(Kernel().SetFromXML(document), code) << text;
  }
}

TEST(KernelParameter, ShowsTheConstantsOfItsKernelAlone) {
  Kernel kernel;
  kernel.SetPolynomialKernel(0.5, 2.0, 3.0);
  double gamma = 0.0;
  EXPECT_EQ(kernel.GetRBFParameters(gamma), 3642);
  std::ostringstream text;
  text << kernel;
  EXPECT_EQ(text.str(),
            "Kerneltype   : 1\nGamma        : 0.5\nRBF Parameter: 2\nDimension Par: 3\n");
}

}  // namespace
}  // namespace ZELM::QTX
