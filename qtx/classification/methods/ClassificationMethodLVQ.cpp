/*
 * Prepares data for a learning rule that a host supplies: it flattens classes into a matrix with
 * labels, draws starting weights and prints labelled rows. The matrix and the labels both run
 * class after class, so label r belongs to row r. The random weights rest on rand(), whose state
 * the whole process shares.
 */
#include "qtx/classification/methods/ClassificationMethodLVQ.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <ostream>

#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {

void CClassificationMethodLVQ::PrepareLVQData(const CClassificationDataContainer::Data& classes,
                                              Matrix& training, Matrix& test,
                                              std::vector<unsigned int>& labels) const {
  const std::vector<std::vector<double>> all = internal::AllVectorsOf(classes);
  const std::size_t features = all.empty() ? 0 : all.front().size();
  training = Matrix(all.size(), features, 0.0);
  test = Matrix(0, features);
  for (std::size_t r = 0; r < all.size(); ++r) {
    // Values beyond the first vector's length are dropped, and a shorter row keeps the zeros that
    // the matrix was filled with.
    for (std::size_t f = 0; f < std::min(features, all[r].size()); ++f) training(r, f) = all[r][f];
  }
  // An empty class adds no label but still uses up its number. Labels already in the vector stay
  // in front, so it must come in empty to match the rows.
  for (unsigned int c = 0; c < classes.size(); ++c) {
    labels.insert(labels.end(), classes[c].size(), c);
  }
}

double UniformRandom(double lowest, double width) {
  constexpr int kSteps = 1 << 15;  // as many as every rand() has
  // The product is a double before the division, so no fraction is lost. With 2 and 3 the largest
  // value is 2 + 3 * 32767 / 32768, just below 5.
  return lowest + width * (std::rand() % kSteps) / kSteps;
}

void RandomWeightVector(LVQVector<double>& weights, unsigned int count, double scale) {
  weights.resize(count, false);
  for (double& weight : weights) weight = UniformRandom(1.0 / count, scale);
  weights /= std::accumulate(weights.begin(), weights.end(), 0.0);
}

LVQVector<int> LabelsFromContainer(const CClassificationDataContainer& data) {
  const std::vector<unsigned int>& counts = data.GetElementCounterPerClass();
  LVQVector<int> labels(std::accumulate(counts.begin(), counts.end(), std::size_t{0}));
  auto label = labels.data().begin();
  // fill_n returns the place after its last label, where the next class goes on. Counts of 1, 0
  // and 2 give 0, 2, 2.
  for (int c = 0; c < std::ssize(counts); ++c) label = std::fill_n(label, counts[c], c);
  return labels;
}

void PrintLabelledMatrix(std::ostream& stream, const CClassificationMethodLVQ::Matrix& rows,
                         const LVQVector<int>& labels, unsigned int columns) {
  if (labels.size() != rows.size1()) return;
  const internal::PlainNumbers plain(stream);
  for (std::size_t r = 0; r < rows.size1(); ++r) {
    for (std::size_t f = 0; f < std::min<std::size_t>(columns, rows.size2()); ++f) {
      stream << (f > 0 ? "," : "") << rows(r, f);
    }
    stream << " " << labels[r] << "\n";
  }
}

}  // namespace ZELM::QTX
