/*
 * Subtracts a morphological opening, an erosion followed by a dilation, from a spectrum, so that
 * features narrower than the window stay while the slow background goes. Filter drives the work:
 * it checks the range, has Open fill m_baseLine, takes that off within the range and stores the
 * levels before it estimates the noise. The two Open methods differ in their window: one lets its
 * width change along the spectrum, the other keeps a single width. Whatever depends on the raw
 * intensities is gathered before the subtraction, since y is changed in place.
 */
#include "qtx/filters/internal/baselines/TopHatBaseLineImp.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "qtx/filters/internal/baselines/BaseLineNoise.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/Vectorized.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/numerics/filters1d/Morphology.h"
#include "qtx/numerics/filters1d/RunningMedian.h"
#include "qtx/numerics/fits/MedFit.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The window takes 300 points, or the whole of a shorter signal. When the running median fails,
// the signal is passed on unsmoothed.
void SmoothByQuartile(const std::vector<double>& y, std::vector<double>& smooth) {
  const auto width = static_cast<unsigned>(std::min<std::size_t>(y.size(), 300));
  const auto status = CRunningMedian<double>().RunningMedian(y, width, 0.25, smooth, true, false);
  if (status != CQTXError::QTX_OK) smooth = y;
}

// The width of the window in units of mass: ten times what grows from 5 at mass 1000 to 23 at
// 20,000, as the width of peaks does.
double WidthAt(double mass, bool isWideInstrument, double minimalRelativeWidth) {
  constexpr double kLastMass = 129720.0;  // where the polynomial stops rising
  const double m = std::min(mass, kLastMass);
  const double width = 2.2787 * std::log(m) - 11.142 + 0.00063716 * m - 2.52365e-09 * m * m;
  // A mass of 0 or less makes the logarithm minus infinity or NaN; the comparison then fails and 1
  // is taken. At mass 1000 the polynomial gives about 5.2, which becomes 52.
  double scaled = 10.0 * (width > 1.0 ? width : 1.0);
  // At mass 500 four times the width is about 133, so a quarter of the mass, 125, is taken. At
  // mass 1000 it is 209 against 250, and the 209 holds.
  if (isWideInstrument) scaled = std::min(4.0 * scaled, 0.25 * mass);
  // Comes last, so that the relative minimum also prevails over the quarter of the mass. It uses
  // the full mass, not the one cut at kLastMass.
  return std::max(scaled, mass * minimalRelativeWidth);
}

// The nearest odd number that a width may have beside its neighbour.
int WidthBeside(int before, int width) {
  if (width > 2 * before + 1) return 2 * before + 1;
  const int smallest = std::max((before - 1) / 2, 1);
  // After a width of 9 the least is 4, made odd as 5, so a 3 becomes 5. After 11 the odd widths
  // from 5 to 23 pass unchanged.
  return width < (before - 1) / 2 ? smallest | 1 : width;
}

// With `clips` an intensity that falls below 0 becomes 0, and the baseline falls to it.
QTX_VECTORIZED void TakeOff(double* __restrict baseLine, double* __restrict y, int count,
                            bool clips) {
  // No height lies below minus infinity, so without clipping the baseline stays as it is. With
  // clipping an intensity of 3 over a baseline of 5 becomes 0 and the baseline 3, so that the two
  // still add up to the intensity.
  const double floor = clips ? 0.0 : -std::numeric_limits<double>::infinity();
  for (int i = 0; i < count; ++i) {
    const double height = y[i] - baseLine[i];
    baseLine[i] += height < floor ? height : 0.0;
    y[i] = height < floor ? 0.0 : height;
  }
}

}  // namespace

