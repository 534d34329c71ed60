/*
 * Scales time-of-flight constants by a factor that follows from the temperatures of the sensors,
 * and stores them as text. Init() fills the members, derives the reference state from them and
 * then compensates; the flag m_bTempCompensated makes sure that the factor is applied once. The
 * model class supplies the modes, the scaling and the list of reference fields, so one template
 * serves both generations. At the end, the generations are converted into each other.
 */
#include "qtx/calibration/TemperatureCompensatedConstants.h"

#include <limits>
#include <utility>

#include "qtx/calibration/internal/ConstantsText.h"

namespace ZELM::QTX {

namespace internal {

namespace {

// The factor serves as a divisor too, so values near zero are refused along with NaN and infinity.
bool CanScale(double factor) { return std::isfinite(factor) && std::abs(factor) > 1e-8; }

}  // namespace

template <class Self, CCalibrationConstants::E_CALIB_CLASSES ClassID, class Model>
double TemperatureCompensated<Self, ClassID, Model>::Factor() const {
  if (!Model::Compensates(m_nCompensationMode)) return 1.0;
  // A mode that compensates without being ALL_SENSORS uses the first sensor alone. Otherwise the
  // number of coefficients decides how many temperatures are needed.
  const std::size_t sensors =
      m_nCompensationMode == Model::ALL_SENSORS ? m_vdTempCoefficient.size() : 1;
  for (const Vector* values : {&m_vdRefTemperature, &m_vdMeasTemperature, &m_vdTempCoefficient}) {
    if (values->size() < sensors) return std::numeric_limits<double>::quiet_NaN();
  }
  double ppm = 0.0;
  for (std::size_t i = 0; i < sensors; ++i) {
    // A reference of 20, a measured 25 and a coefficient of 40 give -200 ppm, thus a factor of
    // 0.9998.
    ppm += (m_vdRefTemperature[i] - m_vdMeasTemperature[i]) * m_vdTempCoefficient[i];
  }
  return 1.0 + ppm / 1e6;
}

template <class Self, CCalibrationConstants::E_CALIB_CLASSES ClassID, class Model>
void TemperatureCompensated<Self, ClassID, Model>::TemperatureCompensation() {
  // Without the flag, a second call would scale the constants again.
  if (m_bTempCompensated || !CanScale(Factor())) return;
  Model::Scale(m_TOFConstants, Factor());
  m_bTempCompensated = true;
}

template <class Self, CCalibrationConstants::E_CALIB_CLASSES ClassID, class Model>
void TemperatureCompensated<Self, ClassID, Model>::Init(TOFConstants constants,
                                                        bool isTempCompensated, Mode mode,
                                                        Vector referenceTemperatures,
                                                        Vector measuredTemperatures,
                                                        Vector coefficients) {
  m_TOFConstants = constants;
  m_bTempCompensated = isTempCompensated;
  m_nCompensationMode = mode;
  m_vdRefTemperature = std::move(referenceTemperatures);
  m_vdMeasTemperature = std::move(measuredTemperatures);
  m_vdTempCoefficient = std::move(coefficients);
  // Scales only the local copy back to the reference temperatures; m_TOFConstants stays as given.
  // Factor() reads the mode and the vectors, so these must be set before.
  if (isTempCompensated && CanScale(Factor())) Model::Scale(constants, 1.0 / Factor());
  this->SetReference(constants);
  // Changes only constants that came in uncompensated, and does so after the reference state was
  // taken from them.
  TemperatureCompensation();
}

// Only the mode of all sensors has whole vectors in its text; the others have their first elements.
template <class Self, CCalibrationConstants::E_CALIB_CLASSES ClassID, class Model>
void TemperatureCompensated<Self, ClassID, Model>::Write(std::ostream& out) const {
  const int mode = m_nCompensationMode;
  out << "V1.0" << Model::kClassName << ' ' << m_TOFConstants;
  // A mode out of range is written as 0, which goes with the single values that follow.
  WriteText(out, 0 <= mode && mode <= Model::ALL_SENSORS ? mode : 0);
  for (const Vector* values : {&m_vdRefTemperature, &m_vdMeasTemperature, &m_vdTempCoefficient}) {
    if (mode == Model::ALL_SENSORS) {
      WriteText(out, *values);
    } else {
      WriteText(out, values->empty() ? 0.0 : values->front());
    }
  }
  // Unpacks the pointers to the reference fields of the model, three or five, and puts the flag
  // behind them. Read() relies on the same order.
  std::apply([&](auto... field) { WriteText(out, this->*field..., m_bTempCompensated); },
             Model::ReferenceFields());
}

template <class Self, CCalibrationConstants::E_CALIB_CLASSES ClassID, class Model>
void TemperatureCompensated<Self, ClassID, Model>::Read(std::istream& in) {
  ReadVersion(in, {Model::kClassName, "CTarsynCalibrationConstants"}, {10});
  int mode = 0, isCompensated = 0;
  ReadText(in, m_TOFConstants, mode);
  m_nCompensationMode = Mode(0 <= mode && mode <= Model::ALL_SENSORS ? mode : 0);
  for (Vector* values : {&m_vdRefTemperature, &m_vdMeasTemperature, &m_vdTempCoefficient}) {
    // Decides by the number in the text, as that determines whether whole vectors or single values
    // follow.
    if (mode == Model::ALL_SENSORS) {
      ReadText(in, *values);
    } else {
      // Makes sure that front() exists, and drops further elements from before.
      values->resize(1);
      ReadText(in, values->front());
    }
  }
  std::apply([&](auto... field) { ReadText(in, this->*field..., isCompensated); },
             Model::ReferenceFields());
  RequireComplete(in);
  m_bTempCompensated = isCompensated == 1;
}

// The members are defined in this file, so both generations must be instantiated here for other
// files to link against them.
template class TemperatureCompensated<CTOFTemperatureCompensatedCalibrationConstants,
                                      CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED,
                                      TOFTemperatureModel>;
template class TemperatureCompensated<CTOF2TemperatureCompensatedCalibrationConstants,
                                      CCalibrationConstants::TOF2_TEMPERATURE_COMPENSATED,
                                      TOF2TemperatureModel>;

}  // namespace internal

CTOFTemperatureCompensatedCalibrationConstants::CTOFTemperatureCompensatedCalibrationConstants(
    const CTOF2TemperatureCompensatedCalibrationConstants& other) {
  SetVariablesFrom(other);
  // Modes are matched by name, since their numbers differ: TEMPERATURES_ONLY is 2 in the first
  // generation and 1 in the second.
  m_nCompensationMode = other.m_nCompensationMode == other.NO_TEMPERATURES     ? NO_TEMPERATURES
                        : other.m_nCompensationMode == other.TEMPERATURES_ONLY ? TEMPERATURES_ONLY
                                                                               : FIRST_SENSOR;
}

CTOF2TemperatureCompensatedCalibrationConstants::CTOF2TemperatureCompensatedCalibrationConstants(
    const CTOFTemperatureCompensatedCalibrationConstants& other) {
  SetVariablesFrom(other);
  // Both FIRST_SENSOR and ALL_SENSORS become ALL_SENSORS. The reference cubic term and mass
  // offset, which the other side lacks, keep their default of 0.
  m_nCompensationMode = other.m_nCompensationMode == other.NO_TEMPERATURES     ? NO_TEMPERATURES
                        : other.m_nCompensationMode == other.TEMPERATURES_ONLY ? TEMPERATURES_ONLY
                                                                               : ALL_SENSORS;
}

}  // namespace ZELM::QTX
