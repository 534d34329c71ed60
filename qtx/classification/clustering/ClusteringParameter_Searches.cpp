/*
 * Finds the cluster size at which the centroid clustering best recognises vectors that were left
 * out, and runs a single cross-validation for given settings. The search draws its folds once and
 * reuses them at each size, so scores differ by the size and not by the draw. One scan walks the
 * sizes upwards in the units of the data, and a second one in units of the features' deviation
 * follows when the first leaves doubt. The answer is the middle of the range of best sizes, or 0
 * if that range is of no use.
 */
#include <algorithm>
#include <cmath>

#include "qtx/classification/clustering/ClusteringCrossvalidation.h"
#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/clustering/internal/LeaderClusters.h"
#include "qtx/classification/internal/Crossvalidation.h"
#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/numerics/statistics/Statistics.h"

// Clusters that are too small know only their own members, and too large ones mix the classes. In
// between, that size is best at which vectors that were left out are recognised. The score of a
// size is the product of the rates of all classes, so that no class is given up for another.

namespace ZELM::QTX {

using namespace internal;

namespace {

// The cross-validation of the centroid clustering at one size after the other, on folds that are
// drawn once.
class SizeTrials {
 public:
  SizeTrials(const CClassificationDataContainer& data, const std::vector<unsigned int>& columns)
      : m_classes(data.size()), m_vectors(SelectedFeatures::OfAll(data.GetData(), columns)) {
    // Without usable features there are no folds. CorrectRates() then gives 0 for each class, and
    // Deviation() gives 0 too.
    if (!m_vectors || columns.empty()) return;
    DrawFolds();
    for (std::size_t p = 0; p < m_vectors->size(); ++p) {
      for (std::size_t q = 0; q < p; ++q) {
        // The pairs are compared once, so that CorrectRates() can dismiss small sizes without
        // clustering. A NaN would leave the minimum as it is, because std::min takes the second
        // value only if it is smaller.
        m_smallestGap =
            std::min(m_smallestGap, SquaredFeatureDistance((*m_vectors)[p], (*m_vectors)[q]));
      }
    }
  }

  // The root mean square of the deviations of the features.
  double Deviation() const {
    double variances = 0.0;
    std::vector<double> column;
    for (std::size_t f = 0; m_vectors && f < m_vectors->Width(); ++f) {
      column.clear();
      for (std::size_t p = 0; p < m_vectors->size(); ++p) {
        if (m_vectors->IsFinite(p)) column.push_back((*m_vectors)[p][f]);
      }
      double mean = 0.0, variance = 0.0;
      CStatistics().Variance(column, mean, variance);
      // Each feature adds its part of the mean: variances of 1 and 9 give (1 + 9) / 2 = 5 and a
      // deviation of about 2.24.
      variances += variance / m_vectors->Width();
    }
    return std::sqrt(variances);
  }

  // The share of each class that is recognised; 0 for a class that is never tested.
  std::vector<double> CorrectRates(double size) {
    std::vector<double> correct(m_classes), tested(m_classes);
    for (const Fold& fold : m_folds) {
      const SelectedFeatures& vectors = *m_vectors;
      const double squaredRadius = SquaredClusterRadius(size, vectors.Width());
      // Radius and gap are the same for all folds, so this can only happen in the first one, where
      // all of the rates are still 0.
      if (squaredRadius < m_smallestGap) return correct;  // no two vectors share a cluster
      m_clusters.Found(vectors, fold.training, squaredRadius);
      // The counts lie flat, one row of classes for each cluster. With three classes, class 1 of
      // cluster 2 is at 2 * 3 + 1 = 7.
      m_members.assign(m_clusters.size() * m_classes, 0);
      // Members are counted only after all clusters have been found, so that each vector counts
      // for the cluster nearest to it in the end.
      for (const unsigned int p : fold.training) {
        const NearestCluster nearest = m_clusters.Nearest(vectors[p]);
        if (!nearest.TakesMember(squaredRadius)) continue;
        ++m_members[nearest.index * m_classes + vectors.ClassOf(p)];
      }
      for (const unsigned int p : fold.test) {
        const unsigned int c = vectors.ClassOf(p);
        const NearestCluster nearest = m_clusters.Nearest(vectors[p]);
        ++tested[c];
        // The test of the radius has to come first, since the index may be used only if the
        // cluster gives a class. A vector without a class counts as tested but not as correct.
        correct[c] += nearest.GivesClass(squaredRadius) &&
                      MajorityClass({&m_members[nearest.index * m_classes], m_classes}) == c;
      }
    }
    // A class that was never tested is divided by 1 instead of 0 and keeps its rate of 0.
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
    // A generator of its own, built with the same arguments each time, keeps earlier searches from
    // changing the folds.
    CRandom random(CRandom::SUBTRACTIVE, 0);
    CCrossvalidation splits(&random);
    splits.SetParameter(scheme);
    splits.SetClassSizes(m_vectors->Counts());
    CCrossvalidation::IndexLists training, test;
    for (bool has = splits.GetFirstPartition(training, test); has;
         has = splits.GetNextPartition(training, test)) {
      // The partitions list vectors class by class, while CorrectRates() needs their positions in
      // the joint list.
      m_folds.push_back({m_vectors->Positions(training), m_vectors->Positions(test)});
    }
  }

