#pragma once

#include <optional>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX::internal {

// Nothing for a text that is damaged or not that of a calibrator.
inline std::optional<CCalibrator> ParseCalibrator(std::string_view text) {
  constexpr int kNothingRead = -1;
  CCalibrator calibrator(kNothingRead);
  try {
    std::istringstream(std::string(text)) >> calibrator;
  } catch (...) {
    return std::nullopt;
  }
  return calibrator.GetStrategyID() != kNothingRead ? std::optional(calibrator) : std::nullopt;
}

// Gives the caller a new calibrator in place of the one that it may hold. Returns QTX_OK.
inline int HandOver(const CCalibrator& calibrator, CCalibrator** callers) {
  delete std::exchange(*callers, new CCalibrator(calibrator));
  return CQTXError::QTX_OK;
}

// The masses of the first data points, of which there is at least one; zeros where it has none.
inline void FillMasses(const CCalibrator& calibrator, std::size_t count,
                       std::vector<double>& masses) {
  masses.clear();
  calibrator.IndexToMass(0, count - 1, masses);
  masses.resize(count);
}

// The distance of evenly spaced points; 0 for a single one.
inline double StepBetween(double first, double last, std::size_t count) {
  return count > 1 ? (last - first) / (count - 1) : 0.0;
}

template <class... Outputs>
bool AnyIsNull(const Outputs*... outputs) {
  return ((outputs == nullptr) || ...);
}

}  // namespace ZELM::QTX::internal
