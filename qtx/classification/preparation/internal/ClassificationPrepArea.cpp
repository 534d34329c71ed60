/*
 * Runs the stages of the area preparation: find a calibrator for every spectrum, average the
 * spectra, then determine peaks and features. PrepareData() does this in one go.
 * RecalibrateAllSpectra() and PrepareDataWithoutRecalibration() split it, and the caller carries
 * the calibrators from the first to the second. PrepareDataForClassification() applies a finished
 * model to new spectra instead. Each stage needs the output of the one before, gets its own range
 * of the progress, and ends the operation with its code if it fails.
 */
#include "qtx/classification/preparation/internal/ClassificationPrepArea.h"

#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/classification/preparation/internal/SpectrumPeaks.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

using namespace internal;

CQTXError::ERRORCODES CClassificationPrepArea::PrepareData(
    const Parameter& parameter, const Sequences& classes, FeatureData& data,
    CClassificationModel& model, Result& result, const Writers* writers, IProgressEvent* progress,
    IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (classes.empty()) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;

  CalibratorTable calibrators(classes.size());
  // Recalibration gets the larger share of the progress: with it the stages end at 0.7, 0.8 and
  // 1.0, without it at 0.3, 0.5 and 1.0.
  const double shareOfCalibrators = parameter.Get_UseReCalibration() ? 0.7 : 0.3;
  const double shareOfAverage = parameter.Get_UseReCalibration() ? 0.8 : 0.5;
  CProgressEvent calibrating = operation.Part(0.0, shareOfCalibrators);
  // Passed to FindCalibrators() first and then to the averaging as its axis, so these two calls
  // cannot change places.
  CCalibrator axis;
  ERRORCODES error =
      FindCalibrators(parameter, classes, calibrators, axis, model, &calibrating, request);
  if (error != CQTXError::QTX_OK) return error;
  CProgressEvent averaging = operation.Part(shareOfCalibrators, shareOfAverage);
  error =
      CalculateAverageSpectrum(classes, calibrators, &axis, writers, result, &averaging, request);
  if (error != CQTXError::QTX_OK) return error;
  if (!operation.Proceed(shareOfAverage, 1.0)) return CQTXError::QTX_USER_ABORT;

  CProgressEvent features = operation.Part(shareOfAverage, 1.0);
  // Only this stage receives data, so a failure or abort before it leaves the caller's features as
  // they were.
  error = DeterminePeaksAndCharacteristics(parameter, classes, calibrators, model, result, data,
                                           &features, request);
  return error == CQTXError::QTX_OK ? operation.Finish() : error;
}

CQTXError::ERRORCODES CClassificationPrepArea::RecalibrateAllSpectra(
    const Parameter& parameter, const Sequences& classes, CalibratorTable& calibrators,
    CClassificationModel& model, Result& result, IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (classes.empty()) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  // Drops calibrators of an earlier run before anything can fail, so that the caller is never left
  // with old ones after an error.
  for (Calibrators& list : calibrators) list.clear();
  if (parameter.Get_UseReCalibration() && calibrators.size() < classes.size()) {
    return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  }
  CProgressEvent calibrating = operation.Part(0.0, 0.9);
  CCalibrator ofAll;  // each class keeps its own axis
  ERRORCODES error =
      FindCalibrators(parameter, classes, calibrators, ofAll, model, &calibrating, request);
  if (error != CQTXError::QTX_OK) return error;

  CProgressEvent averaging = operation.Part(0.9, 1.0);
  // Ascending order matters, because the result accepts an average only for a class it already
  // holds or for the next new one.
  for (unsigned int c = 0; c < classes.size(); ++c) {
    error = CalculateAverageSpectrumForSingleClass(c, *classes[c], calibrators[c], result);
    // Adding 1.0 makes this a floating-point division: the first of four classes gives 0.25 of
    // this part, the last 1.0.
    averaging.Set_ProgressValue((c + 1.0) / classes.size());
    if (error != CQTXError::QTX_OK) return error;
  }
  return operation.Finish();
}

