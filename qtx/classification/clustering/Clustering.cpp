/*
 * Holds what the kinds of clustering share: copying by kind, the score made from the cost,
 * shuffling, and picking rows and columns out of the training data. The extraction methods all end
 * in Extract, which never resizes its target. Callers therefore size the result first, and that
 * size limits how much is copied.
 */
#include "qtx/classification/clustering/Clustering.h"

#include <cmath>
#include <numbers>

#include "qtx/classification/clustering/ClusteringCentroid.h"
#include "qtx/classification/clustering/ClusteringKNN.h"
#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {
namespace {

// Source {5, 6, 7} with indices {2, 0} turns a result of three entries into {7, 5, old value}.
// When at() throws, the entries before the bad index have already been overwritten.
template <class T>
void Extract(const std::vector<T>& source, const std::vector<unsigned int>& indices,
             std::vector<T>& result) {
  for (std::size_t k = 0; k < std::min(indices.size(), result.size()); ++k) {
    result[k] = source.at(indices[k]);
  }
}

}  // namespace

// The reported kind must match as well as the type, so an object that passes the cast but reports
// another kind is not copied as that type.
CClustering* CClustering::Copy() const {
  const auto* centroid = dynamic_cast<const CClusteringCentroid*>(this);
  if (centroid && GetClassID() == CLUSTERING_CENTROID) return new CClusteringCentroid(*centroid);
  const auto* neighbours = dynamic_cast<const CClusteringKNN*>(this);
  if (neighbours && GetClassID() == CLUSTERING_KNN) return new CClusteringKNN(*neighbours);
  return nullptr;
}

// A cost of 1 gives 0.5, since atan(1) is a quarter of pi. A negative cost gives a score above 1.
double CClustering::Get_AtanFitness() const {
  return 1.0 - 2.0 * std::atan(m_dFitness) / std::numbers::pi;
}

void CClustering::GeneratePermutation(std::vector<unsigned int>& entries, CRandom& random) {
  const unsigned int count = entries.size();
  // With no entries the loop does not run, so count - 1 is never computed from 0. Both draws may
  // hit the same entry, which then stays in place.
  for (unsigned int swaps = 0; swaps < count; ++swaps) {
    const unsigned int i = random.GetRandom(0u, count - 1);
    const unsigned int j = random.GetRandom(0u, count - 1);
    std::swap(entries[i], entries[j]);
  }
}

void CClustering::ExtractRows(const std::vector<unsigned int>& source,
                              const std::vector<unsigned int>& rows,
                              std::vector<unsigned int>& result) {
  Extract(source, rows, result);
}

void CClustering::ExtractColumns(const std::vector<double>& source, const Columns& columns,
                                 std::vector<double>& result) {
  Extract(source, columns, result);
}

void CClustering::ExtractColumns(const Matrix& source, const Columns& columns, Matrix& result) {
  ExtractColumnsAndRows(source, columns, {}, result);
}

void CClustering::ExtractColumnsAndRows(const Matrix& source, const Columns& columns,
                                        const std::vector<unsigned int>& rows, Matrix& result) {
  // Because an empty list means every row, it cannot be used to select none. Each result[m] also
  // needs its final width beforehand.
  const std::size_t count = std::min(rows.empty() ? source.size() : rows.size(), result.size());
  for (std::size_t m = 0; m < count; ++m) {
    Extract(source.at(rows.empty() ? m : rows[m]), columns, result[m]);
  }
}

double CClustering::InnerProduct(const std::vector<double>& a, const std::vector<double>& b) {
  return internal::FeatureProduct(a, b);
}

void CClustering::SubtractVector(std::vector<double>& minuend,
                                 const std::vector<double>& subtrahend) {
  internal::AddMultiple(minuend, -1.0, subtrahend);
}

}  // namespace ZELM::QTX
