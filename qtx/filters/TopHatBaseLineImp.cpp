/*
 * Estimates the baseline of a spectrum by a morphological opening, subtracts it and then measures
 * the noise of what is left. Filter copies the intensities, lets the Open of the concrete class
 * turn the copy into the baseline, and stores baseline and noise as functions of mass in m_result.
 * One Open lets the window vary with the mass, the other uses a single width for the whole range.
 * Erosion takes the minimum in the window and dilation the maximum, so peaks narrower than the
 * window vanish from the baseline.
 */
#include "qtx/filters/TopHatBaseLineImp.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <utility>

#include "qtx/foundation/Numbers.h"
#include "qtx/noise/EstimateHistogramNoise.h"
#include "qtx/numerics/Averages.h"
#include "qtx/numerics/MedFit.h"
#include "qtx/numerics/filters1d/Morphology.h"
#include "qtx/numerics/filters1d/RunningMedian.h"

namespace ZELM::QTX {
namespace {

void SmoothByQuartile(std::vector<double>& intensities) {
  // The window cannot be longer than the spectrum. A low quantile follows the bottom of the signal
  // and is lifted less by peaks than the median.
  const auto width = static_cast<unsigned>(std::min<std::size_t>(intensities.size(), 300));
  CRunningMedian<double>().RunningMedian(intensities, width, 0.25, intensities, true, false);
}

// The width of the window in units of mass.
double WidthAt(double mass, bool isWideInstrument, double minimalRelativeWidth) {
  // The polynomial below has its maximum about here; beyond it the width would shrink again, so it
  // is held.
  constexpr double kLastMass = 129720.0;
  const double m = std::min(mass, kLastMass);
  const double width = 2.2787 * std::log(m) - 11.142 + 0.00063716 * m - 2.52365e-09 * m * m;
  // The comparison also yields 1 where the logarithm is not a number. At mass 100 the polynomial
  // is below 1, which gives a width of 10; a wide instrument gets 25, because a quarter of the
  // mass is less than 4 times 10.
  double scaled = 10.0 * (width > 1.0 ? width : 1.0);
  if (isWideInstrument) scaled = std::min(4.0 * scaled, 0.25 * mass);
  return std::max(scaled, mass * minimalRelativeWidth);
}

// The nearest odd number that a width may have beside its neighbour.
int WidthBeside(int before, int width) {
  // Beside 5 a width of 21 becomes 11, and beside 21 a width of 3 becomes 11 too. So neither
  // neighbour is more than twice the other plus one, whichever comes first.
  if (width > 2 * before + 1) return 2 * before + 1;
  const int smallest = std::max((before - 1) / 2, 1);
  return width < (before - 1) / 2 ? smallest | 1 : width;
}

}  // namespace

void TopHatBaseLine::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = CheckSpectrum(x, y, 3);
  if (error != CQTXError::QTX_OK) return;
  SpectrumAxis axis(m_parameter, x, y->size());
  double startMass;
  const bool startsBefore =
      m_parameter.Get_StartMass(startMass) && axis.Calibrator().MassToIndex(startMass) < 0;
  if (startsBefore || axis.First() >= axis.Last()) {
    error = CQTXError::FILTER_INVALID_PARAMETER_VALUE;
    return;
  }
  std::vector<double>& baseLine = m_baseLine;
  baseLine = *y;
  m_work.resize(2 * y->size());
  // The copy goes in as intensities and comes out as the baseline; m_work is scratch space of
  // twice its length.
  Open(axis, baseLine, m_work.data());

  bool positiveValuesOnly = true, subtractMedian = false, skipNoise = false;
  m_parameter.Get_PositiveValuesOnly(positiveValuesOnly);
  m_parameter.Get_SubtractMedian(subtractMedian);
  m_parameter.Get_NoNoiseCalculation(skipNoise);
  for (int i = axis.First(); i <= axis.Last(); ++i) {
    double& intensity = (*y)[i];
    intensity -= baseLine[i];
    if (positiveValuesOnly && intensity < 0.0) {
      baseLine[i] -= intensity;
      intensity = 0.0;
    }
  }
  if (subtractMedian) {
    // A copy, because selecting may reorder the values.
    std::vector<double> range(y->begin() + axis.First(), y->begin() + axis.Last());
    const auto count = static_cast<unsigned>(range.size());
    const double median = CMedFit().select(count / 2, count, range.data());
    if (median < std::numeric_limits<double>::max()) {
      // Applies to all points, also those outside the range, and the baseline rises by the same
      // amount. Coming after the cut at zero, it can make intensities negative again.
      for (double& intensity : *y) intensity -= median;
      for (double& level : baseLine) level += median;
    }
  }
  m_result.Set_BaseLineFunction({CFunction::FM_LINEAR, axis.Masses(), baseLine, error});
  if (skipNoise) return;

