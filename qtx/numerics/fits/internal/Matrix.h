#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// A dense matrix of doubles, zero when created, whose columns are contiguous. Indices count from 0.
class Matrix {
 public:
  Matrix() = default;
  Matrix(std::size_t rows, std::size_t columns)
      : m_rows(rows), m_columns(columns), m_values(rows * columns) {}

  std::size_t Rows() const { return m_rows; }
  std::size_t Columns() const { return m_columns; }

  double& operator()(std::size_t row, std::size_t column) {
    return m_values[column * m_rows + row];
  }
  double operator()(std::size_t row, std::size_t column) const {
    return m_values[column * m_rows + row];
  }

  std::span<double> Column(std::size_t column) {
    return {m_values.data() + column * m_rows, m_rows};
  }
  std::span<const double> Column(std::size_t column) const {
    return {m_values.data() + column * m_rows, m_rows};
  }

  // All values, column after column.
  std::span<double> Values() { return m_values; }
  std::span<const double> Values() const { return m_values; }

 private:
  std::size_t m_rows = 0;
  std::size_t m_columns = 0;
  std::vector<double> m_values;
};

}  // namespace ZELM::QTX::internal
