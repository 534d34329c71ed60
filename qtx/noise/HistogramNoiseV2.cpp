#include "qtx/noise/HistogramNoiseV2.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/MassConstants.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/noise/internal/NoiseBand.h"
#include "qtx/noise/internal/NoiseSegments.h"
#include "qtx/noise/internal/Summits.h"
#include "qtx/numerics/filters1d/Morphology.h"
#include "qtx/numerics/filters1d/internal/ParabolaFilter.h"
#include "qtx/numerics/internal/Averages.h"

// The noise of a spectrum with peaks, from its local maxima:
//
//   1. The morphological opening is taken off, so that all maxima stand on zero. Or they count by
//      their height above the minima beside them.
//   2. Maxima with a partner at the distance of isotopes are likely peaks, and may be left out.
//   3. Sorted by value, those of a segment begin with the band of the noise, where they rise slowly
//      (NoiseBand.h). The value at its end is the level. The quantile mode takes the band for
//      equally wide in all segments, and carries its slope on to the last rank, as if there were
//      no peaks.
//   4. Segments without a band take their level from their neighbours. The corrections that the
//      options ask for come last.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Options = CHistogramNoiseV2::Options;

std::size_t SegmentsFor(std::size_t points, const Options& options) {
  const bool quantileMode = options.mode == CHistogramNoiseParameter::QUANTILE_MODE;
  const std::size_t pointsPerSegment = quantileMode ? 350 : 150;
  const std::size_t fewestPoints = quantileMode ? 250 : 50;
  return CountSegments(points, pointsPerSegment, std::max<std::size_t>(points / fewestPoints, 1),
                       options.maxSegments);
}

// The spectrum without its morphological opening: peaks and noise on a baseline of zero.
std::vector<double> SubtractOpening(const std::vector<double>& y) {
  constexpr unsigned int kWidth = 251;
  std::vector<double> opening = y;
  if (y.size() <= kWidth) return opening;
  const CMorphologyCoreAlgorithms<double> morphology;
  morphology.Erosion1DFixedFlatSE(opening, kWidth);
  morphology.Dilation1DFixedFlatSE(opening, kWidth);
  for (std::size_t i = 0; i < y.size(); ++i) opening[i] = y[i] - opening[i];
  return opening;
}

// Removes the maxima that have another one at the distance of two isotopes.
void RemoveIsotopes(std::span<const double> x, std::vector<Summit>& maxima) {
  constexpr double kLargestTolerance = 0.1;
  const double spacing = (x.back() - x.front()) / static_cast<double>(x.size() - 1);
  const double tolerance = std::min(spacing, kLargestTolerance);
  const std::size_t count = maxima.size();
  const auto excess = [&](std::size_t left, std::size_t right) {
    return x[maxima[right].Middle()] - x[maxima[left].Middle()] - kPeptideIsotopeDistance;
  };
  // The partners of a maximum are consecutive, and move on with it.
  std::vector<bool> isIsotope(count);
  std::size_t first = 0;
  std::size_t end = 0;
  std::size_t marked = 0;
  for (std::size_t i = 0; i < count; ++i) {
    while (first < count && excess(i, first) <= -tolerance) ++first;
    end = std::max(end, first);
    while (end < count && excess(i, end) < tolerance) ++end;
    if (first == end) continue;
    isIsotope[i] = true;
    for (marked = std::max(marked, first); marked < end; ++marked) isIsotope[marked] = true;
  }
  std::size_t i = 0;
  std::erase_if(maxima, [&](const Summit&) { return isIsotope[i++]; });
}

NoiseSample SampleMaxima(const NoiseRegion& region, double intensityStep, const Options& options,
                         bool withIsotopes) {
  const auto [first, end] = region.InsideOrAtEnds();
  std::vector<Summit> maxima = FindSummits(region.y, first, end, intensityStep);
  if (!withIsotopes && !maxima.empty()) RemoveIsotopes(region.x, maxima);
  NoiseSample sample;
  sample.Reserve(maxima.size());
  for (const Summit& maximum : maxima) {
    const double value =
        options.useDiff ? HeightAboveMinima(region.y, maximum) : region.y[maximum.first];
    sample.Add(region.x[maximum.Middle()], value);
  }
  return sample;
}

// A segment of the spectrum while its noise level is found.
struct Segment {
  SortedValues sorted;
  double bandStart, bandEnd;  // the quantiles over which the band of noise extends
  double level;
  bool isFailed;
};

double ToLevel(double value, const Options& options) {
  return options.logScaling ? std::exp(value) : value;
}

Segment Analyse(SortedValues sorted, const Options& options) {
  const double minimum = options.minimalNoise;
  const std::optional<NoiseBand> band = FindNoiseBand(sorted);
  if (!band) return {std::move(sorted), 0.0, 1.0, minimum, true};

  const double size = static_cast<double>(sorted.size());
  const double level = ToLevel(band->top, options);
  const bool isFailed = band->centre + 1 == sorted.size() || minimum > level;
  const bool isNumber = std::isfinite(level);
  return {std::move(sorted), static_cast<double>(band->first + 1) / size,
          static_cast<double>(band->last + 1) / size, isNumber ? std::max(level, minimum) : minimum,
          isFailed || !isNumber};
}

