/*
 * Runs whole cross-validations on generated spectra of classes with a planted difference, and
 * checks rates, decision tables, logs and error codes. The fixture holds spectra, settings and
 * validator together; the validator keeps their addresses, so a test may alter them at any time
 * before a run. Measure must come before Run or Test, and after changes to the sample generator.
 */
#include "qtx/classification/ClassificationCrossValidation.h"

#include <gmock/gmock.h>

#include <sstream>

#include "qtx/classification/methods/ClassificationMethodParameterGA.h"
#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
#include "qtx/classification/methods/ClassificationMethodParameterSBFS.h"
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"
#include "qtx/testing/SampleSpectra.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Area = CClassificationPrepParameterArea;
using Decisions = CClassificationCrossValidation::Decisions;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
constexpr auto kOK = CQTXError::QTX_OK;

// Fails at one call, counted over all runs that share the counter.
struct FailingRun : HostRun {
  FailingRun(const HostRun& run, int& callsLeft) : HostRun(run), callsLeft(callsLeft) {}
  ERRORCODES Load_tValues(std::vector<double>& times) const override {
    // Counts down past zero, so exactly one call fails: starting from 2, the third. A start at -1
    // fails none, and what is left then tells how many calls there were.
    return callsLeft-- == 0 ? failure : HostRun::Load_tValues(times);
  }
  using HostRun::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& kind) const override {
    return callsLeft-- == 0 ? failure : HostRun::Load_Spectrum(i, x, y, calibrator, kind);
  }
  int& callsLeft;
};

class ClassificationCrossValidation : public testing::Test {
 protected:
  // Sets up what most tests share: three folds, no recalibration, and a classifier with one trait,
  // which is enough for classes that differ in one place.
  ClassificationCrossValidation() {
    area.Set_PeakWidthApproach(Area::USER_PEAK_WIDTH, 3.5);
    area.Set_ThreshSN(20.0);
    area.Set_UseReCalibration(false);
    splits.Set_K_Fold_CrossValidation(3);
    quick.SetNumberOfUsedTraits(1);
    validation.Set_PreparationParameter(area);
    validation.Set_MethodParameter(quick);
    validation.Set_CrossValidationParameter(splits);
  }

  // The classes differ only in the second value, 400 against 1200. The members are registered by
  // address, so a test can assign new spectra to them without registering again.
  void Measure(int count) {
    first = samples.Measure({900, 400, 1500, 200}, count);
    second = samples.Measure({900, 1200, 1500, 200}, count);
    validation.Set_DataClasses({&first, &second});
  }
  CQTXError::ERRORCODES Run(std::ostream* log = nullptr) {
    // CrossValidate appends to both tables, so those of an earlier run must go first.
    ofSpectra = ofSamples = {};
    return validation.CrossValidate(correct, wrong, unclassified, ofSpectra, ofSamples, log, &host,
                                    &host);
  }
  CQTXError::ERRORCODES Test(CClassification& trained, std::ostream* log = nullptr) {
    ofSpectra = ofSamples = {};
    return validation.ClassifyOnModel(trained, correct, wrong, unclassified, ofSpectra, ofSamples,
                                      log, &host, &host);
  }

  // Gives access to the files that a run with a log writes to the working directory.
  ScratchFolder folder;
  SampleSpectra samples{.points = 500};
  HostRun first{ISpectraSeqAccess::PROFILE_SPECTRUM}, second = first;
  Area area;
  CClassificationMethodParameterQuickClassifier quick;
  CCrossvalidationParameter splits;
  CClassificationCrossValidation validation;
  std::vector<double> correct, wrong, unclassified;
  Decisions ofSpectra, ofSamples;
  // Serves as both progress and request, and so can also ask a run to stop.
  WatchingHost host;
};

