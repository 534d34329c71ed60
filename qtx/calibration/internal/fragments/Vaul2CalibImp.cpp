/*
 * Turns a mass into a flight time in two steps: the global polynomial corrects the mass, and a
 * power series in the root of the corrected mass gives the time less m_dTimeCorr. The way back
 * inverts both by search, first for the root within m_roots, then for the mass within
 * m_globalSearchWidth of its corrected one. ApplyConstants derives both functions and both search
 * limits from m_current and has to follow any change of the polynomials. When only the time
 * correction moves, ResetSearchInterval is enough.
 */
#include "qtx/calibration/internal/fragments/Vaul2CalibImp.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "qtx/calibration/Vaul2CalibrateData.h"
#include "qtx/calibration/internal/fragments/Vaul2Fit.h"
#include "qtx/numerics/functions/internal/PolynomialElements.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

// Offsets in the header count from the start of the record, TOF fields included, and the global
// polynomial begins right at this one.
constexpr std::uint32_t kSizeOfHeader = 100;
// Three doubles, two 16-bit numbers and one 32-bit offset: 24 + 4 + 4 bytes.
constexpr std::uint32_t kSizeOfPolynomialHeader = 32;

// The range bounds the argument, which is a root for the VAUL polynomial and a mass for the global
// one. Beyond it the function follows its tangents.
CFunction FunctionOf(const CCalibPolynomial& polynomial) {
  return PowerSeries(polynomial.m_vdCoefficients, polynomial.m_dRangeLow, polynomial.m_dRangeHigh);
}

// The largest distance of a mass in a range from its corrected one.
double LargestCorrection(const CFunction& correctedMass, double low, double high) {
  constexpr int kMostSamples = 10000;
  // A range of 4000 is sampled every 10, one of 500000 every 50, so that the samples stay limited
  // in number.
  const double step = std::max(10.0, (high - low) / kMostSamples);
  double largest = 0.0;
  // The bound of high + step lets the last sample reach or just pass the upper end, which would
  // otherwise be left out when the step does not divide the range.
  for (int i = 0; i <= kMostSamples && low + i * step < high + step; ++i) {
    const double mass = low + i * step;
    largest = std::max(largest, std::abs(correctedMass(mass) - mass));
  }
  return largest;
}

void AppendPolynomial(std::vector<unsigned char>& blob, const CCalibPolynomial& polynomial) {
  AppendLittleEndian(blob, polynomial.m_dParentMass, polynomial.m_dRangeLow,
                     polynomial.m_dRangeHigh, std::uint16_t{0},
                     StoredCount(polynomial.m_vdCoefficients.size()), kSizeOfPolynomialHeader,
                     polynomial.m_vdCoefficients);
}

CCalibPolynomial ReadPolynomial(LittleEndianReader& record) {
  const std::size_t start = record.Position();
  double parentMass, low, high;
  std::uint16_t unused, count;
  std::uint32_t offset;
  record.Read(parentMass, low, high, unused, count, offset);
  // Coefficients within the header would let the next record start before this one has ended.
  if (offset != 0 && count != 0 && offset < kSizeOfPolynomialHeader) {
    throw CQTXBaseException(CQTXBaseException::READ_FAILED);
  }
  // Leaves the reader behind the coefficients, where the next polynomial of a sequence begins.
  return {record.ReadArray<double>(start, offset, count), parentMass, low, high};
}

}  // namespace

double CVaul2CalibImp::MassToRaw(double mass) const {
  if (RefusalOfMass(false) != CQTXError::QTX_OK) return 0.0;
  // The absolute value keeps the root real where the correction takes a small mass below 0.
  return m_timeOfRoot(std::sqrt(std::abs(m_correctedMass(PreciseMassToMass(mass))))) +
         m_current.m_dTimeCorr;
}

CQTXError::ERRORCODES CVaul2CalibImp::MassToRaw(const Vector& mass, Vector& raw) const {
  if (const ERRORCODES error = RefusalOfMass(false); error != CQTXError::QTX_OK) return error;
  // The output vector carries each stage in turn: the corrected mass, its root, and the time.
  m_correctedMass(WithoutCorrection(mass, raw), raw);
  for (double& value : raw) value = std::sqrt(std::abs(value));
  m_timeOfRoot(raw, raw);
  for (double& time : raw) time += m_current.m_dTimeCorr;
  return GetCalibrationError();
}

