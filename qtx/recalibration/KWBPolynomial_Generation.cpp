// One generation of the polynomial: what it asks of its input, and how it reports and judges the
// result.

#include <algorithm>
#include <iomanip>

#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/recalibration/KWBPolynomial.h"
#include "qtx/recalibration/internal/kwb/KWBFit.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The answer steers three things in a generation: whether spots are recalibrated roughly before
// the fit, which criteria hold, and how fine the steps of the logged table are.
bool HasFewCalibrants(CKWBPolynomial::ID_DEVICE device) {
  return device == CKWBPolynomial::TARSYN || device == CKWBPolynomial::BRIMMEL_FEW_SIGNALS;
}

}  // namespace

// The result is stored and reported before Judge gives its verdict, so a polynomial that fails for
// too few spots or too large an error can still be read afterwards, while a refused input or a
// failed fit leaves an empty one.
CQTXError::ERRORCODES CKWBPolynomial::GenerateFromMassListsInternal(const Input& input,
                                                                    std::string& message,
                                                                    SpotErrors& errors) {
  // Cleared before the first return, or a refusal would leave the polynomial of an earlier run in
  // use.
  m_KWBData = {};
  m_polynomial = {};
  if (const ERRORCODES refusal = CheckInput(input); refusal != CQTXError::QTX_OK) return refusal;
  // Must precede the rough recalibration and the fit, as both are given m_settings.
  ChooseCriteria(input.device);

  Spots spots = input.spots;
  for (CalibrantSpot& spot : spots) {
    // Spots without a calibrator are passed over. One spot that cannot be recalibrated ends the
    // whole generation, with the same code as a failed fit.
    if (spot.calibrator && HasFewCalibrants(input.device) &&
        !RecalibrateRoughly(m_settings, input.references, spot)) {
      return CQTXError::KWBPOLYNOMIAL_SIMPLE_RECALIBRATION_FAILED;
    }
  }
  const auto result = KWBFit(m_settings, spots, input.references, m_log).Run();
  if (!result) return CQTXError::KWBPOLYNOMIAL_SIMPLE_RECALIBRATION_FAILED;

  m_polynomial = result->polynomial;
  m_c0 = result->c0;
  m_c2 = result->c2;
  // Mind the order: c2 stands before c0. The final true puts the polynomial to use, whatever Judge
  // says later.
  m_KWBData = {m_polynomial.coefficients, m_c2, m_c0, m_polynomial.low, m_polynomial.high, true};
  errors = result->spots;
  ReportPolynomial(input.device);
  if (m_settings.writeLevel >= KWBSettings::kWritesEverything) WriteSpotFiles(spots, errors);
  return Judge(errors, message);
}

