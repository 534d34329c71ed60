/*
 * Turns the peak lists of many spots into one KWB correction and reports how well it fits. Raw
 * lists are converted to ascending mass lists, which GenerateFromMassLists passes to one
 * generation, or to two when only the best spots shall count. Between the two, the spots are
 * ranked by the error that the first result leaves in them, so LocalErrors must run before the
 * second generation replaces m_KWBData. The settings are shared members and have to be set
 * beforehand, while the log grows through all steps and is written out at the end.
 */
#include "qtx/recalibration/KWBPolynomial.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/recalibration/internal/kwb/KWBFit.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kNoError = 0x1p1023;  // of a spot without signals, which ranks last

constexpr unsigned int kLowestOrder = 4, kHighestOrder = 19;

// A TOF2 calibrator as one of the first generation; any other as it is.
CCalibrator FirstGeneration(const CCalibrator& calibrator) {
  // The caller's calibrator is not changed. A second-generation type that is not plain is taken to
  // hold temperature-compensated constants.
  const int type = calibrator.GetStrategyID();
  if (!IsSecondGenerationTOF(type)) return calibrator;
  if (IsPlainTOF(type)) return CCalibrator(PlainTOFConstants(calibrator));
  CTOF2TemperatureCompensatedCalibrationConstants constants;
  calibrator.GetCalibConstants(&constants);
  return CCalibrator(CTOFTemperatureCompensatedCalibrationConstants(constants));
}

}  // namespace

CKWBPolynomial::CKWBPolynomial() {
  m_log.Line(
      "# QTXVersion 1.5.60.0\n# Number 1.5\n# Masterbuild 1_5_60_0\n# Platform Linux\n"
      "# Compiler " __VERSION__ "\n");
}

void CKWBPolynomial::Set_Order(unsigned int order) {
  // Out-of-range orders are moved to the nearest limit: 2 becomes 4, and 25 becomes 19. The flag
  // then makes Set_Criteria leave the order alone.
  m_settings.order = std::clamp(order, kLowestOrder, kHighestOrder);
  m_isOrderSet = true;
}

bool CKWBPolynomial::Set_InitialMassErrorPPM(double ppm) {
  // Zero, negative values and NaN fail the comparison, and the earlier value stays.
  if (ppm > 0.0) m_settings.initialErrorPPM = ppm;
  return ppm > 0.0;
}

void CKWBPolynomial::Set_IterationMode(ITERATION_MODE mode, unsigned int spots) {
  m_iterationMode = mode;
  m_bestSpots = spots;
}

void CKWBPolynomial::Set_Criteria(unsigned int order, double searchTolerancePPM, double massWindow,
                                  unsigned int minSpots, unsigned int minSignalsPerSpot,
                                  unsigned int minSignalsInFit, bool searchC2) {
  // An order from Set_Order has priority. Here only the upper limit is applied, so an order below
  // 4 is kept.
  if (!m_isOrderSet) m_settings.order = std::min(order, kHighestOrder);
  m_settings.searchTolerancePPM = searchTolerancePPM;
  m_settings.massWindow = massWindow;
  m_settings.minSpots = minSpots;
  m_settings.minSignalsPerSpot = minSignalsPerSpot;
  m_settings.minSignalsInFit = minSignalsInFit;
  m_settings.searchesC2 = searchC2;
}

unsigned int CKWBPolynomial::Get_MinSignalsPerSpot(ID_DEVICE device) const {
  // Relies on the first four devices having consecutive numbers; a new device numbered between
  // them would get 40 too.
  if (BRIMMEL_QZ <= device && device <= BRIMMEL_ZEV) return 40;
  return device == TARSYN ? 7 : device == BRIMMEL_FEW_SIGNALS ? 5 : 1;
}

