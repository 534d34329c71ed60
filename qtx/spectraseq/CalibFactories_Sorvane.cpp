#include <cmath>
#include <memory>
#include <numeric>

#include "qtx/calibration/CalibFactories.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"
#include "qtx/spectraseq/SpectraSeqFilterResult.h"

namespace ZELM::QTX {
namespace {

// Fits the law to the masses of the data points, with index 0 at the delay.
bool FitAxis(const std::vector<double>& masses, double delay, CCalibrator& calibrator) {
  constexpr int kQuadraticBaseMode = 2;
  std::vector<int> indices(masses.size());
  std::iota(indices.begin(), indices.end(), 0);
  calibrator.SetCalibConstants(CTOFCalibrationConstants(delay, 1.0, 0.0, 1.0, 0.0));
  return calibrator.Calibrate(indices, masses, kQuadraticBaseMode);
}

// The first mass must not lie further before index 0 than the delay allows, which is moved once.
bool FindAxis(const std::vector<double>& masses, CCalibrator& calibrator) {
  if (!FitAxis(masses, 0.0, calibrator)) return false;
  const double first = calibrator.MassToDIndex(masses[0]);
  if (first >= -1.0) return true;
  const double delay = 2.0 - std::trunc(first);
  return FitAxis(masses, delay, calibrator) && calibrator.MassToDIndex(masses[0]) >= -delay - 1.0;
}

}  // namespace

ICalibSerialization* ICalibSerializationCompatibilityFactory::CreateSorvaneTof(
    Vector& masses, Vector& intensities) const {
  if (intensities.size() < masses.size()) return nullptr;
  Vector x, y;
  for (std::size_t i = 0; i < masses.size(); ++i) {
    if (!(masses[i] > 0.0)) continue;
    x.push_back(masses[i]);
    y.push_back(intensities[i]);
  }
  auto calibrator = std::make_unique<CCalibrator>();
  if (!FindAxis(x, *calibrator)) return nullptr;

  CSpectraSeqOpParameter settings;
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  settings.Set_SpectrumMode(CSpectraSeqOpParameter::INTERPOLATED_ON_GRID);
  settings.Set_Calibrator(*calibrator);
  CSpectrumDataParameter spectrum;
  spectrum.Set_Calibrator(*calibrator);
  spectrum.Set_Scaling(1.0);

  int error = CQTXError::QTX_OK;
  CFilterBase filter(CFilterBase::SPECTRA_SEQ_OP, settings, error);
  CSpectraSeqFilterResult resampled;
  if (error == CQTXError::QTX_OK) filter.Filter(&x, &y, spectrum, error);
  if (error == CQTXError::QTX_OK) filter.GetResult(resampled, error);
  if (error != CQTXError::QTX_OK) return nullptr;
  resampled.Get_XValues(masses);
  resampled.Get_YValues(intensities);
  resampled.Get_Calibrator(*calibrator);
  return calibrator.release();
}

}  // namespace ZELM::QTX
