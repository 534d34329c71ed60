/*
 * Checks the text of the area settings twice on one object: first with the defaults, compared as a
 * whole, then after some changes, compared only at its end. TextOf() gathers the text and also
 * tries a null stream each time.
 */
#include "qtx/classification/preparation/ClassificationPrepParameter.h"

#include <gmock/gmock.h>

#include <sstream>

namespace ZELM::QTX {
namespace {

using Area = CClassificationPrepParameterArea;

std::string TextOf(const CClassificationPrepParameter& parameter) {
  // Printing to no stream must simply return; a crash here fails the test before any text is
  // compared.
  parameter.PrintParameters(nullptr);
  std::ostringstream text;
  parameter.PrintParameters(&text);
  return text.str();
}

TEST(ClassificationPrepParameter, PrintsItsSettings) {
  Area area;
  area.Set_PeakWidthApproach(Area::USER_PEAK_WIDTH, 0.0);  // no width, so that it stays automatic
  EXPECT_EQ(TextOf(area),
            "Data Prepatation Parameters:\n\tMethod: area calculation\n"
            "\tRecalibration: yes (automatic determination of maximal peak shift)\n"
            "\tBaseline segment width: 400.00\n\tSN threshold: 5.00\n"
            "\tMinimal peak height: 0.00 % of maximal peak\n\tCentroid over multiple peaks: no\n"
            "\tIntegration: end point level\n\tBaseline: hierarchical baseline\n"
            "\t used peak width determination approach \n\t Automatic peak width determination\n"
            "\tNormalization: zero-one spectrum\n");

  area.Set_SinglePeakApproach(true);
  // 800 is above 0, so the approach is kept. The value is streamed without FormatFixed(), hence
  // "800" and not "800.00" below.
  area.Set_PeakWidthApproach(Area::USER_RESOLUTION, 800.0);
  // One past the last method. The enumeration has int as its fixed underlying type, so 5 is a
  // valid value for it.
  area.Set_NormalizationMethod(Area::NORMALIZATION_METHOD(5));
  EXPECT_THAT(TextOf(area),
              testing::EndsWith("\t  - with peak areas\n\t  - binnung using bin size 1500 ppm\n"
                                "\t used peak width determination approach \n"
                                "\t User setting for peak resolution: 800\n"
                                "\tNormalization: not defined\n"));
}

}  // namespace
}  // namespace ZELM::QTX
