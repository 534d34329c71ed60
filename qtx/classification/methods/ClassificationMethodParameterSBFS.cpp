/*
 * Compares and prints the settings of the floating search.
 */
#include "qtx/classification/methods/ClassificationMethodParameterSBFS.h"

#include <ostream>

namespace ZELM::QTX {

bool CClassificationMethodParameterSBFS::operator==(
    const CClassificationMethodParameterSBFS& other) const {
  return m_numberOfBestColumns == other.m_numberOfBestColumns && m_direction == other.m_direction &&
         AreEqualOrBothMissing(m_cClusterParameter, other.m_cClusterParameter);
}

// The direction is compared above but not printed, so equal texts do not prove equal settings.
void CClassificationMethodParameterSBFS::PrintParameters(std::ostream* const stream) const {
  if (stream == nullptr) return;
  *stream << std::fixed << "\nMethod Parameters for SBFS:\n\tClassification: \n"
          << "\t\tNumber of Columns: " << m_numberOfBestColumns << "\n";
  // The clustering adds its own lines, or none where it is missing.
  if (m_cClusterParameter) m_cClusterParameter->PrintParameters(stream);
}

}  // namespace ZELM::QTX
