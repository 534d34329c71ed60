/*
 * Measures how well spectra are recognised by running a CClassification over splits of the
 * samples, or once over all samples with a model that exists already. CrossValidate recalibrates
 * everything once, then prepares, trains and tests split by split; the one facade gets new
 * training classes, feature vectors and a new model on the way. SplitRun collects the decisions,
 * and only its ReportRates at the end writes the rates, so an early return leaves them alone.
 * Progress gives the first fifth to the recalibration and the rest to the splits.
 */
#include "qtx/classification/ClassificationCrossValidation.h"

#include <algorithm>

#include "qtx/classification/clustering/internal/SelectedFeatures.h"
#include "qtx/classification/internal/Crossvalidation.h"
#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/classification/internal/SplitRun.h"
#include "qtx/classification/methods/internal/Machines.h"

namespace ZELM::QTX {

using namespace internal;
using ERRORCODES = CQTXError::ERRORCODES;

namespace {

// The model comes from the recalibration of all spectra; every split completes it anew.
ERRORCODES Train(CClassification& classification, CClassificationModel& model, SplitPart& training,
                 std::ostream* log, const LongOperation& operation) {
  // The facade stores bare pointers to these views, so the split must live until ApplyMethod has
  // returned. Changing needs classes that exist already: SetUp has added them.
  for (unsigned int c = 0; c < training.views.size(); ++c) {
    classification.Change_TrainingDataClass(c, training.views[c].get(), nullptr);
  }
  CProgressEvent preparing = operation.Part(0.0, 0.1);
  const ERRORCODES error = classification.PrepareDataWithoutRecalibration(
      training.calibrators, model, &preparing, operation.Request(), nullptr);
  if (error != CQTXError::QTX_OK) return error;
  CProgressEvent learning = operation.Part(0.1, 0.8);
  return classification.ApplyMethod(log, &learning, operation.Request());
}

// Returns QTX_OK even when no split can be drawn; then there are no decisions to count.
ERRORCODES RunSplits(CCrossvalidation& splits, CClassification& classification,
                     CClassificationModel& model, SplitRun& run, std::ostream* log,
                     const LongOperation& operation) {
  IndexLists training, test;
  bool hasSplit = splits.GetFirstPartition(training, test);
  // As a double it keeps i / count from being an integer division, which would give 0 for every
  // split. The second of three splits thus spans 1/3 to 2/3 of the operation.
  const double count = splits.GetNumberOfIterations();
  // Outlives the single round, since the facade points into its training views. After this
  // function the facade must get other classes before it prepares again.
  Split split;
  for (unsigned int i = 0; hasSplit; hasSplit = splits.GetNextPartition(training, test), ++i) {
    CProgressEvent ofSplit = operation.Part(i / count, (i + 1) / count);
    ofSplit.Set_ProgressValue(0.0);
    ERRORCODES error = run.MakeSplit(training, test, split);
    if (error != CQTXError::QTX_OK) return error;
    // Nothing is tested in a split passed over, but i still advances, so later splits keep their
    // number and their share of the progress. With two samples of a class in one fold, testing
    // that fold leaves none to train on, and the other fold has none of them to test: the class
    // stays untested.
    if (std::ranges::any_of(split.training.spectra, &Indices::empty)) continue;

    const LongOperation stages(&ofSplit, operation.Request());
    error = Train(classification, model, split.training, log, stages);
    // Not a comparison with QTX_OK: a training that ran out of steps reports an error and may
    // still have given a plane worth testing. Errors of the preparation arrive here as well.
    if (!GivesPlane(error)) return error;
    if (log != nullptr) WriteModelReport(classification.Get_Model(), i + 1, Report(log));
    // The test spectra bring their calibrators with them.
    error = run.EvaluateTestParts(classification.Get_Model(), split, false, stages);
    if (error != CQTXError::QTX_OK) return error;
  }
  return CQTXError::QTX_OK;
}

}  // namespace

// Appends the number of spectra of each class, so the list must come in empty. Of the measurements
// it compares only the number of classes; their indices are left to HasValidMeasurements.
ERRORCODES CClassificationCrossValidation::CheckDataContainer(Indices& spectraPerClass) const {
  if (m_classes.empty()) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  for (const ISpectraSeqAccess* spectra : m_classes) {
    if (spectra == nullptr) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
    ERRORCODES error;
    spectraPerClass.push_back(GetNumberOfSpectra(*spectra, error));
    if (error != CQTXError::QTX_OK) return error;
    if (spectraPerClass.back() == 0) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  }
  const bool fits = m_measurements.empty() || m_measurements.size() == m_classes.size();
  return fits ? CQTXError::QTX_OK : CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
}

// Expects a fresh facade, because the classes are added behind those it has. Both parameter
// pointers must have been checked for null.
ERRORCODES CClassificationCrossValidation::SetUp(CClassification& classification) const {
  for (const ISpectraSeqAccess* spectra : m_classes) {
    classification.Add_TrainingDataClass(spectra, nullptr);
  }
  const ERRORCODES error = classification.Set_MethodParameter(*m_methodParameter);
  if (error != CQTXError::QTX_OK) return error;
  const auto* area = dynamic_cast<const CClassificationPrepParameterArea*>(m_preparationParameter);
  if (area == nullptr) return classification.Set_PreparationParameter(*m_preparationParameter);
  // Works on a copy, as the settings belong to the host. The facade keeps its own copy in turn, so
  // this one may end with the function.
  CClassificationPrepParameterArea lean = *area;
  lean.Set_CalcPeakCharacteristics(false);  // nobody sees those of a split
  return classification.Set_PreparationParameter(lean);
}

ERRORCODES CClassificationCrossValidation::CrossValidate(
    std::vector<double>& correctRates, std::vector<double>& wrongRates,
    std::vector<double>& unclassifiedRates, Decisions& ofSpectra, Decisions& ofSamples,
    std::ostream* const log, IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  Indices spectraPerClass;
  ERRORCODES error = CheckDataContainer(spectraPerClass);
  if (error != CQTXError::QTX_OK) return error;
  if (!m_methodParameter || !m_preparationParameter || !m_splitParameter) {
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
  operation.Report(0.0);
  CClassification classification;
  error = SetUp(classification);
  if (error != CQTXError::QTX_OK) return error;
  // Recalibrate requires one list for each class, so the table gets its size here.
  CClassification::CalibratorTable calibrators(m_classes.size());
  const LabelledSpectra data = {m_classes, spectraPerClass, m_measurements, calibrators};
  if (!data.HasValidMeasurements()) return CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
  SplitRun run(data, ofSpectra, ofSamples, log);

  CClassificationModel model;
  CProgressEvent recalibrating = operation.Part(0.0, 0.2);
  error = classification.Recalibrate(calibrators, model, &recalibrating, request);
  if (error != CQTXError::QTX_OK) return error;
  operation.Report(0.2);

  // Draws from the member's generator, which therefore moves on from run to run. The facade has a
  // generator of its own, which Reset_Random_Seed of this class does not reach.
  CCrossvalidation splits(&m_random);
  splits.SetParameter(*m_splitParameter);
  // Sizes count samples, not spectra: measurements {{0, 1, 2}, {3}} make a class of two. This
  // keeps the spectra of one sample on the same side.
  splits.SetClassSizes(data.SamplesPerClass());
  CProgressEvent splitting = operation.Part(0.2, 1.0);
  error = RunSplits(splits, classification, model, run, log, {&splitting, request});
  if (error != CQTXError::QTX_OK) return error;
  run.ReportRates(correctRates, wrongRates, unclassifiedRates);
  return operation.Finish();
}

ERRORCODES CClassificationCrossValidation::ClassifyOnModel(
    CClassification& classification, std::vector<double>& correctRates,
    std::vector<double>& wrongRates, std::vector<double>& unclassifiedRates, Decisions& ofSpectra,
    Decisions& ofSamples, std::ostream* const log, IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  Indices spectraPerClass;
  ERRORCODES error = CheckDataContainer(spectraPerClass);
  if (error != CQTXError::QTX_OK) return error;
  operation.Report(0.0);
  const CClassification::CalibratorTable none;  // the model recalibrates them
  const LabelledSpectra data = {m_classes, spectraPerClass, m_measurements, none};
  if (!data.HasValidMeasurements()) return CQTXError::SPECTRASEQACCESS_INITIALIZATIONFAILED;
  // Adding first makes sure that class c exists when it is changed. A facade with classes A, B, C
  // and the data X, Y goes through A B C X, X B C X and X B C X Y to X Y C X Y; an empty one ends
  // with X Y.
  for (unsigned int c = 0; c < m_classes.size(); ++c) {
    classification.Add_TrainingDataClass(m_classes[c], nullptr);
    classification.Change_TrainingDataClass(c, m_classes[c], nullptr);
  }

  IndexLists all;
  for (const unsigned int count : data.SamplesPerClass()) {
    all.push_back(IndicesBelow(count));
  }
  SplitRun run(data, ofSpectra, ofSamples, log);
  CProgressEvent testing = operation.Part(0.2, 1.0);
  testing.Set_ProgressValue(0.0);
  Split split;
  // Nothing is trained here, so all samples can be on both sides; only the test part is evaluated.
  error = run.MakeSplit(all, all, split);
  if (error != CQTXError::QTX_OK) return error;
  // True where CrossValidate passes false: the table of calibrators is empty here, so the spectra
  // are recalibrated by the model.
  error = run.EvaluateTestParts(classification.Get_Model(), split, true, {&testing, request});
  if (error != CQTXError::QTX_OK) return error;
  run.ReportRates(correctRates, wrongRates, unclassifiedRates);
  return operation.Finish();
}

}  // namespace ZELM::QTX
