/*
 * Runs the search for isotope patterns, either over a whole spectrum or around one mass that was
 * clicked. SetParameter has to come first, and PreparePointDetect before PointDetect. Both ways
 * end in Run, which checks the input, notes the saturated peaks, prepares the calibrator, filter
 * and building block, and then has the baseline and the peaks found. The steps share the state of
 * this object: pointers to the data of the caller, the settings of the run, and InputData. The
 * patterns gather in m_result, which each run clears first.
 */
#include "qtx/kirn/internal/KirnFinderImp.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>

#include "qtx/filters/ChemNoiseParameter.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/foundation/internal/Guarded.h"
#include "qtx/kirn/internal/PatternDelivery.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/peakfinding/internal/SpectrumBackground.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Points are counted with int further on, so a longer spectrum is refused with the same error as
// vectors of unequal length.
int CheckSpectrum(const std::vector<double>* x, const std::vector<double>* y) {
  if (x == nullptr || y == nullptr || x->empty() || y->empty()) return CQTXError::KIRN_DATAVECTORS;
  const bool fits = x->size() == y->size() && y->size() <= std::numeric_limits<int>::max();
  return fits ? CQTXError::QTX_OK : CQTXError::KIRN_ABINITIOBASELINE_ARRAYSIZE;
}

// A click looks at 20 m/z to either side, or as far as a limit of the host's that leaves 8. It
// admits weaker patterns, so that they do not disturb the fit of the one that is meant.
KirnSettings SettingsAroundClick(KirnSettings settings, double mass, double firstMass,
                                 double lastMass) {
  constexpr double kReach = 20.0, kLeastReach = 8.0;
  // For a click at 1000, a start mass of 990 is kept, as its distance 10 lies between 8 and 20.
  // With 995 or 800 the distance is too short or too long, and the window starts at 980.
  const auto reachTo = [&](double distance) {
    return kLeastReach <= distance && distance <= kReach ? distance : kReach;
  };
  settings.startMass =
      std::max({mass - reachTo(mass - settings.startMass), firstMass, KirnSettings::kLowestMass});
  settings.endMass = std::min(mass + reachTo(settings.endMass - mass), lastMass);
  settings.threshSN = std::min(settings.threshSN, 2.0);
  settings.maxNumberOfPeaks = 50;
  return settings;
}

// The pattern with the highest peak near the mass; a monoisotopic peak counts eightfold against
// those found before it.
const tagKirnFinderResult* PatternAt(const CKirnResult& patterns, double mass, double threshSN) {
  constexpr double kNear = 0.6, kFavourOfFirstPeak = 8.0;
  const tagKirnFinderResult* chosen = nullptr;
  double best = -KirnSettings::kNoIntensityLimit;
  for (const tagKirnFinderResult& pattern : patterns.GetResultRef()) {
    // Written as a negation so that a ratio of NaN is skipped as well.
    if (!(pattern.m_dSNRatio >= threshSN)) continue;
    for (int i = 0; i < pattern.NumPeaksPattern; ++i) {
      const double height = pattern.IntensitiesPattern[i];
      if (std::abs(pattern.MassesPattern[i] - mass) < kNear &&
          (i == 0 ? kFavourOfFirstPeak : 1.0) * height > best) {
        // The bare height is noted, without the factor. A monoisotopic peak of height 10 beats an
        // earlier 70, as it counts 80, but a later peak of height 11 then beats it.
        best = height;
        chosen = &pattern;
      }
    }
  }
  return chosen;
}

}  // namespace

// The working state of a run is not copied, since Run sets it up anew. InputData in particular is
// built with the address of the calibrator of its own object.
CKirnFinderImp& CKirnFinderImp::operator=(const CKirnFinderImp& other) {
  m_parameter = static_cast<const CBaseFinderParameter&>(other.m_parameter);
  m_settings = other.m_settings;
  m_result = other.m_result;
  m_prepared = other.m_prepared;
  return *this;
}

// The error is set ahead of each step, so an early return reports the step that failed. A wrong
// class leaves the old parameters in place; a later failure finds the new ones already stored.
void CKirnFinderImp::SetParameter(const CParameter& parameter, int& error) {
  error = CQTXError::KIRN_WRONG_PARAMETERCLASS;
  const CBaseFinderParameter* own = AsExactly<CKirnParameter>(parameter);
  if (own == nullptr) return;
  m_parameter = *own;

  error = CQTXError::KIRN_PARAMETER_INIT_CALIBRATOR;
  CCalibrator* calibrator = nullptr;
  if (!m_parameter.Get_Calibrator(calibrator)) return;
  m_settings = KirnSettings(m_parameter, *calibrator);
  if (!KirnSettings::KindOf(m_parameter, *calibrator)) return;

  // The exclusion ranges are a flat list of limits, two for each range, so an odd count is an
  // error. It is reported before a missing number.
  const bool hasPairs = m_settings.exclusionMassRanges.size() % 2 == 0;
  error = !hasPairs             ? CQTXError::KIRN_PARAMETER_EXCLUSIONMASSRANGES
          : m_settings.HasNaN() ? CQTXError::KIRN_PARAMETERS_NOTSET
                                : CQTXError::QTX_OK;
}

