#pragma once

#include <optional>
#include <vector>

#include "qtx/chromatography/internal/finder/Chromatogram.h"
#include "qtx/chromatography/internal/finder/FinderRules.h"
#include "qtx/filters/internal/baselines/HalvornHistBaseLineImp.h"
#include "qtx/filters/internal/baselines/SldBaseLineImp.h"

namespace ZELM::QTX::internal {

// The mean of a noise that depends on the time.
double MeanOverTime(const CFunction& noise, double start, double end);

// The noise of a growing range of residuals, from the median of their third differences at a lag of
// two points. Residuals of zero are left out. A new point costs a logarithm of their number.
class ThirdDifferenceNoise {
 public:
  // The noise of the points of the range but the last; 0 with fewer than eight that count. A range
  // that begins where the one before did continues it.
  double Follow(const std::vector<double>& residuals, PointRange range);
  std::int64_t Count() const { return std::ssize(m_values); }  // of the residuals that count
  void Restart() { m_first = -1; }

 private:
  void Add(double difference);

  std::int64_t m_first = -1;
  std::int64_t m_next = 0;
  std::vector<double> m_values;
  std::vector<double> m_lowerHalf, m_upperHalf;  // heaps whose tops face each other
};

// The noise of every segment while the points arrive, and the thresholds that follow from it.
class RunningNoise {
 public:
  // The noise of a trace that tells nothing about it. No slope exceeds half of this.
  static constexpr double kUnknown = 0x1p1023;

  // Points that have arrived keep their noise unless the settings give one, so that their peaks can
  // be built again with other thresholds.
  void Configure(const FinderSettings& settings, Chromatogram& trace);
  void Restart(const FinderSettings& settings);

  // Takes the filtered points from firstNew on into account. False while they are too few.
  bool Update(const FinderSettings& settings, Chromatogram& trace, std::int64_t firstNew);

  const std::vector<double>& OfSegments() const { return m_noise; }
  // Where the noise of the last segment is a guess that a final estimate shall replace, the least
  // that the estimate may be: 0 where the points are too few, and the guess where most have no
  // residual, as a peak that is alone there leaves nothing to estimate.
  std::optional<double> LeastIfGuessed() const { return m_leastIfGuessed; }
  double SlopeThreshold(std::size_t segment) const { return m_slopeThreshold * m_noise[segment]; }

 private:
  void RestartEstimates();
  bool UpdateAtOnce(const FinderSettings& settings, Chromatogram& trace, std::int64_t firstNew);
  double Estimate(const FinderSettings& settings, Chromatogram& trace, PointRange range);
  double Guess(const Chromatogram& trace, PointRange range);

  std::vector<double> m_noise;
  std::optional<double> m_leastIfGuessed;
  double m_slopeThreshold = 0.5;  // as a part of the noise
  std::int64_t m_lastFinal = 0;   // at the update before
  CSldBaseLineImp m_sliding;
  IonTrapNoise m_ionTrap;
  ThirdDifferenceNoise m_differences;
  PointRange m_guessedFrom{-1, -1};
  double m_smallestIntensity = kUnknown;                // above zero, among those points
  double m_lowest = kUnknown, m_nextLowest = kUnknown;  // two different intensities of any sign
};

// The noise of every segment of a whole trace, by the type that the settings and the rules name.
class FinalNoise {
 public:
  // Gives the code of the estimator.
  int Estimate(const FinderSettings& settings, const Chromatogram& trace,
               std::vector<double>& noise);

 private:
  int EstimateFromResiduals(const FinderSettings& settings,
                            CChromPeakFinderParameter::ENUM_NOISE_TYPE type,
                            const Chromatogram& trace, std::vector<double>& noise);

  ParabolaFilter m_smoothing{ParabolaFilter::Output::kValue, 2};
  std::vector<double> m_residuals;
  CSldBaseLineImp m_sliding;
  IonTrapNoise m_ionTrap;
};

}  // namespace ZELM::QTX::internal
