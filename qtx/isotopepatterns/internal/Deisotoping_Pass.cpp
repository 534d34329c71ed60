// The pass over all peaks, the largest first.
//
// Isotopes of strong ions hide weak ions, but not the other way round. So the largest peak that is
// left is the seed of the next search, in a segment that holds two isotopes of charge 1. The
// pattern found is subtracted from the peaks, at the heights of the model. A peak of which less
// than a fifth remains is explained and becomes no seed.

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "qtx/foundation/AlgorithmsForContainers.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/isotopepatterns/PatternCorrection.h"
#include "qtx/isotopepatterns/internal/Deisotoping.h"
#include "qtx/isotopepatterns/internal/PeakSearch.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Engine = CDeisotoping<double, double>;
using Correction = CPatternCorrection<double, double>;
using P = CKirn2Parameter;

// Run takes only peaks above this ratio as seeds, and IsOpen asks for it again at the height under
// which a seed stands in the map when its turn comes.
constexpr double kLeastSNRatio = 1.5;  // of a seed

// Sorts the peaks, and leaves out those whose numbers mean nothing. A column of zeros is missing:
// many exports of centroids have one.
Engine::E_ERRORCODES ReadColumns(const CBasePeakFinderResult& list, PeakColumns& peaks) {
  constexpr auto kOK = CQTXError::QTX_OK;
  if (list.Get_XValues(peaks.mz) != kOK || list.Get_Intensities(peaks.intensity) != kOK ||
      list.Get_Widths(peaks.width) != kOK || list.Get_SNRatios(peaks.snRatio) != kOK) {
    return Engine::PEAKLIST_UNREADABLE;
  }
  if (peaks.mz.empty()) return Engine::PEAKLIST_EMPTY;
  if (peaks.intensity.size() != peaks.Size()) return Engine::INTENSITIES_MISSING;
  if (peaks.width.size() != peaks.Size()) return Engine::WIDTHS_MISSING;
  if (peaks.snRatio.size() != peaks.Size()) return Engine::SNRATIOS_MISSING;
  const auto isPositive = [](double value) { return value > 0.0; };
  if (std::ranges::none_of(peaks.width, isPositive)) return Engine::WIDTHS_MISSING;
  if (std::ranges::none_of(peaks.snRatio, isPositive)) return Engine::SNRATIOS_MISSING;
  // Areas are optional: a column that fails or has the wrong length is emptied, and the loop below
  // passes over it. The other columns are required.
  if (list.Get_Areas(peaks.area) != kOK || peaks.area.size() != peaks.Size()) peaks.area.clear();

  std::vector<unsigned int> rows = SortedRows(peaks.mz, SortDirection::kAscending);
  // An infinite ratio passes and gives a noise of 0 below. Only a ratio that is no number drops
  // the row, while m/z and intensity must be finite.
  std::erase_if(rows, [&](unsigned int i) {
    return !std::isfinite(peaks.mz[i]) || !std::isfinite(peaks.intensity[i]) ||
           std::isnan(peaks.snRatio[i]);
  });
  // All columns take the same rows in the same order, so one index means the same peak in each of
  // them. The pass relies on this throughout.
  for (std::vector<double>* column :
       {&peaks.mz, &peaks.intensity, &peaks.area, &peaks.width, &peaks.snRatio}) {
    if (!column->empty()) TakeRows(*column, rows);
  }
  // Copied after the sorting and before anything is subtracted. What is left of a peak is later
  // measured against these heights.
  peaks.initialIntensity = peaks.intensity;
  // Noise is fixed here, from heights that are still whole: 300 at a ratio of 100 gives 3. A ratio
  // of zero gives no usable noise, but Run lets no such peak become a seed.
  for (unsigned int i = 0; i < peaks.Size(); ++i)
    peaks.noise.push_back(peaks.intensity[i] / peaks.snRatio[i]);
  // The filter may have removed every row. The caller and the pass use the last element and Size()
  // - 1, so an empty list must not get through.
  return rows.empty() ? Engine::PEAKLIST_EMPTY : Engine::DEISOTOPING_OK;
}

