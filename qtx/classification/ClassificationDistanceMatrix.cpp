/*
 * Computes squared distances from a copy of the feature values, stored feature by feature and made
 * once in the constructor. Sums go through SumSquaredDifferences(), over all columns or a
 * selection. The full tables are built on first request, under one mutex, and kept in Contents,
 * which copies of a matrix share. The columns never change, so reduced distances need no lock.
 */
#include "qtx/classification/ClassificationDistanceMatrix.h"

#include <algorithm>
#include <limits>
#include <mutex>
#include <span>

#include "qtx/classification/ClassificationDataContainer.h"

namespace ZELM::QTX {
namespace {

using Table = CClassificationDistanceMatrix::Table;
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// For every feature its values in all vectors; nothing when the data allow no matrix.
Table ColumnsOf(const CClassificationDataContainer& data) {
  if (data.size() < 2 || data[0].empty()) return {};
  std::size_t count = 0;
  for (const Table& rows : data) count += rows.size();
  Table columns(data[0][0].size(), std::vector<double>(count));
  std::size_t i = 0;
  for (const Table& rows : data) {
    for (const std::vector<double>& row : rows) {
      // Tested before the row is copied, as a longer one would run past the columns. Vectors of
      // length 0 pass, but they leave no columns and thus no matrix either.
      if (row.size() != columns.size()) return {};
      for (std::size_t f = 0; f < row.size(); ++f) columns[f][i] = row[f];
      ++i;
    }
  }
  return columns;
}

// Fills the cells that `distances` has among the first `count` rows and columns.
void SumSquaredDifferences(const Table& columns, std::size_t count, Table& distances) {
  // Each column needs at least `count` values. A NaN spreads to every sum that it enters, and
  // without columns the cells become 0.
  for (std::size_t r = 0; r < std::min(count, distances.size()); ++r) {
    const std::span sums = std::span(distances[r]).first(std::min(count, distances[r].size()));
    std::ranges::fill(sums, 0.0);
    for (const std::vector<double>& column : columns) {
      const double own = column[r];
      for (std::size_t c = 0; c < sums.size(); ++c) {
        sums[c] += (own - column[c]) * (own - column[c]);
      }
    }
  }
}

}  // namespace

// The order of the members matters: `count` is computed from `columns`, and `squares` gets its
// length from `count`.
struct CClassificationDistanceMatrix::Contents {
  explicit Contents(const CClassificationDataContainer& data)
      : columns(ColumnsOf(data)), count(columns.empty() ? 0 : columns[0].size()), squares(count) {}

  const Table& SquaresOf(std::size_t i) {
    const std::scoped_lock lock(building);
    // An empty slot means not built yet. The table is finished before it is moved in, so a failed
    // allocation leaves the slot empty for the next call. Between (1, 2) and (4, 6) the row is {9,
    // 16}.
    if (squares[i].empty()) {
      Table table(count, std::vector<double>(columns.size()));
      for (std::size_t f = 0; f < columns.size(); ++f) {
        for (std::size_t j = 0; j < count; ++j) {
          const double difference = columns[f][i] - columns[f][j];
          table[j][f] = difference * difference;
        }
      }
      squares[i] = std::move(table);
    }
    return squares[i];
  }

  const Table columns;
  const std::size_t count;

  std::mutex building;  // of the tables below, which stay empty until they are asked for
  std::vector<Table> squares;
  Table sums;
};

CClassificationDistanceMatrix::CClassificationDistanceMatrix(
    const CClassificationDataContainer& data)
    : m_cData(&data), m_contents(std::make_shared<Contents>(data)) {}

unsigned int CClassificationDistanceMatrix::size() const {
  return static_cast<unsigned int>(m_contents->count);
}

void CClassificationDistanceMatrix::CreateReducedDistanceMatrix(
    const std::vector<unsigned int>& features, const std::vector<unsigned int>& spectra,
    Table& distances) const {
  const Table& columns = m_contents->columns;
  const std::size_t count = spectra.empty() ? size() : spectra.size();
  // NaN stays where no value is found: an unknown feature spoils every cell, an unknown vector
  // only its own row and column.
  Table chosen(features.size(), std::vector<double>(count, kNaN));
  for (std::size_t k = 0; k < features.size(); ++k) {
    if (features[k] >= columns.size()) continue;
    const std::vector<double>& column = columns[features[k]];
    for (std::size_t r = 0; r < count; ++r) {
      const std::size_t i = spectra.empty() ? r : spectra[r];
      if (i < column.size()) chosen[k][r] = column[i];
    }
  }
  SumSquaredDifferences(chosen, count, distances);
}

const Table& CClassificationDistanceMatrix::GetDistanceMatrixSummed() const {
  const std::scoped_lock lock(m_contents->building);
  if (m_contents->sums.size() != size()) {
    Table sums(size(), std::vector<double>(size()));
    SumSquaredDifferences(m_contents->columns, size(), sums);
    m_contents->sums = std::move(sums);
  }
  return m_contents->sums;
}

const Table& CClassificationDistanceMatrix::GetDistanceMatrix(unsigned int i,
                                                              CQTXError::ERRORCODES& error) const {
  error = i < size() ? CQTXError::QTX_OK : CQTXError::INTERNAL_OUT_OF_BOUND_EXCEPTION;
  // Without vectors there is no table 0 to fall back on, so the empty table of sums takes its
  // place.
  if (size() == 0) return GetDistanceMatrixSummed();
  return m_contents->SquaresOf(i < size() ? i : 0);
}

const std::vector<Table>& CClassificationDistanceMatrix::GetDistanceMatrices() const {
  // SquaresOf() takes the mutex for each table; holding it here as well would lock it twice.
  for (std::size_t i = 0; i < size(); ++i) m_contents->SquaresOf(i);
  return m_contents->squares;
}

}  // namespace ZELM::QTX