void CKWBPolynomial::Set_CheckMassDistance(bool isOn, double startMass, double lowMass,
                                           double highMass, double maxGapLow, double maxGapMid,
                                           double maxGapHigh) {
  // The reset comes first, so that switching the check off also drops earlier gaps.
  m_settings.gaps.reset();
  if (isOn) m_settings.gaps = {startMass, lowMass, highMass, maxGapLow, maxGapMid, maxGapHigh};
}

void CKWBPolynomial::Set_PathInfo(const std::string& directory, const std::string& extension) {
  m_grid.directory = directory;
  m_grid.extension = extension;
}

void CKWBPolynomial::Get_KWBPolynomial(double& lowMass, double& highMass, unsigned int& order,
                                       Vector& coefficients) const {
  lowMass = m_polynomial.low;
  highMass = m_polynomial.high;
  // The order comes from the settings, whereas the range and the coefficients come from the
  // polynomial.
  order = m_settings.order;
  coefficients = m_polynomial.coefficients;
}

void CKWBPolynomial::Get_TOFCoefficients(double& c0, double& c2) const {
  c0 = m_c0;
  c2 = m_c2;
}

void CKWBPolynomial::Get_MeanSpotError(double& mean, double& min, double& max) const {
  mean = m_spotErrors.mean;
  min = m_spotErrors.min;
  max = m_spotErrors.max;
}

CQTXError::ERRORCODES CKWBPolynomial::GenerateFromRawLists(
    ID_DEVICE device, const std::vector<Vector>& rawLists,
    const std::vector<Vector>& intensityLists, const std::vector<CCalibrator*>& calibrators,
    const Vector& referenceMasses, double, std::string& message) {
  const std::size_t count = rawLists.size();
  // Too few calibrators end the call at once, without a message or files. Other mismatches only
  // clear doSizesMatch, which travels on with the input.
  if (calibrators.size() < count) {
    m_log.Line("ERROR: Sizes(Cal) do not match !");
    return CQTXError::KWBPOLYNOMIAL_DATASIZEMISMATCH;
  }
  // There is one spot for each list from the start, so a spot that is left out stays as an empty
  // entry and the positions still agree with the lists.
  Input input = {device, Spots(count), referenceMasses,
                 calibrators.size() == count && intensityLists.size() == count};
  // NaN has no place in an ordering, so it must be gone before the sort.
  std::erase_if(input.references, [](double mass) { return !std::isfinite(mass); });
  std::ranges::sort(input.references);

  Vector masses;
  for (std::size_t i = 0; i < count && input.doSizesMatch; ++i) {
    CalibrantSpot& spot = input.spots[i];
    spot.index = i;
    if (calibrators[i] == nullptr) continue;
    // Intensities may outnumber the flight times but not fall short of them, because they are
    // looked up below by the row of the peak. The first short list ends the loop.
    input.doSizesMatch = intensityLists[i].size() >= rawLists[i].size();
    spot.calibrator = FirstGeneration(*calibrators[i]);
    if (!input.doSizesMatch || spot.calibrator->RawToMass(rawLists[i], masses) != CQTXError::QTX_OK)
      continue;
    spot.calibrator
        ->ClearCalibrationError();  // a peak without a mass has 0, and meets no calibrant
    // Going through the sorted row numbers keeps each intensity with its mass: masses 900, 700,
    // 800 are taken as rows 1, 2, 0.
    for (const unsigned int k : SortedRows(masses, SortDirection::kAscending)) {
      spot.masses.push_back(masses[k]);
      spot.intensities.push_back(intensityLists[i][k]);
    }
  }
  return GenerateFromMassLists(input, message);
}