// Takes the precision from the isotope distances of the list itself, if it has enough of them.
CInternalParameters WithMeasuredPrecision(CInternalParameters settings, const PeakColumns& peaks) {
  constexpr int kHighestCharge = 4;
  const bool isRelative = settings.m_bMassPrecisionRelative;
  double estimate = 0.0;
  const auto code = CChargeChains<double, double>().EstimateMZDeviationVar2(
      peaks.mz.data(), peaks.intensity.data(), peaks.snRatio.data(), 0,
      static_cast<int>(peaks.Size()) - 1, isRelative, kHighestCharge, estimate);
  double& precision = isRelative ? settings.m_dMassPrecisionPPM : settings.m_dMassPrecisionDa;
  // The floor for the estimate, in the unit of the setting. For an absolute precision the ppm
  // value is converted at the highest m/z of the list: 2 ppm at m/z 1500 would be 0.003.
  const double least =
      CInternalParameters::kIsotopeScatterPPM * (isRelative ? 1.0 : 1e-6 * peaks.mz.back());
  // An estimate much worse than the setting is not believed, and the setting then stays as it was.
  if (code == CChargeChains<double, double>::CHAINS_OK &&
      estimate < settings.m_dMaxDeviationFactor * precision) {
    // The estimate may tighten the precision only down to the floor, or to the setting if that is
    // lower still. With a floor of 2, a setting of 5 and an estimate of 0.5 the result is 2; with
    // a setting of 1 it stays 1.
    precision = std::max(estimate, std::min(least, precision));
    settings.m_bPrecisionOfDistances = true;
  }
  return settings;
}

}  // namespace

// Two ways to pass: two peaks of at least minSN, one of them of at least highSN, or else several
// peaks at even distances, however weak. The second way keeps weak patterns that only their
// regularity gives away.
bool internal::SegmentHasRelevantSignals(const PeakColumns& peaks, const PeakSegment& segment,
                                         double minSN, double highSN) {
  bool isStrong = false;
  for (unsigned int i = segment.first, count = 0; i <= segment.last; ++i) {
    isStrong = isStrong || peaks.snRatio[i] >= highSN;
    if (peaks.snRatio[i] >= minSN && ++count >= 2 && isStrong) return true;
  }

  // Peaks that have lost more than half of their height to subtraction are left out, so that
  // remainders of a known pattern do not pass for a new one.
  const auto isOpen = [&](unsigned int i) {
    return peaks.intensity[i] >= 0.5 * peaks.initialIntensity[i];
  };
  std::vector<double> spacings;
  for (unsigned int i = segment.first; i < segment.last; ++i) {
    if (isOpen(i) && isOpen(i + 1)) spacings.push_back(peaks.mz[i + 1] - peaks.mz[i]);
  }
  std::ranges::sort(spacings);
  std::size_t longestRun = 0;
  for (std::size_t k = 1, run = 0; k < spacings.size(); ++k) {
    // After sorting, like spacings are neighbours. Two count as alike if they differ by less than
    // a fifth of their mean. For 0.33, 0.33, 0.34 and 0.90 the run grows to 2 and then falls back
    // to 0.
    run = spacings[k] - spacings[k - 1] < 0.1 * (spacings[k - 1] + spacings[k]) ? run + 1 : 0;
    longestRun = std::max(longestRun, run);
  }
  // A run of 2 means three like spacings. The run must also be at least a third of the number of
  // spacings, since in a crowded segment a few agree by chance. Without spacings the run is 0 and
  // the answer is no.
  return longestRun >= 2 && 3 * longestRun >= spacings.size();
}

// Owns the peak columns and the map of seeds for one pass. Run takes the highest entry of the map,
// Examine has its segment searched and Subtract lowers the columns, which decides through IsOpen
// what may still be a seed. The engine's settings and the caller's profile are only referred to,
// so both must outlive the pass.
class Engine::Pass {
 public:
  Pass(Engine& engine, const P& parameter, const CCalibrator& calibrator, PeakColumns peaks,
       std::span<double> profile, double endMass)
      : m_engine(engine),
        m_settings(engine.m_InternalParameters),
        m_parameter(parameter),
        m_calibrator(calibrator),
        m_peaks(std::move(peaks)),
        m_profile(profile),
        m_endMass(endMass),
        m_leastIntensity(0.5 * SettingOr(parameter, &P::Get_MinimumIntensity, 0.0)),
        m_turns(m_peaks.Size()) {}

