/*
 * Tests that an area model survives the way through XML, which missing elements count as errors,
 * and what copies of a model share. FullModel supplies the model, TextOf turns it into text and
 * Read builds a model from text. Models have no comparison of their own, so equal text stands for
 * equal settings.
 */
#include "qtx/classification/preparation/ClassificationModelPrep.h"

#include <gmock/gmock.h>

#include "qtx/classification/ClassificationModel.h"
#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using Area = CClassificationModelPrepArea;
using Parameter = CClassificationPrepParameterArea;

Area FullModel() {
  Area area({1000.1, 2000.2}, 5000.0, Parameter::USER_RESOLUTION);
  // NaN, 1e300 and 1/3 are values that a text form easily spoils. Below, two windows but a single
  // mass cover a PEAK without a mass.
  area.Set_Normalization({0.1, 1e300}, {std::nan(""), 1.0 / 3.0}, Parameter::AUTO_SCALING);
  area.Set_Masses({999.0, 1999.0}, {1001.0, 2001.0}, {1000.0}, Parameter::ZERO_LEVEL);
  area.Set_BaselineType(Parameter::TOP_HAT_BASELINE);
  area.Set_SegmentWidth(123.456);
  area.Set_CentroidMultiplePeaks(true);
  area.Set_SinglePeakApproach(true);
  area.Set_UsePeakAreas(true);
  area.Set_ThresholdSignal2Noise(4.5);
  area.Set_RelativeThresholdBasePeak(1.5);
  return area;
}

std::string TextOf(const Area& area) {
  CMarkupSTL document;
  // The model adds itself to the current element, so there has to be one.
  document.AddElem("ROOT");
  area.GetAsXML(document);
  return document.GetChildSubDoc();
}

Area Read(const std::string& text, CQTXError::ERRORCODES& error) {
  CMarkupSTL document(text.c_str());
  // The constructor turns only QTX_OK into the error of a missing element, so this must be set
  // first.
  error = CQTXError::QTX_OK;
  return Area(document, error);
}

TEST(ClassificationModelPrep, ComesBackFromItsDocument) {
  CQTXError::ERRORCODES error;
  Area area = Read(TextOf(FullModel()), error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_THAT(area.Get_AverageVector(), ElementsAre(0.1, 1e300));
  EXPECT_THAT(area.Get_StdDevVector(), ElementsAre(testing::IsNan(), 1.0 / 3.0));
  EXPECT_EQ(area.Get_SegmentWidth(), 123.46);
  EXPECT_EQ(area.Get_MaximalPeakShift(), 0.0);  // not the resolving power
  // Covers the settings that are not checked one by one. The segment width agrees too, as 123.46
  // and 123.456 are written alike.
  EXPECT_EQ(TextOf(area), TextOf(FullModel()));
}

TEST(ClassificationModelPrep, TellsWhichElementsItCannotDoWithout) {
  const auto errorWithout = [](const std::string& tag) {
    std::string text = TextOf(FullModel());
    const std::size_t start = text.find("<" + tag + ">");
    // The 3 counts the characters of "</" and ">": for START the closing tag has 5 + 3 = 8. Only
    // the first match goes, which for LIST_OF_PEAKS is the one inside NORMALIZATION.
    text.erase(start, text.find("</" + tag + ">") + tag.size() + 3 - start);
    CQTXError::ERRORCODES error;
    Read(text, error);
    return error;
  };
  for (const char* tag : {"NORMALIZATION_TYPE", "LIST_OF_PEAKS", "AVERAGE", "STDDEV",
                          "INTEGRATION_TYPE", "PEAK_WIDTH", "PEAK_SHIFT", "SEGMENT_WIDTH",
                          "CENTROID_MULTIPLE_PEAKS", "LIST_OF_REFERENCE_MASSES", "START", "END"}) {
    EXPECT_EQ(errorWithout(tag), CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING) << tag;
  }
  for (const char* tag : {"NORMALIZATION", "PEAK_WIDTH_APPROACH", "BASELINE_TYPE", "THRESHOLDSN",
                          "SINGLE_PEAK_APPROACH", "RELTHRESHBASEPEAK", "USE_PEAK_AREAS"}) {
    EXPECT_EQ(errorWithout(tag), CQTXError::QTX_OK) << tag;
  }
}

TEST(ClassificationModelPrep, CopiesOfAModelShareTheNoiseAlone) {
  Area area = FullModel();
  area.Set_IntensitiesForNoiseSpectrum({{1.0, 2.0}});
  CClassificationModel model;
  model.Set_ModelPrep(&area);
  // Handing the model its own preparation must not lose the contents.
  model.Set_ModelPrep(model.Get_PreparationModel());
  const CClassificationModel copy = model;
  const auto& copied = dynamic_cast<const Area&>(*copy.Get_PreparationModel());
  EXPECT_NE(&copied, model.Get_PreparationModel());
  // Equal addresses prove sharing only because noise was set: models without any all return the
  // same empty vector.
  EXPECT_EQ(&copied.Get_IntensitiesForNoiseSpectrum(), &area.Get_IntensitiesForNoiseSpectrum());
  EXPECT_EQ(TextOf(copied), TextOf(area));
}

}  // namespace
}  // namespace ZELM::QTX
