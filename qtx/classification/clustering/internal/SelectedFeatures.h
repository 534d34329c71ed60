#pragma once

#include <optional>
#include <span>
#include <vector>

#include "qtx/classification/ClassificationDataContainer.h"

namespace ZELM::QTX::internal {

// The chosen features of chosen vectors, side by side in memory, so that a clustering costs the
// same however many features the data have. This is where row and column numbers are checked.
//
// Positions count the vectors through all classes, each class in the order of its rows.
class SelectedFeatures {
 public:
  using Data = CClassificationDataContainer::Data;
  using IndexLists = CClassificationDataContainer::IndexLists;
  using Columns = std::span<const unsigned int>;

  SelectedFeatures() = default;
  // None when a class, a row or a column does not exist. A class without a list has no rows.
  static std::optional<SelectedFeatures> Of(const Data& data, const IndexLists& rows,
                                            Columns columns);
  static std::optional<SelectedFeatures> OfAll(const Data& data, Columns columns) {
    return Of(data, AllRows(data), columns);
  }

  static IndexLists AllRows(const Data& data);
  // Those of the first vector.
  static std::vector<unsigned int> AllColumns(const Data& data);

  std::size_t size() const { return m_classOf.size(); }
  std::size_t Width() const { return m_width; }
  std::span<const double> operator[](std::size_t p) const {
    return {m_values.data() + p * m_width, m_width};
  }
  std::vector<double> VectorAt(std::size_t p) const;
  bool IsFinite(std::size_t p) const { return m_isFinite[p]; }
  unsigned int ClassOf(std::size_t p) const { return m_classOf[p]; }
  unsigned int RowOf(std::size_t p) const { return m_rowOf[p]; }

  // For each class the number of its vectors, and the position of the first.
  unsigned int Classes() const { return m_counts.size(); }
  const std::vector<unsigned int>& Counts() const { return m_counts; }
  unsigned int Start(std::size_t c) const { return m_starts[c]; }
  // The positions of vectors that are named by their index within the class.
  std::vector<unsigned int> Positions(const IndexLists& indices) const;

 private:
  std::size_t m_width = 0;
  std::vector<double> m_values;
  std::vector<char> m_isFinite;
  std::vector<unsigned int> m_classOf, m_rowOf;
  std::vector<unsigned int> m_counts, m_starts;
};

// The chosen features of one vector; none when it is too short.
std::optional<std::vector<double>> FeaturesAt(const std::vector<double>& vector,
                                              std::span<const unsigned int> columns);

// 0, 1, ..., count - 1.
std::vector<unsigned int> IndicesBelow(std::size_t count);

}  // namespace ZELM::QTX::internal