  double noise = 0.0;
  CFunction noiseFunction;
  error = EstimateNoise(axis, *y, noise, noiseFunction);
  m_result.Set_NoiseFunction(std::move(noiseFunction));
  m_result.Set_Noise(noise);
}

int TopHatBaseLine::EstimateNoise(SpectrumAxis& axis, const std::vector<double>& y, double& noise,
                                  CFunction& noiseFunction) {
  bool useOldHistogramNoise = false;
  m_parameter.Get_UseOldHistogramNoise(useOldHistogramNoise);
  // The old histogram setting wins even if variance noise is asked for.
  if (useOldHistogramNoise || !m_parameter.Get_UseVarianceNoise()) {
    return EstimateHistogramNoise(axis.Masses(), y, axis.StartMass(), axis.EndMass(), m_parameter,
                                  noise, noiseFunction);
  }
  // With threshold 0, points at zero, such as those cut off above, do not count towards the
  // levels. The reference points into m_estimator and holds until its next estimate.
  const std::vector<double>& levels = m_estimator.Estimate(y, axis.Calibrator(), 0.0).noise;
  noise = Mean(levels);
  int status;
  noiseFunction.Init(CFunction::FM_LINEAR, axis.Masses(), levels, status);
  return status;
}

void CTopHatBaseLineImp::Open(SpectrumAxis& axis, std::vector<double>& intensities,
                              double* work) const {
  constexpr int kWideInstrument = 1;
  const bool isWideInstrument = m_parameter.Get_InstrumentMode() == kWideInstrument;
  double relativeWidth = 0.0;
  m_parameter.Get_MinimalRelativeWidthStructuringElement(relativeWidth);
  const int size = static_cast<int>(intensities.size());
  const int count = axis.Last() - axis.First();
  // The largest odd number below size: 9 for 10 points, 7 for 9.
  const int largest = size % 2 == 0 ? size - 1 : size - 2;

  // Each width holds for as many points as it has itself.
  std::vector<int> widths;
  // Widths are at least 1, so place always advances, and it stays within the masses up to
  // axis.Last().
  for (int place = 0; place <= count; place += widths.back()) {
    const double mass = axis.Masses()[axis.First() + place];
    double points = 0.0;
    axis.Calibrator().MassWidthToIndex(mass, WidthAt(mass, isWideInstrument, relativeWidth),
                                       points);
    // Rounds to an odd number of points, so that the window has a middle: 10 points give a half
    // width of 6 and a width of 11.
    const int halfWidth = SaturatingCast<int>(0.5 * (std::min(points, size - 1.0) + 1.0) + 0.5);
    const int width = std::clamp(2 * halfWidth - 1, 1, largest);
    widths.push_back(widths.empty() ? width : WidthBeside(widths.back(), width));
  }

  SmoothByQuartile(intensities);
  double* const range = intensities.data() + axis.First();
  const CMorphologyCoreAlgorithms<double> morphology;
  const auto blocks = static_cast<unsigned>(widths.size());
  // Both steps work in place on the range; dilation makes sense only on the result of a successful
  // erosion.
  if (morphology.Erosion1DVariableWidthFlatSE(range, widths.data(), work, count, blocks) ==
      CMorphology<double>::MORPHOLOGY_OK) {
    morphology.Dilation1DVariableWidthFlatSE(range, widths.data(), work, count, blocks);
  }
}

void CTopHat2BaseLineImp::Open(SpectrumAxis& axis, std::vector<double>& intensities,
                               double* work) const {
  double relativeWidth = 0.0;
  bool smooths = true;
  m_parameter.Get_MinimalRelativeWidthStructuringElement(relativeWidth);
  m_parameter.Get_Prefiltering(smooths);
  const CCalibrator& calibrator = axis.Calibrator();
  std::int64_t width = CountPointsAroundMiddle(calibrator, intensities.size()) / 5;
  if (relativeWidth != 0.0) {
    const double mass = MassInTheMiddle(calibrator, intensities.size());
    // Example: a relative width of 0.02 around mass 5000 counts the points from 4950 to 5050. The
    // larger of the two widths is used.
    const std::int64_t last = calibrator.MassToIndex(mass + 0.5 * relativeWidth * mass);
    width = std::max(width, last - calibrator.MassToIndex(mass - 0.5 * relativeWidth * mass));
  }
  // Odd and smaller than the spectrum: for 10 points at most 8 | 1 = 9, for 9 points at most 7.
  width = std::min(width, std::ssize(intensities) - 2) | 1;

  if (smooths) SmoothByQuartile(intensities);
  double* const range = intensities.data() + axis.First();
  const auto count = static_cast<unsigned>(axis.Last() - axis.First());
  const CMorphologyCoreAlgorithms<double> morphology;
  const auto points = static_cast<unsigned>(width);
  if (morphology.Erosion1DFixedFlatSE(range, work, count, points) ==
      CMorphology<double>::MORPHOLOGY_OK) {
    morphology.Dilation1DFixedFlatSE(range, work, count, points);
  }
}

}  // namespace ZELM::QTX
