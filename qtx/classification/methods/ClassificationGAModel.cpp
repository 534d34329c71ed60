/*
 * Builds, varies, compares and stores one candidate of a genetic search for good columns. A change
 * first alters the list of indices and then has the clustering made anew from it, so that the
 * fitness belongs to the current list. The public Mutate() and CrossOver() make a rater for one
 * call and pass on to the private ones, which a population can call with a rater that it shares
 * among its models. Fixed indices stand at the front of the list, and m_fixedCount says how many
 * there are, so the order of the list matters.
 */
#include "qtx/classification/methods/ClassificationGAModel.h"

#include <algorithm>
#include <optional>
#include <ostream>

#include "qtx/classification/methods/internal/genetic/ColumnRater.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Indices = CClassificationGAModel::Indices;

bool Holds(const Indices& indices, unsigned int column) {
  return std::ranges::find(indices, column) != indices.end();
}

// Picks the first column whose running sum reaches the drawn point: with sums {1, 1, 4}, 0.5 gives
// column 0 and 2.5 gives column 2, while column 1 has no weight and is passed over. The search
// leaves out the last sum, so the result is a valid column even for a point beyond it. There must
// be at least one column, as `columns - 1` would wrap.
unsigned int DrawColumn(unsigned int columns, const std::vector<double>& weightSums,
                        CRandom& random) {
  if (weightSums.empty()) return random.GetRandom(0u, columns - 1);
  const double point = random.GetRandom(0.0, weightSums.back());
  return std::lower_bound(weightSums.begin(), weightSums.end() - 1, point) - weightSums.begin();
}

// A column that is not taken; none when all are.
std::optional<unsigned int> DrawNewColumn(const Indices& taken, std::size_t columnsOfData,
                                          const std::vector<double>& weightSums, CRandom& random) {
  constexpr int kMostMisses = 1000;
  const std::size_t columns = weightSums.empty() ? columnsOfData : weightSums.size();
  // Fewer taken entries than columns means that at least one column is free, so the list of free
  // columns below cannot be empty.
  if (taken.size() >= columns) return std::nullopt;
  // Drawing again on a hit keeps the proportions of the weights among the free columns. The limit
  // keeps this from going on endlessly when nearly all the weight lies on taken ones.
  for (int misses = 0; misses < kMostMisses; ++misses) {
    const unsigned int column = DrawColumn(columns, weightSums, random);
    if (!Holds(taken, column)) return column;
  }

  // The free columns weigh little or nothing: draw among them alone.
  Indices free;
  std::vector<double> freeSums;
  double sum = 0.0;
  for (unsigned int column = 0; column < columns; ++column) {
    if (Holds(taken, column)) continue;
    free.push_back(column);
    // The weight of a column is the step between neighbouring sums. With sums {1, 1, 4} and column
    // 2 taken, the free columns 0 and 1 get the sums {1, 1}.
    if (!weightSums.empty())
      sum += weightSums[column] - (column > 0 ? weightSums[column - 1] : 0.0);
    freeSums.push_back(sum);
  }
  // Written as a negation so that a NaN sum is caught too. Without usable weights the draw is
  // even, and its result is a position in `free`, not yet a column.
  if (!(sum > 0.0)) freeSums.clear();
  return free[DrawColumn(free.size(), freeSums, random)];
}

}  // namespace

CClassificationGAModel::CClassificationGAModel(const Indices& indices, const SharedData& data,
                                               const CClusteringParameter& parameter,
                                               CRandom* random)
    : m_indices(indices) {
  Set_ClusteringParameter(data, random, parameter);
}

CClassificationGAModel::CClassificationGAModel(unsigned int minSize, unsigned int maxSize,
                                               const Indices& fixed, const SharedData& data,
                                               const CClusteringParameter& parameter,
                                               const std::vector<double>& weightSums,
                                               CRandom& random) {
  Rater rater(data, parameter);
  FillPeakIndices(minSize, maxSize, fixed, rater, weightSums, random);
}