  void Run(double startMass) {
    m_engine.m_MassMap.clear();
    for (unsigned int i = 0; i < m_peaks.Size(); ++i) {
      const double mz = m_peaks.mz[i];
      // The range and the ratio limit seeds only. Each peak enters the engine's mass map, so one
      // outside the range can still belong to a pattern. The columns ascend in m/z, which makes
      // the end the right hint.
      if (startMass < mz && mz < m_endMass && m_peaks.snRatio[i] > kLeastSNRatio)
        m_PeakMap.emplace(m_peaks.intensity[i], i);
      m_engine.m_MassMap.emplace_hint(m_engine.m_MassMap.end(), mz, i);
    }
    if (SettingOr(m_parameter, &P::Get_DoChemicalDenoising, true)) SuppressChemicalNoise();

    const unsigned int wanted =
        SettingOr(m_parameter, &P::Get_MaxNumberOfPeaks, std::numeric_limits<unsigned int>::max());
    IRequest* request = nullptr;
    m_parameter.Get_IRequest(&request);
    // Each round drops the top entry, sets the seed's height to zero or uses up one of its turns,
    // so no seed can hold the loop for ever.
    while (!m_PeakMap.empty()) {
      // Copies, not references: DropSeed erases this very entry.
      const auto [key, seed] = *m_PeakMap.rbegin();
      PeakSegment segment{.mzStart = 0.0, .mzEnd = 0.0, .first = 0, .last = 0, .seed = seed};
      if (!IsOpen(key, seed) || !FindSegment(segment)) {
        DropSeed();
        continue;
      }
      Examine(segment);
      if (m_engine.m_nUsefulResults >= wanted ||
          (request != nullptr && !request->ContinueCalculation()))
        break;
    }
  }

 private:
  void SuppressChemicalNoise() {
    const int chargeLimit = SettingOr(m_parameter, &P::Get_ChargeLimit, kChargeLimitUnlessSet);
    m_chains.ChemicalNoise(m_peaks.mz.data(), m_peaks.intensity.data(), m_peaks.snRatio.data(), 0,
                           m_peaks.Size() - 1, 2.0 * m_settings.Precision(),
                           m_settings.m_bMassPrecisionRelative, 1,
                           std::clamp(chargeLimit, 0, P::kHighestChargeLimit));
  }

  // Valid only while the seed is still the last entry, that is, before its pattern is subtracted.
  void DropSeed() { m_PeakMap.erase(std::prev(m_PeakMap.end())); }

  bool IsOpen(double key, unsigned int seed) const {
    // The height must clear the noise and the least intensity, and enough of the first height must
    // remain. With a fraction of 0.2, a peak that began at 1000 and now has 150 is closed, as 200
    // is more than 150. A height set to zero by Examine fails here too, which is how used seeds
    // leave the map.
    return key / m_peaks.noise[seed] >= kLeastSNRatio && key >= m_leastIntensity &&
           m_settings.m_dResidualIntensityFraction * m_peaks.initialIntensity[seed] <=
               m_peaks.intensity[seed];
  }

  // Near the end of the range the segment moves down.
  bool FindSegment(PeakSegment& segment) const {
    constexpr double kVisible = 2.0, kClear = 3.0;  // signal-to-noise ratios
    const double mz = m_peaks.mz[segment.seed];
    // The segment keeps its width and slides down until it ends at the end mass. With 1.5 above
    // the seed, a seed at 1000 and an end at 1001, the excess is 0.5.
    const double excess = std::max(mz + m_settings.m_dSegmentWidthAbove - m_endMass, 0.0);
    segment.mzStart = mz - m_settings.m_dSegmentWidthBelow - excess;
    segment.mzEnd = mz + m_settings.m_dSegmentWidthAbove - excess;
    int first = -1, last = -1;
    CAlgorithmsForContainers<double, double>().BorderElementsForRange(
        m_peaks.mz.data(), m_peaks.Size(), segment.mzStart, segment.mzEnd,
        static_cast<int>(segment.seed), first, last);
    // Must come before the assignments, because -1 would turn into a huge unsigned index.
    if (first < 0 || last < 0) return false;
    segment.first = first;
    segment.last = last;
    return SegmentHasRelevantSignals(m_peaks, segment, kVisible, kClear);
  }

  // A segment that fails costs its seed and no more. The best fit may be that of a neighbour: its
  // pattern is subtracted, and the seed gets another turn if half of it is left.
  void Examine(const PeakSegment& segment) {
    constexpr int kMostTurns = 10;
    bool isUseful = false, isStored = false;
    m_engine.Do_SegmentDeisotoping(m_calibrator, m_peaks, segment, m_parameter, isUseful, isStored);
    // Without a stored record, back() below would be that of another segment, or the list would be
    // empty.
    if (!isStored) return DropSeed();

    const unsigned int seed = segment.seed;
    // Read before Subtract changes it, to see how much of the seed its pattern explains.
    const double height = m_peaks.intensity[seed];
    const CInternalResults& record = m_engine.m_vInternalResults.back();
    const bool fits = record.m_dFOM > m_settings.m_dMinFOMFit;
    if (fits) Subtract(record, segment);
    // If 600 of 1000 are left the seed may try again, with 400 it is finished. The limit on turns
    // ends the case where neighbours win again and again and the seed hardly shrinks.
    if (!fits || m_peaks.intensity[seed] < 0.5 * height || ++m_turns[seed] == kMostTurns)
      m_peaks.intensity[seed] = m_peaks.snRatio[seed] = 0.0;
  }

