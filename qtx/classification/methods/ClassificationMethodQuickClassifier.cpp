#include "qtx/classification/methods/ClassificationMethodQuickClassifier.h"

#include <optional>

#include "qtx/classification/clustering/internal/SelectedFeatures.h"
#include "qtx/classification/methods/internal/BestColumns.h"
#include "qtx/classification/methods/internal/Scores.h"
#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/numerics/statistics/Ranking.h"
#include "qtx/numerics/statistics/StatisticalFunctions.h"
#include "qtx/numerics/statistics/StatisticalTests.h"
#include "qtx/numerics/statistics/StatisticsMultipleTesting.h"

// Every feature is judged by itself, from its values in each class:
//
//   - by how far the class means lie apart;
//   - by how many vectors lie nearest to the mean of their own class, scaled so that 1 stands for
//     all of them and 0 for as many as chance would give;
//   - by how likely chance alone makes the classes differ so much, after a test of the means and
//     after one of the ranks, which outliers do not impress. Among thousands of features some look
//     good by chance, so these p-values are corrected after Benjamini and Hochberg.
//
// The sort mode names the one by which the features are ranked.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Parameter = CClassificationMethodParameterQuickClassifier;
using Model = CClassificationModelMethodQuickClassifier;
using Tests = CStatisticalTests;
using Samples = std::vector<std::vector<double>>;  // the values of one feature in each class

constexpr unsigned int kMostColumnsTried = 24;
// Only the p-values are wanted, and an interval of this level costs nothing.
constexpr double kNoConfidence = 0.0;

// None when values do not vary within a class, as those of its weakest peak after the scaling from
// 0 to 1. Such a feature may still part the classes perfectly.
std::optional<double> PValueOfMeans(const Samples& samples) {
  CQTXError::ERRORCODES status;
  CTTestResult test;
  const double p =
      samples.size() != 2
          ? AnalyseVariance(status, test, CStatistics::PointersTo(samples), false,
                            /*takesConstantGroups=*/true)
          : Tests::t_test(status, test, samples[0], samples[1], Tests::TWO_SIDED, kNoConfidence,
                          0.0, /*paired=*/false, /*equalVariances=*/false);
  if (status == CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE) return std::nullopt;
  return p;
}

double PValueOfRanks(const Samples& samples, CStatisticalFunctions& distributions) {
  CQTXError::ERRORCODES ignored;
  CWilcoxonTestResult test;
  if (samples.size() != 2) {
    return Tests::kruskal_wallis_test(ignored, test, CStatistics::PointersTo(samples));
  }
  return Tests::wilcoxon_test(ignored, test, samples[0], samples[1], Tests::TWO_SIDED,
                              kNoConfidence, 0.0, /*paired=*/false, /*exact=*/false,
                              /*correct=*/true, /*confidenceInterval=*/false, &distributions);
}

double CategorizeValue(const Samples& samples, const std::vector<double>& averages) {
  std::vector<double> closeness(averages.size());
  double correct = 0.0, all = 0.0;
  for (std::size_t c = 0; c < samples.size(); ++c) {
    for (const double value : samples[c]) {
      for (std::size_t k = 0; k < averages.size(); ++k) {
        closeness[k] = Closeness(averages[k], value);
      }
      const auto isFurther = [&](double other) { return other < closeness[c]; };
      correct += std::ranges::count_if(closeness, isFurther) + 1 == std::ssize(closeness);
    }
    all += samples[c].size();
  }
  const double classes = samples.size();
  return (classes * (correct / all) - 1.0) / (classes - 1.0);
}

CQTXError::ERRORCODES CalculateTraits(const ClassVectors& classes, std::size_t features,
                                      std::vector<CClassificationTrait>& traits) {
  CStatisticalFunctions distributions;
  Samples samples;
  std::vector<double> averages, deviations, ofMeans, ofRanks;
  for (std::size_t column = 0; column < features; ++column) {
    GatherColumn(classes, column, samples);
    CStatistics().AverageAndStdDev(samples, averages, deviations);
    const auto [lowest, highest] = std::ranges::minmax(averages);
    traits.emplace_back(column, highest - lowest, 0.0, averages, deviations,
                        CategorizeValue(samples, averages), 0.0, 0.0);
    ofRanks.push_back(PValueOfRanks(samples, distributions));
    ofMeans.push_back(PValueOfMeans(samples).value_or(ofRanks.back()));
  }
  for (std::vector<double>* p : {&ofMeans, &ofRanks}) {
    const CQTXError::ERRORCODES error =
        CStatisticsMultipleTesting().pBenjaminiHochberg_corr(*p, *p);
    if (error != CQTXError::QTX_OK) return error;
  }
  for (std::size_t column = 0; column < features; ++column) {
    traits[column].SetPValueTTA(ofMeans[column]);
    traits[column].SetPValueWKW(ofRanks[column]);
  }
  return CQTXError::QTX_OK;
}

