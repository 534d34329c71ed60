/*
 * Turns the measured intensities into a list of candidate peaks. Build chooses one way of
 * searching by the kind of spectrum, and each way first fills the shared search parameter m_search
 * with baseline, peak width and limits, then calls Search. Search hands that parameter to the
 * finder anew on every call, so settings have to be made before it. What it finds passes an
 * intensity test in the calling method and then Add, which keeps only positions inside the data.
 */
#include "qtx/kirn/internal/detect/Candidates.h"

#include <algorithm>
#include <cmath>

#include "qtx/numerics/fft/FFT.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"

namespace ZELM::QTX::internal {
namespace {

class CandidateBuilder {
 public:
  // The finder's threshold is a fifth of the requested one, but 1.5 at most: a threshSN of 4 gives
  // 0.8, one of 10 gives 1.5 instead of 2. The minimum intensity starts at that of the settings,
  // and only SearchSegment raises it.
  CandidateBuilder(const CKirnInputData& data, const KirnSettings& settings)
      : m_data(data),
        m_calibrator(*data.m_pCalibrator),
        m_settings(settings),
        m_threshSN(std::min(1.5, 0.2 * settings.threshSN)),
        m_found{{}, settings.minimumIntensity} {
    m_search.Set_ThreshSN(m_threshSN);
    m_search.Set_Calibrator(m_calibrator);
  }

  Candidates Build(const CKirnParameter& parameter) {
    CMedianBaseLineParameter median;
    switch (m_settings.kind.candidates) {
      case KirnKind::Candidates::kFragments:
        SearchFragments(parameter);
        break;
      case KirnKind::Candidates::kHighCharges:
        // The setter runs while the arguments are evaluated, so the median parameter has its
        // flatness before UseBaseline reads it. Its return value decides whether that baseline is
        // usable.
        UseBaseline(median, median.Set_Flatness(m_settings.flatness));
        m_search.Set_PeakWidth(0.1);
        SearchForMeasuredHeights(m_data.m_intensitiesData);
        break;
      case KirnKind::Candidates::kIonTrap:
        UseBaseline(median, median.Set_Flatness(0.0));
        m_search.Set_PeakWidth(0.05);
        m_search.Set_SummationWidth(1);
        // The sharpened data only serve to locate the peaks; their heights are read from the
        // measured intensities.
        SearchForMeasuredHeights(Sharpened());
        break;
      case KirnKind::Candidates::kBySegments:
        SearchSegments();
        break;
    }
    // Moves the list out of the member, so a builder is good for one Build. BuildPeakList makes a
    // new one for each call.
    return std::move(m_found);
  }

 private:
  // The median baseline if it is usable, unless the top-hat baseline is asked for. Either keeps to
  // the masses of `range`.
  void UseBaseline(CMedianBaseLineParameter& median, bool isUsable,
                   const CBaseLineParameter* range = nullptr) {
    CTopHatBaseLineParameter topHat;
    topHat.Set_InstrumentMode(m_settings.kind.instrumentMode);
    if (!m_settings.usesTopHatBaseline && !isUsable) return;
    // The cast gives both branches the base type, so that chosen refers to one of the two objects
    // without copying it.
    CBaseLineParameter& chosen =
        m_settings.usesTopHatBaseline ? static_cast<CBaseLineParameter&>(topHat) : median;
    double mass = 0.0;
    if (range != nullptr && range->Get_StartMass(mass)) chosen.Set_StartMass(mass);
    if (range != nullptr && range->Get_EndMass(mass)) chosen.Set_EndMass(mass);
    m_search.Set_BaseLineParameter(&chosen);
  }

  // Each step runs only if the one before succeeded. The list is cleared first, so when setting up
  // or detecting fails the result is empty rather than that of the last search. The returned
  // reference is to m_peaks and holds only until the next call.
  const std::vector<tagPeakFinderResult>& Search(std::vector<double> intensities) {
    int error = CQTXError::QTX_OK;
    m_peaks.Clear();
    m_finder.SetParameter(m_search, error);
    if (error == CQTXError::QTX_OK) m_finder.Detect(nullptr, &intensities, error);
    if (error == CQTXError::QTX_OK) m_finder.GetResult(m_peaks, error);
    // Callers use the peak index to read intensities and noise, so an index outside the searched
    // range must not get through.
    std::erase_if(m_peaks.GetResultRef(), [&](const tagPeakFinderResult& peak) {
      return peak.m_nPeakIndex < 0 || peak.m_nPeakIndex >= std::ssize(intensities);
    });
    return m_peaks.GetResultRef();
  }

  void Add(const tagPeakFinderResult& peak, double index, double intensity) {
    // Written so that a NaN index fails as well. With 1000 points, 999.0 is kept and 999.2 is
    // dropped.
    if (!(0.0 <= index && index <= m_data.n_data_points - 1.0)) return;
    const double mass = m_calibrator.DIndexToMass(index);
    if (!std::isnan(mass))
      m_found.peaks.push_back({index, mass, peak.m_dWidth, intensity, peak.m_dSNRatio});
  }