void CKirnFinderImp::Detect(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = Run(m_settings, x, y);
}

void CKirnFinderImp::GetResult(CResult& result, int& error) {
  error = DeliverPatterns(m_result, result);
}

void CKirnFinderImp::PreparePointDetect(std::vector<double>* x, std::vector<double>* y,
                                        int& error) {
  error = CQTXError::KIRN_DATAVECTORS;
  if (x == nullptr || y == nullptr) return;
  // The old spectrum goes first, so that a failed copy leaves none behind. Null pointers return
  // earlier and keep it.
  m_prepared.reset();
  error = CQTXError::QTX_OK;
  Guarded(error, CQTXError::KIRN_OUT_OF_MEMORY, [&] { m_prepared = Spectrum{*x, *y}; });
}

bool CKirnFinderImp::PointDetect(double mass, CResult& result, int& error) {
  constexpr double kLeastWindow = 2.0;
  CCalibrator* calibrator = nullptr;
  // A spectrum that was never prepared gives the same error as one whose copy failed.
  error = !m_parameter.Get_Calibrator(calibrator) ? CQTXError::KIRN_PARAMETER_INIT_CALIBRATOR
          : !m_prepared                           ? CQTXError::KIRN_OUT_OF_MEMORY
                                                  : CheckSpectrum(&m_prepared->x, &m_prepared->y);
  if (error != CQTXError::QTX_OK) return false;

  const CCalibrator axis = *calibrator;
  const KirnSettings window =
      SettingsAroundClick(m_settings, mass, axis.IndexToMass(0),
                          axis.IndexToMass(static_cast<int>(m_prepared->y.size()) - 1));
  error = axis.GetCalibrationError();
  // The answer false with QTX_OK means that there is nothing to find here, as for a window below 2
  // m/z. The negation also catches a width of NaN.
  if (error != CQTXError::QTX_OK || !(window.endMass - window.startMass >= kLeastWindow))
    return false;

  // The run may filter the data in place. Working on a copy lets the next click start from the
  // prepared spectrum.
  Spectrum spectrum = *m_prepared;
  error = Run(window, &spectrum.x, &spectrum.y);
  // The choice uses the threshold from the settings, not the lowered one of the window. With a
  // threshold of 5 the run admits a pattern of ratio 3, but it is not returned.
  const tagKirnFinderResult* pattern = PatternAt(m_result, mass, m_settings.threshSN);
  if (error != CQTXError::QTX_OK || pattern == nullptr) return false;

  CKirnResult single;
  single.push_back_PeakItem(*pattern);
  error = DeliverPatterns(single, result);
  return true;
}

int CKirnFinderImp::Run(const KirnSettings& settings, std::vector<double>* x,
                        std::vector<double>* y) {
  m_result.ClearResult();
  if (const int error = CheckSpectrum(x, y); error != CQTXError::QTX_OK) return error;
  CCalibrator* calibrator = nullptr;
  if (!m_parameter.Get_Calibrator(calibrator)) return CQTXError::KIRN_PARAMETER_INIT_CALIBRATOR;
  if (m_settings.HasNaN()) return CQTXError::KIRN_PARAMETERS_NOTSET;
  if (!HasAllPoints(m_parameter, x, y)) return CQTXError::QTX_ARRAYSIZE;

  // The steps below work on the vectors of the caller, so the filter changes them directly.
  m_pXValues = x;
  m_pYValues = y;
  try {
    // A copy of its own, because PrepareRun lowers the end mass to fit the spectrum.
    m_runSettings = settings;
    // The filters that follow leave no plateaus.
    const std::vector<Plateau> saturated = FindSaturatedPeaks(*y);
    const int error = PrepareRun(*calibrator);
    return error != CQTXError::QTX_OK ? error : DoKirnStd(saturated);
  } catch (const std::bad_alloc&) {
    return CQTXError::KIRN_OUT_OF_MEMORY;
  }
}

