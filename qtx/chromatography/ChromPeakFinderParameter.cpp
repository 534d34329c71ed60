/*
 * Holds the setters that check or convert a value before storing it, and the getter that derives
 * the noise type from two settings.
 */
#include "qtx/chromatography/ChromPeakFinderParameter.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

// Equal neighbours count as a fault: {10, 20, 20} fails, as does an empty list, while a single
// point passes.
bool AreBoundaries(const std::vector<unsigned int>& points) {
  return !points.empty() &&
         std::ranges::adjacent_find(points, std::greater_equal()) == points.end();
}

}  // namespace

void CChromPeakFinderParameter::Set_PeakParameter(unsigned int points) {
  // The division drops the centre point: a whole width of 7 gives 3 on either side.
  if (points >= 5 && points % 2 == 1) Set_SmoothingWidth(points / 2);
}

bool CChromPeakFinderParameter::Set_Segments(const std::vector<unsigned int>& lastPoints) {
  return m_own.segments.SetIf(AreBoundaries(lastPoints), lastPoints);
}

bool CChromPeakFinderParameter::Add_Segments(const std::vector<unsigned int>& lastPoints) {
  const std::vector<unsigned int>& before = Get_Segments_Ref();
  // The joined list must ascend as well: after {10, 20}, {20, 30} is refused and {21, 30} taken.
  if (!AreBoundaries(lastPoints) || (!before.empty() && lastPoints.front() <= before.back())) {
    return false;
  }
  std::vector<unsigned int>& all = m_own.segments.SetInPlace();
  all.insert(all.end(), lastPoints.begin(), lastPoints.end());
  return true;
}

void CChromPeakFinderParameter::Set_Noise(double noise) {
  constexpr double kAllTimes = 0x1p1023;
  int error = CQTXError::QTX_OK;
  CFunction constant(CFunction::FM_CONSTANT, {-kAllTimes, kAllTimes}, {noise}, error);
  m_own.noise.SetIf(error == CQTXError::QTX_OK, std::move(constant));
}

CChromPeakFinderParameter::ENUM_NOISE_TYPE CChromPeakFinderParameter::Get_NoiseType() const {
  // A type that was set wins over the switch.
  if (m_own.noiseType.Has()) return m_own.noiseType.Value();
  return m_own.useHalvornHistNoise ? NOISE_HALVORN_HIST : NOISE_SLIDING;
}

}  // namespace ZELM::QTX