// The interval holds roots, so doubling an upper end of 40 to 80 takes the mass from 1600 to 6400.
// It stays widened for later calls.
void CVaul2CalibImp::Widen(double time) const { m_roots.WidenFor(m_timeOfRoot, time, 10.0, 1e10); }

double CVaul2CalibImp::RawToMass(double raw) const {
  if (RefusalOfMass(false) != CQTXError::QTX_OK) return 0.0;
  const double time = raw - m_current.m_dTimeCorr;
  // Otherwise the interval is that of the spectrum and must stay so, since times outside it are to
  // give 0.
  if (m_current.m_bUsePolynomialRange) Widen(time);
  double mass = std::pow(m_roots.Inverse(m_timeOfRoot, time, 0.0), 2);
  if (m_current.m_nUseGlobalPolynomial != 0) {
    // Up to here the mass is the corrected one. With a width of 2, a corrected mass of 1000 is
    // traced back to a mass between 998 and 1002; if none is found, it stands as it is.
    const SearchInterval masses = {mass - m_globalSearchWidth, mass + m_globalSearchWidth};
    mass = masses.Inverse(m_correctedMass, mass, mass);
  }
  return MassToPreciseMass(mass);
}

CQTXError::ERRORCODES CVaul2CalibImp::RawToMass(const Vector& raw, Vector& mass) const {
  Vector times;
  ConvertEach(raw, times,
              [correction = m_current.m_dTimeCorr](double time) { return time - correction; });
  // A refused conversion still returns one 0 for each time, unlike MassToRaw, which leaves its
  // output alone.
  mass.assign(times.size(), 0.0);
  if (RefusalOfMass(false) != CQTXError::QTX_OK || times.empty()) return GetCalibrationError();

  if (m_current.m_bUsePolynomialRange) {
    // One interval serves all times, and the function rises, so reaching the earliest and the
    // latest covers those between. The second minimum is taken in descending order and is thus the
    // latest.
    Widen(std::ranges::min(times, AscendingNaNLast()));
    Widen(std::ranges::min(times, DescendingNaNLast()));
  }
  m_roots.Inverses(m_timeOfRoot, times, [&](std::size_t i, double root) { mass[i] = root * root; });
  if (m_current.m_nUseGlobalPolynomial != 0) {
    const auto [lightest, heaviest] = std::ranges::minmax(mass);
    // A single interval for all masses, from the lightest to the heaviest, with the width added at
    // both ends.
    const SearchInterval masses = {lightest - m_globalSearchWidth, heaviest + m_globalSearchWidth};
    // Overwriting the input here does no harm, because Inverses has computed all results before it
    // hands out the first. Masses that are not found keep their corrected value.
    masses.Inverses(m_correctedMass, mass, [&](std::size_t i, double value) { mass[i] = value; });
  }
  MassToPreciseMass(mass);
  return GetCalibrationError();
}

// The range of the polynomial, or the roots of the masses just outside the first and the last
// index.
void CVaul2CalibImp::ResetSearchInterval() {
  m_roots = {m_current.m_VaulPolynomial.m_dRangeLow, m_current.m_VaulPolynomial.m_dRangeHigh};
  if (m_current.m_bUsePolynomialRange) return;
  const double earliest = FlightTimeOfPoint(m_current.m_nFirstIndex) - m_current.m_dTimeCorr - 1.0;
  const double latest = FlightTimeOfPoint(m_current.m_nLastIndex) - m_current.m_dTimeCorr + 1.0;
  // The spectrum may reach beyond the range of the polynomial, so the interval first grows to hold
  // both ends, and is then cut down to their roots.
  Widen(earliest);
  Widen(latest);
  // Both searches use the widened interval, as the assignment comes after them. An end that is not
  // found keeps its widened value.
  m_roots = {m_roots.Inverse(m_timeOfRoot, earliest, m_roots.low),
             m_roots.Inverse(m_timeOfRoot, latest, m_roots.high)};
}

void CVaul2CalibImp::ApplyConstants() {
  // The correction is only sampled, and over the masses of the search interval alone, so the width
  // is made larger: a largest correction of 0.5 gives 2.
  constexpr double kSafetyFactor = 4.0;
  ApplyInnerConstants();
  if (m_current.IsComplete()) {
    const bool hasCorrection = !m_current.m_GlobalPolynomial.m_vdCoefficients.empty();
    m_timeOfRoot = FunctionOf(m_current.m_VaulPolynomial);
    // Without a global polynomial the corrected mass is the mass itself, and the tangents carry
    // this beyond the range of 0 to 1.
    m_correctedMass = hasCorrection ? FunctionOf(m_current.m_GlobalPolynomial)
                                    : PowerSeries({0.0, 1.0}, 0.0, 1.0);
    // Needs m_timeOfRoot, and the width below needs the roots found here, so the order is fixed.
    ResetSearchInterval();
    m_globalSearchWidth =
        kSafetyFactor *
        LargestCorrection(m_correctedMass, m_roots.low * m_roots.low, m_roots.high * m_roots.high);
    SetCalibrated(m_current.CheckCalibData() == CQTXError::QTX_OK);
  }
  SetCalibrationError(CheckCalibData());
}

