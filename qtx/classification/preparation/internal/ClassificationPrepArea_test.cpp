/*
 * Trains a preparation that turns profile spectra into one feature for each mass window, and
 * checks the feature data, the model and the averaged result. The fixture holds the two training
 * classes and these outputs; a test adjusts parameters or samples, measures both classes, calls
 * Prepare and reads the outcome. New spectra are then sent through the trained model. The last
 * tests run the recalibration and the rest as separate steps, and compare the model with its copy
 * restored from XML.
 */
#include "qtx/classification/preparation/internal/ClassificationPrepArea.h"

#include <gmock/gmock.h>

#include "qtx/classification/preparation/internal/TotalIonCurrent.h"
#include "qtx/testing/SampleSpectra.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Area = CClassificationPrepArea;
using Parameter = CClassificationPrepParameterArea;
using testing::DoubleNear;
using testing::Pointwise;
constexpr auto kOK = CQTXError::QTX_OK;

class ClassificationPrepArea : public testing::Test {
 protected:
  // Without normalization the features stay raw, so that they can be compared with the planted
  // areas. Tests overrule single settings before they call Prepare.
  ClassificationPrepArea() {
    parameter.Set_NormalizationMethod(Parameter::NO_NORMALIZATION);
    parameter.Set_PeakWidthApproach(Parameter::USER_PEAK_WIDTH, 3.5);
    parameter.Set_UseReCalibration(false);
    parameter.Set_ThreshSN(20.0);
  }

  // The arguments are numbers of spectra. The classes differ in the second and the fifth area, 400
  // against 1200 and 1100 against 300.
  void Measure(int ofFirst, int ofSecond) {
    first = samples.Measure({900, 400, 1500, 700, 1100}, ofFirst);
    second = samples.Measure({900, 1200, 1500, 700, 300}, ofSecond);
  }
  // Repeated calls write into the same data, model and result, so a test that compares two runs
  // has to copy the first outcome before the second call.
  CQTXError::ERRORCODES Prepare(const Area::Writers* writers = nullptr) {
    return Area::PrepareData(parameter, {&first, &second}, data, model, result, writers, &host,
                             &host);
  }
  const CClassificationModelPrepArea& Stored() const {
    return dynamic_cast<const CClassificationModelPrepArea&>(*model.Get_PreparationModel());
  }

  SampleSpectra samples;
  HostRun first{ISpectraSeqAccess::PROFILE_SPECTRUM}, second = first;
  Parameter parameter;
  FeatureData data;
  CClassificationModel model;
  CClassificationPrepResultArea result;
  WatchingHost host;
};

TEST_F(ClassificationPrepArea, FeaturesAreInProportionToThePlantedAreas) {
  samples.scatter = 0.0;
  Measure(1, 3);
  HostRun written = first;
  const Area::Writers writers = {nullptr, &written};
  ASSERT_EQ(Prepare(&writers), kOK);
  EXPECT_THAT(Stored().Get_Masses(), Pointwise(DoubleNear(0.1), {1060, 1180, 1300, 1420, 1540}));
  for (std::vector<double> row : data[1]) {
    // The factor between planted and measured area is open, so the first feature sets the unit:
    // with 1800 for the planted 900 it is 2, and 2400 becomes 1200. It is taken before the loop,
    // which overwrites row[0].
    const double unit = row[0] / 900;
    for (double& area : row) area /= unit;
    EXPECT_THAT(row, Pointwise(DoubleNear(40), {900, 1200, 1500, 700, 300}));
  }
  EXPECT_TRUE(std::ranges::is_sorted(host.progress));
  EXPECT_EQ(Stored().Get_IntensitiesForNoiseSpectrum().size(), 4u);

  // The single spectrum of the first class weighs as much as the three of the second.
  std::vector<double> average = first.spectra[0].y;
  NormalizeToTIC(average);
  ASSERT_EQ(written.spectra.size(), 3u);
  for (std::size_t i = 0; i < average.size(); ++i) {
    // Adds the mean of the three to the single spectrum and halves the sum, so the single one
    // weighs 1/2 and each of the three 1/6.
    for (const auto& spectrum : written.spectra) average[i] += spectrum.y[i] / 3;
    average[i] /= 2;
  }
  EXPECT_THAT(result.Get_YValuesAverage(), Pointwise(DoubleNear(1e-6), average));
}

