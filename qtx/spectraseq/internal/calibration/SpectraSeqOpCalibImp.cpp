#include "qtx/spectraseq/internal/calibration/SpectraSeqOpCalibImp.h"

#include <numeric>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/recalibration/ReCalibrationControl.h"
#include "qtx/spectraseq/internal/CompletePoints.h"
#include "qtx/spectraseq/internal/operator/Combination.h"

// The spectra of a run can be laid over each other without any reference masses. Peaks that come
// back in more than a third of them, at the mean of their masses, serve as calibrants.
//
// These get better known with every spectrum. So for each one the sum up to there is recalibrated
// first, then the spectrum, and then it is added. The window in which peaks are paired with
// calibrants begins at the mass width and narrows, so that chance pairs drop out. Three calibrants
// or more fit a common scale and nothing else: the drift of a run is hardly more. Just two fit a
// line, which is poor far from them when they are close to each other.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Calibration = CSpectraSeqOpCalibParameter;

// Where a width is turned into ppm when no masses are known.
constexpr double kTypicalMass = 1000.0;

double MeanMass(const std::vector<double>& masses) {
  return masses.empty() ? kTypicalMass
                        : std::accumulate(masses.begin(), masses.end(), 0.0) / masses.size();
}

}  // namespace

bool CSpectraSeqOpCalibImp::HasGivenCalibrants() const {
  return SettingOr(m_parameter, &Calibration::Get_CalibListMode, Calibration::NO_CALIBLIST_MODE) ==
         Calibration::GIVEN_CALIBRANTS;
}

CSpectraSeqOpParameter CSpectraSeqOpCalibImp::Widths() const {
  CSpectraSeqOpParameter widths;
  widths.Set_MassWidth(
      SettingOr(m_parameter, &Calibration::Get_MassWidth, Calibration::kDefaultMassWidth));
  if (double ppm; m_parameter.Get_MassWidthPPM(ppm)) widths.Set_MassWidthPPM(ppm);
  if (double inverse; m_parameter.Get_InverseMassWidth(inverse))
    widths.Set_InverseMassWidth(inverse);
  return widths;
}

// Other than in the spectrum operator, the width in ppm comes before that in 1/m.
MassTolerance CSpectraSeqOpCalibImp::Window() const {
  double ppm;
  return m_parameter.Get_MassWidthPPM(ppm) ? MassTolerance::PPM(ppm) : WidthOf(Widths());
}

void CSpectraSeqOpCalibImp::Add(CheckedSpectrum& checked, CSpectrumDataParameter& spectrumData,
                                int& error) {
  const Shrinking ofSum{10, std::nullopt}, ofSpectrum{20, 0.7};
  if (!m_census) {
    m_census.emplace(Widths());
    if (HasGivenCalibrants()) m_parameter.Get_CalibList(m_CalibList);
  }
  ++m_nSpectra;
  Spectrum spectrum{{checked.x.begin(), checked.x.end()},
                    {checked.y.begin(), checked.y.end()},
                    checked.calibrator != nullptr ? *checked.calibrator : CCalibrator()};

  std::vector<double> masses, intensities;
  FindPeaks(spectrum, masses, intensities, error);
  KeepDominantPeaks(masses, intensities);
  UpdateCalibrants(masses, intensities);

  double typicalMass = MeanMass(m_nSpectra > 1 ? m_SumPeakMasses : masses);
  if (m_nSpectra > 1) Recalibrate(m_sum, m_SumPeakMasses, typicalMass, kTypicalMass, ofSum);
  if (HasGivenCalibrants()) typicalMass = MeanMass(m_CalibList);
  if (checked.calibrator != nullptr &&
      Recalibrate(spectrum, masses, typicalMass, typicalMass, ofSpectrum)) {
    spectrumData.Set_Calibrator(spectrum.calibrator);
  }

  const int errorOfSum = AddToSum(spectrum, checked.scaling);
  FindPeaks(m_sum, m_SumPeakMasses, intensities, error);
  if (errorOfSum != CQTXError::QTX_OK) error = errorOfSum;
}

void CSpectraSeqOpCalibImp::FindPeaks(Spectrum spectrum, std::vector<double>& masses,
                                      std::vector<double>& intensities, int& error) const {
  constexpr int kLeastSummationWidth = 3;
  constexpr unsigned int kMostPeaks = 100;
  constexpr double kFlatness = 0.2;
  const int first = CompletePoints(spectrum.calibrator, spectrum.x, spectrum.y);
  spectrum.calibrator.SetIndexOffset(spectrum.calibrator.GetIndexOffset() + first);
  CSumPeakFinderParameter settings;
  if (double resolution; m_parameter.Get_Resolution(resolution)) {
    settings.Set_Resolution(resolution, kLeastSummationWidth);
  } else {
    settings.Set_PeakWidth(
        SettingOr(m_parameter, &Calibration::Get_PeakWidth, Calibration::kDefaultPeakWidth));
  }
  settings.Set_ThreshSN(
      SettingOr(m_parameter, &Calibration::Get_ThreshSN, Calibration::kDefaultThreshSN));
  settings.Set_MaxNumberOfPeaks(kMostPeaks);
  settings.Set_MaxNumberOfPeaksCriteria(CBaseFinderParameter::SORT_SNRATIO_DESC);
  CMedianBaseLineParameter baseLine;
  baseLine.Set_Flatness(kFlatness);
  if (baseLine.Set_Calibrator(spectrum.calibrator)) settings.Set_Calibrator(spectrum.calibrator);
  settings.Set_BaseLineParameter(&baseLine);

  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  int status;  // a spectrum in which the search fails has no peaks
  finder.SetParameter(settings, status);
  finder.Detect(&spectrum.x, &spectrum.y, status);
  CPeakFinderResult peaks;
  finder.GetResult(peaks, status);
  if (status != CQTXError::QTX_OK) error = status;
  peaks.Sort(CBaseFinderParameter::SORT_MASS_ASC);
  peaks.Get_XValues(masses);
  peaks.Get_Intensities(intensities);
  intensities.resize(masses.size());
}

