/*
 * Takes CClassification through preparation, training, classification and export, and checks its
 * error codes on the way. The fixture provides two classes of four spectra that differ in the
 * second of their four values, 400 against 1200. Most tests add them, set a preparation parameter,
 * prepare, and then use Train or Exported to compare text.
 */
#include "qtx/classification/Classification.h"

#include <gmock/gmock.h>

#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
#include "qtx/testing/GermanLocale.h"
#include "qtx/testing/SampleSpectra.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Area = CClassificationPrepParameterArea;
using Export = CClassificationDataExportParameter;
using testing::ElementsAre;
constexpr auto kOK = CQTXError::QTX_OK;
constexpr auto kNoData = CQTXError::CCLASSIFICATION_SPECTRA_DATA;
constexpr auto kNoSettings = CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;

class Classification : public testing::Test {
 protected:
  Classification() {
    area.Set_PeakWidthApproach(Area::USER_PEAK_WIDTH, 3.5);
    area.Set_ThreshSN(20.0);
  }

  void AddSpectra(CClassification& target) const {
    target.Add_TrainingDataClass(&first, nullptr);
    target.Add_TrainingDataClass(&second, nullptr);
  }
  // The target needs prepared data first. The model comes back as XML, so that two trainings can
  // be compared as strings and a model can be rebuilt from the text.
  static std::string Train(CClassification& target) {
    target.Set_MethodParameter(CClassificationMethodParameterQuickClassifier());
    EXPECT_EQ(target.ApplyMethod(nullptr, nullptr, nullptr), kOK);
    std::string text;
    target.Get_Model().GetAsXML(text);
    return text;
  }
  std::string Exported(const Export& parameter, CQTXError::ERRORCODES expected = kOK) const {
    std::ofstream file(folder.Path("table"));
    // A German stream would write decimal commas, so the expected points show that the export does
    // not follow the locale of its stream.
    file.imbue(GermanLocale());
    EXPECT_EQ(classification.ExportData(parameter, file), expected);
    // A successful export closes the file, which also makes its text readable below; a failed one
    // must leave it open.
    EXPECT_EQ(file.is_open(), expected != kOK);
    return folder.Read("table");
  }

  ScratchFolder folder;
  // Must stay ahead of the two runs, whose initializers call it.
  SampleSpectra samples{.points = 800};
  HostRun first = samples.Measure({900, 400, 1500, 200}, 4);
  HostRun second = samples.Measure({900, 1200, 1500, 200}, 4);
  Area area;
  CClassification classification;
};

TEST_F(Classification, AStoredModelClassifiesFreshSpectra) {
  AddSpectra(classification);
  classification.Set_PreparationParameter(area);
  // Passes the object its own stored parameter, which must survive being replaced by itself.
  classification.Set_PreparationParameter(*classification.Get_PreparationParameter());
  ASSERT_EQ(classification.PrepareData(nullptr, nullptr, nullptr), kOK);
  CQTXError::ERRORCODES error;
  const CClassificationModel model(Train(classification), error);
  ASSERT_EQ(error, kOK);

  // Three new spectra made with the values of the second class, so the expected counts are 0 and
  // 3.
  const HostRun fresh = samples.Measure({900, 1200, 1500, 200}, 3);
  CClassification::Rows rows;
  CClassificationModel::Results results;
  std::vector<unsigned int> counts;
  unsigned int unclassified;
  ASSERT_EQ(model.PrepareData(&fresh, true, rows, nullptr, nullptr, nullptr, nullptr), kOK);
  ASSERT_EQ(model.Classify(rows, results, counts, unclassified, nullptr, nullptr), kOK);
  EXPECT_THAT(counts, ElementsAre(0, 3));
}

