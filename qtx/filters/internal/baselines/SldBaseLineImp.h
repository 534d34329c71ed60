#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"
#include "qtx/numerics/internal/MedianNoise.h"

namespace ZELM::QTX {

// Takes a running average off a signal that ignores what lies outside two bands, one above and one
// below it. A band narrows while the signal keeps within it, and widens after a long stretch
// outside until it has taken that in. The result holds the last average and three standard
// deviations of what lies within the bands, which is about two of the noise.
//
// Besides whole signals it takes traces that grow: each call continues where the one before ended.
// Such an object belongs to one trace until it is reset or gets new settings.
class CSldBaseLineImp
    : public internal::FilterStrategy<CSlidingBaseLineParameter, CBaseLineFilterImp> {
 public:
  CSldBaseLineImp() = default;
  // The copy goes on with the same trace.
  CSldBaseLineImp(const CSldBaseLineImp& other) : FilterStrategy(), m_run(other.m_run) {
    m_parameter = other.m_parameter;
    m_result = other.m_result;
  }

  // The whole signal, whatever was filtered before. Its noise is that around the running average.
  // The positions x are not used.
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;

  // Filters values[start..end] into the same places of `out`, which may be missing or the signal
  // itself. A range that overlaps the one before continues it, and only the points behind that are
  // filtered; any other range starts anew. What was filtered already is not done again. The noise
  // includes the drift of the level. The error is written on failure alone: set it to 1 before the
  // first call.
  void FilterRange(std::vector<double>* x, std::vector<double>* values, std::vector<double>* out,
                   unsigned int start, unsigned int end, int& error);

  // The noise that the result holds after a call.
  double Noise() const { return 3.0 * m_run.Noise(); }

  // Starts a new trace.
  void Reset(int& error);
  void Initialize(int& error) override { Reset(error); }

 private:
  // The distance from the average within which points count as baseline.
  struct Band {
    double width = 0.0;
    double outside = 0.0;     // recent points beyond the band; older ones count less
    double maxOutside = 0.0;  // until the band widens

    void CountOutside(double step);
    void Fade(double leastWidth, double remaining);
  };

  struct Run {
    std::int64_t next = 0;  // the index behind the last one filtered; 0 before the first call
    bool isWidthGiven = false;
    bool noiseToZero = false;
    double weight = 0.0;  // of a new point in the average
    double average = 0.0;
    double noiseUnit = 0.0;  // the step of the bands and their least width
    Band upper, lower;

    // Of the points within the bands, their heights above the level where a growing trace started.
    // Without that, above the average as it runs, so that no drift counts for noise.
    std::optional<double> origin;
    std::int64_t count = 0;
    double sum = 0.0;
    double sumOfSquares = 0.0;

    // Takes a point into account and gives its height above the baseline.
    double Follow(double value);
    double Noise() const;
  };

  void FilterPoints(const std::vector<double>* values, std::vector<double>* out, unsigned int start,
                    unsigned int end, bool includesDrift, int& error);
  void Start(std::span<const double> firstValues);
  void SetAveragingWidth(double width);

  Run m_run;
  // Memory for the start of a run.
  std::vector<double> m_firstValues;
  internal::MedianNoise m_medianNoise;
};

}  // namespace ZELM::QTX
