/*
 * Connects the finder interface with the deisotoping engine. Settings are copied and completed
 * first; a detection then checks its input, lets the engine write into the stored result and
 * translates the engine's code, and the result is delivered on request. The form for profiles is a
 * wrapper that calls the form for peak lists with an empty list. The engine stays from one
 * detection to the next, but is not part of a copy.
 */
#include "qtx/isotopepatterns/KIRN2Imp.h"

#include <limits>
#include <utility>

#include "qtx/isotopepatterns/internal/Deisotoping.h"
#include "qtx/kirn/internal/PatternDelivery.h"
#include "qtx/peakfinding/internal/SpectrumBackground.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Engine = CDeisotoping<double, double>;

// Translate searches this table. A code of the engine that has no row here reaches the host as
// KIRN2_UNSPECIFIED_BUG.
constexpr std::pair<Engine::E_ERRORCODES, CQTXError::ERRORCODES> kCodes[] = {
    {Engine::DEISOTOPING_OK, CQTXError::QTX_OK},
    {Engine::NO_ISOTOPE_PATTERN, CQTXError::KIRN2_ISOTOPE_PATTERN},
    {Engine::NO_CALIBRATOR, CQTXError::KIRN2_CALIBRATOR_MISSING},
    {Engine::PEAK_PICKING_FAILED, CQTXError::KIRN2_INTERNAL_PEAK_PICKING_FAILED},
    {Engine::PEAKLIST_UNREADABLE, CQTXError::KIRN2_ALLOCATION_PROBLEM},
    {Engine::MZRANGE_EMPTY, CQTXError::KIRN2_MZRANGE_IS_NONSENSE},
    {Engine::MZRANGE_TOO_SMALL, CQTXError::KIRN2_MZRANGE_SPECTRUM_TOOSMALL},
    {Engine::CHARGE_DETERMINATION_FAILED, CQTXError::KIRN2_CHARGE_DETERMINATION_FAILED},
    {Engine::UNSUPPORTED_INSTRUMENT, CQTXError::KIRN2_UNSUPPORTED_INSTRUMENT},
    {Engine::PEAKLIST_EMPTY, CQTXError::KIRN2_PEAKLIST_MZ_MISSING},
    {Engine::INTENSITIES_MISSING, CQTXError::KIRN2_PEAKLIST_INTENSITY_MISSING},
    {Engine::WIDTHS_MISSING, CQTXError::KIRN2_PEAKLIST_WIDTH_MISSING},
    {Engine::SNRATIOS_MISSING, CQTXError::KIRN2_PEAKLIST_SN_MISSING},
};

CQTXError::ERRORCODES Translate(Engine::E_ERRORCODES code) {
  for (const auto& [ofEngine, ofLibrary] : kCodes) {
    if (ofEngine == code) return ofLibrary;
  }
  return CQTXError::KIRN2_UNSPECIFIED_BUG;
}

}  // namespace

CKIRN2Imp::CKIRN2Imp() = default;
CKIRN2Imp::~CKIRN2Imp() = default;

// The copy takes settings and result, so a result can be fetched from it at once. Its engine is
// made by its own first detection.
CKIRN2Imp::CKIRN2Imp(const CKIRN2Imp& other)
    : CFinderBaseImp(other), m_parameter(other.m_parameter), m_result(other.m_result) {}

CKIRN2Imp& CKIRN2Imp::operator=(const CKIRN2Imp& other) {
  m_parameter = other.m_parameter;
  m_result = other.m_result;
  return *this;
}

void CKIRN2Imp::SetParameter(const CParameter& parameter, int& error) {
  // This error stands unless the class matches, and the former settings then stay.
  error = CQTXError::KIRN_WRONG_PARAMETERCLASS;
  const CKirn2Parameter* own = AsExactly<CKirn2Parameter>(parameter);
  if (own == nullptr) return;
  m_parameter = *own;
  // The settings are already replaced when the defaults fail.
  error =
      m_parameter.Set_Defaults() ? CQTXError::QTX_OK : CQTXError::KIRN_PARAMETER_INIT_CALIBRATOR;
}

void CKIRN2Imp::Detect(std::vector<double>* mzValues, std::vector<double>* intensities,
                       int& error) {
  CQTXError::ERRORCODES code = CQTXError::KIRN_DATAVECTORS;
  // Surplus intensities are allowed and ignored. The upper limit keeps point numbers within an
  // int.
  if (mzValues != nullptr && intensities != nullptr && !mzValues->empty() &&
      mzValues->size() <= intensities->size() &&
      mzValues->size() <= std::numeric_limits<int>::max()) {
    // Left empty so that the peaks are picked from the profile; the list is dropped afterwards.
    boost::shared_ptr<CBasePeakFinderResult> peakList;
    Detect(mzValues->data(), intensities->data(), static_cast<unsigned int>(mzValues->size()),
           peakList, code);
  }
  error = code;
}

void CKIRN2Imp::Detect(double* mzValues, double* intensities, unsigned int count,
                       boost::shared_ptr<CBasePeakFinderResult>& peakList,
                       CQTXError::ERRORCODES& error) {
  // Peaks are picked, and patterns subtracted, by the number of the point.
  const bool isComplete = mzValues == nullptr || HasAllPoints(m_parameter, {mzValues, count});
  // Only a given peak list makes up for missing points. Without one there would be nothing to pick
  // from by point number.
  if (!isComplete && !peakList) {
    error = CQTXError::QTX_ARRAYSIZE;
    return;
  }
  // Without intensities the engine works on the list alone, and the caller's profile is not
  // changed.
  if (!isComplete) intensities = nullptr;
  if (!m_engine) m_engine = std::make_unique<Engine>();
  error =
      Translate(m_engine->Detect(mzValues, intensities, count, peakList, m_parameter, m_result));
}

void CKIRN2Imp::GetResult(CResult& result, int& error) {
  error = DeliverPatterns(m_result, result);
}

void CKIRN2Imp::PreparePointDetect(std::vector<double>*, std::vector<double>*, int& error) {
  error = CQTXError::QTX_NO_IMPLEMENTATION;
}

bool CKIRN2Imp::PointDetect(double, CResult&, int& error) {
  error = CQTXError::QTX_NO_IMPLEMENTATION;
  return false;
}

}  // namespace ZELM::QTX
