/*
 * Prepares a run for peak detection in two independent steps. The first lets a processor compute a
 * baseline for the whole run, on an axis whose accuracy comes from one spectrum. The second
 * completes the points of a single spectrum, shifts the calibrator to match and drives a finder
 * through parameter, detection and result. Both stop at the first error and return its code.
 */
#include "qtx/chromatography/internal/RunPreparation.h"

#include "qtx/spectraseq/SpectraSeqProc.h"
#include "qtx/spectraseq/internal/CompletePoints.h"

namespace ZELM::QTX::internal {

int ComputeRunBackground(const ISpectraSeqAccess& run, const WidthDefinition<double>& accuracy,
                         IProgressEvent* progress, IRequest* request, CSpectraSeqData& background) {
  CSpectraSeqData data(&run, 0);
  std::vector<double> times, x, y;
  run.Load_tValues(times);
  for (unsigned int i = 0; i < times.size() && x.empty(); ++i) {
    // A failed load may leave points behind, so they are cleared and the search goes on to the
    // next spectrum.
    if (run.Load_Spectrum(i, x, y) != CQTXError::QTX_OK) x.clear();
  }
  if (x.empty()) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  // A first spectrum from mass 200 to 1800 gives the accuracy at mass 1000.
  data.Set_MassAccuracy(accuracy.AtMass(0.5 * (x.front() + x.back())));

  constexpr double kNoiseFactor = 2.0;  // six standard deviations above the level
  CHierarchBaseLineParameter settings;
  if (request != nullptr) settings.Set_IRequest(request);
  if (progress != nullptr) settings.Set_IProgressEvent(progress);
  settings.Set_CalcMode(CHierarchBaseLineParameter::INTENSITIES_AND_ROUGHNESS);
  settings.Set_NoiseFactor(kNoiseFactor);

  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  const CSpectraSeqProc processor(CSpectraSeqProc::HIERARCH_BASELINE, settings, error);
  if (error == CQTXError::QTX_OK) processor.ProcessData(data, error);
  if (error != CQTXError::QTX_OK) return error;
  const CSpectraSeqData& result = processor.GetResult(error);
  if (error != CQTXError::QTX_OK) return error;
  // Assigned after the last check, so an earlier error leaves the caller's background untouched.
  background = result;
  if (progress != nullptr) progress->Set_ProgressValue(1.0);
  return error;
}

int FindPeaksOfSpectrum(CFinderBase& finder, const CCalibrator& calibrator,
                        CBaseFinderParameter& parameter, std::vector<double>* masses,
                        std::vector<double>* intensities, CResult& peaks) {
  CCalibrator ofPoints = calibrator;
  if (masses != nullptr && intensities != nullptr) {
    const int first = CompletePoints(calibrator, *masses, *intensities);
    // The offset goes into a copy, so the caller's calibrator stays usable for the next spectrum.
    ofPoints.SetIndexOffset(ofPoints.GetIndexOffset() + first);
  }
  parameter.Set_Calibrator(ofPoints);
  int error = CQTXError::QTX_OK;
  finder.SetParameter(parameter, error);
  if (error == CQTXError::QTX_OK) finder.Detect(masses, intensities, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks, error);
  return error;
}

}  // namespace ZELM::QTX::internal
