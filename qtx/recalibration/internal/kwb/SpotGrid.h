#pragma once

#include <string>
#include <vector>

namespace ZELM::QTX::internal {

// The spots of a sample target that are to be used, and the folders that hold their spectra.
struct SpotGrid {
  static constexpr char kFirstRow = 'A';
  static constexpr char kLastRow = 'P';
  static constexpr int kColumns = 24;

  struct Position {
    char row;
    int column;

    int RowNumber() const { return row - kFirstRow + 1; }
  };

  // All spots, row by row.
  SpotGrid() {
    for (char row = kFirstRow; row <= kLastRow; ++row) {
      for (int column = 1; column <= kColumns; ++column) positions.push_back({row, column});
    }
  }

  // Letters that are no row are skipped; lists of different lengths change nothing.
  void Select(const std::vector<char>& rows, const std::vector<int>& columns) {
    if (rows.size() != columns.size()) return;
    positions.clear();
    for (std::size_t i = 0; i < rows.size(); ++i) {
      if (kFirstRow <= rows[i] && rows[i] <= kLastRow) positions.push_back({rows[i], columns[i]});
    }
  }

  bool Has(std::size_t i) const { return i < positions.size(); }
  // Empty beyond the grid.
  std::string Name(std::size_t i) const {
    return Has(i) ? chipPrefix + positions[i].row + std::to_string(positions[i].column) : "";
  }
  // Without a directory, that of the process.
  std::string Folder(std::size_t i) const {
    return (directory.empty() ? "." : directory) + "/" + Name(i) + extension;
  }

  std::vector<Position> positions;
  std::string directory;
  std::string chipPrefix = "0_";
  std::string extension;
};

}  // namespace ZELM::QTX::internal
