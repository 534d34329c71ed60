/*
 * Copies chosen columns of chosen vectors into one flat array and keeps the class and row of each
 * vector beside it. Of() checks the class, row and column numbers while it copies; the accessors
 * then index without checks. The per-vector arrays grow in step, and the class starts follow at
 * the end from the finished counts.
 */
#include "qtx/classification/clustering/internal/SelectedFeatures.h"

#include <numeric>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

std::optional<SelectedFeatures> SelectedFeatures::Of(const Data& data, const IndexLists& rows,
                                                     Columns columns) {
  SelectedFeatures selected;
  selected.m_width = columns.size();
  selected.m_counts.resize(data.size());
  for (unsigned int c = 0; c < rows.size(); ++c) {
    for (const unsigned int row : rows[c]) {
      // A list beyond the classes of the data is rejected only when it names a row; an empty one
      // passes.
      if (c >= data.size() || row >= data[c].size()) return std::nullopt;
      const std::vector<double>& vector = data[c][row];
      for (const unsigned int column : columns) {
        if (column >= vector.size()) return std::nullopt;
        selected.m_values.push_back(vector[column]);
      }
      // size() counts m_classOf, which lacks this vector so far, so index size() reaches the
      // values just added. Pushing to m_classOf first would move the span past them.
      selected.m_isFinite.push_back(AllFinite(selected[selected.size()]));
      selected.m_classOf.push_back(c);
      selected.m_rowOf.push_back(row);
      ++selected.m_counts[c];
    }
  }
  // Counts {3, 0, 2} give starts {0, 3, 3}: an empty class shares its start with the next one.
  std::exclusive_scan(selected.m_counts.begin(), selected.m_counts.end(),
                      std::back_inserter(selected.m_starts), 0u);
  return selected;
}

SelectedFeatures::IndexLists SelectedFeatures::AllRows(const Data& data) {
  IndexLists rows;
  for (const auto& vectors : data) rows.push_back(IndicesBelow(vectors.size()));
  return rows;
}

std::vector<unsigned int> SelectedFeatures::AllColumns(const Data& data) {
  for (const auto& vectors : data) {
    // Later vectors are not compared with this one; Of() returns none if a chosen one is shorter.
    if (!vectors.empty()) return IndicesBelow(vectors.front().size());
  }
  return {};
}

std::vector<double> SelectedFeatures::VectorAt(std::size_t p) const {
  const std::span<const double> vector = (*this)[p];
  return {vector.begin(), vector.end()};
}

std::vector<unsigned int> SelectedFeatures::Positions(const IndexLists& indices) const {
  std::vector<unsigned int> positions;
  for (std::size_t c = 0; c < indices.size(); ++c) {
    // Index 1 in a class that starts at 3 becomes position 4. There must not be more lists with
    // entries than classes, since m_starts is read unchecked.
    for (const unsigned int index : indices[c]) positions.push_back(m_starts[c] + index);
  }
  return positions;
}

std::optional<std::vector<double>> FeaturesAt(const std::vector<double>& vector,
                                              std::span<const unsigned int> columns) {
  std::vector<double> features;
  features.reserve(columns.size());
  for (const unsigned int column : columns) {
    if (column >= vector.size()) return std::nullopt;
    features.push_back(vector[column]);
  }
  return features;
}

std::vector<unsigned int> IndicesBelow(std::size_t count) {
  std::vector<unsigned int> indices(count);
  std::iota(indices.begin(), indices.end(), 0u);
  return indices;
}

}  // namespace ZELM::QTX::internal
