/*
 * Finds peaks by scanning window sums of the intensities and turns those that meet the limits into
 * records. FindPeaks first settles baseline and noise, because Detection derives its thresholds
 * from the noise and scans the corrected intensities. Detection runs the core over the whole
 * range, or over overlapping segments when the peak width varies, and filters what comes back.
 * Areas and widths follow for the peaks that pass the relative threshold, and the goodness is
 * computed from them last.
 */
#include "qtx/peakfinding/internal/enhanced/EnhSumPeakFinderImp.h"

#include <cmath>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/peakfinding/internal/SearchLimits.h"
#include "qtx/peakfinding/internal/StandsOut.h"
#include "qtx/peakfinding/internal/enhanced/EnhSumPeakFinderCore.h"
#include "qtx/peakfinding/internal/sum/SumPeakScan.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Parameter = CEnhSumPeakFinderParameter;

// The peaks of one spectrum that meet the limits of the settings.
class Detection {
 public:
  // Keeps references to the intensities, settings and background, so all of them have to outlive
  // the object.
  Detection(const std::vector<double>& y, const Parameter& settings, const CCalibrator* calibrator,
            const SpectrumBackground& background)
      : m_y(y),
        m_settings(settings),
        m_calibrator(calibrator),
        m_background(background),
        m_range(settings, calibrator, y.size()) {
    settings.Get_MinimumIntensity(m_limits.minimumIntensity);
    settings.Get_MaximumIntensity(m_limits.maximumIntensity);
    settings.Get_StartMass(m_limits.startMass);
    settings.Get_EndMass(m_limits.endMass);
    m_limits.thresholdSN = PositiveThreshSN(settings);

    const int last = static_cast<int>(y.size()) - 1;
    // The scan uses the least noise so that it misses nothing where the noise is low, and EmitPeak
    // tests again with the noise on the spot. With noise from 2 to 8 and a threshold of 3, the
    // scan works with 6, but a peak where the noise is 8 has to exceed 24.
    m_leastNoise =
        HasNoiseOfMass() ? SampledNoise(*background.noiseFunction, *calibrator, last).least : 0.0;
    // Without a usable function, half the single level serves: 10 gives 5. If that is missing too,
    // the value is 0 and Run refuses to scan.
    if (!(m_leastNoise > 0.0)) m_leastNoise = 0.5 * background.noise.value_or(0.0);
  }

  int Run(CPeakFinderResult& peaks) {
    if (!(m_leastNoise > 0.0)) return CQTXError::ENHSUMPEAKFINDER_NOISE;
    // An empty range is no error, it just has no peaks. The code below relies on at least one
    // point.
    if (m_range.first > m_range.last) return CQTXError::QTX_OK;
    double startWidth, endWidth, width;
    int steps;
    if (!m_settings.Get_VaryingPeakWidth(startWidth, endWidth, steps)) {
      // Equally many data points everywhere, those that it takes at their mean density.
      const auto known = m_settings.Get_PeakWidth(width) ? std::optional(width) : std::nullopt;
      return ScanSegment(m_range, known, Density(0, static_cast<int>(m_y.size()) - 1), peaks);
    }
    const std::int64_t points = m_range.last - m_range.first + 1;
    // No more segments than points, so that none is empty. 1000 points in 3 steps give segments of
    // 333, 333 and 334, as the last one keeps the end of the range and takes the remainder. Widths
    // from 0.2 to 0.6 become 0.2, 0.4 and 0.6. If only one segment is left, it gets the start
    // width.
    steps = static_cast<int>(std::min<std::int64_t>(steps, points));
    for (int k = 0; k < steps; ++k) {
      SearchRange segment = m_range;
      segment.first += k * (points / steps);
      if (k + 1 < steps) segment.last = segment.first + points / steps - 1;
      // Models that are too narrow split peaks, and those that are somewhat too wide do no harm, so
      // the density at the low end counts, where it is highest.
      const int error =
          ScanSegment(segment, std::lerp(startWidth, endWidth, k / std::max(steps - 1.0, 1.0)),
                      Density(segment.first, segment.first + 1), peaks);
      // Peaks of earlier segments are still in the list at this point. FindPeaks clears it.
      if (error != CQTXError::QTX_OK) return error;
    }
    return CQTXError::QTX_OK;
  }