TEST_F(ClassificationPrepArea, RecalibrationAlignsTrainingAndNewSpectra) {
  samples = {.scatter = 0.0, .drift = 0.8};
  Measure(4, 4);
  parameter.Set_UseReCalibration(true);
  parameter.Set_PeakWidthApproach(Parameter::AUTOMATIC_PEAK_WIDTH, 0.0);
  parameter.Set_MaximalPeakShift(-1.0);
  ASSERT_EQ(Prepare(), kOK);
  EXPECT_NEAR(Stored().Get_PeakWidth(), 3.53, 0.3);
  EXPECT_GE(Stored().Get_ReferencePeakMasses().size(), 5u);

  FeatureRows rows;
  CClassificationPrepResultArea ofNew;
  const HostRun fresh = samples.Measure({900, 400, 1500, 700, 1100}, 4);
  ASSERT_EQ(model.PrepareData(&fresh, true, rows, &ofNew, nullptr, nullptr, nullptr), kOK);
  // The third peak has the area 1500 in both classes and in the new spectra. Training and new
  // lists are held against the same stored mass, so it is not enough that each set agrees within
  // itself.
  for (const auto* outcome : {&result, &ofNew}) {
    std::vector<CPeakFinderResult> lists;
    ASSERT_EQ(outcome->Get_PeakResults(0, lists), kOK);
    for (const auto& peaks : lists)
      EXPECT_NEAR(peaks.Get_XValue(2), Stored().Get_Masses()[2], 0.15);
  }
  for (const auto& row : rows) EXPECT_NEAR(row[2] / data[0][0][2], 1.0, 0.04);
}

TEST_F(ClassificationPrepArea, ExportsWithoutZerosGiveTheSameFeatures) {
  Measure(3, 3);
  for (HostRun* run : {&first, &second}) {
    // Subtracting a level and cutting at 0 yields exact zeros, which the loop further down can
    // take out.
    for (double& intensity : run->spectra[0].y) intensity = std::max(intensity - 130.0, 0.0);
    for (double& intensity : run->spectra[1].y) intensity = std::max(intensity - 190.0, 0.0);
    for (double& intensity : run->spectra[2].y) intensity = std::max(intensity - 250.0, 0.0);
  }
  ASSERT_EQ(Prepare(), kOK);
  const std::vector<double> masses = Stored().Get_Masses();
  const FeatureData complete = data;
  std::vector<CPeakFinderResult> peaks, peaksOfNew;
  ASSERT_EQ(result.Get_PeakResults(0, peaks), kOK);
  for (HostRun* run : {&first, &second}) {
    for (auto& [time, x, y, calibrator] : run->spectra) {
      // Runs backwards so that an erased point shifts none that is still to be visited. It starts
      // at the last but one, so the final point stays even when it is 0 and the axis keeps its
      // end: {0, 5, 0, 0} becomes {5, 0}.
      for (std::size_t k = y.size() - 1; k-- > 0;) {
        if (y[k] != 0.0) continue;
        x.erase(x.begin() + k);
        y.erase(y.begin() + k);
      }
    }
  }
  ASSERT_EQ(Prepare(), kOK);
  EXPECT_THAT(Stored().Get_Masses(), Pointwise(DoubleNear(0.01), masses));
  for (int c = 0; c < 2; ++c) {
    for (int i = 0; i < 3; ++i) {
      EXPECT_THAT(data[c][i], Pointwise(DoubleNear(1e-4 * complete[c][i][0]), complete[c][i]));
    }
  }

  FeatureRows rows;
  CClassificationPrepResultArea ofNew;
  ASSERT_EQ(model.PrepareData(&first, false, rows, &ofNew, nullptr, nullptr, nullptr), kOK);
  ASSERT_EQ(ofNew.Get_PeakResults(0, peaksOfNew), kOK);
  ASSERT_EQ(peaksOfNew.size(), 3u);
  for (int i = 0; i < 3; ++i) {
    const double height = peaks[i].Get_Intensity(2);
    EXPECT_NEAR(peaksOfNew[i].Get_Intensity(2), height, 1e-4 * height);
  }

  // Calibrated as if no point were missing.
  HostRun::Spectrum& last = second.spectra.back();
  // Spreads the remaining points evenly over the range while x still has its gaps, so calibrator
  // and axis contradict each other.
  last.calibrator = Linear(last.x.front(), (last.x.back() - last.x.front()) / last.x.size());
  EXPECT_EQ(Prepare(), CQTXError::CCLASSIFICATION_SPECTRA_DATA);
}