CQTXError::ERRORCODES CKWBPolynomial::CheckInput(const Input& input) {
  std::vector<int> types;
  for (const CalibrantSpot& spot : input.spots) {
    if (spot.calibrator) types.push_back(spot.calibrator->GetStrategyID());
  }
  // The first calibrator sets the type that the others must share. An empty list counts as
  // NO_CALIBRATION, which keeps front() from being called on it.
  const int type = types.empty() ? CCalibrationConstants::NO_CALIBRATION : types.front();
  const bool isPlain = IsPlainTOF(type), isCompensated = IsTemperatureCompensatedTOF(type);
  // This is a range of enumerators, so a new device placed between the two bounds would count as a
  // Brimmel.
  const bool isBrimmel =
      BRIMMEL_QZ <= input.device && input.device <= BRIMMEL_FEW_SIGNALS && input.device != TARSYN;
  // Each condition is evaluated even if an earlier one holds, so none may rely on the rows above
  // it.
  const struct {
    bool fails;
    ERRORCODES code;
    const char* text;
  } checks[] = {
      {input.spots.empty(), CQTXError::KWBPOLYNOMIAL_NODATA, "Size is 0!"},
      {!input.doSizesMatch, CQTXError::KWBPOLYNOMIAL_DATASIZEMISMATCH, "Sizes do not match !"},
      {input.references.empty(), CQTXError::KWBPOLYNOMIAL_NOCALIBMASSES,
       "vector of reference masses empty !"},
      {type == CCalibrationConstants::NO_CALIBRATION, CQTXError::KWBPOLYNOMIAL_NOCALIBRATOR,
       "vector of calibrators empty !"},
      {std::ranges::count(types, type) != std::ssize(types),
       CQTXError::KWBPOLYNOMIAL_CALIBIDMISMATCH, "calib ID do not match !"},
      {!isPlain && !isCompensated, CQTXError::KWBPOLYNOMIAL_CALIBIDINVALID,
       "calib ID not valid for KWB"},
      {isCompensated && input.device != TARSYN, CQTXError::KWBPOLYNOMIAL_DEVICEANDCALIBIDMISMATCH1,
       "divice ID does not match (tarsyn) !"},
      {isPlain && !isBrimmel, CQTXError::KWBPOLYNOMIAL_DEVICEANDCALIBIDMISMATCH2,
       "divice ID does not match (Brimmel) !"},
  };
  // The first failing row decides. Without spots there is no calibrator either, but the code is
  // KWBPOLYNOMIAL_NODATA because that row comes first.
  for (const auto& [fails, code, text] : checks) {
    if (!fails) continue;
    m_log.Line("ERROR: ", text);
    return code;
  }
  return CQTXError::QTX_OK;
}

// The device goes before the mode: the devices with few calibrants and BRIMMEL_ANY_SIGNALS get
// their criteria whatever mode is set.
void CKWBPolynomial::ChooseCriteria(ID_DEVICE device) {
  constexpr double kShareOfSpotsInFit = 0.65;
  const unsigned int signals = Get_MinSignalsPerSpot(device);
  if (HasFewCalibrants(device)) {
    Set_Criteria(6, device == TARSYN ? 50.0 : 500.0, 0.3, 1, signals, 1, true);
    m_settings.projectsOnSeries = false;
  } else if (device == BRIMMEL_ANY_SIGNALS || m_iterationMode == ALL_SPOTS) {
    Set_Criteria(10, 300.0, 1.0, 15, signals, 5, true);
    m_settings.projectsOnSeries = true;
  } else if (m_iterationMode == BEST_SPOTS) {
    // Rounded down, but never to zero: 5 best spots give 3.25 and so 3 in the fit, and 1 gives
    // 0.65, which is raised to 1.
    const unsigned int inFit =
        std::max(1u, static_cast<unsigned int>(kShareOfSpotsInFit * m_bestSpots));
    Set_Criteria(10, 300.0, 1.0, m_bestSpots, signals, inFit, true);
    // Back to the default, so a limit set by the caller does not hold in this mode.
    m_settings.rmsLimit = KWBSettings().rmsLimit;
    m_settings.projectsOnSeries = false;
  } else if (m_iterationMode == BEST_SPOTS_OWN_CRITERIA) {
    // The criteria given by the caller stay, including their number of signals per spot; the one
    // for the device is not used.
    m_settings.projectsOnSeries = false;
  }
}

void CKWBPolynomial::ReportPolynomial(ID_DEVICE device) {
  constexpr int kEndOfTable = 10000;
  // A polynomial can leave the range of int, where a plain cast would be undefined.
  const auto row = [this](int mass) {
    m_log.Line(std::setw(6), mass, " ", std::setw(10),
               SaturatingCast<int>(m_polynomial.PPMAt(mass)));
  };
  m_log.Line("########## Start Values ####################\n  mass      value (ppm)");
  // One unit above the lower end, so that the whole number lies within the range: for a low of
  // 651.4 the row is at 652, not at 651.
  row(SaturatingCast<int>(m_polynomial.low + 1.0));
  // The table stops short of kEndOfTable even if the range goes on; the upper end gets its own row
  // after the loop.
  for (int mass = 0; mass < kEndOfTable; mass += HasFewCalibrants(device) ? 10 : 100) {
    if (m_polynomial.low < mass && mass < m_polynomial.high) row(mass);
  }
  row(SaturatingCast<int>(m_polynomial.high));
  m_log.Line("########## End Values ####################");

  m_resultText.SetPrecision(kDigits);
  m_resultText.Line("c2Value ", m_c2, "\nc0Value ", m_c0, "\norder ", m_settings.order);
  m_resultText.Line("minMass ", m_polynomial.low, "\nmaxMass ", m_polynomial.high);
  // These are the coefficients of the polynomial. The line c0 here is not the c0Value above, which
  // is a calibration constant.
  for (std::size_t k = 0; k < m_polynomial.coefficients.size(); ++k) {
    m_resultText.Line("c", k, " ", m_polynomial.coefficients[k]);
  }
  m_log.Line("##########  Start of polynom data  ####################\n", m_resultText.Text(),
             "##########   End of polynom data   ####################\n", std::string(55, '#'));
}

