/*
 * Carries masses from one calibrator to another and tells how many data points a peak spans.
 * Recalibration is left to CalibratorChange. The point widths come either from one average over
 * the index range or, for a fixed resolution, from a list of segments whose borders PeakSpan finds
 * by search. Failures are returned as codes, and the segment lists are written only on success.
 */
#include "qtx/calibration/CalibrationTools.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "qtx/calibration/internal/CalibratorChange.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr unsigned int kFewestPoints = 2;

double MassAt(const CCalibrator& calibrator, unsigned int index) {
  return calibrator.IndexToMass(SaturatingCast<int>(index));
}

// Rounds to the nearest whole number, so 3.6 becomes 4, but never goes below the given minimum.
unsigned int WholePoints(double points, unsigned int fewest) {
  return std::max(SaturatingCast<unsigned int>(points + 0.5), fewest);
}

// How many points a peak of one resolution spans along the spectrum. Between the ends of the mass
// range this is close to a straight line, from which the search for an exact place can start.
class PeakSpan {
 public:
  PeakSpan(const CCalibrator& calibrator, double resolution, double lowMass, double highMass)
      : m_calibrator(calibrator),
        m_resolution(resolution),
        m_lowMass(lowMass),
        m_highMass(highMass) {
    constexpr double kStep = 10.0;
    const auto pointsPerMass = [&](double mass) {
      return (calibrator.MassToDIndex(mass + kStep) - calibrator.MassToDIndex(mass)) / kStep;
    };
    // A peak is mass / resolution wide. With 20 points per mass unit at mass 1000 and resolution
    // 5000, it is 0.2 wide and spans 4 points.
    m_pointsAtLow = pointsPerMass(lowMass) * lowMass / resolution;
    // Starts one step below the end so that the measured stretch ends at highMass.
    m_pointsAtHigh = pointsPerMass(highMass - kStep) * highMass / resolution;
    m_slope = (m_pointsAtHigh - m_pointsAtLow) / (highMass - lowMass);
  }

  double PointsAtLowMass() const { return m_pointsAtLow; }
  double PointsAtHighMass() const { return m_pointsAtHigh; }

  // The mass at which a peak spans that many points, within a tenth of a point. Where the span
  // jumps, the place of the jump.
  double MassOf(double points) const {
    constexpr int kMostSteps = 200;
    constexpr double kSmallestStep = 1e-9;
    // The first guess lies on the straight line: with 4 points at mass 1000 and 8 at 2000, 6.5
    // points are expected at 1625.
    double mass = std::clamp(m_lowMass + (points - m_pointsAtLow) / m_slope, m_lowMass, m_highMass);
    double step = 10.0;
    bool isPassed = false;  // the steps grow until they have passed the mass, and shrink from then
    for (int i = 0; i < kMostSteps && std::abs(step) > kSmallestStep; ++i) {
      const double excess = Measure(mass) - points;
      // Written as a negation so that NaN ends the search too.
      if (!(std::abs(excess) > 0.1)) break;
      // The mass is passed when the last move went up and the span is now too large, or down and
      // too small. The first round has made no move yet, so it does not count.
      isPassed |= i > 0 && (excess > 0.0) == (step > 0.0);
      // The span is taken to grow with mass, so too many points send the search down.
      step = std::copysign(i == 0 ? step : isPassed ? 0.5 * step : 2.0 * step, -excess);
      const double next = std::clamp(mass + step, m_lowMass, m_highMass);
      if (next == mass) break;
      // At the ends of the range the move is shorter than planned, and the next step has to build
      // on the real one.
      step = next - mass;
      mass = next;
    }
    return mass;
  }

 private:
  double Measure(double mass) const {
    double pointsPerMass = 0.0;
    m_calibrator.MassWidthToIndex(mass, 1.0, pointsPerMass);
    return pointsPerMass * mass / m_resolution;
  }

  // Only a reference, so the calibrator has to outlive this object.
  const CCalibrator& m_calibrator;
  double m_resolution;
  double m_lowMass;
  double m_highMass;
  double m_pointsAtLow;
  double m_pointsAtHigh;
  double m_slope;
};

}  // namespace

