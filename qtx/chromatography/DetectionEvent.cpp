/*
 * Writes an event as one tab-separated line under a header line; the columns must keep the same
 * order in both methods, since nothing else ties them together.
 */
#include "qtx/chromatography/DetectionEvent.h"

#include <iomanip>
#include <ostream>

#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {

void CDetectionEvent::GetNamesAsOstream(std::ostream& out) const {
  out << "#RetTime\tIntensity\tBaseline\tIndex\tCode" << std::endl;
}

void CDetectionEvent::GetAsOstream(std::ostream& out) const {
  const internal::PlainNumbers plain(out);
  out << m_retentionTime << '\t' << m_intensity << '\t' << m_baseline << '\t' << m_index << '\t'
      << std::setw(2) << static_cast<int>(m_code) << std::endl;
}

}  // namespace ZELM::QTX
