/*
 * Finds the peaks of one spectrum and fits them to the mass windows of a model. Settings from a
 * parameter or a stored model become a finder parameter, with which ApplySumPeakFinder() detects,
 * sorts by mass and divides by the total ion current. Its list then serves
 * SumPeakAreasInWindows(), which adds areas, and FindAndMatchPeaks(), which picks one peak per
 * window or measures a substitute on the raw intensities. Both look up windows by binary search,
 * so the order of masses has to hold before they run.
 */
#include "qtx/classification/preparation/internal/SpectrumPeaks.h"

#include <algorithm>
#include <utility>

#include "qtx/classification/preparation/internal/TotalIonCurrent.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/peakfinding/SumPeakFinderImp.h"

// The peaks of new spectra have to be found and measured as those of the training were, however
// long ago that was. So there is one recipe for all, and its numbers are part of every stored
// model.

namespace ZELM::QTX::internal {
namespace {

using Parameter = CClassificationPrepParameterArea;

// Marks a peak without an area. It must be neither scaled nor summed: divided by 2 it would be
// -0.5, no longer be recognised, and lower the sum of its window.
constexpr double kUnknownArea = -1.0;  // in the column of areas

// Every type other than TOP_HAT_BASELINE gets the hierarchical base line, the only one to use the
// segment width.
void SetBaseLine(const AreaFinderSettings& settings, const CCalibrator& calibrator,
                 CSumPeakFinderParameter& finder) {
  if (settings.baselineType == Parameter::TOP_HAT_BASELINE) {
    constexpr double kLeastRelativeWidth = 0.1;
    CTopHatBaseLineParameter topHat;
    topHat.Set_Calibrator(calibrator);
    topHat.Set_InstrumentMode(INSTRUMENT_LINEAR_TOF);
    topHat.Set_MinimalRelativeWidthStructuringElement(kLeastRelativeWidth);
    topHat.Set_LimitDynamic(true);
    finder.Set_BaseLineParameter(&topHat);
  } else {
    CHierarchBaseLineParameter hierarchical;
    hierarchical.Set_Calibrator(calibrator);
    hierarchical.Set_SegmentWidth(settings.segmentWidth);
    hierarchical.Set_CalcMode(CHierarchBaseLineParameter::INTENSITIES);
    finder.Set_BaseLineParameter(&hierarchical);
  }
}

// One search does for ITERATIVE_PEAK_WIDTHS: the sums of further ones would be so short that the
// noise of a steep matrix gives peaks.
void SetWidth(const AreaFinderSettings& settings, CSumPeakFinderParameter& finder) {
  constexpr int kFewestPoints = 3;
  constexpr double kNegligibleWidth = 1e-8;
  // A resolution takes precedence: with such an approach the summation width is ignored, even when
  // it is set.
  if (Parameter::IsResolution(settings.approach)) {
    finder.Set_Resolution(settings.widthValue, kFewestPoints);
    if (settings.approach == Parameter::ITERATIVE_RESOLUTIONS) {
      finder.Set_IterateDetectMode(CSumPeakFinderParameter::ITERATE_ON);
    }
  } else if (settings.summationWidth >= 1) {
    // The sum is given in data points here, so widthValue is not used and the finder gets a token
    // width in its place.
    finder.Set_SummationWidth(settings.summationWidth);
    finder.Set_PeakWidth(kNegligibleWidth);
  } else {
    finder.Set_PeakWidth(settings.widthValue);
  }
}

CSumPeakFinderParameter FinderParameter(const AreaFinderSettings& settings,
                                        const CCalibrator& calibrator) {
  constexpr double kCentroidPercent = 30.0;
  CSumPeakFinderParameter finder;
  SetBaseLine(settings, calibrator, finder);
  finder.Set_AreaWidthStrategy(CAreaWidth::LEVEL5_LIMITS);
  finder.Set_Calibrator(calibrator);
  finder.Set_ThreshSN(settings.threshSN);
  // A threshold of 0 leaves the finder's own setting alone; FindAndMatchPeaks() relies on this to
  // admit small peaks.
  if (settings.relativeThreshold > 0.0) {
    finder.Set_RelativeThresholdBasePeak(settings.relativeThreshold);
  }
  SetWidth(settings, finder);
  if (settings.centroidMultiplePeaks) {
    finder.Set_CentroidMultiplePeaks(true);
    finder.Set_CentroidPercent(kCentroidPercent);
    finder.Set_CentroidMultiplePeaksConsiderValleys(true);
  }
  return finder;
}

// Signal-to-noise ratios stay as they are, since a common divisor cancels out in them.
void ScalePeakResult(double divisor, CSumPeakFinderResult& peaks) {
  for (double& intensity : peaks.m_dIntensity) intensity /= divisor;
  for (double& level : peaks.m_dBaseline) level /= divisor;
  for (double& area : peaks.m_dArea) {
    if (area != kUnknownArea) area /= divisor;
  }
}

// The first peak within the masses, and the first behind them.
std::pair<std::size_t, std::size_t> PeaksInRange(const CSumPeakFinderResult& peaks, double lower,
                                                 double upper) {
  // The result is a half-open range of indices into ascending masses. For masses 10, 20, 30 and
  // the window 20 to 30 it is {1, 3}. The second search starts at the first hit, so a window that
  // ends before it starts comes out empty rather than reversed.
  const std::vector<double>& masses = peaks.m_dMass;
  const auto first = std::ranges::lower_bound(masses, lower);
  return {first - masses.begin(), std::upper_bound(first, masses.end(), upper) - masses.begin()};
}

double SumPeakAreasInRange(double lower, double upper, const CSumPeakFinderResult& peaks) {
  const auto [first, end] = PeaksInRange(peaks, lower, upper);
  double sum = 0.0;
  // The column of areas can be shorter than that of the masses; peaks beyond its end add nothing.
  for (std::size_t i = first; i < std::min(end, peaks.m_dArea.size()); ++i) {
    if (peaks.m_dArea[i] != kUnknownArea) sum += peaks.m_dArea[i];
  }
  return sum;
}

// The point that stands highest over the line between the ends of a window.
tagPeakFinderResult SubstitutePeak(const CCalibrator& calibrator, const std::vector<double>& y,
                                   double startMass, double endMass, double divisor) {
  // A mass outside the spectrum is moved to its nearest end. This needs at least one intensity,
  // which the caller has as soon as a peak was found.
  const auto pointAt = [&](double mass) {
    return std::clamp(RoundedIndex(calibrator.MassToDIndex(mass)), 0,
                      static_cast<int>(y.size()) - 1);
  };
  const int first = pointAt(startMass), last = pointAt(endMass);
  tagPeakFinderResult peak;
  // The answer when no point rises above the line: the middle of the window with no height.
  peak.Set_Mass((startMass + endMass) / 2.0);
  peak.Set_Intensity(0.0);
  peak.Set_Baseline(0.0);
  // A window within a single point has no line, and its width of 0 would be a divisor below.
  if (last <= first) return peak;

  const double firstMass = calibrator.DIndexToMass(first);
  const double width = calibrator.DIndexToMass(last) - firstMass;
  for (int i = first; i <= last; ++i) {
    const double mass = calibrator.DIndexToMass(i);
    // The line is drawn over mass, not over the index, because the points need not be evenly
    // spaced in mass. With 100 and 108 at the ends, a point of 110 halfway in mass stands 6 over
    // the line at 104.
    const double line = (y[last] - y[first]) * (mass - firstMass) / width + y[first];
    const double height = (y[i] - line) / divisor;
    // The ends lie on the line and so do not compete by height; of equal heights the first stays.
    if (height > peak.m_dIntensity) {
      peak.Set_Mass(mass);
      peak.Set_Intensity(height);
      peak.Set_Baseline(line / divisor);
    }
  }
  return peak;
}

}  // namespace

// Neither constructor sets summationWidth. It stays 0, so the width value counts unless a caller
// changes it.
AreaFinderSettings::AreaFinderSettings(const Parameter& parameter)
    : baselineType(parameter.Get_BaselineType()),
      segmentWidth(parameter.Get_SegmentWidth()),
      threshSN(parameter.Get_ThreshSN()),
      relativeThreshold(parameter.Get_RelativeThresholdBasePeak()),
      centroidMultiplePeaks(parameter.Get_CentroidMultiplePeaks()),
      approach(parameter.Get_PeakWidthApproach()),
      widthValue(parameter.Get_PeakWidthValue()) {}

AreaFinderSettings::AreaFinderSettings(const CClassificationModelPrepArea& model)
    : baselineType(model.Get_BaselineType()),
      segmentWidth(model.Get_SegmentWidth()),
      threshSN(model.Get_ThresholdSignal2Noise()),
      relativeThreshold(model.Get_RelativeThresholdBasePeak()),
      centroidMultiplePeaks(model.Get_CentroidMultiplePeaks()),
      approach(model.Get_PeakWidthApproach()),
      widthValue(model.Get_PeakWidth()) {}

CQTXError::ERRORCODES ApplySumPeakFinder(const AreaFinderSettings& settings,
                                         const CCalibrator& calibrator,
                                         std::vector<double> intensities, SpectrumPeaks& peaks) {
  // Nothing of an earlier spectrum may remain, as the early returns below leave the peaks as they
  // are here.
  peaks = {};
  // The intensities are a copy, because the finder gets a pointer to them that allows changes,
  // while FindAndMatchPeaks() still measures substitutes on the original ones.
  peaks.divisor = CalculateTIC(intensities);
  // This has to come before the test for a blank, since NaN would pass that comparison and go on
  // to the finder.
  if (!std::isfinite(peaks.divisor)) return CQTXError::CCLASSIFICATION_ZERO_TIC;
  if (peaks.divisor <= 0.0) return CQTXError::QTX_OK;  // a blank

  int error = CQTXError::QTX_OK;
  CSumPeakFinderImp finder(FinderParameter(settings, calibrator));
  finder.Detect(nullptr, &intensities, error, peaks.noise);  // the calibrator gives the masses
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks.list, error);
  if (error != CQTXError::QTX_OK) return CQTXError::ERRORCODES(error);