  // Also of the peaks that the limits have refused.
  double BasePeak() const { return m_basePeak; }

 private:
  // Half a point before the first data point: a fitted place of -0.3 is still listed, one of -0.7
  // is not.
  static constexpr double kAnywhere = -0.5;

  bool HasNoiseOfMass() const { return m_background.noiseFunction && m_calibrator != nullptr; }

  // The data points for each unit of mass.
  double Density(int first, int last) const {
    // 1000 steps over 100 mass units make 10. Without a calibrator or a span the answer is 1, so
    // that a unit of width then counts as one data point.
    const double span =
        m_calibrator ? m_calibrator->IndexToMass(last) - m_calibrator->IndexToMass(first) : 0.0;
    return span != 0.0 ? (last - first) / span : 1.0;
  }

  // The scans overlap, and each lists only what lies well behind its own beginning, which may have
  // cut a peak, and behind the peaks of the one before.
  int ScanSegment(const SearchRange& segment, std::optional<double> width, double density,
                  CPeakFinderResult& peaks) {
    constexpr double kWidthsOfOverlap = 10.0;
    const tagEnhSumPeakFinderCoreParameter core(m_settings, width, density,
                                                m_limits.thresholdSN * m_leastNoise);
    // A half width of 3 points gives an overlap of 60. It is at least two margins, because the
    // core leaves out a margin at the end of its range.
    const int overlap = std::max(RoundedIndex(kWidthsOfOverlap * 2.0 * core.m_dPeakHWdth),
                                 2 * CEnhSumPeakFinderCore::Margin(core));
    // For a segment that begins at 1000 with an overlap of 60, the scan starts at 940 and lists
    // from 970 on, unless the range begins later.
    double earliest = segment.first > m_range.first ? segment.first - 0.5 * overlap : kAnywhere;
    if (peaks.Size() > 0) {
      // A scan also lists what it finds in the overlap behind its segment. The next one therefore
      // starts at least a half width, and no less than one point, behind the last listed peak, or
      // the same peak would appear twice.
      const double lastListed = peaks.GetResultRef().back().m_dDoubleIndex;
      earliest = std::max(earliest, lastListed + std::max(core.m_dPeakHWdth, 1.0));
    }
    return CoreDetect(core, std::max(segment.first - overlap, m_range.first),
                      segment.last + std::min(overlap, m_range.last - segment.last), earliest,
                      peaks);
  }

  int CoreDetect(const tagEnhSumPeakFinderCoreParameter& core, int first, int last, double earliest,
                 CPeakFinderResult& peaks) {
    const CEnhSumPeakModelConstants model(core);
    if (!model.IsUsable()) return CQTXError::ENHSUMPEAKFINDERCORE_CONSTANTS_ERROR;
    const double least = m_leastNoise * m_limits.thresholdSN;
    const auto range = std::span(m_y).subspan(first, last - first + 1);
    // The core compares sums over m_nSWidth points, so the threshold for a single height is scaled
    // up with the window. A window of 3 points and a least height of 6 give 0.25 * 4 * 6 = 6.
    CEnhSumPeakFinderCore scan(range, model, 0.25 * (core.m_nSWidth + 1) * least);
    for (const auto& [position, height] : scan.Scan()) {
      // The core counts from the beginning of its range, while all that follows needs the index in
      // the whole spectrum.
      const double place = first + position;
      if (place < earliest) continue;
      // On a level, the subtraction of one peak makes the next, which lasts until the level ends.
      if (!StandsOut(m_y, RoundedIndex(place), 2.0 * core.m_dPeakHWdth, least)) continue;
      EmitPeak(place, height, peaks);
    }
    return CQTXError::QTX_OK;
  }