// Each of the five methods, after the common windows, single peaks and the simple preparation.
class EveryMethod : public ClassificationCrossValidation, public testing::WithParamInterface<int> {
 protected:
  EveryMethod() {
    CClusteringParameterKNN neighbours;
    neighbours.Set_NumberOfNeighbors(3);
    neighbours.Set_StrictClassification(false);
    neighbours.Set_CreateDistanceMatrix(true);
    genetic.Set_MinimalModelSize(1);
    genetic.Set_MaximalModelSize(2);
    genetic.Set_NumberOfModels(20);
    genetic.Set_NumberOfGenerations(3);
    genetic.Set_ClusteringParameter(neighbours);
    linear.Set_ClusteringParameter(&neighbours, linear.BEST_COLUMNS);
    floating.Set_ClusteringParameter(neighbours);
    const CClassificationMethodParameter* methods[] = {&genetic, &linear, &kernel, &floating,
                                                       &quick};
    // The remainder picks the method, the quotient the preparation: 7 gives the kernelized machine
    // (7 % 5 = 2) on single peaks (7 / 5 = 1). The validator keeps the address, which is why the
    // methods are members and not locals.
    validation.Set_MethodParameter(*methods[GetParam() % 5]);

    area.Set_SinglePeakApproach(GetParam() / 5 == 1);
    area.Set_PPM(4000.0);
    if (GetParam() / 5 == 2) {
      samples.points = 60;
      validation.Set_PreparationParameter(simple);
    }
  }

  CClassificationPrepParameterSimple simple;
  CClassificationMethodParameterGA genetic;
  CClassificationMethodParameterSVMLinear linear;
  CClassificationMethodParameterSVMKernelized kernel;
  CClassificationMethodParameterSBFS floating;
};
INSTANTIATE_TEST_SUITE_P(ClassificationCrossValidation, EveryMethod, testing::Range(0, 15));

TEST_P(EveryMethod, FindsPlantedDifferencesAndNoOthers) {
  Measure(14);
  ASSERT_EQ(Run(), kOK);
  // Of 14 samples in a class one may be wrong: 13/14 is 0.93, but 12/14 only 0.86.
  EXPECT_THAT(correct, Each(testing::Gt(0.9)));

  // Afterwards each class holds seven spectra of either kind, so the labels tell nothing and a
  // method that still finds a difference has seen the test samples.
  for (int i = 0; i < 14; i += 2) std::swap(first.spectra[i], second.spectra[i]);
  ASSERT_EQ(Run(), kOK);
  // The product is the number of correct samples among 28, of which chance gives 14. The bound
  // lets 21 pass and 22 fail, and its half keeps rounding out of the comparison.
  EXPECT_LE(14 * (correct[0] + correct[1]), 21.5);  // chance exceeds it once in 500 times
}

TEST_F(ClassificationCrossValidation, TestsEverySpectrumOnceAndRepeatsItselfFromASeed) {
  Measure(7);
  area.Set_UseReCalibration(true);
  std::ostringstream log, again;
  ASSERT_EQ(Run(&log), kOK);
  // The columns are class 0, class 1 and unclassified. Three folds test each spectrum once, so a
  // single 1 in the column of its own class is a full success.
  EXPECT_THAT(ofSpectra, ElementsAre(Each(ElementsAre(1, 0, 0)), Each(ElementsAre(0, 1, 0))));
  EXPECT_THAT(log.str(),
              testing::EndsWith(" Class 1: correct= 100 %  Wrong= 0 %  Unclassified= 0 %\n"));
  EXPECT_THAT(folder.Read("AllPeaks_3.dat"), testing::StartsWith("0  10"));
  // Zero is also the seed that the validator starts with, so this run must draw the splits of the
  // first.
  validation.Reset_Random_Seed(0);
  ASSERT_EQ(Run(&again), kOK);
  EXPECT_EQ(again.str(), log.str());
}