struct Ranking {
  double (CClassificationTrait::*value)() const;
  bool smallestFirst;
};

std::optional<Ranking> RankingOf(Model::ESortMode mode) {
  switch (mode) {
    case Model::SORT_DELTA_AVERAGE_ARITHMETIC:
      return Ranking{&CClassificationTrait::GetDeltaAverageArithmetic, false};
    case Model::SORT_DELTA_AVERAGE_GEOMETRIC:
      return Ranking{&CClassificationTrait::GetDeltaAverageGeometric, false};
    case Model::SORT_CATEGORIZE:
      return Ranking{&CClassificationTrait::GetCategorize, false};
    case Model::SORT_PVALUE_TTA:
      return Ranking{&CClassificationTrait::GetPValueTTA, true};
    case Model::SORT_PVALUE_WKW:
      return Ranking{&CClassificationTrait::GetPValueWKW, true};
    default:
      return std::nullopt;
  }
}

std::vector<unsigned int> RankedColumns(const std::vector<double>& values, bool smallestFirst) {
  std::vector<unsigned int> columns = IndicesBelow(values.size());
  std::vector<std::pair<double, unsigned int>> pairs;
  CRanking<unsigned int, double>::SortIndexByValueWithPairs(columns, values, pairs, values.size(),
                                                            0, smallestFirst);
  for (std::size_t rank = 0; rank < pairs.size(); ++rank) columns[rank] = pairs[rank].second;
  return columns;
}

}  // namespace

CQTXError::ERRORCODES CClassificationMethodQuickClassifier::ApplyMethod(
    const Parameter& parameter, const CClassificationDataContainer& data, std::ostream*,
    IProgressEvent*, IRequest*, CClassificationModel& model, CRandom&) const {
  const std::optional<std::size_t> features = FeatureCountOf(data.GetData());
  if (!features || data[0].empty()) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  if (!AreAllBelow(parameter.Get_FixedIndices(), *features)) {
    return CQTXError::CCLASSIFICATION_PARAMETER_FIXED_INDEX_TOO_LARGE;
  }
  std::vector<CClassificationTrait> traits;
  ERRORCODES error = CalculateTraits(data.GetData(), *features, traits);
  if (error != CQTXError::QTX_OK) return error;

  Model::ESortMode sortMode;
  parameter.GetSortMode(sortMode);
  Model trained;
  trained.SetTraitsData(std::move(traits));
  trained.SetSortMode(sortMode);
  if (parameter.GetUseOutlierMode()) SetOutlierStatisticOf(trained, data.GetData());
  error = SelectBestColumns(parameter, data, trained);
  model.Set_ModelMethod(&trained);
  return error;
}

CQTXError::ERRORCODES CClassificationMethodQuickClassifier::SelectBestColumns(
    const Parameter& parameter, const CClassificationDataContainer& data, Model& model) {
  const std::optional<Ranking> ranking = RankingOf(model.GetSortMode());
  if (!ranking) return CQTXError::UNKNOWN;
  std::vector<double> values;
  for (const auto& [column, trait] : model.m_traits) values.push_back((trait.*ranking->value)());
  const std::vector<unsigned int>& fixed = parameter.Get_FixedIndices();
  if (fixed.size() > values.size()) {
    return CQTXError::CCLASSIFICATION_PARAMETER_TOO_MANY_FIXED_INDICES;
  }

  const std::vector<unsigned int> ranked = RankedColumns(values, ranking->smallestFirst);
  const auto useBest = [&](unsigned int count) {
    const std::vector<unsigned int> columns = CombineFixedAndRankedColumns(fixed, ranked, count);
    model.Set_BestColumnsAndWeights(columns, GetWeightsOfColumns(columns, values));
    return &model;
  };
  unsigned int count;
  parameter.GetNumberOfUsedTraits(count);
  if (count == Parameter::kAutomaticNumberOfUsedTraits) {
    const unsigned int most = std::min<std::size_t>(kMostColumnsTried, values.size());
    const ColumnCount best = SearchColumnCount(data.GetData(), most, useBest);
    if (best.error != CQTXError::QTX_OK || best.correctRate <= 0.0) {
      model.Set_BestColumnsAndWeights({}, {});
      return best.error;
    }
    count = best.count;
  }
  useBest(count);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