  std::size_t m_classes;
  std::optional<SelectedFeatures> m_vectors;
  std::vector<Fold> m_folds;
  double m_smallestGap = std::numeric_limits<double>::infinity();  // squared, between two vectors
  LeaderClusters m_clusters;
  std::vector<unsigned int> m_members;  // of each cluster and class
};

double Product(const std::vector<double>& rates, double smallestRate) {
  double product = 1.0;
  // For the rates 1, 0.5 and 0 a floor of 0.01 gives 0.005, while a floor of 0 gives 0.
  for (const double rate : rates) product *= std::max(rate, smallestRate);
  return product;
}

bool MissesClass(const std::vector<double>& rates) { return std::ranges::count(rates, 0.0) > 0; }

// The sizes at which the classes are recognised best.
struct BestSizes {
  // Both ends are sizes in the units of the data, already multiplied by the unit of the scan.
  // Sizes between them may score lower, and the rates are those at the first.
  double first = 0.0, last = 0.0, score = 0.0;
  std::vector<double> rates;
};

constexpr double kStep = 0.05, kLargestSize = 4.0;

// Tries the sizes from 0.05 to 4 units.
BestSizes Scan(SizeTrials& trials, double unit, double referenceSize) {
  constexpr double kReachBeyondReference = 1.5;
  constexpr double kRateOfMissedClass = 0.01;  // with 0 all sizes that miss one would be equal
  BestSizes best;
  for (double size = kStep; size <= kLargestSize; size += kStep) {
    const std::vector<double> rates = trials.CorrectRates(size * unit);
    const double score = Product(rates, kRateOfMissedClass);
    // A better score moves both ends, an equal one only the last. Scores of 0.2, 0.8, 0.8 and 0.5
    // at the sizes 0.05 to 0.2 leave the range 0.1 to 0.15.
    if (score > best.score) best = {size * unit, size * unit, score, rates};
    if (score == best.score) best.last = size * unit;
    // This needs an earlier size that recognised all classes. With a reference of 2 the scan
    // cannot end before a size of about 3; with kWholeScan the product overflows to infinity,
    // which no size exceeds.
    const bool losesClass = MissesClass(rates) && !MissesClass(best.rates);
    if (losesClass && size * unit > kReachBeyondReference * referenceSize) break;
  }
  return best;
}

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
  // Gives the list one entry for each class even if the run returns before it writes any rates.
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
  SizeTrials trials(data, columns);
  BestSizes best = Scan(trials, 1.0, referenceSize);
  // A best range that touches 0.05 or 4 might go on outside the scanned sizes, so its middle could
  // not be relied on.
  const bool isInside = best.first > kStep && best.last + kStep <= kLargestSize;
  if (!isInside || MissesClass(best.rates)) {
    const BestSizes ofDeviations = Scan(trials, trials.Deviation(), referenceSize);
    // With a deviation of 1e5 the second scan covers 5000 to 400000. It has to score higher to
    // win; a tie keeps the first range.
    if (ofDeviations.score > best.score) best = ofDeviations;
  }
  // A size that recognises a single class does not tell classes apart. Rates of 1, 0 and 0
  // therefore give 0, and so does data of one class only.
  const bool isUseful = std::ranges::count_if(best.rates, [](double r) { return r > 0.0; }) > 1;
  const double optimum = isUseful ? 0.5 * (best.first + best.last) : kAutomaticClusterSize;

  if (const Report report{stream}) {
    report << std::string(46, '*') << "\nNew cluster size= " << optimum << "  Prod(1";
    for (const double rate : best.rates) report << "," << FormatFixed(rate, 6);
    // The product is printed without the floor used in the scan, so a missed class shows as 0.
    report << ") = " << Product(best.rates, 0.0) << std::endl;
  }
  return optimum;
}

}  // namespace ZELM::QTX