int CKirnFinderImp::PrepareRun(const CCalibrator& calibrator) {
  const int last = static_cast<int>(m_pYValues->size()) - 1;
  m_calibrator = calibrator;
  m_calibrator.SetIndexLimits(0, last);
  InputData.emplace(&m_calibrator);
  const double firstMass = m_calibrator.IndexToMass(0);
  double points = 0.0;
  // Tries out the calibration at the first point: only the error counts, the number of points is
  // not used.
  int error = m_calibrator.MassWidthToIndex(firstMass, 1.0, points);
  if (error == CQTXError::QTX_OK && m_runSettings.removesChemicalNoise)
    error = RemoveChemicalNoise();
  if (error != CQTXError::QTX_OK) return error;

  // The search begins at the later of the first point and the start mass, so a spectrum that lies
  // wholly above the limit fails too.
  if (std::max(firstMass, m_runSettings.startMass) > KirnSettings::kHighestMass)
    return CQTXError::KIRN_STARTMASS_TOOHIGH;
  m_runSettings.endMass =
      std::min({m_runSettings.endMass, m_calibrator.IndexToMass(last), KirnSettings::kHighestMass});

  boost::shared_ptr<CPerioTab> table;
  m_parameter.Get_PerioTab(table);
  return m_kirnPeak.SetBuildingBlock(table, m_runSettings.blockFormula,
                                     m_runSettings.additionalFormula, m_runSettings.isoDistLevel);
}

int CKirnFinderImp::RemoveChemicalNoise() {
  constexpr int kAnalysisWidth = 5;  // in m/z
  CChemNoiseParameter settings;
  // Settings that are not accepted skip the filter, and the run goes on with the data as they are.
  if (!settings.Set_DaAnalysisWidth(kAnalysisWidth) || !settings.Set_Calibrator(m_calibrator))
    return CQTXError::QTX_OK;
  std::vector<double> masses;
  int error = m_calibrator.IndexToMass(0, static_cast<int>(m_pYValues->size()) - 1, masses);
  if (error != CQTXError::QTX_OK) return error;
  // The noise must be measured before the filter changes the intensities. The curve is stored in
  // InputData, which PrepareRun has to create first.
  if (const std::optional<NoiseCurve> noise = FindNoiseOverFloor(masses, *m_pYValues))
    noise->MakeFunction(CFunction::FM_AKIMA_POSCONSTRAINED, 0.0, InputData->m_noiseOverFloor);
  CFilterBase filter(CFilterBase::CHEMICAL_NOISE_SMOOTHING, settings, error);
  if (error != CQTXError::QTX_OK) return error;
  filter.Filter(m_pXValues, m_pYValues, error);
  // A spectrum that does not suit the filter stays as it is.
  return error == CQTXError::FILTER_INVALID_PARAMETER_VALUE ? CQTXError::QTX_OK : error;
}

// The baseline comes from the data with their flat tops. The tops are then completed only in the
// copy that the peak detection gets, so the vector of the caller keeps them.
int CKirnFinderImp::DoKirnStd(const std::vector<Plateau>& saturated) {
  // A broader plateau is no peak, but several isotopes that have merged.
  constexpr double kBroadestTop = 0.5;  // in m/z
  int error = m_abInitioBaseline.Do_AbInitioBaseline(this);
  if (error != CQTXError::QTX_OK) return error;
  InputData->m_intensitiesData = *m_pYValues;
  for (const Plateau& plateau : saturated) {
    // A top 0.3 m/z wide is completed, one of exactly 0.5 is not.
    if (m_calibrator.IndexToMass(plateau.last) - m_calibrator.IndexToMass(plateau.first) <
        kBroadestTop) {
      CompletePeak(plateau, InputData->m_intensitiesData);
    }
  }
  // The error is kept until the end, so that baseline, noise and fitted signal are handed over
  // even when the detection fails.
  error = m_detectPeaks.Do_DetectPeaks(this);

  const std::vector<double>& baseline = m_abInitioBaseline.Baseline();
  const std::vector<double>& noise = m_abInitioBaseline.AverageDeviations();
  if (m_runSettings.deliversVectors)
    m_result.SetResult(&baseline, &noise, &m_detectPeaks.SimPeaks());
  // Writes into a vector that the host has named in the parameters; without one, nothing is handed
  // over.
  const auto handOver = [&](auto get, const std::vector<double>& values) {
    if (std::vector<double>* ofHost = SettingOr(m_parameter, get, nullptr)) *ofHost = values;
  };
  handOver(&CKirnParameter::Get_AbInitioBaseline, baseline);
  handOver(&CKirnParameter::Get_AverageDeviations, noise);
  handOver(&CKirnParameter::Get_SimPeaks, m_detectPeaks.SimPeaks());
  return error;
}

}  // namespace ZELM::QTX
