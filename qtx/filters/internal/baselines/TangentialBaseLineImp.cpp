#include "qtx/filters/internal/baselines/TangentialBaseLineImp.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace ZELM::QTX {

using namespace internal;

namespace {

// The lower convex hull of the points from the current one to the end of a window. Both ends only
// ever move on, so that all steps together take linear time.
class SlidingHull {
 public:
  explicit SlidingHull(const std::vector<double>& y) : m_y(y) {}

  // Includes the points up to `end`. Those without a number are never touched from below.
  void ExtendTo(std::int64_t end) {
    for (; m_next <= end; ++m_next) {
      if (std::isnan(m_y[m_next])) continue;
      while (std::ssize(m_hull) - m_front >= 2 && LastIsCoveredBy(m_next)) m_hull.pop_back();
      m_hull.push_back(m_next);
    }
  }

  // Moves to the next corner, or to the next point when there is none.
  std::int64_t MoveOn() {
    if (++m_front == std::ssize(m_hull)) m_hull.push_back(m_hull.back() + 1);
    return m_hull[m_front];
  }

 private:
  // Whether the last corner lies on or above the line from the one before to the point.
  bool LastIsCoveredBy(std::int64_t point) const {
    const std::int64_t last = m_hull.back();
    const std::int64_t before = m_hull[m_hull.size() - 2];
    return (m_y[point] - m_y[before]) * static_cast<double>(last - before) <=
           (m_y[last] - m_y[before]) * static_cast<double>(point - before);
  }

  const std::vector<double>& m_y;
  std::vector<std::int64_t> m_hull{0};
  std::int64_t m_front = 0;  // the current point, as a place in m_hull
  std::int64_t m_next = 1;
};

}  // namespace

void CTangentialBaseLineImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  error = x != nullptr && y != nullptr ? CQTXError::QTX_OK : CQTXError::BASELINE_ARRAYSIZE;
  if (error != CQTXError::QTX_OK) return;
  const std::int64_t last = std::ssize(*y) - 1;
  const double flatness = SettingOr(m_parameter, &CTangentialBaseLineParameter::Get_Flatness,
                                    CTangentialBaseLineParameter::kDefaultFlatness);
  const auto window = static_cast<std::int64_t>(
      std::max((1.0 - 0.99 * flatness) * static_cast<double>(y->size()), 10.0));

  SlidingHull hull(*y);
  for (std::int64_t start = 0; start < last;) {
    hull.ExtendTo(std::min(start + window, last));
    const std::int64_t end = hull.MoveOn();
    const double slope = ((*y)[end] - (*y)[start]) / static_cast<double>(end - start);
    double line = (*y)[start];
    for (; start < end; ++start) {
      (*y)[start] -= line;
      line += slope;
    }
  }
}

}  // namespace ZELM::QTX
