/*
 * Checks the segment widths of the sliding sum before storing them.
 */
#include "qtx/filters/SmoothingParameter.h"

namespace ZELM::QTX {

bool CSlidingSumParameter::Set_VaryingSummationWidth(
    const std::vector<unsigned int>& startIndices,
    const std::vector<unsigned int>& summationWidths) {
  // Refused input changes nothing stored. Equal starts pass: 0, 5, 5 is accepted, 0, 5, 3 is not.
  if (summationWidths.empty() || startIndices.empty() || startIndices[0] != 0 ||
      !std::is_sorted(startIndices.begin(), startIndices.end())) {
    return false;
  }
  m_own.hasVaryingWidth = true;
  m_own.startIndices = startIndices;
  m_own.summationWidths = summationWidths;
  return true;
}

}  // namespace ZELM::QTX
