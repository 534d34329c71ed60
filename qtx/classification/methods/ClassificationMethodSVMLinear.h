#pragma once

#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"
#include "qtx/classification/methods/ClassificationModelMethodSVMLinear.h"

namespace ZELM::QTX {

// Trains the linear support vector machine: it finds the planes, takes what they have shown out of
// the data, finds the next planes in the rest, and ends with the clustering.
class CClassificationMethodSVMLinear : public CClassificationMethod {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Parameter = CClassificationMethodParameterSVMLinear;
  using Model = CClassificationModelMethodSVMLinear;

  E_KORVANT_METHOD GetClassID() const override { return METHOD_SVM_LINEAR; }

  // Gives the model its trained part. The stream receives the separations and how the training
  // vectors are classified; the search for the number of columns writes its trials to the standard
  // output. Stream, progress and request may be null. CSMOSOLVER_CONVERGENCE_FAILED comes with the
  // planes that were reached. Other failures of the solver, a stop, and these codes leave the model
  // as it was:
  //   CCLASSIFICATION_SPECTRA_DATA                      fewer than two classes, an empty one, or
  //                                                     vectors that are empty or of unequal length
  //   CCLASSIFICATION_PARAMETER_OBJECT_MISSING          no clustering parameter for the basis
  //   CCLASSIFICATION_PARAMETER_FIXED_INDEX_TOO_LARGE   a fixed index names no feature
  //   CCLASSIFICATION_INCORRECT_PARAMETER_SETTING       not two penalties for every plane
  //   CSVM_SAME_MEANS                                   a class has the same mean as the rest
  // When only the clustering cannot be built, the model gets all the rest, and the code is
  //   CCLASSIFICATION_PARAMETER_OBJECT_MISSING          no column scores higher than the others
  //   CCLASSIFICATION_PARAMETER_TOO_MANY_FIXED_INDICES  more fixed indices than features
  //   CCLASSIFICATION_PARAMETER_MAX_TOO_LARGE           fixed indices, and more best columns than
  //                                                     features
  //   CCLASSIFICATION_INCORRECT_PARAMETER_SETTING       an unknown basis
  //   CCLASSIFICATION_PARAMETER_CLUSTER_SIZE_MISSING    no size of clusters tells two classes apart
  ERRORCODES ApplyMethod(const Parameter& parameter, const CClustering::SharedData& data,
                         std::ostream* stream, IProgressEvent* progress, IRequest* request,
                         CClassificationModel& model) const;

  ERRORCODES Classify(const CClassificationModel::Rows& vectors, const Model& model,
                      CClassificationModel::Results& results,
                      std::vector<unsigned int>& classCounts, unsigned int& unclassified,
                      IProgressEvent* progress, IRequest* request) const {
    return model.Classify(vectors, results, classCounts, unclassified, progress, request);
  }

 private:
  static ERRORCODES FindDirections(const Parameter& parameter,
                                   CClassificationDataContainer::Data classes, std::ostream* stream,
                                   const internal::LongOperation& operation, Model& model);
  static ERRORCODES CalculateNumberOfBestColumns(const CClustering::SharedData& data,
                                                 Parameter& parameter, const Model& model);
};

}  // namespace ZELM::QTX
