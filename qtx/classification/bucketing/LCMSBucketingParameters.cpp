/*
 * Rounds the mass scaling, compares two sets of parameters and prints them. Both stream operators
 * lead to PrintParameters, which writes the grid first, then the exclusion cells, and calls
 * PrintOwnParameter last.
 */
#include "qtx/classification/bucketing/LCMSBucketingParameters.h"

#include <algorithm>
#include <cmath>
#include <fstream>

#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

void LCMSBucketingParameters::SetMassScaling(double scaling) {
  if (scaling == 0.0) scaling = 1.0;
  // 2.7 becomes 2, and 0.3 becomes 1/3, because 1 / 0.3 = 3.33 is cut to 3. Between 0 and 1 the
  // reciprocal is above 1, so the inner floor is at least 1 and cannot be a zero divisor. A
  // negative scaling stays negative: -2 gives 1 / floor(-0.5) = -1.
  m_grid.massScaling = scaling >= 1.0 ? std::floor(scaling) : 1.0 / std::floor(1.0 / scaling);
}

bool LCMSBucketingParameters::operator==(const LCMSBucketingParameters& other) const {
  // std::equal is given no end for the second list, so the shorter length keeps it from reading
  // past either one. With 1 and 3 cells only the first pair is compared. The run does not count.
  const std::size_t shared = std::min(m_cells.size(), other.m_cells.size());
  return m_grid == other.m_grid &&
         std::equal(m_cells.begin(), m_cells.begin() + shared, other.m_cells.begin());
}

void LCMSBucketingParameters::PrintParameters(std::ostream* const stream) const {
  const internal::Report report(stream);
  const auto line = [&](const char* name, double value, int decimals) {
    report << "\t" << name << ": " << internal::FormatFixed(value, decimals) << "\n";
  };
  report << "Data Preparation Parameters:\n\tMethod: bucketing feature calculation\n";
  line("Max retention time", m_grid.maximalTime, 2);
  line("Min retention time", m_grid.minimalTime, 2);
  line("Number of time intervals", m_grid.timeIntervals, 0);
  line("Max considered mass", m_grid.maximalMass, 2);
  line("Min considered mass", m_grid.minimalMass, 2);
  line("Size of time interval", m_grid.timeIntervalSize, 2);
  line("Mass scaling", m_grid.massScaling, 2);
  line("#Mass intervals", m_grid.massIntervals, 0);
  line("Mass interval width", m_grid.massIntervalWidth, 6);
  line("Kernel mass width", m_grid.kernelMassWidth, 6);
  line("Kernel time width", m_grid.kernelTimeWidth, 6);
  report << "\tKernelizing used: " << (m_grid.useKernel ? "true\n" : "false\n");
  report << (m_grid.massScale == SIMPLE_SCALE  ? "\tmass scale definded as simple scale \n"
             : m_grid.massScale == PIVOT_SCALE ? "\tmass scale definded as pivot scale \n"
                                               : "\tmass scale unknown \n");
  report << "\tExclusion windows: \n";
  for (const tExclusionCell& cell : m_cells) {
    report << "\t --------- \n";
    // Two decimals, as for the bounds above, would turn an edge of 100.54824 into 100.55.
    line(" min mass of exclusion window", cell.GetMinMass(), 10);
    line(" max mass of exclusion window", cell.GetMaxMass(), 10);
    line(" min time of exclusion window", cell.GetMinTime(), 10);
    line(" max time of exclusion window", cell.GetMaxTime(), 10);
  }
  PrintOwnParameter(stream);
}

std::ostream& operator<<(std::ostream& stream, const LCMSBucketingParameters& parameters) {
  parameters.PrintParameters(&stream);
  return stream;
}

// Returns the file as its own type, so that what is chained after it still sees a std::ofstream.
std::ofstream& operator<<(std::ofstream& file, const LCMSBucketingParameters& parameters) {
  parameters.PrintParameters(&file);
  return file;
}

}  // namespace ZELM::QTX