bool CVaul2CalibImp::Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                               Data& data) {
  if (mode == CCalibrator::CALIB_DEFAULT) {
    Vaul2Fit fit(data, *this);
    if (!fit.Run(m_current)) return false;
    m_current.InitInternalData();
    ApplyConstants();
    // The error is known only once ApplyConstants has checked the new constants.
    fit.TraceOutcome(GetCalibrationError());
    return true;
  }
  Vector allTimes, allMasses, times, masses;
  for (const CBaseCalibrateData* fragments : data) {
    if (fragments == nullptr) continue;
    fragments->Get_RawData(times);
    fragments->Get_RefData(masses);
    // Each set is cut to its complete pairs before it is appended; a surplus time would otherwise
    // shift the masses of all later sets against their times.
    const std::size_t count = std::min(times.size(), masses.size());
    allTimes.insert(allTimes.end(), times.begin(), times.begin() + count);
    allMasses.insert(allMasses.end(), masses.begin(), masses.begin() + count);
  }
  // Ends in the overload for plain pairs, which accepts CALIB_PEPTIDE_FRAGMENTS alone and uses
  // just the times.
  return Calibrate(calibrator, mode, allTimes, allMasses);
}

CQTXError::ERRORCODES CVaul2CalibImp::Recalibrate(const CCalibrator&, const Vector& reference,
                                                  const Vector& measured, int) {
  if (reference.empty() || measured.empty()) return GetCalibrationError();
  if (reference.size() == 1) {
    // Both times contain the old correction, which cancels. If the measured mass lies at 20010 and
    // the reference at 20000, the correction grows by 10, and time 20010 then reads as the
    // reference.
    const double shift = MassToRaw(measured[0]) - MassToRaw(reference[0]);
    if (!std::isfinite(shift)) return CQTXError::CALIBRATOR_ARGUMENT;
    m_current.m_dTimeCorr += shift;
    ResetSearchInterval();
    return GetCalibrationError();
  }
  if (reference.size() != measured.size()) return CQTXError::CALIBRATOR_ARRAYSIZE;

  // The polynomial is to pass through the parent, and to miss the other peaks by nothing on
  // average.
  CCalibPolynomial polynomial = m_current.m_VaulPolynomial;
  Vector& coefficients = polynomial.m_vdCoefficients;
  // The term of index 2 must exist even in a shorter polynomial, since it is refitted below.
  coefficients.resize(std::max<std::size_t>(coefficients.size(), 3));
  coefficients[0] = coefficients[2] = 0.0;
  const Polynomial kept(coefficients);
  // What the kept terms leave of the corrected time. It has to equal c0 + c2 * mass, because the
  // square of the root is the mass.
  const auto restOf = [&](double measuredMass, double trueMass) {
    return MassToRaw(measuredMass) - m_current.m_dTimeCorr - kept.Value(std::sqrt(trueMass));
  };
  const double parent = m_current.m_dParentMass;
  const double restAtParent = restOf(measured.back(), parent);
  double times = 0.0, masses = 0.0;
  for (std::size_t k = 0; k < measured.size(); ++k) {
    // Each difference is to be c2 * (parent - mass), so the quotient of the sums is c2. Take a
    // parent of 2000 with rest 7000, and peaks at 500 and 1500 with rests 2500 and 5600: c2 =
    // (4500 + 1400) / (1500 + 500) = 2.95 and c0 = 7000 - 5900 = 1100. The peaks are then missed
    // by +75 and -75.
    times += restAtParent - restOf(measured[k], reference[k]);
    masses += parent - reference[k];
  }
  coefficients[2] = times / masses;
  coefficients[0] = restAtParent - coefficients[2] * parent;
  // If the mass differences add up to 0, the division gives no finite number; m_current has not
  // been touched yet.
  if (!AllFinite(coefficients)) return CQTXError::CALIBRATOR_ARGUMENT;

  m_current.m_vLocalPolynomials = {polynomial};
  m_current.m_vdC0Coefficients.clear();
  // Has to run between the change of the local polynomials and ApplyConstants, which reads
  // m_VaulPolynomial and not the local ones.
  m_current.InitInternalData();
  ApplyConstants();
  return GetCalibrationError();
}

