#include <cmath>
#include <iostream>
#include <optional>

#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/datainput/DataInput.h"
#include "qtx/datainput/IoTOF.h"
#include "qtx/datainput/internal/ReaderOutput.h"
#include "qtx/datainput/internal/TextReader.h"
#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using UNSUPPORTED::CIoTOF;

template <class... Outputs>
std::optional<CIoTOF> Load(const char* folder, const char* processing, bool raw, bool real,
                           const Outputs*... outputs) {
  if (AnyIsNull(folder, processing, outputs...)) return std::nullopt;
  CIoTOF spectrum(".\\", ".\\", folder, processing);
  if (spectrum.LoadSpec(raw, real) != CQTXError::QTX_OK) return std::nullopt;
  return spectrum;
}

CTOFCalibrationConstants FlightTimeConstants(const CIoTOF& spectrum) {
  return {static_cast<double>(SaturatingCast<int>(spectrum.m_dDelay)), spectrum.m_dDW,
          spectrum.m_dML2, spectrum.m_dML1, spectrum.m_dML3};
}

CCalibrator CyclotronCalibrator(const CIoTOF& spectrum) {
  CICRCalibrationConstants constants;
  constants.m_nCalibMode = spectrum.m_nCalmet;
  constants.m_dML3 = spectrum.m_dML3;
  constants.m_dML2 = spectrum.m_dML2;
  constants.m_dML1 = spectrum.m_dML1;
  constants.m_bTilt = spectrum.m_nTilt != 0;
  constants.m_nTD = spectrum.m_nTD;
  constants.m_nDM = spectrum.m_nDM;
  constants.m_dFRLow = spectrum.m_dFRLow;
  constants.m_dSWh = spectrum.m_dSWh;
  return CCalibrator(constants);
}

// The number of points up to the lowest frequency that was acquired.
int PointsAcquired(const CIoTOF& spectrum, CCalibrator calibrator) {
  const double highestMass = spectrum.m_dML1 / (spectrum.m_dFRLow + spectrum.m_dML2);
  const int last = calibrator.MassToIndex(highestMass);
  const bool isInside = std::isfinite(highestMass) && highestMass >= calibrator.IndexToMass(0) &&
                        calibrator.GetCalibrationError() == CQTXError::QTX_OK && last >= 0 &&
                        last < spectrum.m_nTD;
  return isInside ? last + 1 : spectrum.m_nTD;
}

}  // namespace

int get_ANYbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator, bool raw) {
  auto spectrum = Load(folder, processing, raw, true, masses, intensities, calibrator);
  if (!spectrum) return CQTXError::TESTIO_FILEOPEN;
  const CCalibrator stored = ParseCalibrator(spectrum->m_sQTXCal).value_or(CCalibrator());
  FillMasses(stored, spectrum->m_nTD, *masses);
  *intensities = std::move(spectrum->m_vIntensities);
  return HandOver(stored, calibrator);
}

int get_TOFbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator, bool, bool raw) {
  auto spectrum = Load(folder, processing, raw, true, masses, intensities, calibrator);
  if (!spectrum) return CQTXError::TESTIO_FILEOPEN;
  UNSUPPORTED::CoTransRecTOF record;
  spectrum->FillTransRec(record);
  spectrum->CalcMassVector(UNSUPPORTED::CCoTransTOF(record));
  *masses = std::move(spectrum->m_vMasses);
  *intensities = std::move(spectrum->m_vIntensities);
  return HandOver(CCalibrator(FlightTimeConstants(*spectrum)), calibrator);
}

int get_FTMSbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                    std::vector<double>* intensities, CCalibrator** calibrator, bool raw,
                    bool real) {
  auto spectrum = Load(folder, processing, raw, real, masses, intensities, calibrator);
  if (!spectrum) return CQTXError::TESTIO_FILEOPEN;
  const CCalibrator cyclotron = CyclotronCalibrator(*spectrum);
  std::cout << cyclotron << '\n';
  const int count =
      !raw && spectrum->m_nDM == 1 ? PointsAcquired(*spectrum, cyclotron) : spectrum->m_nTD;
  FillMasses(cyclotron, count, *masses);
  *intensities = std::move(spectrum->m_vIntensities);
  intensities->resize(count);
  return HandOver(cyclotron, calibrator);
}

// Here ML1 and ML2 are the first and the last mass.
int get_PSDbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator) {
  auto spectrum = Load(folder, processing, false, true, masses, intensities, calibrator);
  if (!spectrum) return CQTXError::TESTIO_FILEOPEN;
  const CCalibrator even(CLinearCalibrationConstants(
      spectrum->m_dML1, StepBetween(spectrum->m_dML1, spectrum->m_dML2, spectrum->m_nTD)));
  FillMasses(even, spectrum->m_nTD, *masses);
  masses->front() = spectrum->m_dML1;  // also of a single point, which gives no calibration
  *intensities = std::move(spectrum->m_vIntensities);
  return HandOver(even, calibrator);
}

}  // namespace ZELM::QTX