void TopHatBaseLine::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = CheckSpectrum(x, y, 3);
  if (error != CQTXError::QTX_OK) return;
  SpectrumAxis axis(m_parameter, x, y->size());
  double startMass;
  // A start mass that lies before the first point is refused, and so is a range of fewer than two
  // points.
  const bool startsBefore =
      m_parameter.Get_StartMass(startMass) && axis.Calibrator().MassToIndex(startMass) < 0;
  if (startsBefore || axis.First() >= axis.Last()) {
    error = CQTXError::FILTER_INVALID_PARAMETER_VALUE;
    return;
  }
  std::vector<double>& baseLine = m_baseLine;
  m_work.resize(2 * y->size());
  Open(axis, *y, baseLine, m_work.data());

  using Settings = CTopHatBaseLineParameter;
  const bool positiveValuesOnly = SettingOr(m_parameter, &Settings::Get_PositiveValuesOnly,
                                            Settings::kDefaultPositiveValuesOnly);
  const bool subtractMedian =
      SettingOr(m_parameter, &Settings::Get_SubtractMedian, Settings::kDefaultSubtractMedian);
  const bool skipNoise = SettingOr(m_parameter, &Settings::Get_NoNoiseCalculation,
                                   Settings::kDefaultNoNoiseCalculation);
  // This and the noise over the floor need the intensities as they came in, so both are taken
  // before TakeOff and the median change them.
  const double oneCount = OneCount(*y);
  const std::optional<NoiseCurve> noiseOverFloor =
      skipNoise ? std::nullopt : FindNoiseOverFloor(axis.Masses(), *y);
  const int count = axis.Last() - axis.First() + 1;
  TakeOff(&baseLine[axis.First()], &(*y)[axis.First()], count, positiveValuesOnly);
  if (subtractMedian) {
    std::vector<double> range(y->begin() + axis.First(), y->begin() + axis.Last());
    const auto size = static_cast<unsigned>(range.size());
    const double median = CMedFit().select(size / 2, size, range.data());
    // A median of NaN or plus infinity fails this and is not subtracted. Otherwise it moves from
    // the intensities to the baseline over the whole spectrum, not just the range, so that their
    // sum is kept.
    if (median < std::numeric_limits<double>::max()) {
      for (double& intensity : *y) intensity -= median;
      for (double& level : baseLine) level += median;
    }
  }
  m_result.Set_BaseLineLevels(axis.Masses(), baseLine);
  // By now the baseline is off and its levels are stored, so an error from the noise does not undo
  // them.
  if (!skipNoise) error = EstimateNoise(axis, *y, oneCount, noiseOverFloor);
}

int TopHatBaseLine::EstimateNoise(SpectrumAxis& axis, const std::vector<double>& y, double oneCount,
                                  const std::optional<NoiseCurve>& noiseOverFloor) {
  const bool useOldHistogramNoise =
      SettingOr(m_parameter, &CTopHatBaseLineParameter::Get_UseOldHistogramNoise,
                CTopHatBaseLineParameter::kDefaultUseOldHistogramNoise);
  // The old histogram noise prevails over the variance noise when both are set. After that a curve
  // found over the floor comes before an estimate from the corrected range.
  if (!m_parameter.Get_UseVarianceNoise() || useOldHistogramNoise) {
    return SetHistogramNoise(axis, y, m_parameter, oneCount, m_result);
  }
  if (noiseOverFloor) return SetNoise(*noiseOverFloor, m_parameter, oneCount, m_result);
  // The rest of the spectrum still has its baseline. It gets the noise at the ends of the range.
  const auto first = y.begin() + axis.First(), end = y.begin() + axis.Last() + 1;
  m_range.assign(first, end);
  std::vector<double>& levels =
      m_estimator.Estimate(m_range, CountPointsAroundMiddle(axis.Calibrator(), y.size()), 0.0)
          .noise;
  // The mean is taken before the ends are filled, so that repeated levels do not weigh in. For a
  // range from 100 to 899 in 1000 points, the next two lines add 100 levels at each end.
  m_result.Set_Noise(Mean(levels));
  levels.insert(levels.begin(), first - y.begin(), levels.front());
  levels.resize(y.size(), levels.back());
  m_result.Set_NoiseLevels(axis.CalibratedMasses(), levels);
  return CQTXError::QTX_OK;
}