CQTXError::ERRORCODES CClassificationPrepArea::PrepareDataWithoutRecalibration(
    const Parameter& parameter, const Sequences& classes, const CalibratorTable& calibrators,
    CClassificationModel& model, Result& result, FeatureData& data, const Writers* writers,
    IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (classes.empty()) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;

  CProgressEvent averaging = operation.Part(0.0, 0.3);
  // There is no common axis from a calibration stage here, hence the null pointer. The caller's
  // calibrators are only read, so one table can serve several runs with different settings.
  ERRORCODES error =
      CalculateAverageSpectrum(classes, calibrators, nullptr, writers, result, &averaging, request);
  if (error != CQTXError::QTX_OK) return error;
  if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  operation.Report(0.3);

  CProgressEvent features = operation.Part(0.3, 1.0);
  error = DeterminePeaksAndCharacteristics(parameter, classes, calibrators, model, result, data,
                                           &features, request);
  return error == CQTXError::QTX_OK ? operation.Finish() : error;
}

CQTXError::ERRORCODES CClassificationPrepArea::PrepareDataForClassification(
    const Calibrators* calibrators, bool recalibrate, const ISpectraSeqAccess& spectra,
    const CClassificationModelPrepArea& model, FeatureRows& rows, CClassificationPrepResult* result,
    IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;

  ERRORCODES error = CQTXError::QTX_OK;
  Calibrators used;
  // Calibrators from the caller win even if recalibrate is set; an empty list counts as none
  // given. Next comes recalibration, provided that the model has reference masses to align on.
  if (calibrators != nullptr && !calibrators->empty()) {
    used = *calibrators;
    operation.Report(0.1);
  } else if (recalibrate && !model.Get_ReferencePeakMasses().empty()) {
    CProgressEvent recalibration = operation.Part(0.0, 0.7);
    error = RecalibrateSpectra(spectra, model, used, &recalibration, request);
  } else {
    // Also the way for a model without reference masses, even when recalibration was asked for.
    error = GetOriginalCalibrator(spectra, used);
  }
  if (error != CQTXError::QTX_OK) return error;
  const unsigned int count = GetNumberOfSpectra(spectra, error);
  if (error != CQTXError::QTX_OK) return error;
  // Calibrators belong to spectra by position, so the numbers must agree: nine for ten spectra end
  // here, before rows is touched.
  if (used.size() != count) return CQTXError::CCLASSIFICATION_PARAMETER_CALIBRATORS_MISSING;
  if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;

  error = CalculateFeatures(model, spectra, used, rows);
  if (error != CQTXError::QTX_OK) return error;
  operation.Report(0.8);
  // Scales with what the model holds from training rather than with the new spectra, so that both
  // kinds of vectors stay comparable.
  Normalize(model, rows);
  operation.Report(0.9);

  // The cast gives null both for a null result and for one of another class; the peaks are then
  // skipped and the features are still delivered.
  if (auto* areaResult = dynamic_cast<Result*>(result)) {
    const auto match = [&](const LoadedSpectrum& spectrum, const CCalibrator& calibrator) {
      CPeakFinderResult matches;
      CFunction noise;
      const ERRORCODES outcome = FindAndMatchPeaks(model, calibrator, spectrum.y, matches, noise);
      // New spectra have no known class, so all their peaks go under class 0, behind any that the
      // result already holds there. The noise is an output the call demands and is not kept.
      if (outcome == CQTXError::QTX_OK) areaResult->Add_PeaksClass(0, matches);
      return outcome;
    };
    // The features are already complete at this point, so an error from here comes back together
    // with finished rows.
    error = ForEachSpectrumOn(used, spectra, match);
  }
  return error == CQTXError::QTX_OK ? operation.Finish() : error;
}

}  // namespace ZELM::QTX
