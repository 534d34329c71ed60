#pragma once

#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"
#include "qtx/classification/methods/ClassificationModelMethodSVMKernelized.h"

namespace ZELM::QTX {

// Trains the kernel machine by sequential minimal optimisation, on all features.
class CClassificationMethodSVMKernelized : public CClassificationMethod {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  E_KORVANT_METHOD GetClassID() const override { return METHOD_SVM_KERNELIZED; }

  // Gives the model its trained part. The stream receives how the training vectors are classified.
  // Stream, progress and request may be null. The model stays as it was after a stop at the very
  // start and with
  //   CCLASSIFICATION_SPECTRA_DATA              fewer than two classes, an empty one, or vectors
  //                                             that are empty or of unequal length.
  // It gets a part that refuses to classify after a later stop, a failure of the solver, and with
  //   CCLASSIFICATION_PARAMETER_OBJECT_MISSING  no kernel
  //   CCLASSIFICATION_PARAMETER_WRONG_OBJECT    another optimisation than ONE_AGAINST_REST.
  // With CSMOSOLVER_CONVERGENCE_FAILED it classifies, by planes that may not be the best.
  ERRORCODES ApplyMethod(const CClassificationMethodParameterSVMKernelized& parameter,
                         const CClassificationDataContainer& data, std::ostream* stream,
                         IProgressEvent* progress, IRequest* request,
                         CClassificationModel& model) const;

  ERRORCODES Classify(const CClassificationModel::Rows& vectors,
                      const CClassificationModelMethodSVMKernelized& model,
                      CClassificationModel::Results& results,
                      std::vector<unsigned int>& classCounts, unsigned int& unclassified,
                      IProgressEvent* progress, IRequest* request) const {
    return model.Classify(vectors, results, classCounts, unclassified, progress, request);
  }
};

}  // namespace ZELM::QTX