TEST_F(Classification, DamagedDocumentsGiveTheirFirstFailure) {
  AddSpectra(classification);
  classification.Set_PreparationParameter(area);
  classification.PrepareData(nullptr, nullptr, nullptr);
  const std::string text = Train(classification);
  // Damages the stored model by replacing each occurrence of a text, then returns the error of
  // reading it.
  const auto errorWith = [&](const std::string& old, const std::string& replacement) {
    std::string changed = text;
    // The search goes on behind the replacement. Otherwise a replacement that contains the old
    // text, such as a tag with a minus after it, would be found again without end.
    for (auto at = changed.find(old); at != changed.npos;
         at = changed.find(old, at + replacement.size())) {
      changed.replace(at, old.size(), replacement);
    }
    CQTXError::ERRORCODES error = CQTXError::UNKNOWN;
    const CClassificationModel model(changed, error);
    CClassification::Rows rows;
    // The return value is ignored: the call just has to come back from a model that may be
    // incomplete.
    model.PrepareData(&first, false, rows, nullptr, nullptr, nullptr, nullptr);
    return static_cast<int>(error);
  };
  EXPECT_EQ(errorWith("</CLASSIFICATION_MODEL>", ""), 3606);
  EXPECT_EQ(errorWith("CLASSIFICATION_MODEL", "MODEL"), 3605);
  EXPECT_EQ(errorWith("PEAK_SHIFT", "SHIFT"), 3605);
  EXPECT_EQ(errorWith("METHOD_QUICK", "METHOD_SLOW"), 3605);
  // With two classes the stored 2 becomes -2 here and 70002 in the next line; neither is accepted
  // as a count.
  EXPECT_EQ(errorWith("<NUMBER_OF_CLASSES>", "<NUMBER_OF_CLASSES>-"), 3606);
  EXPECT_EQ(errorWith("<NUMBER_OF_CLASSES>", "<NUMBER_OF_CLASSES>7000"), 3606);
  // Both tags are renamed, so the document stays well formed but has no class count.
  EXPECT_EQ(errorWith("NUMBER_OF_CLASSES", "CLASSES"), 1);
  EXPECT_EQ(errorWith("<END>", "<END>x</END><END>"), 1);
}

// An object that is prepared again and again must give the same data and the same model as a new
// one, with nothing left over from earlier settings.
TEST_F(Classification, ASecondPreparationIsLikeAFirst) {
  Area single = area;
  single.Set_SinglePeakApproach(true);
  // Recalibration is off in both settings, so that the plain PrepareData of the new objects can
  // match PrepareDataWithoutRecalibration.
  single.Set_UseReCalibration(false);
  single.Set_NormalizationMethod(Area::AUTO_SCALING);
  area.Set_UseReCalibration(false);
  CClassification::CalibratorTable calibrators;
  CClassificationModel model;
  AddSpectra(classification);
  classification.Set_PreparationParameter(area);
  ASSERT_EQ(classification.Recalibrate(calibrators, model, nullptr, nullptr), kOK);
  // The order covers a change of settings, a repetition of the same ones and the way back to the
  // first.
  for (const Area* parameter : {&area, &single, &single, &area}) {
    CClassification fresh;
    AddSpectra(fresh);
    fresh.Set_PreparationParameter(*parameter);
    fresh.PrepareData(nullptr, nullptr, nullptr);
    classification.Set_PreparationParameter(*parameter);
    ASSERT_EQ(classification.PrepareDataWithoutRecalibration(calibrators, model, nullptr, nullptr,
                                                             nullptr),
              kOK);
    EXPECT_EQ(classification.Get_PreparedData(), fresh.Get_PreparedData());
    EXPECT_EQ(Train(classification), Train(fresh));
  }
  std::vector<CPeakFinderResult> peaks;
  // The cast is to a reference, so a result of another type throws and fails the test.
  dynamic_cast<const CClassificationPrepResultArea&>(*classification.Get_PreparationResult())
      .Get_PeakResults(1, peaks);
  // Four spectra give four results, even after four preparations: they are replaced, not piled up.
  EXPECT_EQ(peaks.size(), 4u);
}

