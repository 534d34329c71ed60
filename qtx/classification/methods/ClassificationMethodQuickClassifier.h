#pragma once

#include "qtx/classification/ClassificationDataContainer.h"
#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
#include "qtx/classification/methods/ClassificationModelMethodQuickClassifier.h"

namespace ZELM::QTX {

class CRandom;

// Trains the QuickClassifier. It looks at each feature once, and so suits many thousands of them.
class CClassificationMethodQuickClassifier : public CClassificationMethod {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  CClassificationMethodQuickClassifier() = default;
  // The number means nothing.
  explicit CClassificationMethodQuickClassifier(unsigned int) {}

  E_KORVANT_METHOD GetClassID() const override { return METHOD_QUICKCLASSIFIER; }

  // Gives the model its trained part. The search for the number of features writes its trials to
  // the standard output; stream, progress, request and generator are not used.
  //   CCLASSIFICATION_SPECTRA_DATA                      no vectors in the first class, or vectors
  //                                                     of unequal length
  //   CCLASSIFICATION_PARAMETER_FIXED_INDEX_TOO_LARGE   a fixed index names no feature
  // With the following two the model gets the traits, but no best columns:
  //   CCLASSIFICATION_PARAMETER_TOO_MANY_FIXED_INDICES  more fixed indices than features
  //   UNKNOWN                                           a sort mode that ranks nothing
  ERRORCODES ApplyMethod(const CClassificationMethodParameterQuickClassifier& parameter,
                         const CClassificationDataContainer& data, std::ostream* stream,
                         IProgressEvent* progress, IRequest* request, CClassificationModel& model,
                         CRandom& random) const;

  ERRORCODES Classify(const CClassificationModel::Rows& vectors,
                      const CClassificationModelMethodQuickClassifier& model,
                      CClassificationModel::Results& results,
                      std::vector<unsigned int>& classCounts, unsigned int& unclassified,
                      IProgressEvent* progress, IRequest* request) const {
    return model.Classify(vectors, results, classCounts, unclassified, progress, request);
  }

 private:
  static ERRORCODES SelectBestColumns(
      const CClassificationMethodParameterQuickClassifier& parameter,
      const CClassificationDataContainer& data, CClassificationModelMethodQuickClassifier& model);
};

}  // namespace ZELM::QTX