// Spots beyond the grid have no name, and the row and column 0.
void CKWBPolynomial::WriteSpotFiles(const Spots& spots, const SpotErrors& errors) const {
  std::ofstream results = OpenForWriting(m_settings.FileName("polResult").c_str());
  std::ofstream map = OpenForWriting(m_settings.FileName("polVis").c_str());
  // Stops at once if either file could not be opened, without any effect on the result of the
  // generation.
  for (std::size_t i = 0; i < spots.size() && results && map; ++i) {
    // The index is the place on the grid, whereas errors runs parallel to spots and goes by i.
    const std::size_t index = spots[i].index;
    const bool isOnGrid = m_grid.Has(index);
    results << m_grid.Name(index) << ' ' << errors[i].count << ' ' << errors[i].ppm << '\n';
    map << (isOnGrid ? m_grid.positions[index].RowNumber() : 0) << ' '
        << (isOnGrid ? m_grid.positions[index].column : 0) << ' ' << errors[i].ppm << ' '
        << errors[i].constants.m_dMassFactor << ' ' << errors[i].count << '\n';
  }
}

// The mean is that of the spots with enough signals, the extremes those of all that have any.
CQTXError::ERRORCODES CKWBPolynomial::Judge(const SpotErrors& errors, std::string& message) {
  m_spotErrors = {0.0, 1e10, 0.0};
  unsigned int used = 0;
  for (const SpotError& error : errors) {
    if (error.count > 0) {
      m_spotErrors.min = std::min(m_spotErrors.min, error.ppm);
      m_spotErrors.max = std::max(m_spotErrors.max, error.ppm);
    }
    // Such a spot is missing from the count as well, so a run of weak spots fails for too few
    // spots and not for its error.
    if (error.count < m_settings.minSignalsPerSpot) continue;
    m_spotErrors.mean += error.ppm;
    ++used;
  }
  // With no spot used the mean stays 0 and passes the limit below; only the check of the number of
  // spots can then fail.
  if (used > 0) m_spotErrors.mean /= used;
  m_log.Line("Error  mean=", m_spotErrors.mean, "  min=", m_spotErrors.min,
             "  max=", m_spotErrors.max, "  num=", used);

  ERRORCODES result = CQTXError::QTX_OK;
  message.clear();
  // Both checks run, so the message may hold two lines, but the code is that of the first failure.
  if (used < m_settings.minSpots) {
    result = CQTXError::KWBPOLYNOMIAL_NOSPFAILED;
    m_log.Line("Not enough spots: ", used, " (", m_settings.minSpots, " required)");
    message += "Not enough spots !\n";
  }
  // Written as a negation so that a mean that is not a number fails too.
  if (!(m_spotErrors.mean <= m_settings.rmsLimit)) {
    if (result == CQTXError::QTX_OK) result = CQTXError::KWBPOLYNOMIAL_RMSFAILED;
    m_log.Line("RMS too large: ", m_spotErrors.mean, " (", m_settings.rmsLimit, " required)");
    message += "RMS too large !\n";
  }
  if (result == CQTXError::QTX_OK) message = "KWB OK !\n";
  return result;
}

}  // namespace ZELM::QTX
