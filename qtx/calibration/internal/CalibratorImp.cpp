/*
 * Implements what the calibration types share: the forwarding between the forms of Calibrate(),
 * the refusals of optional features, the check of an index range, the KWB correction and the
 * statistics of mass errors. The forms of Calibrate() reduce their input step by step to raw
 * values and masses and end in the fit that each type defines. Conversions go through the virtual
 * functions of the type and report failure in the shared error state, which setting the correction
 * judges anew.
 */
#include "qtx/calibration/internal/CalibratorImp.h"

#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>

#include "qtx/foundation/QTXBaseException.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/statistics/StatisticalFunctions.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// In parts per million: 500.001 against 500 gives about 2. A reference of 0, below 0 or NaN gives
// 0 instead of a division.
double ErrorInPPM(double mass, double reference) {
  return reference > 0.0 ? (mass - reference) / reference * 1e6 : 0.0;
}

double Difference(double mass, double reference) { return mass - reference; }

// The errors of as many masses as have a reference; nothing when the masses cannot be computed.
std::optional<std::vector<double>> Errors(const CCalibratorImp& imp, const std::vector<double>& raw,
                                          const std::vector<double>& reference,
                                          double (*error)(double, double)) {
  std::vector<double> masses;
  // One refused value discards the whole list, even when it lies beyond the end of the references.
  if (imp.RawToMass(raw, masses) != CQTXError::QTX_OK) return std::nullopt;
  masses.resize(std::min(masses.size(), reference.size()));
  std::transform(masses.begin(), masses.end(), reference.begin(), masses.begin(), error);
  return masses;
}

// The errors are taken about zero, not about their mean, so a shift common to all masses counts as
// well. Errors of 3 and 4 give sqrt(25 / 1) = 5. A failed conversion and fewer than two errors
// both give 0.
double StandardDeviation(const std::optional<std::vector<double>>& errors) {
  if (!errors || errors->size() < 2) return 0.0;
  return std::sqrt(SumOfSquares(*errors) / static_cast<double>(errors->size() - 1));
}

[[noreturn]] void RefuseKey() {
  throw CQTXBaseException(CQTXBaseException::REFCALIBKEY_NOT_IMPLEMENTED);
}

[[noreturn]] void RefuseExport() { throw CQTXBaseException(CQTXBaseException::NOT_IMPLEMENTED); }

}  // namespace

// The key getters throw unless a type overrides them; IsValid(), false by default, tells
// beforehand.
unsigned char CCalibratorImp::GetPolarity() const { RefuseKey(); }
unsigned char CCalibratorImp::GetAcquisitionMode() const { RefuseKey(); }
unsigned char CCalibratorImp::GetScanMode() const { RefuseKey(); }
unsigned char CCalibratorImp::GetMSMSLevel() const { RefuseKey(); }

bool CCalibratorImp::Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE,
                               const std::vector<double>& raw, const std::vector<double>& mass) {
  // The outcome replaces the status that the fit itself has set. After a failed fit Obstacle()
  // therefore answers CALIBRATOR_NOTINIT, although older constants may still be held.
  return m_isCalibrated = Calibrate(calibrator, raw, mass);
}

bool CCalibratorImp::Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                               const std::vector<double>& raw, const std::vector<double>& mass,
                               const std::vector<double>&) {
  // Drops the weights but keeps the mode, so a type that overrides the form with a mode is reached
  // from here too.
  return m_isCalibrated = Calibrate(calibrator, mode, raw, mass);
}

bool CCalibratorImp::Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                               std::vector<CBaseCalibrateData*>& data) {
  std::vector<double> raw, reference;
  // Only the first entry that is not null is fitted. Without one, the fit receives empty lists.
  const auto first = std::ranges::find_if(data, [](auto* points) { return points != nullptr; });
  if (first != data.end()) {
    (*first)->Get_RawData(raw);
    (*first)->Get_RefData(reference);
  }
  return Calibrate(calibrator, mode, raw, reference);
}

bool CCalibratorImp::Calibrate(const CCalibrator& calibrator, const std::vector<int>& index,
                               const std::vector<double>& mass) {
  return CalibrateDIndex(calibrator, std::vector<double>(index.begin(), index.end()), mass);
}