  void SearchFragments(const CKirnParameter& parameter) {
    CMedianBaseLineParameter median;
    // The parameter's own baseline, if it has one, contributes only its start and end mass.
    UseBaseline(median, median.Set_OldSegmentWidth(40.0),
                SettingOr(parameter, &CKirnParameter::Get_BaseLineParameter, nullptr));
    m_search.Set_StartMass(m_settings.startMass);
    m_search.Set_EndMass(m_settings.endMass);
    m_search.Set_PeakWidth(0.2);
    for (const tagPeakFinderResult& peak : Search(m_data.m_intensitiesData)) {
      if (peak.m_dIntensity > m_settings.minimumIntensity)
        Add(peak, m_calibrator.MassToDIndex(peak.m_dMass), peak.m_dIntensity);
    }
  }

  void SearchForMeasuredHeights(std::vector<double> intensities) {
    for (const tagPeakFinderResult& peak : Search(std::move(intensities))) {
      // Search has checked the index against the intensities it was given, so these must not be
      // longer than the measured ones.
      const double height = m_data.m_intensitiesData[peak.m_nPeakIndex];
      if (height > m_settings.minimumIntensity) Add(peak, peak.m_dDoubleIndex, height);
    }
  }

  // The isotopes of higher charges barely part in an ion trap. A deconvolution with one narrow
  // Gaussian sets them apart.
  std::vector<double> Sharpened() const {
    constexpr double kSigma = 0.8, kThreshold = 0.5;
    const std::vector<double> onePeak = {1.0};
    std::vector<double> sharpened;
    int error = CQTXError::QTX_OK;
    CFFT<double, double>().PatternDeconvolution(&m_data.m_intensitiesData, &onePeak, &sharpened,
                                                m_calibrator.MassToDIndex(1.0), 1, error, kSigma, 0,
                                                0, kThreshold);
    // If the deconvolution fails, the search goes on with the measured intensities.
    return error == CQTXError::QTX_OK ? sharpened : m_data.m_intensitiesData;
  }

  // Segment by segment, each with the least noise that it has. A segment is searched with a margin
  // on both sides, so that the peaks on its borders are seen whole. The last point is left out.
  void SearchSegments() {
    constexpr int kSegment = 5000, kMargin = 50;
    m_search.Set_PeakWidth(0.1);
    m_search.Set_SummationWidth(4);
    const int size = m_data.n_data_points - 1;
    // With 12001 points, size is 12000 and the segments are 0 to 5000, 5000 to 10000 and 10000 to
    // 12000, searched from 0 to 5050, 4950 to 10050 and 9950 to 12000. Margins stop at the ends of
    // the data.
    for (int begin = 0, end = 0; begin < size; begin = end) {
      end = begin + std::min(kSegment, size - begin);
      SearchSegment(std::max(begin - kMargin, 0), begin, end, end + std::min(kMargin, size - end));
    }
  }

  void SearchSegment(int from, int begin, int end, int to) {
    const std::vector<double>& noise = *m_data.m_pAverageDeviations;
    const double limit =
        std::max(m_settings.electronicNoise.value_or(KirnSettings::kNoIntensityLimit),
                 m_settings.analyticalNoise.value_or(-KirnSettings::kNoIntensityLimit));
    // The limit caps the least noise of the segment and its left margin. With an electronic noise
    // of 3 and an analytical noise of 5 the limit is 5: a least noise of 8 becomes 5, one of 2
    // stays.
    m_search.Set_Noise(
        std::abs(std::min(limit, *std::min_element(noise.begin() + from, noise.begin() + end))));
    // The finder sees the piece as starting at index 0, so a copy of the calibrator is shifted by
    // from to give the right masses. The shared calibrator stays as it is.
    CCalibrator calibrator = m_calibrator;
    calibrator.SetIndexOffset(m_calibrator.GetIndexOffset() + from);
    calibrator.SetIndexLimits(0, to - from - 1);
    m_search.Set_Calibrator(calibrator);

    const double lowestIndex = m_calibrator.MassToDIndex(KirnSettings::kLowestMass);
    const auto intensities = m_data.m_intensitiesData.begin();
    for (const tagPeakFinderResult& peak : Search({intensities + from, intensities + to})) {
      // Peaks in the margins count here too. With a relative threshold of 0.01, a peak of 50000
      // raises the minimum to 500. Candidates added earlier are not tested again; the raised value
      // is returned with them.
      m_found.minimumIntensity =
          std::max(m_found.minimumIntensity, peak.m_dIntensity * m_settings.relativeThreshold);
      const int point = from + peak.m_nPeakIndex;
      const double index = from + peak.m_dDoubleIndex;
      // Neighbouring searches overlap, but each point belongs to one segment. A peak at point 5020
      // is seen from the first segment's margin and added only by the second.
      if (begin <= point && point < end && peak.m_dIntensity > m_threshSN * noise[point] &&
          index > lowestIndex) {
        Add(peak, index, peak.m_dIntensity);
      }
    }
  }

  const CKirnInputData& m_data;
  const CCalibrator& m_calibrator;
  const KirnSettings& m_settings;
  double m_threshSN;
  Candidates m_found;
  CSumPeakFinderParameter m_search;
  CFinderBase m_finder{CFinderBase::SUM_PEAK_FINDER};
  CPeakFinderResult m_peaks;
};

}  // namespace

Candidates BuildPeakList(const CKirnInputData& data, const KirnSettings& settings,
                         const CKirnParameter& parameter) {
  return CandidateBuilder(data, settings).Build(parameter);
}

}  // namespace ZELM::QTX::internal
