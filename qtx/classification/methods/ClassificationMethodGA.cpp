/*
 * Searches for a set of feature columns on which a clustering tells the classes apart, and
 * classifies vectors by the set it found. ApplyMethod() checks the settings, weighs the columns,
 * settles the cluster size, lets Evolution search and stores the winner in the model. When the
 * fixed columns already fill the model, HandleNothingToVary() trains once instead. Weights go by
 * column number, and the search gets their running sums. Classify() needs the trained model but
 * none of the settings.
 */
#include "qtx/classification/methods/ClassificationMethodGA.h"

#include <algorithm>
#include <cmath>
#include <iostream>
#include <limits>
#include <numeric>

#include "qtx/classification/methods/internal/Decisions.h"
#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/classification/methods/internal/genetic/Evolution.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/statistics/Statistics.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Parameter = CClassificationMethodParameterGA;

// How far the class means of a feature lie apart, and how far its values spread within the classes.
struct Separation {
  // Each sample holds the values of one class. Distance adds up the gaps between each pair of
  // means, and spread is the root of the summed variances: means 1, 2 and 4 give 1 + 3 + 2 = 6,
  // variances 4, 3 and 2 give 3.
  explicit Separation(const std::vector<std::vector<double>>& samples) {
    std::vector<double> means;
    for (const std::vector<double>& sample : samples) {
      double mean = 0.0, variance = 0.0;
      CStatistics().Variance(sample, mean, variance);
      // One value has no spread to measure. The NaN makes the comparisons with spread false, so
      // such a feature weighs 0 and is not perfect either.
      spread += sample.size() > 1 ? variance : std::numeric_limits<double>::quiet_NaN();
      for (const double other : means) distance += std::abs(mean - other);
      means.push_back(mean);
      // Rounding errors grow with the size of the values, so the limit follows the largest mean:
      // 1000 gives 1e-6.
      rounding = std::max(rounding, kRounding * std::abs(mean));
    }
    spread = std::sqrt(spread);
  }

  // Distance 6 over spread 3 weighs 2. A spread within the rounding limit would blow the quotient
  // up, so it gives 0, as does a quotient that is not finite.
  double Weight() const {
    return spread > rounding && std::isfinite(distance / spread) ? distance / spread : 0.0;
  }
  // The values are constant within the classes but differ between them. Weight() gives 0 here,
  // which CalculateMutationWeights() raises afterwards.
  bool IsPerfect() const { return spread <= rounding && distance > rounding; }

  static constexpr double kRounding = 1e-9;  // of a mean

  double distance = 0.0;
  double spread = 0.0;
  double rounding = 0.0;
};

// The order matters: pointers are tested before they are followed, and the columns are counted
// before the limits are held against them.
CQTXError::ERRORCODES Check(const Parameter* parameter, const CClustering::SharedData& data) {
  if (parameter == nullptr || !data || data->size() == 0 || data->at(0).empty()) {
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
  const unsigned int maxSize = parameter->Get_MaximalModelSize();
  if (parameter->Get_MinimalModelSize() == 0 || parameter->Get_MinimalModelSize() > maxSize) {
    return CQTXError::CCLASSIFICATION_PARAMETER_INCORRECT_MIN_MAX;
  }
  const CClusteringParameter* clustering = parameter->Get_ClusteringParameter();
  if (clustering == nullptr) return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  if (!AsCentroidParameter(clustering) && !AsKnnParameter(clustering)) {
    return CQTXError::CCLASSIFICATION_PARAMETER_WRONG_OBJECT;
  }
  // The automatic size is worked out on columns picked by weight, so it cannot go with a method
  // that gives no weights.
  if (WithAutomaticSize(clustering) &&
      parameter->Get_MutationWeightMethod() == Parameter::WEIGHT_NONE) {
    return CQTXError::CCLASSIFICATION_PARAMETER_CLUSTER_SIZE_MISSING;
  }
  const std::optional<std::size_t> columns = FeatureCountOf(data->GetData());
  if (!columns) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  if (*columns < maxSize) return CQTXError::CCLASSIFICATION_PARAMETER_MAX_TOO_LARGE;
  if (parameter->Get_FixedIndices().size() > maxSize) {
    return CQTXError::CCLASSIFICATION_PARAMETER_TOO_MANY_FIXED_INDICES;
  }
  return AreAllBelow(parameter->Get_FixedIndices(), *columns)
             ? CQTXError::QTX_OK
             : CQTXError::CCLASSIFICATION_PARAMETER_FIXED_INDEX_TOO_LARGE;
}

// An automatic cluster size starts as the optimal one for the heaviest features.
ClonePtr<CClusteringParameter> StartClustering(const Parameter& parameter,
                                               const CClassificationDataContainer& data,
                                               const std::vector<double>& weights,
                                               const Report& report) {
  const auto* automatic = WithAutomaticSize(parameter.Get_ClusteringParameter());
  if (automatic == nullptr) return CopyOrNone(parameter.Get_ClusteringParameter());
  // Column 0 serves when there are no weights to pick by.
  std::vector<unsigned int> columns = {0};
  if (!weights.empty()) {
    CClassificationMethodGA::SelectBestColumns(weights, parameter.Get_MaximalModelSize(), columns);
  }
  report << "Model for automatic cluster size determination: " << TextOf(columns) << std::endl;
  CClusteringParameterCentroid sized = *automatic;
  sized.Set_MaximalClusterSize(
      sized.CalculateOptimalClusterSize(data, columns, report.Stream(), sized.kWholeScan));
  return ClonePtr<CClusteringParameter>(sized);
}

}  // namespace

