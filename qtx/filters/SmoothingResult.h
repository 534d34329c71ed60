#pragma once

#include <vector>

#include "qtx/filters/BaseFilterResult.h"

namespace ZELM::QTX {

// What smoothing and derivatives find besides the filtered signal: filters that estimate the noise
// give its level for every point.
class CSmoothingResult
    : public internal::FilterResultKind<CSmoothingResult, CResult::SMOOTHING_RESULT> {
 public:
  using FilterResultKind::operator=;

  void Set_NoiseLevel(const std::vector<double>& noise) { m_noiseLevel = noise; }
  std::vector<double> Get_NoiseLevel() const { return m_noiseLevel; }

 private:
  std::vector<double> m_noiseLevel;
};

}  // namespace ZELM::QTX