CQTXError::ERRORCODES CKWBPolynomial::GenerateFromMassLists(const Input& input,
                                                            std::string& message) {
  SpotErrors errors;
  if (m_iterationMode == ALL_SPOTS) {
    const ERRORCODES result = GenerateFromMassListsInternal(input, message, errors);
    // The assignment inside the call replaces whatever message the generation left, for the caller
    // as well as for the report.
    return Finish(result, message = result == CQTXError::QTX_OK ? "KWB OK !\n" : "KWB FAILURE !\n");
  }
  // Runs one generation and logs its outcome. After a failure only the log is written, and the
  // callers below return without Finish, so the message of the generation itself reaches the user.
  const auto generate = [&](const char* ordinal, const Input& spots) {
    const ERRORCODES result = GenerateFromMassListsInternal(spots, message, errors);
    if (result == CQTXError::QTX_OK) {
      m_log.Line(ordinal, " iteration OK");
    } else {
      m_log.Line(ordinal, " iteration of Generate failed (", int{result}, ") !");
      WriteFile(".log", m_log);
    }
    return result;
  };
  if (const ERRORCODES result = generate("First", input); result != CQTXError::QTX_OK)
    return result;
  // The ranking uses the correction in m_KWBData from the first generation. The new input holds
  // copies of the chosen spots, best first, and the same references.
  const Input best = {input.device, BestSpots(input, LocalErrors(input, errors)), input.references};
  if (const ERRORCODES result = generate("Second", best); result != CQTXError::QTX_OK)
    return result;
  // By now both errors and m_KWBData belong to the second generation, so the indices refer to
  // best.spots and no longer to the input.
  ReportBestSpots(LocalErrors(best, errors), errors);

  // With 8 spots asked for and only 6 that had calibrants, the result is a failure, although the
  // second generation has succeeded.
  if (best.spots.size() >= m_bestSpots) return Finish(CQTXError::QTX_OK, message = "KWB OK !\n");
  m_log.Line("Not enough lists: ", best.spots.size(), " (", m_bestSpots, " required)");
  return Finish(CQTXError::KWBPOLYNOMIAL_NOSPFAILED,
                message = "Not enough lists !\nKWB FAILURE !\n");
}

// How well the polynomial corrects each of the spots that had a part in it.
CKWBPolynomial::SpotErrors CKWBPolynomial::LocalErrors(const Input& input,
                                                       const SpotErrors& errors) {
  const bool hasOwnCriteria = m_iterationMode == BEST_SPOTS_OWN_CRITERIA;
  // Only own criteria bring the configured window and tolerance into the ranking; otherwise these
  // fixed values apply, whatever the device has set.
  const double tolerance = hasOwnCriteria ? m_settings.massWindow : 0.2;
  const double startErrorPPM = hasOwnCriteria ? m_settings.searchTolerancePPM : 2000.0;
  SpotErrors localErrors(errors.size());
  for (std::size_t i = 0; i < errors.size(); ++i) {
    // A spot without a part in the fit keeps its default entry, so that positions still match
    // those of the spots.
    if (errors[i].count == 0) continue;
    int result = 0;
    localErrors[i] = CalcSpotError(m_settings, input.spots[i], input.references, m_KWBData,
                                   tolerance, startErrorPPM, result);
    m_log.Line("resCalib(", i, ")=", result);
  }
  return localErrors;
}