  void EmitPeak(double position, double height, CPeakFinderResult& peaks) {
    // This has to come before the limits, as ApplyRelativeThreshold gets the highest peak found.
    // Places that CoreDetect has skipped do not count.
    m_basePeak = std::max(m_basePeak, height);
    // Without a calibrator, the mass limits below are compared with -1, and the record gets no
    // mass.
    const double mass = m_calibrator != nullptr ? m_calibrator->DIndexToMass(position) : -1.0;
    const double noise =
        HasNoiseOfMass() ? (*m_background.noiseFunction)(mass) : m_background.noise.value_or(0.0);
    // The ratio has to exceed the threshold: height 30 over noise 10 fails at a threshold of 3.
    // The intensity limits themselves are allowed. A noise of 0 means unknown and skips the test
    // as well as the ratio in the record. The negated comparisons also refuse a height that is not
    // a number.
    if ((noise != 0.0 && !(height / noise > m_limits.thresholdSN)) || mass < m_limits.startMass ||
        mass > m_limits.endMass || !(height >= m_limits.minimumIntensity) ||
        height > m_limits.maximumIntensity) {
      return;
    }
    tagPeakFinderResult peak;
    peak.Set_PeakIndex(RoundedIndex(position));
    peak.Set_DoubleIndex(position);
    peak.Set_Intensity(height);
    if (m_calibrator != nullptr) peak.Set_Mass(mass);
    if (noise != 0.0) peak.Set_SNRatio(height / noise);
    peaks.push_back_PeakItem(peak);
  }

  const std::vector<double>& m_y;
  const Parameter& m_settings;
  const CCalibrator* m_calibrator;
  const SpectrumBackground& m_background;
  // Both ends belong to the range.
  SearchRange m_range;
  PeakLimits m_limits;
  double m_leastNoise;
  // Starts at the lowest double so that the first peak replaces it, whatever its height.
  double m_basePeak = std::numeric_limits<double>::lowest();
};

void AddGoodnessAndBaseline(const SpectrumBackground& background, CPeakFinderResult& peaks) {
  for (tagPeakFinderResult& peak : peaks.GetResultRef()) {
    // All inputs have to be there, and the width must not be zero. An area of 50 from index 10 to
    // 14 with a width of 0.5 gives 50 * 5 / 0.5 = 500.
    if (peak.m_bArea && peak.m_bStartIdx && peak.m_bEndIdx && peak.m_dWidth != 0.0) {
      peak.Set_Goodness(peak.m_dArea * (peak.m_dEndIdx - peak.m_dStartIdx + 1.0) / peak.m_dWidth);
    }
    if (background.baseLine) peak.Set_Baseline((*background.baseLine)(peak.m_dMass));
  }
}

}  // namespace

CEnhSumPeakFinderImp::CEnhSumPeakFinderImp()
    : RecordListFinder({CQTXError::ENHSUMPEAKFINDER_WRONG_PARAMETERCLASS,
                        CQTXError::ENHSUMPEAKFINDER_WRONG_RESULTCLASS,
                        CQTXError::ENHSUMPEAKFINDER_ARRAY, CQTXError::ENHSUMPEAKFINDER_NOCALIB}) {}

int CEnhSumPeakFinderImp::FindPeaks(const std::vector<double>* /*x*/, std::vector<double>& y,
                                    Purpose purpose, CPeakFinderResult& peaks) {
  if (y.empty()) return CQTXError::ENHSUMPEAKFINDER_ARRAY;
  // A missing calibrator is accepted here and the scan can do without one, but as soon as peaks
  // are left to measure, CalcAreaAndWidth reports an error.
  if (Calibrator() != nullptr && Calibrator()->GetCalibrationError() != CQTXError::QTX_OK) {
    return CQTXError::ENHSUMPEAKFINDER_NOCALIB;
  }
  SpectrumBackground background;
  int error = CalcNoiseAndBaseline(y, background);
  if (error != CQTXError::QTX_OK) return error;
  Detection detection(y, Settings(), Calibrator(), background);
  error = detection.Run(peaks);
  // A failed scan leaves no partial list. An error in the areas further down is different: the
  // peaks stay, without goodness and baseline, and the error is returned with them.
  if (error != CQTXError::QTX_OK) peaks.Clear();
  if (peaks.Size() == 0) return error;

  // Runs before the areas so that refused peaks are not measured. It may empty the list, which
  // CalcAreaAndWidth allows for.
  ApplyRelativeThreshold(Settings(), detection.BasePeak(), peaks);
  error = CalcAreaAndWidth(y, peaks);
  if (error == CQTXError::QTX_OK) AddGoodnessAndBaseline(background, peaks);
  // Comes after the measurement, so areas are also computed for peaks that are dropped here.
  if (purpose == Purpose::kList) LimitNumberOfPeaks(Settings(), peaks);
  peaks.SetEndPointIntensity(&y);
  return error;
}

