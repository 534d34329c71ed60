/*
 * Uses the intensities of spectra as feature vectors and scales them. For training, PrepareData()
 * loads one block of rows per class, normalizes all blocks together and puts the resulting
 * preparation into the model; PrepareDataForClassification() later loads new spectra and
 * normalizes them with such a preparation. Both ask for an abort between loading and scaling.
 */
#include "qtx/classification/preparation/internal/ClassificationPrep.h"

#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The count reports its status through error, which the loop tests before each spectrum, so a
// failed count loads nothing. If the third spectrum fails, rows keeps the first two.
CQTXError::ERRORCODES LoadIntensities(const ISpectraSeqAccess& spectra, FeatureRows& rows) {
  rows.clear();
  CQTXError::ERRORCODES error;
  const unsigned int count = GetNumberOfSpectra(spectra, error);
  for (unsigned int i = 0; i < count && error == CQTXError::QTX_OK; ++i) {
    std::vector<double> intensities;
    error = spectra.Load_Spectrum(i, intensities);
    if (error == CQTXError::QTX_OK) rows.push_back(std::move(intensities));
  }
  return error;
}

}  // namespace

CQTXError::ERRORCODES CClassificationPrepSimple::PrepareData(
    const CClassificationPrepParameterSimple& parameter, const Sequences& classes,
    FeatureData& data, CClassificationModel& model, IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  data.clear();
  for (const ISpectraSeqAccess* spectra : classes) {
    FeatureRows rows;
    if (const ERRORCODES error = LoadIntensities(*spectra, rows); error != CQTXError::QTX_OK) {
      return error;
    }
    // Reached only when the whole class is loaded; after a failure data holds the complete classes
    // before it, still unscaled.
    data.push_back(std::move(rows));
  }
  if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  operation.Report(0.4);

  const auto method = parameter.Get_NormalizationMethod();
  // This choice affects only the range of progress that scaling reports, not the scaling itself,
  // which gets the method directly.
  const bool needsNoFit = method == CClassificationPrepParameter::ZERO_ONE_SPECTRUM;
  CProgressEvent scaling = needsNoFit ? operation.Part(0.4, 0.7) : operation.Part(0.6, 0.8);
  CClassificationModelPrepSimple preparation;
  NormalizeTrainingData(method, data, preparation, scaling);
  // Comes last, so that a failed load or an abort leaves the former preparation in the model.
  model.Set_ModelPrep(&preparation);
  return operation.Finish();
}

CQTXError::ERRORCODES CClassificationPrepSimple::PrepareDataForClassification(
    const ISpectraSeqAccess& spectra, const CClassificationModelPrep& model, FeatureRows& rows,
    IProgressEvent* progress, IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (const ERRORCODES error = LoadIntensities(spectra, rows); error != CQTXError::QTX_OK) {
    return error;
  }
  // An abort here leaves rows filled with raw intensities that have not been normalized.
  if (!operation.Proceed(1, 2)) return CQTXError::QTX_USER_ABORT;
  Normalize(model, rows);
  return operation.Finish();
}

}  // namespace ZELM::QTX