// The best first. Few calibrants are easily met, so a spot that lacks many comes behind those that
// show the whole series.
CKWBPolynomial::Spots CKWBPolynomial::BestSpots(const Input& input, const SpotErrors& localErrors) {
  m_log.Line("List of local error:");
  Vector errors;
  double smallest = kNoError, largest = 0.0;
  std::size_t measured = 0;
  for (const SpotError& error : localErrors) {
    if (error.count > 0) {
      m_log.Line(errors.size(), " n=", error.count, " error=", error.ppm);
      smallest = std::min(smallest, error.ppm);
      largest = std::max(largest, error.ppm);
      ++measured;
    }
    // Spots without calibrants also get an entry, since the row numbers of the sort must be valid
    // indices into input.spots.
    errors.push_back(error.count > 0 ? error.ppm : kNoError);
  }
  m_log.Line("List of local error (end)\nLocal error (min,max) = ", smallest, " ", largest);

  // The iterator is dereferenced at once, so there has to be at least one entry.
  const unsigned int mostCalibrants =
      std::ranges::max_element(localErrors, {}, &SpotError::count)->count;
  // The integer half is exclusive: if the richest spot has 41 calibrants, 41 / 2 is 20 and a spot
  // needs at least 21, besides the minimum of the criteria.
  const auto isRich = [&](unsigned int i) {
    return localErrors[i].count >= m_settings.minSignalsPerSpot &&
           localErrors[i].count > mostCalibrants / 2;
  };
  std::vector<unsigned int> best = SortedRows(errors, SortDirection::kAscending);
  // The partition must be stable to keep the order by error within both groups. Errors 5, 3, 4
  // with counts 40, 10, 30 sort to rows 1, 2, 0; with a minimum of 30 or less, the rich ones move
  // ahead and give 2, 0, 1.
  std::ranges::stable_partition(best, isRich);
  // Rich spots have calibrants and those without any sort last, so cutting at the number of
  // measured spots drops just the empty ones.
  best.resize(std::min<std::size_t>(measured, m_bestSpots));
  // These two numbers are only logged and have no influence on the choice. The half here is that
  // of the richest chosen spot.
  unsigned int halfCount = 0;
  for (const unsigned int i : best) halfCount = std::max(halfCount, localErrors[i].count / 2);
  const auto rich =
      std::ranges::count_if(best, [&](unsigned int i) { return localErrors[i].count > halfCount; });
  m_log.Line("bPeakSizeCriterion=", rich == std::ssize(best), "  iSizeMax=", halfCount,
             " iSizeMax50=", rich);

  Spots spots;
  m_log.Line("Used Spots (index):");
  for (const unsigned int i : best) {
    m_log.Line(i);
    spots.push_back(input.spots[i]);
  }
  m_log.Line("Used Spots (end)");
  return spots;
}

// Their local errors become the errors of the result.
void CKWBPolynomial::ReportBestSpots(const SpotErrors& localErrors, const SpotErrors& errors) {
  m_log.Line("List of local error:");
  double sumOfErrors = 0.0, sumOfCounts = 0.0;
  for (std::size_t i = 0; i < localErrors.size(); ++i) {
    m_log.Line(i, " nCalib=", localErrors[i].count, " error=", localErrors[i].ppm,
               "  nSize=", errors[i].count);
    sumOfErrors += localErrors[i].ppm;
    sumOfCounts += localErrors[i].count;
  }
  m_log.Line("List of local error (end)");
  const auto [best, worst] = std::ranges::minmax(localErrors, {}, &SpotError::ppm);
  const auto [poorest, richest] = std::ranges::minmax(localErrors, {}, &SpotError::count);
  // Each spot has the same weight in the mean, however many calibrants it has.
  m_spotErrors = {sumOfErrors / localErrors.size(), best.ppm, worst.ppm};

  m_resultText.SetPrecision(4);
  for (LogText* text : {&m_log, &m_resultText}) {
    text->Line("Local error (average,min,max) = ", m_spotErrors.mean, " ", best.ppm, " ",
               worst.ppm);
    // The density is the mean count relative to the highest: counts of 40, 30 and 20 give 30 / 40
    // = 0.75.
    text->Line("Local size  (density,min,max) = ", sumOfCounts / localErrors.size() / richest.count,
               " ", poorest.count, " ", richest.count);
  }
}

// Hands the result back unchanged, so that a caller can report and return in one statement.
CQTXError::ERRORCODES CKWBPolynomial::Finish(ERRORCODES result, const std::string& message) {
  for (LogText* text : {&m_log, &m_resultText}) {
    text->Line("ResultMessage: ", message, "ResultValue = ", int{result},
               result == CQTXError::QTX_OK ? "  (OK)" : " (FAILURE)");
  }
  WriteFile(".out", m_resultText);
  WriteFile(".log", m_log);
  return result;
}

void CKWBPolynomial::WriteFile(const char* suffix, const LogText& text) const {
  if (m_writesFiles) OpenForWriting(m_settings.FileName("KWBPoly", suffix).c_str()) << text.Text();
}

}  // namespace ZELM::QTX