// Turns the indices into raw values with the data axis in force before the fit, index offset
// included, and then fits those.
bool CCalibratorImp::CalibrateDIndex(const CCalibrator& calibrator,
                                     const std::vector<double>& index,
                                     const std::vector<double>& mass) {
  // A calibration that was refused has left the data axis as it was.
  if (m_hasHadConstants && m_error == CQTXError::CALIBRATOR_NOTINIT) m_error = CheckCalibData();
  std::vector<double> raw;
  ConvertEach(index, raw, [this](double i) { return DIndexToRaw(i); });
  return m_isCalibrated = Calibrate(calibrator, raw, mass);
}

// These defaults only return the code: the error state is not changed, and the getters leave their
// arguments as they are.
CQTXError::ERRORCODES CCalibratorImp::Set_DeCALConstant(double) {
  return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
}
CQTXError::ERRORCODES CCalibratorImp::Get_DeCALConstant(double&) const {
  return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
}
CQTXError::ERRORCODES CCalibratorImp::Get_DeCALConstantRange(double&, double&) const {
  return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
}
CQTXError::ERRORCODES CCalibratorImp::Set_DistCALConstant(double) {
  return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
}
CQTXError::ERRORCODES CCalibratorImp::Get_DistCALConstant(double&) const {
  return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
}
CQTXError::ERRORCODES CCalibratorImp::Get_DistCALConstantRange(double&, double&) const {
  return CQTXError::CALIBRATOR_NOIMPLEMENTATION;
}

void CCalibratorImp::SerializeToLinearConstants(double&, double&) const { RefuseExport(); }
void CCalibratorImp::SerializeToTofConstants(double&, double&, double&, double&, double&) const {
  RefuseExport();
}
void CCalibratorImp::SerializeToPsdVoltages(double&, double&) const { RefuseExport(); }

bool CCalibratorImp::CheckIndexRange(unsigned int first, unsigned int last,
                                     const CCalibrator& calibrator) const {
  constexpr unsigned int kLargestIndex = std::numeric_limits<int>::max();
  // Converts with a copy, so that errors met during the scan are recorded there.
  CCalibrator copy(calibrator);
  if (copy.GetCalibrationError() != CQTXError::QTX_OK) return false;
  if (first > last) std::swap(first, last);
  // The conversion below takes int, so a larger index could not be passed on.
  if (last > kLargestIndex) return false;

  // In blocks, so that a wide range neither takes memory nor goes on after the first fault.
  constexpr std::int64_t kBlock = 1 << 16;
  // Lower than any finite mass, so the first one passes. It is kept from block to block, which
  // compares the masses on both sides of a block border as well.
  double before = -std::numeric_limits<double>::infinity();
  std::vector<double> masses;
  // Counts in 64 bits because the step past a last index near the int limit would overflow an int.
  // A range from 0 to 100000 is read as 0 to 65535 and 65536 to 100000.
  for (std::int64_t begin = first; begin <= last; begin += kBlock) {
    const std::int64_t end = std::min<std::int64_t>(begin + kBlock - 1, last);
    if (copy.IndexToMass(static_cast<int>(begin), static_cast<int>(end), masses) !=
            CQTXError::QTX_OK ||
        copy.GetCalibrationError() != CQTXError::QTX_OK) {
      return false;
    }
    for (const double mass : masses) {
      // Written as a negation so that NaN fails too, like an equal or smaller mass.
      if (!(mass > before)) return false;
      before = mass;
    }
  }
  return true;
}

void CCalibratorImp::SetKWBData(const CKWBData& data) {
  m_correction.SetData(data);
  RecheckCorrection();
}

void CCalibratorImp::SetKWBUse(bool use) {
  m_correction.SetUse(use);
  RecheckCorrection();
}

// Only a verdict on data is renewed. With no error, the correction alone can bring a new one.
// CALIBRATOR_DATAINVALID may stem from the constants or from the previous correction, so both are
// judged again. Other errors, such as CALIBRATOR_NOTINIT, stay.
void CCalibratorImp::RecheckCorrection() {
  if (m_error == CQTXError::QTX_OK) {
    m_error = GetKWBData().CheckCalibData();
  } else if (m_error == CQTXError::CALIBRATOR_DATAINVALID) {
    m_error = CheckCalibData();
  }
}

void CCalibratorImp::PreciseMassToMass(std::vector<double>& masses) const {
  if (!m_correction.IsActive()) return;
  ConvertEach(masses, masses, [this](double mass) { return PreciseMassToMass(mass); });
}