TEST_F(ClassificationPrepArea, TheAverageKeepsItsLevelWhereNotAllSpectraReach) {
  samples.noise = 0.0;
  Measure(3, 3);
  double start = SampleSpectra::kFirstMass;
  for (HostRun* run : {&first, &second}) {
    for (auto& spectrum : run->spectra) {
      // The start moves on by 5.2 with each of the six spectra, across both classes. Calibrator
      // and axis have to move together to stay consistent.
      spectrum.calibrator = Linear(start += 5.2, SampleSpectra::kStep);
      spectrum.x = Axis(start, SampleSpectra::kStep, spectrum.y.size());
    }
  }
  ASSERT_EQ(Prepare(), kOK);
  const std::vector<double>& average = result.Get_YValuesAverage();
  // Few spectra reach the ends. Dividing by all six there would let the level drop, to a sixth
  // where only one reaches; instead each of the outer 80 points must lie within 3 % of one amid
  // them.
  for (const auto& end : {std::span(average).first(80), std::span(average).last(80)}) {
    EXPECT_THAT(end, testing::Each(testing::DoubleNear(end[40], 0.03 * end[40])));
  }
}

TEST_F(ClassificationPrepArea, WindowsOfSinglePeaksAlsoHoldThoseOfNewSpectra) {
  samples.drift = 0.2;
  Measure(2, 2);
  parameter.Set_SinglePeakApproach(true);
  // Has to exist before Prepare, since the binning of single peaks writes its dumps into the
  // working directory.
  const ScratchFolder folder;
  ASSERT_EQ(Prepare(), kOK);
  FeatureRows rows;
  // The second and the fifth area lie halfway between those of the two classes.
  const HostRun fresh = samples.Measure({900, 800, 1500, 700, 700}, 30);
  ASSERT_EQ(model.PrepareData(&fresh, false, rows, nullptr, nullptr, nullptr, nullptr), kOK);
  EXPECT_THAT(rows,
              testing::Each(testing::AllOf(testing::SizeIs(5), testing::Each(testing::Gt(0.0)))));
}

TEST_F(ClassificationPrepArea, TheWidthOfThePeaksIsMeasuredWithAndWithoutRecalibration) {
  Measure(2, 2);
  parameter.Set_PeakWidthApproach(Parameter::AUTOMATIC_PEAK_WIDTH, 0.0);
  for (const bool recalibrates : {false, true}) {
    parameter.Set_UseReCalibration(recalibrates);
    ASSERT_EQ(Prepare(), kOK);
    EXPECT_NEAR(Stored().Get_PeakWidth(), 3.53, 0.3);
  }
}