// Puts the fixed indices in front and draws distinct columns up to a random size: two fixed ones
// and a size of 5 mean three draws. Fixed indices are all kept even if they exceed the size, and
// the list stays shorter when the columns run out. A maximum below the minimum counts as the
// minimum.
void CClassificationGAModel::FillPeakIndices(unsigned int minSize, unsigned int maxSize,
                                             const Indices& fixed, Rater& rater,
                                             const std::vector<double>& weightSums,
                                             CRandom& random) {
  m_indices = fixed;
  m_fixedCount = fixed.size();
  const unsigned int size = random.GetRandom(minSize, std::max(minSize, maxSize));
  while (m_indices.size() < size) {
    const auto column = DrawNewColumn(m_indices, rater.NumberOfColumns(), weightSums, random);
    if (!column) break;
    m_indices.push_back(*column);
  }
  m_clustering = rater.Rate(m_indices);
}

void CClassificationGAModel::Set_ClusteringParameter(const SharedData& data, CRandom* random,
                                                     const CClusteringParameter& parameter) {
  const SharedClustering trained = SharedClustering::Train(data, m_indices, parameter, random);
  // An empty result leaves the previous clustering in place.
  if (trained) m_clustering = trained;
}

void CClassificationGAModel::Reclustering(const CClusteringParameter& parameter,
                                          const SharedData& data, CRandom* random) {
  if (m_clustering) Set_ClusteringParameter(data, random, parameter);
}

void CClassificationGAModel::Mutate(const SharedData& data, const CClusteringParameter& parameter,
                                    const std::vector<double>& weightSums, CRandom& random) {
  Rater rater(data, parameter);
  Mutate(rater, weightSums, random);
}

void CClassificationGAModel::Mutate(Rater& rater, const std::vector<double>& weightSums,
                                    CRandom& random) {
  // The test for fixed indices also keeps the range of positions below valid: with two indices,
  // both fixed, it would run from 2 to 1, and with an empty list its end would wrap.
  if (!m_clustering || IsAllFixed()) return;
  // Drawn while the old index is still in the list, so the new column is neither the old one nor a
  // duplicate of another.
  const auto column = DrawNewColumn(m_indices, rater.NumberOfColumns(), weightSums, random);
  if (!column) return;
  const unsigned int position = random.GetRandom(m_fixedCount, Get_NumberOfIndices() - 1);
  m_indices[position] = *column;
  m_clustering = rater.Rate(m_indices);
}

void CClassificationGAModel::CrossOver(const SharedData& data, CClassificationGAModel& other,
                                       const CClusteringParameter& parameter, CRandom& random) {
  Rater rater(data, parameter);
  CrossOver(rater, other, random);
}

void CClassificationGAModel::CrossOver(Rater& rater, CClassificationGAModel& other,
                                       CRandom& random) {
  // One model with indices to spare is enough to go on. Two empty models stop here as well, which
  // keeps Merge() from dividing by zero.
  if (!m_clustering || !other.m_clustering || (IsAllFixed() && other.IsAllFixed())) return;
  Merge(m_indices, other.m_indices, random);
  m_clustering = rater.Rate(m_indices);
  other.m_clustering = rater.Rate(other.m_indices);
}

// Deals two lists out anew: the fixed front stays, shared columns go to both children, and the
// rest is pooled. With one fixed index, {1, 2, 3} and {1, 3, 4, 5} both start as {1, 3}; of the
// pool 2, 4, 5 the first gets one and the second two.
void CClassificationGAModel::Merge(Indices& a, Indices& b, CRandom& random) const {
  const std::size_t fixed = std::min({std::size_t{m_fixedCount}, a.size(), b.size()});
  const double shareOfA = static_cast<double>(a.size()) / (a.size() + b.size());
  Indices childA(a.begin(), a.begin() + fixed), childB(b.begin(), b.begin() + fixed), unshared;
  for (const unsigned int column : std::span(a).subspan(fixed)) {
    if (Holds(b, column)) {
      childA.push_back(column);
      childB.push_back(column);
    } else {
      unshared.push_back(column);
    }
  }
  for (const unsigned int column : std::span(b).subspan(fixed)) {
    if (!Holds(a, column)) unshared.push_back(column);
  }
  for (const unsigned int column : unshared) {
    // A child takes no more than its parent's size. While both have room, chance decides in
    // proportion to the sizes, 3/7 for the first in the example; once one is full, the other gets
    // the rest without a draw.
    const bool goesToA = childA.size() < a.size() &&
                         (childB.size() >= b.size() || random.GetRandom(0.0, 1.0) < shareOfA);
    (goesToA ? childA : childB).push_back(column);
  }
  // Only now may the parents be overwritten, since their sizes and members steer the loops above.
  a = std::move(childA);
  b = std::move(childB);
}