void CCalibratorImp::MassToPreciseMass(std::vector<double>& masses) const {
  if (!m_correction.IsActive()) return;
  ConvertEach(masses, masses, [this](double mass) { return MassToPreciseMass(mass); });
}

// The result refers to one of the two arguments, so both have to outlive its use. The buffer is
// filled only when the correction is active.
const std::vector<double>& CCalibratorImp::WithoutCorrection(const std::vector<double>& masses,
                                                             std::vector<double>& buffer) const {
  if (!m_correction.IsActive()) return masses;
  ConvertEach(masses, buffer, [this](double mass) { return PreciseMassToMass(mass); });
  return buffer;
}

// A refused conversion gives mass 0, which shows up here as -1000000 ppm for a positive reference;
// the error state tells the difference.
double CCalibratorImp::CalcErrorInPPM(double raw, double reference) const {
  return ErrorInPPM(RawToMass(raw), reference);
}

double CCalibratorImp::CalcErrorInPPM(int index, double reference) const {
  return CalcErrorInPPM(IndexToRaw(index), reference);
}

void CCalibratorImp::CalcErrorInPPM(const std::vector<double>& raw,
                                    const std::vector<double>& reference,
                                    std::vector<double>& errors) const {
  // Cleared before the inputs are read, so the output must not be one of the input vectors. It
  // stays empty without a calibration, and surplus elements of the longer input are ignored.
  errors.clear();
  if (!m_isCalibrated) return;
  const std::size_t count = std::min(raw.size(), reference.size());
  errors.reserve(count);
  for (std::size_t i = 0; i < count; ++i) errors.push_back(CalcErrorInPPM(raw[i], reference[i]));
}

void CCalibratorImp::CalcErrorInPPM(const std::vector<int>& index,
                                    const std::vector<double>& reference,
                                    std::vector<double>& errors) const {
  std::vector<double> raw;
  ConvertEach(index, raw, [this](int i) { return IndexToRaw(i); });
  CalcErrorInPPM(raw, reference, errors);
}

void CCalibratorImp::CalcErrorInPPM(const CCalibrator&,
                                    std::vector<CBaseCalibrateData*>& data) const {
  std::vector<double> raw, reference, errors;
  for (CBaseCalibrateData* points : data) {
    if (points == nullptr) continue;
    points->Get_RawData(raw);
    points->Get_RefData(reference);
    // Each set gets errors of its own; without a calibration that is an empty list.
    CalcErrorInPPM(raw, reference, errors);
    points->Set_Error(errors);
  }
}

double CCalibratorImp::CalcStdDev(const std::vector<double>& raw,
                                  const std::vector<double>& reference) const {
  return StandardDeviation(Errors(*this, raw, reference, Difference));
}

double CCalibratorImp::CalcStdDevInPPM(const std::vector<double>& raw,
                                       const std::vector<double>& reference) const {
  return StandardDeviation(Errors(*this, raw, reference, ErrorInPPM));
}

// Unlike the two functions above, this one marks missing data with -1, which cannot be mistaken
// for a perfect fit with deviation 0.
double CCalibratorImp::CalcStdDevInPPMMod(const std::vector<double>& raw,
                                          const std::vector<double>& reference,
                                          unsigned int fitted) const {
  constexpr double kTooFewPoints = -1.0;
  const auto errors = Errors(*this, raw, reference, ErrorInPPM);
  // More errors than fitted constants keep the divisor n - fitted positive, and at least two keep
  // n - 1 and the argument of the second gamma function above 0.
  if (!errors || errors->size() <= fitted || errors->size() < 2) return kTooFewPoints;

  const auto n = static_cast<double>(errors->size());
  const double deviation = std::sqrt(SumOfSquares(*errors) / (n - fitted));
  // The expected deviation of n normal values is smaller than theirs by this factor. The gamma
  // functions themselves overflow for a few hundred points.
  ERRORCODES status = CQTXError::QTX_OK;
  // For n = 2 the factor is sqrt(2) * exp(0 - 0.572), about 0.798, so a deviation of 4 is raised
  // to about 5.01. It approaches 1 as n grows.
  const double bias = std::sqrt(2.0 / (n - 1.0)) *
                      std::exp(CStatisticalFunctions::LogGamma(status, 0.5 * n) -
                               CStatisticalFunctions::LogGamma(status, 0.5 * (n - 1.0)));
  return deviation / bias;
}

}  // namespace ZELM::QTX
