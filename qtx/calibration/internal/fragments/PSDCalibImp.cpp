/*
 * Converts flight times to fragment masses in two stages: the inner strategy gives an apparent
 * mass, and a polynomial in its square root gives the mass. The way back searches for the apparent
 * mass numerically, then asks the inner strategy for the time. ApplyConstants() derives the
 * polynomial, its range, the search range and the outer slopes from m_current, and the conversions
 * rely on these, so it must run after the constants change. DoSerialize() and DoDeserialize()
 * share one record layout.
 */
#include "qtx/calibration/internal/fragments/PSDCalibImp.h"

#include <cmath>
#include <cstdint>
#include <numeric>

#include "qtx/calibration/internal/RecordArrays.h"
#include "qtx/calibration/internal/fragments/PowerSeries.h"

namespace ZELM::QTX {

using namespace internal;

// Evaluates the polynomial at the nearest point of its range and adds the remaining distance times
// the slope of that side, so the law has no jump at the ends. A negative apparent mass within the
// range has no real root and counts as mass 0.
double CPSDCalibImp::AppMassToMass(double apparentMass) const {
  const auto [low, high] = m_polynomialRange;
  const double inside = apparentMass < low ? low : apparentMass > high ? high : apparentMass;
  const double mass = inside < 0.0 ? 0.0 : m_polynomial.Value(std::sqrt(inside));
  return mass + (apparentMass - inside) * (apparentMass < low ? m_slopeBelow : m_slopeAbove);
}

double CPSDCalibImp::Slope(double apparentMass) const {
  if (apparentMass < m_polynomialRange.low) return m_slopeBelow;
  if (apparentMass > m_polynomialRange.high) return m_slopeAbove;
  const double root = std::sqrt(apparentMass);
  // Chain rule for a polynomial P of the root: the slope is P'(root) / (2 * root). At 0 and below,
  // 0 is returned instead of dividing by zero or by NaN.
  return apparentMass <= 1e-32 ? 0.0 : 0.5 * m_polynomial.Derivative(root) / root;
}

double CPSDCalibImp::FindAppMass(double mass, double start) const {
  if (std::isnan(mass)) return mass;
  // The qualified name bypasses virtual dispatch, so the search calls this law directly.
  const auto law = [this](double x) { return CPSDCalibImp::AppMassToMass(x); };
  const auto at = [&](double x) { return CurvePoint{x, law(x)}; };
  const CurvePoint low = at(m_searchRange.low);
  const CurvePoint high = at(m_searchRange.high);
  // A positive product means that the mass lies beyond both end values; the negation also catches
  // NaN. The nearer end is then returned, whether the law rises or falls: above a rising law that
  // is high.x, above a falling one low.x.
  if (!((low.value - mass) * (high.value - mass) <= 0.0)) {
    return (mass > high.value) == (high.value >= low.value) ? high.x : low.x;
  }
  // The negated test also replaces a NaN start, which a preceding NaN mass can leave behind.
  if (!(low.x <= start && start <= high.x)) start = std::midpoint(low.x, high.x);
  constexpr InverseRule kRule = {.relative = 1e-10, .leastTarget = 0.0, .maxNewtonSteps = 100};
  return FindInverse(
             law, [this](double x) { return Slope(x); }, mass, at(start), low, high, kRule)
      .point.x;
}

double CPSDCalibImp::MassToAppMass(double mass) const {
  return FindAppMass(mass, std::midpoint(m_polynomialRange.low, m_polynomialRange.high));
}

CQTXError::ERRORCODES CPSDCalibImp::AppMassToMass(Vector& masses) const {
  for (double& mass : masses) mass = CPSDCalibImp::AppMassToMass(mass);
  return GetCalibrationError();
}

CQTXError::ERRORCODES CPSDCalibImp::MassToAppMass(Vector& masses) const {
  for (std::size_t i = 0; i < masses.size(); ++i) {
    // masses[i - 1] already holds its apparent mass, a close start when neighbouring masses are
    // similar. This requires going through the vector from front to back.
    masses[i] = i == 0 ? MassToAppMass(masses[i]) : FindAppMass(masses[i], masses[i - 1]);
  }
  return GetCalibrationError();
}

double CPSDCalibImp::RawToMass(double raw) const {
  // A refusal hands back the error code itself as the number.
  if (const ERRORCODES error = RefusalOfMass(true); error != CQTXError::QTX_OK) return error;
  return MassToPreciseMass(
      AppMassToMass(Ask([&](const auto& inner) { return inner.RawToMass(raw); })));
}

double CPSDCalibImp::MassToRaw(double mass) const {
  if (const ERRORCODES error = RefusalOfMass(false); error != CQTXError::QTX_OK) return error;
  return Ask(
      [&](const auto& inner) { return inner.MassToRaw(MassToAppMass(PreciseMassToMass(mass))); });
}

CQTXError::ERRORCODES CPSDCalibImp::RawToMass(const Vector& raw, Vector& mass) const {
  if (ToInnerMasses(raw, mass)) {
    AppMassToMass(mass);
    MassToPreciseMass(mass);
  }
  return GetCalibrationError();
}

CQTXError::ERRORCODES CPSDCalibImp::MassToRaw(const Vector& mass, Vector& raw) const {
  if (const ERRORCODES error = RefusalOfMass(false); error != CQTXError::QTX_OK) return error;
  // From here on raw is the working vector for each stage, in the reverse order of RawToMass().
  // After a refusal above it is left untouched.
  raw = mass;
  PreciseMassToMass(raw);
  MassToAppMass(raw);
  return AskForAll([&](const auto& inner) { inner.MassToRaw(raw, raw); });
}

// From end to end, and from each whole apparent mass to the next.
bool CPSDCalibImp::Rises(Range range) const {
  constexpr double kHighestApparentMass = 1e6;  // beyond it the constants are damaged
  // The limit also bounds the loop below, which takes one step per mass unit. Negating the whole
  // condition refuses NaN as well.
  if (!(range.high <= kHighestApparentMass &&
        AppMassToMass(range.high) > AppMassToMass(range.low))) {
    return false;
  }
  const double first = std::trunc(range.low + 1.0);
  // Starts at the first whole number above the low end, as 400 for 399.999. Equal neighbours pass,
  // and a negative start skips the loop.
  for (double x = first; first >= 0.0 && x < std::trunc(range.high) - 2.0; ++x) {
    if (AppMassToMass(x) > AppMassToMass(x + 1.0)) return false;
  }
  return true;
}

bool CPSDCalibImp::CheckMonotonicRange(double middle, Range range) const {
  return Rises(range) && Slope(middle) >= 0.0 && Slope(range.low) >= 0.0 &&
         Slope(range.high) >= 0.0;
}

// Where the polynomial does not rise throughout the segment, it is trusted for a fifth of the
// parent mass below the parent, and for up to another fifth to either side as far as it rises.
CPSDCalibImp::Range CPSDCalibImp::RangeAroundParent() const {
  constexpr int kMostSteps = 4;
  const double parent = m_current.m_dParentMass;
  const double step = 0.05 * parent;
  // For a parent of 1500 the range starts as 1200 to 1500 and widens in steps of 75, to 900 to
  // 1800 at most. Meanwhile m_polynomialRange still spans the segment, so masses beyond it are
  // judged by the straight lines.
  Range range = {0.8 * parent, parent};
  if (!CheckMonotonicRange(parent, range)) return range;
  for (int i = 0; i < 2 * kMostSteps; ++i) {
    const Range wider =
        i < kMostSteps ? Range{range.low - step, range.high} : Range{range.low, range.high + step};
    if (!CheckMonotonicRange(parent, wider)) break;
    range = wider;
  }
  return range;
}

void CPSDCalibImp::ApplyConstants() {
  constexpr double kMargin = 0.001;
  constexpr double kJustInside = 1e-6;
  // The inner strategy must have its constants before it gives the apparent masses of the segment
  // ends below.
  ApplyInnerConstants();
  m_polynomial = Polynomial(m_current.m_vdEffectiveCoefficients);
  m_polynomialRange = {m_inner.RawToMass(FlightTimeOfPoint(m_current.m_dFirstIndex)) - kMargin,
                       m_inner.RawToMass(FlightTimeOfPoint(m_current.m_dLastIndex)) + kMargin};
  // Taken before the polynomial range may shrink, so that masses on the straight lines within the
  // segment can still be found.
  m_searchRange = {std::abs(m_polynomialRange.low), std::abs(m_polynomialRange.high)};
  // Slope() and AppMassToMass() read these during the checks below, so values from earlier
  // constants must not remain.
  m_slopeBelow = m_slopeAbove = 1.0;

  if (m_current.m_dReflectorVoltage > kSmallestQuantity) {
    const double parent = m_current.m_dParentMass;
    // A polynomial that does not rise at the parent keeps the whole segment as its range, and
    // CheckCalibData() then judges it as it is.
    if (!CheckMonotonicRange(parent, m_polynomialRange) && Slope(parent) > 0.0) {
      m_polynomialRange = RangeAroundParent();
    }
    // Just inside the range Slope() uses the polynomial; outside it would return the very value
    // that is being replaced.
    m_slopeBelow = Slope(m_polynomialRange.low + kJustInside);
    m_slopeAbove = Slope(m_polynomialRange.high - kJustInside);
  }
  CalibrationType::ApplyConstants();
}

CQTXError::ERRORCODES CPSDCalibImp::CheckCalibData() const {
  // The walk through the segment comes last, after the cheaper checks. It covers the search range,
  // straight lines included, because FindAppMass() searches there.
  const bool isUsable = CalibrationType::CheckCalibData() == CQTXError::QTX_OK &&
                        m_current.m_TOFConstants.CheckCalibData() == CQTXError::QTX_OK &&
                        Rises(m_searchRange);
  return isUsable ? CQTXError::QTX_OK : CQTXError::CALIBRATOR_DATAINVALID;
}

// A record holds only what its mode uses.
void CPSDCalibImp::DoSerialize(Blob& blob) const {
  const CPSDCalibrationConstants& c = m_current;
  // Thrown before the first append, so the blob is not left with part of a record.
  if (c.Get_PSDMode() == c.PSD_NOT_SET) throw CQTXBaseException(CQTXBaseException::UNKNOWN_PSD);
  const bool hasSPC = c.m_nPSDMode == c.PSD_SPC_OCP;
  const Vector arrays[] = {c.m_nPSDMode == c.PSD_COEFFICIENTS ? c.m_vdPSDCoefficients : Vector(),
                           hasSPC ? c.m_vdSPCCoefficients : Vector(),
                           hasSPC ? c.m_vdOCPCoefficients : Vector()};
  c.m_TOFConstants.AppendFields(blob);
  AppendLittleEndian(blob, c.m_dReflectorVoltage, c.m_dSegmentVoltage, c.m_dParentMass,
                     hasSPC ? c.m_dSPCReferenceVoltage : 0.0, RoundedIndex(c.m_dFirstIndex),
                     RoundedIndex(c.m_dLastIndex), c.m_nPSDMode);
  // The TOF fields take 40 bytes, the doubles 32, the integers 12, the offsets 12, and the counts
  // with the filler 8. With four SPC and two OCP coefficients the offsets are 0, 104 and 136, and
  // the record ends at 152.
  ArrayOffsets offsets(104);
  for (const Vector& array : arrays) AppendLittleEndian(blob, offsets.Next(array));
  for (const Vector& array : arrays) AppendLittleEndian(blob, StoredCount(array.size()));
  AppendLittleEndian(blob, std::uint16_t{0}, arrays[0], arrays[1], arrays[2]);
}

void CPSDCalibImp::DoDeserialize(LittleEndianReader& record) {
  // The stored offsets count from here, not from the start of the blob.
  const std::size_t start = record.Position();
  CTOFCalibrationConstants tof;
  double reflector, segment, parent, spcReference;
  std::int32_t first, last, mode;
  std::uint32_t offsets[3];
  std::uint16_t counts[3], unused;
  tof.ReadFields(record);
  record.Read(reflector, segment, parent, spcReference, first, last, mode, offsets[0], offsets[1],
              offsets[2], counts[0], counts[1], counts[2], unused);
  Vector arrays[3];
  for (int i = 0; i < 3; ++i) arrays[i] = record.ReadArray<double>(start, offsets[i], counts[i]);

  // The mode picks the overload of Init(), and a value that is neither of the two named falls to
  // the one without coefficients.
  if (mode == m_current.PSD_COEFFICIENTS) {
    m_current.Init(tof, arrays[0], reflector, segment, parent, first, last);
  } else if (mode == m_current.PSD_SPC_OCP) {
    m_current.Init(tof, arrays[1], arrays[2], reflector, segment, parent, spcReference, first,
                   last);
  } else {
    m_current.Init(tof, reflector, segment, parent, first, last);
  }
}

}  // namespace ZELM::QTX