// The first spectrum tells the width of the peaks, which only a recalibration needs.
TEST_F(ClassificationPrepArea, ABlankChangesNoWindow) {
  const ScratchFolder folder;
  parameter.Set_PeakWidthApproach(Parameter::AUTOMATIC_PEAK_WIDTH, 0.0);
  for (const bool isSingle : {false, true}) {
    for (const bool recalibrates : {false, true}) {
      Measure(4, 4);
      // With recalibration the blank must not be the first spectrum, which has to supply the
      // width, so the second is used.
      std::vector<double>& y = first.spectra[recalibrates ? 1 : 0].y;
      for (double& intensity : y) intensity = samples.random() % 2 == 0 ? 1.0 : -1.0;
      // For a sum S the last point loses S + 0.1, which leaves -0.1 in total. The start value also
      // makes accumulate add in double.
      y.back() -= std::accumulate(y.begin(), y.end(), 0.1);  // in sum just below 0
      parameter.Set_SinglePeakApproach(isSingle);
      parameter.Set_UseReCalibration(recalibrates);
      ASSERT_EQ(Prepare(), kOK);
      EXPECT_THAT(Stored().Get_StartMasses(),
                  Pointwise(DoubleNear(10), {1060, 1180, 1300, 1420, 1540}));
      FeatureRows rows;
      EXPECT_EQ(model.PrepareData(&first, true, rows, nullptr, nullptr, nullptr, nullptr), kOK);
      std::ranges::fill(y, 0.0);  // no share of it can be integrated, but it has no peaks either
      EXPECT_EQ(model.PrepareData(&first, true, rows, nullptr, nullptr, nullptr, nullptr),
                isSingle ? kOK : CQTXError::CCLASSIFICATION_ZERO_TIC);
    }
  }
}

TEST_F(ClassificationPrepArea, HostsSeeEveryStage) {
  Measure(2, 2);
  const Area::Sequences classes = {&first, &second};
  Area::CalibratorTable calibrators;
  Area::RecalibrateAllSpectra(parameter, classes, calibrators, model, result, &host, &host);
  // Drops only neighbouring repeats, as when one stage ends at the value where the next begins. A
  // step back to an earlier value would remain and fail the comparison.
  const auto repeated = std::ranges::unique(host.progress);
  host.progress.erase(repeated.begin(), repeated.end());
  EXPECT_THAT(host.progress, Pointwise(DoubleNear(1e-12), {0.0, 0.45, 0.9, 0.95, 1.0}));

  WatchingHost ofSimple;
  CClassificationPrepParameterSimple simple;
  simple.Set_NormalizationMethod(simple.ZERO_ONE_PEAK);
  CClassificationPrepSimple::PrepareData(simple, classes, data, model, &ofSimple, &ofSimple);
  EXPECT_THAT(ofSimple.progress, Pointwise(DoubleNear(1e-12), {0.0, 0.4, 0.6, 0.7, 0.8, 1.0}));
}

TEST_F(ClassificationPrepArea, BadSpectraEndItWithTheirCode) {
  Measure(2, 2);
  std::vector<double>& y = second.spectra[1].y;
  // Leaves one value fewer in y than in x. Up to the threshold, each further step also mends the
  // damage before it.
  y.pop_back();
  EXPECT_EQ(Prepare(), CQTXError::CCLASSIFICATION_SPECTRA_DATA);
  // The length is right again, but a NaN makes the sum of the intensities NaN too.
  y.push_back(std::nan(""));
  EXPECT_EQ(Prepare(), CQTXError::CCLASSIFICATION_ZERO_TIC);
  y.back() = 100.0;
  parameter.Set_ThreshSN(1e9);
  EXPECT_EQ(Prepare(), CQTXError::CCLASSIFICATION_PEAKFINDER_ERROR);
  parameter.Set_UseReCalibration(true);
  for (HostRun* run : {&first, &second}) {
    for (auto& spectrum : run->spectra) std::ranges::fill(spectrum.y, 100.0);
  }
  EXPECT_EQ(Prepare(), CQTXError::CCLASSIFICATION_PEAKFINDER_ERROR);

  FeatureRows rows;
  // One calibrator for a run of two spectra. The model reports this as a parameter error, the
  // training step below as an internal one.
  const Area::Calibrators tooFew = {first.spectra[0].calibrator};
  EXPECT_EQ(model.PrepareData(&first, true, rows, nullptr, &tooFew, nullptr, nullptr),
            CQTXError::CCLASSIFICATION_PARAMETER_CALIBRATORS_MISSING);
  EXPECT_EQ(Area::PrepareDataWithoutRecalibration(parameter, {&first}, {tooFew}, model, result,
                                                  data, nullptr, nullptr, nullptr),
            CQTXError::CCLASSIFICATION_INTERNAL);
}