  // Also a pattern that is not good enough for the result.
  void Subtract(const CInternalResults& record, const PeakSegment& segment) {
    const std::vector<double>& masses = record.m_PatternAttributes.Get_Masses();
    const std::vector<double>& intensities = record.m_PatternAttributes.Get_Intensities();
    // Without a profile only the peaks are corrected; size() - 1 would wrap round for an empty
    // one.
    if (!m_profile.empty()) {
      Correction().CorrectProfil(m_profile.data(), 0,
                                 static_cast<unsigned int>(m_profile.size() - 1), m_calibrator,
                                 masses, intensities, Correction::SCALE_FLANKS);
    }
    const auto widths = m_peaks.width.begin();
    const double width = std::accumulate(widths + segment.first, widths + segment.last + 1, 0.0) /
                         (segment.last + 1 - segment.first);
    // At least the mean peak width of the segment, both border peaks included, even if the
    // tolerance at this charge is narrower.
    const double tolerance = std::max(
        width, ToleranceAtCharge(m_settings.ToleranceAt(segment.mzStart), record.m_nCharge));
    // The whole list is offered, not just the segment, because a pattern may reach beyond it. The
    // map goes along since its keys are heights of these same peaks.
    Correction().CorrectPeaks(&m_PeakMap, m_peaks.mz.data(), m_peaks.intensity.data(),
                              m_peaks.Areas(), m_peaks.snRatio.data(), 0, m_peaks.Size() - 1,
                              segment.seed, masses, intensities, tolerance, record.m_dMZCorrection);
  }

  Engine& m_engine;
  // A reference, so the measured precision must be in the engine before the pass is built.
  const CInternalParameters& m_settings;
  const P& m_parameter;
  const CCalibrator m_calibrator;
  const CChargeChains<double, double> m_chains{};
  PeakColumns m_peaks;
  std::span<double> m_profile;
  double m_endMass;
  // Half of the wanted minimum: a seed may lie below it, while the segment search holds the fitted
  // pattern to the full value.
  double m_leastIntensity;

  Correction::PeakMap m_PeakMap;
  // Sized from m_peaks, not from the constructor's argument, which has been moved from by then. So
  // m_peaks has to be declared first.
  std::vector<int> m_turns;  // that a peak had as a seed
};

// The m/z axis and the profile are optional, the peak list and the calibrator are not. A profile
// that is given is changed in place, whereas the peaks are worked on as a copy.
Engine::E_ERRORCODES Engine::Do_IterativeDeisotopingLargestPeaksFirst(double* pX, double* pY,
                                                                      unsigned int nPoints,
                                                                      PeakList& spPeakList,
                                                                      const P& parameter) {
  CCalibrator* calibrator = nullptr;
  if (!parameter.Get_Calibrator(calibrator)) return NO_CALIBRATOR;
  PeakColumns peaks;
  const E_ERRORCODES code = spPeakList ? ReadColumns(*spPeakList, peaks) : PEAKLIST_EMPTY;
  if (code != DEISOTOPING_OK) return code;

  const bool hasAxis = pX != nullptr && nPoints > 0;
  const double firstMass = hasAxis ? pX[0] : -1.0;
  // Without an axis the range ends 1 above the last peak, since Run compares strictly and would
  // otherwise leave that peak out as a seed. The lower limit of -1 lets in every positive m/z.
  const double lastMass = hasAxis ? pX[nPoints - 1] : peaks.mz.back() + 1.0;
  const double startMass = std::max(SettingOr(parameter, &P::Get_StartMass, firstMass), firstMass);
  const double endMass = std::min(SettingOr(parameter, &P::Get_EndMass, lastMass), lastMass);
  // Written as a negation so that a limit that is no number is refused as well.
  if (!(startMass <= endMass)) return MZRANGE_EMPTY;

  m_InternalParameters = WithMeasuredPrecision(m_InternalParameters, peaks);
  const std::span<double> profile(pY, hasAxis && pY != nullptr ? nPoints : 0);
  Pass(*this, parameter, *calibrator, std::move(peaks), profile, endMass).Run(startMass);
  return DEISOTOPING_OK;
}

}  // namespace ZELM::QTX
