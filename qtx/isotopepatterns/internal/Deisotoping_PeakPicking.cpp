/*
 * Turns a profile into a list of centroids in two ways, which share the settings of one peak
 * finder. The FTMS way leaves the baseline to the finder, keeps the caller's profile as it is and
 * filters the list afterwards. The Tarsyn way subtracts the baseline first, writes the result back
 * into the caller's array, hands the noise to the finder and then removes peaks that are mere
 * ripples. Both make a list if the caller has none, and return an error code if the calibrator or
 * the profile is missing.
 */
#include <algorithm>
#include <boost/make_shared.hpp>
#include <cmath>
#include <limits>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/isotopepatterns/internal/Deisotoping.h"
#include "qtx/noise/internal/NoiseSegments.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Engine = CDeisotoping<double, double>;

// Down to the noise: the weak isotopes are wanted too.
Engine::E_ERRORCODES PickPeaks(CMurvekPeakFinderParameter& settings, const CCalibrator& calibrator,
                               std::vector<double> intensities, CBasePeakFinderResult& peaks) {
  // Sets only what both ways have in common; baseline or noise must already be in the settings.
  settings.Set_Calibrator(calibrator);
  settings.Set_ThreshSN(1.5);
  settings.Set_RelativeThresholdBasePeak(0.0);
  settings.Set_CentroidPercent(80.0);
  // Needed by the pass over the peaks, which refuses a list without widths.
  settings.Set_CalculateWidth(true);

  int error = CQTXError::QTX_OK;
  CFinderBase finder(CFinderBase::MURVEK_FINDER);
  finder.SetParameter(settings, error);
  // No m/z column is passed, so positions come from the calibrator. The intensities are this
  // function's own copy.
  if (error == CQTXError::QTX_OK) finder.Detect(nullptr, &intensities, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks, error);
  return error == CQTXError::QTX_OK ? Engine::DEISOTOPING_OK : Engine::PEAK_PICKING_FAILED;
}

// The tops to which the profile has risen, and from which it falls, by more than chance. Counted
// ions scatter by the root of their number. Other noise is far below a strong envelope, from which
// the profile falls by a fifth between isotopes that are 1.1 widths apart.
std::vector<int> ClearTops(const std::vector<double>& y, double ion) {
  constexpr double kDeviations = 2.0, kLeastShare = 0.15;
  std::vector<int> tops;
  bool isRising = true;
  std::size_t turn = 0;  // the highest or the lowest point since the last one
  for (std::size_t i = 1; i < y.size(); ++i) {
    // The larger of the two heights sets the threshold. With an ion of height 1, a top of 100
    // needs a fall of more than 20, by the root; one of 10000 needs more than 1500, by the share.
    // The share takes over at about 178 ions.
    const double height = std::max(y[i], y[turn]);
    if (isRising ? y[i] > y[turn] : y[i] < y[turn]) {
      turn = i;
    } else if (std::abs(y[i] - y[turn]) >
               std::max(kDeviations * std::sqrt(ion * height), kLeastShare * height)) {
      // A top counts only once the profile has fallen far enough from it. For 0, 100, 90, 105, 40
      // and an ion of 1, the dip to 90 is too small, the turn moves on to 105, and the fall to 40
      // records that one top. A rise that lasts to the end of the data records none.
      if (isRising) tops.push_back(static_cast<int>(turn));
      isRising = !isRising;
      turn = i;
    }
  }
  return tops;
}

// Where isotopes are not resolved, the scatter on top of their envelope makes peaks, and some of
// them stand at even distances. Only the peak next to each clear top stays.
void RemoveRipples(const std::vector<double>& y, double ion, const CCalibrator& calibrator,
                   CBasePeakFinderResult& peaks) {
  std::vector<double> mz;
  if (peaks.Get_XValues(mz) != CQTXError::QTX_OK || mz.empty()) return;
  std::vector<bool> isClear(mz.size());
  std::size_t nearest = 0;
  for (const int top : ClearTops(y, ion)) {
    const double at = calibrator.IndexToMass(top);
    // Tops and peaks both ascend in m/z, so the search goes on from the last match and never back.
    // At equal distance the higher peak wins.
    while (nearest + 1 < mz.size() &&
           std::abs(mz[nearest + 1] - at) <= std::abs(mz[nearest] - at)) {
      ++nearest;
    }
    // Two tops may share a peak, which is then kept once. With peaks at 500.1, 500.2 and 500.3 and
    // a single top at 500.22, only 500.2 stays.
    isClear[nearest] = true;
  }
  std::vector<unsigned int> ripples;
  for (unsigned int i = 0; i < mz.size(); ++i) {
    if (!isClear[i]) ripples.push_back(i);
  }
  peaks.EraseIndexedPeaks(ripples);
}

}  // namespace

