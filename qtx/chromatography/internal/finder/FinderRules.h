#pragma once

#include <cstdint>
#include <optional>

#include "qtx/chromatography/ChromPeakFinderParameter.h"
#include "qtx/peakfinding/Area.h"

namespace ZELM::QTX::internal {

// The three working strategies are one finder. This is all in which they differ.
struct FinderRules {
  // What makes the beginning of a fall an apex.
  enum class Apex {
    kRiseRightBefore,
    kRiseSinceStart,
    kHighestSinceStart,  // as kRiseSinceStart, and then the highest point is taken
  } apex;

  // The noise that sets the threshold of the slopes while points arrive.
  enum class RunningNoise {
    kSlidingAtOnce,     // the sliding baseline from two points on, or the estimate for ion traps
    kSliding,           // the sliding baseline; a guess until there are enough points
    kThirdDifferences,  // their median; the same guess
  } runningNoise;

  // The noise behind the signal-to-noise ratios.
  enum class FinalNoise { kSlidingOrHalvorn, kByType, kByTypeForArraysOnly } finalNoise;

  // Whether starts and ends are moved onto the convex hull under the trace.
  bool hasHull;
  bool limitsRegressionMoves;

  CArea::ENUM_STRATEGY area;
  bool knowsFACMode;
  bool knowsGreatestWidth;

  // Whether start and end time choose the points that are searched or the peaks that are kept.
  enum class TimeWindow { kOfPoints, kOfApexes } timeWindow;
};

inline constexpr FinderRules kRulesV1{.apex = FinderRules::Apex::kRiseRightBefore,
                                      .runningNoise = FinderRules::RunningNoise::kSlidingAtOnce,
                                      .finalNoise = FinderRules::FinalNoise::kSlidingOrHalvorn,
                                      .hasHull = false,
                                      .limitsRegressionMoves = false,
                                      .area = CArea::SPLINE,
                                      .knowsFACMode = false,
                                      .knowsGreatestWidth = false,
                                      .timeWindow = FinderRules::TimeWindow::kOfPoints};

inline constexpr FinderRules kRulesV2{.apex = FinderRules::Apex::kRiseSinceStart,
                                      .runningNoise = FinderRules::RunningNoise::kSliding,
                                      .finalNoise = FinderRules::FinalNoise::kByType,
                                      .hasHull = true,
                                      .limitsRegressionMoves = false,
                                      .area = CArea::SPLINE,
                                      .knowsFACMode = true,
                                      .knowsGreatestWidth = true,
                                      .timeWindow = FinderRules::TimeWindow::kOfApexes};

inline constexpr FinderRules kRulesV3{.apex = FinderRules::Apex::kHighestSinceStart,
                                      .runningNoise = FinderRules::RunningNoise::kThirdDifferences,
                                      .finalNoise = FinderRules::FinalNoise::kByTypeForArraysOnly,
                                      .hasHull = true,
                                      .limitsRegressionMoves = true,
                                      .area = CArea::POINT_CELLS,
                                      .knowsFACMode = true,
                                      .knowsGreatestWidth = true,
                                      .timeWindow = FinderRules::TimeWindow::kOfApexes};

// The rules of a strategy and the settings of its host, with defaults for those that have one.
struct FinderSettings {
  explicit FinderSettings(const FinderRules& ofStrategy) : rules(ofStrategy) {}
  FinderSettings(const FinderRules& ofStrategy, const CChromPeakFinderParameter& ofHost);

  // An estimate of the noise, raised to the minimal noise.
  double AtLeastMinimal(double estimate) const {
    return minimalNoise && *minimalNoise > estimate ? *minimalNoise : estimate;
  }

  FinderRules rules;
  CChromPeakFinderParameter parameter;
  bool isGiven = false;

  std::int64_t smoothingWidth = CChromPeakFinderParameter::kDefaultSmoothingWidth;
  std::int64_t runLength = 0;  // so many points in a row make a rise, a fall or a level stretch
  double threshSN = CChromPeakFinderParameter::kDefaultThreshSN;
  double skimRatio = CChromPeakFinderParameter::kDefaultSkimRatio;
  std::optional<double> slopeThreshold;
  std::optional<double> minimalNoise;
  std::optional<CFunction> noise;
};

}  // namespace ZELM::QTX::internal