CQTXError::ERRORCODES CCalibrationTools::RecalibrateMass(double& mass, const CCalibrator& from,
                                                         const CCalibrator& to) const {
  return CalibratorChange(from, to).RecalibrateMass(mass);
}

CQTXError::ERRORCODES CCalibrationTools::RecalibrateMass(std::vector<double>& masses,
                                                         const CCalibrator& from,
                                                         const CCalibrator& to) const {
  return CalibratorChange(from, to).RecalibrateMasses(masses);
}

CQTXError::ERRORCODES CCalibrationTools::CalcPointWidth(
    const CCalibrator& calibrator, unsigned int first, unsigned int last, double peakWidth,
    std::vector<unsigned int>& segments, std::vector<unsigned int>& pointWidths) const {
  if (last <= first) return CQTXError::QTX_ARRAYSIZE;
  const double range = MassAt(calibrator, last) - MassAt(calibrator, first);
  // IndexToMass returns just a mass, so a failure of either call above is read from the
  // calibrator's state.
  const ERRORCODES error = calibrator.GetCalibrationError();
  if (error != CQTXError::QTX_OK) return error;
  // For 1000 indices over 500 mass units, a width of 1.5 spans 3 points. An empty mass range ends
  // up with the minimum of 2.
  const double points = range == 0.0 ? 0.0 : (last - first) * peakWidth / range;
  segments = {first, last};
  pointWidths = {WholePoints(points, kFewestPoints)};
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CCalibrationTools::CalcPointWidth(
    const CCalibrator& calibrator, unsigned int first, unsigned int last, double resolution,
    unsigned int minPoints, std::vector<unsigned int>& segments,
    std::vector<unsigned int>& pointWidths) const {
  const double lowMass = MassAt(calibrator, first);
  const double highMass = MassAt(calibrator, last);
  for (const double mass : {lowMass, highMass}) {
    double width = 0.0;
    const ERRORCODES error = calibrator.MassWidthToIndex(mass, 1.0, width);
    if (error != CQTXError::QTX_OK) return error;
  }
  // Refuses a falling or flat axis and NaN as well; PeakSpan divides by this difference.
  if (!(highMass - lowMass > 1e-8)) return CQTXError::CALIBRATOR_PARAMETER;

  const PeakSpan span(calibrator, std::max(1.0, resolution), lowMass, highMass);
  const unsigned int fewest =
      WholePoints(span.PointsAtLowMass(), std::max(minPoints, kFewestPoints));
  // Never less than fewest, so the unsigned subtraction below cannot wrap around.
  const unsigned int most = WholePoints(span.PointsAtHighMass(), fewest);
  // The span cannot grow by more points than the spectrum has, unless the axis is none.
  const std::int64_t steps = std::abs(std::int64_t{last} - first);
  if (most - fewest > steps + 1) return CQTXError::CALIBRATOR_PARAMETER;

  std::vector<unsigned int> starts = {first};
  std::vector<unsigned int> widths = {fewest};
  // The next count may be one that 32 bits cannot hold.
  for (std::uint64_t points = std::uint64_t{fewest} + 1; points < most; ++points) {
    // A new count starts where rounding would switch to it: 5 points begin where the span reaches
    // 4.5.
    const int index = std::max(0, calibrator.MassToIndex(span.MassOf(points - 0.5)));
    const ERRORCODES error = calibrator.GetCalibrationError();
    if (error != CQTXError::QTX_OK) return error;
    const unsigned int start = std::min<unsigned int>(index, last);
    // A border before the previous one would put the segments out of order, so this count is left
    // out.
    if (start < starts.back()) continue;
    starts.push_back(start);
    widths.push_back(points);
  }
  // The closing index makes segments one entry longer than pointWidths, as segment i needs both
  // its ends.
  starts.push_back(last);
  segments = std::move(starts);
  pointWidths = std::move(widths);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