  // PeaksInRange() searches by bisection and would miss peaks in an unsorted list. Sorting is
  // skipped when the order is right already.
  if (!std::ranges::is_sorted(peaks.list.m_dMass) && !peaks.list.Sort(CPeakOrder::SORT_MASS_ASC)) {
    return CQTXError::CCLASSIFICATION_INTERNAL;
  }
  ScalePeakResult(peaks.divisor, peaks.list);
  return CQTXError::QTX_OK;
}

std::vector<double> SumPeakAreasInWindows(const CClassificationModelPrepArea& model,
                                          const CSumPeakFinderResult& peaks) {
  const std::vector<double>& starts = model.Get_StartMasses();
  const std::vector<double>& ends = model.Get_EndMasses();
  std::vector<double> sums(std::min(starts.size(), ends.size()));
  for (std::size_t w = 0; w < sums.size(); ++w) {
    // Windows are independent of each other: a peak in two overlapping ones counts in both, and a
    // window without peaks gives 0.
    sums[w] = SumPeakAreasInRange(starts[w], ends[w], peaks);
  }
  return sums;
}

CQTXError::ERRORCODES FindAndMatchPeaks(const CClassificationModelPrepArea& model,
                                        const CCalibrator& calibrator,
                                        const std::vector<double>& intensities,
                                        CPeakFinderResult& matches, CFunction& noise) {
  constexpr double kLeastSNRatio = 3.0;
  matches.ClearResult();
  AreaFinderSettings settings(model);
  // The thresholds of the model are replaced, so that a weak peak is preferred to a substitute.
  // Base line and width stay those of the model.
  settings.threshSN = kLeastSNRatio;
  settings.relativeThreshold = 0.0;
  SpectrumPeaks peaks;
  const CQTXError::ERRORCODES error = ApplySumPeakFinder(settings, calibrator, intensities, peaks);
  // Handed over before the error is looked at; for a blank it is an empty function.
  noise = peaks.noise;
  const CSumPeakFinderResult& list = peaks.list;
  if (error != CQTXError::QTX_OK || list.m_dMass.empty()) return error;

  // The noise under the first peak serves for all substitutes.
  const double noiseLevel =
      list.Get_SNRatio(0) > 0.0 ? list.Get_Intensity(0) / list.Get_SNRatio(0) : 1.0;
  const std::vector<double>& starts = model.Get_StartMasses();
  const std::vector<double>& ends = model.Get_EndMasses();
  for (std::size_t w = 0; w < std::min(starts.size(), ends.size()); ++w) {
    tagPeakFinderResult peak;
    if (const auto [first, end] = PeaksInRange(list, starts[w], ends[w]); first < end) {
      std::size_t highest = first;
      for (std::size_t i = first + 1; i < end; ++i) {
        // Of equally high peaks the one of lower mass stays.
        if (list.Get_Intensity(i) > list.Get_Intensity(highest)) highest = i;
      }
      list.Get_Peak(highest, peak);
    } else {
      peak = SubstitutePeak(calibrator, intensities, starts[w], ends[w], peaks.divisor);
      // Height and noise level are both divided by the total ion current, so their ratio needs no
      // correction. A first peak of height 12 and ratio 4 gives a level of 3, and a substitute of
      // height 6 then has the ratio 2. Without a positive ratio the level is 1.
      peak.Set_SNRatio(peak.m_dIntensity / noiseLevel);
    }
    // Each window adds exactly one peak, so the index of a match is that of its window.
    matches.push_back_PeakItem(peak);
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX::internal
