/*
 * Converts between flight times and masses by one power series in the root of the corrected flight
 * time, which is the raw time less m_dTimeCorr. Masses come from evaluating the series, times from
 * searching its inverse within m_times, an interval of corrected times. ApplyConstants builds both
 * from m_current, so new coefficients take effect only after it has run. A new time correction
 * moves the interval but not the series, and needs no more than ResetInverseRange.
 */
#include "qtx/calibration/internal/fragments/VAULCalibImp.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "qtx/calibration/internal/DistinctCount.h"
#include "qtx/numerics/fits/PolynomFit.h"

namespace ZELM::QTX {

using namespace internal;

double CVAULCalibImp::RawToMass(double raw) const {
  if (RefusalOfMass(false) != CQTXError::QTX_OK) return 0.0;
  return MassToPreciseMass(m_massOfTime(raw - m_current.m_dTimeCorr));
}

CQTXError::ERRORCODES CVAULCalibImp::RawToMass(const Vector& raw, Vector& mass) const {
  if (ConvertUnless(Obstacle(true), raw, mass, [correction = m_current.m_dTimeCorr](double time) {
        return time - correction;
      }) == CQTXError::QTX_OK) {
    // Works in place: the vector holds corrected times before this call and masses after it.
    m_massOfTime(mass, mass);
    MassToPreciseMass(mass);
  }
  return GetCalibrationError();
}

void CVAULCalibImp::ExtendInverseRange(double mass) const {
  // The interval is mutable and stays widened for later calls, until ResetInverseRange. With an
  // upper end of 18001 and a mass that belongs to 20000, one doubling to 36002 is enough.
  if (m_current.m_bOpenRange) m_times.WidenFor(m_massOfTime, mass, 1000.0, 1e20);
}

double CVAULCalibImp::MassToRaw(double mass) const {
  if (RefusalOfMass(false) != CQTXError::QTX_OK) return 0.0;
  mass = PreciseMassToMass(mass);
  ExtendInverseRange(mass);
  // When no time is found, the fallback cancels against the correction added here, so that the
  // result is 0.
  return m_times.Inverse(m_massOfTime, mass, -m_current.m_dTimeCorr) + m_current.m_dTimeCorr;
}

CQTXError::ERRORCODES CVAULCalibImp::MassToRaw(const Vector& mass, Vector& raw) const {
  if (const ERRORCODES error = RefusalOfMass(false); error != CQTXError::QTX_OK) return error;
  Vector masses = mass;
  PreciseMassToMass(masses);
  // One interval serves the whole search below, so it has to reach every mass beforehand.
  for (const double value : masses) ExtendInverseRange(value);
  // Masses without a flight time are skipped by the search and keep this 0. The input was copied
  // above, so both arguments may be the same vector.
  raw.assign(masses.size(), 0.0);
  m_times.Inverses(m_massOfTime, masses,
                   [&](std::size_t i, double time) { raw[i] = time + m_current.m_dTimeCorr; });
  return GetCalibrationError();
}

void CVAULCalibImp::ResetInverseRange() {
  // The margin of 1 on both sides keeps the first and the last point themselves inside the
  // interval.
  m_times = {FlightTimeOfPoint(m_current.m_nFirstIndex) - m_current.m_dTimeCorr - 1.0,
             FlightTimeOfPoint(m_current.m_nLastIndex) - m_current.m_dTimeCorr + 1.0};
}

void CVAULCalibImp::ApplyConstants() {
  ApplyInnerConstants();
  if (m_current.IsComplete()) {
    m_massOfTime = RootSeries(m_current.m_vdEffectiveCoefficients, m_current.m_dDomainLow,
                              m_current.m_dDomainHigh);
    ResetInverseRange();
    SetCalibrated(true);
  }
  SetCalibrationError(CheckCalibData());
}

bool CVAULCalibImp::Calibrate(const CCalibrator&, const Vector& raw, const Vector& mass) {
  constexpr std::size_t kHighestDegree = 6;
  constexpr std::size_t kFewestPairs = 6;
  const std::size_t count = std::min(raw.size(), mass.size());
  if (count < kFewestPairs) return false;
  Vector roots, masses, coefficients, errors;
  for (std::size_t i = 0; i < count; ++i) {
    roots.push_back(std::sqrt(raw[i] - m_current.m_dTimeCorr));
    masses.push_back(PreciseMassToMass(mass[i]));
  }
  // Six distinct masses allow degree 5, thus six coefficients, and the resizing below adds the
  // seventh as 0. Repeated masses lower the degree further.
  const int degree = static_cast<int>(std::min(kHighestDegree, DistinctCount(masses) - 1));
  int status = CQTXError::QTX_OK;
  CPolynomFit().DoPolynomFit(roots, masses, degree, coefficients, errors, status);
  if (status != CQTXError::QTX_OK) return false;
  coefficients.resize(kHighestDegree + 1);

  // Only times that have a mass count for the domain, which is kept in corrected times.
  const auto [earliest, latest] = std::minmax_element(raw.begin(), raw.begin() + count);
  m_current.SetFitted(coefficients, *earliest - m_current.m_dTimeCorr,
                      *latest - m_current.m_dTimeCorr);
  ApplyConstants();
  return true;
}

CQTXError::ERRORCODES CVAULCalibImp::Recalibrate(const CCalibrator&, const Vector& reference,
                                                 const Vector& measured, int) {
  constexpr double kLargestShift = 300.0;
  if (reference.empty() || measured.empty()) return GetCalibrationError();
  const double time = MassToRaw(measured[0]);
  const double mass = PreciseMassToMass(reference[0]);
  ExtendInverseRange(mass);
  // The reference mass may lie just outside the spectrum, so a local, wider interval is searched
  // and m_times keeps its own ends.
  const SearchInterval times = {m_times.low - kLargestShift, m_times.high + kLargestShift};
  // If the measured mass lies at raw time 20000 and the reference at corrected time 10011, the
  // correction becomes 9989. NAN marks a reference that is not found and a time of 0 a measured
  // mass that is not; both are refused before m_current changes.
  const double correction = time - times.Inverse(m_massOfTime, mass, NAN);
  if (time == 0.0 || !std::isfinite(correction)) return CQTXError::CALIBRATOR_ARGUMENT;
  m_current.m_dTimeCorr = correction;
  ResetInverseRange();
  return GetCalibrationError();
}

void CVAULCalibImp::DoSerialize(Blob& blob) const {
  // Counted from the start of the record, with the TOF fields included; DoDeserialize finds the
  // coefficients by it.
  constexpr std::uint32_t kSizeOfFixedPart = 104;
  const CVAULCalibrationConstants& c = m_current;
  c.m_TOFConstants.AppendFields(blob);
  AppendLittleEndian(blob, c.m_dCalibParentMass, c.m_dDomainLow, c.m_dDomainHigh, c.m_dParentMass,
                     c.m_dMeasTimeCorr, c.m_dTimeCorr, c.m_nFirstIndex, c.m_nLastIndex,
                     c.m_bOpenRange, std::uint8_t{0}, kSizeOfFixedPart,
                     StoredCount(c.m_vdCalibCoefficients.size()), c.m_vdCalibCoefficients);
}

void CVAULCalibImp::DoDeserialize(LittleEndianReader& record) {
  const std::size_t start = record.Position();
  CTOFCalibrationConstants tof;
  double calibrationParent, low, high, parent, measuredCorrection, correction;
  std::int32_t first, last;
  bool isOpen, unused;
  std::uint32_t offset;
  std::uint16_t count;
  tof.ReadFields(record);
  record.Read(calibrationParent, low, high, parent, measuredCorrection, correction, first, last,
              isOpen, unused, offset, count);
  m_current.m_nCalibMode = -1;
  m_current.Set_CalibData(record.ReadArray<double>(start, offset, count), calibrationParent, low,
                          high);
  m_current.Set_MeasData(tof, parent, measuredCorrection, first, last, isOpen);
  // Comes last, because Set_MeasData puts the measured correction into use, and the stored one may
  // differ from it.
  m_current.Set_TimeCorr(correction);
}

}  // namespace ZELM::QTX