TEST_F(ClassificationCrossValidation, PlanesOfATrainingThatRanOutOfStepsCount) {
  samples.points = 60;
  samples.scatter = 0.25;
  Measure(20);
  // Brings the classes closer together than Measure does, 400 against 700, with more scatter, so
  // that they are hard to separate.
  second = samples.Measure({900, 700, 1500, 200}, 20);
  CClassificationPrepParameterSimple raw;
  raw.Set_NormalizationMethod(raw.NO_NORMALIZATION);
  validation.Set_PreparationParameter(raw);
  CClassificationMethodParameterSVMKernelized kernel;
  kernel.Set_ConstantK(1.0);
  validation.Set_MethodParameter(kernel);
  // A training error that did not count as giving a plane would be returned here in place of kOK.
  ASSERT_EQ(Run(), kOK);
  EXPECT_THAT(correct, Each(testing::Gt(0.7)));
}

TEST_F(ClassificationCrossValidation, SmallClassesDoNotEndIt) {
  Measure(2);
  validation.Set_PreparationParameter(area);
  splits.Set_K_Fold_CrossValidation(2);
  first = samples.Measure({900, 400, 1500, 200}, 8);
  int untested = 0;
  for (int run = 0; run < 8; ++run) {
    ASSERT_EQ(Run(), kOK);
    // Testing the fold with both samples leaves the class nothing to train on, and the other fold
    // tests none of it. No seed is set between the runs, so they draw different splits.
    untested += std::isnan(correct[1]);  // both of its samples fell into one fold
  }
  EXPECT_GT(untested, 0);
  second.spectra.pop_back();
  ASSERT_EQ(Run(), kOK);
  // With one sample left for two folds, the larger class comes out untested as well, and the run
  // still succeeds.
  EXPECT_THAT(correct, Each(testing::IsNan()));
}

TEST_F(ClassificationCrossValidation, TheMajorityOfItsSpectraDecidesAboutASample) {
  Measure(4);
  const HostRun third = samples.Measure({200, 400, 1500, 1200}, 4);
  CClassification trained;
  // The constness makes the three pointers one type, which the braced list needs for its
  // deduction.
  for (const HostRun* run : {&std::as_const(first), &std::as_const(second), &third}) {
    trained.Add_TrainingDataClass(run, nullptr);
  }
  trained.Set_PreparationParameter(area);
  quick.SetNumberOfUsedTraits(3);
  quick.SetSortMode(CClassificationModelMethodQuickClassifier::SORT_DELTA_AVERAGE_ARITHMETIC);
  // The facade copies the settings, so the changes to quick have to come before this call.
  trained.Set_MethodParameter(quick);
  ASSERT_EQ(trained.PrepareData(nullptr, nullptr, nullptr), kOK);
  ASSERT_EQ(trained.ApplyMethod(nullptr, nullptr, nullptr), kOK);

  // Replaced only after training, so the model still knows class 0 as it was. Spectra 1 and 2 now
  // look like the third class.
  first.spectra[1] = third.spectra[0];
  first.spectra[2] = third.spectra[1];
  validation.Set_MultipleMeasurements({{{0, 1, 2}, {3}, {0, 1}}, {{3, 0}}});
  std::ostringstream log;
  ASSERT_EQ(Test(trained, &log), kOK);
  // Sample 0 has one vote for class 0 and two for class 2, so it goes to class 2. Sample 2 has one
  // vote for each and stays unclassified, in the last column. The third class has a column
  // although the data have only two.
  EXPECT_EQ(ofSamples, (Decisions{{{0, 0, 1, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}}, {{0, 1, 0, 0}}}));
  EXPECT_THAT(wrong, ElementsAre(1.0 / 3, 0));
  EXPECT_THAT(log.str(), HasSubstr("Test0: 0 (0 1 2 ) 1 (3 ) 2 (0 1 ) \nTest1: 0 (3 0 ) \n"));
  // Spectrum 1 is listed twice because samples 0 and 2 both contain it. The wrong samples include
  // the tied one.
  EXPECT_THAT(log.str(),
              HasSubstr(" Sample 2: correct= 1 Wrong= 1 Unclassified= 0 PredictedClass= -1\n"
                        "Correct_Class_0: 1 Wrong_Class_0: 1 Unclassified_Class_0: 1\n"
                        "WrongSpectra Class_0 1 2 1 \nWrongSamples Class_0 0 2 \n"));
  EXPECT_EQ(trained.PrepareData(nullptr, nullptr, nullptr), kOK);  // its classes are still there

  // The classes have spectra 0 to 3, so index 4 does not exist. The two entry points report this
  // with different codes.
  validation.Set_MultipleMeasurements({{{0}, {1}}, {{0}, {4}}});
  EXPECT_EQ(Test(trained), CQTXError::SPECTRASEQACCESS_INITIALIZATIONFAILED);
  EXPECT_EQ(Run(), CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING);
  // One list for two classes is caught earlier, by the check that both entry points share, hence
  // the common code.
  validation.Set_MultipleMeasurements({{{0}, {1}}});
  EXPECT_EQ(Test(trained), CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING);
}

