/*
 * Passes progress on from the parts of an operation to the whole, or prints it. CProgressEvent and
 * CRecursiveProgress turn a fraction of a part into one of the whole for their parent, so they can
 * be nested. CSimpleProgress ends such a chain with text.
 */
#include "qtx/foundation/ProgressEvent.h"

#include <algorithm>
#include <ostream>
#include <string>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

void CProgressEvent::Set_ProgressValue(double fraction) {
  if (m_parent != nullptr) m_parent->Set_ProgressValue(m_start + (m_end - m_start) * fraction);
}

void CRecursiveProgress::NextStep(double share, double scale) {
  // The first call finds a share of 0 and so reports 0.
  m_done = std::min(m_done + m_share, 1.0);
  m_share = share;
  m_scale = scale;
  if (m_parent != nullptr) m_parent->Set_ProgressValue(m_done);
}

void CRecursiveProgress::Set_ProgressValue(double fraction) {
  // With 0.0 as the first operand of std::max, NaN becomes 0 too.
  const double ofStep = std::min(1.0, std::max(0.0, m_scale * fraction));
  if (m_parent != nullptr) m_parent->Set_ProgressValue(std::min(m_done + m_share * ofStep, 1.0));
}

void CSimpleProgress::Set_ProgressValue(double fraction) {
  const double percent = 100.0 * fraction;
  const int step = SaturatingCast<int>(percent / m_step);
  // A lower step differs as well, so progress that falls back prints again.
  if (step == m_lastStep) return;
  m_lastStep = step;
  if (m_stream == nullptr) return;
  *m_stream << std::to_string(SaturatingCast<unsigned int>(percent + 0.5)) << "% done "
            << std::endl;
}

}  // namespace ZELM::QTX
