/*
 * Thins out a trace in one of two ways. By noise, it merges neighbouring points pass after pass
 * while the smoothed values stay within a tolerance taken from the noise of a median baseline
 * filter. By factor, it replaces runs of points by their means and, where the calibrator allows,
 * recomputes the positions with a calibrator stretched to the new spacing. The outcome goes both
 * to the caller's vectors and to m_result.
 */
#include "qtx/filters/internal/ReduceDataImp.h"

#include <cmath>
#include <numeric>
#include <optional>

#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Settings = CReduceDataParameter;
using Signal = std::vector<double>;

// The measured value travels with the point through all passes, so smoothing is checked against it
// and not against the last pass.
struct Point {
  double x;
  double y;
  double measured;  // y may move from here by less than the tolerance
  double tolerance;
};

// Goes through triples that share their ends, and drops the middle of those that can be smoothed:
// none of the three means may lie further from what was measured than the noise allows.
std::vector<Point> MergeTriples(std::vector<Point> points) {
  std::vector<Point> merged;
  std::size_t j = 1;
  // The first triple runs unchecked, so the caller must bring at least three points. Later ones
  // also need points[j + 2].
  for (; j == 1 || j + 2 < points.size(); j += 2) {
    Point &left = points[j - 1], &middle = points[j], &right = points[j + 1];
    // For 9, 12, 9 in the first triple all three means are 10; with tolerances above 2 the 12 goes
    // and both ends become 10.
    const double newLeft = (2.0 * left.y + middle.y) / 3.0;
    const double newRight = (2.0 * right.y + middle.y) / 3.0;
    const double newMiddle =
        j == 1 ? (left.y + middle.y + right.y) / 3.0
               : (points[j - 2].y + left.y + 2.0 * middle.y + right.y + points[j + 2].y) / 6.0;
    const auto allows = [&](const Point& point, double y) {
      return std::abs(y - point.measured) < (j == 1 ? point : middle).tolerance;
    };
    merged.push_back(left);
    if (allows(left, newLeft) && allows(middle, newMiddle) && allows(right, newRight)) {
      merged.back().y = newLeft;
      // This point is the left one of the next triple, which so starts from the smoothed value.
      right.y = newRight;
    } else {
      merged.push_back(middle);
    }
  }
  // Adds the last shared point, which is not copied yet, and up to two points after it.
  merged.insert(merged.end(), points.begin() + j - 1, points.end());
  return merged;
}

// x and y are copies because the filter replaces the intensities; the caller's trace stays whole
// even when this fails.
int FindNoise(const Settings& settings, Signal x, Signal y, Signal& noise) {
  CMedianBaseLineParameter median;
  if (CCalibrator * calibrator; settings.Get_Calibrator(calibrator))
    median.Set_Calibrator(*calibrator);
  int status;
  CFilterBase filter(CFilterBase::MEDIAN_BASELINE, median, status);
  filter.Filter(&x, &y, status);
  if (status != CQTXError::QTX_OK) return CQTXError::REDUCEDATA_BASELINE_FAILED;
  CBaseLineResult baseLine;
  CFunction function;
  filter.GetResult(baseLine, status);
  if (status != CQTXError::QTX_OK || !baseLine.Get_NoiseFunction(function)) {
    return CQTXError::REDUCEDATA_NOISE_FAILED;
  }
  function(x, noise);
  return CQTXError::QTX_OK;
}

// The means of the runs around every factor-th point. With an even factor, neighbouring runs share
// a point. The first run begins, and the last one ends, with the trace.
void AverageRuns(std::size_t factor, Signal& x, Signal& y) {
  const std::size_t n = y.size(), half = factor / 2;
  // Factor 3 averages three whole points. Factor 4 spans five, whose outer two count half, so the
  // weights still sum to 4.
  const double edge = factor % 2 == 1 ? 1.0 : 0.5;
  const auto sum = [&](std::size_t first, std::size_t end) {
    return std::accumulate(y.begin() + first, y.begin() + end, 0.0);
  };
  Signal positions = {x[0]}, means = {(sum(0, half) + edge * y[half]) / (half + edge)};
  std::size_t centre = factor;
  for (; centre + factor < n; centre += factor) {
    const double edges = edge * (y[centre - half] + y[centre + half]);
    positions.push_back(x[centre]);
    means.push_back((edges + sum(centre - half + 1, centre + half)) / factor);
  }
  // The last run takes what is left: with 12 points and factor 4 it goes from point 6, at half
  // weight, to point 11, a weight of 5.5 in all.
  const std::size_t first = centre - half;
  positions.push_back(x.back());
  means.push_back((edge * y[first] + sum(first + 1, n)) / (edge + (n - 1 - first)));
  x = std::move(positions);
  y = std::move(means);
}