double Median(std::vector<double> values) {
  std::ranges::sort(values, AscendingNaNLast());
  return (values[(values.size() - 1) / 2] + values[values.size() / 2]) / 2.0;
}

// The tangent of sorted values in the upper part of the band, carried on to the end of the values.
double TangentAtEnd(const SortedValues& sorted, double bandStart, double bandEnd) {
  const std::size_t size = sorted.size();
  const auto rank = [&](double quantile) {
    const double place = static_cast<double>(size) * quantile - 0.5;
    return std::min(SaturatingCast<std::size_t>(place), size - 1);
  };
  const std::size_t first = rank(bandStart);
  const double width = static_cast<double>(rank(bandEnd)) - static_cast<double>(first);
  const auto centre = SaturatingCast<std::size_t>(static_cast<double>(first) + 0.8 * width);
  const std::size_t halfWidth = centre >= 10 && centre + 10 < size ? 5 : 0;
  const auto meanAround = [&](std::span<const double> values) {
    return Mean(values.subspan(centre - halfWidth, 2 * halfWidth + 1));
  };
  return meanAround(sorted.values) + meanAround(sorted.slope) * static_cast<double>(size - centre);
}

// Evaluates all segments at the median of the bands that were found.
void UseCommonBand(std::vector<Segment>& segments, const Options& options) {
  std::vector<double> starts, ends;
  for (const Segment& segment : segments) {
    if (segment.isFailed) continue;
    starts.push_back(segment.bandStart);
    ends.push_back(segment.bandEnd);
  }
  if (starts.empty()) return;
  double start = Median(starts);
  double end = Median(ends);
  if (end <= start) {
    start = std::max((start + end) / 2.0 - 0.01, 0.0);
    end = std::min(start + 0.02, 1.0);
  }
  for (Segment& segment : segments) {
    const double value = TangentAtEnd(segment.sorted, start, end);
    const double level = ToLevel(value, options);
    segment.isFailed = options.minimalNoise > level || !std::isfinite(level);
    if (!segment.isFailed) segment.level = level;
  }
}

NoiseCurve SegmentNoises(const NoiseSample& sample, std::size_t count, const NoiseRegion& region,
                         double intensityStep, const Options& options) {
  constexpr std::size_t kPartForSlope = 20;
  const std::span<const double> values(sample.values);
  NoiseCurve noise;
  std::vector<Segment> segments;
  for (const NoiseSegment& cut :
       CutIntoSegments(sample.positions, count, region.start, region.end)) {
    const std::size_t size = cut.end - cut.first;
    segments.push_back(Analyse(SortedValues(values.subspan(cut.first, size), intensityStep,
                                            options.logScaling, size / kPartForSlope),
                               options));
    noise.positions.push_back(cut.position);
  }
  if (options.mode == CHistogramNoiseParameter::QUANTILE_MODE) UseCommonBand(segments, options);

  std::vector<bool> failed;
  for (const Segment& segment : segments) {
    noise.levels.push_back(segment.level);
    failed.push_back(segment.isFailed);
  }
  noise.BridgeFailures(failed);
  return noise;
}

// The levels before any correction. Without enough points for a segment there is a single one.
NoiseCurve FindLevels(const NoiseRegion& region, const Options& options, bool& hasSegments) {
  const double intensityStep = region.IntensityStep(NoiseRegion::EqualNeighbours::kIgnore);
  NoiseSample sample =
      SampleMaxima(region, intensityStep, options, !options.useDistanceBasedCleanup);
  if (sample.IsTooSmall()) {
    // A short spectrum needs all of its maxima: in a few mass units nearly every one has a partner.
    // But noise has one every few points, and where there are fewer they are peaks.
    constexpr std::size_t kMostPointsPerMaximum = 20;
    NoiseSample all = SampleMaxima(region, intensityStep, options, true);
    const auto [first, end] = region.InsideOrAtEnds();
    if (all.values.size() * kMostPointsPerMaximum > end - first) sample = std::move(all);
  }
  std::size_t count = SegmentsFor(sample.values.size(), options);
  if (sample.IsTooSmall()) {
    sample = region.AllPoints();
    count = 1;
  }
  hasSegments = !sample.IsTooSmall();
  return hasSegments ? SegmentNoises(sample, count, region, intensityStep, options)
                     : region.SingleLevel(intensityStep, options.minimalNoise);
}

// The root mean square, in each segment, of what a light smoothing takes away from the spectrum.
int ResidualNoises(const NoiseRegion& region, const Options& options, NoiseCurve& noise,
                   CFunction& noiseFunction) {
  constexpr int kHalfWidth = 2;
  if (std::ssize(region.y) < kHalfWidth) return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  std::vector<double> smoothed(region.y.begin(), region.y.end());
  ParabolaFilter(ParabolaFilter::Output::kValue, kHalfWidth).Apply(smoothed);

  const auto [first, end] = region.InsideOrAtEnds();
  if (first == end) return CQTXError::QTX_OK;
  const std::size_t count = SegmentsFor(end - first, options);
  for (const NoiseSegment& segment :
       CutIntoSegments(region.x.subspan(first, end - first), count, region.start, region.end)) {
    double squares = 0.0;
    for (std::size_t i = first + segment.first; i < first + segment.end; ++i) {
      squares += (region.y[i] - smoothed[i]) * (region.y[i] - smoothed[i]);
    }
    noise.positions.push_back(segment.position);
    noise.levels.push_back(std::sqrt(squares / static_cast<double>(segment.end - segment.first)));
  }
  return noise.MakeFunction(CFunction::FM_AKIMA_POSCONSTRAINED, options.minimalNoise,
                            noiseFunction);
}

}  // namespace

