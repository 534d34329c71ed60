/*
 * Trains a clustering model on a subset of features found by floating search, and classifies
 * vectors with it. Features are first scored by an analysis of variance, whose two smallest
 * p-values determine the starting subset. FloatingSearch then proposes subsets and rates them
 * through a callback that clusters the data anew in one shared model object. As that object holds
 * whatever was tried last, the winning subset is trained once more before the model receives it.
 */
#include "qtx/classification/methods/ClassificationMethodSBFS.h"

#include <iomanip>

#include "qtx/classification/clustering/internal/SelectedFeatures.h"
#include "qtx/classification/methods/internal/Decisions.h"
#include "qtx/classification/methods/internal/FloatingSearch.h"
#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/datainput/ColumnDumps.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/numerics/statistics/StatisticalTests.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Parameter = CClassificationMethodParameterSBFS;

// More than the 17 significant digits that tell any two doubles apart, so close ratings remain
// distinguishable in the report.
constexpr int kDigitsOfLog = 20;

// Gives one p-value per feature, in feature order. The error of the test is not looked at; groups
// without any variance are accepted through the last argument.
std::vector<double> CalculateSignificanceScores(const ClassVectors& classes, std::size_t features) {
  std::vector<double> scores;
  std::vector<std::vector<double>> samples;
  for (std::size_t feature = 0; feature < features; ++feature) {
    GatherColumn(classes, feature, samples);
    CQTXError::ERRORCODES ignored;
    CTestResult test;
    scores.push_back(AnalyseVariance(ignored, test, CStatistics::PointersTo(samples), false,
                                     /*takesConstantGroups=*/true));
  }
  return scores;
}

// The two features of the smallest p-values, or all others.
FloatingSearch::Subset StartSubset(const std::vector<double>& scores, bool isForward) {
  // Needs at least two scores, which Check guarantees. Scores of 0.5, 0.01, 0.2 and 0.03 put
  // features 1 and 3 first: a forward search starts with these two, a backward search with 0 and
  // 2.
  const std::vector<unsigned int> order = SortedRows(scores, SortDirection::kAscending);
  FloatingSearch::Subset subset(scores.size(), !isForward);
  subset[order[0]] = subset[order[1]] = isForward;
  return subset;
}

// Shows how the model classifies its own training data. Needs a report with a stream, which is
// dereferenced for the clusters; when classification fails, the output ends after the peak
// indices.
void PrintSubset(const Report& report, const CClassificationModelMethodSBFS& model,
                 const CClassificationDataContainer& data) {
  report << kReportRule << "\nFitness= " << model.Get_AtanFitness() << " (" << model.Get_Fitness()
         << ")\n Peak Indices: " << TextOf(model.Get_BestColumns()) << std::endl;
  Verdicts verdicts(data.size());
  if (model.Classify(data, verdicts.correct, verdicts.wrong, verdicts.unclassified,
                     verdicts.results, nullptr, nullptr) != CQTXError::QTX_OK) {
    return;
  }
  PrintConfusion(report, verdicts, " -> ", "");
  model.Get_Clustering()->PrintCluster(*report.Stream(), data.GetSubClassDescription());
}

CQTXError::ERRORCODES Check(const Parameter& parameter, const CClassificationDataContainer& data) {
  if (parameter.Get_ClusteringParameter() == nullptr) {
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
  const bool isBackward = parameter.Get_Direction() == Parameter::SBFS_BACKWARD;
  // Vectors of unequal length count as 0 features and so fail here. A backward start leaves out
  // two features and needs a third to remain; a forward start needs just the two. Classes after
  // the second may be empty.
  if (data.size() < 2 || data[0].empty() || data[1].empty() ||
      FeatureCountOf(data.GetData()).value_or(0) < (isBackward ? 3 : 2)) {
    return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  }
  return isBackward || parameter.Get_Direction() == Parameter::SBFS_FORWARD
             ? CQTXError::QTX_OK
             : CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
}

}  // namespace

CQTXError::ERRORCODES CClassificationMethodSBFS::ApplyMethod(
    const Parameter& parameter, const CClassificationDataContainer& data, std::ostream* stream,
    IProgressEvent* progress, IRequest* request, CClassificationModel& model, CRandom&) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (const ERRORCODES error = Check(parameter, data); error != CQTXError::QTX_OK) return error;
  const Report report(stream);
  report << kReportRule << std::endl;

  // Relies on Check having found a vector in the first class.
  const std::size_t features = data[0].front().size();
  const std::vector<double> scores = CalculateSignificanceScores(data.GetData(), features);
  dump_iydata("pvalues_ttest.dat", scores);
  const bool isForward = parameter.Get_Direction() == Parameter::SBFS_FORWARD;
  const FloatingSearch::Subset start = StartSubset(scores, isForward);
  std::size_t wantedSize = parameter.Get_NumberOfBestColumns();
  if (wantedSize == Parameter::kAllColumns || wantedSize > features) wantedSize = features;

  // One copy of the data serves all the trainings of the search.
  const auto shared = boost::make_shared<CClassificationDataContainer>(data);
  CClassificationModelMethodSBFS trained;
  ERRORCODES error = CQTXError::QTX_OK;
  // Each call overwrites both the trained object and the error, so only the latest training can be
  // read from them. The search itself sees nothing but the returned rating.
  const auto train = [&](const FloatingSearch::Columns& columns, std::ostream* log = nullptr) {
    trained.Set_BestColumns(columns);
    error = trained.DoClustering(wantedSize, shared, *parameter.Get_ClusteringParameter(), log);
    return trained.Get_AtanFitness();
  };
  const double ratingOfStart = train(FloatingSearch::ColumnsOf(start), stream);
  if (report) PrintSubset(report, trained, data);
  // Set after the summary of the start, which keeps the precision the stream came with; everything
  // the search prints uses the new one.
  report << std::setprecision(kDigitsOfLog);

  FloatingSearch search(start, ratingOfStart, isForward, wantedSize, train, report);
  const ERRORCODES outcome = search.Run(operation);
  // Without a result there is nothing to train, and the caller's model stays untouched.
  if (!search.Result()) return outcome;
  // Restores the best subset, since the search may have ended on a worse trial. This also makes
  // the error below that of the final training.
  train(*search.Result());
  if (error != CQTXError::QTX_OK) return operation.Finish(error);
  model.Set_ModelMethod(&trained);
  // The outcome of the search is passed on even when it is not a success, though the model has its
  // trained part by now.
  return operation.Finish(outcome);
}

CQTXError::ERRORCODES CClassificationMethodSBFS::Classify(
    const CClassificationModel::Rows& vectors, const CClassificationModelMethodSBFS& model,
    CClassificationModel::Results& results, std::vector<unsigned int>& classCounts,
    unsigned int& unclassified, IProgressEvent* progress, IRequest* request) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  results.clear();
  // Turns the error that the model hands out by reference into a return value, giving DecideEach
  // one verdict per vector.
  const auto decide = [&](const std::vector<double>& vector, CClustering::Result& result) {
    ERRORCODES error;
    model.ClassifySingleVector(vector, result, error);
    return error;
  };
  return operation.Finish(DecideEach(vectors, nullptr, results, classCounts, unclassified, decide,
                                     ReportsShareOf(operation, vectors.size())));
}

}  // namespace ZELM::QTX