void CTopHatBaseLineImp::Open(SpectrumAxis& axis, const std::vector<double>& y,
                              std::vector<double>& opened, double* work) const {
  const bool isWideInstrument = m_parameter.Get_InstrumentMode() == INSTRUMENT_LINEAR_TOF;
  const double relativeWidth =
      SettingOr(m_parameter, &CTopHatBaseLineParameter::Get_MinimalRelativeWidthStructuringElement,
                CTopHatBaseLineParameter::kDefaultMinimalRelativeWidth);
  const int size = static_cast<int>(y.size());
  const int count = axis.Last() - axis.First();
  // The largest odd number below the size: 9 for 10 points, 7 for 9.
  const int largest = size % 2 == 0 ? size - 1 : size - 2;

  // Each width holds for as many points as it has itself.
  std::vector<int> widths;
  // Widths of 5, 7 and 7 cover the places 0 to 4, 5 to 11 and 12 to 18. A width is at least 1, so
  // the loop moves on at every step.
  for (int place = 0; place <= count; place += widths.back()) {
    const double mass = axis.Masses()[axis.First() + place];
    double points = 0.0;
    axis.Calibrator().MassWidthToIndex(mass, WidthAt(mass, isWideInstrument, relativeWidth),
                                       points);
    // 10 points give a half width of 6 and so a width of 11. An odd width has a middle point, with
    // equally many points on both sides.
    const int halfWidth = SaturatingCast<int>(0.5 * (std::min(points, size - 1.0) + 1.0) + 0.5);
    const int width = std::clamp(2 * halfWidth - 1, 1, largest);
    widths.push_back(widths.empty() ? width : WidthBeside(widths.back(), width));
  }

  SmoothByQuartile(y, opened);
  double* const range = opened.data() + axis.First();
  const CMorphologyCoreAlgorithms<double> morphology;
  const auto blocks = static_cast<unsigned>(widths.size());
  // The dilation works on eroded values, so it is left out when the erosion fails.
  if (morphology.Erosion1DVariableWidthFlatSE(range, widths.data(), work, count, blocks) ==
      CMorphology<double>::MORPHOLOGY_OK) {
    morphology.Dilation1DVariableWidthFlatSE(range, widths.data(), work, count, blocks);
  }
}

void CTopHat2BaseLineImp::Open(SpectrumAxis& axis, const std::vector<double>& y,
                               std::vector<double>& opened, double* work) const {
  using Settings = CTopHatBaseLineParameter;
  const double relativeWidth =
      SettingOr(m_parameter, &Settings::Get_MinimalRelativeWidthStructuringElement,
                Settings::kDefaultMinimalRelativeWidth);
  const bool smooths =
      SettingOr(m_parameter, &Settings::Get_Prefiltering, Settings::kDefaultPrefiltering);
  const CCalibrator& calibrator = axis.Calibrator();
  std::int64_t width = CountPointsAroundMiddle(calibrator, y.size()) / 5;
  if (relativeWidth != 0.0) {
    const double mass = MassInTheMiddle(calibrator, y.size());
    const std::int64_t last = calibrator.MassToIndex(mass + 0.5 * relativeWidth * mass);
    // The wider of the two windows counts. At mass 5000 a relative width of 0.01 spans 4975 to
    // 5025, counted here in points.
    width = std::max(width, last - calibrator.MassToIndex(mass - 0.5 * relativeWidth * mass));
  }
  // Capped before it is made odd, which keeps it below the size of the signal: for 10 points the
  // cap of 8 becomes 9, for 9 points the 7 stays.
  width = std::min(width, std::ssize(y) - 2) | 1;

  if (smooths) {
    SmoothByQuartile(y, opened);
  } else {
    opened = y;
  }
  double* const range = opened.data() + axis.First();
  const auto count = static_cast<unsigned>(axis.Last() - axis.First());
  const CMorphologyCoreAlgorithms<double> morphology;
  const auto points = static_cast<unsigned>(width);
  if (morphology.Erosion1DFixedFlatSE(range, work, count, points) ==
      CMorphology<double>::MORPHOLOGY_OK) {
    morphology.Dilation1DFixedFlatSE(range, work, count, points);
  }
}

}  // namespace ZELM::QTX
