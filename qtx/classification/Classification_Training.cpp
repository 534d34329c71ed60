/*
 * Keeps the settings of a classification method and trains the model with them.
 * Set_MethodParameter stores a copy made by the matching method kind; ApplyMethod checks settings
 * and data, puts the prepared rows and subclasses into a container and hands it to the train
 * function of that kind. Both the settings and the prepared data must be in place before
 * ApplyMethod. Failed checks come back as error codes, while exceptions are reported and thrown
 * on.
 */
#include <boost/make_shared.hpp>

#include "qtx/classification/Classification.h"
#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/clustering/internal/SelectedFeatures.h"
#include "qtx/classification/internal/MethodKinds.h"
#include "qtx/classification/internal/Report.h"
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"
#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

using namespace internal;
using ERRORCODES = CQTXError::ERRORCODES;

namespace {

using Parameter = CClassificationMethodParameter;

// Tells which methods may come without clustering settings. A linear SVM may only when its basis
// is the classifier itself.
bool DecidesWithoutClustering(const Parameter& parameter) {
  if (const auto* svm = dynamic_cast<const CClassificationMethodParameterSVMLinear*>(&parameter)) {
    return svm->Get_BasisOfClustering() == svm->SVM_CLASSIFIER;
  }
  return parameter.GetClassID() == Parameter::PARAMETER_SVM_KERNELIZED ||
         parameter.GetClassID() == Parameter::PARAMETER_QUICKCLASSIFIER;
}

bool WantsDistanceMatrix(const Parameter& parameter) {
  // The cast of a null pointer gives null, so missing clustering settings simply mean no matrix.
  const auto* neighbours =
      dynamic_cast<const CClusteringParameterKNN*>(parameter.Get_ClusteringParameter());
  return neighbours != nullptr && neighbours->Get_CreateDistanceMatrix();
}

}  // namespace

ERRORCODES CClassification::Set_MethodParameter(const Parameter& parameter) {
  const MethodKind* kind = FindMethodKind(parameter.GetClassID());
  // An unsupported parameter also clears the earlier settings, so ApplyMethod then reports them as
  // missing instead of training with old ones.
  m_methodParameter = kind != nullptr ? kind->copyParameter(parameter) : nullptr;
  return m_methodParameter ? CQTXError::QTX_OK
                           : CQTXError::CCLASSIFICATION_UNSUPPORTED_METHOD_PARAMETER;
}

ERRORCODES CClassification::ApplyMethod(std::ostream* const stream, IProgressEvent* progress,
                                        IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  const Report report(stream);
  report << "ApplyMethod started ..." << std::endl;
  const Parameter* parameter = m_methodParameter.get();
  if (parameter == nullptr ||
      (parameter->Get_ClusteringParameter() == nullptr && !DecidesWithoutClustering(*parameter))) {
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
  // No common feature count and a count of zero are both turned down here, before the container is
  // built.
  if (FeatureCountOf(m_preparedData).value_or(0) == 0) {
    return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  }

  const auto data = boost::make_shared<CClassificationDataContainer>(m_preparedData);
  data->SetSubClasses(m_subClasses);
  data->SetSubClassDescription(m_subClassDescription);
  data->SetIndicesOfSpectra(SelectedFeatures::AllRows(m_preparedData));
  if (WantsDistanceMatrix(*parameter) && !data->CreateDistanceMatrix()) {
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }

  try {
    // The model is changed from here on, so a training that fails later does not leave it as it
    // was.
    m_model.Set_NumberOfClasses(data->size());
    const Training training = {data, stream, progress, request, m_model, m_random};
    // The kind is used without a null check; this relies on Set_MethodParameter keeping settings
    // only when it has found their kind.
    return operation.Finish(FindMethodKind(parameter->GetClassID())->train(*parameter, training));
  } catch (const std::bad_alloc&) {
    // Only the report differs between the two handlers; the caller gets the original exception
    // either way.
    report << "ApplyMethod: Error: Out of memory" << std::endl;
    throw;
  } catch (...) {
    report << "ApplyMethod: Error: Internal Error caught.";
    throw;
  }
}

}  // namespace ZELM::QTX