// Sorts a copy, because sorting the model's own list would move the fixed indices away from the
// front.
void CClassificationGAModel::Get_SortedModelIndices(Indices& sorted) const {
  sorted = m_indices;
  std::ranges::sort(sorted);
}

bool CClassificationGAModel::Has_SameIndices(const CClassificationGAModel& other) const {
  return std::ranges::is_permutation(m_indices, other.m_indices);
}

CQTXError::ERRORCODES CClassificationGAModel::SetWeightsForPeakIndices(
    const std::vector<double>& weights) {
  m_weights = weights;
  return weights.size() == m_indices.size() ? CQTXError::QTX_OK
                                            : CQTXError::CCLASSIFICATION_PARAMETER_WRONG_OBJECT;
}

CQTXError::ERRORCODES CClassificationGAModel::Classify(const CClassificationDataContainer& data,
                                                       CClustering::Counts& correct,
                                                       CClustering::Counts& wrong,
                                                       CClustering::Counts& unclassified,
                                                       CClustering::ResultLists& results) const {
  if (!m_clustering) return CQTXError::CCLASSIFICATION_MODEL_NOT_INITIALIZED;
  // The nearest neighbours bind themselves to the data that they classify.
  const std::unique_ptr<CClustering> clustering(m_clustering->Copy());
  // The clustering's call asks for these lists of rows, but they are dropped here; the caller gets
  // the counts and results.
  CClustering::IndexLists wrongRows, unclassifiedRows;
  return clustering->Classify(data, m_indices, wrongRows, unclassifiedRows, correct, wrong,
                              unclassified, results);
}

void CClassificationGAModel::CoutCluster(const std::vector<std::string>& names) const {
  if (m_clustering) m_clustering->CoutCluster(names);
}

void CClassificationGAModel::CoutCluster(const CClustering::Description& names) const {
  if (m_clustering) m_clustering->CoutCluster(names);
}

void CClassificationGAModel::PrintCluster(std::ostream& stream,
                                          const CClustering::Description& names) const {
  if (m_clustering) m_clustering->PrintCluster(stream, names);
}

// The weights may be absent, but a missing clustering is an error. The number of fixed indices is
// not stored, so a model that was read has none and each of its indices can mutate.
CClassificationGAModel::CClassificationGAModel(CMarkupSTL& document, ERRORCODES& error) {
  const XmlReader xml(document, error);
  xml.RequiredList(s_XML_Indices, s_XML_Index, m_indices);
  xml.OptionalList(s_XML_IndicesWeights, s_XML_Index, m_weights);
  m_clustering = SharedClustering::Read(document, error);
  xml.Require(Get_Clustering() != nullptr);
}

void CClassificationGAModel::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  xml.Element(s_XML_Model, [&] {
    xml.List(s_XML_Indices, s_XML_Index, m_indices);
    if (!m_weights.empty()) xml.List(s_XML_IndicesWeights, s_XML_Index, m_weights);
  });
  m_clustering.Write(document);
}

// With equal fitness the shorter list wins: 5 indices come before 7. Two NaN values are not equal
// to each other, so the number of indices plays no part between them.
bool operator<(const CClassificationGAModel& a, const CClassificationGAModel& b) {
  if (a == b) return a.Get_NumberOfIndices() < b.Get_NumberOfIndices();
  return AscendingNaNLast()(a.Get_Fitness(), b.Get_Fitness());
}

void PrintModel(std::ostream& stream, const CClassificationGAModel& model) {
  if (model.Get_Clustering() == nullptr) return;
  // Must live until the last number is written, as it governs how the stream formats them.
  const PlainNumbers plain(stream);
  model.Get_Clustering()->PrintSolution(stream);
  Indices sorted;
  model.Get_SortedModelIndices(sorted);
  stream << "  Peak Indices: ";
  for (const unsigned int index : sorted) stream << index << "  ";
  stream << std::endl;
}

}  // namespace ZELM::QTX
