#include "qtx/chromatography/internal/RunPreparation.h"

#include <cmath>
#include <cstdint>

#include "qtx/spectraseq/SpectraSeqProc.h"
#include "qtx/spectraseq/internal/LeftOutZeros.h"

namespace ZELM::QTX::internal {
namespace {

// Peak finders count data points, and exports leave out those that are zero. When the masses lie on
// the axis of the calibrator, but not one after the other from its beginning, this gives the whole
// spectrum.
bool FillAxis(const CCalibrator& calibrator, const std::vector<double>& masses,
              const std::vector<double>& intensities, std::vector<double>& allMasses,
              std::vector<double>& allIntensities) {
  constexpr double kMostPoints = 1e7;
  if (masses.empty() || masses.size() != intensities.size()) return false;
  const double last = calibrator.MassToDIndex(masses.back());
  if (!(last < kMostPoints) || std::llround(last) + 1 <= std::ssize(masses)) return false;
  const std::vector<std::int64_t> points = PointsOnAxis(calibrator, masses);
  if (points.empty() || points.front() < 0) return false;

  allIntensities.assign(points.back() + 1, 0.0);
  for (std::size_t k = 0; k < points.size(); ++k) allIntensities[points[k]] = intensities[k];
  return calibrator.IndexToMass(0, static_cast<int>(points.back()), allMasses) ==
             CQTXError::QTX_OK &&
         allMasses.size() == allIntensities.size();
}

}  // namespace

int ComputeRunBackground(const ISpectraSeqAccess& run, const WidthDefinition<double>& accuracy,
                         IProgressEvent* progress, IRequest* request, CSpectraSeqData& background) {
  CSpectraSeqData data(&run, 0);
  std::vector<double> times, x, y;
  run.Load_tValues(times);
  for (unsigned int i = 0; i < times.size() && x.empty(); ++i) {
    if (run.Load_Spectrum(i, x, y) != CQTXError::QTX_OK) x.clear();
  }
  if (x.empty()) return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  data.Set_MassAccuracy(accuracy.AtMass(0.5 * (x.front() + x.back())));

  constexpr double kNoiseFactor = 2.0;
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
  background = result;
  if (progress != nullptr) progress->Set_ProgressValue(1.0);
  return error;
}

int FindPeaksOfSpectrum(CFinderBase& finder, const CCalibrator& calibrator,
                        CBaseFinderParameter& parameter, std::vector<double>* masses,
                        std::vector<double>* intensities, CResult& peaks) {
  parameter.Set_Calibrator(calibrator);
  int error = CQTXError::QTX_OK;
  finder.SetParameter(parameter, error);
  std::vector<double> allMasses, allIntensities;
  if (masses != nullptr && intensities != nullptr &&
      FillAxis(calibrator, *masses, *intensities, allMasses, allIntensities)) {
    masses = &allMasses;
    intensities = &allIntensities;
  }
  if (error == CQTXError::QTX_OK) finder.Detect(masses, intensities, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks, error);
  return error;
}

}  // namespace ZELM::QTX::internal
