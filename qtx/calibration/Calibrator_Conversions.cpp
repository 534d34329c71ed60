/*
 * Converts between raw values, point indices and masses, for one value or for a whole vector. Raw
 * values are the hub: the strategy converts to and from them, and a conversion between mass and
 * index takes two steps through them. The calls run inside a guard whose flags name what they
 * need, and the outcome is shared through m_error even though the methods are const. Indices
 * worked out from raw values pass through m_limits, while indices handed in go to the strategy as
 * they are. The width conversions build on this by converting both ends of an interval and taking
 * the distance.
 */
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/CalibratorGuard.h"
#include "qtx/calibration/internal/CalibratorImp.h"

namespace ZELM::QTX {

double CCalibrator::IndexToRaw(int index) const {
  return Guarded(kNeedsSuccess | kRecordsException, [&] { return m_strategy->IndexToRaw(index); });
}

double CCalibrator::DIndexToRaw(double index) const {
  return Guarded(kNeedsSuccess | kRecordsException, [&] { return m_strategy->DIndexToRaw(index); });
}

double CCalibrator::MassToRaw(double mass) const {
  return Guarded(kNeedsConstants | kRecordsException, [&] { return m_strategy->MassToRaw(mass); });
}

int CCalibrator::RawToIndex(double raw) const {
  return Guarded(kNeedsConstants, [&] { return m_limits.Clamp(m_strategy->RawToIndex(raw)); });
}

double CCalibrator::RawToDIndex(double raw) const {
  return Guarded(kNeedsConstants | kRecordsException,
                 [&] { return m_limits.Clamp(m_strategy->RawToDIndex(raw)); });
}

double CCalibrator::RawToMass(double raw) const {
  return Guarded(kNeedsConstants | kRecordsException, [&] { return m_strategy->RawToMass(raw); });
}

// The second step takes whatever the first one returns, even after an error, because a single
// value has no room for a code. The vector forms stop after a failed first step instead.
int CCalibrator::MassToIndex(double mass) const { return RawToIndex(MassToRaw(mass)); }
double CCalibrator::IndexToMass(int index) const { return RawToMass(IndexToRaw(index)); }
double CCalibrator::MassToDIndex(double mass) const { return RawToDIndex(MassToRaw(mass)); }
double CCalibrator::DIndexToMass(double index) const { return RawToMass(DIndexToRaw(index)); }

CQTXError::ERRORCODES CCalibrator::IndexToRaw(const std::vector<int>& index,
                                              std::vector<double>& raw) const {
  return GuardedVector(index, raw, [&] { return m_strategy->IndexToRaw(index, raw); });
}

CQTXError::ERRORCODES CCalibrator::DIndexToRaw(const std::vector<double>& index,
                                               std::vector<double>& raw) const {
  return GuardedVector(index, raw, [&] { return m_strategy->DIndexToRaw(index, raw); });
}

CQTXError::ERRORCODES CCalibrator::MassToRaw(const std::vector<double>& mass,
                                             std::vector<double>& raw) const {
  return GuardedVector(mass, raw, [&] { return m_strategy->MassToRaw(mass, raw); });
}

CQTXError::ERRORCODES CCalibrator::RawToMass(const std::vector<double>& raw,
                                             std::vector<double>& mass) const {
  return GuardedVector(raw, mass, [&] { return m_strategy->RawToMass(raw, mass); });
}

CQTXError::ERRORCODES CCalibrator::RawToIndex(const std::vector<double>& raw,
                                              std::vector<int>& index) const {
  return GuardedVector(raw, index, [&] {
    m_strategy->RawToIndexEach(raw, index);
    m_limits.Clamp(index);
    // The results of the two calls above are not used, so the code is read from the error state
    // once they are done.
    return GetCalibrationError();
  });
}

CQTXError::ERRORCODES CCalibrator::RawToDIndex(const std::vector<double>& raw,
                                               std::vector<double>& index) const {
  return GuardedVector(raw, index, [&] {
    // Sized before the strategy runs, so that there is one index for each raw value.
    index.resize(raw.size());
    m_strategy->RawToDIndex(raw, index);
    m_limits.Clamp(index);
    return GetCalibrationError();
  });
}

// Chains two vector conversions through a local vector of raw values. The parameter types pick the
// vector overloads of the methods passed in, and these bring their own guards and clamping: masses
// {500, 1000} become two raw values, and RawToIndex then limits the indices made from them. The
// second step runs only after QTX_OK, so it never works on raw values from a failed first step.
template <class From, class To>
CQTXError::ERRORCODES CCalibrator::ConvertThroughRaw(const std::vector<From>& from,
                                                     std::vector<To>& to,
                                                     Conversion<From, double> toRaw,
                                                     Conversion<double, To> fromRaw) const {
  return GuardedVector(from, to, [&] {
    std::vector<double> raw;
    m_error = (this->*toRaw)(from, raw);
    if (m_error == CQTXError::QTX_OK) m_error = (this->*fromRaw)(raw, to);
    return m_error;
  });
}

CQTXError::ERRORCODES CCalibrator::MassToIndex(const std::vector<double>& mass,
                                               std::vector<int>& index) const {
  return ConvertThroughRaw(mass, index, &CCalibrator::MassToRaw, &CCalibrator::RawToIndex);
}

CQTXError::ERRORCODES CCalibrator::IndexToMass(const std::vector<int>& index,
                                               std::vector<double>& mass) const {
  return ConvertThroughRaw(index, mass, &CCalibrator::IndexToRaw, &CCalibrator::RawToMass);
}

CQTXError::ERRORCODES CCalibrator::MassToDIndex(const std::vector<double>& mass,
                                                std::vector<double>& index) const {
  return ConvertThroughRaw(mass, index, &CCalibrator::MassToRaw, &CCalibrator::RawToDIndex);
}

CQTXError::ERRORCODES CCalibrator::DIndexToMass(const std::vector<double>& index,
                                                std::vector<double>& mass) const {
  return ConvertThroughRaw(index, mass, &CCalibrator::DIndexToRaw, &CCalibrator::RawToMass);
}

// Gives the masses of all indices from first to last, both included, in rising order of index
// whichever way round the ends come. With first 5 and last 3, low is 3 and count is 3, for the
// indices 3, 4 and 5.
CQTXError::ERRORCODES CCalibrator::IndexToMass(int first, int last,
                                               std::vector<double>& mass) const {
  // 64 bits are needed because the range 0 to INT_MAX already has one more point than an int can
  // hold. The braces matter too: this form of minmax returns values, where the one with two
  // arguments would return references to temporaries.
  const auto [low, high] = std::minmax<std::int64_t>({first, last});
  const std::size_t count = high - low + 1;
  return Guarded(
      kNeedsSuccess | kRecordsException,
      [&] {
        // In place, so that a wide range takes its memory only once.
        mass.resize(count);
        // The cast brings negative indices back where the sum with the unsigned i wraps around:
        // low -2 and i 1 give -1. A double holds any int exactly, so the indices can wait in the
        // output vector.
        for (std::size_t i = 0; i < count; ++i) mass[i] = static_cast<int>(low + i);
        // Input and output are the same vector in both steps, so a strategy must read an element
        // before it overwrites it.
        m_error = m_strategy->DIndexToRaw(mass, mass);
        if (m_error == CQTXError::QTX_OK) return m_error = m_strategy->RawToMass(mass, mass);
        // The vector still holds indices or half-converted values here, which must not pass for
        // masses.
        mass.assign(count, 0.0);
        return m_error;
      },
      [&] {
        mass.assign(count, 0.0);
        return m_error;
      });
}

// Converts a width in points at a given mass into a width in mass. Around index 3, a width of 10
// would run from -2 to 8; it is moved to 0 to 10, which keeps its full length. The absolute value
// keeps the width positive where the mass falls as the index rises.
CQTXError::ERRORCODES CCalibrator::IndexWidthToMass(double mass, double indexWidth,
                                                    double& massWidth) const {
  return Guarded(
      kNeedsSuccess | kRecordsException,
      [&] {
        // The interval around the mass, moved up when it would start before the spectrum.
        const double low = std::max(MassToDIndex(mass) - 0.5 * indexWidth, 0.0);
        massWidth = std::abs(DIndexToMass(low + indexWidth) - DIndexToMass(low));
        return GetCalibrationError();
      },
      [&] {
        massWidth = 0.0;
        return m_error;
      });
}

CQTXError::ERRORCODES CCalibrator::MassWidthToIndex(double mass, double massWidth,
                                                    double& indexWidth) const {
  return Guarded(
      kNeedsSuccess | kRecordsException,
      [&] {
        indexWidth = -1.0;  // stays when the strategy throws
        indexWidth = m_limits.isSet ? IndexWidthWithinLimits(mass, massWidth)
                                    : IndexWidthFromStart(mass, massWidth);
        return GetCalibrationError();
      },
      [&] {
        indexWidth = 0.0;
        return m_error;
      });
}

// Both ends go through the clamping in RawToDIndex, so an interval that reaches past a limit would
// come out too short. The callers therefore move it inside first.
double CCalibrator::IndexWidthBetween(double lowMass, double highMass) const {
  return std::abs(MassToDIndex(highMass) - MassToDIndex(lowMass));
}

// The interval around the mass, moved to lie within the index limits. A width of nothing is one
// point.
double CCalibrator::IndexWidthWithinLimits(double mass, double massWidth) const {
  // A limit equal to the default of IndexLimits counts as open. It becomes an infinite mass, which
  // no interval can cross.
  constexpr IndexLimits kNone;
  constexpr double kUnbounded = std::numeric_limits<double>::infinity();
  // Sorted by mass, since the lower index need not have the lower mass.
  const auto [lowest, highest] =
      std::minmax({m_limits.Lower() == kNone.min ? -kUnbounded : IndexToMass(m_limits.Lower()),
                   m_limits.Upper() == kNone.max ? kUnbounded : IndexToMass(m_limits.Upper())});
  const double low = mass - 0.5 * massWidth;
  const double high = mass + 0.5 * massWidth;

  double indexWidth = 0.0;
  if (low >= lowest && high <= highest) {
    indexWidth = IndexWidthBetween(low, high);
  } else if (lowest + massWidth > highest) {
    // An interval wider than the whole range cannot be moved to fit, so its width follows from the
    // average number of points per mass: 100 points over masses 500 to 1000 give 400 for a width
    // of 2000. The cast comes before the subtraction, which could overflow as int. Limits with
    // equal masses would divide by zero and give 0.0 instead.
    const double points = static_cast<double>(m_limits.Upper()) - m_limits.Lower() - 1.0;
    indexWidth = highest > lowest ? massWidth * points / (highest - lowest) : 0.0;
  } else if (low < lowest) {
    // The full width fits from here on, as the branch before has dealt with wider ones. With
    // lowest at 500, a width of 1 around 500.2 is measured from 500 to 501.
    indexWidth = IndexWidthBetween(lowest, lowest + massWidth);
  } else {
    indexWidth = IndexWidthBetween(highest - massWidth, highest);
  }
  return indexWidth == 0.0 ? 1.0 : indexWidth;
}

// The interval around the mass, moved up when it would start before index 0. Where the calibration
// gives no width, a somewhat smaller mass has to do.
double CCalibrator::IndexWidthFromStart(double mass, double massWidth) const {
  // Bounds the search: 200 steps of 5 percent take a mass of 1000 down to about 0.035.
  constexpr int kMostAttempts = 200;
  const double start = IndexToMass(0);
  double indexWidth = 0.0;
  for (int attempt = 0; attempt < kMostAttempts; ++attempt) {
    const double low = std::max(mass - 0.5 * massWidth, start);
    indexWidth = IndexWidthBetween(low, low + massWidth);
    // Another attempt is pointless once there is a width, and also for a width or mass of zero,
    // which a smaller mass cannot change. NaN counts as a width here and ends the loop as well.
    if (indexWidth != 0.0 || massWidth == 0.0 || mass == 0.0) break;
    if (GetCalibrationError() != CQTXError::QTX_OK) break;
    mass *= 0.95;
  }
  return indexWidth;
}

// For strategy calls that return a mass and no code. The strategy's error is fetched after the
// call and replaces m_error, so it belongs to this conversion.
template <class Call>
double CCalibrator::ConvertMass(Call call) const {
  return Guarded(kNeedsSuccess | kRecordsException, [&] {
    const double mass = call();
    m_error = m_strategy->GetCalibrationError();
    return mass;
  });
}

double CCalibrator::AppMassToMass(double mass) const {
  return ConvertMass([&] { return m_strategy->AppMassToMass(mass); });
}
double CCalibrator::MassToAppMass(double mass) const {
  return ConvertMass([&] { return m_strategy->MassToAppMass(mass); });
}
double CCalibrator::PreciseMassToMass(double mass) const {
  return ConvertMass([&] { return m_strategy->PreciseMassToMass(mass); });
}
double CCalibrator::MassToPreciseMass(double mass) const {
  return ConvertMass([&] { return m_strategy->MassToPreciseMass(mass); });
}

CQTXError::ERRORCODES CCalibrator::AppMassToMass(const std::vector<double>& in,
                                                 std::vector<double>& out) const {
  return GuardedVector(in, out, [&] {
    // The strategy converts in place, so it works on a copy and the input stays intact. When both
    // arguments are the same vector, as in the overloads with one argument below, this is a
    // harmless self-assignment.
    out = in;
    return m_error = m_strategy->AppMassToMass(out);
  });
}
CQTXError::ERRORCODES CCalibrator::MassToAppMass(const std::vector<double>& in,
                                                 std::vector<double>& out) const {
  return GuardedVector(in, out, [&] {
    out = in;
    return m_error = m_strategy->MassToAppMass(out);
  });
}
CQTXError::ERRORCODES CCalibrator::PreciseMassToMass(const std::vector<double>& in,
                                                     std::vector<double>& out) const {
  return GuardedVector(in, out, [&] {
    out = in;
    m_strategy->PreciseMassToMass(out);
    return m_error;
  });
}
CQTXError::ERRORCODES CCalibrator::MassToPreciseMass(const std::vector<double>& in,
                                                     std::vector<double>& out) const {
  return GuardedVector(in, out, [&] {
    out = in;
    m_strategy->MassToPreciseMass(out);
    return m_error;
  });
}

CQTXError::ERRORCODES CCalibrator::AppMassToMass(std::vector<double>& masses) const {
  return AppMassToMass(masses, masses);
}
CQTXError::ERRORCODES CCalibrator::MassToAppMass(std::vector<double>& masses) const {
  return MassToAppMass(masses, masses);
}
CQTXError::ERRORCODES CCalibrator::PreciseMassToMass(std::vector<double>& masses) const {
  return PreciseMassToMass(masses, masses);
}
CQTXError::ERRORCODES CCalibrator::MassToPreciseMass(std::vector<double>& masses) const {
  return MassToPreciseMass(masses, masses);
}

}  // namespace ZELM::QTX