int CEnhSumPeakFinderImp::CalcNoiseAndBaseline(std::vector<double>& y,
                                               SpectrumBackground& background) {
  // Has to be set before the subtraction, which keeps a noise function that it finds.
  if (CFunction given; Settings().Get_Noise(given)) background.noiseFunction = std::move(given);
  CBaseLineParameter* baseLine;
  // FilterOf knows these two classes, but this finder does not run them. The intensities then stay
  // as they are and no noise is estimated, so Run fails unless the settings bring a noise function
  // and there is a calibrator.
  if (!Settings().Get_BaseLineParameter(baseLine) ||
      baseLine->GetClassID() == CParameter::CONVEX_HULL_V3_BASELINE_PARAMETER ||
      baseLine->GetClassID() == CParameter::TOP_HAT_BASELINE_PARAMETER) {
    return CQTXError::QTX_OK;
  }
  // The calibrator may have been set after the baseline.
  if (CCalibrator * own; Calibrator() != nullptr && !baseLine->Get_Calibrator(own)) {
    baseLine->Set_Calibrator(*Calibrator());
  }
  return background.SubtractBaseLine(baseLine, y, m_filter);
}

// With varying widths, the sums are those of the last segment everywhere.
int CEnhSumPeakFinderImp::CalcAreaAndWidth(const std::vector<double>& y, CPeakFinderResult& peaks) {
  double startWidth, width;
  int steps;
  // The end width of varying widths is read into the same variable as the single width, which is
  // asked for only when there are none.
  if (!Settings().Get_VaryingPeakWidth(startWidth, width, steps) &&
      !Settings().Get_PeakWidth(width)) {
    return CQTXError::ENHSUMPEAKFINDER_NOTINIT;
  }
  if (Calibrator() == nullptr) return CQTXError::ENHSUMPEAKFINDER_NOCALIB;
  // Tested after the settings, so that a missing width or calibrator is reported even for an empty
  // list.
  if (peaks.Size() == 0) return CQTXError::QTX_OK;

  peaks.Sort(CPeakOrder::SORT_MASS_ASC);
  // Half the width goes to either side: 0.4 means 0.2 mass units each way, about 2 points at 10
  // points per unit. The intensities must not be empty, as the last index is computed unsigned.
  // FindPeaks has ruled that out.
  const auto summation = SummationWidths::Of(width / 2.0, *Calibrator(), y.size());
  int error = CQTXError::QTX_OK;
  m_areaWidth.FindAreaAndWidth(*Calibrator(), &y, &peaks, error, summation.bounds, summation.widths,
                               true, true, CArea::NO_LEVELS, CArea::CUBICS);
  return error;
}

// Lists of columns get no whole indices from this finder.
int CEnhSumPeakFinderImp::Deliver(const CPeakFinderResult& peaks, CResult& result) const {
  if (auto* columns = AsExactly<CSumPeakFinderResult>(result)) {
    *columns = peaks;
    // The assignment has just filled the columns, so the indices can only be removed afterwards,
    // the flag together with the values.
    columns->m_bPeakIndex = false;
    columns->m_nPeakIndex.clear();
    return CQTXError::QTX_OK;
  }
  return RecordListFinder::Deliver(peaks, result);
}

}  // namespace ZELM::QTX
