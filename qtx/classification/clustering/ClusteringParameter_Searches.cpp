#include <algorithm>
#include <cmath>
#include <numeric>

#include "qtx/classification/clustering/ClusteringCrossvalidation.h"
#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/clustering/internal/LeaderClusters.h"
#include "qtx/classification/internal/Crossvalidation.h"
#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The cross-validation of the centroid clustering at one size after the other, on folds that are
// drawn once.
class SizeTrials {
 public:
  SizeTrials(const CClassificationDataContainer& data, const std::vector<unsigned int>& columns)
      : m_classes(data.size()), m_vectors(SelectedFeatures::OfAll(data.GetData(), columns)) {
    if (m_vectors && !columns.empty()) DrawFolds();
  }

  // The share of each class that is recognised; 0 for a class that is never tested.
  std::vector<double> CorrectRates(double size) {
    std::vector<double> correct(m_classes), tested(m_classes);
    for (const Fold& fold : m_folds) {
      const SelectedFeatures& vectors = *m_vectors;
      const double squaredRadius = SquaredClusterRadius(size, vectors.Width());
      m_clusters.Found(vectors, fold.training, squaredRadius);
      m_members.assign(m_clusters.size() * m_classes, 0);
      for (const unsigned int p : fold.training) {
        const auto [cluster, distance] = m_clusters.Nearest(vectors[p]);
        if (distance < squaredRadius) ++m_members[cluster * m_classes + vectors.ClassOf(p)];
      }
      for (const unsigned int p : fold.test) {
        const unsigned int c = vectors.ClassOf(p);
        const auto [cluster, distance] = m_clusters.Nearest(vectors[p]);
        ++tested[c];
        correct[c] += distance <= squaredRadius &&
                      MajorityClass({&m_members[cluster * m_classes], m_classes}) == c;
      }
    }
    for (std::size_t c = 0; c < m_classes; ++c) correct[c] /= std::max(tested[c], 1.0);
    return correct;
  }

 private:
  struct Fold {
    std::vector<unsigned int> training, test;
  };

  void DrawFolds() {
    constexpr unsigned int kMostForLeaveOneOut = 50, kIterations = 10;
    constexpr double kPercentLeftOut = 10.0;
    CCrossvalidationParameter scheme;
    if (m_vectors->size() > kMostForLeaveOneOut) {
      scheme.Set_Leave_N_Out_Crossvalidation(kPercentLeftOut, kIterations);
    }
    CRandom random(CRandom::SUBTRACTIVE, 0);
    CCrossvalidation splits(&random);
    splits.SetParameter(scheme);
    splits.SetClassSizes(m_vectors->Counts());
    CCrossvalidation::IndexLists training, test;
    for (bool has = splits.GetFirstPartition(training, test); has;
         has = splits.GetNextPartition(training, test)) {
      m_folds.push_back({m_vectors->Positions(training), m_vectors->Positions(test)});
    }
  }

  std::size_t m_classes;
  std::optional<SelectedFeatures> m_vectors;
  std::vector<Fold> m_folds;
  LeaderClusters m_clusters;
  std::vector<unsigned int> m_members;  // of each cluster and class
};

}  // namespace

CQTXError::ERRORCODES CClusteringParameter::ReducedCrossvalidation(
    const CClassificationDataContainer& data, const std::vector<unsigned int>& columns,
    const CCrossvalidationParameter& crossvalidation, std::vector<double>& correctRates,
    std::ostream* const stream) const {
  CClusteringCrossvalidation run;
  run.Set_DataClasses(data);
  run.Set_DataColumns(columns);
  run.Set_ClusteringParameter(*this);
  run.Set_CrossValidationParameter(crossvalidation);
  correctRates.assign(data.size(), 0.0);
  std::vector<double> wrongRates, unclassifiedRates;
  CClassificationDataContainer::IndexLists wrong, unclassified;
  const ERRORCODES error = run.CrossValidate(wrong, unclassified, correctRates, wrongRates,
                                             unclassifiedRates, nullptr, nullptr, nullptr);
  if (error != CQTXError::QTX_OK) return error;
  for (std::size_t c = 0; c < correctRates.size(); ++c) {
    Report(stream) << "CrossValidation: \nClass" << c << " Correct: " << correctRates[c]
                   << " Wrong: " << wrongRates[c] << " Unclassified: " << unclassifiedRates[c]
                   << std::endl;
  }
  return CQTXError::QTX_OK;
}

double CClusteringParameterCentroid::CalculateOptimalClusterSize(
    const CClassificationDataContainer& data, const std::vector<unsigned int>& columns,
    std::ostream* const stream, double referenceSize) const {
  constexpr double kStep = 0.05, kLargestSize = 4.0, kReachBeyondReference = 1.5;
  constexpr double kSameProduct = 1e-50;

  SizeTrials trials(data, columns);
  double bestProduct = 0.0, firstBest = 0.0, lastBest = 0.0;
  std::vector<double> bestRates;
  for (double size = kStep; size <= kLargestSize; size += kStep) {
    const std::vector<double> rates = trials.CorrectRates(size);
    const double product = std::accumulate(rates.begin(), rates.end(), 1.0, std::multiplies());
    if (product > bestProduct) {
      bestProduct = product;
      bestRates = rates;
      firstBest = size;
    }
    if (std::abs(product - bestProduct) < kSameProduct) lastBest = size;
    if (firstBest > 0.0 && product == 0.0 && size > kReachBeyondReference * referenceSize) break;
  }
  const double optimum = 0.5 * (firstBest + lastBest);

  if (const Report report{stream}) {
    report << std::string(46, '*') << "\nNew cluster size= " << optimum << "  Prod(1";
    for (const double rate : bestRates) report << "," << FormatFixed(rate, 6);
    report << ") = " << bestProduct << std::endl;
  }
  return optimum;
}

}  // namespace ZELM::QTX
