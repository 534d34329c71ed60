/*
 * Turns spectra into feature vectors with the preparation that the model holds. The type of that
 * object decides which preparation class does the work, and its error code goes back to the caller
 * through the operation that was started first.
 */
#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/preparation/internal/ClassificationPrepArea.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

CQTXError::ERRORCODES CClassificationModel::PrepareData(
    const ISpectraSeqAccess* const spectra, bool recalibrate, Rows& vectors,
    CClassificationPrepResult* result, const std::vector<CCalibrator>* const calibrators,
    IProgressEvent* progress, IRequest* request) const {
  const internal::LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (!m_preparation) return CQTXError::CCLASSIFICATION_MODEL_NOT_INITIALIZED;
  if (spectra == nullptr) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  // Earlier returns leave the caller's vectors untouched.
  vectors.clear();
  if (const auto* area = dynamic_cast<const CClassificationModelPrepArea*>(m_preparation.get())) {
    return operation.Finish(CClassificationPrepArea::PrepareDataForClassification(
        calibrators, recalibrate, *spectra, *area, vectors, result, progress, request));
  }
  // Whatever is not an area preparation ends here, where calibrators, `recalibrate` and `result`
  // have no effect.
  return operation.Finish(CClassificationPrepSimple::PrepareDataForClassification(
      *spectra, *m_preparation, vectors, progress, request));
}

}  // namespace ZELM::QTX