CQTXError::ERRORCODES CClassificationMethodGA::ApplyMethod(
    const Parameter* parameter, const CClustering::SharedData& data, std::ostream* stream,
    IProgressEvent* progress, IRequest* request, CClassificationModel& model,
    CRandom& random) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (const ERRORCODES error = Check(parameter, data); error != CQTXError::QTX_OK) return error;
  // Check() has ruled out more fixed columns than the maximum, so equality means that no column is
  // left to choose.
  if (parameter->Get_FixedIndices().size() == parameter->Get_MaximalModelSize()) {
    return HandleNothingToVary(parameter, data, stream, progress, request, random, model);
  }

  std::vector<double> weights, weightSums;
  CalculateMutationWeights(*data, parameter->Get_MutationWeightMethod(), weights, weightSums);
  operation.Report(0.05);
  const Report report(stream);
  const auto clustering = StartClustering(*parameter, *data, weights, report);
  // A size that is still automatic after the calculation ends the training before the search.
  if (WithAutomaticSize(clustering.get())) {
    return CQTXError::CCLASSIFICATION_PARAMETER_CLUSTER_SIZE_MISSING;
  }
  operation.Report(0.1);

  Evolution evolution(*parameter, data, *clustering, weightSums, random, report, operation);
  const ERRORCODES outcome = evolution.Run();
  // Without a winner the model stays as it was passed in. A winner is processed even if the run
  // ended with an error code, which Finish() receives below.
  if (!evolution.Winner()) return outcome;

  CClassificationGAModel winner = *evolution.Winner();
  std::vector<double> weightsOfWinner;
  // With WEIGHT_NONE this call fails and leaves weightsOfWinner empty; training goes on
  // regardless.
  Get_WeightsForModelIndices(weights, winner, weightsOfWinner);
  winner.SetWeightsForPeakIndices(weightsOfWinner);
  CClassificationModelMethodGA trained(winner);
  if (parameter->GetUseOutlierMode()) {
    // An abort here drops the winner, since the model is set only after this block.
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
    SetOutlierStatisticOf(trained, data->GetData());
  }
  model.Set_ModelMethod(&trained);
  std::cout << "Method GA finished ..." << std::endl;
  return operation.Finish(outcome);
}

