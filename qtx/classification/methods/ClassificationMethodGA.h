#pragma once

#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/methods/ClassificationMethodParameterGA.h"
#include "qtx/classification/methods/ClassificationModelMethodGA.h"

namespace ZELM::QTX {

// Trains by a genetic algorithm, which looks for the few features in which a clustering tells the
// classes apart. The same data and the same state of the generator give the same model.
class CClassificationMethodGA : public CClassificationMethod {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Parameter = CClassificationMethodParameterGA;

  E_KORVANT_METHOD GetClassID() const override { return METHOD_GA; }

  // Gives the model its trained part, and says so on the standard output. A stop between two
  // generations still stores the best individual. Stream, progress and request may be null. The
  // codes of refusal start with CCLASSIFICATION_:
  //   PARAMETER_OBJECT_MISSING          no settings, no clustering parameter, no first vector
  //   PARAMETER_INCORRECT_MIN_MAX       the minimal size is 0 or above the maximal one
  //   PARAMETER_CLUSTER_SIZE_MISSING    an automatic cluster size without weights, or no size at
  //                                     which the heaviest features tell two classes apart
  //   PARAMETER_MAX_TOO_LARGE           the data have fewer features than the maximal size
  //   PARAMETER_TOO_MANY_FIXED_INDICES, PARAMETER_FIXED_INDEX_TOO_LARGE
  //   SPECTRA_DATA                      vectors of unequal length
  ERRORCODES ApplyMethod(const Parameter* parameter, const CClustering::SharedData& data,
                         std::ostream* stream, IProgressEvent* progress, IRequest* request,
                         CClassificationModel& model, CRandom& random) const;

  // Replaces the results and the counts. It can be stopped only before it starts.
  ERRORCODES Classify(const CClassificationModel::Rows& vectors,
                      const CClassificationModelMethodGA* model,
                      CClassificationModel::Results& results,
                      std::vector<unsigned int>& classCounts, unsigned int& unclassified,
                      IProgressEvent* progress, IRequest* request) const;

  // The weights by which features are drawn, and their running sums; none when all would be 0. A
  // feature that varies between the classes but within none gets the largest weight of all.
  static void CalculateMutationWeights(const CClassificationDataContainer& data,
                                       Parameter::WEIGHT_METHOD method,
                                       std::vector<double>& weights,
                                       std::vector<double>& weightSums);
  // From the values of one feature in each class: the distances of all pairs of class means, over
  // the root of the summed variances. It is 0 where that is not defined, and 1 with an empty class.
  static double CalculateColumnWeight(const std::vector<std::vector<double>>& samples,
                                      Parameter::WEIGHT_METHOD method);
  // The first `count` features that weigh as much as the count-th heaviest.
  static void SelectBestColumns(const std::vector<double>& weights, unsigned int count,
                                std::vector<unsigned int>& columns);
  // CCLASSIFICATION_INTERNAL when the weights do not cover the model's indices.
  static ERRORCODES Get_WeightsForModelIndices(const std::vector<double>& weights,
                                               const CClassificationGAModel& model,
                                               std::vector<double>& weightsOfModel);

  // The training when the fixed indices fill the model. Clusters always get their optimal size, and
  // the model has neither weights nor an outlier statistic.
  static ERRORCODES HandleNothingToVary(const Parameter* parameter,
                                        const CClustering::SharedData& data, std::ostream* stream,
                                        IProgressEvent* progress, IRequest* request,
                                        CRandom& random, CClassificationModel& model);
};

}  // namespace ZELM::QTX