void CSpectraSeqOpCalibImp::UpdateCalibrants(std::vector<double>& masses,
                                             std::vector<double>& intensities) {
  int status;
  m_census->Add(masses, intensities, status);
  if (HasGivenCalibrants()) return;
  std::vector<RecurringPeak> frequent = m_census->SeenAtLeast(m_nSpectra / 3 + 1, status);
  KeepStrongestOfNeighbours(frequent, Window());
  m_CalibList.resize(frequent.size());
  std::ranges::transform(frequent, m_CalibList.begin(), &RecurringPeak::mass);
}

bool CSpectraSeqOpCalibImp::Recalibrate(Spectrum& spectrum, std::vector<double> peakMasses,
                                        double massOfFirstWindow, double massOfLastWindow,
                                        Shrinking shrinking) const {
  constexpr unsigned int kIterations = 3, kLeastCalibrants = 4, kLeastProjections = 10;
  constexpr double kFirstOverLastWindow = 6.0;
  CReCalibrationControl control;
  control.Set_DeltaM(0.0, 0.0);
  control.Set_InitialMassErrorPPM(Window().PPMAt(massOfFirstWindow));
  if (double least; m_parameter.Get_MinMassWidthPPM(least)) {
    control.Set_NumberOfIterations(shrinking.iterations, least, least);
    control.Set_MinNumberOfCalibPoints(kLeastCalibrants, kLeastProjections);
    if (shrinking.dampingFactor) control.Set_DampingFactor(*shrinking.dampingFactor);
  } else {
    const double last = Window().PPMAt(massOfLastWindow) / kFirstOverLastWindow;
    control.Set_NumberOfIterations(kIterations, last, last);
  }
  control.Set_ReferenceMasses(CReCalibrationControl::INTERNAL_LIST, m_CalibList);
  control.Set_ErrorMode(CReCalibrationControl::CHECK_MASS_SHIFT);
  control.Set_CalibMode(CCalibrator::CALIB_SCALE);

  CCalibrator fitted = spectrum.calibrator;
  if (control.Recalibrate(CReCalibrationControl::REFERENCES, peakMasses, fitted) !=
      CReCalibrationControl::kRecalibrated)
    return false;
  std::vector<double> x = spectrum.x;
  if (CCalibrationTools().RecalibrateMass(x, CCalibrator(spectrum.calibrator), fitted) !=
      CQTXError::QTX_OK)
    return false;
  spectrum.x = std::move(x);
  spectrum.calibrator = fitted;
  return true;
}

// The sum may have been recalibrated, so its grid is laid out anew for every spectrum.
int CSpectraSeqOpCalibImp::AddToSum(Spectrum& spectrum, double scaling) {
  if (m_sum.x.empty()) {
    m_sum = std::move(spectrum);
    for (double& intensity : m_sum.y) intensity *= scaling;
    m_dSumScaling = scaling;
    return CQTXError::QTX_OK;
  }
  CSpectraSeqOpParameter settings = Widths();
  settings.Set_SpectrumMode(CSpectraSeqOpParameter::INTERPOLATED_ON_GRID);
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  settings.Set_Calibrator(m_sum.calibrator);
  int status;
  CFilterBase sum(CFilterBase::SPECTRA_SEQ_OP, settings, status);
  for (const auto& [part, factor] : {std::pair(&m_sum, 1.0), std::pair(&spectrum, scaling)}) {
    CSpectrumDataParameter spectrumData;
    spectrumData.Set_Calibrator(part->calibrator);
    spectrumData.Set_Scaling(factor);
    if (status == CQTXError::QTX_OK) sum.Filter(&part->x, &part->y, spectrumData, status);
    if (part == &m_sum && status != CQTXError::QTX_OK) {
      // The first spectrum, with a stray mass that no grid reaches.
      m_sum.x.clear();
      return AddToSum(spectrum, scaling);
    }
  }
  CSpectraSeqFilterResult result;
  if (status == CQTXError::QTX_OK) sum.GetResult(result, status);
  if (status != CQTXError::QTX_OK) return status;
  result.Get_XValues(m_sum.x);
  result.Get_YValues(m_sum.y);
  result.Get_Calibrator(m_sum.calibrator);
  m_dSumScaling += scaling;
  return status;
}

void CSpectraSeqOpCalibImp::GetResult(CResult& result, int& error) const {
  const auto algorithm =
      SettingOr(m_parameter, &Calibration::Get_AlgorithmMode, OperatorSettings::SUM);
  std::vector<double> y = m_sum.y;
  if (Accumulates(algorithm) && algorithm != OperatorSettings::SUM) {
    for (double& intensity : y) intensity = Averaged(intensity, m_dSumScaling);
  }
  CSpectraSeqFilterResult sum;
  sum.Set_Calibrator(m_sum.calibrator);
  sum.Set_XValues(m_sum.x);
  sum.Set_YValues(std::move(y));
  sum.Set_CalibList(m_CalibList);
  sum.GetResult(result, error);
}

}  // namespace ZELM::QTX
