/*
 * Checks and rearranges the vectors of the classes before a training, derives the outlier
 * statistic from them, and prints counts and lists into a report. The functions keep no state of
 * their own. GatherColumn reads its column unchecked, so that the lengths have to be verified
 * first, for which FeatureCountOf and AreClassesComplete serve.
 */
#include "qtx/classification/methods/internal/TrainingData.h"

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/statistics/Statistics.h"

namespace ZELM::QTX::internal {

std::optional<std::size_t> FeatureCountOf(const ClassVectors& classes) {
  std::optional<std::size_t> count;
  for (const auto& vectors : classes) {
    for (const std::vector<double>& vector : vectors) {
      if (count && count != vector.size()) return std::nullopt;
      count = vector.size();
    }
  }
  return count;
}

bool AreClassesComplete(const ClassVectors& classes) {
  // FeatureCountOf passes over classes without vectors, so these need a test of their own. Taking
  // none as 0 rejects mixed lengths together with empty vectors.
  return classes.size() >= 2 && FeatureCountOf(classes).value_or(0) > 0 &&
         std::ranges::none_of(classes, &ClassVectors::value_type::empty);
}

// The order is that of CreateRestDataLabeling, so that label i belongs to vector i of this list.
std::vector<std::vector<double>> AllVectorsOf(const ClassVectors& classes) {
  std::vector<std::vector<double>> all;
  for (const auto& vectors : classes) all.insert(all.end(), vectors.begin(), vectors.end());
  return all;
}

void GatherColumn(const ClassVectors& classes, std::size_t column,
                  std::vector<std::vector<double>>& samples) {
  samples.resize(classes.size());
  for (std::size_t c = 0; c < classes.size(); ++c) {
    // Clearing keeps the memory of each list, so that a caller can reuse the same samples for
    // column after column.
    samples[c].clear();
    for (const std::vector<double>& vector : classes[c]) samples[c].push_back(vector[column]);
  }
}

void SetOutlierStatisticOf(CClassificationModelMethod& model, const ClassVectors& classes) {
  // A single missing value would spoil the centroid, and make an outlier of every vector.
  std::vector<std::vector<double>> vectors = AllVectorsOf(classes);
  // Only the copy loses vectors; the classes of the caller stay as they are.
  std::erase_if(vectors, [](const std::vector<double>& vector) { return !AllFinite(vector); });
  std::vector<double> centroid;
  double mean = 0.0, maximal = 0.0, minimal = 0.0;
  CStatistics().CalculateCentroidAndDistances(vectors, centroid, mean, maximal, minimal);
  model.SetOutlierStatistic(centroid, mean, maximal, minimal);
}

void PrintConfusion(const Report& report, const Verdicts& verdicts, const char* before,
                    const char* after) {
  const std::size_t classes = verdicts.results.size();
  for (std::size_t c = 0; c < classes; ++c) {
    std::vector<unsigned int> takenFor(classes);
    for (const Verdicts::Result& result : verdicts.results[c]) {
      // The class itself is not counted but keeps its place as a 0, so that the position tells the
      // class. Of three classes, two vectors of class 0 taken for class 2 print as 0 0 2.
      if (result->Get_IsClassified() && result->Get_Class() != c) {
        CountClass(takenFor, result->Get_Class());
      }
    }
    report << "Set__ " << c << " : true = " << verdicts.correct[c]
           << "  false = " << verdicts.wrong[c] << before;
    for (const unsigned int count : takenFor) report << " " << count << " ";
    report << after << "  unclassified = " << verdicts.unclassified[c] << std::endl;
  }
}

void PrintFixedIndices(const Report& report, std::span<const unsigned int> indices) {
  report << "Fixed indices \n[";
  for (std::size_t i = 0; i < indices.size(); ++i) report << (i > 0 ? "," : "") << indices[i];
  report << "]" << std::endl;
}

}  // namespace ZELM::QTX::internal
