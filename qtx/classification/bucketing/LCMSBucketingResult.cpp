/*
 * Writes a bucketing result as text, the grid row by row and then the edges of the columns and of
 * the rows, while a running count of the buckets goes to the standard output.
 */
#include "qtx/classification/bucketing/LCMSBucketingResult.h"

#include <iostream>

#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {

std::ostream& operator<<(std::ostream& stream, const LCMSBucketingResult& result) {
  const internal::PlainNumbers plain(stream), plainConsole(std::cout);
  // Three rows and three columns give 9. The total comes from the edges, so it fits the grid as
  // long as each row has one value for each mass edge.
  const std::size_t total = result.m_times.size() * result.m_masses.size();
  std::size_t written = 0;
  stream << "Grid:\n";
  for (const std::vector<double>& row : result.m_grid) {
    for (const double intensity : row) {
      stream << intensity << " ";
      if (written % 10 != 0)
        std::cout << "\r Bucket " << written << " of " << total << " written. ";
      ++written;
    }
    stream << "\n";
  }
  stream << "Sample points for mass:\n";
  for (const double mass : result.m_masses) stream << mass << " ";
  stream << "\nSample points for time:\n";
  for (const double time : result.m_times) stream << time << " ";
  return stream;
}

}  // namespace ZELM::QTX