void CVaul2CalibImp::CalcErrorInPPM(const CCalibrator&, Data& data) const {
  constexpr double kAnyParentMass = 1000.0;
  constexpr double kAnyVaulTime = 10000.0;
  Vector times, masses, errors;
  for (CBaseCalibrateData* fragments : data) {
    if (fragments == nullptr) continue;
    const auto* own = dynamic_cast<const CVaul2CalibrateData*>(fragments);
    // A copy takes on the parent of each set, so that this calibration keeps its own. Data of
    // another type name no parent and get the fixed values.
    CVaul2CalibrationConstants constants = m_current;
    constants.SetParent(own ? own->Get_ParentMass() : kAnyParentMass,
                        own ? own->Get_VAULTime() : kAnyVaulTime);
    fragments->Get_RawData(times);
    fragments->Get_RefData(masses);
    CCalibrator forParent(constants);
    forParent.SetKWBData(GetKWBData());
    forParent.CalcErrorInPPM(times, masses, errors);
    fragments->Set_Error(errors);
  }
}

// The header is followed by the global polynomial, the local ones and the C0 coefficients.
void CVaul2CalibImp::DoSerialize(Blob& blob) const {
  const CVaul2CalibrationConstants& c = m_current;
  // Built ahead of the header, which has to state where each part begins.
  Blob global, locals;
  AppendPolynomial(global, c.m_GlobalPolynomialRef);
  for (const CCalibPolynomial& local : c.m_vLocalPolynomials) AppendPolynomial(locals, local);
  // A global polynomial of two coefficients takes 32 + 16 bytes, so the local ones begin at 148; a
  // single local one of five takes 72, and the C0 coefficients begin at 220.
  const auto ofLocals = static_cast<std::uint32_t>(kSizeOfHeader + global.size());
  const auto ofC0 = static_cast<std::uint32_t>(ofLocals + locals.size());

  c.m_TOFConstants.AppendFields(blob);
  // The fields must keep the order in which DoDeserialize reads them. The range flag fills four
  // bytes, read back as one flag and three unused ones, and a part that is empty has the offset 0.
  AppendLittleEndian(
      blob, c.m_dParentMass, c.m_dVaulTime, c.m_dTimeCorr, c.m_nInterpolationMode,
      c.m_nUseGlobalPolynomial, c.m_nFirstIndex, c.m_nLastIndex,
      std::uint32_t{c.m_bUsePolynomialRange}, StoredCount(c.m_vLocalPolynomials.size()),
      StoredCount(c.m_vdC0Coefficients.size()), kSizeOfHeader, locals.empty() ? 0 : ofLocals,
      c.m_vdC0Coefficients.empty() ? 0 : ofC0, global, locals, c.m_vdC0Coefficients);
}

void CVaul2CalibImp::DoDeserialize(LittleEndianReader& record) {
  const std::size_t start = record.Position();
  CTOFCalibrationConstants tof;
  double parentMass, vaulTime, timeCorrection;
  std::int32_t interpolationMode, usesGlobal, first, last;
  bool usesRange, unused;
  std::uint16_t localCount, c0Count;
  std::uint32_t ofGlobal, ofLocals, ofC0;
  tof.ReadFields(record);
  record.Read(parentMass, vaulTime, timeCorrection, interpolationMode, usesGlobal, first, last,
              usesRange, unused, unused, unused, localCount, c0Count, ofGlobal, ofLocals, ofC0);
  record.Seek(start + ofGlobal);
  const CCalibPolynomial global = ReadPolynomial(record);
  std::vector<CCalibPolynomial> locals;
  // Only the first local polynomial has an offset; each further one starts where the one before it
  // ended.
  if (localCount > 0) record.Seek(start + ofLocals);
  while (locals.size() < localCount) locals.push_back(ReadPolynomial(record));

  m_current.Set_CalibData(locals, global, record.ReadArray<double>(start, ofC0, c0Count),
                          interpolationMode, usesGlobal);
  m_current.Set_MeasData(tof, parentMass, vaulTime, first, last, usesRange);
  m_current.Set_TimeCorr(timeCorrection);
}

}  // namespace ZELM::QTX
