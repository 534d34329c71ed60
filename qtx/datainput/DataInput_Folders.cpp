/*
 * Turns a spectrum folder into masses, intensities and a calibrator. Load checks the pointers and
 * lets a CIoTOF read the parameters and points; the get_ functions then build the calibrator for
 * one kind of instrument, compute masses where they return them, move the intensities out of the
 * spectrum and pass the calibrator on through HandOver. A folder that can't be loaded gives
 * TESTIO_FILEOPEN before an output is changed. get_RealPSDbyIoTOF also needs coefficient files,
 * and it has already filled its outputs when it reads them.
 */
#include <cmath>
#include <iostream>
#include <optional>

#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/PSDCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/calibration/VAULCalibrationConstants.h"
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

// A null pointer, a missing folder and unreadable data end in the same empty result, so callers
// have one test to make. The outputs are passed just for the null test and aren't written here.
template <class... Outputs>
std::optional<CIoTOF> Load(const char* folder, const char* processing, bool raw, bool real,
                           const Outputs*... outputs) {
  if (AnyIsNull(folder, processing, outputs...)) return std::nullopt;
  // The constructor can't return a status. A path that doesn't exist is remembered in the object,
  // and LoadSpec then refuses.
  CIoTOF spectrum(".\\", ".\\", folder, processing);
  if (spectrum.LoadSpec(raw, real) != CQTXError::QTX_OK) return std::nullopt;
  return spectrum;
}

// The delay loses its fraction, so 20000.9 counts as 20000. ML2 goes in ahead of ML1; both are
// doubles, so a swap would still compile.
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
  // With ML1 1e8, ML2 0 and FR_low 1e5 the highest mass is 1000. An FR_low of 0 makes it infinite,
  // and 9e9 puts it below the first mass; both cases keep the full count.
  const double highestMass = spectrum.m_dML1 / (spectrum.m_dFRLow + spectrum.m_dML2);
  const int last = calibrator.MassToIndex(highestMass);
  // A reported error or an index outside 0 to TD - 1 falls back to TD, so the result can't exceed
  // the number of points that were loaded.
  const bool isInside = std::isfinite(highestMass) && highestMass >= calibrator.IndexToMass(0) &&
                        calibrator.GetCalibrationError() == CQTXError::QTX_OK && last >= 0 &&
                        last < spectrum.m_nTD;
  return isInside ? last + 1 : spectrum.m_nTD;
}

// A count n and then n + extra coefficients, at least one.
std::optional<std::vector<double>> ReadCoefficients(TextReader& text, int extra) {
  // A missing number counts as -1, which stays below one coefficient with an extra of 0 or 1 and
  // so fails in the loop.
  const double count = std::trunc(text.Number().value_or(-1.0)) + extra;
  std::vector<double> coefficients;
  // Numbers are taken one at a time until the count is met or the text runs out. A count of
  // 2000000000 in a short file therefore fails without a large allocation.
  do {
    const auto coefficient = count >= 1.0 ? text.Number() : std::nullopt;
    if (!coefficient) return std::nullopt;
    coefficients.push_back(*coefficient);
  } while (coefficients.size() < count);
  return coefficients;
}

// The file holds the degree first: "1 0.5 1.25" gives the two coefficients 0.5 and 1.25. A file
// that can't be read is treated as an empty text and gives no result.
std::optional<std::vector<double>> ReadPolynomial(const std::string& fileName) {
  const std::string file = ReadTextFile(fileName.c_str()).value_or("");
  TextReader text(file);
  return ReadCoefficients(text, 1);
}

// A word and the full reflector value; then for each segment its coefficients, two numbers that are
// not needed, and its reflector value.
std::optional<std::vector<double>> ReadSegmentCoefficients(const std::string& fileName,
                                                           const CIoTOF& spectrum) {
  constexpr double kSameValue = 0.0001;
  const std::string file = ReadTextFile(fileName.c_str()).value_or("");
  TextReader text(file);
  text.Word();
  const auto fullValue = text.Number();
  // The negated comparison also refuses a NaN, which would pass a plain test for a larger
  // difference.
  if (!fullValue || !(std::abs(*fullValue - spectrum.m_dRefFull) <= kSameValue))
    return std::nullopt;
  // The first segment with the right reflector value wins. For a value of 15, "3 1 2 3 0 0 18" is
  // passed over and "2 0.5 1.25 0 0 15" gives 0.5 and 1.25. A damaged segment ends the search, as
  // the start of the next one is then unknown.
  while (auto coefficients = ReadCoefficients(text, 0)) {
    // The two conditions consume the unneeded numbers, and the third call reads the value.
    const auto value = text.Number() && text.Number() ? text.Number() : std::nullopt;
    if (!value) break;
    if (std::abs(*value - spectrum.m_dUrefl) < kSameValue) return coefficients;
  }
  return std::nullopt;
}

}  // namespace