Options Options::From(const CHistogramNoiseParameter& settings, double oneCount) {
  Options options;
  options.useDiff = settings.Get_UseDiff();
  options.subtractMorphologicalBaseline = !options.useDiff;
  settings.Get_LogScalingForNoise(options.logScaling);
  options.useDistanceBasedCleanup = settings.Get_UseDistanceBasedCleanup();
  settings.Get_MaxSegmentsForNoise(options.maxSegments);
  settings.Get_MinimalNoise(options.minimalNoise);
  if (settings.IsMinimalNoiseOneCount()) options.minimalNoise = oneCount;
  settings.Get_HistogramNoiseMode(options.mode);
  options.limitDynamic = settings.Get_LimitDynamic();
  options.monotoneNoiseFct = settings.Get_MonotoneNoiseFct();
  options.noiseFromSmallestSegment = settings.Get_NoiseFromSmallestSegment();
  settings.Get_ChemicalNoise(options.chemicalNoise);
  options.instrumentMode = settings.Get_InstrumentMode();
  return options;
}

int CHistogramNoiseV2::CalculateNoise(const std::vector<double>& x, const std::vector<double>& y,
                                      double startMass, double endMass, const Options& options,
                                      double& averageNoise, CFunction& noiseFunction) const {
  if (x.size() != y.size()) return CQTXError::CHISTOGRAMNOISE_ARRAYSIZE;
  const bool quantileMode = options.mode == CHistogramNoiseParameter::QUANTILE_MODE;
  const bool hasNoisyLowMasses = options.instrumentMode == INSTRUMENT_FRAGMENT_TOF;
  NoiseRegion region(x, y, startMass, endMass);
  if (hasNoisyLowMasses) region.start = std::max(region.start, 20.0);

  NoiseCurve residual;
  CFunction residualNoise;
  if (options.limitDynamic && !quantileMode) {
    const int status = ResidualNoises(region, options, residual, residualNoise);
    if (status != CQTXError::QTX_OK) return status;
  }

  std::vector<double> corrected;
  if (options.subtractMorphologicalBaseline) {
    corrected = SubtractOpening(y);
    region.y = corrected;
  }
  bool hasSegments;
  NoiseCurve noise = FindLevels(region, options, hasSegments);

  if (!quantileMode) {
    noise.SmoothOutliers();
    if (hasNoisyLowMasses) noise.RaiseLowMasses();
  }
  if (const double average = residual.Average(); average != 0.0) {
    noise.LimitRatio(residualNoise, noise.Average() / average);
  }
  if (options.monotoneNoiseFct && !quantileMode) noise.RiseToMaximum();
  if (options.noiseFromSmallestSegment) noise.FlattenToSmallest();
  noise.RaiseToChemicalNoise(options.chemicalNoise);

  averageNoise = noise.Average();
  if (!hasSegments) return CQTXError::QTX_OK;
  return noise.MakeFunction(CFunction::FM_AKIMA_POSCONSTRAINED, options.minimalNoise,
                            noiseFunction);
}

int CHistogramNoiseV2::CalculateNoise(
    const std::vector<double>& x, const std::vector<double>& y, double startMass, double endMass,
    bool logScaling, bool useDiff, unsigned int maxSegments, double minimalNoise,
    const std::vector<double>& chemicalNoise, double& averageNoise, CFunction& noiseFunction,
    CHistogramNoiseParameter::ENUM_HISTOGRAM_NOISE_MODE histogramNoiseMode,
    bool subtractMorphologicalBaseline, bool limitDynamic, bool monotoneNoiseFct,
    bool useDistanceBasedCleanup, bool noiseFromSmallestSegment,
    E_INSTRUMENTMODE instrumentMode) const {
  const Options options = {.useDiff = useDiff,
                           .subtractMorphologicalBaseline = subtractMorphologicalBaseline,
                           .logScaling = logScaling,
                           .useDistanceBasedCleanup = useDistanceBasedCleanup,
                           .maxSegments = maxSegments,
                           .minimalNoise = minimalNoise,
                           .mode = histogramNoiseMode,
                           .limitDynamic = limitDynamic,
                           .monotoneNoiseFct = monotoneNoiseFct,
                           .noiseFromSmallestSegment = noiseFromSmallestSegment,
                           .chemicalNoise = chemicalNoise,
                           .instrumentMode = instrumentMode};
  return CalculateNoise(x, y, startMass, endMass, options, averageNoise, noiseFunction);
}

}  // namespace ZELM::QTX
