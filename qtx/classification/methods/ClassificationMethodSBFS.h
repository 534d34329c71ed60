#pragma once

#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/methods/ClassificationMethodParameterSBFS.h"
#include "qtx/classification/methods/ClassificationModelMethodSBFS.h"

namespace ZELM::QTX {

class CRandom;

// Trains by sequential floating feature selection. Every step clusters the data once for each
// feature, and a backward search takes a step for nearly each feature: it suits a few dozen.
class CClassificationMethodSBFS : public CClassificationMethod {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  E_KORVANT_METHOD GetClassID() const override { return METHOD_SBFS; }

  // Gives the model its trained part. The p-values of Welch's test for every feature go to the file
  // pvalues_ttest.dat in the working directory. A forward search starts with the two features of
  // the smallest ones, and a backward search without them. After a stop the model may hold the best
  // choice so far. Stream, progress and request may be null; nothing is drawn.
  //   CCLASSIFICATION_PARAMETER_OBJECT_MISSING     no clustering parameter
  //   CCLASSIFICATION_SPECTRA_DATA                 no vectors in one of the first two classes,
  //                                                unequal vectors, or too few features to start
  //   CCLASSIFICATION_INCORRECT_PARAMETER_SETTING  an unknown direction
  //   CCLASSIFICATION_PARAMETER_CLUSTER_SIZE_MISSING  no choice of features tells two classes apart
  ERRORCODES ApplyMethod(const CClassificationMethodParameterSBFS& parameter,
                         const CClassificationDataContainer& data, std::ostream* stream,
                         IProgressEvent* progress, IRequest* request, CClassificationModel& model,
                         CRandom& random) const;

  // Replaces the results and adds to the class counts. It can be stopped only before it starts.
  ERRORCODES Classify(const CClassificationModel::Rows& vectors,
                      const CClassificationModelMethodSBFS& model,
                      CClassificationModel::Results& results,
                      std::vector<unsigned int>& classCounts, unsigned int& unclassified,
                      IProgressEvent* progress, IRequest* request) const;
};

}  // namespace ZELM::QTX
