#pragma once

#include <limits>
#include <span>

namespace ZELM::QTX::internal {

// A calculated line with what was measured there. Without a peak it keeps its own mass and has the
// intensity of a peak that is too weak to be found.
struct MatchedLine {
  double mass, intensity;
  double measuredMass, measuredIntensity;
  bool matched = false;

  double Error() const { return mass - measuredMass; }
};

// How well one formula fits; CFormulaScoring explains each score. The defaults are those of a
// formula without any match.
struct PatternScores {
  static constexpr double kWorst = std::numeric_limits<double>::max() / 2.0;
  static constexpr double kInfinite = std::numeric_limits<double>::infinity();

  bool matched = false;
  bool firstLineFound = false;
  double scale = 1.0;  // from calculated to measured intensities

  double intensityResidual = kInfinite;
  double weightedResidual = kInfinite;
  double massDeviation = 0.0;
  double spacingDeviation = 0.0;
  double combined = 1.0;
  double meanErrorPPM = 0.0, meanErrorDa = 0.0;
  double firstErrorPPM = 0.0, firstErrorDa = 0.0;
  double sigmaIntensity = -1.0, sigmaMass = -1.0, sigma = kWorst;
};

// All scores but the combined one.
PatternScores ScorePattern(std::span<const MatchedLine> lines);

// Measures the weighted residual and one deviation of each matched formula against their medians.
void CalculateCombinedScore(std::span<PatternScores> formulas, double PatternScores::*deviation);

}  // namespace ZELM::QTX::internal