Engine::E_ERRORCODES Engine::Do_PeakPickingFTMS(double* pY, unsigned int nPoints,
                                                PeakList& spPeakList,
                                                const CKirn2Parameter& parameter) {
  // Comes before the checks, so the caller holds a list, if an empty one, even after an error.
  if (!spPeakList) spPeakList = boost::make_shared<CSumPeakFinderResult>();
  CCalibrator* calibrator = nullptr;
  if (!parameter.Get_Calibrator(calibrator)) return NO_CALIBRATOR;
  if (pY == nullptr) return PEAK_PICKING_FAILED;

  const bool isDeconvoluted =
      SettingOr(parameter, &CKirn2Parameter::Get_IsADeconvolutedSpectrum, false);
  CTopHatBaseLineParameter baseline;
  baseline.Set_Calibrator(*calibrator);
  baseline.Set_SubtractMedian(!isDeconvoluted);
  if (isDeconvoluted) baseline.Set_NoiseFromSmallestSegment(true);
  CMurvekPeakFinderParameter settings;
  // Passed by address, so the baseline settings must live until the picking is done.
  settings.Set_BaseLineParameter(&baseline);
  settings.Set_CalculateArea(true);
  // The braces copy the profile into a new vector; pY itself is not touched.
  const E_ERRORCODES code = PickPeaks(settings, *calibrator, {pY, pY + nPoints}, *spPeakList);

  constexpr double kWindow = 0.5, kUnused = std::numeric_limits<double>::quiet_NaN();
  constexpr int kSidePeakStage = 2, kWindowPreset = 0;
  if (code == DEISOTOPING_OK) {
    spPeakList->ApplyFTMSPeakFilterV2(CCalibrator(*calibrator), kWindow, kSidePeakStage,
                                      kWindowPreset, kUnused, kUnused, kUnused, kUnused);
  }
  return code;
}

Engine::E_ERRORCODES Engine::Do_PeakPickingTarsyn(double* pX, double* pY, unsigned int nPoints,
                                                  PeakList& spPeakList,
                                                  const CKirn2Parameter& parameter) {
  if (!spPeakList) spPeakList = boost::make_shared<CSumPeakFinderResult>();
  CCalibrator* calibrator = nullptr;
  if (!parameter.Get_Calibrator(calibrator)) return NO_CALIBRATOR;
  if (pX == nullptr || pY == nullptr) return PEAK_PICKING_FAILED;

  CTopHatBaseLineParameter baseline;
  baseline.Set_Calibrator(*calibrator);
  baseline.Set_InstrumentMode(INSTRUMENT_HIGH_CHARGE_TOF);
  baseline.Set_SubtractMedian(false);
  baseline.Set_MaxSegmentsForNoise(10);
  std::vector<double> masses(pX, pX + nPoints), intensities(pY, pY + nPoints);
  // Has to be measured on the raw counts, before the filter takes the baseline away from them.
  const double ion = HeightOfOneIon(intensities);
  int error = CQTXError::QTX_OK;
  CBaseLineResult background;
  CFilterBase filter(CFilterBase::TOP_HAT_BASELINE, baseline, error);
  if (error == CQTXError::QTX_OK) filter.Filter(&masses, &intensities, error);
  if (error == CQTXError::QTX_OK) filter.GetResult(background, error);
  if (error != CQTXError::QTX_OK) return PEAK_PICKING_FAILED;
  // From here on the caller's profile has no baseline, and later steps that subtract patterns from
  // it work on the same heights as the finder.
  std::ranges::copy(intensities, pY);

  CFunction level, noise;
  if (!background.Get_BaseLineFunction(level)) std::fputs("Can't get baselineFunction\n", stdout);
  if (!background.Get_NoiseFunction(noise)) std::fputs("Can't get noiseFunction\n", stdout);
  CMurvekPeakFinderParameter settings;
  settings.Set_Noise(noise);
  settings.Set_MinMaxNoiseMultiplier(0.5);
  // Passed by value, so the corrected profile is still unchanged when RemoveRipples looks for its
  // tops.
  const E_ERRORCODES code = PickPeaks(settings, *calibrator, intensities, *spPeakList);
  if (code == DEISOTOPING_OK) RemoveRipples(intensities, ion, *calibrator, *spPeakList);
  return code;
}

}  // namespace ZELM::QTX