TEST_F(ClassificationCrossValidation, AModelSeesTheSpectraAsTheyAreNow) {
  Measure(6);
  CClassification trained;
  trained.Add_TrainingDataClass(&first, nullptr);
  trained.Add_TrainingDataClass(&second, nullptr);
  trained.Set_PreparationParameter(area);
  trained.Set_MethodParameter(quick);
  ASSERT_EQ(trained.PrepareData(nullptr, nullptr, nullptr), kOK);
  ASSERT_EQ(trained.ApplyMethod(nullptr, nullptr, nullptr), kOK);
  ASSERT_EQ(Run(), kOK);
  for (HostRun* run : {&first, &second}) {
    for (auto& spectrum : run->spectra) {  // measured again, from 20 Da later on
      // Both lists lose the same 40 points to stay paired, and the calibrator starts from the new
      // first mass. Anything still held by point index from the training would now be 40 points
      // off.
      spectrum.x.erase(spectrum.x.begin(), spectrum.x.begin() + 40);
      spectrum.y.erase(spectrum.y.begin(), spectrum.y.begin() + 40);
      spectrum.calibrator = Linear(spectrum.x[0], SampleSpectra::kStep);
    }
  }
  ASSERT_EQ(Test(trained), kOK);
  EXPECT_THAT(correct, Each(1.0));
}

TEST_F(ClassificationCrossValidation, EveryFailureAndEveryStopEndsIt) {
  samples.points = 240;
  Measure(3);
  area.Set_UseReCalibration(true);
  splits.Set_Leave_N_Out_Crossvalidation(1u, 1);
  int callsLeft = -1;
  // Both copies count on the same variable, so a failure can hit any call of the run, whichever
  // class it reads.
  const FailingRun one(first, callsLeft), other(second, callsLeft);
  validation.Set_DataClasses({&one, &other});
  const auto run = [&](int failingCall, int stoppingQuery) {
    callsLeft = failingCall;
    host = {};
    host.patience = stoppingQuery;
    // The same seed gives the same splits and so the same sequence of calls; otherwise call n
    // might not be the one counted before.
    validation.Reset_Random_Seed(0);
    return Run();
  };
  ASSERT_EQ(run(-1, -1), kOK);
  // Each call took one from -1, so five calls would leave -6, and -1 - (-6) is 5.
  const int calls = -1 - callsLeft, queries = host.asked;
  for (int n = 0; n < calls; ++n) {
    EXPECT_THAT(run(n, -1), testing::AnyOf(one.failure, CQTXError::CCLASSIFICATION_SPECTRA_DATA))
        << n;
  }
  for (int n = 0; n < queries; ++n) EXPECT_EQ(run(-1, n), CQTXError::QTX_USER_ABORT) << n;
}

}  // namespace
}  // namespace ZELM::QTX
