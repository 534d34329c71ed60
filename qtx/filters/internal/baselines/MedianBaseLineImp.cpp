/*
 * Subtracts a baseline that follows the median of segments, within a range of masses. The range is
 * first narrowed to the index limits of the calibrator and turned into indices, from which the
 * number of segments follows. CBaseLine then estimates the curves, and the subtraction changes
 * only the points from first to last. Histogram noise is computed last, from what remains.
 */
#include "qtx/filters/internal/baselines/MedianBaseLineImp.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "qtx/filters/BaseLine.h"
#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/filters/internal/baselines/SegmentCount.h"
#include "qtx/noise/HistogramNoiseV2.h"
#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Both ends are moved, so a range wholly outside the limits shrinks to one mass. With mass = 100 +
// index and a lowest index of 70, the range 150 to 200 becomes 170 to 200.
void KeepWithinIndexLimits(const CCalibrator& calibrator, double& startMass, double& endMass) {
  int lowest, highest;
  if (!calibrator.GetIndexLimits(lowest, highest)) return;
  // A negative limit and the largest one mean that a side is open.
  if (lowest >= 0) {
    const double mass = calibrator.IndexToMass(lowest);
    startMass = std::max(startMass, mass);
    endMass = std::max(endMass, mass);
  }
  if (highest < std::numeric_limits<int>::max()) {
    const double mass = calibrator.IndexToMass(highest);
    startMass = std::min(startMass, mass);
    endMass = std::min(endMass, mass);
  }
}

// As many segments as there may be when each is to have a thousand points.
int MostSegments(int firstIndex, int lastIndex) {
  // Indices of masses far outside the spectrum could overflow an int when subtracted.
  const std::int64_t points = std::int64_t{lastIndex} - firstIndex;
  return std::max(static_cast<int>(points / 1000), 1);
}

}  // namespace

void CMedianBaseLineImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = CheckSpectrum(x, y, 1);
  if (error != CQTXError::QTX_OK) return;
  const int size = static_cast<int>(y->size());
  CCalibrator* ownCalibrator;
  if (x != nullptr && m_parameter.Get_Calibrator(ownCalibrator)) {
    // Fills x before the axis is built from it.
    ownCalibrator->IndexToMass(0, size - 1, *x);
  }
  SpectrumAxis axis(m_parameter, x, y->size());
  const CCalibrator& calibrator = axis.Calibrator();

  double startMass = axis.StartMass();
  double endMass = axis.EndMass();
  KeepWithinIndexLimits(calibrator, startMass, endMass);
  const int first = calibrator.MassToIndex(startMass);
  int last = calibrator.MassToIndex(endMass);
  // Only the end is pulled back into the spectrum. A start outside stays, so that CBaseLine can
  // refuse it.
  if (last < 0 || last >= size) last = size - 1;
  // A width in the settings goes before the flatness, and only the count from the flatness is
  // limited by the points: 5000 of them allow 4 segments.
  const int segments =
      CountSegmentsByWidth(m_parameter, calibrator, startMass, endMass, first, last)
          .value_or(std::min(CountSegmentsByFlatness(m_parameter), MostSegments(first, last)));

  using Settings = CMedianBaseLineParameter;
  const auto noiseModus =
      SettingOr(m_parameter, &Settings::Get_MedianBaseLineNoiseModus, Settings::kDefaultNoiseModus);
  const double medianLevel =
      SettingOr(m_parameter, &Settings::Get_MedianLevel, Settings::kDefaultMedianLevel);
  constexpr double kNoNoise = -1.0;
  double noise = kNoNoise;
  CFunction baseLine, noiseFunction;
  error = CBaseLine(&calibrator)
              .CalcBaseLineBySegmentWidth(axis.Masses(), *y, baseLine, noiseFunction, noiseModus,
                                          (endMass - startMass) / segments, first, last, noise,
                                          medianLevel);
  if (error != CQTXError::QTX_OK) {
    m_result.InvalidateResult();
    return;
  }
  // Needs the intensities before the baseline is off.
  const double oneCount = OneCount(*y);
  SubtractBaseLine(baseLine, axis.Masses(), first, last, *y);

  if (noiseModus == Settings::HISTOGRAM_NOISE) {
    // An error from here is returned, but the baseline stays subtracted and the result is still
    // filled in below.
    error = CHistogramNoiseV2().CalculateNoise(
        axis.Masses(), *y, startMass, endMass,
        CHistogramNoiseV2::Options::From(m_parameter, oneCount), noise, noiseFunction);
  }
  m_result.Set_BaseLineFunction(std::move(baseLine));
  m_result.Set_NoiseFunction(std::move(noiseFunction));
  if (noise != kNoNoise) m_result.Set_Noise(noise);
}

}  // namespace ZELM::QTX
