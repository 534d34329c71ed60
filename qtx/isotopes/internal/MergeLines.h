#pragma once

#include <vector>

namespace ZELM::QTX {

// The order of a vector of values, by which parallel vectors are sorted alike: entry i is the index
// of the value that comes i-th. Equal values keep their order, and NaN comes last.
class CSortOrder : public std::vector<unsigned int> {
 public:
  void SortByValueDescending(const std::vector<double>& values);
  void SortByValueAscending(const std::vector<double>& values);

  // Throws std::out_of_range for a vector of another length.
  void SortSameOrder(std::vector<double>& values) const;
};

// Merges lines that are closer than the width, in Da, into one of their summed intensity at their
// weighted mean mass. The strongest lines are the seeds. The result ascends in mass, and lacks
// lines without intensity or without a finite mass. Vectors of unequal length stay as they are.
void MergeLines(double width, std::vector<double>& masses, std::vector<double>& intensities);

// The same, but 200 lines and more are merged within each nominal mass, counted from the lightest.
void MergeLinesInMassWindows(double width, std::vector<double>& masses,
                             std::vector<double>& intensities);

}  // namespace ZELM::QTX