// Every kind of window and of area, and with them in turn the other settings.
class TrainingRows : public ClassificationPrepArea, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(ClassificationPrepArea, TrainingRows, testing::Range(0, 25));

TEST_P(TrainingRows, ComeAgainFromTheModelAndFromItsDocument) {
  const ScratchFolder folder;
  // The remainder picks the windows: 0 without single peaks, 1 and 2 with them but not binned, 3
  // and 4 binned. The quotient picks the width approach. For n = 13 they are 3 and 2, which means
  // binned single peaks, approach 3, no areas, no recalibration, normalization 2 and baseline 1 +
  // 6 % 2 = 1.
  const int n = GetParam(), windows = n % 5;
  const auto approach = Parameter::PEAK_WIDTH_APPROACHES(1 + n / 5);
  const bool isResolution =
      approach == Parameter::USER_RESOLUTION || approach == Parameter::ITERATIVE_RESOLUTIONS;
  parameter.Set_SinglePeakApproach(windows > 0);
  parameter.Set_Binning(windows > 2);
  parameter.Set_UsePeakAreas(windows % 2 == 0);
  parameter.Set_PPM(4000.0);
  parameter.Set_PeakWidthApproach(approach, isResolution ? 350.0 : 3.5);
  parameter.Set_UseReCalibration(n % 2 == 0);
  parameter.Set_NormalizationMethod(Parameter::NORMALIZATION_METHOD(1 + n % 4));
  parameter.Set_BaselineType(Parameter::BASELINE_TYPE(1 + n / 2 % 2));
  // Bins of aligned peaks span two points, and have no area above their ends.
  parameter.Set_IntegrationType(n % 10 == 0 ? Parameter::END_POINT_LEVEL : Parameter::ZERO_LEVEL);
  parameter.Set_CentroidMultiplePeaks(n % 3 == 0);
  parameter.Set_SegmentWidth(150.0);
  parameter.Set_CalcPeakCharacteristics(false);
  samples.drift = 0.5;
  Measure(2, 3);

  Area::CalibratorTable calibrators(2);
  const Area::Sequences classes = {&first, &second};
  // Runs the two steps apart, because the calibrators found here are needed again below for the
  // same spectra.
  ASSERT_EQ(
      Area::RecalibrateAllSpectra(parameter, classes, calibrators, model, result, &host, &host),
      kOK);
  ASSERT_EQ(Area::PrepareDataWithoutRecalibration(parameter, classes, calibrators, model, result,
                                                  data, nullptr, &host, &host),
            kOK);
  ASSERT_GE(data[1][0].size(), 4u);
  // If the rows were alike, the comparison at the end would prove little.
  EXPECT_NE(data[1][0], data[1][1]);
  if (isResolution) {
    EXPECT_EQ(Stored().Get_PeakWidth(), 350.0);
  }

  std::string text;
  model.GetAsXML(text);
  CQTXError::ERRORCODES ignored;  // the document has no method
  for (const CClassificationModel& used : {model, CClassificationModel(text, ignored)}) {
    FeatureRows rows;
    // Spectra that were not recalibrated keep their calibrators whatever is asked.
    const auto* given = parameter.Get_UseReCalibration() ? &calibrators[1] : nullptr;
    ASSERT_EQ(used.PrepareData(&second, true, rows, nullptr, given, nullptr, nullptr), kOK);
    // Compared without a tolerance: the document has to carry the numbers behind the features
    // without loss, and the model has to repeat the arithmetic of the training.
    EXPECT_EQ(rows, data[1]);
  }
}

}  // namespace
}  // namespace ZELM::QTX