// The fixed columns are the model, so one clustering is trained on them without a search. The
// pointers are tested here again, independently of Check().
CQTXError::ERRORCODES CClassificationMethodGA::HandleNothingToVary(
    const Parameter* parameter, const CClustering::SharedData& data, std::ostream* stream,
    IProgressEvent* progress, IRequest* request, CRandom& random, CClassificationModel& model) {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (parameter == nullptr || !data || parameter->Get_ClusteringParameter() == nullptr) {
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
  const CClusteringParameter& settings = *parameter->Get_ClusteringParameter();
  const std::vector<unsigned int>& columns = parameter->Get_FixedIndices();
  if (AsCentroidParameter(&settings)) operation.Report(0.5);
  ERRORCODES error;
  const SharedClustering clustering =
      SharedClustering::TrainWithOptimalSize(data, columns, settings, stream, error, &random);
  if (!clustering) return operation.Finish(error);

  const Report report(stream);
  report << "model: ";
  for (const unsigned int column : columns) report << column << "  ";
  report << "Fitness = " << clustering.AtanFitness() << " (" << clustering.Fitness() << ")"
         << std::endl;
  const CClassificationModelMethodGA trained(CClassificationGAModel(columns, *clustering.get()));
  model.Set_ModelMethod(&trained);
  return operation.Finish();
}

void CClassificationMethodGA::CalculateMutationWeights(const CClassificationDataContainer& data,
                                                       Parameter::WEIGHT_METHOD method,
                                                       std::vector<double>& weights,
                                                       std::vector<double>& weightSums) {
  weights.clear();
  weightSums.clear();
  if (method == Parameter::WEIGHT_NONE) return;
  std::vector<std::vector<double>> samples;
  std::vector<std::size_t> perfect;
  double largest = 0.0;
  for (std::size_t j = 0, columns = FeatureCountOf(data.GetData()).value_or(0); j < columns; ++j) {
    GatherColumn(data.GetData(), j, samples);
    weights.push_back(CalculateColumnWeight(samples, method));
    largest = std::max(largest, weights.back());
    // A perfect column has to wait for its weight, because the largest one is known only after the
    // loop.
    if (method == Parameter::WEIGHT_CENTROID && weights.back() == 0.0 &&
        Separation(samples).IsPerfect()) {
      perfect.push_back(j);
    }
  }
  // Weights 2, 0 and 5 with the second column perfect become 2, 5 and 5, with running sums 2, 7
  // and 12. If no other column has a weight, the perfect ones get 1.
  for (const std::size_t j : perfect) weights[j] = largest > 0.0 ? largest : 1.0;
  // When no column separates the classes, both vectors end up empty, as with WEIGHT_NONE.
  if (largest == 0.0 && perfect.empty()) weights.clear();
  std::partial_sum(weights.begin(), weights.end(), std::back_inserter(weightSums));
}

double CClassificationMethodGA::CalculateColumnWeight(
    const std::vector<std::vector<double>>& samples, Parameter::WEIGHT_METHOD method) {
  // A class without values gives the column a weight of 1 under any method, and keeps empty lists
  // away from Separation.
  if (std::ranges::any_of(samples, &std::vector<double>::empty)) return 1.0;
  return method == Parameter::WEIGHT_CENTROID ? Separation(samples).Weight() : 0.0;
}

void CClassificationMethodGA::SelectBestColumns(const std::vector<double>& weights,
                                                unsigned int count,
                                                std::vector<unsigned int>& columns) {
  columns.clear();
  // Position count - 1 must lie inside ranked, so count is capped at the number of weights and
  // zero leaves early.
  count = std::min<std::size_t>(count, weights.size());
  if (count == 0) return;
  std::vector<double> ranked = weights;
  // Puts only the element at count - 1 in its sorted place: for weights 4, 1 and 3 and a count of
  // 2 it is 3. This reorders, so it works on a copy; weights must stay in column order.
  std::ranges::nth_element(ranked, ranked.begin() + count - 1, DescendingNaNLast());
  for (unsigned int j = 0; columns.size() < count; ++j) {
    if (!DescendingNaNLast()(ranked[count - 1], weights[j])) columns.push_back(j);
  }
}

// Gives the weights in the order of the model's indices: weights 2, 7 and 5 with indices 0 and 2
// give 2 and 5. A refusal leaves weightsOfModel untouched.
CQTXError::ERRORCODES CClassificationMethodGA::Get_WeightsForModelIndices(
    const std::vector<double>& weights, const CClassificationGAModel& model,
    std::vector<double>& weightsOfModel) {
  if (weights.empty() || model.Get_NumberOfIndices() > weights.size() ||
      !AreAllBelow(model.Get_ModelIndices(), weights.size())) {
    return CQTXError::CCLASSIFICATION_INTERNAL;
  }
  weightsOfModel.clear();
  for (const unsigned int j : model.Get_ModelIndices()) weightsOfModel.push_back(weights[j]);
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CClassificationMethodGA::Classify(
    const CClassificationModel::Rows& vectors, const CClassificationModelMethodGA* model,
    CClassificationModel::Results& results, std::vector<unsigned int>& classCounts,
    unsigned int& unclassified, IProgressEvent* progress, IRequest* request) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (model == nullptr) return CQTXError::CCLASSIFICATION_MODEL_NOT_INITIALIZED;
  // This comes after the test of the model, so a null model leaves the old results in place.
  // classCounts keeps its length and restarts from zero.
  results.clear();
  std::ranges::fill(classCounts, 0);
  const auto decide = [&](const std::vector<double>& vector, CClustering::Result& result) {
    ERRORCODES error;
    model->Get_Model().Classify(vector, result, error);
    return error;
  };
  return operation.Finish(DecideEach(vectors, model, results, classCounts, unclassified, decide,
                                     ReportsShareOf(operation, vectors.size())));
}

}  // namespace ZELM::QTX
