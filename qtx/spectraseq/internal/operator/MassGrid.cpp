/*
 * Holds the masses of consecutive data points of a calibrator and extends them at both ends,
 * leaving those it already has untouched. A mass is converted to an index, rounded to a point, and
 * checked by converting that point back. The index offset of m_calibrator follows each growth in
 * front, while m_unshifted keeps the original one for conversions from mass. Failed conversions
 * come back as empty values, and their errors are cleared at once so that they don't spoil the
 * next conversion.
 */
#include "qtx/spectraseq/internal/operator/MassGrid.h"

#include <cmath>
#include <cstring>
#include <numeric>
#include <stdexcept>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/spectraseq/internal/Resampling.h"

namespace ZELM::QTX::internal {
namespace {

// Slack for rounding, in mass units and in points: an index of 4.99999999999 still counts as 5.
constexpr double kSameMass = 1e-8;
constexpr double kSameIndex = 1e-10;

bool IsUsable(const CCalibrator& calibrator) {
  return calibrator.GetCalibrationError() == CQTXError::QTX_OK;
}

}  // namespace

CCalibrator WithAxisOver(const CCalibrator& calibrator, MassWindow range) {
  CCalibrator moved = calibrator;
  // Both ends are converted before the copy is changed, since the steps below alter what its raw
  // values mean.
  const double low = moved.MassToRaw(range.low), high = moved.MassToRaw(range.high);
  if (!IsUsable(moved) || !std::isfinite(low) || !std::isfinite(high)) return calibrator;
  moved.SetIndexOffset(0);
  if (moved.GetStrategyID() == CCalibrationConstants::LINEAR) {
    // Its raw values are the indices themselves, so the mass at zero has to move.
    double massAtZero, massPerPoint, unused;
    moved.GetMainCalibConstants(massAtZero, massPerPoint, unused);
    // With 50 at zero, 0.5 per point and a low mass of 60.2, the raw value is 20.4, so the axis
    // starts at point 20 and its mass at zero becomes 60.
    moved.SetMainCalibConstants(massAtZero + massPerPoint * std::floor(low + kSameIndex),
                                massPerPoint, unused);
  } else {
    moved.ApplyRawBounds(low, high);
  }
  return IsUsable(moved) ? moved : calibrator;
}

MassGrid::MassGrid(const OperatorSettings& settings, std::span<const double> firstMasses)
    : m_firstRange{firstMasses.front(), firstMasses.back()} {
  auto& [low, high] = m_firstRange;
  // The settings can only widen the range of the first spectrum, never cut it.
  if (double mass; settings.Get_StartMass(mass)) low = std::min(low, mass);
  if (double mass; settings.Get_EndMass(mass)) high = std::max(high, mass);
  if (CCalibrator * given; settings.Get_Calibrator(given)) {
    m_calibrator = *given;
    m_calibrator.ClearCalibrationError();
  } else {
    const double step =
        SettingOr(settings, &OperatorSettings::Get_MassWidth, OperatorSettings::kDefaultMassWidth);
    // A single mass would leave a range without length. This way the grid has at least one step.
    high = std::max(high, low + step);
    m_calibrator = CCalibrator(CLinearCalibrationConstants(std::trunc(low), step));
  }
  m_unshifted = m_calibrator;
}

std::optional<double> MassGrid::IndexOf(double mass) const {
  const double index = m_unshifted.MassToDIndex(mass);
  const bool exists = IsUsable(m_unshifted) && !std::isnan(index);
  m_unshifted.ClearCalibrationError();
  if (!exists) return std::nullopt;
  // Converts from the original offset to the current one. If that went from 0 to -3 because 3
  // points were put in front, index 5 becomes 8.
  return index + m_unshifted.GetIndexOffset() - m_calibrator.GetIndexOffset();
}

// All masses of the grid come from here, since those of single indices can differ in the last
// digit.
bool MassGrid::AppendMasses(double first, double end, std::vector<double>& masses) const {
  // An empty stretch is no failure. A NaN ends here too, which MassOf recognizes by the missing
  // mass.
  if (!(first < end)) return true;
  std::vector<double> indices(end - first), added;
  std::iota(indices.begin(), indices.end(), first);
  const bool exist = m_calibrator.DIndexToMass(indices, added) == CQTXError::QTX_OK &&
                     IsUsable(m_calibrator) && AllFinite(added);
  m_calibrator.ClearCalibrationError();
  // What was converted is appended even on failure, so callers must drop the vector when this
  // returns false.
  masses.insert(masses.end(), added.begin(), added.end());
  return exist;
}

std::optional<double> MassGrid::MassOf(double index) const {
  std::vector<double> mass;
  return AppendMasses(index, index + 1.0, mass) && !mass.empty() ? std::optional(mass[0])
                                                                 : std::nullopt;
}

std::optional<double> MassGrid::PointAtOrBelow(double mass) const {
  const std::optional<double> index = IndexOf(mass);
  if (!index) return index;
  // Truncation goes towards zero, so a mass in front of the grid with index -0.6 gives point 0.
  // That point's mass is too high, and the next line steps down to -1.
  double point = std::trunc(*index + kSameIndex);
  if (mass < MassOf(point).value_or(mass) - kSameMass) point -= 1.0;
  // A point without a mass lies beyond the end of the calibrator, so its inner neighbour is taken.
  return MassOf(point) ? point : point + 1.0;
}

std::optional<double> MassGrid::PointAtOrAbove(double mass) const {
  const std::optional<double> index = IndexOf(mass);
  if (!index) return index;
  // Index 3.2 rounds to 3, whose mass is too low, and is then raised to 4. Index 3.7 gives 4
  // directly.
  double point = std::floor(*index + 0.5);
  if (mass > MassOf(point).value_or(mass) + kSameMass) point += 1.0;
  return MassOf(point) ? point : point - 1.0;
}

MassWindow MassGrid::FirstEnds() const {
  const auto [low, high] = m_firstRange;
  const std::optional<double> first = PointAtOrBelow(low), last = PointAtOrAbove(high);
  return {first ? MassOf(*first).value_or(low) : low, last ? MassOf(*last).value_or(high) : high};
}

std::size_t MassGrid::Cover(MassWindow range, std::size_t pointsOfRun) {
  const bool isNew = m_masses.empty();
  const double size = m_masses.size();
  double first = 0.0, last = size - 1.0;
  if (isNew) {
    // A new grid starts from the range fixed at construction, which includes the first spectrum.
    // The argument only matters later.
    first = PointAtOrBelow(m_firstRange.low).value_or(0.0);
    last = std::max(first, PointAtOrAbove(m_firstRange.high).value_or(first));
  } else {
    if (range.low < m_masses.front())
      first = std::min(first, PointAtOrBelow(range.low).value_or(first));
    if (range.high > m_masses.back())
      last = std::max(last, PointAtOrAbove(range.high).value_or(last));
    if (last - first + 1.0 == size) return 0;
  }
  // Indices are relative to the present first point, so growth in front makes first negative and
  // lowers the offset.
  const double offset = m_calibrator.GetIndexOffset() + first;
  // The comparison is negated so that NaN and infinite sizes are refused as well.
  if (!(last - first < MostAxisPoints(pointsOfRun)) || offset != SaturatingCast<int>(offset)) {
    throw std::length_error("The mass grid would have too many points.");
  }

  std::vector<double> front, back;
  // A new grid comes entirely from the first call and is therefore returned as points in front.
  if (!AppendMasses(first, isNew ? last + 1.0 : 0.0, front) ||
      (!isNew && !AppendMasses(size, last + 1.0, back))) {
    throw std::domain_error("The calibrator has no masses for the grid.");
  }
  m_masses.insert(m_masses.begin(), front.begin(), front.end());
  m_masses.insert(m_masses.end(), back.begin(), back.end());
  // The offset may only change after both stretches have been converted, as their indices count
  // from the old first point.
  m_calibrator.SetIndexOffset(offset);
  return front.size();
}

bool MassGrid::Carries(const CheckedSpectrum& spectrum) const {
  if (spectrum.calibrator == nullptr || spectrum.x.size() != m_masses.size()) return false;
  CCalibrator other = *spectrum.calibrator;
  other.ClearCalibrationError();
  // Compares bits, so the smallest difference in a mass counts.
  return other == m_calibrator &&
         std::memcmp(spectrum.x.data(), m_masses.data(), spectrum.x.size_bytes()) == 0;
}

// Stored forms of a calibrator may lack the index offset, so the axis itself is moved where the
// type of calibration can do that exactly. Rounding can leave the first mass just short of its
// point; a second attempt starts a little above it.
CCalibrator MassGrid::Calibrator() const {
  const auto keepsPoint = [](const CCalibrator& calibrator, double index, double mass) {
    constexpr double kTolerance = 1e-6;  // points
    // The error is asked for after the conversion, which may be what sets it.
    return std::abs(calibrator.MassToDIndex(mass) - index) < kTolerance && IsUsable(calibrator);
  };
  for (const double start : {0.0, 0.25}) {
    const CCalibrator moved =
        WithAxisOver(m_calibrator, {MassOf(start).value_or(m_masses.front()), m_masses.back()});
    // Checking both ends also shows that the spacing has survived the move.
    if (keepsPoint(moved, 0.0, m_masses.front()) &&
        keepsPoint(moved, m_masses.size() - 1.0, m_masses.back()))
      return moved;
  }
  return m_calibrator;
}

}  // namespace ZELM::QTX::internal