int get_ANYbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator, bool raw) {
  auto spectrum = Load(folder, processing, raw, true, masses, intensities, calibrator);
  if (!spectrum) return CQTXError::TESTIO_FILEOPEN;
  // Calibration text that is absent or can't be parsed isn't an error: a default calibrator takes
  // its place and the call still succeeds.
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
  spectrum->m_vMasses = std::move(*masses);  // for its memory
  // The mass vector takes its length from the intensities, so these must still be in the spectrum
  // here and may be moved out afterwards.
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
  // The count is shortened just for processed data with DM equal to 1. DM can stand in both
  // parameter files, and the value from the processing file wins.
  const int count =
      !raw && spectrum->m_nDM == 1 ? PointsAcquired(*spectrum, cyclotron) : spectrum->m_nTD;
  FillMasses(cyclotron, count, *masses);
  *intensities = std::move(spectrum->m_vIntensities);
  // Cuts the intensities to the length of the masses, so that both vectors keep one entry per
  // point.
  intensities->resize(count);
  return HandOver(cyclotron, calibrator);
}

// Here ML1 and ML2 are the first and the last mass.
int get_PSDbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator) {
  auto spectrum = Load(folder, processing, false, true, masses, intensities, calibrator);
  if (!spectrum) return CQTXError::TESTIO_FILEOPEN;
  // The step spreads the points evenly from ML1 to ML2: 100 and 103 with four points give 100,
  // 101, 102, 103.
  const CCalibrator even(CLinearCalibrationConstants(
      spectrum->m_dML1, StepBetween(spectrum->m_dML1, spectrum->m_dML2, spectrum->m_nTD)));
  FillMasses(even, spectrum->m_nTD, *masses);
  masses->front() = spectrum->m_dML1;  // also of a single point, which gives no calibration
  *intensities = std::move(spectrum->m_vIntensities);
  return HandOver(even, calibrator);
}

int get_VAULbyIoTOF(const char* folder, const char* processing, std::vector<double>* intensities,
                    CCalibrator** calibrator, bool raw) {
  auto spectrum = Load(folder, processing, raw, true, intensities, calibrator);
  if (!spectrum) return CQTXError::TESTIO_FILEOPEN;
  CVAULCalibrationConstants constants;
  // The range of points is 0 to TD. No masses are filled for this instrument; the caller gets them
  // through the calibrator.
  constants.Set_MeasData(FlightTimeConstants(*spectrum), spectrum->m_dParent, spectrum->m_dTVaul, 0,
                         spectrum->m_nTD, false);
  *intensities = std::move(spectrum->m_vIntensities);
  return HandOver(CCalibrator(constants), calibrator);
}

int get_RealPSDbyIoTOF(const char* coefficientFolder, const char* folder, const char* processing,
                       std::vector<double>*, std::vector<double>* intensities,
                       CCalibrator** calibrator, int mode) {
  constexpr int kBySegment = 1, kByPolynomials = 2;
  constexpr double kReferenceOfPolynomials = 2465.2;
  // Tested ahead of loading, so an unknown mode leaves the outputs as they were.
  if (mode != kBySegment && mode != kByPolynomials) return CQTXError::TESTIO_FILEOPEN;
  // The coefficient folder joins the null test because a std::string is built from it further
  // down. The mass vector has no name here and is neither tested nor filled.
  auto spectrum = Load(folder, processing, false, true, coefficientFolder, intensities, calibrator);
  if (!spectrum) return CQTXError::TESTIO_FILEOPEN;
  *intensities = std::move(spectrum->m_vIntensities);
  // From here on the caller owns a PSD calibrator without constants. It stays in place, along with
  // the intensities, if the coefficients turn out to be unusable and IOTOF_LOADSPEC is returned.
  HandOver(CCalibrator(CCalibrationConstants::PSD), calibrator);

  const std::string path = coefficientFolder;
  const CTOFCalibrationConstants flightTime = FlightTimeConstants(*spectrum);
  CPSDCalibrationConstants constants;
  if (mode == kBySegment) {
    const auto coefficients = ReadSegmentCoefficients(path + "\\psd.coeff", *spectrum);
    if (!coefficients) return CQTXError::IOTOF_LOADSPEC;
    constants.Init(flightTime, *coefficients, spectrum->m_dRefFull, spectrum->m_dUrefl,
                   spectrum->m_dParent, 0, spectrum->m_nTD);
  } else {
    // Both polynomials are required; one file without the other gives IOTOF_LOADSPEC.
    const auto spc = ReadPolynomial(path + "\\spc.coeff"),
               ocp = ReadPolynomial(path + "\\ocp.coeff");
    if (!spc || !ocp) return CQTXError::IOTOF_LOADSPEC;
    constants.Init(flightTime, *spc, *ocp, spectrum->m_dRefFull, spectrum->m_dUrefl,
                   spectrum->m_dParent, kReferenceOfPolynomials, 0, spectrum->m_nTD);
  }
  (*calibrator)->SetCalibConstants(constants);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