TEST_F(Classification, TellsWhatIsMissing) {
  WatchingHost host;
  EXPECT_EQ(classification.Add_TrainingDataClass(nullptr, nullptr), kNoData);
  EXPECT_EQ(classification.PrepareData(&host, &host, nullptr), kNoData);
  AddSpectra(classification);
  // Two classes have the indices 0 and 1, so 2 is the first invalid one.
  EXPECT_EQ(classification.Change_TrainingDataClass(2, &first, nullptr), kNoData);
  EXPECT_EQ(classification.PrepareData(&host, &host, nullptr), kNoSettings);
  EXPECT_EQ(classification.ApplyMethod(nullptr, &host, &host), kNoSettings);
  // One entry for each of the three calls that got the host: progress starts at 0 even when the
  // call then fails.
  EXPECT_THAT(host.progress, ElementsAre(0, 0, 0));

  // Claims the ID of the area parameter without being one, so trusting the ID alone would not be
  // enough to reject it.
  struct Foreign : CClassificationPrepParameter {
    E_KORVANT_PREP_PARAMETER GetClassID() const override { return PARAMETER_AREA; }
    void PrintParameters(std::ostream*) const override {}
  };
  EXPECT_EQ(classification.Set_PreparationParameter(Foreign()),
            CQTXError::CCLASSIFICATION_UNSUPPORTED_PREP_PARAMETER);

  // Shortens one spectrum after its run was added. The preparation still succeeds, but the rows no
  // longer have one length, which ApplyMethod has to notice.
  second.spectra[2].y.pop_back();
  classification.Set_PreparationParameter(CClassificationPrepParameterSimple());
  classification.Set_MethodParameter(CClassificationMethodParameterQuickClassifier());
  EXPECT_EQ(classification.PrepareData(nullptr, nullptr, nullptr), kOK);
  EXPECT_EQ(classification.ApplyMethod(nullptr, nullptr, nullptr), kNoData);
}

TEST_F(Classification, ExportsItsOwnAndPreparedVectors) {
  const std::vector<unsigned int> subClasses = {7};
  classification.Add_PreparedData({{1.0, 2.5}}, nullptr);
  // One subclass for three rows: the other two fall back to 1. The values test rounding (6.00006
  // to 6.0001), a number too small for four decimals, and infinity.
  classification.Add_PreparedData({{3.0, 4.0}, {5.0, 6.00006}, {0.000025, INFINITY}}, &subClasses);
  Export parameter;
  EXPECT_EQ(Exported(parameter),
            "No; Class; SubClass; A_0; ; A_1; \n0; 1; 1; 1.0000; ; 2.5000; \n"
            "A_0; ; A_1; \n0; 2; 7; 3.0000; ; 4.0000; \n1; 2; 1; 5.0000; ; 6.0001; \n"
            "2; 2; 1; 0.000025; ; inf; \n");
  // The first stream was never opened; the second is a Linux device that opens but fails when data
  // are flushed to it.
  std::ofstream closed, full("/dev/full");
  EXPECT_EQ(classification.ExportData(parameter, closed), CQTXError::UNKNOWN);
  EXPECT_EQ(classification.ExportData(parameter, full), CQTXError::UNKNOWN);
  // Added vectors have no peaks to take this ratio from, so nothing at all may be written.
  parameter.Set_UseSNRatio(true);
  EXPECT_EQ(Exported(parameter, CQTXError::CCLASSIFICATION_EXPORT_DATA_MISSING), "");

  classification.Delete_PreparedData();
  AddSpectra(classification);
  classification.Set_PreparationParameter(area);
  classification.PrepareData(nullptr, nullptr, nullptr);
  CClassificationModelPrepArea windows;
  // Known windows replace the computed ones to make the names predictable: the centres 1234.567
  // and 1000 become 1234_56 and 1000_0.
  windows.Set_Masses({1234.0, 999.5}, {1235.134, 1000.5});
  classification.Set_PreparationModel(windows);
  parameter.Set_TypeOfExport(Export::COMMA_SEPARATED);
  EXPECT_THAT(
      Exported(parameter),
      testing::ContainsRegex("^\"No\", \"Class\", \"SubClass\", A_1234_56, , S_1234_56, , "
                             "A_1000_0, , S_1000_0, \n0, 1, 1, 0\\.[0-9]{4}, , [0-9]{2,3}\\."));

  // Vectors that replace those of a preparation have neither its windows nor its peaks.
  classification.Delete_PreparedData();
  classification.Add_PreparedData({{1.0}}, nullptr);
  EXPECT_EQ(Exported(parameter, CQTXError::CCLASSIFICATION_EXPORT_DATA_MISSING), "");
  EXPECT_EQ(Exported(Export()), "No; Class; SubClass; A_0; \n0; 1; 1; 1.0000; \n");
}

}  // namespace
}  // namespace ZELM::QTX