// Point j of the result is what point j * factor was. Nothing unless it is a time-of-flight
// calibrator without temperatures.
std::optional<CCalibrator> Stretched(CCalibrator calibrator, double factor) {
  if (!IsPlainTOF(calibrator.GetStrategyID())) return std::nullopt;
  UseTOFConstants(calibrator, [&](auto& constants, auto& law) {
    // The offset moves into the delay while the interval is still the old one. Delay 100, interval
    // 0.5, offset 4 and factor 3 give 102 and 1.5.
    law.m_dDelay += calibrator.GetIndexOffset() * law.m_dSampleInterval;
    law.m_dSampleInterval *= factor;
    calibrator.SetIndexOffset(0);
    calibrator.SetCalibConstants(constants);
  });
  return calibrator;
}

}  // namespace

void CReduceDataImp::Filter(Signal* x, Signal* y, int& error) {
  m_result.InvalidateResult();
  error = x == nullptr || y == nullptr ? CQTXError::REDUCEDATA_INVALID_ARRAY
          : x->size() != y->size()     ? CQTXError::REDUCEDATA_DATA_SIZE
                                       : CQTXError::QTX_OK;
  if (error != CQTXError::QTX_OK) return;
  const auto mode =
      SettingOr(m_parameter, &Settings::Get_ReductionMode, Settings::kDefaultReductionMode);
  // When the noise cannot be found, x and y are unchanged, and the result still receives them.
  if (mode == Settings::REDUCE_BY_NOISE) error = ReduceByNoise(*x, *y);
  if (mode == Settings::REDUCE_BY_FACTOR) ReduceByFactor(*x, *y);
  m_result.Set_XValues(*x);
  m_result.Set_YValues(*y);
  x->shrink_to_fit();
  y->shrink_to_fit();
}

int CReduceDataImp::ReduceByNoise(Signal& x, Signal& y) const {
  constexpr double kWorthAnotherPass = 0.95;  // of the points were left
  Signal noise;
  const int status = FindNoise(m_parameter, x, y, noise);
  if (status != CQTXError::QTX_OK) return status;
  const double factor =
      SettingOr(m_parameter, &Settings::Get_NoiseFactor, Settings::kDefaultNoiseFactor);
  std::vector<Point> points(x.size());
  for (std::size_t i = 0; i < x.size(); ++i) points[i] = {x[i], y[i], y[i], noise[i] * factor};
  // The loop ends once a pass drops too little: 96 points left of 100 stop it, 94 do not.
  while (points.size() >= 4) {
    const double before = static_cast<double>(points.size());
    points = MergeTriples(std::move(points));
    if (points.size() > kWorthAnotherPass * before) break;
  }
  x.clear();
  y.clear();
  for (const Point& point : points) {
    x.push_back(point.x);
    y.push_back(point.y);
  }
  return CQTXError::QTX_OK;
}

void CReduceDataImp::ReduceByFactor(Signal& x, Signal& y) {
  std::size_t factor =
      SettingOr(m_parameter, &Settings::Get_ReductionFactor, Settings::kDefaultReductionFactor);
  CCalibrator* calibrator = nullptr;
  m_parameter.Get_Calibrator(calibrator);
  if (factor < 2 || x.size() < 2) {
    if (calibrator != nullptr) m_result.Set_Calibrator(*calibrator);
    return;
  }
  if (x.size() / factor >= 3) {
    AverageRuns(factor, x, y);
  } else {
    // Too short for three runs, so the two ends remain, both with the mean of all. For 10 points
    // the factor becomes 9, since point 1 is now the old point 9.
    factor = x.size() - 1;
    x = {x.front(), x.back()};
    y.assign(2, Mean(y));
  }

  if (calibrator == nullptr) return;
  const std::optional<CCalibrator> stretched = Stretched(*calibrator, static_cast<double>(factor));
  Signal masses;
  // Positions and calibrator change together; otherwise the picked positions stay and the result
  // gets no calibrator.
  if (stretched && stretched->IndexToMass(0, x.size() - 1, masses) == CQTXError::QTX_OK) {
    x = std::move(masses);
    m_result.Set_Calibrator(*stretched);
  }
}

}  // namespace ZELM::QTX
